/*
 * Builds a sort key in three steps: cut the name, read it in Latin letters, then join the
 * initials, the reading and the cut name. Plain ASCII names skip the transliteration, and the
 * others share one transform behind a lock.
 */
#include "foundation/text/SortKey.h"

#include "foundation/text/Text.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <unicode/translit.h>

namespace {

// Made once: that costs far more than any use of it.
class LatinReading {
public:
    LatinReading() {
        UErrorCode status = U_ZERO_ERROR;
        // The steps depend on their order: NFD splits "é" into "e" and its accent, which only then
        // can be removed by itself, and NFC joins what remains.
        transform_.reset(icu::Transliterator::createInstance(
            "Any-Latin; NFD; [:Nonspacing Mark:] Remove; NFC", UTRANS_FORWARD, status));
        if (U_FAILURE(status))
            throw std::runtime_error("ICU has no transliteration to Latin");
    }

    QString of(const QString &text) {
        icu::UnicodeString characters(reinterpret_cast<const char16_t *>(text.utf16()),
                                      static_cast<int32_t>(text.size()));
        {
            // One transform serves all threads, so only its use is locked; the text belongs to the
            // call.
            const std::lock_guard guard(lock_);
            transform_->transliterate(characters);
        }
        return QString(reinterpret_cast<const QChar *>(characters.getBuffer()), characters.length());
    }

private:
    std::mutex lock_; // guards the transform
    std::unique_ptr<icu::Transliterator> transform_;
};

QString latinReading(const QString &text) {
    const auto isAscii = [](QChar character) { return character.unicode() < 0x80; };
    if (std::all_of(text.begin(), text.end(), isAscii))
        return text;
    static LatinReading reading;
    return reading.of(text);
}

} // namespace

QString transformToPinchedPinyin(const QString &name) {
    if (name.isEmpty())
        return {};
    // The transliteration takes four times as long for a name twice as long.
    const auto text = truncateByMaxLength(name, LongestName);
    const auto reading = latinReading(text).trimmed();
    QString key;
    // Room for the worst case, in which every character of the reading is an initial, and for two
    // spaces.
    key.reserve(2 * reading.size() + text.size() + 2);
    for (qsizetype i = 0; i < reading.size(); ++i) {
        // An initial is a character at the start or after a space: "Abbey Road" gives "AR Abbey
        // Road Abbey Road".
        if (reading[i] == u' ' || (i > 0 && reading[i - 1] != u' '))
            continue;
        key += reading[i];
        // An initial outside the basic plane takes two units; the first alone would be half a
        // character.
        if (reading[i].isHighSurrogate() && i + 1 < reading.size())
            key += reading[i + 1];
    }
    return key + u' ' + reading + u' ' + text;
}
