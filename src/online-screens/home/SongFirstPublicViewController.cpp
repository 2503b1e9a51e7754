/*
 * Runs the online home page, a grid of sections that load independently, each with its own list
 * and an entry in states_. initViewInfos starts the first load: requestRemoteData marks the
 * sections as Loading and load sends each request. Replies arrive as notices in observeReplies;
 * take stores them, sets the state and redraws. A section without entries has no tiles but a
 * footer with its load overlay. The pull to refresh ends once no section is Loading.
 */
#include "online-screens/home/SongFirstPublicViewController.h"

#include "foundation/device/DeviceFacts.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "online-screens/home/ImageCollectionCell.h"
#include "online/CachedAnswers.h"
#include "online/OnlineMusicManager.h"
#include "online/ServiceAddress.h"
#include "online/kernel/RequestWebData.h"
#include "platform/core/Bundle.h"
#include "platform/ui/window/Application.h"
#include "themes/ThemeManage.h"
#include "ui-kit/cells/RecommendSectionHeadView.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace Notices {
inline constexpr RequestWebData::MessageName MusicCirclePosterNotification{u"MusicCirclePosterNotification"};
inline constexpr RequestWebData::MessageName MusicCircleFirstPublicNotification{
    u"MusicCircleFirstPublicNotification"};
} // namespace Notices

namespace {

// The title is a key for Bundle::text; the service is the one that must be set before the section
// can load.
struct HomeSection {
    const char *title;
    Service service;
};
// Indexed by Section, so the order here must be that of the enum. The posters have no title, and
// sizeForHeader gives their header no height.
constexpr std::array<HomeSection, SongFirstPublicViewController::SectionCount> HomeSections{{
    {nullptr, Service::Recommend},
    {"New Song First Public", Service::OnlineWeb},
    {"Follow Rank", Service::Lists},
    {"Follow Category", Service::Lists},
}};

// cellForItem starts over after the last colour, so row 12 looks like row 0. The values need no
// alpha, as a QColor made from a QRgb is opaque.
constexpr std::array<QRgb, 12> CategoryColors{0x2FAE7A, 0x2F9EC4, 0xE09A35, 0x3F74C0, 0xE8734F, 0x9460B8,
                                              0x2A9D96, 0xE85A78, 0xD04A52, 0x1C5F7C, 0xD47FA6, 0xA8A238};

// A type of its own, so that the cell that takes in the poster view isn't mixed up with the tiles
// when cells are reused.
class HomePosterCell : public UICollectionReusableView {};

// Carries the load overlay of an empty section.
class HomeSectionFooter : public UICollectionReusableView {
public:
    void layoutSubviews() override {
        UICollectionReusableView::layoutSubviews();
        // Keeps the overlay in step with the footer, 8 from its top and 16 from its bottom: a
        // footer of 150 leaves it 126.
        adjustLoadStateFrame(*this, bounds().adjusted(0, 8, 0, -16));
    }
};

// Used both for the poster cell and for the footer that stands in for it, so the sections below
// don't jump when the posters arrive.
double homePosterHeight() {
    return deviceFacts().isPad ? 190 : 150;
}

// Keeps a failure (no value) apart from a successful answer without lists (an empty one); take
// gives them different states.
std::optional<QList<OnlineListPtr>> listsOfAnswer(const ListsAnswer &answer) {
    return answer.succeeded ? std::optional(answer.data) : std::nullopt;
}

} // namespace

void SongFirstPublicViewController::viewDidLoad() {
    OnlineTilesController::viewDidLoad();
    // There is one poster view for the life of the screen; cellForItem puts it into whichever cell
    // shows the posters.
    posterView_ = make<FocusImageFrame>({0, 0, canvasFrame().width(), homePosterHeight()});
    posterView_->setDelegate(weak(this));
    if (deviceFacts().isPad)
        posterView_->setPosterStyle(FocusImageFrame::PosterStyle::Window);

    auto &pull = RaPullState::of(*collectionView());
    pull.setPullStateDelegate(weak(this));
    pull.setEnablePullToRefresh(true);
    collectionView()->setHidden(true); // it lies beside the other tabs long before it is asked for anything
    observeReplies();
    observeInvalidIP();
}

void SongFirstPublicViewController::initViewInfos() {
    OnlineTilesController::initViewInfos();
    // Called for its effect: with the view loaded, the grid exists and the observers listen before
    // the first request goes out.
    view();
    collectionView()->setHidden(false);
    requestRemoteData();
}

void SongFirstPublicViewController::viewDidAppear(bool animated) {
    OnlineTilesController::viewDidAppear(animated);
    posterView_->resume();
    SingleStatCollector::showPage(QStringLiteral("home"), QStringLiteral("find_music"));
}

void SongFirstPublicViewController::viewDidDisappear(bool animated) {
    OnlineTilesController::viewDidDisappear(animated);
    posterView_->pause();
}

NavigationItemPtr SongFirstPublicViewController::navigationBarDescription() {
    isClosable = false;
    return defaultNavigationDescription(Bundle::text("Online"));
}

void SongFirstPublicViewController::setNeedSetCanvasFrame() {
    OnlineTilesController::setNeedSetCanvasFrame();
    // Column count and, on an iPad, tile count depend on the canvas and its orientation, so the
    // grid is laid out anew.
    applayGridScheme();
}

// Loading

void SongFirstPublicViewController::observeReplies() {
    using namespace Notices;
    observations_.push_back(MusicCirclePosterNotification.observe([this](const RaApiAnswer &answer) {
        take(Posters, posters_, ParseDataFromWeb::dataForPoster(answer.object));
        // Reads posters_ rather than the answer, because take may have declined it.
        showPosters();
    }));
    observations_.push_back(MusicCircleFirstPublicNotification.observe([this](const RaApiAnswer &answer) {
        take(FirstPublics, firstPublics_, ParseDataFromWeb::dataForNewSongs(answer.object));
    }));

    // Successes and failures share this function. Other screens ask for lists under the same
    // notices, so only the charts' id and the index list are taken.
    const auto takeLists = [this](const ListsAnswer &answer) {
        auto lists = listsOfAnswer(answer);
        if (answer.userinfo == OnlineRequest{RequestType::SubLists, CachedAnswers::ChartsId}) {
            take(Rank, topPopularSongs_, lists);
        } else if (answer.userinfo.requestType == RequestType::IndexList) {
            if (lists) {
                // Puts an entry of the app's own, with only a title set, before the categories: 10
                // from the service make 11 tiles. Even an empty answer thus leaves one tile, and
                // the section counts as Loaded.
                lists->prepend(std::make_shared<OnlineListInfoModel>());
                lists->first()->title = Bundle::text("Editor's Choice");
            }
            take(Categories, subgridOfMusicClassification_, lists);
        }
    };
    observations_.push_back(OMMessage_GetSubSongListById.observe(takeLists));
    observations_.push_back(OMMessage_GetIndexList.observe(takeLists));
    for (const auto &failure : {OMMessage_GetSubSongListByIdFailed, OMMessage_OnlyWIFIModeWithoutWIFI})
        observations_.push_back(
            failure.observe([takeLists](const OnlineRequest &failed) { takeLists({failed}); }));
}

void SongFirstPublicViewController::requestRemoteData() {
    // One service that is set is enough to go on; load then marks the sections that lack theirs.
    const bool hasService = std::ranges::any_of(HomeSections, ServiceAddress::isSet, &HomeSection::service);
    if (!hasService || RaNetworkSwitcher::shared().warnning()) {
        // Said once, not in each section. The overlay turns a failure into the only-Wi-Fi warning.
        RaPullState::of(*collectionView()).loadingFinished(false, PullType::Refresh);
        return showLoadState(hasService ? LoadState::NetworkDisabled : LoadState::NoService);
    }
    // Takes away the overlay over the whole screen that an earlier attempt may have left.
    showLoadState(LoadState::Loaded);
    states_.fill(LoadState::Loading); // first: an answer that comes at once must not end the refresh
    for (const auto section : {Posters, FirstPublics, Rank, Categories})
        load(section);
}

// One attempt for all that has failed: it has most likely failed for one reason.
void SongFirstPublicViewController::didTapToRefresh(RaContentLoadView &overlay) {
    // The same delegate serves the overlay of the screen and those in the footers; the superview
    // tells which was tapped. The first starts everything anew, a footer only the sections that
    // failed.
    if (!dynamic_cast<HomeSectionFooter *>(overlay.superview()))
        return requestRemoteData();
    for (const auto section : {Posters, FirstPublics, Rank, Categories})
        if (states_[section] == LoadState::NetworkDisabled)
            load(section);
}

void SongFirstPublicViewController::load(Section section) {
    // Set before the request, since an answer may come inside the call and take must find the
    // section Loading.
    states_[section] =
        ServiceAddress::isSet(HomeSections[section].service) ? LoadState::Loading : LoadState::NoService;
    if (states_[section] == LoadState::NoService)
        return applayGridScheme();
    if (section == Posters) {
        RequestWebData::requestRecommendPosterWithMessageName(Notices::MusicCirclePosterNotification);
    } else if (section == FirstPublics) {
        RequestWebData::requestRecommendMoreNewSongsWithMessageName(
            Notices::MusicCircleFirstPublicNotification, 1);
    } else if (section == Rank) {
        OnlineMusicManager::getInstance().requestSubSongListById(CachedAnswers::ChartsId);
    } else {
        OnlineMusicManager::getInstance().requestIndexList();
    }
    // An empty section is redrawn so that its footer shows the new state. One with tiles keeps
    // them undisturbed while it reloads.
    if (entryCount(section) == 0)
        applayGridScheme();
}

// Tiles that are shown stay until others have come, and then under the finger: the fresh charts that follow
// the stored ones wait for the next refresh.
template <class Entry>
void SongFirstPublicViewController::take(Section section, QList<Entry> &entries,
                                         const std::optional<QList<Entry>> &reply) {
    // An empty section accepts an answer in whatever state it is, so a success that follows a
    // failure still fills it.
    if (!entries.isEmpty() && states_[section] != LoadState::Loading)
        return;
    // A failed refresh keeps the old entries. The state becomes NetworkDisabled all the same, but
    // the footer has no height while there are entries, so the tiles stay and no overlay covers
    // them.
    if (reply)
        entries = *reply;
    states_[section] = !reply              ? LoadState::NetworkDisabled
                       : entries.isEmpty() ? LoadState::EmptyPage
                                           : LoadState::Loaded;
    applayGridScheme();
    // Each reply that is taken checks this, and the one that leaves no section Loading ends the
    // refresh. A single failed section is enough to report it as unsuccessful.
    if (std::ranges::count(states_, LoadState::Loading) == 0)
        RaPullState::of(*collectionView())
            .loadingFinished(std::ranges::count(states_, LoadState::NetworkDisabled) == 0, PullType::Refresh);
}

void SongFirstPublicViewController::showPosters() {
    QList<FocusImageItem> items;
    // The last value is the poster's index in posters_: the size before appending, so 0 for the
    // first.
    for (const auto &poster : posters_)
        items.append({{}, poster.pictureUrlString, static_cast<int>(items.size())});
    posterView_->setFocusImageItems(items);
    // A reply may come while another screen is in front; viewDidAppear sets the posters going
    // again.
    if (!isShown())
        posterView_->pause();
}

// The sections

int SongFirstPublicViewController::entryCount(int section) const {
    // The order must match Section, as the section number is the index.
    const std::array counts{posters_.size(), firstPublics_.size(), topPopularSongs_.size(),
                            subgridOfMusicClassification_.size()};
    return static_cast<int>(counts.at(static_cast<std::size_t>(section)));
}

int SongFirstPublicViewController::tileCount(int section) const {
    const auto screen = Screen::bounds();
    // The count includes the closing tile for more, so at most 5 or 7 entries are shown. Both
    // counts are even, which lets columnsOfFullLines halve them without a gap.
    return deviceFacts().isPad && (section == Rank || screen.width() > screen.height()) ? 8 : 6;
}

int SongFirstPublicViewController::columnsOfFullLines(int tiles) const {
    // On a grid 375 wide with gaps of 8, six tiles in a line would get floor((375 - 56) / 6) = 53
    // each. With a usual width of 96 the limit is 72, so they go into three columns and two full
    // lines.
    return tileWidth(tiles) >= 0.75 * usualTileWidth() ? tiles : tiles / 2;
}

bool SongFirstPublicViewController::showsEntry(IndexPath path) const {
    // The last tile is kept for more. With 6 tiles and 3 entries, rows 0 to 2 show entries, rows 3
    // and 4 are placeholders and row 5 is the closing tile.
    return path.row < std::min(entryCount(path.section), tileCount(path.section) - 1);
}

int SongFirstPublicViewController::numberOfItems(UICollectionView &, int section) {
    const int entries = entryCount(section);
    // No entries means no tiles, which leaves the section to its footer. Categories show all they
    // have, the posters share one cell, and the others are filled up to their fixed count.
    return entries == 0 || section == Categories ? entries : section == Posters ? 1 : tileCount(section);
}

ItemPtr SongFirstPublicViewController::cellForItem(UICollectionView &grid, IndexPath path) {
    if (path.section == Posters) {
        const auto cell = grid.dequeue<HomePosterCell>();
        posterView_->setFrame(cell->bounds());
        // Moves the one poster view into this cell, out of the one that held it before.
        cell->addSubview(posterView_);
        return cell;
    }
    const auto tile = grid.dequeue<ImageCollectionCell>();
    if (path.section == Categories)
        tile->setGridCellContentWithColor(
            CategoryColors[static_cast<std::size_t>(path.row) % CategoryColors.size()],
            *subgridOfMusicClassification_.at(path.row));
    else if (path.row == tileCount(path.section) - 1)
        tile->setCellAsMoreChoices();
    else if (!showsEntry(path))
        tile->setCellAsPlaceholder();
    else if (path.section == FirstPublics)
        tile->setGridCellConten(firstPublics_.at(path.row));
    else
        tile->setGridCellContentWithInfoModel(*topPopularSongs_.at(path.row));
    return tile;
}

ItemPtr SongFirstPublicViewController::supplementary(UICollectionView &grid, ElementKind kind,
                                                     IndexPath path) {
    const auto section = static_cast<Section>(path.section);
    if (kind == ElementKind::Header) {
        const auto header = grid.dequeue<RecommendSectionHeadView>();
        header->setActiveTheme(*currentTheme());
        header->setTextTip(Bundle::text(HomeSections[section].title));
        return header;
    }
    const auto footer = grid.dequeue<HomeSectionFooter>();
    // A reused footer may still carry the overlay of another section, so it is cleared before the
    // state of this one is set.
    clearStateView(*footer);
    setContentLoadDelegate(*footer, weak(this));
    setContentLoadState(*footer, states_[section]);
    return footer;
}

QSizeF SongFirstPublicViewController::sizeForItem(UICollectionView &grid, IndexPath path) {
    if (path.section == Posters)
        return {grid.bounds().width(), homePosterHeight()};
    // These tiles have a title under the picture. A category has its title inside the colour, so
    // its tile is a plain square.
    if (path.section != Categories)
        return pictureTileSize(columnsOfFullLines(tileCount(path.section)));
    const double side = tileWidth(columnsThatFit());
    return {side, side};
}

QSizeF SongFirstPublicViewController::sizeForHeader(UICollectionView &grid, int section) {
    return {grid.bounds().width(), section == Posters ? 0 : 30.0};
}

QSizeF SongFirstPublicViewController::sizeForFooter(UICollectionView &grid, int section) {
    const double height = section == Posters ? homePosterHeight() : deviceFacts().isPad ? 206 : 150;
    // The footer has height only while its section is empty, so the overlay gives way as soon as
    // there are entries.
    return {grid.bounds().width(), entryCount(section) == 0 ? height : 0};
}

QMarginsF SongFirstPublicViewController::insetForSection(UICollectionView &grid, int section) {
    // The posters run from edge to edge; the other sections keep the usual gaps.
    return section == Posters ? QMarginsF() : OnlineTilesController::insetForSection(grid, section);
}
