#pragma once

#include "foundation/statistics/StatisticEvent.h"

// Collects the facts of one session, such as a download or a streamed song. Between a commit or suspend
// and the next begin it collects nothing. One thread at a time.
class SessionStatCollector {
public:
    virtual ~SessionStatCollector() = default;

    void begin(const QString &module, const QString &type, const QString &origin, int sessionId);
    virtual void commit();  // it is over
    virtual void suspend(); // it may go on with a later session of the same id

protected:
    virtual void clearStatus();

    bool isRunning() const { return statEvent_ != nullptr; }
    void set(const QString &key, const QVariant &value);
    void accumulate(const QString &key, int value);
    QVariant value(const QString &key) const;

    using Moment = qint64; // in milliseconds since 2001; 0 is never
    static Moment now();
    void setTimeSince(Moment start, const QString &key); // nothing when the start isn't known

private:
    std::shared_ptr<SessionStatisticEvent> statEvent_;
};
