#include "platform/ui/window/WayToFront.h"

#include "platform/core/RunLoop.h"

#include <QApplication>
#include <QWidget>
#include <QWindow>

namespace {

constexpr Milliseconds Moment{50};
constexpr Milliseconds Patience{500};
constexpr Milliseconds Settling{300}; // a desktop that is asked for more meanwhile keeps a wrong size
constexpr auto Large = Qt::WindowMaximized | Qt::WindowFullScreen;

// The question that must be answered first, if there is one. A desktop's own dialogue has no window here.
QWidget &inFrontOf(QWidget &window) {
    auto *question = QApplication::activeModalWidget();
    return question && !question->testAttribute(Qt::WA_DontShowOnScreen) ? *question : window;
}

bool isInFront() {
    return QApplication::activeWindow() != nullptr;
}

} // namespace

void WayToFront::take() {
    if (states_)
        return; // it is on its way
    delete companion_;
    const bool isMinimized = window_.isMinimized();
    if (QGuiApplication::platformName() == u"xcb")
        return askInTime(isMinimized);
    if (!QGuiApplication::platformName().startsWith(u"wayland"))
        return ask();
    if (!qEnvironmentVariableIsEmpty(Token)) {
        ask();
        when(isInFront, [this] {
            if (!isInFront())
                sendCompanion();
        });
    } else if (!isInFront()) {
        isMinimized ? openAnew() : sendCompanion();
    }
}

Qt::WindowStates WayToFront::states() const {
    return states_.value_or(window_.windowState());
}

void WayToFront::setStates(Qt::WindowStates states) {
    if (states_)
        states_ = states & Large;
    else
        window_.setWindowState(states);
}

void WayToFront::ask() {
    window_.setWindowState(window_.windowState() & ~Qt::WindowMinimized);
    window_.raise();
    auto &front = inFrontOf(window_);
    front.raise();
    front.activateWindow();
    qunsetenv(Token); // it is good for one time
}

// The answer of an X server tells what time it is. With an older one the desktop thinks that the user has
// turned to something else since.
void WayToFront::askInTime(bool isMinimized) {
    window_.windowHandle()->setTitle(window_.windowTitle());
    next_ = RunLoop::after(Moment, [=, this] {
        ask();
        when(isInFront, [=, this] {
            if (isInFront())
                return;
            if (isMinimized) // and still is, since the answer was late
                window_.setWindowState(window_.windowState() | Qt::WindowMinimized);
            ask();
        });
    });
}

// When a window closes, the desktop turns to the one that it belongs to, wherever that lies, and leaves it as
// it is.
void WayToFront::sendCompanion() {
    companion_ = new QWidget(&inFrontOf(window_), Qt::Dialog | Qt::FramelessWindowHint);
    companion_->setAttribute(Qt::WA_TranslucentBackground);
    companion_->resize(1, 1);
    companion_->show();
    when([this] { return !companion_ || companion_->isActiveWindow(); },
         [this] {
             const bool wasSeen = companion_ && companion_->isActiveWindow();
             delete companion_;
             if (!wasSeen) // the window is minimised
                 return openAnew();
             when(isInFront, [this] {
                 if (!isInFront()) // on another workspace
                     openAnew();
             });
         });
}

void WayToFront::openAnew() {
    states_ = window_.windowState() & Large;
    const QSize size = *states_ & Large ? window_.normalGeometry().size() : window_.size();
    auto &question = inFrontOf(window_);
    question.hide();
    window_.hide();
    window_.setWindowState(Qt::WindowNoState);
    window_.resize(size);
    window_.show();
    question.show(); // now it belongs to the window again
    when([this] { return isInFront() && window_.windowHandle()->isExposed(); }, [this] { restoreLater(); });
}

void WayToFront::restoreLater() {
    next_ = RunLoop::after(
        Settling,
        [this] {
            const bool isFirstOfTwo = *states_ == Large && !window_.isMaximized();
            window_.setWindowState(isFirstOfTwo ? Qt::WindowMaximized : *states_);
            if (isFirstOfTwo)
                restoreLater();
            else
                states_.reset();
        });
}

void WayToFront::when(std::function<bool()> isSo, std::function<void()> goOn) {
    next_ = RunLoop::every(
        Moment,
        [=, this, since = RunLoop::now()] {
            if (!isSo() && RunLoop::now() - since < Patience)
                return;
            next_ = {};
            goOn();
        });
}
