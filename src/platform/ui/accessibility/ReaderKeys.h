#pragma once

#include "platform/ui/accessibility/ReaderObjects.h"

class QKeyEvent;

// What a finger's swipes do for who hears the screen of a tablet: keys lead a screen reader on from one thing
// to the next, and press and turn what it is at. They ask for no more than it can ask by itself.
class ReaderKeys {
public:
    using Place = AccessibleTree::Place;

    ReaderKeys(HeardWindow &heard, ReaderTouch &touch, ReaderObjects &objects,
               ReaderTouch::Follower &follower)
        : heard_(heard), touch_(touch), objects_(objects), follower_(follower) {}

    // False: the key means nothing to a reader that is there.
    bool pressed(const QKeyEvent &press, Place at);

private:
    bool write(const QKeyEvent &press, const Place &at);
    Place leaveField(const Place &at);
    bool act(const Place &at, const QString &action);
    void goOn(const Place &at, int way); // 1, or -1 for back
    void goOnByPage(const Place &at, int way);
    void goBeside(const Place &at, int way);
    void goTo(const Place &place);

    HeardWindow &heard_;
    ReaderTouch &touch_;
    ReaderObjects &objects_;
    ReaderTouch::Follower &follower_;
    Lifetime lifetime_;
};
