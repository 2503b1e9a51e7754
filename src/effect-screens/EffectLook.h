#pragma once

#include "effect-settings/EqualizerLevels.h"
#include "platform/ui/views/UIView.h"

class NRaBaseViewController;

// What the screens of the sound effects have in common. They are light whatever the skin.
namespace EffectLook {

inline constexpr QColor Ground{0xf0, 0xf7, 0xfb};
inline constexpr QColor Text{0x49, 0x5a, 0x5f};
inline constexpr QColor QuietText{0x74, 0x8b, 0x94};
inline constexpr QColor Accent{0x27, 0x88, 0xab};
inline constexpr QColor Sky{0x5c, 0xc6, 0xe6};
inline constexpr QColor Line{0xdc, 0xe3, 0xe5};

[[nodiscard]] constexpr QColor white(double alpha) {
    return {255, 255, 255, static_cast<int>(255 * alpha)};
}

template <class Screen, class... Arguments>
[[nodiscard]] std::shared_ptr<Screen> screen(Arguments &&...arguments) {
    auto made = make<Screen>(std::forward<Arguments>(arguments)...);
    made->themeInsensitive = true;
    return made;
}

// Pushed on the pad, presented on the phone.
void pushOrPresent(NRaBaseViewController &opener, const std::shared_ptr<NRaBaseViewController> &screen);

// In the user's language, but an own preset as the user named it.
[[nodiscard]] QString presetTitle(MusicStyle style);

struct Environment {
    const char *key; // of its title, and the label of its usage event
    const char *picture;
};
[[nodiscard]] const Environment &environment(int reverb);

} // namespace EffectLook

// The buttons at the foot of a screen, which share its width.
class EffectFootBar : public UIView {
public:
    static constexpr double Height = 54;

    void init() override;
    void addButton(const QString &title, Deferred<> action);
    void layoutSubviews() override;

private:
    std::vector<ViewPtr> buttons_;
};
