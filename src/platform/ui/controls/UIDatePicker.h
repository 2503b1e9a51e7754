#pragma once

#include "platform/ui/controls/UIControl.h"

#include <QDateTime>
#include <QTimeZone>

class PickerWheel;

// A date, or a time to count down from. Sends ValueChanged when the user has turned a wheel.
class UIDatePicker : public UIControl {
public:
    enum Mode { Date, CountDown };
    explicit UIDatePicker(Mode mode = Date) : mode_(mode) {}
    void init() override;

    Mode mode() const { return mode_; }
    QDateTime date() const { return {date_, QTime(0, 0), QTimeZone::utc()}; }
    void setDate(const QDateTime &date);
    void setRange(const QDateTime &from, const QDateTime &to); // an invalid end is open
    double countDown() const { return minutes_ * 60.0; }
    void setCountDown(double seconds); // at least a minute

    void layoutSubviews() override;

protected:
    void paintContent(QPainter &painter) override;

private:
    void turned();
    void show(bool animated);

    Mode mode_;
    QDate date_ = QDate::currentDate();
    QDate from_{1900, 1, 1};
    QDate to_{2100, 12, 31};
    int minutes_ = 1;
    std::vector<std::shared_ptr<PickerWheel>> wheels_;
};
