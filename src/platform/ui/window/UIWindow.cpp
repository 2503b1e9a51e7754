#include "platform/ui/window/UIWindow.h"

#include "platform/core/ApplicationNotices.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/animation/FrameMoment.h"
#include "platform/ui/controllers/UIViewController.h"
#include "platform/ui/controls/EditorTouch.h"
#include "platform/ui/controls/TextEditing.h"
#include "platform/ui/drawing/ViewPainter.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/ActivationToken.h"
#include "platform/ui/window/StatusBar.h"
#include "platform/ui/window/WayToFront.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QPainter>
#include <QTouchEvent>
#include <QWidget>
#include <QWindow>
#include <algorithm>
#include <cmath>
#include <qpa/qplatformwindow.h>

namespace {

UIWindow *key = nullptr;

constexpr double PointsPerNotch = 80;
constexpr double AnglePerNotch = 120;
// Two fingers on a touchpad scroll as far as in other programs: four times the way of the pointer. X11 and
// Wayland make different angles of that way.
constexpr double WayOnX11 = 60, WayOnWayland = 40;
constexpr QSize Smallest(320, 320);
constexpr double SmallestZoom = 0.625; // text can still be read
// In pixels. Much lies halfway between two, where the last digit would send some of it up and the rest down.
constexpr double PastHalfway = 1e-6;
constexpr Milliseconds HidingTime{3000};
constexpr Milliseconds AnswerTime{10000}; // of a desktop that is busy

// The innermost view that can still scroll that way.
std::shared_ptr<UIScrollView> scrollViewUnder(UIView *hit, QPointF distance, bool pulling) {
    for (auto *view = hit; view; view = view->superview())
        if (auto *scroll = dynamic_cast<UIScrollView *>(view); scroll && scroll->canScroll(distance, pulling))
            return std::static_pointer_cast<UIScrollView>(scroll->shared_from_this());
    return nullptr;
}

Milliseconds timeOf(const QInputEvent &event) {
    return Milliseconds(event.timestamp());
}

// Qt's pixels are no measure: on X11 a driver counts them as it likes, also for a mouse.
bool isFromTouchpad(const QWheelEvent &event) {
    return event.source() != Qt::MouseEventNotSynthesized ||
           (!event.pixelDelta().isNull() &&
            event.pointingDevice()->type() == QInputDevice::DeviceType::TouchPad);
}

bool holdsScrollView(const UIView &view) {
    return std::ranges::any_of(
        view.subviews(),
        [](const ViewPtr &child) {
            return dynamic_cast<UIScrollView *>(child.get()) || holdsScrollView(*child);
        });
}

} // namespace

class UIWindow::Surface : public QWidget {
public:
    explicit Surface(UIWindow &window) : window_(window) {
        setAttribute(Qt::WA_OpaquePaintEvent);
        setMinimumSize(Smallest);
    }

    void setShorterSide(int points) {
        shorterSide_ = points;
        setMinimumSize(Smallest.expandedTo(QSize(points, points) * SmallestZoom));
        if (isVisible())
            fitWindow();
    }
    double zoom() const {
        return shorterSide_ && isVisible() ? side() / static_cast<double>(shorterSide_) : 1;
    }

    // A fine wheel turns in parts of a notch.
    QPointF wholeNotches(QPointF distance) {
        notches_ += distance / PointsPerNotch;
        const QPointF whole(std::nearbyint(notches_.x()), std::nearbyint(notches_.y()));
        notches_ -= whole;
        return whole * PointsPerNotch;
    }

    void showFrame(const QRegion &damage) {
        frameMoment_ = FrameMoment::now();
        const auto toSurface = QTransform::fromScale(zoom(), zoom());
        for (const QRectF part : damage)
            update(toSurface.mapRect(part).toAlignedRect());
    }

    bool fillsScreen() const { return asked_ ? fills_ : isFullScreen(); }
    // Qt tells the desktop only what differs from its last answer, so a wish waits until the one before it is
    // answered: taken back sooner, that would still come true.
    void fillScreen(bool fills) {
        fills_ = fills;
        if (asked_ || fills == isFullScreen())
            return;
        setWindowState(windowState() ^ Qt::WindowFullScreen);
        if (!isOnWayland())
            return;
        asked_ = fills;
        patience_ = RunLoop::after(AnswerTime, [this] { goOnFilling(); }); // who refuses says nothing
    }

protected:
    void paintEvent(QPaintEvent *event) override {
        if (std::exchange(scale_, window_.scale()) != window_.scale())
            window_.composer().schedule(); // on another screen: views draw themselves anew
        const FrameMoment moment(frameMoment_);
        QPainter painter(this);
        painter.setClipRegion(event->region());
        const QRectF damaged = event->rect();
        if (!ViewPainter::hides(window_, {damaged.topLeft() / zoom(), damaged.size() / zoom()}))
            painter.fillRect(rect(), Qt::black);
        if (shorterSide_) { // not the world transform: to the views a point stays a point
            painter.setWindow(0, 0, shorterSide_, shorterSide_);
            painter.setViewport(0, 0, side(), side());
        }
        painter.translate(PastHalfway / window_.scale(), PastHalfway / window_.scale());
        ViewPainter(painter).paint(window_);
    }

    void mousePressEvent(QMouseEvent *event) override {
        if (event->button() == Qt::LeftButton)
            window_.touches().began(event->position() / zoom(), GestureArena::Mouse, timeOf(*event));
        else if (event->button() == Qt::RightButton)
            window_.touches().pressedLong(event->position() / zoom());
    }
    void mouseDoubleClickEvent(QMouseEvent *event) override { mousePressEvent(event); }
    void mouseMoveEvent(QMouseEvent *event) override {
        window_.touches().moved(event->position() / zoom(), GestureArena::Mouse, timeOf(*event));
    }
    void mouseReleaseEvent(QMouseEvent *event) override {
        if (event->button() == Qt::LeftButton)
            window_.touches().ended(event->position() / zoom(), GestureArena::Mouse, timeOf(*event));
    }
    void wheelEvent(QWheelEvent *event) override {
        const bool smooth = isFromTouchpad(*event);
        const double notch = smooth ? (isOnWayland() ? WayOnWayland : WayOnX11) / zoom() : PointsPerNotch;
        if (!event->angleDelta().isNull()) // else it only tells that the fingers have come or gone
            window_.wheelTurned(event->position() / zoom(),
                                QPointF(event->angleDelta()) * (-notch / AnglePerNotch), smooth);
    }

    bool event(QEvent *event) override {
        if (event->type() == QEvent::UpdateRequest)
            window_.composer().catchUp();
        // While no field has the focus.
        auto *press = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event) : nullptr;
        if (press && (press->key() == Qt::Key_Tab || press->key() == Qt::Key_Backtab)) {
            TextEditing::moveOn(window_, press->key() == Qt::Key_Backtab);
            return true;
        }
        return (press && window_.keyPressed(*press)) || QWidget::event(event);
    }

    void resizeEvent(QResizeEvent *event) override {
        fitWindow();
        if (event->spontaneous()) // by the desktop: Qt paints it right after this
            window_.composer().catchUp();
    }
    void changeEvent(QEvent *event) override {
        if (event->type() == QEvent::WindowStateChange)
            followSight();
        QWidget::changeEvent(event);
    }
    void showEvent(QShowEvent *) override { windowHandle()->installEventFilter(this); }
    bool eventFilter(QObject *, QEvent *event) override {
        switch (event->type()) {
        case QEvent::Expose:
            followExposure();
            return false;
        case QEvent::WindowStateChange: // which Qt hasn't taken over yet
            answer_ = RunLoop::after({}, [this] { stateAnswered(); });
            return false;
        case QEvent::TouchBegin:
        case QEvent::TouchUpdate:
        case QEvent::TouchEnd:
        case QEvent::TouchCancel:
            return touched(static_cast<QTouchEvent &>(*event));
        default:
            return false;
        }
    }

private:
    // Taken before Qt shares the fingers out among its widgets, and makes a mouse of the first one. Only a
    // menu of the desktop's own needs that.
    bool touched(const QTouchEvent &event) {
        if (event.type() == QEvent::TouchBegin)
            areFingersOurs_ = !QApplication::activePopupWidget() &&
                              event.pointingDevice()->type() == QInputDevice::DeviceType::TouchScreen;
        if (!areFingersOurs_)
            return false;
        if (event.type() == QEvent::TouchBegin || event.type() == QEvent::TouchCancel) {
            editorTouch_.cancelled();
            window_.touches().cancelled();
        }
        for (const auto &point : event.points())
            follow(point, timeOf(event));
        window_.touches().setCrowded(event.type() != QEvent::TouchCancel && event.points().size() > 1);
        return true;
    }
    void follow(const QEventPoint &point, Milliseconds time) {
        const auto position = point.scenePosition();
        switch (point.state()) {
        case QEventPoint::Pressed:
            editorTouch_.lost(point.id());
            window_.touches().lost(point.id());
            if (!editorTouch_.began(position, point.id()))
                window_.touches().began(position / zoom(), point.id(), time);
            break;
        case QEventPoint::Updated:
        case QEventPoint::Stationary:
            if (!editorTouch_.moved(position, point.id()))
                window_.touches().moved(position / zoom(), point.id(), time);
            break;
        case QEventPoint::Released:
            if (!editorTouch_.ended(position, point.id()))
                window_.touches().ended(position / zoom(), point.id(), time);
            break;
        default:
            break;
        }
    }

    void stateAnswered() {
        if (asked_ != isFullScreen())
            return; // not asked, or an answer to something else
        goOnFilling();
    }
    void goOnFilling() {
        patience_ = {};
        asked_.reset();
        fillScreen(fills_);
    }

    // A compositor that is merely late with a frame makes Qt think the same for a moment.
    void followExposure() {
        const auto setHidden = [this](bool isHidden) {
            isHidden_ = isHidden;
            followSight();
        };
        if (!isVisible() || windowHandle()->isExposed()) {
            if (isOnWayland() && (hiding_.isActive() || isHidden_))
                tellSize();
            hiding_ = {};
            setHidden(false);
        } else if (!isHidden_ && !hiding_.isActive()) {
            hiding_ = RunLoop::after(
                HidingTime, [=] { setHidden(true); });
        }
    }

    // Qt took over the size that the compositor gave it meanwhile, but hasn't said so.
    void tellSize() {
        auto *window = windowHandle()->handle();
        window->setGeometry(window->geometry());
    }

    // A window that can be seen is active, with or without the focus: people watch a lyric while they type.
    void followSight() {
        const bool isSeen = !isMinimized() && !isHidden_;
        if (isSeen == updatesEnabled())
            return;
        setUpdatesEnabled(isSeen); // the composer heeds it
        (isSeen ? Notices::WillEnterForeground : Notices::WillResignActive).post();
        (isSeen ? Notices::DidBecomeActive : Notices::DidEnterBackground).post();
        window_.composer().schedule();
    }

    int side() const { return std::min(width(), height()); }
    void fitWindow() {
        // Whole points, rounded up, so that the views reach the edge.
        const int points = shorterSide_ ? shorterSide_ : side();
        const auto length = [&](int units) { return (units * points + side() - 1) / side(); };
        window_.setFrame(QRectF(0, 0, length(width()), length(height())));
        window_.composer().schedule();
    }

    UIWindow &window_;
    int shorterSide_ = 0;
    EditorTouch editorTouch_{*this, window_.touches()};
    bool areFingersOurs_ = true;
    bool isHidden_ = false; // without being minimised, as on another workspace
    Timer hiding_;
    bool fills_ = false;        // wanted of the desktop's screen
    std::optional<bool> asked_; // and not answered yet
    Timer answer_, patience_;
    double scale_ = 0;
    Milliseconds frameMoment_{}; // that is on the screen
    QPointF notches_;            // the part of one that has turned no page yet
};

UIWindow::UIWindow()
    : composer_(*this, [this](const QRegion &region) { surface_->showFrame(region); }),
      surface_(std::make_unique<Surface>(*this)),
      wayToFront_(std::make_unique<WayToFront>(*surface_)),
      reader_(std::make_unique<ScreenReader>(*this)) {
    window_ = this;
}

UIWindow::~UIWindow() {
    for (const auto &view : subviews())
        view->removeFromSuperview();
    window_ = nullptr;
    if (key == this)
        key = nullptr;
}

void UIWindow::init() {
    UIView::init();
    statusBar_ = make<StatusBar>({0, 0, bounds().width(), StatusBar::Height});
    statusBar_->setAutoresizing(Flexible::Width);
    addSubview(statusBar_);
}

UIWindow *UIWindow::keyWindow() {
    return key;
}

QWidget &UIWindow::surface() {
    return *surface_;
}

void UIWindow::setShorterSide(int points) {
    surface_->setShorterSide(points);
}

double UIWindow::zoom() const {
    return surface_->zoom();
}

double UIWindow::scale() const {
    return surface_->devicePixelRatioF() * zoom();
}

void UIWindow::makeKeyAndVisible() {
    key = this;
    if (!std::exchange(visible_, true) && root_) {
        root_->setShown(true);
        root_->arrive();
    }
    // The program may have given the desktop's window a size of its own.
    if (!surface_->testAttribute(Qt::WA_Resized))
        surface_->resize(bounds().size().toSize());
    surface_->show();
    composer_.makeFrame();
}

void UIWindow::bringToFront() {
    wayToFront_->take();
}

// Screens

void UIWindow::setRootViewController(ControllerPtr controller) {
    const auto old = std::exchange(root_, std::move(controller));
    if (old) {
        old->setShown(false);
        if (old->isViewLoaded())
            old->view()->removeFromSuperview();
        old->arrive();
        keepForThisTurn(old);
    }
    if (!root_)
        return;
    const auto view = root_->view();
    view->setAutoresizing(Flexible::Width | Flexible::Height);
    view->setFrame(bounds());
    root_->setShown(visible_);
    insertSubview(view, 0);
    root_->arrive();
    followOrientations();
}

void UIWindow::show(UIViewController &presented, const UIView &presenter) {
    const auto view = presented.view();
    view->setAutoresizing(Flexible::Width | Flexible::Height);
    view->setFrame(bounds());
    insertSubviewBelow(view, *statusBar_);
    // What a popover's screen presents covers the popover too.
    const auto views = subviews();
    const auto holds = [&](const ViewPtr &one) { return presenter.isDescendantOf(*one); };
    const auto layer = std::find_if(views.begin(), views.end(), holds);
    const auto bar = std::find(views.begin(), views.end(), statusBar_);
    if (layer != views.end() && layer > bar)
        insertSubview(view, static_cast<int>(layer - views.begin()));
    followOrientations();
}

UIViewController *UIWindow::front() const {
    auto *controller = root_.get();
    while (controller && controller->presentedViewController())
        controller = controller->presentedViewController().get();
    return controller;
}

// Turning

Orientation UIWindow::orientation() const {
    const auto size = bounds().size();
    return size.width() > size.height() ? Orientation::LandscapeRight : Orientation::Portrait;
}

void UIWindow::setFrame(const QRectF &frame) {
    const bool turns = (frame.width() > frame.height()) != (bounds().width() > bounds().height());
    if (turns && root_) {
        const auto to = frame.width() > frame.height() ? Orientation::LandscapeRight : Orientation::Portrait;
        for (auto controller = root_; controller;) {
            const auto over = controller->presentedViewController();
            controller->willRotate(to, 0);
            controller = over == controller ? nullptr : over;
        }
    }
    UIView::setFrame(frame);
}

void UIWindow::turnTo(Orientation orientation) {
    const auto *controller = front();
    if (isLandscape(orientation) != isLandscape(this->orientation()) &&
        (!controller ||
         (controller->shouldAutorotate() && controller->supportedOrientations().contains(orientation))))
        turn();
}

void UIWindow::turn() {
    const auto size = bounds().size().transposed();
    if (visible_)
        surface_->resize(surface_->size().transposed());
    setFrame({QPointF(), size});
}

void UIWindow::followOrientations(bool hasClosed) {
    const auto *controller = front();
    if (controller && controller->fillsScreen() && !filledBefore_) {
        filledBefore_ = surface_->fillsScreen();
        surface_->fillScreen(true);
    } else if (controller && !controller->fillsScreen() && filledBefore_) {
        surface_->fillScreen(*std::exchange(filledBefore_, std::nullopt));
    }
    if (!controller || (hasClosed && !turnedFrom_) || filledBefore_)
        return;
    const auto supported = controller->supportedOrientations();
    const auto fits = [&](bool landscape) {
        return landscape
                   ? supported.contains(Orientation::LandscapeLeft) ||
                         supported.contains(Orientation::LandscapeRight)
                   : supported.contains(Orientation::Portrait) || supported.contains(Orientation::UpsideDown);
    };
    const Orientation usersOwn = turnedFrom_.value_or(orientation());
    const bool isRoot = controller == root_.get();
    // The root has shown itself in any shape that the user gave the window.
    const bool keepsUsersOwn =
        fits(isLandscape(usersOwn)) || !fits(!isLandscape(usersOwn)) || (hasClosed && isRoot);
    turnedFrom_ = keepsUsersOwn || isRoot ? std::nullopt : std::optional(usersOwn);
    if ((isLandscape(usersOwn) == isLandscape(orientation())) != keepsUsersOwn)
        turn();
}

// Input

void UIWindow::wheelTurned(QPointF position, QPointF distance, bool smooth) {
    auto scroll = wheeled_.lock();
    if (!scroll || !scroll->isWheeled()) {
        auto *hit = hitTest(position);
        wheelSideways_ = false;
        scroll = scrollViewUnder(hit, distance, false);
        if (!scroll && smooth)
            scroll = scrollViewUnder(hit, distance, true);
        if (!scroll && distance.x() == 0) {
            scroll = scrollViewUnder(hit, distance.transposed(), false);
            wheelSideways_ = true;
            if (scroll && holdsScrollView(*scroll)) // else the end of a list would turn to the next tab
                scroll = nullptr;
        }
        wheeled_ = scroll;
    }
    if (scroll && scroll->paging() && !smooth) // a notch turns the page
        distance = surface_->wholeNotches(distance);
    if (scroll && !distance.isNull())
        scroll->scrollByWheel(position, wheelSideways_ ? distance.transposed() : distance, smooth);
}

bool UIWindow::keyPressed(QKeyEvent &press) {
    const bool isEscape = press.key() == Qt::Key_Escape;
    const bool isReturn = press.key() == Qt::Key_Return || press.key() == Qt::Key_Enter;
    if (!isEscape && editing_ && editing_->takeKey(press))
        return true;
    if (ScreenReader::keyPressed(press, *this))
        return true;
    if ((!isEscape && !isReturn) || press.isAutoRepeat())
        return false;
    const auto layers = subviews();
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
        auto *front = (*layer)->hitTest(convertPoint(bounds().center(), layer->get()));
        if (front && (isEscape ? front->escapePressed() : front->returnPressed()))
            return true;
        if (front && (*layer)->frame().contains(bounds())) // and no mere toast
            return false;
    }
    return false;
}

void UIWindow::frameMade() {
    reader_->frameMade();
    TextEditing::frameMade();
}
