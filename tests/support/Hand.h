#pragma once

#include "platform/core/ManualClock.h"
#include "platform/ui/window/UIWindow.h"

#include <QCoreApplication>
#include <QDir>
#include <QImage>
#include <QKeyEvent>
#include <QPointingDevice>
#include <QScreen>
#include <QTouchEvent>
#include <QWidget>
#include <QWindow>
#include <gtest/gtest.h>
#include <map>

// Uses a window the way a user does, and turns the clock while the hand moves:
//     hand.tap("歌手");
//     hand.wait(400);
//     EXPECT_TRUE(hand.sees("Anna"));
//     hand.save("artists");
// A second finger has a number of its own: hand.press({40, 700}, 1).
class Hand {
public:
    explicit Hand(UIWindow &window) : window_(window) {}

    void wait(int milliseconds) { clock.advance(Milliseconds(milliseconds)); }

    void press(QPointF at, int finger = 0) {
        const bool isFirst = fingers_.empty();
        fingers_[finger] = at;
        touch(isFirst ? QEvent::TouchBegin : QEvent::TouchUpdate, QEventPoint::Pressed, finger);
    }
    void moveTo(QPointF to, int milliseconds = 160, int finger = 0) {
        constexpr int Step = 8;
        const auto from = fingers_[finger];
        for (int time = Step; time <= milliseconds; time += Step) {
            wait(Step);
            fingers_[finger] = from + (to - from) * time / milliseconds;
            touch(QEvent::TouchUpdate, QEventPoint::Updated, finger);
        }
    }
    void lift(int finger = 0) {
        if (!isDown(finger))
            return;
        touch(fingers_.size() == 1 ? QEvent::TouchEnd : QEvent::TouchUpdate, QEventPoint::Released, finger);
        fingers_.erase(finger);
    }
    bool isDown(int finger = 0) const { return fingers_.contains(finger); }
    void loseFingers() { // to a gesture of the desktop's own
        QTouchEvent event(QEvent::TouchCancel, &screen_);
        QCoreApplication::sendEvent(window_.surface().windowHandle(), &event);
        fingers_.clear();
    }

    void tap(QPointF at, int finger = 0) {
        press(at, finger);
        wait(40);
        lift(finger);
    }
    void drag(QPointF from, QPointF to, int milliseconds = 160) { // and rests before it lets go
        press(from);
        moveTo(to, milliseconds);
        wait(200);
        lift();
    }
    void fling(QPointF from, QPointF to, int milliseconds = 80) {
        press(from);
        moveTo(to, milliseconds);
        lift();
    }

    // To the field that is being edited, else to the window. Neither need be active: without a window manager
    // none is after a file chooser.
    void key(int code, const QString &text = {}, Qt::KeyboardModifiers modifiers = {}) {
        window_.composer().makeFrame();
        QWidget &surface = window_.surface();
        QWidget *const editor = surface.focusWidget();
        QKeyEvent press(QEvent::KeyPress, code, modifiers, text);
        QCoreApplication::sendEvent(editor ? editor : &surface, &press);
    }
    void type(const QString &text) {
        for (const auto letter : text)
            key(0, letter);
    }
    void typeAnew(const QString &text) { // in place of what the field holds
        key(Qt::Key_A, {}, Qt::ControlModifier);
        key(Qt::Key_Backspace);
        type(text);
    }

    QImage picture() {
        window_.composer().makeFrame();
        return window_.surface().grab().toImage();
    }
    // What is on the screen, not what a new painting would show.
    QImage shown() {
        QCoreApplication::processEvents();
        const auto &surface = window_.surface();
        return surface.screen()->grabWindow(surface.winId()).toImage().convertToFormat(QImage::Format_RGB32);
    }

    // As NAME.png into the folder that ORVAN_PICTURES names; nothing without one.
    void save(const QString &name) {
        const auto folder = qEnvironmentVariable("ORVAN_PICTURES");
        if (folder.isEmpty())
            return;
        EXPECT_TRUE(QDir().mkpath(folder) && picture().save(folder + u'/' + name + ".png"));
    }

    // The views of a class that are in the window and not hidden, front first. Others may cover them.
    template <class View = UIView>
    std::vector<std::shared_ptr<View>> findAll() {
        window_.composer().makeFrame();
        std::vector<std::shared_ptr<View>> found;
        collect(window_, window_.bounds(), found);
        return found;
    }
    // The first of them, with that text if one is given; null when there is none.
    template <class View = UIView>
    std::shared_ptr<View> find(const QString &text = {}) {
        for (const auto &view : findAll<View>())
            if (text.isNull() || reads(*view, text, !std::same_as<View, UIView>))
                return view;
        return nullptr;
    }
    bool sees(const QString &text) { return find(text) != nullptr; }
    QStringList texts() { // all there is to read, back to front
        QStringList all;
        for (const auto &view : findAll())
            if (!view->readableText().isEmpty())
                all.prepend(view->readableText());
        return all;
    }

    static QPointF middleOf(const UIView &view) { return view.convertPoint(view.bounds().center(), nullptr); }
    void tap(const UIView &view) { tap(middleOf(view)); }
    template <std::convertible_to<QString> Text> // a template, so that {x, y} is a point
    void tap(const Text &wanted) {
        const QString text = wanted;
        if (const auto view = find(text))
            tap(*view);
        else
            ADD_FAILURE() << "No \"" << text.toStdString() << "\" among "
                          << texts().join(u" | ").toStdString();
    }

    ManualClock clock;

private:
    void touch(QEvent::Type type, QEventPoint::State state, int finger) {
        QList<QEventPoint> points;
        for (const auto &[number, place] : fingers_) {
            const auto at = place * window_.zoom();
            points.append({number, number == finger ? state : QEventPoint::Stationary, at,
                           window_.surface().mapToGlobal(at)});
        }
        QTouchEvent event(type, &screen_, {}, points);
        event.setTimestamp(static_cast<quint64>(RunLoop::now().count()));
        QCoreApplication::sendEvent(window_.surface().windowHandle(), &event);
    }

    template <class View>
    static void collect(const UIView &parent, const QRectF &visible,
                        std::vector<std::shared_ptr<View>> &found) {
        const auto views = parent.subviews();
        for (auto at = views.rbegin(); at != views.rend(); ++at) {
            const auto &view = *at;
            if (view->hidden() || view->alpha() < 0.01)
                continue;
            const auto place = view->convertRect(view->bounds(), nullptr);
            collect(*view, view->clipsToBounds() ? visible & place : visible, found);
            if (const auto wanted = std::dynamic_pointer_cast<View>(view);
                wanted && place.intersects(visible))
                found.push_back(wanted);
        }
    }
    static bool reads(const UIView &view, const QString &text, bool alsoInside) {
        return view.readableText() == text ||
               (alsoInside &&
                std::ranges::any_of(
                    view.subviews(),
                    [&](const ViewPtr &child) { return !child->hidden() && reads(*child, text, true); }));
    }

    UIWindow &window_;
    const QPointingDevice screen_{"screen",
                                  1,
                                  QInputDevice::DeviceType::TouchScreen,
                                  QPointingDevice::PointerType::Finger,
                                  QInputDevice::Capability::Position,
                                  10,
                                  0};
    std::map<int, QPointF> fingers_; // that are down
};
