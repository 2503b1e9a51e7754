/*
 * Fills records from dictionaries by way of the Field list that a record returns from fields(). A
 * Field ties a key to a setter that converts a value and writes it straight into the member.
 * Updating looks up each key's setter; resetting calls the same setters with an invalid value. The
 * setters refer to the record's members, so the list is built anew for each use and mustn't
 * outlive the record.
 */
#include "online/models/RaModel.h"

#include "foundation/network/ReplyEntry.h"
#include "platform/core/Values.h"

#include <QJsonDocument>
#include <algorithm>
#include <typeinfo>

namespace {

bool isDictionary(const QVariant &value) {
    return value.typeId() == QMetaType::QVariantMap;
}

// The place is held by reference, the conversion by value. std::invoke accepts plain functions and
// member functions such as &QVariant::toList alike.
template <class Place, class Convert>
auto setter(Place &place, Convert convert) {
    return [&place, convert](const QVariant &value) { place = std::invoke(convert, value); };
}

// Elements without a text are left out, so positions can differ from those in the array.
QStringList textsOf(const QVariant &array) {
    QStringList texts;
    for (const QVariant &element : array.toList())
        if (const QString text = Values::text(element); !text.isNull())
            texts.append(text);
    return texts;
}

// Works on its own copy. The key is tested before the kind of value, so a dictionary under a key
// like "token_info" is masked whole rather than entered.
QVariantMap withoutSecrets(QVariantMap dictionary) {
    for (auto entry = dictionary.begin(); entry != dictionary.end(); ++entry)
        if (entry.key().contains(u"token") || entry.key().contains(u"password"))
            *entry = QStringLiteral("***");
        else if (isDictionary(*entry))
            *entry = withoutSecrets(entry->toMap());
    return dictionary;
}

} // namespace

RaModel::Field::Field(const char *key, QString &place) : Field(key, setter(place, Values::text)) {}
RaModel::Field::Field(const char *key, int &place) : Field(key, setter(place, ReplyEntry::integerOf)) {}
RaModel::Field::Field(const char *key, qint64 &place) : Field(key, setter(place, Values::integer)) {}
RaModel::Field::Field(const char *key, double &place) : Field(key, setter(place, Values::real)) {}
RaModel::Field::Field(const char *key, bool &place) : Field(key, setter(place, Values::boolean)) {}
RaModel::Field::Field(const char *key, QStringList &place) : Field(key, setter(place, textsOf)) {}
RaModel::Field::Field(const char *key, QVariantList &place) : Field(key, setter(place, &QVariant::toList)) {}
RaModel::Field::Field(const char *key, QVariantMap &place) : Field(key, setter(place, &QVariant::toMap)) {}

// The nested update resets first, so keys that the new dictionary lacks are cleared. An invalid
// value comes from a reset or from a missing key of the key set, and it empties the nested record.
RaModel::Field::Field(const char *key, RaModel &place)
    : Field(key, [&place](const QVariant &value) {
          if (isDictionary(value) || !value.isValid())
              place.updateWithDictionary(value, {}, true);
      }) {}

RaModel::Field RaModel::Field::webAddress(const char *key, QString &place) {
    return {key, setter(place, ReplyEntry::webAddressOf)};
}

// The timestamp isn't in the base's fields(), so it is cleared by hand.
void RaModel::reset() {
    timestamp = 0;
    for (const Field &field : fields())
        field.set({});
}

void RaModel::updateWithDictionary(const QVariant &dictionary, const KeySet &limitKeySet, bool needReset) {
    // The reset comes before the test for a dictionary: with needReset, a value of another kind
    // still leaves an emptied record.
    if (needReset)
        reset();
    if (!isDictionary(dictionary))
        return;
    Fields known = fields();
    known.emplace_back("timestamp", timestamp);
    const QVariantMap values = dictionary.toMap();
    // A key set {"sex"} with a dictionary that holds just "label" clears sex and leaves label
    // alone: the missing value is invalid, which isn't the same as a JSON null. A key set that is
    // given but empty changes nothing.
    for (const QString &key : limitKeySet.value_or(values.keys())) {
        const QVariant value = values.value(key);
        const auto field = std::ranges::find_if(known, [&](const Field &one) { return one.hasKey(key); });
        if (field != known.end() && value.typeId() != QMetaType::Nullptr)
            field->set(value);
    }
}

QVariantMap RaModel::toDictionary() const {
    return {{QStringLiteral("timestamp"), timestamp}};
}

QString RaModel::description() const {
    return QString::fromUtf8(QJsonDocument::fromVariant(withoutSecrets(toDictionary())).toJson());
}

// typeid looks at the actual class, so a record never equals one of a class derived from its own.
bool RaModel::isEqual(const RaModel &other) const {
    return typeid(*this) == typeid(other);
}
