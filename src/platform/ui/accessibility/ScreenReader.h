#pragma once

#include "platform/core/Observation.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/accessibility/AccessibleTree.h"

#include <QPoint>

class QAccessibleInterface;

// The window as the desktop's screen readers have it: they go through its AccessibleTree, touch it as a
// finger would, and are told what changes. While none listens, nothing of this happens.
class ScreenReader {
public:
    explicit ScreenReader(UIWindow &window);
    ~ScreenReader();
    ScreenReader(const ScreenReader &) = delete;
    ScreenReader &operator=(const ScreenReader &) = delete;

    // Says what nobody would go and look for.
    static void announce(const QString &text);
    // What somebody has looked for comes up in there. A reader goes on with the first of it.
    static void goOnIn(UIView &results);

    void frameMade();

    // For tests: it hears all that a reader on the desktop would.
    static void setListener(std::function<void(QAccessibleEvent &)> listener);

private:
    class Surface;
    class Thing;
    class Clicks;
    using Place = AccessibleTree::Place;
    using Node = AccessibleTree::Node;
    struct Told {
        QAccessible::Role role = QAccessible::NoRole;
        QString name;
        QString value;
        std::optional<bool> isOn;
        bool isSelected = false;
        bool isEnabled = true;
        bool operator==(const Told &) const = default;
    };
    struct Known { // what a reader has got an object for
        QAccessible::Id id = 0;
        std::weak_ptr<UIView> owner;
        Told told;
    };
    struct Touch {   // one that it has made
        QRectF area; // in the window, of what lay there
        Milliseconds time{};
        bool isClick = false;
    };
    struct Visit {                   // of one reader; the next begins anew
        Place at;                    // where it is
        Place told;                  // and has been told to be
        QPointF point;               // in the middle of that
        std::vector<Place> formerly; // where it was before other screens came
        bool isWriting = false;
        std::weak_ptr<UIView> field; // in which he writes
        Milliseconds pressed{-10000};
        Touch touch;
        bool hasPressed = false; // what it is on may have another name now
        std::weak_ptr<UIView> results;
        Timer patience; // for them
        // Titles, questions and the like that it has been told of, and those that a question covers.
        std::vector<std::pair<Place, QString>> opened;
        std::vector<std::pair<Place, QString>> covered;
        Timer telling;
        Timer waiting; // for a screen that still slides
        Timer clicked;
    };

    static QAccessibleInterface *makeSurface(const QString &className, QObject *object);

    // What there is. The first three look at the views anew when something may have changed; the numbers of
    // nodes hold until then.
    std::vector<Place> top();
    std::optional<Node> nodeAt(const Place &place, const std::weak_ptr<UIView> &owner);
    const Node *find(const Place &place);
    void refresh();
    static Told toldOf(const Node &node);
    Place placeOf(const Node &parent, int child) const;
    Place noticePlace() const;
    QAccessibleInterface *objectOf(const Place &place);
    QAccessibleInterface *thingAt(QPoint onScreen, const std::vector<int> &among);
    const Node *nodeIn(QPointF point, const std::vector<int> &among) const;
    QRect onScreen(const QRectF &inWindow) const;

    // What a reader does
    void press(const Place &place, bool isLong);
    void set(const Place &place, double value);
    void goTo(const Place &place);
    void clicked(QPointF point);
    bool isSecondTry(QPointF point, bool isClick) const;
    const Node *bringIntoView(const Place &place);
    std::optional<QRectF> lineOfRow(const Node &thing) const;
    std::optional<QRectF> touchablePart(const Node &node) const;
    bool isUnderBar(const Node &node) const;

    // What it hears
    bool isHeard() const;
    void switched(bool isOn);
    void tellChanges();
    void renew(const Place &place);
    void leave(const Known &known);
    void leaveWhatIsGone();
    void forgetFormer();
    void forgetAll();
    bool isComing() const;
    void tellOfScreens();
    void say(const QString &text);
    void moveTo(const Place &place);
    void moveNear(const Place &place);
    std::optional<Place> afterField(const Node &field) const;
    void tellOfEditor();
    const Node *firstResult();

    UIWindow &window_;
    Observation status_;
    bool isOn_ = false;
    AccessibleTree tree_;
    bool isStale_ = true;
    Milliseconds read_{};
    std::map<Place, Known> known_;
    Lifetime lifetime_;

    std::unique_ptr<Clicks> clicks_;
    Visit visit_;
    std::vector<QAccessible::Id> left_;   // objects of what is gone since the reader was sent there
    std::vector<QAccessible::Id> former_; // and before
    QString notice_;
    Timer noticeEnds_;
};
