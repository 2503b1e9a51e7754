/*
 * Fetches a list one page at a time: ask() requests the page that pages_ names, the answer comes
 * as a notice to take(), and take() sets the timer for the next ask(). A changed network or a
 * rescued library starts an ask as well, since ask() sends nothing while either stands in the way.
 */
#include "downloads/WholeList.h"

#include "foundation/network/GeneralParameter.h"
#include "library/lists/ListManager.h"
#include "online/OnlineMusicManager.h"

WholeList::WholeList(const OnlineListInfoModel &list, TakePage takePage)
    : list_(std::make_shared<OnlineListInfoModel>(list)), takePage_(std::move(takePage)) {
    observations_.push_back(Notices::OMMessage_GetOnlineListSongsResult.observe(
        [this](const SongsAnswer &answer) { take(answer); }));
    observations_.push_back(Notices::NetChanged.observe([this] { askIn({}); }));
    observations_.push_back(Notices::LibraryRescued.observe([this] { askIn({}); }));
    askIn({});
}

void WholeList::askIn(Milliseconds delay) {
    next_ = RunLoop::after(
        delay, [this] { ask(); });
}

void WholeList::ask() {
    // Until the library can be read, nobody knows which songs have their copy.
    isAwaiting_ = !GeneralParameter::sharedParameter().isCellular() &&
                  !ListManager::sharedListManager().isBeingRescued();
    if (isAwaiting_)
        OnlineMusicManager::getInstance().requestOnlineListSongs(list_, pages_.next());
}

void WholeList::take(const SongsAnswer &answer) {
    // The flag is cleared last, so an answer for another list or page leaves it set, and a second
    // answer for the same page is dropped.
    if (answer.userinfo.onlinelist != list_ || answer.userinfo.page != pages_.next() ||
        !std::exchange(isAwaiting_, false))
        return;
    if (!answer.succeeded)
        return askIn(retryDelay_.next());
    pages_.take(answer.userinfo.page, answer.data.isEmpty(), answer.allpage);
    if (pages_.hasMore())
        askIn({});
    // A copy is called, because the callee may destroy this object and takePage_ with it.
    const TakePage takePage = takePage_;
    takePage(answer.data, !pages_.hasMore());
}
