/*
 * Feeds arbitrary bytes to both readers. What KeyedArchive accepts is just encoded once more,
 * while what PropertyList accepts must survive another round of binary writing and reading byte
 * for byte, or the process aborts.
 */
#include "support/Fuzz.h"

#include "platform/core/KeyedArchive.h"
#include "platform/core/PropertyList.h"

#include <cstdlib>

const char *const FuzzSamples = "";

namespace {

struct Song {
    QVariantMap fields;

    QVariantMap archiveFields() const { return fields; }
    static std::shared_ptr<Song> fromArchive(const QVariantMap &fields) {
        return std::make_shared<Song>(Song{fields});
    }
};
const bool Archived = KeyedArchive::addRecord<Song>("Song");

} // namespace

// Whatever the bytes are, what was read can be written and is the same when it is read again.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    // fromRawData copies nothing, so bytes is valid only during this call.
    const auto bytes =
        QByteArray::fromRawData(reinterpret_cast<const char *>(data), static_cast<qsizetype>(size));
    if (const auto value = KeyedArchive::fromBytes(bytes); Archived && value.isValid())
        KeyedArchive::toBytes(value);
    const auto value = PropertyList::fromBytes(bytes);
    if (!value.isValid())
        return 0;
    const auto written = PropertyList::toBytes(value, PropertyList::Format::Binary);
    // Compares two encodings instead of two values, so a change of type that QVariant lets pass,
    // such as 1 for 1.0, counts too.
    if (written.isEmpty() ||
        PropertyList::toBytes(PropertyList::fromBytes(written), PropertyList::Format::Binary) != written)
        std::abort();
    return 0;
}
