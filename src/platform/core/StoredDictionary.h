#pragma once

#include <QVariantMap>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

// A dictionary that lives in one property-list file: one lock, and a file that is always written whole. Any
// thread may use it.
class StoredDictionary : public std::enable_shared_from_this<StoredDictionary> {
public:
    // The one dictionary of this file, for all who use it; its folder is made when it's missing.
    static std::shared_ptr<StoredDictionary> shared(const QString &path, const QVariantMap &initial = {});

    // Reads the file, and writes nothing. What it lacks is taken from the given one.
    explicit StoredDictionary(const QString &path, const QVariantMap &initial = {});

    QVariant value(const QString &key) const; // invalid when the key is missing
    bool contains(const QString &key) const;
    QVariantMap all() const;

    // In memory only; an invalid value removes the key.
    void setValue(const QString &key, const QVariant &value);
    // Several keys in one step.
    void change(const std::function<void(QVariantMap &)> &edit);

    // False when the file could not be written: the values stay and reach it with a later save.
    bool save() const;
    // Without waiting for the disk; many at once become one. A dictionary held as a shared pointer alone.
    // Who wants to hear of a failure does so on another thread.
    using Failed = void (*)();
    void saveSoon(Failed failed = nullptr) const;

    const QString &path() const { return path_; }

private:
    const QString path_;
    mutable std::mutex lock_; // guards values_
    mutable std::mutex file_; // held while saving, so that the newest values are written last
    QVariantMap values_;
    mutable std::atomic<bool> willSave_ = false;
    mutable std::atomic<Failed> failed_ = nullptr;
};
