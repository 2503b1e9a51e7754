#pragma once

#include "platform/ui/Types.h"

#include <QWidget>
#include <functional>

class QKeyEvent;
class UIView;
class UIWindow;

// The desktop's own editor, laid over the view whose text is being edited: selection, clipboard and input
// methods come with it. There is one at a time.
class TextEditing {
public:
    static bool isIn(const UIView &view);
    static QWidget *shownEditor(); // null while none is written in
    static ViewPtr field();        // the same, whether or not it is shown
    static void endCurrent();      // before another one begins
    // What an input method has not finished becomes part of the text as it stands. So it is with each touch,
    // since a button may ask for the text, and before the editor goes. What the touch lies on must not change
    // under it, nor behind a question that it opens: others hear of the new text when the answer is let go of
    // and nothing covers the field.
    [[nodiscard]] static std::shared_ptr<void> endComposing();
    static void tellOfChange(const Deferred<> &change); // the user's, which the view has taken over already
    static void forgetChange(const UIView &field);      // its text is another one by now
    static void frameMade();
    // Tells the view when the editor has to be dressed anew, or has come or gone: the view draws the text
    // while the editor doesn't.
    TextEditing(UIView &view, QWidget *editor, std::function<void()> changed);
    ~TextEditing();
    TextEditing(const TextEditing &) = delete;
    TextEditing &operator=(const TextEditing &) = delete;

    // It stays with its view and hides while that is moving or lies under something else.
    void follow();
    bool isShown() const { return editor_->isVisible(); }
    // What is typed while the view moves, and the editor has no focus.
    bool takeKey(QKeyEvent &press);
    bool isComposing() const;
    // Where a finger has tapped, unless somebody goes by ear: nobody hears where in the text that is.
    void putCursorAt(QPointF inWindow);

    static void dress(QWidget &editor, const QFont &font, const QColor &color, double zoom);
    static void moveOn(UIWindow &window, bool backwards); // to the field that Tab leads to
    // Who presses on the view for long writes in it, and finds the menu for pasting there.
    static GesturePtr beginOnPress(UIView &view);

private:
    class Filter;
    void takeComposed();
    void leaveFocus();
    QPointF inEditor(QPointF inWindow) const;
    static void tellIfUncovered();
    bool isTravelling() const;
    bool isFree() const;

    UIView &view_;
    UIWindow &window_;
    QWidget *editor_;
    Filter *filter_; // lives with the editor
    double zoom_;
    std::function<void()> changed_;
    bool isHushed_ = false;
};
