/*
 * Measures text, breaks it into lines, shortens it and paints it. Widths come from a replaceable
 * measurer and are kept by font and text in one cache that a mutex guards. Breaking searches for
 * the longest piece that fits, then steps back to a place where a line may end. textSize and
 * drawText both build on this breaking and on the same widths.
 */
#include "platform/ui/drawing/Text.h"

#include "platform/core/Bundle.h"

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QHash>
#include <QImage>
#include <QMutex>
#include <QPainter>
#include <QTextBoundaryFinder>
#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr double GlowRadius = 6;

// Measured again and again while layouts settle and lists scroll, and slow to measure.
constexpr int MostMeasuredTexts = 20000;

constexpr std::size_t AllLines = std::numeric_limits<std::size_t>::max();

struct Measured {
    QMutex mutex; // guards the other two
    QHash<QPair<QString, QString>, double> widths;
    std::shared_ptr<TextMeasurer> measurer = std::make_shared<TextMeasurer>();

    // Hands out a share of the measurer, which keeps it alive for a caller that measures after the
    // lock is gone, even if setTextMeasurer replaces it meanwhile.
    std::shared_ptr<TextMeasurer> current() {
        const QMutexLocker lock(&mutex);
        return measurer;
    }
};

Measured &measured() {
    static Measured one;
    return one;
}

double textWidth(const QString &text, const QFont &font) {
    auto &cache = measured();
    const auto key = qMakePair(font.key(), text);
    {
        const QMutexLocker lock(&cache.mutex);
        if (const auto known = cache.widths.constFind(key); known != cache.widths.constEnd())
            return *known;
    }
    // Measured without the lock, so that slow measuring holds nobody up. Two threads may measure
    // the same text; the later result takes the same place.
    const double width = cache.current()->width(text, font);
    const QMutexLocker lock(&cache.mutex);
    if (cache.widths.size() >= MostMeasuredTexts)
        cache.widths.clear();
    cache.widths.insert(key, width);
    return width;
}

// Texts may be much longer than anything that can be seen, and measuring all of one takes its time: the
// lengths to try first.
constexpr qsizetype UsualLength = 256;

// Measures beginnings of 256, 512, 1024 characters and so on, and stops at the first that is too
// wide. This relies on a beginning being no wider than the whole.
bool isWider(QStringView text, const QFont &font, double width) {
    for (qsizetype length = UsualLength; length < text.size(); length *= 2)
        if (textWidth(text.first(length).toString(), font) > width)
            return true;
    return textWidth(text.toString(), font) > width;
}

// How much of the text, from its start or up to its end, is at most so wide.
qsizetype fittingLength(QStringView text, const QFont &font, double width, bool fromEnd = false) {
    const auto doesFit = [&](qsizetype length) {
        return textWidth((fromEnd ? text.last(length) : text.first(length)).toString(), font) <= width;
    };
    // Doubles the length until it fails, then halves the gap. fits is 0 or a length that fits,
    // tooLong one that doesn't or one past the end. If 300 of 1000 characters fit, 256 passes, 512
    // fails, and the search goes on between them.
    qsizetype fits = 0;
    qsizetype tooLong = UsualLength;
    while (tooLong <= text.size() && doesFit(tooLong))
        fits = std::exchange(tooLong, 2 * tooLong);
    tooLong = std::min(tooLong, text.size() + 1);
    while (tooLong - fits > 1) {
        const auto middle = (fits + tooLong) / 2;
        (doesFit(middle) ? fits : tooLong) = middle;
    }
    // Never through the middle of a character.
    const auto splits = [&](qsizetype at) { return at > 0 && at < text.size() && text[at].isLowSurrogate(); };
    // Giving up one more unit drops the whole pair, whichever end the piece is taken from.
    while (fits > 0 && splits(fromEnd ? text.size() - fits : fits))
        --fits;
    return fits;
}

qsizetype lineLength(QStringView text, const QFont &font, double width, LineBreak lineBreak) {
    // At least one, or brokenLines would never get past a character wider than the line.
    const auto fits = std::max<qsizetype>(1, fittingLength(text, font, width));
    if (fits >= text.size() || lineBreak == LineBreak::Character)
        return fits;
    // Blanks at the end of a line hang over its edge.
    auto reach = fits;
    while (reach < text.size() && text[reach].isSpace())
        ++reach;
    // The finder also sees text after the place, since that decides whether a line may end there.
    // If 8 characters of "hello world" fit, the last such place is 6 and the line is "hello ". A
    // word too long for a line has none and is cut where it stops fitting.
    QTextBoundaryFinder finder(QTextBoundaryFinder::Line, text.left(reach + UsualLength).toString());
    finder.setPosition(reach);
    const auto at = finder.isAtBoundary() ? reach : finder.toPreviousBoundary();
    return at > 0 ? at : fits;
}

struct Line {
    qsizetype start, end; // with the blanks at its end, without the line break
};

// All lines, or enough of them.
std::vector<Line> brokenLines(const QString &text, const QFont &font, double width, LineBreak lineBreak,
                              std::size_t enough) {
    std::vector<Line> lines;
    const QStringView whole(text);
    // start may equal the size: an empty text gives one empty line, and a text that ends in a line
    // break gets an empty last one.
    for (qsizetype start = 0; start <= text.size() && lines.size() < enough;) {
        const auto next = text.indexOf(u'\n', start);
        const auto end = next < 0 ? text.size() : next;
        while (lines.size() < enough && isWider(whole.sliced(start, end - start), font, width)) {
            const auto length = lineLength(whole.sliced(start, end - start), font, width, lineBreak);
            if (length >= end - start)
                break;
            lines.push_back({start, start + length});
            start += length;
        }
        // If the limit is reached within a paragraph, its unmeasured rest still follows as one
        // more line, so the result can be one longer than enough. The callers deal with that.
        lines.push_back({start, end});
        start = end + 1;
    }
    return lines;
}

std::size_t linesIn(double room, double lineHeight) {
    // The small addition makes up for rounding: 59.9999 of room at a height of 20 holds three
    // lines, not two. Less room than one line still counts as one.
    return std::max<std::size_t>(1, static_cast<std::size_t>(room / lineHeight + 0.001));
}

QStringList textsOf(const std::vector<Line> &lines, const QString &text) {
    QStringList texts;
    for (const auto &line : lines) {
        const auto whole = text.mid(line.start, line.end - line.start);
        // A line broken within a paragraph loses its outer blanks; one that ends at a line break
        // or at the end of the text keeps them.
        texts += line.end < text.size() && text[line.end] != u'\n' ? whole.trimmed() : whole;
    }
    return texts;
}

QString onOneLine(QString text) {
    return text.replace(u'\n', u' ');
}

QString shortened(const QString &text, const QFont &font, double width, LineBreak lineBreak) {
    if (lineBreak == LineBreak::Clip || !isWider(text, font, width))
        return text;
    static const QString dots(QChar(0x2026));
    const double room = width - textWidth(dots, font);
    if (lineBreak != LineBreak::Middle)
        return text.left(fittingLength(text, font, room)).trimmed() + dots;
    // The tail gets what the head leaves over: of 90 points of room the head may take 45, and if
    // it fills 42, the tail may take 48.
    const auto head = text.left(fittingLength(text, font, room / 2));
    return head + dots + text.right(fittingLength(text, font, room - textWidth(head, font), true));
}

// Paints 24 faint copies of the text on circles of 1.5 and 3 points around its place, which add up
// where they overlap. The painter must already have the font.
void paintGlow(QPainter &painter, const QString &text, QPointF baseline, const QFont &font,
               const QColor &glow) {
    constexpr int Steps = 12;
    auto color = glow;
    color.setAlphaF(glow.alphaF() / 6);
    painter.setPen(color);
    for (const double radius : {GlowRadius / 4, GlowRadius / 2})
        for (int step = 0; step < Steps; ++step) {
            const double angle = 2 * M_PI * step / Steps;
            painter.drawText(baseline + QPointF(radius * std::cos(angle), radius * std::sin(angle)), text);
        }
    Q_UNUSED(font)
}

} // namespace

double TextMeasurer::width(const QString &text, const QFont &font) {
    return QFontMetricsF(font).horizontalAdvance(text);
}

double TextMeasurer::lineHeight(const QFont &font) {
    return QFontMetricsF(font).height();
}

void setTextMeasurer(std::shared_ptr<TextMeasurer> measurer) {
    auto &cache = measured();
    const QMutexLocker lock(&cache.mutex);
    // Widths from the previous measurer don't hold for the new one, so both change under one lock.
    cache.widths.clear();
    cache.measurer = measurer ? std::move(measurer) : std::make_shared<TextMeasurer>();
}

QFont systemFont(double size, bool bold) {
    // Many characters are written differently in the two scripts.
    const bool traditional = Bundle::language() == u"zh-Hant";
    QFont font(
        QStringList{traditional ? QStringLiteral("Noto Sans CJK TC") : QStringLiteral("Noto Sans CJK SC"),
                    QStringLiteral("Noto Sans"), QStringLiteral("Sans Serif")});
    // QFont takes no pixel size below 1.
    font.setPixelSize(std::max(1, static_cast<int>(std::lround(size))));
    font.setWeight(bold ? QFont::Bold : QFont::Normal);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

std::optional<QFont> fontNamed(const QString &name, double size) {
    // Three names that layouts ask for, and what stands in for them here.
    static const QHash<QString, bool> boldness = {{QStringLiteral("Helvetica"), false},
                                                  {QStringLiteral("ArialRoundedMTBold"), true},
                                                  {QStringLiteral("Thonburi-Bold"), true}};
    if (const auto known = boldness.constFind(name); known != boldness.constEnd())
        return systemFont(size, *known);
    if (!QFontDatabase::hasFamily(name))
        return std::nullopt;
    auto font = systemFont(size);
    // The system's families stay behind the named one, for characters that it lacks.
    font.setFamilies(QStringList{name} + font.families());
    return font;
}

double lineHeight(const QFont &font) {
    return measured().current()->lineHeight(font);
}

QStringList textLines(const QString &text, const QFont &font, double width, LineBreak lineBreak) {
    return textsOf(brokenLines(text, font, width, lineBreak, AllLines), text);
}

QSizeF textSize(const QString &text, const QFont &font, QSizeF limit, LineBreak lineBreak) {
    if (text.isEmpty())
        return {0, 0};
    const double height = lineHeight(font);
    if (limit.width() <= 0)
        return {textWidth(onOneLine(text), font), height};
    const bool wraps = lineBreak == LineBreak::Word || lineBreak == LineBreak::Character;
    const auto room = limit.height() > 0 ? linesIn(limit.height(), height) : AllLines;
    auto lines = wraps ? textsOf(brokenLines(text, font, limit.width(), lineBreak, room), text)
                       : QStringList{onOneLine(text)};
    lines = lines.mid(0, static_cast<qsizetype>(std::min<std::size_t>(room, lines.size())));
    double width = 0;
    // A line wider than the limit counts as just the limit, and isWider finds that out without
    // measuring all of a long one.
    for (const auto &line : lines)
        width = std::max(width, isWider(line, font, limit.width()) ? limit.width() : textWidth(line, font));
    return {width, height * static_cast<double>(lines.size())};
}

void drawText(QPainter &painter, const QString &text, const QRectF &rect, const QFont &font,
              const QColor &color, Alignment alignment, LineBreak lineBreak, const QColor &glow) {
    if (text.isEmpty() || rect.isEmpty())
        return;
    const double height = lineHeight(font);
    const auto room = linesIn(rect.height(), height);
    const auto wrap = lineBreak == LineBreak::Character ? LineBreak::Character : LineBreak::Word;
    QStringList lines = {text};
    if (room > 1) {
        // Asks for one line more than there is room for, to learn whether text is left over.
        const auto broken = brokenLines(text, font, rect.width(), wrap, room + 1);
        lines = textsOf(broken, text);
        // What doesn't fit any more shows in the last line that does.
        if (broken.size() > room)
            lines = lines.mid(0, static_cast<qsizetype>(room) - 1) << text.mid(broken[room - 1].start);
    }
    lines.last() = onOneLine(lines.last());
    if (room == 1 && lineBreak == LineBreak::Word)
        lineBreak = LineBreak::Tail;

    painter.setFont(font);
    const double ascent = QFontMetricsF(font).ascent();
    double y = rect.top();
    for (const auto &whole : lines) {
        // The hundredth of a point keeps rounding from shortening a line that fits exactly.
        const auto line = shortened(whole, font, rect.width() + 0.01, lineBreak);
        // Negative for a clipped text that is too wide; centred, it then hangs over both edges
        // alike.
        const double spare = rect.width() - textWidth(line, font);
        const double indent = alignment == Alignment::Center  ? spare / 2
                              : alignment == Alignment::Right ? spare
                                                              : 0;
        const QPointF baseline(rect.left() + indent, y + ascent);
        if (glow.isValid())
            paintGlow(painter, line, baseline, font, glow);
        painter.setPen(color);
        painter.drawText(baseline, line);
        y += height;
    }
}
