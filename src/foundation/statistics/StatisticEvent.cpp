/*
 * Builds usage events, merges equal ones and turns them into two kinds of maps, one from which the
 * archive can rebuild the event and one to be sent. isEqual must have said yes before combine is
 * called, because combine casts its argument to its own class without a check. Single events add
 * up their counts within an hour. Session events gather values while they are open, until complete
 * gives them the time stamp that closes them.
 */
#include "foundation/statistics/StatisticEvent.h"

#include "foundation/base/NilSafeCollections.h"
#include "foundation/text/Dates.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Values.h"

#include <typeinfo>

namespace {

// Initialised for its side effect: it registers both event classes with the keyed archive under
// these names. The second is registered only if the first succeeded.
const bool Archived = KeyedArchive::addRecord<SingleStatisticEvent, StatisticEvent>("SingleStatisticEvent") &&
                      KeyedArchive::addRecord<SessionStatisticEvent, StatisticEvent>("SessionStatisticEvent");

// Null texts equal nothing, not even each other, so an event whose module, type or origin is null
// is never merged.
bool equalTexts(const QString &one, const QString &other) {
    return !one.isNull() && !other.isNull() && one == other;
}

int number(const QVariantMap &fields, const char *key) {
    return static_cast<int>(Values::integer(fields.value(QString::fromLatin1(key))));
}

QString text(const QVariantMap &fields, const char *key) {
    return fields.value(QString::fromLatin1(key)).toString();
}

} // namespace

StatisticEvent::StatisticEvent(const QVariantMap &fields)
    : module(text(fields, "module")),
      type(text(fields, "type")),
      origin(text(fields, "origin")),
      version(number(fields, "v")) {}

QVariantMap StatisticEvent::archiveFields() const {
    return {{QStringLiteral("module"), module},
            {QStringLiteral("type"), type},
            {QStringLiteral("origin"), origin},
            {QStringLiteral("v"), version}};
}

QVariantMap StatisticEvent::dictionaryValue() const {
    return dictionaryWithPairs({{QStringLiteral("v"), version},
                                {QStringLiteral("module"), module},
                                {QStringLiteral("origin"), origin},
                                {QStringLiteral("type"), type}});
}

bool StatisticEvent::isEqual(const StatisticEvent &other) const {
    // The check of the class is what lets the overrides cast the other event to their own class
    // once this has returned true.
    return typeid(*this) == typeid(other) && version != 0 && equalTexts(module, other.module) &&
           equalTexts(origin, other.origin) && equalTexts(type, other.type);
}

// The hour is fixed here, so the same thing at 14:59 and at 15:01 gives two events.
SingleStatisticEvent::SingleStatisticEvent(const QString &itsModule, const QString &itsType,
                                           const QString &itsOrigin)
    : StatisticEvent(itsModule, itsType, itsOrigin), time(hourString(RunLoop::date())) {}

SingleStatisticEvent::SingleStatisticEvent(const QVariantMap &fields)
    : StatisticEvent(fields),
      count(number(fields, "value")),
      time(text(fields, "time")),
      optValue(number(fields, "optvalue")),
      optValue2(number(fields, "optvalue2")),
      optionalMessage(text(fields, "optmessage")),
      optionalMessage2(text(fields, "optmessage2")) {}

QVariantMap SingleStatisticEvent::archiveFields() const {
    // Zeros and empty texts are archived too, while dictionaryValue leaves out the optional fields
    // that hold nothing.
    auto fields = StatisticEvent::archiveFields();
    fields.insert({{QStringLiteral("value"), count},
                   {QStringLiteral("time"), time},
                   {QStringLiteral("optvalue"), optValue},
                   {QStringLiteral("optvalue2"), optValue2},
                   {QStringLiteral("optmessage"), optionalMessage},
                   {QStringLiteral("optmessage2"), optionalMessage2}});
    return fields;
}

std::shared_ptr<SingleStatisticEvent> SingleStatisticEvent::fromArchive(const QVariantMap &fields) {
    return std::shared_ptr<SingleStatisticEvent>(new SingleStatisticEvent(fields));
}

QVariantMap SingleStatisticEvent::dictionaryValue() const {
    auto values = StatisticEvent::dictionaryValue();
    values.insert(QStringLiteral("value"), count);
    if (optValue != 0)
        values.insert(QStringLiteral("optvalue"), optValue);
    if (optValue2 != 0)
        values.insert(QStringLiteral("optvalue2"), optValue2);
    if (!optionalMessage.isEmpty())
        values.insert(QStringLiteral("optmessage"), optionalMessage);
    if (!optionalMessage2.isEmpty())
        values.insert(QStringLiteral("optmessage2"), optionalMessage2);
    values.insert(QStringLiteral("time"), time);
    return values;
}

bool SingleStatisticEvent::isEqual(const StatisticEvent &other) const {
    if (!StatisticEvent::isEqual(other))
        return false;
    const auto &single = static_cast<const SingleStatisticEvent &>(other);
    // The count is not compared, because it is what combine adds up: events with counts 3 and 2
    // become one with 5.
    return time == single.time && optValue == single.optValue && optValue2 == single.optValue2 &&
           optionalMessage == single.optionalMessage && optionalMessage2 == single.optionalMessage2;
}

void SingleStatisticEvent::combine(const StatisticEvent &equal) {
    count += static_cast<const SingleStatisticEvent &>(equal).count;
}

SessionStatisticEvent::SessionStatisticEvent(const QString &itsModule, const QString &itsType,
                                             const QString &itsOrigin, int session)
    : StatisticEvent(itsModule, itsType, itsOrigin), sessionID(session) {}

SessionStatisticEvent::SessionStatisticEvent(const QVariantMap &fields)
    : StatisticEvent(fields),
      sessionID(number(fields, "sessionId")),
      eventDict(fields.value(QStringLiteral("event_dict")).toMap()),
      accEventDict(fields.value(QStringLiteral("acc_event_dict")).toMap()),
      uuid_(static_cast<quint32>(number(fields, "uuid"))) {}

QVariantMap SessionStatisticEvent::archiveFields() const {
    auto fields = StatisticEvent::archiveFields();
    // The stamp is unsigned but number() gives an int, so it is archived as a signed number and
    // cast back on reading: 3000000000 becomes -1294967296 and then 3000000000 again.
    fields.insert({{QStringLiteral("sessionId"), sessionID},
                   {QStringLiteral("uuid"), static_cast<qint32>(uuid_)},
                   {QStringLiteral("event_dict"), eventDict},
                   {QStringLiteral("acc_event_dict"), accEventDict}});
    return fields;
}

std::shared_ptr<SessionStatisticEvent> SessionStatisticEvent::fromArchive(const QVariantMap &fields) {
    return std::shared_ptr<SessionStatisticEvent>(new SessionStatisticEvent(fields));
}

QVariantMap SessionStatisticEvent::dictionaryValue() const {
    // Only these two maps are sent; the fields of the base class are not added. If a key is in
    // both, the summed value wins.
    auto values = eventDict;
    values.insert(accEventDict);
    return values;
}

void SessionStatisticEvent::complete() {
    // A second call keeps the first stamp, since a new one would change which events this one
    // equals. Milliseconds are cut to whole seconds.
    if (uuid_ == 0)
        uuid_ = static_cast<quint32>(millisecondsSince2001(RunLoop::date()) / 1000);
}

bool SessionStatisticEvent::isEqual(const StatisticEvent &other) const {
    if (!StatisticEvent::isEqual(other))
        return false;
    const auto &session = static_cast<const SessionStatisticEvent &>(other);
    // Open events both have 0 here, so their session number decides. Completed ones must also have
    // ended in the same second.
    return uuid_ == session.uuid_ && sessionID == session.sessionID;
}

void SessionStatisticEvent::combine(const StatisticEvent &equal) {
    const auto &session = static_cast<const SessionStatisticEvent &>(equal);
    // This overwrites values under the same key, so the argument counts as the newer event.
    eventDict.insert(session.eventDict);
    // Sums the numbers under this event's keys: 10 here and 5 there give 15.
    for (auto sum = accEventDict.begin(); sum != accEventDict.end(); ++sum)
        *sum =
            static_cast<int>(Values::integer(*sum) + Values::integer(session.accEventDict.value(sum.key())));
}
