/*
 * Tells how far a line with timed words has been sung, cuts such a line into rows, and turns it
 * into text or into archive fields and back. The words are taken to follow each other through the
 * text without gaps, so that a word's place is the sum of the lengths before it.
 */
#include "lyrics/LyricItem.h"

#include "platform/ui/drawing/Text.h"

#include <algorithm>

std::optional<WordProgress> LyricItem::getSeperateInfoWithElapsedTime(int elapsed) const {
    if (type == Type::Gap)
        return WordProgress();
    if (words.isEmpty())
        return std::nullopt;
    int sung = 0;
    for (const auto &word : words) {
        // In its very last millisecond a word still counts as current, with a rate of 1. Words of
        // 300 and 200 ms with two characters each give {2, 2, 0.5} at 400. The test for elapsed >
        // 0 also keeps a word of no duration from dividing by zero.
        if (elapsed <= word.duration)
            return WordProgress{sung, word.length, elapsed > 0 ? double(elapsed) / word.duration : 0};
        elapsed -= word.duration;
        sung += word.length;
    }
    return WordProgress{static_cast<int>(text.size())};
}

double LyricItem::getSeperateWidthByElapseTime(int elapsed, const QFont &font) const {
    const auto progress = getSeperateInfoWithElapsedTime(elapsed).value_or(WordProgress());
    return textSize(text.left(progress.elapsedLength), font).width() +
           textSize(text.mid(progress.elapsedLength, progress.currentLength), font).width() * progress.rate;
}

LyricItem LyricItem::part(int start, int length) const {
    const int end = start + length;
    LyricItem row{.text = text.mid(start, length)};
    for (int next = 0; const auto &word : words) {
        const int first = std::exchange(next, next + word.length);
        int inside = std::min(next, end) - std::max(first, start);
        // A word without characters is a pause. One that lies right at the break goes to the next
        // row, as its place is no longer before end.
        const bool pause = word.length == 0 && first >= start && first < end;
        if (inside <= 0 && !pause)
            continue;
        // A space that is a word by itself stays as a pause with its full time; one that ends a
        // word from the former row gets no entry here.
        const bool isLeadingSpace = first <= start && inside == 1 && length > 1 && row.text.startsWith(u' ');
        if (isLeadingSpace) {
            row.text.remove(0, 1);
            inside = 0;
            if (first < start)
                continue;
        }
        // The space that is left behind takes no time in the next row, so this one has it.
        const bool whole = isLeadingSpace || pause ||
                           (first >= start && next == end + 1 && QStringView(text).mid(end, 1) == u" ");
        // A cut word of 600 ms and six characters gives 400 to a row with four of them and 200 to
        // the next. The product is taken in 64 bits, because a long duration times a length can
        // overflow an int.
        const auto share = whole ? word.duration : qint64{word.duration} * inside / word.length;
        row.words.append({static_cast<int>(share), std::max(inside, 0)});
        row.duration += static_cast<int>(share);
    }
    return row;
}

// Only text that belongs to a word comes out, so a line without words gives an empty string.
QString LyricItem::originalText() const {
    QString marked;
    for (qsizetype next = 0; const auto &word : words)
        marked += u'<' + QString::number(word.duration) + u'>' +
                  text.mid(std::exchange(next, next + word.length), word.length);
    return marked;
}

QString LyricItem::description() const {
    QString all = QString::number(timestamp) + u' ' + text;
    for (const auto &word : words)
        all += QStringLiteral(" <%1,%2>").arg(word.length).arg(word.duration);
    return all;
}

QVariantMap LyricItem::archiveFields() const {
    QVariantList numbers;
    for (const auto &word : words)
        numbers << word.length << word.duration;
    return {{"KeyLyricItemDuration", duration},
            {"KeyLyricItemTimestamp", timestamp},
            {"KeyLyricItemText", text},
            {"KeyLyricItemType", static_cast<int>(type)},
            {"KeyLyricItemWords", numbers}};
}

LyricItem LyricItem::fromArchive(const QVariantMap &fields) {
    LyricItem item{.timestamp = fields["KeyLyricItemTimestamp"].toInt(),
                   .text = fields["KeyLyricItemText"].toString(),
                   .duration = fields["KeyLyricItemDuration"].toInt(),
                   .type = fields["KeyLyricItemType"].toInt() == 1 ? Type::Gap : Type::Line};
    const auto numbers = fields["KeyLyricItemWords"].toList();
    // The list holds length before duration, the reverse of the order in TrcTimeItem. A length at
    // the end without its duration is left out.
    for (qsizetype at = 0; at + 1 < numbers.size(); at += 2)
        item.words.append({numbers[at + 1].toInt(), numbers[at].toInt()});
    return item;
}
