#pragma once

#include "platform/ui/drawing/Text.h"

// While it lives each UTF-16 unit is 10 points wide and each line 20 high, whatever fonts the machine has.
class EvenLetters {
public:
    EvenLetters() { setTextMeasurer(std::make_shared<Measurer>()); }
    ~EvenLetters() { setTextMeasurer(nullptr); }

private:
    struct Measurer : TextMeasurer {
        double width(const QString &text, const QFont &) override { return 10.0 * double(text.size()); }
        double lineHeight(const QFont &) override { return 20; }
    };
};
