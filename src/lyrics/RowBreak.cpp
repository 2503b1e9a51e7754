#include "lyrics/RowBreak.h"

#include "platform/ui/drawing/Text.h"

#include <cmath>
#include <optional>

namespace {

bool isBlank(QChar character) {
    return character == u'\t' || character.category() == QChar::Separator_Space;
}

// Chinese breaks anywhere.
bool isLatinLetter(QChar character) {
    return character.isLetter() && character.script() == QChar::Script_Latin;
}

class Breaker {
public:
    Breaker(const QString &text, const QFont &font, double width) : text_(text), font_(font), width_(width) {}

    int greedy() const {
        const int fitting = longestFitting(static_cast<int>(text_.size()));
        const int blank = blankBefore(fitting + 1);
        return blank > 0 ? blank : beforeWord(fitting);
    }

    // The break moves left for as long as the rows come closer to each other and the second one fits.
    int balanced() const {
        const int size = static_cast<int>(text_.size());
        if (const auto atBlank = balance(blankBefore(longestFitting(size) + 1), true))
            return *atBlank;
        return *balance(beforeWord(longestFitting(size)), false);
    }

private:
    std::optional<int> balance(int at, bool atBlanks) const {
        std::optional<int> best;
        for (double bestDifference = INFINITY; at > 0; at = atBlanks ? blankBefore(at)
                                                            : at > 1 ? beforeWord(at - 1)
                                                                     : 0) {
            const double right = measure(atBlanks ? text_.mid(at).trimmed() : text_.mid(at));
            const double difference = std::abs(measure(text_.left(at)) - right);
            if (right > width_ || (!text_[at].isLowSurrogate() && difference >= bestDifference))
                return best.value_or(at);
            if (!text_[at].isLowSurrogate()) {
                best = at;
                bestDifference = difference;
            }
        }
        return best;
    }

    double measure(const QString &text) const { return textSize(text, font_).width(); }

    // Of the beginnings that are shorter than the limit; 1 when none fits.
    int longestFitting(int limit) const {
        int fits = 1;
        while (limit - fits > 1) {
            const int middle = (fits + limit) / 2;
            (measure(text_.left(middle)) <= width_ ? fits : limit) = middle;
        }
        return fits;
    }

    int blankBefore(int at) const { // 0: none
        while (--at > 0 && !isBlank(text_[at])) {
        }
        return at;
    }

    // Out of a word, unless that begins the row.
    int beforeWord(int at) const {
        int start = at;
        while (start > 0 && isLatinLetter(text_[at]) && isLatinLetter(text_[start - 1]))
            --start;
        return start > 1 ? start : at;
    }

    const QString &text_;
    const QFont &font_;
    const double width_;
};

} // namespace

int firstRowLength(const QString &text, const QFont &font, double width) {
    const Breaker breaker(text, font, width);
    const int length = text.size() < 3                             ? 1
                       : textSize(text, font).width() <= 2 * width ? breaker.balanced()
                                                                   : breaker.greedy();
    if (length < text.size() && text[length].isLowSurrogate())
        return length > 1 ? length - 1 : 2;
    return length;
}
