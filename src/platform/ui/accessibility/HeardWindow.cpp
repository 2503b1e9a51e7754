/*
 * Keeps a tree of what can be heard in a window and passes accessibility events on to the desktop.
 * refresh() builds the tree anew when it was marked stale or has aged while the composer has work
 * due, and find() forces that first. Events given to tell() reach the platform through the update
 * handler, which also gets those that Qt sends for its own editors.
 */
#include "platform/ui/accessibility/HeardWindow.h"

#include "platform/ui/accessibility/LineEditor.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/window/UIWindow.h"

#include <private/qguiapplication_p.h>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>

namespace {

struct Writing {
    int place;
    QString removed;
    QString inserted;
};

// Brings insertions, removals and updates into one form, with the side that is missing left empty;
// other events give nothing.
std::optional<Writing> writingIn(const QAccessibleEvent &event) {
    if (event.type() == QAccessible::TextInserted) {
        const auto &typed = static_cast<const QAccessibleTextInsertEvent &>(event);
        return {{typed.changePosition(), {}, typed.textInserted()}};
    }
    if (event.type() == QAccessible::TextRemoved) {
        const auto &deleted = static_cast<const QAccessibleTextRemoveEvent &>(event);
        return {{deleted.changePosition(), deleted.textRemoved(), {}}};
    }
    if (event.type() == QAccessible::TextUpdated) {
        const auto &replaced = static_cast<const QAccessibleTextUpdateEvent &>(event);
        return {{replaced.changePosition(), replaced.textRemoved(), replaced.textInserted()}};
    }
    return {};
}

// Goes straight to the platform, since QAccessible::updateAccessibility would come back to the
// handler that calls this.
void pass(QAccessibleEvent &event) {
    if (HeardWindow::listenerInTests)
        HeardWindow::listenerInTests(event);
    else if (auto *readers = QGuiApplicationPrivate::platformIntegration()->accessibility())
        readers->notifyAccessibilityUpdate(&event);
}

// Qt tells of its editors by itself, and would say a password as it is typed.
void tellDesktop(QAccessibleEvent *event) {
    auto *thing = event->accessibleInterface();
    const auto writing = thing && thing->state().passwordEdit ? writingIn(*event) : std::nullopt;
    if (!writing)
        return pass(*event);
    // Dots keep the lengths, so the place still fits: "ab" typed at 3 becomes two dots inserted at
    // 3.
    QAccessibleTextUpdateEvent hidden(thing, writing->place, LineEditor::dots(writing->removed),
                                      LineEditor::dots(writing->inserted));
    pass(hidden);
}

} // namespace

HeardWindow::HeardWindow(UIWindow &window) : window_(window) {
    QAccessible::installUpdateHandler(tellDesktop);
}

QAccessibleInterface *HeardWindow::editor() {
    auto *widget = TextEditing::shownEditor();
    auto *writing = widget ? QAccessible::queryAccessibleInterface(widget) : nullptr;
    return writing && writing->textInterface() ? writing : nullptr; // and no web page's keyboard
}

bool HeardWindow::refresh() {
    constexpr Milliseconds FrameTime{16};
    const bool isOld = window_.composer().isDue() && RunLoop::now() - read_ > FrameTime;
    // The flag is taken first, or a tree rebuilt for its age would stay stale and be built again
    // at the next call.
    if (!std::exchange(isStale_, false) && !isOld)
        return false;
    read_ = RunLoop::now();
    tree_ = AccessibleTree(window_);
    return true;
}

// The node lies in tree_, so it and those found before hold only until the tree is next rebuilt.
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
