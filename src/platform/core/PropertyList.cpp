/*
 * Picks the binary or the XML form, by the leading mark when reading and by the caller's choice
 * when writing, and adds the handling of files around it.
 */
#include "platform/core/PropertyList.h"

#include "platform/core/AtomicFile.h"
#include "platform/core/BinaryPropertyList.h"
#include "platform/core/WholeFile.h"
#include "platform/core/XmlPropertyList.h"

QVariant PropertyList::fromBytes(const QByteArray &bytes) {
    return bytes.startsWith(BinaryPropertyListMark) ? readBinaryPropertyList(bytes)
                                                    : readXmlPropertyList(bytes);
}

QByteArray PropertyList::toBytes(const QVariant &value, Format format) {
    return format == Format::Binary ? writeBinaryPropertyList(value) : writeXmlPropertyList(value);
}

QVariant PropertyList::read(const QString &path) {
    const auto bytes = readWhole(path);
    const auto value = fromBytes(bytes);
    // No bytes means nothing to rescue, so only content that fails to parse counts as damaged.
    if (value.isValid() || bytes.isEmpty())
        return value;
    setDamagedFileAside(path, bytes);
    return readableXmlPropertyList(bytes);
}

QVariantMap PropertyList::readDictionary(const QString &path) {
    return read(path).toMap();
}

bool PropertyList::write(const QString &path, const QVariant &value, Format format) {
    const auto bytes = toBytes(value, format);
    // No bytes means the value has no form here; stopping first keeps the old file from being
    // replaced by an empty one.
    return !bytes.isEmpty() && writeAtomically(path, bytes, ForOwnerOnly);
}
