#pragma once

#include "stand-in/Call.h"

#include <any>
#include <typeindex>

// Stands in for all online services, on this machine. While it lives the program is pointed at it, and a test
// fails by whatever it finds wrong with a request:
//     const TemporaryHome home;
//     StandInService service;
//     service.setTrouble(Trouble::Cut, "/v2/songs/search");
// Each file "...Paths.cpp" of this folder adds a service's paths:
//     const bool AreWordsAdded = StandInService::addPaths([](StandInService &service) {
//         service.serve("/search_words", [](Call &call) { return success(...); });
//     });
class StandInService {
public:
    using Handler = std::function<stand_in::Answer(stand_in::Call &)>;

    enum class Trouble {
        None,
        Slow,      // no answer until the trouble is changed
        Stalling,  // half of the answer, the rest with server().release()
        Failing,   // status 500
        HangingUp, // the connection ends without a word
        Cut,       // it ends after half of the answer
        ErrorPage, // status 200 with a proxy's page
        LogIn,     // the same with JSON that has no "code"
        Refusing,  // JSON whose "code" is 0
        Hostile,   // JSON with some values of the wrong kind, huge, deep or missing, others each time; bytes
                   // that are no JSON come damaged
    };

    explicit StandInService(int port = 0);
    ~StandInService();

    // Points the program at it: again after TemporaryHome::restart().
    void use() const;
    [[nodiscard]] QString url(const QString &path = {}) const;
    [[nodiscard]] QMap<QString, QString> configuration() const; // the lines of services.conf for it

    // For the paths that begin so; without one for all. Of several the longest holds.
    void setTrouble(Trouble trouble, const QString &path = {});

    // What it was asked so far, in order, under the paths that begin so.
    [[nodiscard]] QList<stand_in::Call> calls(const QString &path = {}) const;
    // What was wrong with the calls, as long as no answer was hostile. Those that a test takes don't make it
    // fail.
    [[nodiscard]] QStringList takeComplaints();

    // A path that ends in "/" also serves all below it. A test may put a handler in place of the usual one.
    // Handlers run on the server's threads, one at a time.
    void serve(const QString &path, Handler handler);
    void serve(const QString &path, const stand_in::Answer &always);
    void configure(const QString &name, const QString &value); // a key that the program has to know
    static bool addPaths(void (*add)(StandInService &));

    // What a service remembers between calls, made on first use. A test touches it between calls only.
    template <class State>
    [[nodiscard]] State &state() {
        const std::lock_guard guard(lock_);
        std::any &held = states_[typeid(State)];
        return held.has_value() ? std::any_cast<State &>(held) : held.emplace<State>();
    }

    [[nodiscard]] LocalServer &server() { return server_; }

private:
    stand_in::Answer answer(const LocalServer::Request &request);
    Trouble troubleOf(const QString &path) const;
    Handler handlerOf(const QString &path) const;

    mutable std::recursive_mutex lock_; // guards what follows, and is held while a handler runs
    std::condition_variable_any troubleChanged_;
    QMap<QString, Handler> handlers_;
    QMap<QString, Trouble> troubles_;
    QMap<QString, QString> configuration_;
    std::map<std::type_index, std::any> states_;
    QList<stand_in::Call> calls_;
    QStringList complaints_;
    unsigned hostileAnswers_ = 0;

    LocalServer server_;
};

using Trouble = StandInService::Trouble;
