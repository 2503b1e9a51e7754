#pragma once

#include <QVariantMap>

// Reads a dictionary that came from outside: a service's reply, one of its entries, an archive's fields. What
// is missing, null or of the wrong kind reads as absent: 0, a null text, no entries.
class ReplyEntry {
public:
    ReplyEntry() = default;
    ReplyEntry(QVariantMap values) : values_(std::move(values)) {}

    // Nothing unless the text is a JSON object.
    [[nodiscard]] static std::optional<ReplyEntry> fromJson(const QByteArray &text);

    [[nodiscard]] bool has(const char *key) const;
    [[nodiscard]] QVariant value(const char *key) const { return values_.value(QLatin1String(key)); }
    [[nodiscard]] const QVariantMap &values() const { return values_; }

    [[nodiscard]] int integer(const char *key) const; // also of a text; a huge one is clamped
    [[nodiscard]] std::optional<int> optionalInteger(const char *key) const;
    [[nodiscard]] QString text(const char *key) const;       // also of a number
    [[nodiscard]] QString name(const char *key) const;       // a text of a sensible length
    [[nodiscard]] QString webAddress(const char *key) const; // only http and https
    [[nodiscard]] ReplyEntry entry(const char *key) const { return value(key).toMap(); }
    [[nodiscard]] QList<ReplyEntry> entries(const char *key) const { return entriesOf(value(key)); }

    [[nodiscard]] static int integerOf(const QVariant &value);
    [[nodiscard]] static QString webAddressOf(const QVariant &value);
    [[nodiscard]] static QList<ReplyEntry> entriesOf(const QVariant &array); // those that are dictionaries

private:
    QVariantMap values_;
};
