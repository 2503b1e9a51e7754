/*
 * Plays the session manager of a desktop for one program at a time, with libSM and libICE. A
 * thread waits for the program's connection and handles its messages; the callbacks note whether
 * it came back, whether it has finished saving and with which command it wants to be restarted.
 * The test's own thread asks for a log-out by a flag and waits on a promise, which is fulfilled
 * when the program has saved and been told to die.
 */
#include "SessionManager.h"

#include <span>
#include <stdexcept>
#include <string_view>
#include <utility>

#include <X11/SM/SMlib.h>
#include <poll.h>

namespace {
int listenerCount = 0;
IceListenObj *listeners = nullptr; // the last one is for this machine
SmsConn program = nullptr;         // that is served
} // namespace

struct SessionManager::Calls {
    static SessionManager &of(SmPointer self) { return *static_cast<SessionManager *>(self); }

    // The mask covers each bit up to the one for get_properties: 1 << 9 becomes 1023, ten bits for
    // the ten callbacks filled in here. Returning 1 accepts the client.
    static int come(SmsConn, SmPointer self, unsigned long *mask, SmsCallbacks *calls, char **) {
        *mask = (SmsGetPropertiesProcMask << 1) - 1;
        calls->register_client = {enrol, self};
        calls->interact_request = {[](SmsConn asks, SmPointer, int) { SmsInteract(asks); }, self};
        calls->interact_done = {[](SmsConn, SmPointer, int) {}, self};
        calls->save_yourself_request = {[](SmsConn, SmPointer, int, int, int, int, int) {}, self};
        calls->save_yourself_phase2_request = {[](SmsConn asks, SmPointer) { SmsSaveYourselfPhase2(asks); },
                                               self};
        calls->save_yourself_done = {finish, self};
        calls->close_connection = {leave, self};
        calls->set_properties = {note, self};
        calls->delete_properties = {[](SmsConn, SmPointer, int, char **) {}, self};
        calls->get_properties = {[](SmsConn asks, SmPointer) { SmsReturnProperties(asks, 0, nullptr); },
                                 self};
        return 1;
    }

    // A program that brings an id from before keeps it and is at rest at once. A new one gets a
    // fresh id and, as the protocol asks, a first request to save, so it is at rest only after
    // finish(). Either name is ours to free.
    static int enrol(SmsConn client, SmPointer self, char *before) {
        of(self).cameBack_ = before != nullptr;
        char *const name = before != nullptr ? before : SmsGenerateClientID(client);
        SmsRegisterClientReply(client, name);
        free(name);
        program = client;
        of(self).isAtRest_ = before != nullptr;
        if (before == nullptr)
            SmsSaveYourself(client, SmSaveLocal, 0, SmInteractStyleNone, 0);
        return 1;
    }

    // Only the restart command is kept, and a later one replaces it whole. The words are read by
    // their length, as they needn't end in a zero. The properties and their array belong to the
    // receiver, so all are freed, wanted or not.
    static void note(SmsConn, SmPointer self, int count, SmProp **properties) {
        for (SmProp *const property : std::span(properties, static_cast<std::size_t>(count))) {
            if (std::string_view(property->name) == SmRestartCommand) {
                of(self).command_.clear();
                for (const auto &word :
                     std::span(property->vals, static_cast<std::size_t>(property->num_vals)))
                    of(self).command_.append(
                        QString::fromLocal8Bit(static_cast<const char *>(word.value), word.length));
            }
            SmFreeProperty(property);
        }
        free(properties);
    }

    static void finish(SmsConn client, SmPointer self, int) {
        of(self).isAtRest_ = true;
        // Taking the flag back at once means that the promise is fulfilled once for each log-out;
        // a second value would throw. Any other save is merely confirmed, and the program runs on.
        if (!std::exchange(of(self).logsOut_, false))
            return SmsSaveComplete(client);
        SmsDie(client);
        of(self).told_.set_value(of(self).command_);
    }

    static void leave(SmsConn client, SmPointer, int count, char **reasons) {
        SmFreeReasons(count, reasons);
        // Has to be fetched before SmsCleanUp(), which frees the client that knows it.
        IceConn connection = SmsGetIceConnection(client);
        SmsCleanUp(client);
        IceCloseConnection(connection);
    }
};

SessionManager::SessionManager() {
    char reason[256];
    const auto allowAll = [](char *) { return 1; };
    if (SmsInitialize("Trial", "1", Calls::come, this, allowAll, sizeof reason, reason) == 0 ||
        IceListenForConnections(&listenerCount, &listeners, sizeof reason, reason) == 0)
        throw std::runtime_error(reason);
    IceSetHostBasedAuthProc(listeners[listenerCount - 1], allowAll);
    // The handler does nothing and returns, so a broken connection shows up as a failed
    // IceProcessMessages() in serve().
    IceSetIOErrorHandler([](IceConn) {});
    char *const address = IceGetListenConnectionString(listeners[listenerCount - 1]);
    address_ = QString::fromLocal8Bit(address);
    free(address);
    // Comes last, because serve() uses the listeners from its first round on.
    thread_ = std::thread([this] { serve(); });
}

SessionManager::~SessionManager() {
    ends_ = true;
    // The thread sees ends_ within a round of some 20 ms and must be gone before the listeners it
    // polls are freed.
    thread_.join();
    IceFreeListenObjs(listenerCount, listeners);
}

QStringList SessionManager::logOut() {
    // A promise gives out one future and one value, so each log-out needs a new one, set before
    // the flag lets the other thread act.
    told_ = {};
    shallLogOut_ = true;
    auto command = told_.get_future();
    return command.wait_for(std::chrono::minutes(2)) == std::future_status::ready ? command.get()
                                                                                  : QStringList();
}

void SessionManager::serve() {
    for (IceConn connection = nullptr; !ends_;) {
        // The flag is taken only when a program is there and at rest, thanks to the order of the
        // conditions. A log-out asked for too early therefore waits instead of getting lost.
        if (program != nullptr && isAtRest_ && shallLogOut_.exchange(false)) {
            logsOut_ = true;
            SmsSaveYourself(program, SmSaveBoth, 1, SmInteractStyleAny, 0);
        }
        // While a program is connected only its messages are awaited; the next one is accepted
        // after it has gone.
        const int source = connection != nullptr ? IceConnectionNumber(connection)
                                                 : IceGetListenConnectionNumber(listeners[listenerCount - 1]);
        pollfd news{source, POLLIN, 0};
        // The short wait brings the loop back to look at ends_ and shallLogOut_ even when no
        // message comes.
        if (poll(&news, 1, 20) <= 0)
            continue;
        IceAcceptStatus status{};
        if (connection == nullptr)
            connection = IceAcceptConnection(listeners[listenerCount - 1], &status);
        else if (IceProcessMessages(connection, nullptr, nullptr) != IceProcessMessagesSuccess) {
            connection = nullptr; // most programs end without a word
            program = nullptr;
        }
    }
}
