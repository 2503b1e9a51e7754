#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/accessibility/ReaderKeys.h"

// What the desktop's screen readers hear of the window, and where they are sent. They go through its
// AccessibleTree by ReaderObjects, and touch it by ReaderTouch. While none listens, nothing of this happens.
class ScreenReader : ReaderTouch::Follower {
public:
    explicit ScreenReader(UIWindow &window);
    ~ScreenReader() override;
    ScreenReader(const ScreenReader &) = delete;
    ScreenReader &operator=(const ScreenReader &) = delete;

    // Says what nobody would go and look for.
    static void announce(const QString &text);
    // What somebody has looked for comes up in there. A reader goes on with the first of it.
    static void goOnIn(UIView &results);
    // The rows of a list have other numbers. A reader stays with its own. False: none is in that list.
    static bool followRows(const UIView &list, const std::function<std::optional<int>(int row)> &now);

    // Whether somebody goes by ear, who would be lost where things change by themselves.
    static bool isOn();
    // A key that no field has a use for may be meant for a reader. While none listens, none is.
    static bool keyPressed(const QKeyEvent &press, const UIView &in);

    void frameMade();

    // For tests: it hears all that a reader on the desktop would.
    static void setListener(std::function<void(QAccessibleEvent &)> listener);

private:
    using Place = AccessibleTree::Place;
    using Node = AccessibleTree::Node;
    using Left = std::pair<Place, std::weak_ptr<UIView>>; // and whose it was

    struct Visit {                   // of one reader; the next begins anew
        Place at;                    // where it is
        QPointF point;               // in the middle of that
        std::weak_ptr<UIView> owner; // of that
        bool isWriting = false;
        std::weak_ptr<UIView> results;                 // that it waits for
        std::vector<Left> left;                        // where it was when other screens came
        std::vector<std::pair<Place, QString>> titles; // of screens, questions and the like that it knows
        Milliseconds step{-1000};                      // the last by which it was led on
        Timer telling, arrival;
    };

    void touched(const Node &thing, bool isClick) override;
    void turned(const Place &place, double value) override;
    void reached(const Place &place) override;

    void switched(bool isOn);
    void say(const QString &text);
    void tellAfter(Milliseconds time);
    void tellChanges();

    void sendOn();
    std::optional<Place> next(const Node *title, bool isLost);
    bool isWriting();
    const Node *newTitle(QStringList &notices);
    const Node *firstIn(const UIView &results) const;
    bool isComing(const Node &thing) const;
    Place sayable(const Place &place) const;
    void lookAround();
    std::optional<Place> stillThere(const Place &place) const;
    bool isThere(const Left &left) const;
    void moveTo(const Place &place, bool isPassing = false);
    void tellWhereItIs();

    HeardWindow heard_;
    ReaderTouch touch_{heard_, *this};
    ReaderObjects objects_{heard_, touch_};
    ReaderKeys keys_{heard_, touch_, objects_, *this};
    Visit visit_;
    Observation status_;
};
