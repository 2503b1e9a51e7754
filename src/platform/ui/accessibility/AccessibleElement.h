#pragma once

#include "platform/core/Deferred.h"

#include <QAccessible>
#include <QRectF>
#include <optional>
#include <vector>

// What a view is to somebody who hears the screen instead of seeing it. Each class of views says it of
// itself.
struct AccessibleElement {
    // Something that is turned up and down.
    struct Scale {
        double value = 0;
        double lowest = 0;
        double highest = 1;
        double step = 0.05;
        Deferred<double> set; // by the user

        // The same, counted otherwise.
        [[nodiscard]] Scale from(double newLowest, double newHighest, double newStep) const {
            const auto count = [](double number, double low, double high, double newLow, double newHigh) {
                return newLow + (number - low) / (high - low) * (newHigh - newLow);
            };
            const auto old = *this;
            return {count(value, lowest, highest, newLowest, newHighest),
                    newLowest,
                    newHighest,
                    newStep,
                    {Unowned, [=](double number) {
                         old.set(count(number, newLowest, newHighest, old.lowest, old.highest));
                     }}};
        }
    };
    // A button or a text that the view draws instead of holding it.
    struct Mark {
        QString name;
        QRectF frame;
        bool isText = false;
        Deferred<> press = {}; // else it is tapped
    };

    QAccessible::Role role =
        QAccessible::NoRole; // none: the view only holds others, which stand in its place
    QString name = {};       // none: the texts in it, or beside it
    QString value = {};      // as one says it: "3:20"
    bool isPressable = false;
    Deferred<> press = {}; // else it is tapped
    bool isEnabled = true;
    bool isSelected = false;
    bool isSecret = false;         // what is written in it
    std::optional<bool> isOn = {}; // of a switch
    std::optional<Scale> scale = {};
    std::vector<Mark> marks = {};

    // It is turned up and down, and its value is more than a number: "3:20".
    [[nodiscard]] bool isWorded() const { return scale && !value.isEmpty() && role != QAccessible::Button; }
};
