#pragma once

#include "platform/ui/views/UILabel.h"
#include "ui-kit/scrolling/SectionIndexBar.h"

// The letters that slide in beside a long song list while it is scrolled, and the large one that shows which
// was chosen.
class SongIndexStrip : public UIResponder, public SectionIndexBarDelegate {
public:
    SongIndexStrip(UIView &canvas, Deferred<int> sectionChosen);
    void init() override;

    void setLetters(const QStringList &letters, int songCount);
    void place(const QRectF &freeArea);
    void loadSectionIndexThemeElements();

    void scrolledTo(int section, bool isByHand);

    void sectionIndexBarSelected(SectionIndexBar &, int index) override;

private:
    std::shared_ptr<SectionIndexBar> bar_;
    std::shared_ptr<UILabel> tipsView_;
    Deferred<int> sectionChosen_;
    QStringList letters_;
    bool isWorthShowing_ = false;
};
