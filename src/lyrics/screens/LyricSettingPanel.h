#pragma once

#include "lyrics/screens/BottomPanel.h"
#include "lyrics/screens/LyricSettings.h"

class SettingButton;

enum class PlayerPage { Main = 0, Lyric = 1 };

// The switches for the lyric of one of the player's pages. Each tap is stored and reported at once; the panel
// stays, also when another song begins.
class LyricSettingPanel : public BottomPanel {
public:
    explicit LyricSettingPanel(PlayerPage page);
    void init() override;

    Deferred<const LyricSettings &> changed;

private:
    // A button is on when its value is the stored one.
    struct Option {
        std::shared_ptr<SettingButton> button;
        std::function<bool()> isOn;
    };

    template <class Value>
    void addOption(const QString &title, const QString &onPicture, const QString &offPicture,
                   Value LyricSettings::*setting, Value value);
    void apply(const LyricSettings &settings);
    void layOutSheet(QSizeF size) override;

    const PlayerPage page_;
    LyricSettings settings_ = LyricSettings::stored();
    std::vector<Option> options_;
    QSizeF buttonSize_;
};
