/*
 * Keeps a screen's list in step with the library without reading more often than needed. Changes
 * end in reloadSoon, which marks the list as stale and, on a shown screen, starts a read in the
 * background; reloadNow reads at once instead. Both ways end in take, which passes the data to
 * show. Until the library's first pass is over, take also plans the next look. The flags isStale_
 * and isReading_ keep reads from overlapping and changes from being lost.
 */
#include "library-screens/LibraryListController.h"

#include "foundation/text/Format.h"
#include "library-screens/songs/NSongsController.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "screen-framework/RightButtonAction.h"
#include "screen-framework/TabBarFrameController.h"
#include "themes/ThemeManage.h"

void LibraryListController::viewDidLoad() {
    NBaseListController::viewDidLoad();
    // The label is made before the library is observed, since a notice can lead to show, and a
    // screen may call showCount there.
    countLabel_ = make<UILabel>({}, systemFont(14), colors().secondaryText, Alignment::Center);
    countLabel_->setNumberOfLines(0);
    library_ = Notices::KNotificationListNotify.observe(
        [this](const LibraryChange &change) { listChangedNotify(change); });
}

void LibraryListController::initViewInfos() {
    NBaseListController::initViewInfos();
    // Not at once: a screen that is about to appear reads for itself.
    RunLoop::onMain({reading_, [this] {
                         // By now the screen may have appeared and begun or finished its own read;
                         // then there is nothing left to do. Unlike reloadSoon, this also reads
                         // for a screen that isn't shown.
                         if (isStale_ && !isReading_ && isViewLoaded())
                             readInBackground();
                     }});
}

void LibraryListController::viewWillAppear(bool animated) {
    NBaseListController::viewWillAppear(animated);
    // Without rows, the read is done here and now, so the screen doesn't appear empty first. With
    // rows, the old ones stay while a newer list is read, and nothing is read when they are up to
    // date and the first pass is over.
    if (!hasRows_ &&
        ListManager::sharedListManager().needNotify()) // the program's first picture waits for no list
        reloadNow();
    else if (isStale_ || !ListManager::sharedListManager().needNotify())
        reloadSoon();
}

void LibraryListController::viewDidDisappear(bool animated) {
    NBaseListController::viewDidDisappear(animated);
    // A hidden screen stops looking; viewWillAppear begins again if the first pass still runs.
    nextLook_.cancel();
}

void LibraryListController::reloadViewWhenThemeChanged() {
    NBaseListController::reloadViewWhenThemeChanged();
    countLabel_->setTextColor(colors().secondaryText);
}

void LibraryListController::listChangedNotify(const LibraryChange &change) {
    // The end of a synchronization concerns every screen; about other changes the screen itself
    // decides.
    if (change.subtype == ListChangeSubtype::SynchronizationFinished || isChangedBy(change))
        reloadSoon();
}

void LibraryListController::reloadNow() {
    // The token of a background read still under way is replaced together with its flag, as this
    // read takes its place.
    reading_ = {};
    isReading_ = isStale_ = false;
    readSince_ = RunLoop::now();
    take(reader()());
}

void LibraryListController::reloadSoon() {
    // Set even when no read can start now. A hidden screen reads when it next appears, and a read
    // under way is followed by just one more, however many changes came meanwhile.
    isStale_ = true;
    if (isShown() && !isReading_)
        readInBackground();
}

void LibraryListController::readInBackground() {
    // Cleared before the read and not after it: a change that arrives during the read sets it
    // again, and the result is then known to be old.
    isStale_ = false;
    isReading_ = true;
    readSince_ = RunLoop::now();
    DispatchQueue::global().async(reader(), {reading_, [this](const ListDataPtr &data) {
                                                 // Must come before reloadSoon below, which starts
                                                 // nothing while a read is marked as running.
                                                 isReading_ = false;
                                                 take(data);
                                                 if (isStale_)
                                                     reloadSoon();
                                             }});
}

void LibraryListController::take(const ListDataPtr &data) {
    // A reader may return null; that counts as an empty list, so show gets an object in either
    // case.
    hasRows_ = data && data->detailItemCount() > 0;
    show(data ? data : std::make_shared<ListData>());
    if (isShown() && !ListManager::sharedListManager().needNotify())
        followFirstPass();
}

// The library tells of nothing until its first pass is over, which takes a while with many files. Looking at
// them meanwhile takes a tenth of the time at most.
void LibraryListController::followFirstPass() {
    // The time spent includes the wait for the queue and the showing. After 500 ms the pause is
    // 4500 ms, a tenth of the whole; after 50 ms it would be 450 ms, so the minimum of one second
    // holds.
    const Milliseconds pause = 9 * (RunLoop::now() - readSince_);
    nextLook_ = RunLoop::after(std::max(Milliseconds(1000), pause), [this] { reloadSoon(); });
}

void LibraryListController::showCount(const char *formatKey, int count, const QString &hintWhenEmpty) {
    // What is empty before the library's first pass is over may only not have been read yet.
    QStringList lines;
    // An empty list thus reads "0" with its hint after the first pass, but only the hint during
    // it.
    if (count > 0 || ListManager::sharedListManager().needNotify())
        lines += stringWithFormat(Bundle::text(formatKey), {QString::number(count)});
    if (count == 0 && !hintWhenEmpty.isEmpty())
        lines += hintWhenEmpty;
    countLabel_->setText(lines.join("\n\n"));
    const double height = count > 0 ? 48 : 200;
    // The label in place already has its new text; only another height needs the footer to be set
    // again.
    if (tableView()->footerView() && countLabel_->frame().height() == height)
        return;
    tableView()->setFooterView(nullptr);
    countLabel_->setFrame({0, 0, tableView()->bounds().width(), height});
    tableView()->setFooterView(countLabel_);
}

NavigationItemPtr LibraryListController::descriptionWithMenuButton(const QString &title) {
    const auto item = defaultNavigationDescription(title);
    item->setRightButtonItem(
        make<TVBarButtonItem>(currentTheme()->topBarPanel().editImage(), rightButtonAction(*this)));
    return item;
}

void LibraryListController::openSongsOf(const ListPtr &list) {
    // Deselected here so that the row isn't still marked when the user comes back.
    if (const auto row = tableView()->selectedRow())
        tableView()->deselectRow(*row, true);
    push(make<NSongsController>(list));
}

double LibraryListController::coveredTop() const {
    // Under a tab controller the tab bar's present lower edge counts, which changes as the bars
    // slide; elsewhere the insets do.
    const auto tabs = tabBarController();
    return tabs && tabs->tabBar() ? tabs->tabBar()->frame().bottom() : barInsets().top();
}

void LibraryListController::scrollToTop(double contentY, double under) {
    auto &table = *tableView();
    const double first = -table.contentInset().top();
    // Content shorter than the table would put the last offset before the first, which std::clamp
    // doesn't allow. With insets of 100 and 50, a content of 2000 and a table of 800, the offsets
    // run from -100 to 1250.
    const double last = std::max(first, table.contentSize().height() + table.contentInset().bottom() -
                                            table.bounds().height());
    table.setContentOffset({0, std::min(contentY, last)}); // the bars give way first
    // coveredTop is asked only after the first move, when the bars have their new place. If they
    // still cover 60, a contentY of 500 ends at offset 440, just below them.
    table.setContentOffset({0, std::clamp(contentY - coveredTop() - under, first, last)});
}
