#pragma once

#include "platform/ui/accessibility/ReaderTouch.h"

// The objects that a screen reader gets of a window: one for each thing that it has asked for or been sent
// to.
class ReaderObjects {
public:
    using Place = AccessibleTree::Place;
    using Node = AccessibleTree::Node;
    struct Told { // what it was told of a thing
        QAccessible::Role role = QAccessible::NoRole;
        QString name;
        QString value;
        std::optional<bool> isOn;
        bool isSelected = false;
        bool isEnabled = true;
        bool operator==(const Told &) const = default;
        bool isSeen() const { return role != QAccessible::NoRole; } // else it is a row off the screen
    };
    struct Known {
        QAccessible::Id id = 0;
        std::weak_ptr<UIView> owner;
        Told told;
    };

    ReaderObjects(HeardWindow &heard, ReaderTouch &touch);
    ~ReaderObjects();
    ReaderObjects(const ReaderObjects &) = delete;
    ReaderObjects &operator=(const ReaderObjects &) = delete;

    QAccessibleInterface *of(const Place &place); // null: it is gone
    std::map<Place, Known> &known() { return known_; }
    static Told toldOf(const Node &node);

    // What the reader has been sent to. If it is sent there again, that is a new object.
    const Place &focus() const { return focus_; }
    QAccessibleInterface *moveFocus(const Place &place);
    // Who goes through the screen line by line does so in a copy, until there is something new to be at. So
    // it is with all that lies in that, since readers remember in what they have found a thing.
    void renew(const Place &place);
    // The rows of a list have other numbers. Each stays the same object, with what lies in it.
    void followRows(const std::function<Place(Place)> &follow);

    // A text that turns up in the window and is gone after a while.
    QAccessibleInterface *showNotice(const QString &text);

    // Readers look back to where they were, and to all that this lay in. So the objects of what is gone stay
    // until the reader has been sent on twice.
    void leaveWhatIsGone();
    void forgetFormer();
    void forgetAll();

private:
    class Surface;
    class Thing;
    static QAccessibleInterface *makeWidget(const QString &className, QObject *object);
    void refresh();
    std::vector<Place> top();
    std::optional<Node> nodeAt(const Place &place, const std::weak_ptr<UIView> &owner);
    Place noticePlace() const;
    QAccessibleInterface *thingAt(QPoint onScreen, const std::vector<int> &among);
    QRect onScreen(const QRectF &inWindow) const;
    void leave(const Known &known);
    void retire(QAccessible::Id id);

    HeardWindow &heard_;
    ReaderTouch &touch_;
    std::map<Place, Known> known_;
    std::vector<QAccessible::Id> left_;   // objects of what is gone since the reader was sent there
    std::vector<QAccessible::Id> former_; // and before
    Place focus_;
    QString notice_;
    Timer noticeEnds_;
    Lifetime lifetime_;
};
