#include "foundation/statistics/collectors/SessionStatCollector.h"

#include "foundation/base/NilSafeCollections.h"
#include "foundation/statistics/StatisticManager.h"
#include "foundation/text/Dates.h"

void SessionStatCollector::begin(const QString &module, const QString &type, const QString &origin,
                                 int sessionId) {
    clearStatus();
    statEvent_ = std::make_shared<SessionStatisticEvent>(module, type, origin, sessionId);
    set("module", module);
    set("type", type);
    set("v", statEvent_->version);
    set("origin", origin);
}

void SessionStatCollector::commit() {
    if (statEvent_)
        statEvent_->complete();
    SessionStatCollector::suspend();
}

void SessionStatCollector::suspend() {
    StatisticManager::sharedManager().addEvent(std::exchange(statEvent_, nullptr));
    clearStatus();
}

void SessionStatCollector::clearStatus() {
    statEvent_ = nullptr;
}

void SessionStatCollector::set(const QString &key, const QVariant &value) {
    if (statEvent_)
        setObject(statEvent_->eventDict, key, value);
}

void SessionStatCollector::accumulate(const QString &key, int value) {
    if (statEvent_)
        statEvent_->accEventDict.insert(key, value);
}

QVariant SessionStatCollector::value(const QString &key) const {
    return statEvent_ ? statEvent_->eventDict.value(key) : QVariant();
}

SessionStatCollector::Moment SessionStatCollector::now() {
    return millisecondsSince2001(RunLoop::date());
}

void SessionStatCollector::setTimeSince(Moment start, const QString &key) {
    if (start != 0)
        set(key, static_cast<int>(now() - start));
}
