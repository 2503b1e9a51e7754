#pragma once

#include <QVariantMap>
#include <concepts>
#include <functional>
#include <optional>

// A record that a service's dictionary fills key by key. A reply reaches only the fields that the record
// lists, each as its own type:
//     Fields fields() override { return {{"nick_name", nick_name}, {"sex", sex}, {"label", label}}; }
// Records are values: copy them as such.
class RaModel {
public:
    using KeySet = std::optional<QStringList>;

    virtual ~RaModel() = default;

    qint64 timestamp = 0;

    // Every listed field becomes 0, null or empty.
    virtual void reset();

    // Nulls and unknown keys are passed over, and so is all that is no dictionary. With a key set only those
    // keys count, in its order, and one that the dictionary lacks clears its field.
    virtual void updateWithDictionary(const QVariant &dictionary, const KeySet &limitKeySet = {},
                                      bool needReset = false);
    template <std::derived_from<RaModel> Record>
    [[nodiscard]] static Record withDictionary(const QVariant &dictionary, const KeySet &limitKeySet = {}) {
        Record record;
        record.reset();
        static_cast<RaModel &>(record).updateWithDictionary(dictionary, limitKeySet);
        return record;
    }

    [[nodiscard]] virtual QVariantMap toDictionary() const; // "timestamp"; a record adds its own keys
    [[nodiscard]] QString description() const;              // without tokens and passwords

    // Of the same class, unless the record has an identity and says otherwise.
    [[nodiscard]] virtual bool isEqual(const RaModel &other) const;

protected:
    RaModel() = default;
    RaModel(const RaModel &) = default;
    RaModel &operator=(const RaModel &) = default;

    // A key with the place that its value goes to. A value of the wrong kind, or an invalid one, clears it.
    struct Field {
        using Setter = std::function<void(const QVariant &value)>;

        Field(const char *key, Setter setter) : key_(key), set_(std::move(setter)) {}
        Field(const char *key, QString &place); // also a number, as text
        Field(const char *key, int &place);
        Field(const char *key, qint64 &place);
        Field(const char *key, double &place);
        Field(const char *key, bool &place);
        Field(const char *key, QStringList &place);
        Field(const char *key, QVariantList &place);
        Field(const char *key, QVariantMap &place);
        // A nested record takes a dictionary as a whole; other values leave it as it is.
        Field(const char *key, RaModel &place);
        [[nodiscard]] static Field webAddress(const char *key, QString &place); // only http and https

        [[nodiscard]] bool hasKey(const QString &key) const { return key == QLatin1String(key_); }
        void set(const QVariant &value) const { set_(value); }

    private:
        const char *key_;
        Setter set_;
    };
    using Fields = std::vector<Field>;
    [[nodiscard]] virtual Fields fields() { return {}; }
};
