/*
 * Shows one visual effect at a time in a scene view and keeps the user's choice in the settings.
 * init() reads whether an effect is wanted and which one, and each change of effect builds a new
 * scene and hands it to the shared scene owner. One beat detector is made with the host and passed
 * to each effect in turn. Resuming rebuilds the scene first if this view no longer has one.
 */
#include "player-screens/visuals/VisualEffectHost.h"

#include "foundation/storage/SettingsDictionary.h"
#include "player-screens/visuals/RaSceneOwner.h"
#include "player-screens/visuals/VisualEffect.h"

namespace {

const auto CurrentVisualKey = QStringLiteral("CurrentVisual");
const auto VisualShowingKey = QStringLiteral("VisualShowing");

} // namespace

VisualEffectHost::VisualEffectHost() : beatDetect_(std::make_shared<BeatDetector>()) {}

VisualEffectHost::~VisualEffectHost() = default;

void VisualEffectHost::init() {
    SceneView::init();
    setUserInteractionEnabled(false);
    visualShowing_ = !sharedSettingsDictionary()->value(VisualShowingKey).toString().isEmpty();
    initVisualEffect();
}

void VisualEffectHost::initVisualEffect() {
    RaSceneOwner::shared().setCurrentDisplayView(weak(this).lock());
    // A missing or unreadable setting gives 0, the first effect.
    setVisualEffect(static_cast<unsigned>(sharedSettingsDictionary()->value(CurrentVisualKey).toInt()));
}

void VisualEffectHost::setVisualEffect(unsigned index) {
    // Wraps round after the last effect: with seven of them, 6 + 1 becomes 0. It also brings an
    // out-of-range saved number back into the table.
    visualEffectIndex_ = index % VisualEffect::Count;
    RaSceneOwner::shared().setCurrentRunningScene(
        VisualEffect::nodeWithBeatDetect(visualEffectIndex_, beatDetect_));
}

void VisualEffectHost::switchNextVisual() {
    setVisualEffect(visualEffectIndex_ + 1);
    changeSetting(CurrentVisualKey, QString::number(visualEffectIndex_));
}

void VisualEffectHost::setVisualShowing(bool showing) {
    visualShowing_ = showing;
    // init() tests just for an empty string, so "off" must be stored as one; a text such as "NO"
    // would read back as on.
    changeSetting(VisualShowingKey, showing ? QStringLiteral("YES") : QStringLiteral(""));
    if (showing)
        resumeScene();
    else
        pauseScene();
}

void VisualEffectHost::startVisualEffect() {
    if (visualShowing_)
        resumeScene();
}

void VisualEffectHost::resumeScene() {
    if (!scene()) // another screen has shown a scene meanwhile
        initVisualEffect();
    RaSceneOwner::shared().resumeScene();
}

void VisualEffectHost::pauseScene() {
    if (scene())
        RaSceneOwner::shared().pauseScene();
}
