#pragma once

#include "effect-settings/EqualizerLevels.h"

class ReplyEntry;

// A whole setting of the sound: the values of all seven effects.
struct TAEqualizerModel {
    EqualizerLevels eq = {};
    int bass = 0;
    int treble = 0;
    int virtualizer = 0;
    int reverb = 0;
    int balance = 0;
    bool islimit = false;

    // What leaves the sound as it is.
    [[nodiscard]] static TAEqualizerModel defaultEqualizerModel() {
        return {.eq = flatLevels(), .islimit = true};
    }
    [[nodiscard]] static TAEqualizerModel inForce();
    // Whoever wrote the entry, the model has ten bands, and each value is within its effect's range.
    [[nodiscard]] static TAEqualizerModel withDictionary(const ReplyEntry &entry);
    [[nodiscard]] QVariantMap equalizerDetailsDictionary() const;
    // " Bass:0 Treble:0 ...": the same for the same values, on every machine.
    [[nodiscard]] QString description() const;

    // The style names the bands, as long as this machine's preset of that style has the same levels.
    void putInForce(MusicStyle style) const;
    // Takes what differs between the two, but for the bands.
    void takeChanges(const TAEqualizerModel &before, const TAEqualizerModel &after);

    bool operator==(const TAEqualizerModel &) const = default;

    [[nodiscard]] QVariantMap archiveFields() const { return equalizerDetailsDictionary(); }
    static std::shared_ptr<TAEqualizerModel> fromArchive(const QVariantMap &fields);
};
