#include "platform/ui/window/WayToFront.h"

#include "platform/core/RunLoop.h"

#include <QApplication>
#include <QWidget>
#include <QWindow>

namespace {

constexpr Milliseconds Moment{50};
constexpr Milliseconds Patience{500};
constexpr Milliseconds LongPatience{10000}; // with a desktop that is busy

// The question that must be answered first, if there is one. A desktop's own dialogue has no window here.
QWidget &inFrontOf(QWidget &window) {
    auto *question = QApplication::activeModalWidget();
    return question && !question->testAttribute(Qt::WA_DontShowOnScreen) ? *question : window;
}

bool isInFront() {
    return QApplication::activeWindow() != nullptr;
}

} // namespace

WayToFront::WayToFront(QWidget &window) : window_(window) {}

WayToFront::~WayToFront() = default;

void WayToFront::take() {
    if (QGuiApplication::platformName() == u"xcb")
        return askInTime();
    if (isOnWayland() && qEnvironmentVariableIsEmpty(ActivationToken::Variable))
        return sendCompanion();
    ask();
    if (isOnWayland())
        whenRefused([this] { sendCompanion(); });
}

void WayToFront::ask() {
    window_.setWindowState(window_.windowState() & ~Qt::WindowMinimized);
    window_.raise();
    auto &front = inFrontOf(window_);
    front.raise();
    front.activateWindow();
    qunsetenv(ActivationToken::Variable); // it is good for one time
}

// The answer of an X server tells what time it is. With an older one the desktop thinks that the user has
// turned to something else since.
void WayToFront::askInTime() {
    window_.windowHandle()->setTitle(window_.windowTitle());
    next_ = RunLoop::after(Moment, [this] {
        ask();
        whenRefused([this] {
            // Still minimised, since the answer was late, or on another workspace, from where some desktops
            // fetch nothing.
            if (window_.windowHandle()->isExposed())
                return ask();
            // A desktop that hasn't put the window away yet would do so with the one that opens.
            window_.hide();
            next_ = RunLoop::after(Patience, [this] {
                window_.show();
                ask();
            });
        });
    });
}

// What opens anew comes to the front by itself, and so may send for another window. Were the player's own to
// open anew, it would lose its size and its place.
void WayToFront::sendCompanion() {
    if (isInFront())
        return;
    if (!ActivationToken::canBeAskedFor())
        return ask();
    companion_ = std::make_unique<QWidget>(nullptr, Qt::FramelessWindowHint);
    companion_->setAttribute(Qt::WA_TranslucentBackground);
    companion_->resize(1, 1);
    token_.emplace([this] {
        ask();
        companion_.reset();
    });
    companion_->show();
    next_ = RunLoop::after(LongPatience, [this] { companion_.reset(); });
}

void WayToFront::whenRefused(std::function<void()> goOn) {
    next_ = RunLoop::every(
        Moment,
        [=, this, since = RunLoop::now()] {
            const bool isRefused = RunLoop::now() - since >= Patience;
            if (!isInFront() && !isRefused)
                return;
            next_ = {};
            if (!isInFront())
                goOn();
        });
}
