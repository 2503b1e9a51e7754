#pragma once

#include <QByteArray>
#include <QVariantMap>
#include <functional>
#include <memory>
#include <optional>
#include <typeinfo>

// Objects as bytes and back. An archive holds the values of a property list, explicit nulls and records, at
// any depth. Only records that have been added to the table are written and read; nothing else in a file is
// ever made into an object.
namespace KeyedArchive {

// An invalid value when the bytes are damaged or hold a record that isn't in the table.
QVariant fromBytes(const QByteArray &bytes);
// Empty when a value has no form in an archive.
QByteArray toBytes(const QVariant &value);

QVariant read(const QString &path);
[[nodiscard]] bool write(const QString &path, const QVariant &value); // in one step
// With nothing to keep, what the file held must not come back: it goes.
[[nodiscard]] bool writeOrRemove(const QString &path, const QVariantMap &values);

// An entry of the table: the record's stored name and how it becomes fields and back.
struct RecordType {
    QString name;
    QMetaType held;
    std::function<bool(const QVariant &)> isNull;
    std::function<std::optional<QVariantMap>(const QVariant &)> toFields; // nothing: not of this type
    std::function<QVariant(const QVariantMap &)> fromFields;              // invalid: damaged
};
bool addRecordType(RecordType type);

// Adds Record, which is held as std::shared_ptr<Held>, once, beside the record's own code:
//     const bool Archived = KeyedArchive::addRecord<Song>("Song");
// Record has `QVariantMap archiveFields() const` and `static std::shared_ptr<Record> fromArchive(const
// QVariantMap &)`, which answers null for fields that make no sense.
template <typename Record, typename Held = Record>
bool addRecord(const QString &name) {
    using Pointer = std::shared_ptr<Held>;
    return addRecordType({name, QMetaType::fromType<Pointer>(),
                          [](const QVariant &value) { return value.value<Pointer>() == nullptr; },
                          [](const QVariant &value) -> std::optional<QVariantMap> {
                              const auto record = value.value<Pointer>();
                              if (typeid(*record) != typeid(Record))
                                  return std::nullopt;
                              return static_cast<const Record &>(*record).archiveFields();
                          },
                          [](const QVariantMap &fields) {
                              const Pointer record = Record::fromArchive(fields);
                              return record ? QVariant::fromValue(record) : QVariant();
                          }});
}

} // namespace KeyedArchive
