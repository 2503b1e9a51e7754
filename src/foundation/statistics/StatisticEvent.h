#pragma once

#include <QVariantMap>
#include <memory>

// Something that happened while the program was used: in which part of it, what, and where or concerning
// what. Equal events are kept as one.
class StatisticEvent {
public:
    virtual ~StatisticEvent() = default;

    QString module;
    QString type;
    QString origin;
    int version = 1; // of the event's form; one of version 0 equals nothing

    virtual QVariantMap dictionaryValue() const; // as it is sent

    // Only complete events are sent.
    virtual bool isComplete() const { return true; }
    virtual void complete() {}

    // Whether the other may be combined into this one, or this one into the other.
    virtual bool isEqual(const StatisticEvent &other) const;
    virtual void combine(const StatisticEvent &equal) = 0;

protected:
    StatisticEvent(const QString &itsModule, const QString &itsType, const QString &itsOrigin)
        : module(itsModule), type(itsType), origin(itsOrigin) {}
    explicit StatisticEvent(const QVariantMap &fields);
    QVariantMap archiveFields() const;
};
using StatisticEventPtr = std::shared_ptr<StatisticEvent>;

// How often something happened within an hour.
class SingleStatisticEvent : public StatisticEvent {
public:
    SingleStatisticEvent(const QString &itsModule, const QString &itsType, const QString &itsOrigin);

    int count = 1;
    QString time; // the hour: yyyyMMddHH
    int optValue = 0;
    int optValue2 = 0;
    QString optionalMessage;
    QString optionalMessage2;

    QVariantMap dictionaryValue() const override;
    bool isEqual(const StatisticEvent &other) const override;
    void combine(const StatisticEvent &equal) override;

    QVariantMap archiveFields() const;
    static std::shared_ptr<SingleStatisticEvent> fromArchive(const QVariantMap &fields);

private:
    explicit SingleStatisticEvent(const QVariantMap &fields);
};

// Something that takes its time, such as listening to a streamed song. It is open until it is complete;
// open ones of the same session are equal.
class SessionStatisticEvent : public StatisticEvent {
public:
    SessionStatisticEvent(const QString &itsModule, const QString &itsType, const QString &itsOrigin,
                          int session);

    int sessionID = 0;
    QVariantMap eventDict;    // what is known of the session; a newer one's values win
    QVariantMap accEventDict; // numbers that are summed over equal events

    quint32 uuid() const { return uuid_; } // when it was completed, in seconds since 2001; 0 while it is open

    QVariantMap dictionaryValue() const override;
    bool isComplete() const override { return uuid_ != 0; }
    void complete() override;
    bool isEqual(const StatisticEvent &other) const override;
    void combine(const StatisticEvent &equal) override;

    QVariantMap archiveFields() const;
    static std::shared_ptr<SessionStatisticEvent> fromArchive(const QVariantMap &fields);

private:
    explicit SessionStatisticEvent(const QVariantMap &fields);

    quint32 uuid_ = 0;
};
