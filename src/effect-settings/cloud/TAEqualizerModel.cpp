/*
 * Moves a whole sound setting between the running effects, a dictionary and the presets. Five of
 * the seven values are plain integers handled through one table, which reading, writing,
 * describing and merging all walk, so a new row takes part in each of them. The bands and the
 * limiter have types of their own and are treated beside the loops. The archive uses the same
 * dictionary form as the replies, so both pass through the same range checks.
 */
#include "effect-settings/cloud/TAEqualizerModel.h"

#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "foundation/network/ReplyEntry.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/Values.h"

#include <algorithm>

namespace {

// Ties a dictionary key and a model member to the effect that holds the live value. Both limits
// are inclusive and are applied when a model is read, not when it is put in force.
struct ScalarValue {
    const char *key;
    int TAEqualizerModel::*member;
    QStringView effect;
    int lowest;
    int highest;
};

constexpr int FullStrength = StrengthAudioEffect::Strongest;
constexpr ScalarValue ScalarValues[] = {
    {"bass", &TAEqualizerModel::bass, BassBoostAudioEffect::Key, 0, FullStrength},
    {"treble", &TAEqualizerModel::treble, TrebleBoostAudioEffect::Key, 0, FullStrength},
    {"virtualizer", &TAEqualizerModel::virtualizer, VirtualizerAudioEffect::Key, 0, FullStrength},
    {"reverb", &TAEqualizerModel::reverb, ReverbAudioEffect::Key, 0, ReverbAudioEffect::LastRoom},
    {"balance", &TAEqualizerModel::balance, ChannelBalanceAudioEffect::Key, -FullStrength, FullStrength},
};

const bool EqualizerModelIsArchived = KeyedArchive::addRecord<TAEqualizerModel>("TAEqualizerModel");

// The downcast is unchecked, so the key has to name an effect that is a ScalarAudioEffect. A null
// result passes through, and both callers below test for it.
ScalarAudioEffect *scalarEffect(QStringView key) {
    return static_cast<ScalarAudioEffect *>(AudioEffectManager::createAudioEffect(key));
}

int valueOfEffect(QStringView key) {
    auto *effect = scalarEffect(key);
    return effect ? effect->getAudioEffect() : 0;
}

// Reading the value first makes a strength send the new one exactly.
void changeEffect(QStringView key, int value) {
    if (auto *effect = scalarEffect(key); effect && effect->getAudioEffect() != value)
        effect->setAudioEffect(value);
}

} // namespace

TAEqualizerModel TAEqualizerModel::inForce() {
    // An effect that can't be had counts as 0, which for the limiter means off.
    TAEqualizerModel model{.eq = TAEqualizerPresetsManager::sharedInstance().currentEqualizerValues(),
                           .islimit = valueOfEffect(PreventingSonicBoomAudioEffect::Key) > 0};
    for (const ScalarValue &value : ScalarValues)
        model.*value.member = std::clamp(valueOfEffect(value.effect), value.lowest, value.highest);
    return model;
}

TAEqualizerModel TAEqualizerModel::withDictionary(const ReplyEntry &entry) {
    TAEqualizerModel model{.eq = levelsOfStored(entry.value("eq")),
                           .islimit = Values::boolean(entry.value("islimit"))};
    // A bass of -5 becomes 0 here, whereas balance may go below zero, down to -FullStrength.
    for (const ScalarValue &value : ScalarValues)
        model.*value.member = std::clamp(entry.integer(value.key), value.lowest, value.highest);
    return model;
}

QVariantMap TAEqualizerModel::equalizerDetailsDictionary() const {
    QVariantMap details{{"eq", storedLevels(eq)}, {"islimit", islimit}};
    for (const ScalarValue &value : ScalarValues)
        details.insert(value.key, this->*value.member);
    return details;
}

// The order of the table is part of the text, so moving a row changes the description of unchanged
// values. A bass of 3 gives " Bass:3", and two bands at 0 would give
// "Equalizer:{Level0:0,Level1:0,}" with the last comma kept.
QString TAEqualizerModel::description() const {
    QString text;
    for (const ScalarValue &value : ScalarValues) {
        const QString name = value.key;
        text += ' ' + name.front().toUpper() + name.mid(1) + ':' + QString::number(this->*value.member);
    }
    text += QString(" IsLimit:") + (islimit ? "true" : "false") + " Equalizer:{";
    for (int band = 0; band < eq.size(); ++band)
        text += QString::asprintf("Level%d:%d,", band, eq[band]);
    return text + u'}';
}

void TAEqualizerModel::putInForce(MusicStyle style) const {
    auto &presets = TAEqualizerPresetsManager::sharedInstance();
    // Levels with any other number of bands are replaced by flat ones, since eq can also be filled
    // in directly.
    const EqualizerLevels levels = eq.size() == EqualizerBandCount ? eq : flatLevels();
    // A preset of that style may hold other levels here. Then the model's levels still win, and
    // only the style is given up for the unsaved custom one.
    const bool isThatPreset = presets.equalizerNameForMusicStyle(style) != UnsavedCustomName &&
                              presets.equalizerValuesArrayByMusicStyle(style) == levels;
    presets.setCurrentEqualizerByMusicStyle(isThatPreset ? style : UnsavedCustomStyle, levels);
    for (const ScalarValue &value : ScalarValues)
        changeEffect(value.effect, this->*value.member);
    changeEffect(PreventingSonicBoomAudioEffect::Key, islimit ? 1 : 0);
}

// Merges by difference: with bass 2 before and 5 after, a model holding 7 gets 5, while a treble
// that is 3 in both leaves the model's own treble alone.
void TAEqualizerModel::takeChanges(const TAEqualizerModel &before, const TAEqualizerModel &after) {
    for (const ScalarValue &value : ScalarValues)
        if (before.*value.member != after.*value.member)
            this->*value.member = after.*value.member;
    if (before.islimit != after.islimit)
        islimit = after.islimit;
}

std::shared_ptr<TAEqualizerModel> TAEqualizerModel::fromArchive(const QVariantMap &fields) {
    return std::make_shared<TAEqualizerModel>(withDictionary(fields));
}
