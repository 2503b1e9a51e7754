#pragma once

#include <QList>
#include <QSet>
#include <utility>

enum class Change { Add, Remove };

enum class ChangeAnswer {
    Done,
    Refused, // the same change will always be
    None,    // none that says anything about the change: it may succeed later
};

// What the service is known to hold for a user: its last answer to a pull, and what it has confirmed since.
template <class Id>
class IdsAtService {
public:
    [[nodiscard]] const QList<Id> &ids() const { return ids_; }
    void restore(const QList<Id> &ids) { ids_ = ids; }

    void confirm(Change change, const QList<Id> &ids) {
        apply(change, ids, ids_);
        sincePull_.append({change, ids});
    }

    // The answer to a pull may be older than what was confirmed while it was on its way. One with entries
    // that can't be read only adds: any of the known ids may be among those. True when the ids are other ones
    // now.
    void pullBegins() { sincePull_.clear(); }
    bool pulled(QList<Id> ids, bool isWhole) {
        if (!isWhole)
            for (const Id &known : std::as_const(ids_))
                if (!ids.contains(known))
                    ids.append(known);
        for (const auto &[change, changed] : std::exchange(sincePull_, {}))
            apply(change, changed, ids);
        // Qt's own comparison hands memcmp the null pointer of an empty list.
        return !std::ranges::equal(std::exchange(ids_, ids), ids);
    }

private:
    static void apply(Change change, const QList<Id> &changed, QList<Id> &ids) {
        const QSet<Id> set(changed.begin(), changed.end());
        ids.removeIf([&](const Id &id) { return set.contains(id); });
        if (change == Change::Add)
            ids += changed;
    }

    QList<Id> ids_;
    QList<std::pair<Change, QList<Id>>> sincePull_;
};
