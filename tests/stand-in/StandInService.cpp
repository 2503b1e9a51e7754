/*
 * Notes each request that reaches it, then lets a trouble hold it, replace its answer or spoil the
 * answer of the handler that fits the path best. One lock guards the state and is held while a
 * handler runs; it is recursive, so a handler may call the service's own methods. Functions
 * gathered by addPaths() fill in the handlers when a service is made, and complaints that nobody
 * has taken by its end make the test fail.
 */
#include "stand-in/StandInService.h"

#include "foundation/storage/ServiceConfiguration.h"
#include "stand-in/Hostile.h"

#include <gtest/gtest.h>

using namespace stand_in;

namespace {

// Filled while other files' static objects are initialised, in no fixed order; a static inside the
// function exists from the first call on.
std::vector<void (*)(StandInService &)> &pathAdders() {
    static std::vector<void (*)(StandInService &)> adders;
    return adders;
}

// In place of the service's answer: the call doesn't reach it.
std::optional<Answer> answerInstead(Trouble trouble) {
    switch (trouble) {
    case Trouble::Failing:
        return Answer{.status = 500, .body = "Internal Server Error"};
    case Trouble::HangingUp:
        return Answer{.status = 0};
    case Trouble::ErrorPage:
        return bytes("<html><body><h1>Please sign in to this network</h1></body></html>", "text/html");
    case Trouble::LogIn:
        return json(QVariantMap{{"error", "login required"}});
    case Trouble::Refusing:
        return refusal(0);
    default:
        return std::nullopt;
    }
}

} // namespace

StandInService::StandInService(int port) : server_(port) {
    configure("all.host", url());
    // Before the server answers, so that no early call misses a path, and before use(), which
    // passes on what they configure.
    for (const auto add : pathAdders())
        add(*this);
    server_.answerOthers([this](const LocalServer::Request &request) { return answer(request); });
    use();
}

StandInService::~StandInService() {
    {
        const std::lock_guard guard(lock_);
        troubles_ = {{QString(), Trouble::HangingUp}}; // whoever still waits, or comes too late
        troubleChanged_.notify_all();
    }
    // Outside the lock, which a woken call needs to finish. Complaints are taken afterwards, so
    // that those of the last calls count.
    server_.stop();
    for (const QString &complaint : takeComplaints())
        ADD_FAILURE() << "The service complains of " << complaint.toStdString();
}

void StandInService::use() const {
    const auto lines = configuration();
    for (auto line = lines.begin(); line != lines.end(); ++line)
        ServiceConfiguration::setValue(line.key(), line.value());
}

QString StandInService::url(const QString &path) const {
    return QString::fromStdString(server_.url(path.toStdString()));
}

QMap<QString, QString> StandInService::configuration() const {
    const std::lock_guard guard(lock_);
    return configuration_;
}

void StandInService::setTrouble(Trouble trouble, const QString &path) {
    const std::lock_guard guard(lock_);
    troubles_[path] = trouble;
    troubleChanged_.notify_all();
}

QList<Call> StandInService::calls(const QString &path) const {
    const std::lock_guard guard(lock_);
    QList<Call> found = calls_;
    found.removeIf([&](const Call &call) { return !call.path.startsWith(path); });
    return found;
}

QStringList StandInService::takeComplaints() {
    const std::lock_guard guard(lock_);
    return std::exchange(complaints_, {});
}

void StandInService::serve(const QString &path, Handler handler) {
    const std::lock_guard guard(lock_);
    handlers_[path] = std::move(handler);
}

void StandInService::serve(const QString &path, const Answer &always) {
    serve(
        path, [always](Call &) { return always; });
}

void StandInService::configure(const QString &name, const QString &value) {
    const std::lock_guard guard(lock_);
    configuration_[name] = value;
}

bool StandInService::addPaths(void (*add)(StandInService &)) {
    pathAdders().push_back(add);
    return true;
}

// In both maps a longer beginning of the path comes later than a shorter one.
Trouble StandInService::troubleOf(const QString &path) const {
    // Called with the lock held. With Slow for all paths and None for "/skin/", the skins are
    // still served, since the last fit wins.
    Trouble trouble = Trouble::None;
    for (auto entry = troubles_.begin(); entry != troubles_.end(); ++entry)
        if (path.startsWith(entry.key()))
            trouble = entry.value();
    return trouble;
}

// Returns a copy, so that a handler may replace itself with serve() while it runs.
StandInService::Handler StandInService::handlerOf(const QString &path) const {
    Handler handler = [](Call &call) {
        call.complain("no such path");
        return notFound();
    };
    // "/skin/picture/" also fits what is below it, but not "/skin/picture" without the slash.
    for (auto entry = handlers_.begin(); entry != handlers_.end(); ++entry)
        if (path == entry.key() || (entry.key().endsWith('/') && path.startsWith(entry.key())))
            handler = entry.value();
    return handler;
}

Answer StandInService::answer(const LocalServer::Request &request) {
    Call call(request, url());
    std::unique_lock guard(lock_);
    // Before the wait, so that a test can see a call that is still held up.
    calls_.append(call);
    // Waiting gives up the lock, so other calls are answered meanwhile.
    troubleChanged_.wait(guard, [&] { return troubleOf(call.path) != Trouble::Slow; });
    const Trouble trouble = troubleOf(call.path);
    if (const auto instead = answerInstead(trouble))
        return *instead;

    Answer answer = handlerOf(call.path)(call);
    if (hostileAnswers_ == 0) // else the program may only repeat what it was told
        for (const QString &complaint : call.complaints())
            complaints_.append(call.method + ' ' + call.path + ": " + complaint);
    // A complaint takes the place of whatever the handler gave, and Stalling, Cut and Hostile then
    // have no effect. An unknown path keeps its 404.
    if (!call.complaints().isEmpty())
        return {.status = answer.status == 404 ? 404 : 400,
                .body = call.complaints().join('\n').toStdString()};

    if (trouble == Trouble::Stalling)
        answer.holdAfter = answer.body.size() / 2;
    else if (trouble == Trouble::Cut)
        answer.cutAfter = answer.body.size() / 2;
    else if (trouble == Trouble::Hostile)
        answer.body = hostile(QByteArray::fromStdString(answer.body), ++hostileAnswers_).toStdString();
    return answer;
}
