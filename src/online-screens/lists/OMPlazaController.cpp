/*
 * Loads a versioned list of songs page by page. Page 1 asks for the newest version and the later
 * pages name the version they belong to. didGetPlaza() decides whether a first page replaces
 * nothing, fails, or brings a new version, whose number becomes the list's id. While the screen
 * stays open, a repeating timer reminds the user that newer songs may be out.
 */
#include "online-screens/lists/OMPlazaController.h"

#include "foundation/storage/SettingsDictionary.h"
#include "online/OnlineMusicManager.h"
#include "platform/core/Bundle.h"
#include "ui-kit/alerts/RaToast.h"

namespace {

void showPlazaToast(const QString &key) {
    RaToast::showWithTextTopOffset(Bundle::text(key), 104, 1.5);
}

} // namespace

void OMPlazaController::viewDidLoad() {
    observations_.push_back(
        Notices::OMMessage_GetPlaza.observe([this](const PlazaAnswer &answer) { didGetPlaza(answer); }));
    OMSongsController::viewDidLoad();
    RaPullState::of(*tableView()).setEnablePullToRefresh(true);
}

void OMPlazaController::viewWillDisappear(bool animated) {
    // The timer repeats, so it is dropped here to keep its toast from appearing over other
    // screens.
    ttlTimer_ = {};
    OMSongsController::viewWillDisappear(animated);
}

std::optional<OnlineRequest> OMPlazaController::requestForPage(int page) const {
    return page == 1 ? OnlineRequest{RequestType::Plaza} : OMSongsController::requestForPage(page);
}

void OMPlazaController::send(const OnlineRequest &request) {
    auto &service = OnlineMusicManager::getInstance();
    request.page == 1 ? service.requestPlaza() : service.requestPlazaWithVersion(request.tag, request.page);
}

void OMPlazaController::didGetPlaza(const PlazaAnswer &answer) {
    // Answers to requests that this screen is not waiting for are ignored.
    if (!awaits(answer.userinfo))
        return;
    if (answer.userinfo.page == 1) {
        constexpr int Day = 24 * 60 * 60;
        // The interval is in seconds and at most a day: a ttl of 3600 stays an hour, 100000
        // becomes 86400. Assigning replaces the timer of an earlier answer.
        if (answer.ttl > 0)
            ttlTimer_ = RunLoop::every(std::chrono::seconds(std::min(answer.ttl, Day)),
                                       [] { RaToast::showWithText(Bundle::text("PlazaNewComing")); });
        // An empty first page is a failure only when there are no songs to fall back on.
        if (answer.data.isEmpty() && songs().isEmpty())
            return finishLoad(false);
        changeSetting(QStringLiteral("PlazaUpdateDate"), RunLoop::date());
        // With version 12 on screen, another answer of version 12 leaves the songs alone, and so
        // does an empty one. Version 13 with songs goes on to takePage().
        if (!songs().isEmpty() && (answer.version == onlineList()->list_id || answer.data.isEmpty())) {
            showPlazaToast("Already up to date");
            return finishLoad(true); // with all the pages that it has
        }
        onlineList()->list_id = answer.version;
    }
    takePage<OnlineMusicInfoModel>(answer, songsArray_);
}

void OMPlazaController::finishLoad(bool succeeded) {
    OMSongsController::finishLoad(succeeded);
    // Songs already on screen stay there after a failure, so a toast has to report it.
    if (!succeeded && !songs().isEmpty())
        showPlazaToast("Network not available");
}
