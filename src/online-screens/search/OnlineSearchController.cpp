/*
 * Shows what a search has found as two titled table sections, and offers a way on to an outside
 * web search. When an answer comes, didGetSongs either puts a button under the songs or, when
 * there are none and this tab is in front, opens the web page by itself. The button exists only
 * after songs have come while a web search address is set, so the code for colours, insets and
 * frames tests for it first.
 */
#include "online-screens/search/OnlineSearchController.h"

#include "foundation/statistics/collectors/SearchStatCollector.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/RaWebViewController.h"
#include "screen-framework/TabBarFrameController.h"
#include "ui-kit/scrolling/ContentLoadState.h"

namespace {
constexpr double SearchMoreHeight = 44;
}

void OnlineSearchController::viewDidLoad() {
    OMSongsController::viewDidLoad();
    setContentTip(*contentView(), Bundle::text("search own songs"), LoadState::NoService);
    // A title that is there when the view loads came with the opening of the search, as from a hot
    // word; with an empty one the text is still to be typed.
    const auto page = onlineList()->title.isEmpty() ? SearchStatCollector::showManuSearch
                                                    : SearchStatCollector::showHotwordSearch;
    statOrigin = QString::fromLatin1(page.origin);
    page();
}

void OnlineSearchController::reloadViewWhenThemeChanged() {
    OMSongsController::reloadViewWhenThemeChanged();
    // The theme can change before any songs have come, and colorSearchMoreButton uses the button
    // without a test.
    if (searchMoreButton_)
        colorSearchMoreButton();
}

double OnlineSearchController::heightForRow(UITableView &table, IndexPath path) {
    return path.section == songSection() ? OMSongsController::heightForRow(table, path) : 100;
}

ViewPtr OnlineSearchController::viewForHeader(UITableView &table, int section) {
    const double width = table.bounds().width();
    const auto header = make<UIView>({0, 0, width, 30});
    header->setBackground(colors().ground);
    header->add<UILabel>({12, 0, 200, 30}, systemFont(14), colors().secondaryText, Alignment::Left,
                         Bundle::text(section == songSection() ? "searched songs" : "searched singers"));
    const auto line = header->add<UIView>({0, 29, width, 1});
    line->setAutoresizing(Flexible::Width);
    line->setBackground(colors().separator);
    return header;
}

// The outside web search

void OnlineSearchController::didGetSongs(const SongsAnswer &) {
    // Without an address there is neither a button nor a move to the web, and an empty result
    // stays on screen.
    if (ServiceAddress::page(ServicePage::WebSearch).isEmpty())
        return;
    if (!songs().isEmpty())
        addSearchMoreButton();
    else if (isFront()) // who looks at the albums meanwhile is left there
        searchMore();
}

void OnlineSearchController::addSearchMoreButton() {
    // didGetSongs runs again after a new search, and one button serves them all.
    if (searchMoreButton_)
        return;
    searchMoreButton_ = canvasView()->add<UIButton>({});
    searchMoreButton_->setTitle(Bundle::text("online search more note"));
    searchMoreButton_->titleLabel().setFont(systemFont(13));
    searchMoreButton_->addTarget(weak(this), [this](UIControl &) { searchMore(); });
    colorSearchMoreButton();
    // Only now does the button get a frame, and tableInsets now counts its 44 points.
    setNeedSetContentInset();
}

void OnlineSearchController::colorSearchMoreButton() {
    searchMoreButton_->setBackground(colors().controlGround);
    searchMoreButton_->setTitleColor(colors().accent);
}

QMarginsF OnlineSearchController::tableInsets() const {
    // The room at the bottom equals the button's height, so the last row can be scrolled clear of
    // it.
    return OMSongsController::tableInsets() + QMarginsF(0, 0, 0, searchMoreButton_ ? SearchMoreHeight : 0);
}

void OnlineSearchController::setNeedSetContentInset() {
    OMSongsController::setNeedSetContentInset();
    // The button stands on the lower edge of the free area: with a bottom at 600 it runs from 556
    // to 600.
    if (const auto area = freeArea(); searchMoreButton_)
        searchMoreButton_->setFrame({0, area.bottom() - SearchMoreHeight, area.width(), SearchMoreHeight});
}

// It takes the place of the search frame.
void OnlineSearchController::searchMore() {
    const auto stack = sharedNavigationController();
    if (!stack)
        return;
    const auto page = make<RaWebViewController>();
    // A path such as "/web/" loses its last slash first, since the text that is added begins with
    // one.
    page->requestURLString =
        ServiceAddress::page(ServicePage::WebSearch).toString(QUrl::FullyEncoded | QUrl::StripTrailingSlash) +
        QStringLiteral("/appsearch/#a=ss&q=") + ServiceAddress::segment(onlineList()->title);
    page->title = onlineList()->title;
    page->hideOpenInSafari = true;
    page->isGestureView = true;
    page->isThirdSearch = true;
    page->depth = depthAbove();
    // The page has taken what it needs from this controller by now, as the pop takes the whole
    // search frame off the stack. Going back from the page then leads to what lay under the
    // search.
    if (const auto frame = tabBarController())
        stack->popViewController(*frame, false);
    stack->pushViewController(page, false);
}
