/*
 * Shows a grid of hot words under what looks like a search field, and turns its pages.
 * requestHotwords asks the service, and the answer comes back as a notice: didGetHotwords stores
 * the words, while a failure goes to showHotwordsState. location_ and length_ mark the part of
 * hotwordsArray_ on show, and the cells, the taps and shownWords all read them.
 * showHotwordNextPage moves both, called by a timer or by the tile after the words. The timer is
 * dropped when the screen disappears or the application goes to the background.
 */
#include "online-screens/search/OnlineSearchHomeController.h"

#include "foundation/application/RaUtil.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/statistics/collectors/SearchStatCollector.h"
#include "online-screens/search/OnlineSearchTabBarFrameController.h"
#include "online/OnlineMusicManager.h"
#include "online/ServiceAddress.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/drawing/Tint.h"
#include "platform/ui/window/Application.h"
#include "ui-kit/entries/SearchField.h"
#include "ui-kit/helpers/TipViews.h"
#include "ui-kit/helpers/ViewRotation.h"
#include "ui-kit/scrolling/ContentLoadState.h"
#include "ui-kit/scrolling/SliderShow.h"

#include <QRandomGenerator>

namespace {

constexpr double AdvertHeight = 44;

struct HotwordPage {
    int columns;
    int words; // one place is left for the tile that turns the page
};

// Words and tile together fill whole rows: 5 columns by 2 rows hold 9 words and the tile, 4 by 3
// hold 11, and 3 by 3 hold 8. It is worked out on each call because turning the device changes the
// answer, so length_ can differ from words until the next page is shown.
HotwordPage hotwordPage() {
    const auto screen = Screen::bounds();
    return screen.width() > screen.height() ? HotwordPage{5, 9}
           : deviceFacts().isPad            ? HotwordPage{4, 11}
                                            : HotwordPage{3, 8};
}

// A word at the foot of its picture.
class HotWordGridViewCell : public GridViewCell {
public:
    explicit HotWordGridViewCell(OnlineHotwordsModel word) : word_(std::move(word)) {}

    void init() override {
        GridViewCell::init();
        const auto slideShow = add<SliderShow>(bounds());
        slideShow->setDefaultImageWhenNoWebImage(UIImage::named("grid_default.png"));
        slideShow->setphotoWithURL(word_.pic);
        const auto mask = add<UIImageView>({}, UIImage::named("onlinemusic_search_hotword_titlemask.png"));
        layers_ = {slideShow, mask};
        titleLabel().setText(word_.word);
        titleLabel().setFont(systemFont(14));
        titleLabel().setTextColor(Qt::white);
        titleLabel().setAlignment(Alignment::Right);
        titleLabel().setNumberOfLines(0);
        // The picture and the mask fill the whole cell and would otherwise cover the title.
        bringSubviewToFront(titleLabel());
    }

    void layoutSubviews() override {
        GridViewCell::layoutSubviews();
        // The mask is made without a frame and gets its size here, as does the picture whenever
        // the cell changes.
        for (const auto &layer : layers_)
            layer->setFrame(bounds());
    }

protected:
    // Pushes the title down by enlarging the top inset. A cell of 100 by 100 has 88 points of
    // room; a text 17 high gives a top of 6 + 71 = 77, which leaves just those 17 above the lower
    // margin. A text higher than the room falls back to the plain margin of 6.
    QMarginsF titleEdgeInsets() const override {
        constexpr double Margin = 6;
        const auto room = bounds().size() - QSizeF(2 * Margin, 2 * Margin);
        const double text = std::ceil(textSize(word_.word, systemFont(14), room).height());
        return {Margin, Margin + std::max(0.0, room.height() - text), Margin, Margin};
    }

private:
    OnlineHotwordsModel word_;
    std::array<ViewPtr, 2> layers_;
};

class HotWordRefreshCell : public GridViewCell {
public:
    void init() override {
        GridViewCell::init();
        setNormalBackground(DefaultTint);
        setImageNormal(UIImage::named("onlinemusic_hotword_refresh_circle.png"));
    }

protected:
    // Leaves 40 points in the middle for the picture: a cell 100 wide gets 30 on each side. One
    // margin does for both directions because the cells are square.
    QMarginsF imageEdgeInsets() const override {
        const double margin = (bounds().width() - 40) / 2;
        return {margin, margin, margin, margin};
    }
};

} // namespace

void OnlineSearchHomeController::viewDidLoad() {
    BasegridController::viewDidLoad();
    if (nonInbuilt)
        setFooterViewAsDefault();
    stateView_ = make<UIView>({0, 0, canvasFrame().width(), 280});
    setContentLoadDelegate(*stateView_, weak(this));
    addSearchView();
    // Without a search service there is no advert, nothing is observed and requestHotwords returns
    // at once, so the note on the content view stays.
    if (ServiceAddress::isSet(Service::Search)) {
        addAdvertisementView();
        observeNotifications();
    } else {
        setContentTip(*contentView(), Bundle::text("search own songs"), LoadState::NoService);
        setContentLoadState(*contentView(), LoadState::NoService);
    }
    // Comes last because it places the advert and the load state, which have to exist by then.
    setNeedSetContentInset();
}

void OnlineSearchHomeController::addSearchView() {
    const double width = gridView()->bounds().width();
    const auto header = make<UIView>({0, 0, width, 40});
    searchEntry_ = header->add<SearchField>({10, 10, width - 20, 30}, Bundle::text("online search note"));
    searchEntry_->setColors(colors());
    // The button lies over the field and takes its taps: nothing is typed here, the search screen
    // opens with an empty text instead.
    const auto button = header->add<UIButton>(searchEntry_->frame());
    button->setAutoresizing(Flexible::Width);
    button->addTarget(weak(this), [this](UIControl &) { showSearch({}); });
    gridView()->tableView().setHeaderView(header);
}

void OnlineSearchHomeController::addAdvertisementView() {
    const QUrl store = ServiceAddress::page(ServicePage::PartnerStore);
    // A null answer lets the advert show. Any other has to name the running version, as "V2.1-On"
    // does for 2.1; an empty but not null one hides it.
    const QString support = usageAnalytics().onlineParameter(QStringLiteral("AdSupport"));
    if (store.isEmpty() ||
        (!support.isNull() && support != QStringLiteral("V%1-On").arg(RaUtil::GetAppVersion())))
        return;
    const auto button = canvasView()->add<UIButton>({});
    button->setBackground(QColor(176, 1, 1));
    button->setImage(UIImage::named("Advertisement_talent_show.png"));
    button->addTarget(weak(this), [store](UIControl &) { Application::openUrl(store); });
    advertisement_ = button;
}

void OnlineSearchHomeController::observeNotifications() {
    using namespace Notices;
    observations_.push_back(OMMessage_GetHotwords.observe(
        [this](const QList<OnlineHotwordsModel> &words) { didGetHotwords(words); }));
    for (const auto &failure : {OMMessage_GetHotwordsFailed, OMMessage_OnlyWIFIModeWithoutWIFI})
        observations_.push_back(failure.observe([this](const OnlineRequest &failed) {
            // These notices carry the request that failed, and only one for hot words may change
            // the state shown here.
            if (failed.requestType == RequestType::HotWords)
                showHotwordsState(LoadState::NetworkDisabled);
        }));
    observations_.push_back(OMMessage_InvalidIP.observe([this] { showInvalideIPView(); }));

    observations_.push_back(DidEnterBackground.observe([this] { hotwordShowTimer_ = {}; }));
    // Words are asked for again only if none are there or the cache has expired. viewInfoLoaded()
    // holds this back until the screen has loaded its content, as initViewInfos makes the first
    // request itself.
    observations_.push_back(WillEnterForeground.observe([this] {
        if (viewInfoLoaded() &&
            (hotwordsArray_.isEmpty() || OnlineMusicManager::getInstance().isHotwordsCacheExpired()))
            requestHotwords();
        startHotwordsChange();
    }));
}

void OnlineSearchHomeController::initViewInfos() {
    BasegridController::initViewInfos();
    // Makes sure that the view is loaded: requestHotwords leads to showHotwordsState, which uses
    // the grid and the stateView_ from viewDidLoad.
    view();
    requestHotwords();
}

void OnlineSearchHomeController::viewDidAppear(bool animated) {
    BasegridController::viewDidAppear(animated);
    startHotwordsChange();
    SearchStatCollector::showSearchHome();
}

void OnlineSearchHomeController::viewDidDisappear(bool animated) {
    BasegridController::viewDidDisappear(animated);
    hotwordShowTimer_ = {};
}

NavigationItemPtr OnlineSearchHomeController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Search"));
}

void OnlineSearchHomeController::loadBaseGridTheme() {
    // The theme can be loaded before viewDidLoad has made these views. stateView_ is made before
    // the field, so this one test covers both.
    if (!searchEntry_)
        return;
    searchEntry_->setColors(colors());
    loadThemeElementsForLoadStateView(*stateView_);
}

void OnlineSearchHomeController::setNeedSetContentInset() {
    BasegridController::setNeedSetContentInset();
    const auto area = freeArea();
    if (subviewKindOfContentLoadView(*contentView()))
        adjustLoadStateFrame(*contentView(), area);
    if (invalidIPView_)
        invalidIPView_->setFrame(area);
    if (advertisement_) {
        advertisement_->setFrame({0, area.bottom() - AdvertHeight, area.width(), AdvertHeight});
        // The grid keeps 44 points more clear at the bottom, so its last row can be scrolled out
        // from behind the advert.
        keepClear(gridView()->tableView(), barInsets() + QMarginsF(0, 0, 0, AdvertHeight));
    }
}

void OnlineSearchHomeController::showSearch(const QString &text) {
    push(make<OnlineSearchTabBarFrameController>(text));
}

// The hot words

void OnlineSearchHomeController::requestHotwords() {
    if (!ServiceAddress::isSet(Service::Search) || !ServiceAddress::isSet(Service::HotWords))
        return;
    auto &service = OnlineMusicManager::getInstance();
    if (!service.isIPValid()) // the refusal may have come before this screen was made
        return showInvalideIPView();
    showHotwordsState(LoadState::Loading); // or the only-Wi-Fi warning
    // While the warning stands no request goes out; didChoseContinueIgnoreWIFIWarning comes back
    // here if the user goes on.
    if (!RaNetworkSwitcher::shared().warnning())
        service.requestHotwords();
}

void OnlineSearchHomeController::showInvalideIPView() {
    // Both the notice and requestHotwords can lead here, and one view is enough.
    if (!invalidIPView_)
        canvasView()->addSubview(invalidIPView_ = makeNetworklessView(freeArea()));
}

void OnlineSearchHomeController::didChoseContinueIgnoreWIFIWarning(RaContentLoadView &, bool goesOn) {
    if (goesOn)
        requestHotwords();
}

void OnlineSearchHomeController::showHotwordsState(LoadState state) {
    // The state is shown only in place of missing words. With words at hand, a failed or running
    // refresh leaves them on screen and counts as loaded.
    const bool isEmpty = hotwordsArray_.isEmpty();
    gridView()->tableView().setFooterView(isEmpty ? stateView_ : nullptr);
    setContentLoadState(*stateView_, isEmpty ? state : LoadState::Loaded);
}

void OnlineSearchHomeController::didGetHotwords(const QList<OnlineHotwordsModel> &words) {
    const qsizetype count = words.size();
    const qsizetype page = hotwordPage().words;
    hotwordsArray_ = words;
    // Fills up the last page with words from just before it. With 20 words and 8 to a page, 20 % 8
    // leaves 4, so mid(12, 4) appends words 12 to 15 behind word 19, and the 24 make three full
    // pages. A list that is shorter than a page or divides evenly stays as it is.
    if (count > page && count % page > 0)
        hotwordsArray_ += words.mid(count - page, page - count % page);
    location_ = count >= page ? QRandomGenerator::global()->bounded(static_cast<int>(count / page)) : 0;
    length_ = std::min(count, page);
    // Has to follow the change of hotwordsArray_, whose emptiness decides whether the footer
    // stays.
    showHotwordsState(LoadState::Loaded);
    startHotwordsChange();
    applayGridScheme();
}

void OnlineSearchHomeController::startHotwordsChange() {
    // Setting the timer replaces a running one, so a new start gives the page its full ten seconds
    // and two timers don't turn it side by side. Off screen or without words nothing is started;
    // viewDidAppear and didGetHotwords call again later.
    if (isShown() && !hotwordsArray_.isEmpty())
        hotwordShowTimer_ = RunLoop::every(
            std::chrono::seconds(10),
            [this] {
                if (!ScreenReader::isOn()) // or a word would be another one before it is pressed
                    showHotwordNextPage();
            });
}

void OnlineSearchHomeController::showHotwordNextPage() {
    const qsizetype count = hotwordsArray_.size();
    // The next page begins where the shown one ends, or at the start again. With 24 words and 8
    // shown from 8 on, it goes to 16, and from there to 0, because 24 is no longer below the
    // count.
    const qsizetype location = location_ + length_ < count ? location_ + length_ : 0;
    // The page size is read afresh, as the device may have been turned, and cut to what is left: 9
    // words from 18 on in a list of 24 become 6.
    const qsizetype length = std::min<qsizetype>(hotwordPage().words, count - location);
    // All the words fit on the page that is shown, so the grid needn't be built again.
    if (location == location_ && length == length_)
        return;
    location_ = location;
    length_ = length;
    applayGridScheme();
}

QStringList OnlineSearchHomeController::shownWords() const {
    QStringList words;
    for (const auto &word : hotwordsArray_.mid(location_, length_))
        words.append(word.word);
    return words;
}

// The grid

int OnlineSearchHomeController::numberOfColumns(GridView &) {
    return hotwordPage().columns;
}

int OnlineSearchHomeController::numberOfCells(GridView &, int) {
    // The tile is counted only when there are more words than those on show; otherwise it would
    // have nothing to turn to.
    return static_cast<int>(length_) + (hotwordsArray_.size() > length_ ? 1 : 0);
}

double OnlineSearchHomeController::widthOfCell() {
    constexpr double Gap = 10;
    const int columns = hotwordPage().columns;
    // There is a gap on each side of every column, shared between neighbours: 320 points with 3
    // columns lose 4 gaps, and the 280 left give cells of about 93.3.
    return (gridView()->bounds().width() - (columns + 1) * Gap) / columns;
}

int OnlineSearchHomeController::placeOf(GridViewCellIndex index) {
    // Counts along the rows from 0: with 3 columns, row 2 and column 1 give place 7.
    return index.row * hotwordPage().columns + index.column;
}

GridCellPtr OnlineSearchHomeController::gridCellAt(GridViewCellIndex index) {
    // Places below length_ are words, counted from location_, and the one after them is the tile.
    // didCellSelected has to divide them in the same way.
    if (const int place = placeOf(index); place < length_)
        return make<HotWordGridViewCell>({}, hotwordsArray_.at(location_ + place));
    return make<HotWordRefreshCell>({});
}

void OnlineSearchHomeController::didCellSelected(GridView &grid, GridViewCellIndex index) {
    if (const int place = placeOf(index); place < length_)
        return showSearch(hotwordsArray_.at(location_ + place).word);
    if (const auto cell = grid.gridCellAt(index))
        rotate(cell->imageView(), 1);
    hotwordShowTimer_ = {}; // else the page could turn twice
    // The page turns a second after the tap, and the ten seconds start only then. Another tap
    // meanwhile replaces this timer, so the page still turns once.
    manualTurn_ = RunLoop::after(std::chrono::seconds(1), [this] {
        SearchStatCollector::refreshHotword();
        showHotwordNextPage();
        startHotwordsChange();
    });
}
