/*
 * Couples a bar of section letters with a large letter that fades out after a choice. The owner
 * hands in the letters and reports scrolling, which moves the selection and may bring the bar in.
 * A letter chosen on the bar goes back to the owner as a section index.
 */
#include "library-screens/songs/SongIndexStrip.h"

#include "themes/ThemeManage.h"
#include "ui-kit/helpers/TipViews.h"

SongIndexStrip::SongIndexStrip(UIView &canvas, Deferred<int> sectionChosen)
    : bar_(canvas.add<SectionIndexBar>({})),
      tipsView_(makeTipTextField(canvas.bounds(), {60, 60})),
      sectionChosen_(std::move(sectionChosen)) {
    tipsView_->setFont(systemFont(25));
    canvas.addSubview(tipsView_);
}

void SongIndexStrip::init() {
    bar_->setDelegate(weak(this));
    loadSectionIndexThemeElements();
}

void SongIndexStrip::setLetters(const QStringList &letters, int songCount) {
    letters_ = letters;
    bar_->setSectionIndexTitle(letters);
    // Both limits must be met: 20 songs under five letters are enough, 500 songs under four are
    // not.
    isWorthShowing_ = songCount >= 20 && letters.size() > 4;
    if (!isWorthShowing_ && !bar_->hidden())
        bar_->slideOut();
}

void SongIndexStrip::place(const QRectF &freeArea) {
    constexpr double Width = 26; // that leaves the hearts free
    const double height = std::min(420.0, freeArea.height() - 8);
    const double shownX = freeArea.right() - Width;
    // The bar starts hidden just past the right edge. With that edge at 1000 it slides in to 974,
    // and the tip spans 904 to 964, ten points clear of it.
    bar_->setFrame({freeArea.right(), freeArea.center().y() - height / 2, Width, height});
    bar_->setHideXAndShowX(freeArea.right(), shownX);
    tipsView_->setFrame({shownX - 70, bar_->frame().top(), 60, 60});
}

void SongIndexStrip::loadSectionIndexThemeElements() {
    const auto theme = currentTheme();
    const auto &panel = theme->subBarPanel();
    bar_->setNormalTextColor(panel.titleTextColor().normalColor);
    bar_->setFocusTextColor(panel.titleTextColor().highlightColor);
    bar_->setNormalBackgroundColor(panel.backgroundColor().normalColor);
    bar_->setPressedBackgroundColor(panel.backgroundColor().highlightColor);
}

void SongIndexStrip::scrolledTo(int section, bool isByHand) {
    bar_->setSelection(section);
    // Scrolling by code moves the selection too, but does not bring the bar in.
    if (isByHand && isWorthShowing_)
        bar_->show();
    if (!bar_->hidden())
        bar_->hideDelayed(); // however the list comes to rest
}

void SongIndexStrip::sectionIndexBarSelected(SectionIndexBar &, int index) {
    if (index < 0 || index >= letters_.size())
        return;
    sectionChosen_(index);
    tipsView_->setText(letters_[index]);
    fadeOutTipView(*tipsView_, 3);
}
