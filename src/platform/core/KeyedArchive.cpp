/*
 * Turns nested values, with nulls and registered record types among them, into property lists and
 * back. The Encoder reduces a value to plain lists and dictionaries, and the Decoder reverses that
 * by the marks it finds. Both copy the table of types when they are made, so a type has to be
 * added before the call that needs it. What is stored lies under one root key, and bytes without
 * it are no archive. One part that fails spoils the whole, in both directions.
 */
#include "platform/core/KeyedArchive.h"

#include "platform/core/AtomicFile.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Values.h"
#include "platform/core/Warning.h"
#include "platform/core/WholeFile.h"

#include <mutex>
#include <vector>

// An archive is a binary property list. A value that it has no type for becomes a dictionary with a key that
// begins with "$"; such a key of the user's own gets a second one.
namespace {

const QString RootKey = QStringLiteral("$archive");
const QString NullKey = QStringLiteral("$null");
const QString RecordKey = QStringLiteral("$record");
const QString FieldsKey = QStringLiteral("$fields");

// A value at depth 200 is still encoded; one at 201 makes the whole archive fail.
constexpr int Deepest = 200;

struct Table {
    std::mutex lock; // guards types, which only grows at the end
    std::vector<std::shared_ptr<const KeyedArchive::RecordType>> types;

    // The copy shares the types themselves. Their functions then run without the lock, and may use
    // archives or add types in turn.
    auto copy() {
        const std::lock_guard guard(lock);
        return types;
    }
};

// Made at first use, so that types can be added while other statics are still being set up.
Table &table() {
    static Table all;
    return all;
}

class Encoder {
public:
    // No result means failure; a null value is a result, the dictionary {"$null": true}.
    std::optional<QVariant> encode(const QVariant &value, int depth = 0) const {
        if (depth > Deepest)
            return std::nullopt; // a record that holds itself, most likely
        if (Values::isAbsent(value))
            return QVariantMap{{NullKey, true}};
        if (value.typeId() == QMetaType::QVariantList || value.typeId() == QMetaType::QStringList) {
            // A list of strings takes this form, too, and comes back as a QVariantList.
            QVariantList list;
            for (const auto &member : value.toList()) {
                const auto encoded = encode(member, depth + 1);
                if (!encoded)
                    return std::nullopt;
                list.append(*encoded);
            }
            return list;
        }
        if (value.typeId() == QMetaType::QVariantMap || value.typeId() == QMetaType::QVariantHash)
            return encodeFields(value.toMap(), depth);
        // Types are tried in the order they were added. One that gives no fields leaves the value
        // to the next for the same C++ type, and at last to the property list as it is.
        for (const auto &type : types_) {
            if (type->held != value.metaType())
                continue;
            if (type->isNull(value))
                return QVariantMap{{NullKey, true}};
            if (const auto fields = type->toFields(value)) {
                // The fields stay at the record's own depth, and their values go one deeper, as in
                // a plain dictionary.
                const auto encoded = encodeFields(*fields, depth);
                return encoded ? std::optional<QVariant>(
                                     QVariantMap{{RecordKey, type->name}, {FieldsKey, *encoded}})
                               : std::nullopt;
            }
        }
        return value; // the property list refuses what it can't hold
    }

private:
    std::optional<QVariant> encodeFields(const QVariantMap &fields, int depth) const {
        QVariantMap map;
        for (auto field = fields.begin(); field != fields.end(); ++field) {
            const auto encoded = encode(*field, depth + 1);
            if (!encoded)
                return std::nullopt;
            // A user's key "$null" is stored as "$$null", so that the Decoder doesn't take it for
            // a mark.
            map.insert(field.key().startsWith(u'$') ? u'$' + field.key() : field.key(), *encoded);
        }
        return map;
    }

    const std::vector<std::shared_ptr<const KeyedArchive::RecordType>> types_ = table().copy();
};

class Decoder {
public:
    QVariant decode(const QVariant &value) {
        if (value.typeId() == QMetaType::QVariantList) {
            QVariantList list;
            for (const auto &member : value.toList())
                list.append(decode(member));
            return list;
        }
        if (value.typeId() != QMetaType::QVariantMap)
            return value;
        const auto map = value.toMap();
        // Keys of the user's own can't match here, as they have a second "$" in the file.
        if (map.contains(NullKey))
            return {};
        if (const auto record = map.constFind(RecordKey); record != map.constEnd())
            return decodeRecord(record->toString(), map.value(FieldsKey).toMap());
        return decodeFields(map);
    }

    bool isDamaged() const { return damaged_; }

private:
    QVariantMap decodeFields(const QVariantMap &map) {
        QVariantMap fields;
        // Takes off the one "$" that the Encoder put before: "$$null" is "$null" again.
        for (auto field = map.begin(); field != map.end(); ++field)
            fields.insert(field.key().startsWith(u'$') ? field.key().mid(1) : field.key(), decode(*field));
        return fields;
    }

    QVariant decodeRecord(const QString &name, const QVariantMap &map) {
        const auto fields = decodeFields(map);
        QVariant record;
        // With several types of one name, the last one added decides. A name that no type has
        // leaves the record invalid.
        for (const auto &type : types_)
            if (type->name == name)
                record = type->fromFields(fields);
        // Remembered for the whole archive: the record may lie deep inside, where an invalid value
        // would look like a null.
        damaged_ = damaged_ || !record.isValid();
        return record;
    }

    const std::vector<std::shared_ptr<const KeyedArchive::RecordType>> types_ = table().copy();
    bool damaged_ = false;
};

} // namespace

bool KeyedArchive::addRecordType(RecordType type) {
    auto &all = table();
    const std::lock_guard guard(all.lock);
    all.types.push_back(std::make_shared<const RecordType>(std::move(type)));
    return true;
}

QVariant KeyedArchive::fromBytes(const QByteArray &bytes) {
    const auto file = PropertyList::fromBytes(bytes).toMap();
    // Bytes that are no property list end here as well, with an empty dictionary.
    if (!file.contains(RootKey))
        return {};
    Decoder decoder;
    const auto value = decoder.decode(file.value(RootKey));
    return decoder.isDamaged() ? QVariant() : value;
}

QByteArray KeyedArchive::toBytes(const QVariant &value) {
    const auto encoded = Encoder().encode(value);
    const auto bytes =
        encoded ? PropertyList::toBytes(QVariantMap{{RootKey, *encoded}}, PropertyList::Format::Binary)
                : QByteArray();
    if (bytes.isEmpty())
        warn("A value has no form in an archive.");
    return bytes;
}

QVariant KeyedArchive::read(const QString &path) {
    const auto bytes = readWhole(path);
    const auto value = fromBytes(bytes);
    // Bytes that are no archive and records that can't be made both come back as an invalid value.
    if (!value.isValid())
        setDamagedFileAside(path, bytes);
    return value;
}

bool KeyedArchive::write(const QString &path, const QVariant &value) {
    const auto bytes = toBytes(value);
    // A value that can't be encoded gives no bytes, and the file that is there stays untouched.
    return !bytes.isEmpty() && writeAtomically(path, bytes, ForOwnerOnly);
}

bool KeyedArchive::writeOrRemove(const QString &path, const QVariantMap &values) {
    if (!values.isEmpty())
        return write(path, values);
    // Removing a file that doesn't exist fails, but counts as done.
    return !isLeftAlone(path) && (QFile::remove(path) || !QFile::exists(path));
}
