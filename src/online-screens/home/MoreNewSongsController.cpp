/*
 * Shows recommended singles in section 0 and the week albums_[n - 1] in section n, loading them
 * page by page. requestRemoteData serves the first load, another attempt and the pull for more;
 * the answer comes back as a notice to didGetMoreSongs, which merges it, moves pages_ on and
 * redraws the grid. isLoading_ lets one request out at a time.
 */
#include "online-screens/home/MoreNewSongsController.h"

#include "online-screens/home/ImageCollectionCell.h"
#include "online/ServiceAddress.h"
#include "online/kernel/RequestWebData.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"
#include "screen-framework/ControllerUtility.h"
#include "themes/SkinColors.h"

namespace Notices {
// The home screen asks for page 1 of the same list under another name, so its answers don't arrive
// here.
inline constexpr RequestWebData::MessageName MoreNewSongsFirstPublic{u"MoreNewSongsFirstPublic"};
}

namespace {

// A badge and a line: over the singles a star and their title, over a week its number and the year.
class MoreNewSongsSectionHead : public UICollectionReusableView {
public:
    void init() override {
        UICollectionReusableView::init();
        badge_ = add<UIImageView>({9, 20, 40, 40});
        // Lies over the badge, so it is added after it.
        week_ = add<UILabel>({9, 32, 40, 24}, systemFont(17), Qt::white, Alignment::Center);
        text_ = add<UILabel>({56, 20, 240, 40}, systemFont(17), Qt::black);
    }
    void showSingles() {
        show("NewRecommendBackground", {}, Bundle::text("New songs Chosen"), SkinColors::current().text);
    }
    void showWeek(const MusicCircleRecommendSongList &week) {
        // Two digits at least: week 7 reads 07.
        show("WeekRecommendBackground", QString::asprintf("%02d", week.week), QString::number(week.year),
             SkinColors::current().secondaryText);
    }

private:
    // Sets all four values each time, so a reused head keeps no week number when it turns up over
    // the singles.
    void show(const char *badge, const QString &week, const QString &text, const QColor &color) {
        badge_->setImage(UIImage::named(badge));
        week_->setText(week);
        text_->setText(text);
        text_->setTextColor(color);
    }

    std::shared_ptr<UIImageView> badge_;
    std::shared_ptr<UILabel> week_;
    std::shared_ptr<UILabel> text_;
};

} // namespace

void MoreNewSongsController::viewDidLoad() {
    OnlineTilesController::viewDidLoad();
    auto &pull = RaPullState::of(*collectionView());
    pull.setPullStateDelegate(weak(this));
    pull.setEnablePullToLoadMore(true);
    observations_.push_back(Notices::MoreNewSongsFirstPublic.observe(
        [this](const RaApiAnswer &answer) { didGetMoreSongs(answer); }));
    // Comes after the observer is registered, so that even an immediate answer is heard.
    requestRemoteData();
}

NavigationItemPtr MoreNewSongsController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("New Song First Public"));
}

void MoreNewSongsController::requestRemoteData() {
    if (!ServiceAddress::isSet(Service::OnlineWeb))
        return showLoadState(LoadState::NoService);
    const bool isFirst = pages_.next() == 1;
    if (!isFirst && !pages_.hasMore())
        return RaPullState::of(*collectionView()).pullToLoadMoreEnded();
    // The exits above come before the flag is raised: they send no request, so no answer would
    // ever lower it again.
    if (std::exchange(isLoading_, true))
        return;
    // Later pages load below tiles that are already shown, so only the first one covers the
    // screen.
    if (isFirst)
        showLoadState(LoadState::Loading);
    RequestWebData::requestRecommendMoreNewSongsWithMessageName(Notices::MoreNewSongsFirstPublic,
                                                                pages_.next());
}

void MoreNewSongsController::didGetMoreSongs(const RaApiAnswer &answer) {
    // A screen that has been closed may have left a request for another page behind.
    if (QUrl(answer.kernel.url) != UrlForRemoteData::urlForRecommendMoreNewSongs_New(pages_.next()) ||
        !std::exchange(isLoading_, false))
        return;
    const auto page = ParseDataFromWeb::dataForMoreNewSongs(answer.object);
    if (page) {
        // A page without singles leaves the earlier ones in place, while a page that has some
        // replaces them.
        if (!page->singleSongs.isEmpty())
            singleSongs_ = page->singleSongs;
        mergeWeeks(page->albums);
        // Reached only for a page that could be read. After a failure pages_ is unchanged, and the
        // next attempt asks for the same page.
        pages_.take(pages_.next(), page->albums.isEmpty(), page->pages);
        applayGridScheme();
    }

    showLoadState(LoadState::Loaded);
    // An overlay appears only when there is nothing to show; a later page that fails leaves the
    // tiles visible.
    if (singleSongs_.isEmpty() && albums_.isEmpty())
        showLoadState(page ? LoadState::EmptyPage : LoadState::NetworkDisabled);
    auto &pull = RaPullState::of(*collectionView());
    pull.loadingFinished(page.has_value(), PullType::LoadMore);
    if (page && !pages_.hasMore())
        pull.pullToLoadMoreEnded();
}

// A week may go on from one page to the next.
void MoreNewSongsController::mergeWeeks(const QList<MusicCircleRecommendSongList> &weeks) {
    for (const auto &week : weeks) {
        // Year and week both have to match, so week 1 of two years stays two sections. If week 12
        // has 10 songs on one page and 5 on the next, it ends as one section of 15; songs aren't
        // checked for duplicates.
        const auto known = std::ranges::find_if(
            albums_, [&](const auto &one) { return one.year == week.year && one.week == week.week; });
        if (known == albums_.end())
            albums_.append(week);
        else
            known->singSongs += week.singSongs;
    }
}

// The reference points into the member lists and holds only until the next answer changes them. A
// section above 0 must have its week in albums_.
const QList<MusicCircleRecommendSingleSong> &MoreNewSongsController::songsOfSection(int section) const {
    return section == 0 ? singleSongs_ : albums_.at(section - 1).singSongs;
}

int MoreNewSongsController::numberOfSections(UICollectionView &) {
    // Section 0 counts even without singles, so that a week's section is always its index plus
    // one.
    return singleSongs_.isEmpty() && albums_.isEmpty() ? 0 : static_cast<int>(albums_.size()) + 1;
}

int MoreNewSongsController::numberOfItems(UICollectionView &, int section) {
    return static_cast<int>(songsOfSection(section).size());
}

ItemPtr MoreNewSongsController::cellForItem(UICollectionView &grid, IndexPath path) {
    const auto tile = grid.dequeue<ImageCollectionCell>();
    tile->setGridCellConten(songsOfSection(path.section).at(path.row));
    return tile;
}

ItemPtr MoreNewSongsController::supplementary(UICollectionView &grid, ElementKind, IndexPath path) {
    const auto head = grid.dequeue<MoreNewSongsSectionHead>();
    path.section == 0 ? head->showSingles() : head->showWeek(albums_.at(path.section - 1));
    return head;
}

void MoreNewSongsController::didSelectItem(UICollectionView &grid, IndexPath path) {
    grid.deselectItem(path, false);
    // A song without a post id can't be opened; the tap then only deselects.
    if (const QString post = songsOfSection(path.section).at(path.row).messageID; !post.isEmpty())
        ControllerUtility::popDetailPage(this, post, QStringLiteral("first_publish"));
}
