/*
 * Turns the text of an LRC or TRC lyric into timed lines, info tags and an offset, and rewrites
 * the offset tag in such a text. Reader walks the characters as a small state machine: a time tag
 * puts its time on a waiting list, and the text after it goes to the times that wait. That text
 * ends at the next tag or the end of the input and is cut at its first line break. parse and
 * withOffset both run the whole Reader, the one for its contents, the other for the places of its
 * tags.
 */
#include "lyrics/LyricParser.h"

#include "platform/core/Values.h"

#include <algorithm>

namespace LyricParser {

namespace {

// Far more than any song has. Breaking a line into rows takes the square of its length.
constexpr qsizetype LongestLine = 1000;
// Both limits count a line once for each of its time tags, so that a short text with many tags
// can't grow without bound.
constexpr qsizetype MostLines = 5000;
constexpr qsizetype MostLetters = 100'000;

// Takes 64 bits, so that minutes, seconds and fraction can be added up before the clamp. As each
// number is clamped too, the largest product, 350,000,000 times 60,000, still fits.
int clampedTime(qint64 time) {
    return static_cast<int>(std::clamp<qint64>(time, -LongestTime, LongestTime));
}

int number(const QString &text) {
    return clampedTime(Values::integer(text.trimmed()));
}

bool isLineBreak(QChar character) {
    return QStringView(u"\n\v\f\r\u0085\u2028\u2029").contains(character);
}

// The piece before the first mark is skipped, as is one without a closing bracket.
// "<300>te<200>xt<0>" gives two words of two characters, 300 and 200 ms long, and a duration of
// 500. The empty last piece only closes the line; an empty one in the middle stays as a pause.
LyricItem lineWithWords(const QString &marked) {
    LyricItem line;
    const auto pieces = marked.split(u'<');
    for (qsizetype index = 1; index < pieces.size(); ++index) {
        const auto close = pieces[index].indexOf(u'>');
        const auto word = pieces[index].mid(close + 1);
        if (close < 0 || (word.isEmpty() && index == pieces.size() - 1))
            continue;
        // Limited by what the line has left, so that its durations together stay within
        // LongestTime.
        const int duration =
            std::min(std::abs(number(pieces[index].left(close))), LongestTime - line.duration);
        line.words.append({duration, static_cast<int>(word.size())});
        line.text += word;
        line.duration += duration;
    }
    return line;
}

// Goes through the text once, character by character.
class Reader {
public:
    Reader(const QString &text, bool trc) : trc_(trc) {
        for (; at_ < text.size(); ++at_)
            read(text[at_]);
        // No tag follows the last text to end it, so that is done here.
        endLine();
        // Lines of one time must keep the order of the text, as linesInTurn gives them their turns
        // in it.
        std::stable_sort(contents.items.begin(), contents.items.end(),
                         [](const auto &one, const auto &other) { return one.timestamp < other.timestamp; });
    }

    struct Span {
        qsizetype start, length;
    };

    Contents contents;
    QList<Span> offsetTags;
    std::optional<qsizetype> firstTimeTag;

private:
    // The order matters: states are compared, and those from Minutes on are inside a time tag.
    enum class State { Text, TagOpened, InfoValue, Minutes, Seconds, Fraction };

    void read(QChar character) {
        const bool inTime = state_ >= State::Minutes;
        if (character == u'[' && !inTime) {
            // With nothing collected between two tags, as in "[00:10][00:50]la", the first time
            // goes on waiting and both get the line.
            if (state_ == State::Text && !collected_.isEmpty())
                endLine();
            tagStart_ = at_;
            negative_ = false;
            enter(State::TagOpened);
        } else if (state_ == State::Text) {
            collected_ += character;
        } else if (character == u']') {
            endTag();
            enter(State::Text);
        } else if (state_ == State::InfoValue) {
            collected_ += character;
        } else {
            readInTag(character);
        }
    }

    void readInTag(QChar character) {
        if (character >= u'0' && character <= u'9') {
            collected_ += character;
            // The first digit turns an opened tag into a time tag; a later one leaves the state as
            // it is.
            state_ = std::max(state_, State::Minutes);
        } else if (character == u'-') {
            negative_ = !negative_;
        } else if (state_ == State::TagOpened && character != u':') {
            collected_ += character;
        } else if (state_ == State::TagOpened) {
            name_ = collected_;
            enter(State::InfoValue);
        } else if (state_ == State::Minutes && character == u':') {
            time_ = number(collected_) * qint64{60'000};
            enter(State::Seconds);
        } else if (state_ == State::Seconds && (character == u'.' || character == u':')) {
            time_ += number(collected_) * qint64{1000};
            enter(State::Fraction);
        }
    }

    void enter(State state) {
        state_ = state;
        collected_.clear();
    }

    void endTag() {
        if (state_ == State::InfoValue && name_ == u"offset") {
            contents.offset = number(collected_);
            offsetTags.append({tagStart_, at_ + 1 - tagStart_});
        } else if (state_ == State::InfoValue) {
            contents.info[name_] = collected_.isNull() ? QString("") : collected_;
        } else if (state_ >= State::Seconds) {
            // Seconds must have been reached, so a number without a colon, such as "[12]", is no
            // time.
            const auto digits = collected_.size();
            // One digit means tenths, two mean hundredths, three thousandths. "[01:02.50]" arrives
            // with 62,000 in time_ and gives 62,500.
            const qint64 unit = state_ == State::Seconds ? 1000 : digits <= 1 ? 100 : digits == 2 ? 10 : 1;
            times_ += clampedTime((time_ + number(collected_) * unit) * (negative_ ? -1 : 1));
            firstTimeTag = firstTimeTag.value_or(tagStart_);
        }
    }

    // Every time that waits gets the text.
    void endLine() {
        const auto length =
            std::find_if(collected_.cbegin(), collected_.cend(), isLineBreak) - collected_.cbegin();
        const auto text = collected_.left(std::min<qsizetype>(length, LongestLine));
        auto line = trc_ ? lineWithWords(text) : LyricItem{.text = text};
        // The times are taken out at once, so that none is left for the next text even when a
        // limit ends the loop early.
        for (const int time : std::exchange(times_, {})) {
            line.timestamp = time;
            if (contents.items.size() == MostLines || letters_ + line.text.size() > MostLetters)
                return;
            letters_ += line.text.size();
            contents.items += line;
        }
    }

    const bool trc_;
    qsizetype at_ = 0;
    State state_ = State::Text;
    QString collected_;
    QList<int> times_;
    qsizetype letters_ = 0; // of all lines

    // Of the tag that is being read.
    qsizetype tagStart_ = 0;
    QString name_;
    qint64 time_ = 0;
    bool negative_ = false;
};

} // namespace

Contents parse(const QString &text, bool trc) {
    return Reader(text, trc).contents;
}

// Without an offset tag a new one goes before the first time tag, on a line of its own. With 500,
// a text of "[ti:x]" and "[00:01]a" on two lines gets "[offset:500]" between them.
QString withOffset(QString text, int offset) {
    const Reader reader(text, false);
    const auto tag = QStringLiteral("[offset:%1]").arg(offset);
    const QString lineEnd = text.contains(u"\r\n") ? "\r\n" : text.contains(u'\r') ? "\r" : "\n";
    if (reader.offsetTags.isEmpty())
        return offset == 0 ? text : text.insert(reader.firstTimeTag.value_or(0), tag + lineEnd);
    // The last one counts. If it is the only one, has a line to itself and would say 0, it goes.
    const auto [start, length] = reader.offsetTags.last();
    const bool alone = reader.offsetTags.size() == 1 && (start == 0 || isLineBreak(text[start - 1])) &&
                       QStringView(text).mid(start + length).startsWith(lineEnd);
    // With several tags, removing the last would let an earlier one count, so 0 is written into it
    // instead.
    return offset == 0 && alone ? text.remove(start, length + lineEnd.size())
                                : text.replace(start, length, tag);
}

} // namespace LyricParser
