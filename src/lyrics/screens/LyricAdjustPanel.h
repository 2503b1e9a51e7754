#pragma once

#include "lyrics/screens/BottomPanel.h"

// Three buttons that shift the lyric in time. It stays for any number of taps; another song closes it.
class LyricAdjustPanel : public BottomPanel {
public:
    enum class Step { SpeedDown = -1, Cancel = 0, SpeedUp = 1 }; // later; as in the file; earlier

    LyricAdjustPanel();
    void init() override;

    Deferred<Step> stepped;
    Deferred<> lyricAdjustEnded; // once, when it begins to close

    UIView &button(Step step) const { return *buttons_.at(step); }

private:
    void layOutSheet(QSizeF size) override;
    void willClose() override { lyricAdjustEnded(); }

    std::map<Step, ViewPtr> buttons_;
};
