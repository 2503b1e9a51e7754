#pragma once

#include <QStringList>

// The user's last fifty online searches, each once, the oldest first. Read when it is made, and written with
// each change; a file that is missing or damaged is an empty history.
class SearchHistory {
public:
    SearchHistory();

    const QStringList &entries() const { return entries_; }
    QStringList matching(const QString &typed) const; // all of them when only blanks were typed

    void add(const QString &text); // as the newest; an empty one is passed over
    void remove(const QString &text);
    void clear();

private:
    [[nodiscard]] bool save() const;

    QStringList entries_;
};
