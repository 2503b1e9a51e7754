#pragma once

#include "platform/core/RunLoop.h"
#include "platform/desktop/ReaderStatus.h"
#include "platform/ui/accessibility/AccessibleTree.h"

#include <functional>

// A window as screen readers have it: what there is in it now, and whether one listens.
class HeardWindow {
public:
    explicit HeardWindow(UIWindow &window);

    UIWindow &window() const { return window_; }
    // The desktop's own editor, while somebody writes in it.
    static QAccessibleInterface *editor();

    const AccessibleTree &tree() const { return tree_; }
    // Looks at the views when something may have changed, and tells whether it did. Until then the nodes and
    // their numbers hold.
    bool refresh();
    const AccessibleTree::Node *find(const AccessibleTree::Place &place); // looks in any case
    void outdate() { isStale_ = true; }

    bool isHeard() const { return isOn_ || listenerInTests; }
    bool isRead() const { return ReaderStatus::isReaderOn() || listenerInTests; }
    void setHeard(bool isOn) { isOn_ = isOn; }
    static void tell(QAccessibleEvent &event);
    static inline std::function<void(QAccessibleEvent &)> listenerInTests;

private:
    UIWindow &window_;
    AccessibleTree tree_;
    bool isStale_ = true;
    Milliseconds read_{};
    bool isOn_ = false;
};
