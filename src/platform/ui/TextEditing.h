#pragma once

#include <QWidget>

class UIView;
class UIWindow;

// The desktop's own editor, laid over the view whose text is being edited: selection, clipboard and input
// methods come with it. There is one at a time.
class TextEditing {
public:
    TextEditing(UIView &view, QWidget *editor);
    ~TextEditing();
    TextEditing(const TextEditing &) = delete;
    TextEditing &operator=(const TextEditing &) = delete;

    // It stays with its view and hides while that is on its way or lies under something else.
    void follow();
    bool isShown() const { return editor_->isVisible(); }

    // The view that is being edited, and the one that Tab leads to from there.
    static UIView *current();
    static void moveOn(bool backwards);

private:
    bool isFree() const;

    UIView &view_;
    UIWindow &window_;
    QWidget *editor_;
};
