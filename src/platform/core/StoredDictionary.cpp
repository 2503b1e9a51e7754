/*
 * Holds the values of a property-list file in memory and writes them back whole. shared() hands
 * out one instance per path; its users read and change it under lock_, and then have it saved,
 * either at once or on a serial queue that all dictionaries have in common. Saving holds file_
 * throughout but lock_ only while all() copies the values, so nobody has to wait for the disk to
 * read or change them.
 */
#include "platform/core/StoredDictionary.h"

#include "platform/core/DispatchQueue.h"
#include "platform/core/Home.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Singleton.h"
#include "platform/core/Values.h"

#include <QDir>
#include <QFileInfo>
#include <QHash>

std::shared_ptr<StoredDictionary> StoredDictionary::shared(const QString &path, const QVariantMap &initial) {
    struct Open {
        std::mutex lock; // guards byPath
        QHash<QString, std::shared_ptr<StoredDictionary>> byPath;
    };
    auto &open = Singleton<Open>::get();
    const std::lock_guard guard(open.lock);
    // A new path gets a null pointer here, which is filled under the same lock: two threads can't
    // make two dictionaries for one path.
    auto &dictionary = open.byPath[path];
    if (!dictionary) {
        QDir().mkpath(QFileInfo(path).path());
        dictionary = std::make_shared<StoredDictionary>(path, initial);
    }
    return dictionary;
}

StoredDictionary::StoredDictionary(const QString &path, const QVariantMap &initial)
    : path_(path), values_(initial) {
    // Inserting a map replaces equal keys, so what the file holds wins over the initial values.
    values_.insert(PropertyList::readDictionary(path));
}

QVariant StoredDictionary::value(const QString &key) const {
    const std::lock_guard guard(lock_);
    return values_.value(key);
}

bool StoredDictionary::contains(const QString &key) const {
    const std::lock_guard guard(lock_);
    return values_.contains(key);
}

QVariantMap StoredDictionary::all() const {
    const std::lock_guard guard(lock_);
    return values_;
}

void StoredDictionary::setValue(const QString &key, const QVariant &value) {
    change([&](QVariantMap &values) {
        if (Values::isAbsent(value))
            values.remove(key);
        else
            values.insert(key, value);
    });
}

void StoredDictionary::change(const std::function<void(QVariantMap &)> &edit) {
    const std::lock_guard guard(lock_);
    // The edit runs with lock_ held and must not call this dictionary's own methods: the mutex
    // isn't recursive.
    edit(values_);
}

bool StoredDictionary::save() const {
    const std::lock_guard writing(file_);
    // When the home is left to others, nothing is written and the save counts as done.
    return Home::isLeftToOthers() || PropertyList::write(path_, all());
}

void StoredDictionary::saveSoon(Failed failed) const {
    static const auto writer = DispatchQueue::serial(QStringLiteral("stored dictionaries"));
    if (failed)
        failed_ = failed;
    if (!willSave_.exchange(true))
        writer.async([self = shared_from_this()] {
            // Cleared before save() copies the values: a change made during the write then queues
            // another save instead of being missed.
            self->willSave_ = false;
            const auto tell = self->failed_.exchange(nullptr);
            if (!self->save() && tell)
                tell();
        });
}
