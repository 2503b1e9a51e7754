/*
 * Pulls what the service has at intervals, and hands over the user's last changes before a session
 * or the program ends. A pull or its answer sets the one timer anew. Callers of the sending side
 * wait in waiting_ until both collectors have answered or patience_ runs out; tellAll then
 * releases them together.
 */
#include "account/favourites/FavouritesSync.h"

#include "account/RaUser.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/RaUserSongLists.h"
#include "account/favourites/SongsCollector.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "online/ServiceAddress.h"

namespace {

constexpr auto BetweenPulls = std::chrono::minutes(5);
constexpr auto AfterFailure = std::chrono::minutes(1);
constexpr auto LongestWait = std::chrono::seconds(2);

} // namespace

FavouritesSync::FavouritesSync() {
    observations_.push_back(Notices::NetworkUseChanged.observe([this] { pull(); }));
    observations_.push_back(Notices::RaUserSonglistsUpdated.observe(
        [this](PullResult pull) { pullAfter(pull.success ? BetweenPulls : AfterFailure); }));
}

void FavouritesSync::pullAfter(Milliseconds time) {
    nextPull_ = RunLoop::after(
        time, [this] { pull(); });
}

void FavouritesSync::pull() {
    if (!RaUser::currentActiveUser().isLoggedIn())
        return;
    // Set before the question goes out, so that pulling goes on even if the service may not be
    // asked or never answers.
    pullAfter(BetweenPulls);
    if (ServiceAddress::mayBeAsked(Service::UserData))
        RaUser::currentActiveUser().requestUserFavorite();
}

void FavouritesSync::sendLastChanges(const Deferred<> &done) {
    waiting_.push_back(done);
    if (!RaUser::currentActiveUser().isLoggedIn() || !ServiceAddress::mayBeAsked(Service::UserData))
        return tellAll();
    patience_ = RunLoop::after(LongestWait, [this] { tellAll(); });
    // Counted before either collector submits, as one with nothing to send may answer at once.
    unanswered_ = 2;
    SongsCollector::sharedSongsCollector().submitAll({lifetime_, [this] { answered(); }});
    ListCollector::defaultCollector().submitAll({lifetime_, [this] { answered(); }});
}

void FavouritesSync::answered() {
    if (--unanswered_ == 0)
        tellAll();
}

void FavouritesSync::tellAll() {
    patience_.cancel();
    // Emptied first, so that a handle that calls sendLastChanges again starts a new round.
    for (const auto &done : std::exchange(waiting_, {}))
        done();
}

void FavouritesSync::sendLastChangesAndWait() {
    sendLastChanges({});
    // The empty handle from above is an entry too, so there is something to wait for.
    RunLoop::runUntil([this] { return waiting_.empty(); }, LongestWait);
    tellAll();
}
