#pragma once

#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/views/UIView.h"

#include <map>

// The reuse pool of cells that have scrolled off the screen. Most are reused at once and stay in the view
// tree meanwhile.
template <class Cell>
class CellPool {
public:
    std::shared_ptr<Cell> take(const QString &id) {
        auto &free = free_[id];
        if (free.empty())
            return nullptr;
        const auto cell = free.back();
        free.pop_back();
        return cell;
    }

    void put(const QString &id, const std::shared_ptr<Cell> &cell) {
        if (TextEditing::isIn(*cell))
            TextEditing::endCurrent(); // another row will stand there
        if (!id.isEmpty())
            free_[id].push_back(cell);
        // One that took part in an animation would slide to its next place.
        if (Animation::current())
            cell->removeFromSuperview();
        else
            retired_.push_back(cell);
    }

    // After a layout: what is not in use again leaves the tree.
    template <class InUse>
    void clear(InUse inUse) {
        for (const auto &cell : std::exchange(retired_, {}))
            if (!inUse(*cell))
                cell->removeFromSuperview();
    }

private:
    std::map<QString, std::vector<std::shared_ptr<Cell>>> free_;
    std::vector<std::shared_ptr<Cell>> retired_;
};
