#include "platform/core/PropertyList.h"

#include "platform/core/AtomicFile.h"
#include "platform/core/BinaryPropertyList.h"
#include "platform/core/XmlPropertyList.h"

QVariant PropertyList::fromBytes(const QByteArray &bytes) {
    return bytes.startsWith(BinaryPropertyListMark) ? readBinaryPropertyList(bytes)
                                                    : readXmlPropertyList(bytes);
}

QByteArray PropertyList::toBytes(const QVariant &value, Format format) {
    return format == Format::Binary ? writeBinaryPropertyList(value) : writeXmlPropertyList(value);
}

QVariant PropertyList::read(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? fromBytes(file.readAll()) : QVariant();
}

QVariantMap PropertyList::readDictionary(const QString &path) {
    return read(path).toMap();
}

QVariantMap PropertyList::readUndamagedEntries(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? readableXmlPropertyList(file.readAll()) : QVariantMap();
}

bool PropertyList::write(const QString &path, const QVariant &value, Format format) {
    const auto bytes = toBytes(value, format);
    return !bytes.isEmpty() && writeAtomically(path, bytes, ForOwnerOnly);
}
