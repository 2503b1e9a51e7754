#include "platform/ui/accessibility/HeardWindow.h"

#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/window/UIWindow.h"

QAccessibleInterface *HeardWindow::editor() {
    auto *widget = TextEditing::shownEditor();
    auto *writing = widget ? QAccessible::queryAccessibleInterface(widget) : nullptr;
    return writing && writing->textInterface() ? writing : nullptr; // and no web page's keyboard
}

bool HeardWindow::refresh() {
    constexpr Milliseconds FrameTime{16};
    const bool isOld = window_.composer().isDue() && RunLoop::now() - read_ > FrameTime;
    if (!std::exchange(isStale_, false) && !isOld)
        return false;
    read_ = RunLoop::now();
    tree_ = AccessibleTree(window_);
    return true;
}

const AccessibleTree::Node *HeardWindow::find(const AccessibleTree::Place &place) {
    outdate();
    refresh();
    return tree_.find(place);
}

void HeardWindow::tell(QAccessibleEvent &event) {
    if (listenerInTests)
        listenerInTests(event);
    else
        QAccessible::updateAccessibility(&event);
}
