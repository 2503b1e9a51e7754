/*
 * Draws three strengths as rings, each with a label inside and, in the captioned style, a word
 * below. One table gives their order: init() makes a dial for each of its rows, and setStrengths()
 * and readableText() then pair dial and row by index. Until init() has run there are no dials, and
 * the other methods have nothing to fill, colour or lay out.
 */
#include "effect-screens/views/StrengthDials.h"

#include "effect-screens/EffectLook.h"
#include "effect-settings/cloud/TAEqualizerModel.h"
#include "platform/core/Bundle.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/controls/TVCircularProgressView.h"

namespace {

// The pointer to member picks the strength out of whichever model is passed in, so one loop serves
// all three rings.
struct DialKind {
    const char *letter;
    const char *captionKey;
    int TAEqualizerModel::*strength;
};
constexpr DialKind DialKinds[] = {{"B", "BassBoostShort", &TAEqualizerModel::bass},
                                  {"T", "TrebleBoostShort", &TAEqualizerModel::treble},
                                  {"S", "VirtualizerShort", &TAEqualizerModel::virtualizer}};

} // namespace

void StrengthDials::init() {
    UIView::init();
    setUserInteractionEnabled(false);
    const bool small = style_ == Style::Lettered;
    for (const DialKind &kind : DialKinds) {
        dials_.push_back(
            {add<TVCircularProgressView>({}),
             add<UILabel>({}, systemFont(small ? 8 : 12), QColor(), Alignment::Center, kind.letter),
             add<UILabel>({}, systemFont(11), QColor(), Alignment::Center,
                          small ? QString() : Bundle::text(kind.captionKey))});
        dials_.back().ring->setCircleWidth(small ? 2 : 3.5);
    }
    // Has to come after the loop: it colours the dials that exist by then, and their labels were
    // made with an invalid QColor.
    setOnBlue(false);
}

void StrengthDials::setStrengths(const TAEqualizerModel &model) {
    for (std::size_t i = 0; i < dials_.size(); ++i) {
        // Strengths count in thousandths: 650 sets the ring to 0.65 and, in the captioned style,
        // writes 65.
        const double value = model.*DialKinds[i].strength / 1000.0;
        dials_[i].ring->setValue(value);
        if (style_ == Style::Captioned)
            dials_[i].inside->setText(QString::number(qRound(model.*DialKinds[i].strength / 10.0)));
    }
}

void StrengthDials::setOnBlue(bool onBlue) {
    for (const Dial &dial : dials_) {
        dial.ring->setTrackColor(onBlue ? EffectLook::white(0.25) : QColor(0xe2, 0xec, 0xf0));
        dial.ring->setBeginColor(onBlue ? QColor(Qt::white) : EffectLook::Accent);
        dial.ring->setEndColor(onBlue ? QColor(Qt::white) : EffectLook::Sky);
        for (const auto &label : {dial.inside, dial.caption})
            label->setTextColor(onBlue ? EffectLook::white(0.85) : EffectLook::QuietText);
    }
}

QString StrengthDials::readableText() const {
    QStringList texts;
    // The words come from the table, as the lettered style leaves its captions empty, and the
    // numbers from the rings: 0.65 reads as 65.
    for (std::size_t i = 0; i < dials_.size(); ++i)
        texts << Bundle::text(DialKinds[i].captionKey) +
                     QString::number(qRound(dials_[i].ring->value() * 100));
    return texts.join(u"，");
}

void StrengthDials::layoutSubviews() {
    const bool small = style_ == Style::Lettered;
    const double step = bounds().width() / 3;
    const double captionHeight = small ? 0 : 18;
    // The tightest of column, height and 52 decides. Captioned in 300 by 60, that is the least of
    // 90, 42 and 52: rings of 42 with their top at 0.
    const double side =
        std::floor(std::min({step - (small ? 2 : 10), bounds().height() - captionHeight, 52.0}));
    const double top = std::round((bounds().height() - side - captionHeight) / 2);
    double x = 0;
    for (const Dial &dial : dials_) {
        dial.ring->setFrame({std::round(x + (step - side) / 2), top, side, side});
        dial.inside->setFrame(dial.ring->frame());
        dial.caption->setFrame({x, top + side + 2, step, captionHeight});
        x += step;
    }
}
