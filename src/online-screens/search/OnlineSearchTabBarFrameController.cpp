/*
 * Runs a search from typing to results. The header's field reports to the entry callbacks, which
 * feed a drop-down of earlier searches and suggestions; the return key or a picked row leads to
 * reSearch, which ends the editing, starts the song and album tabs anew and records the text.
 * While editing, a button that ends it lies over the tabs and the drop-down lies over the button;
 * cleanSearchStatus hides both. searchString_ is the text the screen was opened with, and it is
 * used up once the screen has appeared.
 */
#include "online-screens/search/OnlineSearchTabBarFrameController.h"

#include "look/Icons.h"
#include "online-screens/lists/OnlineAlbumController.h"
#include "online-screens/search/OnlineSearchController.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/window/StatusBar.h"
#include "ui-kit/entries/SearchField.h"

void OnlineSearchTabBarFrameController::viewDidLoad() {
    TabBarFrameController::viewDidLoad();
    setFooterViewAsDefault();
    setupTabBar();
    initTabControllers();
    history_.add(searchString_);

    searchBackButton_ = canvasView()->add<UIButton>({});
    searchBackButton_->addTarget(weak(this), [this](UIControl &) { cleanSearchStatus(); });
    searchBackButton_->setHidden(true);
    dropDownList_ = make<OMDropDownListController>(weak(this));
    dropDownList_->view()->setHidden(true);
    // Added after the button, so the list lies above it and its rows get their taps.
    canvasView()->addSubview(dropDownList_->view());
    // Earlier calls stop before placing the button and the list, as the list did not exist yet.
    setNeedSetContentInset();
}

void OnlineSearchTabBarFrameController::setupTabBar() {
    const auto bar = make<NTabBar>({0, 0, canvasFrame().width(), 32});
    bar->setIndicatorWidth(96);
    bar->setTitleView(makeHeader());
    bar->setExtendBarBackgroundToEdge(true);
    bar->setDataSource(weak(this));
    setTabBar(bar);
    configDefaultTabBar();
    colorHeader();
}

// On the phone it stands in the place of the navigation bar.
ViewPtr OnlineSearchTabBarFrameController::makeHeader() {
    const double width = canvasFrame().width();
    // The header grows by whatever part of the status bar the insets don't cover. With a bar of 20
    // points and no inset it is 70 high and the field starts at 30; with an inset of 20 or more it
    // is 50 high and the field starts at 10.
    const double top = std::max(0.0, StatusBar::Height - contentInsets().top());
    const auto header = make<UIView>({0, 0, width, top + 50});
    if (!ignoreHeaderView()) {
        closeButton_ = header->add<UIButton>({0, top + 3, 44, 44});
        closeButton_->addTarget(weak(this), [this](UIControl &) { closeMyself(); });
    }
    const double left = closeButton_ ? 44 : 10;
    searchEntry_ =
        header->add<SearchField>({left, top + 10, width - left - 10, 30}, Bundle::text("online search note"));
    searchEntry_->element().delegate = weak(this);
    searchEntry_->setText(searchString_);
    return header;
}

void OnlineSearchTabBarFrameController::colorHeader() {
    searchEntry_->setColors(colors());
    if (!closeButton_)
        return;
    closeButton_->setImage(iconImage("chevron_left", 30, colors().text).saying(Bundle::text("Picture_Back")));
    tabBar()->titleView()->setBackground(colors().ground); // the clock stands on it too
}

void OnlineSearchTabBarFrameController::initTabControllers() {
    const auto list = std::make_shared<OnlineListInfoModel>();
    list->type = OnlineListType::Search;
    // The title carries the text into both tabs, and reSearch compares a new text with it.
    list->title = searchString_;
    songs_ = make<OnlineSearchController>(list);
    albums_ = make<OnlineAlbumController>(list);
    songs_->depth = albums_->depth = depth;
    setViewControllers({songs_, albums_});
}

TabBarButtonDescription OnlineSearchTabBarFrameController::cellForIndex(int index) const {
    return {Bundle::text(index == 0 ? "Search Song" : "Search Album")};
}

NavigationItemPtr OnlineSearchTabBarFrameController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Search"));
}

ViewPtr OnlineSearchTabBarFrameController::gestureTargetView() {
    // The list lies on the canvas and not in the content view, so while it is open the whole view
    // has to be the target. The list is null until viewDidLoad has made it.
    return dropDownList_ && !dropDownList_->view()->hidden() ? view() : contentView();
}

void OnlineSearchTabBarFrameController::viewWillAppear(bool animated) {
    TabBarFrameController::viewWillAppear(animated);
    // The flag is set on the first appearance, whatever the text, so coming back from a pushed
    // page doesn't bring up the keyboard again.
    if (!std::exchange(isViewAppeared_, true) && searchString_.isEmpty())
        searchEntry_->becomeFirstResponder(); // while it slides in: people type at once
}

void OnlineSearchTabBarFrameController::viewDidAppear(bool animated) {
    TabBarFrameController::viewDidAppear(animated);
    // Empties the text as it tests it, so the reader is moved once only. It can't be emptied
    // sooner, as viewWillAppear still asks whether there was one.
    if (!std::exchange(searchString_, {}).isEmpty()) // it was opened for that
        ScreenReader::goOnIn(*contentView());
}

void OnlineSearchTabBarFrameController::viewWillDisappear(bool animated) {
    cleanSearchStatus();
    TabBarFrameController::viewWillDisappear(animated);
}

void OnlineSearchTabBarFrameController::reloadViewWhenThemeChanged() {
    TabBarFrameController::reloadViewWhenThemeChanged();
    colorHeader();
    dropDownList_->reload();
}

void OnlineSearchTabBarFrameController::setNeedSetContentInset() {
    TabBarFrameController::setNeedSetContentInset();
    // The button is made before the list, so a list that exists means that both can be placed.
    if (!dropDownList_)
        return;
    auto area = freeArea();
    searchBackButton_->setFrame(area);
    // The list begins right under the header and not under the whole tab bar, so it covers the tab
    // buttons while it is open.
    area.setTop(contentInsets().top() + tabBar()->titleView()->frame().height());
    dropDownList_->view()->setFrame(area);
}

// Editing

void OnlineSearchTabBarFrameController::RaEntryDidBeginEditingElement(RaEntryElement &) {
    searchBackButton_->setHidden(false);
    updateFilterSearchedHistroy();
    // The whole history decides here, not just the entries that match the field. With none, the
    // list stays closed until something is typed.
    if (!history_.entries().isEmpty())
        setDDListHidden(false);
}

void OnlineSearchTabBarFrameController::RaEntryEditingChangedForElement(RaEntryElement &element) {
    // Emptying the field doesn't close the list; cleanSearchStatus does that.
    if (!element.textValue.isEmpty())
        setDDListHidden(false);
    dropDownList_->setSearchText(element.textValue);
    updateFilterSearchedHistroy();
}

void OnlineSearchTabBarFrameController::RaEntryShouldReturnForElement(RaEntryElement &) {
    // A text of blanks alone starts nothing and leaves the editing open.
    if (const QString text = searchEntry_->text(); !text.trimmed().isEmpty())
        reSearch(text, {});
}

void OnlineSearchTabBarFrameController::passValue(const QString &selected, const QString &sugg) {
    // The field takes over the picked text, so it agrees with the results. What had been typed
    // goes on to the song search only.
    searchEntry_->setText(selected);
    reSearch(selected, sugg);
}

void OnlineSearchTabBarFrameController::drowDownListDidScroll() {
    // Gives up the keyboard but leaves the list open, so it can be scrolled at full length.
    searchEntry_->resignFirstResponder();
}

void OnlineSearchTabBarFrameController::removeOneSearchHistory(const QString &text) {
    history_.remove(text);
    // The list shows the entries last handed to it, so a change in history_ has to be passed on.
    updateFilterSearchedHistroy();
}

void OnlineSearchTabBarFrameController::removeAllSearchHistory() {
    history_.clear();
    updateFilterSearchedHistroy();
}

void OnlineSearchTabBarFrameController::updateFilterSearchedHistroy() {
    dropDownList_->setSearchedHistroy(history_.matching(searchEntry_->text()));
}

void OnlineSearchTabBarFrameController::setDDListHidden(bool hidden) {
    dropDownList_->view()->setHidden(hidden);
    reloadGestureTargetView();
}

void OnlineSearchTabBarFrameController::cleanSearchStatus() {
    searchEntry_->resignFirstResponder();
    searchBackButton_->setHidden(true);
    // The empty text takes the place of the last one typed, so its suggestions don't wait in the
    // list for the next editing.
    dropDownList_->setSearchText({});
    setDDListHidden(true);
}

void OnlineSearchTabBarFrameController::reSearch(const QString &text, const QString &sugg) {
    // Editing ends even if no search follows, so entering the same text again simply uncovers its
    // results. In that case neither tab is asked and the history isn't touched.
    cleanSearchStatus();
    ScreenReader::goOnIn(*contentView());
    // The same search is run again only when it has brought nothing.
    if (text == songs_->onlineList()->title && (songs_->isLoading() || !songs_->songs().isEmpty()))
        return;
    songs_->reSearchWithTitle(text, sugg);
    albums_->searchWithTitle(text);
    history_.add(text);
}
