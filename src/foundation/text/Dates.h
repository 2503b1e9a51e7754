#pragma once

#include <QDateTime>
#include <QString>

// Local time as digits, for names that sort by time.
[[nodiscard]] QString secondString(const QDateTime &date); // yyyyMMddHHmmss
[[nodiscard]] QString minuteString(const QDateTime &date); // yyyyMMddHHmm
[[nodiscard]] QString hourString(const QDateTime &date);   // yyyyMMddHH
[[nodiscard]] QString dayString(const QDateTime &date);    // yyyyMMdd
// One of these by type, 0 to 3; a null text for any other.
[[nodiscard]] QString dateString(const QDateTime &date, int type);

// What stored and sent times count from: the beginning of 2001, universal time.
[[nodiscard]] qint64 millisecondsSince2001(const QDateTime &date);

// The platform's numbers for the parts of a date.
enum class CalendarUnit { Year = 4, Month = 8, Day = 16 };
[[nodiscard]] int dateComponentValue(const QDateTime &date, CalendarUnit unit);

// Times as the user reads them.
namespace FormatOutputTime {

// A length: "00:59", "01:00", "60:59", and with hours from 61 minutes on ("01:01:00").
[[nodiscard]] QString formatDisplayString(double seconds);

// "12-31 08:05"
[[nodiscard]] QString readableDateAndTimeDisplay(qint64 secondsSince1970);

// How long ago: hours or minutes today, "yesterday", else month and day.
[[nodiscard]] QString readableTimeDisplay(qint64 secondsSince1970,
                                          const QDateTime &now = QDateTime::currentDateTime());

} // namespace FormatOutputTime
