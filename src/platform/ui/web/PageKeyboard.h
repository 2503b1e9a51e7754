#pragma once

#include <QWidget>
#include <functional>

// Lies unseen over a web page that the user has touched, and hands it what is typed: keys, and what an input
// method makes of them.
class PageKeyboard : public QWidget {
public:
    using Tell = std::function<void(const QStringList &words)>;
    using Offer = std::function<bool(const QKeyEvent &press)>;
    // A screen reader is offered the keys first that are typed in no field.
    PageKeyboard(Tell tell, Offer offer);

    // Where in the page's text the cursor stands, in pixels of the desktop; null while no field is edited. No
    // input method sees or keeps a password.
    void setCursor(const QRect &cursor, bool isSecret);
    // What can be done with the text that was pressed for long, there: "editable" or "fixed", and "selected".
    void showMenu(const QStringList &text, QPoint place);
    void watchKeys() { installEventFilter(this); } // before whoever else does

protected:
    bool eventFilter(QObject *, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

private:
    const Tell tell_;
    const Offer offer_;
    QRect cursor_;
};
