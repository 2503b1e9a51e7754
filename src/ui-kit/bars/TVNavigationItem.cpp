/*
 * Stores what a bar shows and tells observers the key at each title or list change, even when the
 * new value equals the old.
 */
#include "ui-kit/bars/TVNavigationItem.h"

void TVNavigationItem::setTitle(const QString &title) {
    title_ = title;
    notify(Key::Title);
}

void TVNavigationItem::setItems(Side &side, BarButtonItems items) {
    side.items = std::move(items);
    if (!side.items.empty())
        side.first = side.items.front();
    notify(side.key);
}

// The item that is already first changes nothing while the list has entries. After setItems with
// an empty list, which keeps first, it is installed again.
void TVNavigationItem::setItem(Side &side, BarButtonItemPtr item) {
    if (!item)
        side.first = nullptr;
    else if (item != side.first || side.items.empty())
        setItems(side, {std::move(item)});
}

Observation TVNavigationItem::observe(Key key, std::function<void()> changed) {
    return observers_.add(
        {},
        [key, changed = std::move(changed)](Key told) {
            if (told == key)
                changed();
        });
}
