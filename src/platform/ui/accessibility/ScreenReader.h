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
    Timer telling_;
    Timer waiting_; // for a screen that still slides
    Timer clicked_;
    Lifetime lifetime_;

    std::unique_ptr<Clicks> clicks_;
    Place at_;                            // where the reader is
    Place told_;                          // and has been told to be
    QPointF point_;                       // in the middle of that
    std::vector<Place> formerly_;         // where it was before other screens came
    std::vector<QAccessible::Id> left_;   // objects of what is gone since it was sent there
    std::vector<QAccessible::Id> former_; // and before
    bool isWriting_ = false;
    std::weak_ptr<UIView> field_; // in which he writes
    Milliseconds pressed_{-10000};
    bool hasPressed_ = false; // what it is on may have another name now
    std::weak_ptr<UIView> results_;
    Timer patience_;                                // for them
    std::vector<std::pair<Place, QString>> opened_; // titles, questions and the like that it has been told of
    std::vector<std::pair<Place, QString>> covered_; // and those that a question covers
    QString notice_;
    Timer noticeEnds_;
};
