/*
 * Gives the effect screens one way to open each other, the titles of presets, the titles and
 * pictures of environments, and a bar of foot buttons. The functions keep no state. The bar
 * collects its buttons through addButton and divides its width among them at each layout, so
 * buttons can be added before it has its final size.
 */
#include "effect-screens/EffectLook.h"

#include "effect-settings/TAEqualizerPresetsManager.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/UILabel.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"

// The presented screen gets a navigation controller of its own, so it can push further screens.
// Without a split view and without a navigation stack nothing opens.
void EffectLook::pushOrPresent(NRaBaseViewController &opener, const ScreenPtr &screen) {
    screen->themeInsensitive = true;
    if (ControllerUtility::splitViewController())
        opener.push(screen);
    else if (const auto stack = opener.sharedNavigationController())
        stack->present(make<NBaseNavigationController>(screen), true);
}

// Only styles above UnsavedCustomStyle are taken as named by the user. One that still bears
// UnsavedCustomName is translated like the built-in names.
QString EffectLook::presetTitle(MusicStyle style) {
    const QString name = TAEqualizerPresetsManager::sharedInstance().equalizerNameForMusicStyle(style);
    return style > UnsavedCustomStyle && name != UnsavedCustomName ? name : Bundle::text(name);
}

const EffectLook::Environment &EffectLook::environment(int reverb) {
    // The position is the reverb number, so the order must not change: 11 gives the hall, while -1
    // and 12 fall back to the first entry. The array is static because a reference to an entry is
    // returned.
    static constexpr Environment All[] = {
        {"Env None", "effect_env_none.jpg"},
        {"Env Concert", "effect_env_concert.jpg"},
        {"Env Bedroom", "effect_env_bedroom.jpg"},
        {"Env StoneHouse", "effect_env_stone_house.jpg"},
        {"Env Theater", "effect_env_theater.jpg"},
        {"Env Cave", "effect_env_cave.jpg"},
        {"Env Roadway", "effect_env_roadway.jpg"},
        {"Env City", "effect_env_city.jpg"},
        {"Env ParkingLot", "effect_env_parking_lot.jpg"},
        {"Env Parlor", "effect_env_parlor.jpg"},
        {"Env Auditorium", "effect_env_auditorium.jpg"},
        {"Env Hall", "effect_env_hall.jpg"},
    };
    return All[reverb >= 0 && reverb < std::ssize(All) ? reverb : 0];
}

void EffectFootBar::init() {
    UIView::init();
    setFrame({0, 0, frame().width(), Height});
    setBackground(EffectLook::Line); // the lines are where the buttons leave it free
}

void EffectFootBar::addButton(const QString &title, Deferred<> action) {
    const auto button = add<UIButton>({});
    button->setBackground(Qt::white);
    button->titleLabel().setFont(systemFont(16));
    button->setTitle(title);
    button->setTitleColor(EffectLook::Accent);
    button->setTitleColor(EffectLook::Sky, ControlState::Highlighted);
    button->addTarget(weak(this), [action = std::move(action)](UIControl &) { action(); });
    buttons_.push_back(button);
}

void EffectFootBar::layoutSubviews() {
    // The extra 1 stands for a line after the last button, which falls outside. At width 375 two
    // buttons get a step of 188 and frames of 0 to 187 and 188 to 375, with the line between them.
    const double step = (bounds().width() + 1) / static_cast<double>(buttons_.size());
    double x = 0;
    for (const ViewPtr &button : buttons_) {
        // Both edges are rounded from the running sum, so rounding errors don't add up and
        // neighbours stay one line apart.
        const double left = std::round(std::exchange(x, x + step));
        button->setFrame({left, 1, std::round(x) - left - 1, Height - 1});
    }
}
