#pragma once

#include "shell/random/Dice.h"
#include "support/Hand.h"

#include <QMap>

// A user without a plan. It aims at what can be touched, most of all at what it has touched least, and
// remembers every view and screen that it has met.
class RandomHand {
public:
    RandomHand(Hand &hand, UIWindow &window, Dice &dice) : hand_(hand), window_(window), dice_(dice) {}

    QString move(); // says what it did
    // Back to a first screen with nothing over it, by buttons and swipes alone. False when there is no way.
    [[nodiscard]] bool goHome();

    const QMap<QString, int> &screensSeen() const { return screensSeen_; } // by class: during how many moves
    QString screensInFront();
    QMap<QString, int> stillAlive(); // of the views and screens that it has met, by class
    QStringList stillPressed();      // what behaves as if a finger lay on it, while none does
    QStringList misinformed(); // at rest: screens that don't know what one sees, or have another's title

private:
    struct Target {
        ViewPtr view;
        QPointF point;
        QString name;
        double weight;
    };
    std::vector<Target> targets();
    Target aim();
    void meet(const std::shared_ptr<UIResponder> &responder);
    bool isTouched() const;
    QPointF anywhere();
    QPointF awayFrom(QPointF point);
    bool isWellKnown();
    bool isHome();

    QString tap();
    QString tapTwice();
    QString tapAnywhere();
    QString pressLong();
    QString drag();
    QString holdOn();
    QString cancelTouch();
    QString restThumb();
    QString useFingers();
    QString turnWheel();
    QString type();
    QString compose();
    QString resize();
    QString minimise();
    QString tapAtOnce();
    QString useMouse();
    QString pressKeys();
    QString useReader();
    QString goBack();
    void tryToLeave(int way);
    void glance();

    Hand &hand_;
    UIWindow &window_;
    Dice &dice_;
    int moves_ = 0;
    bool isMouseDown_ = false;
    QMap<QString, int> touched_;
    QMap<QString, int> screensSeen_;
    std::map<std::weak_ptr<UIResponder>, QString, std::owner_less<>> met_;
};
