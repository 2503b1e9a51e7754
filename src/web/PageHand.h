#pragma once

#include "web/PageQuestions.h"

#include <deque>

// What the user does to a page: with fingers, the mouse and the wheel, and in which order. To the engine all
// of it comes from real devices.
class PageHand {
public:
    PageHand(PageView &view, PageQuestions &questions);

    // "begins", "moves", and at its end "taps", "leaves" after a way, or "is lost" to something else. The
    // time is the player's, in ms.
    void finger(const std::string &what, double x, double y, unsigned time);
    void mouse(const std::string &what, double x, double y, int count);
    void wheel(double x, double y, double right, double down, bool isTouchpad); // pixels
    void openMenu(double x, double y);
    void follow(int link); // wherever it has gone meanwhile
    void leave();          // what is typed is for others

    // Each tap is good for one file, for a while.
    void addTap();
    [[nodiscard]] bool hasTap() const;
    void keepLastTap() { taps_ = taps_ > 0; }        // the others were for another document
    bool spendTap() { return taps_ > 0 && taps_--; } // also when the answer has taken longer

    void add(std::function<void()> step) { add(Step{std::move(step)}); }
    [[nodiscard]] bool isWaiting() const { return !steps_.empty(); }
    void forget(); // what was meant for the former page
    void send(GdkEvent *event, GdkDevice *device);
    void touch(); // the user does something
    [[nodiscard]] gint64 touched() const { return touched_; }
    // Of this finger: "taps" are nothing to the engine, and its "ways" nothing to us.
    void spare(const std::string &what) { spared_ += what; }

private:
    struct Place {
        double x = 0, y = 0;
    };
    struct Step {
        std::function<void()> take;
        bool isMove = false;
    };

    void add(Step step);
    void takeNext();
    void tap(double x, double y);
    void setFocus(bool has);
    void click(GdkEventType type, double x, double y, unsigned button);
    [[nodiscard]] bool isSpared(const std::string &what) const {
        return spared_.find(what) != std::string::npos;
    }
    void followFinger(Place finger);
    void sendFinger(GdkEventType type, unsigned time);

    PageView &view_;
    PageQuestions &questions_;
    std::deque<Step> steps_; // that wait
    bool isTaking_ = false;
    bool isDown_ = false; // the finger
    Place finger_, told_; // where it is, and where the page has it
    std::string way_;     // that it has taken there
    Place turn_;
    std::string spared_;
    int taps_ = 0; // that no file has come of
    Place tapped_; // the last time
    gint64 tappedAt_ = 0, touched_ = 0;
};
