#include "web/PageHand.h"

#include "web/Texts.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// The engine asks what fingers come from. No display need have such a device.
GdkDevice *makeDevice(GdkInputSource source) {
    auto *display = gdk_display_get_default();
    auto *pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(display));
    return GDK_DEVICE(g_object_new(G_OBJECT_TYPE(pointer), "display", display, "name", "Finger", "type",
                                   GDK_DEVICE_TYPE_SLAVE, "input-source", source, "input-mode",
                                   GDK_MODE_SCREEN, "has-cursor", FALSE, nullptr));
}

GdkDevice *pointer() {
    return gdk_seat_get_pointer(gdk_display_get_default_seat(gdk_display_get_default()));
}

guint32 now() {
    return static_cast<guint32>(g_get_monotonic_time() / 1000);
}

// All that a hand does is at a place and at a time.
template <class Event>
Event &put(Event &event, double x, double y, guint32 time = now()) {
    event.time = time;
    event.x = event.x_root = x;
    event.y = event.y_root = y;
    return event;
}

// Of a wheel, in a view of this length. The engine makes so many pixels of one, and cuts off what is missing
// to a whole one.
float notchesOf(double pixels, int length, bool isTouchpad) {
    const auto notch =
        isTouchpad ? 40.F : static_cast<float>(std::max(std::floor(std::pow(length, 2.0 / 3)), 1.0));
    const auto wanted = static_cast<float>(pixels), notches = wanted / notch;
    return notches * notch == wanted ? notches : std::nextafter(notches, HUGE_VALF);
}

constexpr double ShortestWay = 30; // points

} // namespace

PageHand::PageHand(PageView &view, PageQuestions &questions) : view_(view), questions_(questions) {
    // The player knows which press is long. On a busy page others would seem to be.
    g_object_set(gtk_settings_get_default(), "gtk-long-press-time", G_MAXINT, nullptr);
}

// One after the other

// Keys, taps, texts and scripts each have a way of their own through the engine, and on a busy page one would
// overtake the other. So each step waits until the page has taken the last, and then what the engine has made
// of that: of a tap a click, and of a finger's way a wheel's.
void PageHand::add(Step step) {
    steps_.push_back(std::move(step));
    takeNext();
}

void PageHand::forget() {
    view_.forgetAnswers();
    steps_.clear();
    isTaking_ = false;
    taps_ = 0;
    tappedAt_ = 0;
}

void PageHand::takeNext() {
    if (isTaking_ || steps_.empty())
        return;
    isTaking_ = true;
    const auto take = [this] {
        isTaking_ = false;
        for (bool goesOn = true; goesOn && !steps_.empty();) { // a slow page takes several moves at once
            const auto step = std::move(steps_.front());
            steps_.pop_front();
            step.take();
            goesOn = step.isMove && !steps_.empty() && steps_.front().isMove;
        }
        takeNext();
    };
    view_.whenTaken([this, take] { view_.whenTaken(take); });
}

void PageHand::touch() {
    touched_ = g_get_monotonic_time();
    questions_.userTouched();
}

void PageHand::send(GdkEvent *event, GdkDevice *device) {
    if (auto *window = gtk_widget_get_window(view_.widget())) {
        event->any.window = GDK_WINDOW(g_object_ref(window));
        gdk_event_set_device(event, device);
        gtk_widget_event(view_.widget(), event);
    }
    gdk_event_free(event);
}

// A window that nobody sees gets no focus by itself, and a page without it shows no cursor.
void PageHand::setFocus(bool has) {
    if (has)
        gtk_widget_grab_focus(view_.widget());
    if (has == gtk_widget_has_focus(view_.widget()))
        return;
    auto *event = gdk_event_new(GDK_FOCUS_CHANGE);
    event->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(view_.widget())));
    event->focus_change.in = has;
    gtk_widget_send_focus_change(view_.widget(), event);
    gdk_event_free(event);
}

void PageHand::leave() {
    add([this] { setFocus(false); });
}

// Fingers

void PageHand::finger(const std::string &what, double x, double y, unsigned time) {
    const bool isMove = what == "moves";
    add({[=, this] {
             if (what == "begins") {
                 sendFinger(GDK_TOUCH_CANCEL, time); // the last one, which the former page had
                 spared_.clear();
                 way_.clear();
                 finger_ = told_ = turn_ = {x, y};
                 touch();
                 return sendFinger(GDK_TOUCH_BEGIN, time);
             }
             if (what != "taps")
                 followFinger({x, y});
             if (isMove && isSpared("ways") && !steps_.empty() && steps_.front().isMove)
                 return; // a slow page that scrolls by itself would take several at once for a fast finger
             const bool isLost = what == "is lost" || isSpared(what);
             if (what == "taps" && !isLost) {
                 setFocus(true);
                 tap(x, y);
             }
             sendFinger(isMove   ? GDK_TOUCH_UPDATE
                        : isLost ? GDK_TOUCH_CANCEL // the page hears its end, and nothing comes of it
                                 : GDK_TOUCH_END,
                        time);
         },
         isMove});
}

// The second of two asks for nothing new.
void PageHand::tap(double x, double y) {
    constexpr gint64 LongestPause = G_USEC_PER_SEC / 2;
    constexpr double Reach = 15; // points
    if (g_get_monotonic_time() - tappedAt_ > LongestPause ||
        std::hypot(x - tapped_.x, y - tapped_.y) > Reach * view_.zoom())
        addTap();
    tapped_ = {x, y};
}

void PageHand::addTap() {
    constexpr int MostTaps = 20; // that may wait for their files at once
    taps_ = std::min(hasTap() ? taps_ + 1 : 1, MostTaps);
    tappedAt_ = g_get_monotonic_time();
}

bool PageHand::hasTap() const {
    constexpr gint64 LongestWait = 30 * G_USEC_PER_SEC;
    return taps_ > 0 && g_get_monotonic_time() - tappedAt_ < LongestWait;
}

// Upright or aside, a finger keeps to its way until it clearly takes another, as in any browser: who scrolls
// past a row of slides turns none.
void PageHand::followFinger(Place finger) {
    const double aside = std::abs(finger.x - turn_.x), upright = std::abs(finger.y - turn_.y);
    const auto [less, more] = std::minmax({aside, upright});
    if (way_.empty() || more > ShortestWay * view_.zoom()) {
        const std::string way = aside > upright ? "aside" : "upright";
        if (way != way_)
            way_ = way_.empty() || more > 2 * less ? way : "slanted";
        turn_ = finger;
    }
    if (way_ != "upright")
        told_.x += finger.x - finger_.x;
    if (way_ != "aside")
        told_.y += finger.y - finger_.y;
    finger_ = finger;
    if (isSpared("ways"))
        told_ = finger_;
}

void PageHand::sendFinger(GdkEventType type, unsigned time) {
    if ((type == GDK_TOUCH_BEGIN) == isDown_)
        return;
    isDown_ = type == GDK_TOUCH_BEGIN || type == GDK_TOUCH_UPDATE;
    auto *event = gdk_event_new(type);
    // Some engines forget the rest of each move, and the page slips.
    auto &finger = put(event->touch, std::round(told_.x), std::round(told_.y), time);
    finger.sequence = reinterpret_cast<GdkEventSequence *>(this);
    finger.emulating_pointer = TRUE;
    static auto *const touchscreen = makeDevice(GDK_SOURCE_TOUCHSCREEN);
    gdk_event_set_source_device(event, touchscreen);
    send(event, pointer());
}

// The mouse

void PageHand::mouse(const std::string &what, double x, double y, int count) {
    constexpr GdkEventType Presses[] = {GDK_BUTTON_PRESS, GDK_2BUTTON_PRESS, GDK_3BUTTON_PRESS};
    if (what == "moves")
        return add({[=, this] {
                        auto *event = gdk_event_new(GDK_MOTION_NOTIFY);
                        put(event->motion, x, y).state = GDK_BUTTON1_MASK;
                        send(event, pointer());
                    },
                    true});
    add([=, this] {
        if (what == "taps")
            tap(x, y);
        click(what == "begins" ? Presses[(std::max(count, 1) - 1) % 3] : GDK_BUTTON_RELEASE, x, y,
              GDK_BUTTON_PRIMARY);
    });
}

void PageHand::click(GdkEventType type, double x, double y, unsigned number) {
    const bool isRelease = type == GDK_BUTTON_RELEASE;
    if (!isRelease) {
        setFocus(true);
        touch();
    }
    auto *event = gdk_event_new(type);
    auto &button = put(event->button, x, y);
    button.button = number;
    button.state = !isRelease ? 0 : number == GDK_BUTTON_PRIMARY ? GDK_BUTTON1_MASK : GDK_BUTTON3_MASK;
    send(event, pointer());
}

void PageHand::openMenu(double x, double y) {
    for (const auto type : {GDK_BUTTON_PRESS, GDK_BUTTON_RELEASE})
        add([=, this] { click(type, x, y, GDK_BUTTON_SECONDARY); });
}

void PageHand::follow(int link) {
    const auto clickThere = [this](const std::string &answer) {
        const auto place = numbersOf(answer);
        if (place.size() == 2)
            for (const std::string what : {"begins", "taps"})
                mouse(what, place[0] * view_.zoom(), place[1] * view_.zoom(), 1);
    };
    add([=, this] { view_.run("placeOf(" + std::to_string(link) + ')', clickThere); });
}

void PageHand::wheel(double x, double y, double right, double down, bool isTouchpad) {
    add({[=, this] {
             auto *event = gdk_event_new(GDK_SCROLL);
             auto &scroll = put(event->scroll, x, y);
             scroll.direction = GDK_SCROLL_SMOOTH;
             scroll.delta_x = notchesOf(right, gtk_widget_get_allocated_width(view_.widget()), isTouchpad);
             scroll.delta_y = notchesOf(down, gtk_widget_get_allocated_height(view_.widget()), isTouchpad);
             static auto *const touchpad = makeDevice(GDK_SOURCE_TOUCHPAD);
             if (isTouchpad) // it is smooth already
                 gdk_event_set_source_device(event, touchpad);
             send(event, pointer());
         },
         true});
}
