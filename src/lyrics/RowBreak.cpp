/*
 * Chooses where a text that is too wide is broken, by measuring its beginnings and ends in the
 * given font. firstRowLength() decides between two ways: balanced() for texts that two rows can
 * hold by their width, greedy() for longer ones. Both start from the longest beginning that fits
 * and move left to a better place: a blank first, then the end of a clause, then the edge of a
 * Latin word. Positions count UTF-16 units, so the result is finally moved out of a surrogate
 * pair.
 */
#include "lyrics/RowBreak.h"

#include "platform/ui/drawing/Text.h"

#include <cmath>
#include <optional>

namespace {

bool isBlank(QChar character) {
    return character == u'\t' || character.category() == QChar::Separator_Space;
}

// Chinese breaks anywhere but before one of these.
bool endsClause(QChar character) {
    return QStringView(u"，。、；：？！…,.;:?!").contains(character) ||
           character.category() == QChar::Punctuation_Close ||
           character.category() == QChar::Punctuation_FinalQuote;
}

bool isLatinLetter(QChar character) {
    return character.isLetter() && character.script() == QChar::Script_Latin;
}

class Breaker {
public:
    Breaker(const QString &text, const QFont &font, double width) : text_(text), font_(font), width_(width) {}

    int greedy() const {
        const int fitting = longestFitting(static_cast<int>(text_.size()));
        // The search starts at the character right after the fitting part, so a blank there lets
        // that part stay whole. The blank itself goes to the next row.
        if (const int blank = blankBefore(fitting + 1); blank > 0)
            return blank;
        // Only the last third is searched, so that the row isn't left too short: with 12 fitting,
        // the ends 12 to 9 are tried.
        for (int end = fitting; 3 * end > 2 * fitting; --end)
            if (isClauseEnd(end))
                return end;
        return beforeWord(fitting);
    }

    // The break moves left for as long as the rows come closer to each other and the second one fits.
    int balanced() const {
        const int size = static_cast<int>(text_.size());
        if (const auto atBlank = balance(blankBefore(longestFitting(size) + 1), true))
            return *atBlank;
        // Looks outwards from the middle, by a sixth of the length at most: for 12 characters at
        // 6, 7, 5, 8 and 4.
        for (int away = 0; away <= size / 6; ++away)
            for (const int end : {size / 2 + away, size / 2 - away})
                if (isClauseEnd(end) && measure(text_.left(end)) <= width_ &&
                    measure(text_.mid(end)) <= width_)
                    return end;
        return *balance(beforeWord(longestFitting(size)), false);
    }

private:
    // With characters 10 wide and a width of 110, "aaa bbb ccc ddd" starts at blank 11, where the
    // rows are 110 and 30. Blank 7 makes them 70 and 70, blank 3 makes them 30 and 110, which is
    // worse, so 7 is returned. If the second row is too wide from the start, the first position is
    // returned; with no position at all, nothing.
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
        // The full text is taken not to fit, so limit is never measured and the result stays below
        // it. That keeps text_[result] a valid character for the callers.
        int fits = 1;
        while (limit - fits > 1) {
            const int middle = (fits + limit) / 2;
            (measure(text_.left(middle)) <= width_ ? fits : limit) = middle;
        }
        return fits;
    }

    // A mark followed by another one isn't an end yet, so "！？" stays together.
    bool isClauseEnd(int at) const { return at > 0 && endsClause(text_[at - 1]) && !endsClause(text_[at]); }

    int blankBefore(int at) const { // 0: none
        while (--at > 0 && !isBlank(text_[at])) {
        }
        return at;
    }

    // Out of a word, unless that begins the row.
    int beforeWord(int at) const {
        const auto isInside = [this](int place) {
            return endsClause(text_[place]) ||
                   (isLatinLetter(text_[place]) && isLatinLetter(text_[place - 1]));
        };
        int start = at;
        while (start > 0 && isInside(start))
            --start;
        // For "我爱hello" and 5 this gives 2, before the "h". A word that reaches back to the start,
        // or to the first character, is cut at the place asked for.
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
    // A pair is kept whole by breaking before it, or after it when it begins the text: a text of
    // one such pair gets 1 above and 2 here.
    if (length < text.size() && text[length].isLowSurrogate())
        return length > 1 ? length - 1 : 2;
    return length;
}
