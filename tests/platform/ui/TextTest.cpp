/*
 * Checks how text is broken into lines, measured and drawn, and how a label takes its size from
 * that. The expected numbers rest on the fixture's even letters.
 */
#include "platform/ui/drawing/Text.h"
#include "platform/ui/views/UILabel.h"
#include "support/EvenLetters.h"

#include <QPainter>
#include <gtest/gtest.h>

namespace {

class Text : public testing::Test {
protected:
    const EvenLetters letters;
    QFont font = systemFont(17);
};

} // namespace

// A width of 70 holds exactly "one two", and the blank at the break is dropped. Empty lines are
// kept.
TEST_F(Text, LinesBreakAtWordsAndWithinLongOnes) {
    EXPECT_EQ(textLines("one two three", font, 70), QStringList({"one two", "three"}));
    EXPECT_EQ(textLines("extraordinary", font, 50), QStringList({"extra", "ordin", "ary"}));
    EXPECT_EQ(textLines(QStringLiteral("音乐播放器"), font, 30),
              QStringList({QStringLiteral("音乐播"), QStringLiteral("放器")}));
    EXPECT_EQ(textLines("a\n\nb", font, 50), QStringList({"a", "", "b"}));
}

TEST_F(Text, SizeHoldsTheLimit) {
    EXPECT_EQ(textSize("one two three", font), QSizeF(130, 20));
    // A height of 0 sets no limit, while 30 has room for only one whole line.
    EXPECT_EQ(textSize("one two three", font, {70, 0}), QSizeF(70, 40));
    EXPECT_EQ(textSize("one two three", font, {70, 30}), QSizeF(70, 20));
    EXPECT_EQ(textSize("", font), QSizeF(0, 0));
}

TEST_F(Text, ALineBreakOnTheOnlyLineIsABlank) {
    // Takes the even letters away, so the comparison uses real glyphs.
    setTextMeasurer(nullptr);
    const auto size = textSize("one\ntwo", font);
    EXPECT_EQ(size, textSize("one two", font));
    const auto drawn = [&](const QString &text) {
        QImage picture(size.toSize() + QSize(2, 2), QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        drawText(painter, text, {{}, size}, font, Qt::black);
        return picture;
    };
    EXPECT_EQ(drawn("one\ntwo"), drawn("one two"));
}

TEST_F(Text, LabelTakesTheSizeOfItsText) {
    const auto label = make<UILabel>({5, 5, 70, 10});
    label->setText("one two three");
    label->sizeToFit();
    EXPECT_EQ(label->frame(), QRectF(5, 5, 130, 20));
    label->setFrame({5, 5, 70, 10});
    // 0 lets the label wrap: it keeps its width of 70 and grows to two lines.
    label->setNumberOfLines(0);
    label->sizeToFit();
    EXPECT_EQ(label->frame(), QRectF(5, 5, 70, 40));
}
