/*
 * Fills a sheet with buttons that each stand for one value of one setting. The page decides which
 * ones init() adds, and the order of adding is their order in the grid. A tap makes a changed copy
 * of the settings and passes it to apply(), which updates the buttons, stores the settings and
 * reports them.
 */
#include "lyrics/screens/LyricSettingPanel.h"

#include "platform/core/Bundle.h"
#include "ui-kit/controls/SettingButton.h"

LyricSettingPanel::LyricSettingPanel(PlayerPage page)
    : BottomPanel(UIImage::named("panel_background.png"), stripHeight()), page_(page) {}

// Buttons given the same setting with different values form a choice of one; a bool has a single
// button, added with the value true, that switches it.
template <class Value>
void LyricSettingPanel::addOption(const QString &title, const QString &onPicture, const QString &offPicture,
                                  Value LyricSettings::*setting, Value value) {
    const auto button = sheet().add<SettingButton>({});
    const auto on = UIImage::named(onPicture);
    // Half the picture's size. Each call overwrites it and layOutSheet() uses it for all buttons,
    // so the pictures should be equally large.
    buttonSize_ = on.size() / 2;
    button->setTitleAndImages(title, on, offPicture.isEmpty() ? UIImage() : UIImage::named(offPicture));
    button->setKeepStatus(true);
    button->setOn(settings_.*setting == value);
    button->addTarget(
        weak(this),
        [=, this](UIControl &) {
            auto wanted = settings_;
            // A tap on a bool flips it, while a tap on another kind picks this button's value.
            // Tapping the value already chosen changes nothing, and apply() stops there.
            if constexpr (std::same_as<Value, bool>)
                wanted.*setting = !(wanted.*setting);
            else
                wanted.*setting = value;
            apply(wanted);
        });
    options_.push_back({button, [=, this] { return settings_.*setting == value; }});
}

void LyricSettingPanel::init() {
    BottomPanel::init();
    if (page_ == PlayerPage::Main) {
        const auto mode = &LyricSettings::mainViewMode;
        addOption({}, "lyric_mode_ktv.png", "lyric_mode_ktv_off.png", mode, MainViewLyricMode::Mtv);
        addOption({}, "lyric_mode_single", "lyric_mode_single_off", mode, MainViewLyricMode::Single);
        return;
    }
    const auto addTitled = [this](const char *key, auto setting, auto value) {
        addOption(Bundle::text(key), "lyric_setting_choose.png", {}, setting, value);
    };
    addTitled("LyricViewAlignmentLeft", &LyricSettings::alignment, Alignment::Left);
    addTitled("LyricViewAlignmentCenter", &LyricSettings::alignment, Alignment::Center);
    addTitled("LyricViewAlignmentRight", &LyricSettings::alignment, Alignment::Right);
    addTitled("LyricViewKalaok", &LyricSettings::kalaOK, true);
    addTitled("LyricViewFading", &LyricSettings::fading, true);
    addTitled("LyricViewSlowScroll", &LyricSettings::slowScroll, true);
}

void LyricSettingPanel::apply(const LyricSettings &settings) {
    // The new settings are in place before the buttons are asked, because isOn() reads settings_.
    // All buttons are asked, since choosing one alignment switches another off.
    if (std::exchange(settings_, settings) == settings)
        return;
    for (const auto &option : options_)
        option.button->setOn(option.isOn());
    settings_.store();
    changed(settings_);
}

void LyricSettingPanel::layOutSheet(QSizeF size) {
    const int columns = page_ == PlayerPage::Lyric ? 3 : 2;
    // A whole division, so the options have to fill their rows: six in three columns make two
    // rows, two in two columns make one. A seventh on the lyric page would fall into a third row
    // that the spacing doesn't count.
    const int rows = static_cast<int>(options_.size()) / columns;
    // Equal gaps between the buttons and around them.
    const auto place = [](int index, int count, double length, double room) {
        // Three buttons of 80 in a room of 300 leave gaps of (300 - 240) / 4 = 15 and begin at 15,
        // 110 and 205.
        return std::round((index + 1) * (room - count * length) / (count + 1) + index * length);
    };
    for (int index = 0; const auto &option : options_) {
        const QPointF corner(place(index % columns, columns, buttonSize_.width(), size.width()),
                             place(index / columns, rows, buttonSize_.height(), size.height()));
        option.button->setFrame({corner, buttonSize_});
        ++index;
    }
}
