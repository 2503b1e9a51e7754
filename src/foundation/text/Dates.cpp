/*
 * Writes dates as sortable digits, as counts from 2001, or as short texts for the user. The digit
 * forms and the calendar parts first go to local time, so one moment can give different days in
 * different time zones. The count from 2001 doesn't depend on the zone.
 */
#include "foundation/text/Dates.h"

#include "platform/core/Bundle.h"

#include <QTimeZone>
#include <algorithm>
#include <cmath>

QString secondString(const QDateTime &date) {
    return date.toLocalTime().toString(u"yyyyMMddHHmmss");
}
QString minuteString(const QDateTime &date) {
    return date.toLocalTime().toString(u"yyyyMMddHHmm");
}
QString hourString(const QDateTime &date) {
    return date.toLocalTime().toString(u"yyyyMMddHH");
}
QString dayString(const QDateTime &date) {
    return date.toLocalTime().toString(u"yyyyMMdd");
}

QString dateString(const QDateTime &date, int type) {
    switch (type) {
    case 0:
        return secondString(date);
    case 1:
        return minuteString(date);
    case 2:
        return hourString(date);
    case 3:
        return dayString(date);
    default:
        return {};
    }
}

qint64 millisecondsSince2001(const QDateTime &date) {
    // Worked out once, on the first call. The start of 2 January 2001 in universal time gives
    // 86400000, and earlier dates than 2001 give negative numbers.
    static const qint64 start =
        QDateTime(QDate(2001, 1, 1), QTime(0, 0), QTimeZone::utc()).toMSecsSinceEpoch();
    return date.toMSecsSinceEpoch() - start;
}

int dateComponentValue(const QDateTime &date, CalendarUnit unit) {
    const auto day = date.toLocalTime().date();
    switch (unit) {
    case CalendarUnit::Year:
        return day.year();
    case CalendarUnit::Month:
        return day.month();
    case CalendarUnit::Day:
        return day.day();
    }
    // Reached only by a number cast to the enumeration that is none of its three units.
    return -1;
}

QString FormatOutputTime::formatDisplayString(double seconds) {
    // Part seconds are dropped and a negative length counts as 0: 59.9 reads "00:59" and -3 reads
    // "00:00".
    const auto whole = static_cast<unsigned long>(std::max(std::floor(seconds), 0.0));
    // The hour form starts a minute late, so that a song of just over an hour still reads in minutes.
    if (whole > 3659)
        return QString::asprintf("%02lu:%02lu:%02lu", whole / 3600, whole / 60 % 60, whole % 60);
    return QString::asprintf("%02lu:%02lu", whole / 60, whole % 60);
}

QString FormatOutputTime::readableDateAndTimeDisplay(qint64 secondsSince1970) {
    return QDateTime::fromSecsSinceEpoch(secondsSince1970).toString(u"MM-dd HH:mm");
}

QString FormatOutputTime::readableTimeDisplay(qint64 secondsSince1970, const QDateTime &now) {
    // Zero stands for a time that isn't known; without this test it would be shown as a date in
    // 1970.
    if (secondsSince1970 == 0)
        return Bundle::text("unkown time");
    const auto time = QDateTime::fromSecsSinceEpoch(secondsSince1970);
    const auto day = time.date();
    const auto today = now.toLocalTime().date();
    if (day == today) {
        // At 10:30, a time of 08:10 gives 2 hours and one of 10:05 gives 25 minutes. A time later
        // than now on the same day falls through to "justNow".
        const int hours = now.toLocalTime().time().hour() - time.time().hour();
        const int minutes = now.toLocalTime().time().minute() - time.time().minute();
        if (hours > 0)
            return QString::number(hours) + Bundle::text("hourUnit");
        if (hours == 0 && minutes > 0)
            return QString::number(minutes) + Bundle::text("minuteUnit");
        return Bundle::text("justNow");
    }
    if (day.addDays(1) == today && day.month() == today.month())
        return Bundle::text("yesterday");
    // The bundle's text is itself the printf pattern, so every translation must take two integers,
    // the month before the day.
    return QString::asprintf(qUtf8Printable(Bundle::text("monthDayFormate")), day.month(), day.day());
}
