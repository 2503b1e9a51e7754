/*
 * Lets the user choose a date with three wheels or a countdown with two. The value lives in date_
 * or minutes_, and the wheels only display it: the setters change it and call show(), while
 * turned() reads the rows, corrects what they say, shows the result and sends ValueChanged.
 * init(), show() and turned() have to agree on which wheel stands for what. The setters need
 * init() to have run, since show() reaches into wheels_.
 */
#include "platform/ui/controls/UIDatePicker.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/PickerWheel.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

// 1439, which is 23 hours and 59 minutes, the most that the two wheels can show.
constexpr int LongestCountDown = 24 * 60 - 1; // minutes

QStringList numbers(int from, int to, const QString &unit) {
    QStringList list;
    for (int number = from; number <= to; ++number)
        list << QString::number(number) + unit;
    return list;
}

} // namespace

void UIDatePicker::init() {
    UIControl::init();
    for (int wheel = 0; wheel < (mode_ == Date ? 3 : 2); ++wheel) {
        wheels_.push_back(make<PickerWheel>({}));
        wheels_.back()->onTurned([this] { turned(); });
        addSubview(wheels_.back());
    }
    show(false);
}

void UIDatePicker::setDate(const QDateTime &date) {
    date_ = std::clamp(date.toUTC().date(), from_, to_);
    show(false);
}

void UIDatePicker::setRange(const QDateTime &from, const QDateTime &to) {
    if (from.isValid())
        from_ = from.toUTC().date();
    if (to.isValid())
        to_ = std::max(from_, to.toUTC().date());
    date_ = std::clamp(date_, from_, to_);
    show(false);
}

void UIDatePicker::setCountDown(double seconds) {
    // Rounded to the nearest minute and then limited: 90 seconds give 2 minutes, 20 seconds give 0
    // and become 1.
    minutes_ = std::clamp(static_cast<int>(std::lround(seconds / 60)), 1, LongestCountDown);
    show(false);
}

// The titles are made anew each time, because the years depend on the range and the number of days
// on the month. Rows count from the first title: with a range from 1900, the year 2024 is row 124.
void UIDatePicker::show(bool animated) {
    if (mode_ == Date) {
        wheels_[0]->setTitles(numbers(from_.year(), to_.year(), Bundle::text("Picker Year")));
        wheels_[1]->setTitles(numbers(1, 12, Bundle::text("Picker Month")));
        wheels_[2]->setTitles(numbers(1, date_.daysInMonth(), Bundle::text("Picker Day")));
        wheels_[0]->setRow(date_.year() - from_.year(), animated);
        wheels_[1]->setRow(date_.month() - 1, animated);
        wheels_[2]->setRow(date_.day() - 1, animated);
        return;
    }
    wheels_[0]->setTitles(numbers(0, 23, u' ' + Bundle::text("Picker Hours")));
    wheels_[1]->setTitles(numbers(0, 59, u' ' + Bundle::text("Picker Minutes")));
    // 135 minutes are row 2 and row 15.
    wheels_[0]->setRow(minutes_ / 60, animated);
    wheels_[1]->setRow(minutes_ % 60, animated);
}

void UIDatePicker::turned() {
    if (mode_ == Date) {
        const int year = from_.year() + wheels_[0]->row();
        const int month = 1 + wheels_[1]->row();
        // When January 31 is turned to February, the day wheel still stands at 31, which would
        // make an invalid date. The day is cut to the length of the month, 28 or 29, before the
        // range is applied.
        const int day = std::min(1 + wheels_[2]->row(), QDate(year, month, 1).daysInMonth());
        date_ = std::clamp(QDate(year, month, day), from_, to_);
    } else {
        // Both wheels at 0 become one minute. The upper end needs no check, as the last rows add
        // up to LongestCountDown.
        minutes_ = std::max(1, wheels_[0]->row() * 60 + wheels_[1]->row());
    }
    show(true); // what can't be chosen turns back
    sendActions(ControlEvent::ValueChanged);
}

void UIDatePicker::layoutSubviews() {
    UIControl::layoutSubviews();
    const double width = bounds().width() / static_cast<double>(wheels_.size());
    for (std::size_t wheel = 0; wheel < wheels_.size(); ++wheel)
        wheels_[wheel]->setFrame({width * static_cast<double>(wheel), 0, width, bounds().height()});
    show(false);
}

void UIDatePicker::paintContent(QPainter &painter) {
    // The band is one row high about the middle, where the chosen row stands.
    const double top = bounds().center().y() - PickerWheel::RowHeight / 2;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 16));
    painter.drawRoundedRect(QRectF(8, top, bounds().width() - 16, PickerWheel::RowHeight), 8, 8);
}
