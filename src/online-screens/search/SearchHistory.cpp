/*
 * Holds the searches in memory and writes the whole list to one archive whenever it changes. A
 * failed write after a removal is passed to tellOfUnsavedChange(), while add() drops the result.
 */
#include "online-screens/search/SearchHistory.h"

#include "foundation/storage/StorageRoots.h"
#include "foundation/storage/UnsavedChange.h"
#include "platform/core/KeyedArchive.h"

#include <QDir>

namespace {

constexpr qsizetype MostSearchesKept = 50;

QString searchHistoryPath() {
    return dataFolderPath() + QStringLiteral("/Online/searchhistory");
}

} // namespace

SearchHistory::SearchHistory() {
    for (const QVariant &entry : KeyedArchive::read(searchHistoryPath()).toList())
        if (entry.typeId() == QMetaType::QString && !entry.toString().isEmpty())
            entries_.append(entry.toString());
    entries_.removeDuplicates();
    // last() must not be asked for more than there is, hence the minimum. Of 53 entries the 3
    // oldest go.
    entries_ = entries_.last(std::min(entries_.size(), MostSearchesKept));
}

QStringList SearchHistory::matching(const QString &typed) const {
    return typed.trimmed().isEmpty() ? entries_ : entries_.filter(typed);
}

void SearchHistory::add(const QString &text) {
    if (text.isEmpty())
        return;
    // Taking out the earlier copy keeps entries unique and makes a repeated search the newest: A,
    // B, C and then A gives B, C, A.
    entries_.removeOne(text);
    entries_.append(text);
    if (entries_.size() > MostSearchesKept)
        entries_.removeFirst();
    (void)save();
}

void SearchHistory::remove(const QString &text) {
    if (entries_.removeOne(text) && !save())
        tellOfUnsavedChange();
}

void SearchHistory::clear() {
    entries_.clear();
    if (!save())
        tellOfUnsavedChange();
}

bool SearchHistory::save() const {
    QDir().mkpath(QFileInfo(searchHistoryPath()).path());
    return KeyedArchive::write(searchHistoryPath(), QVariantList(entries_.begin(), entries_.end()));
}
