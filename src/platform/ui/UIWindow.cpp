/*
 * Joins the tree of views to a desktop widget. The nested widget hands mouse events to the
 * touches, wheel turns to a scroll view under the pointer and its size to the window; it paints
 * through Composer, whose callback asks it for updates. The window enters itself as its own
 * window_, and keyWindow() finds it only after makeKeyAndVisible().
 */
#include "platform/ui/UIWindow.h"

#include "platform/ui/UIScrollView.h"
#include "platform/ui/UIViewController.h"

#include <QMouseEvent>
#include <QPaintEvent>
#include <QPainter>
#include <QWidget>

namespace {
UIWindow *key = nullptr;

// A turn of 120 becomes 80 points, and one of 60 becomes 40; pixel deltas are taken as they are.
constexpr double PointsPerNotch = 80;
constexpr double AnglePerNotch = 120;

// Climbs from the view that was hit, so the innermost scroll view that can move that way wins.
std::shared_ptr<UIScrollView> scrollViewUnder(UIView *hit, QPointF distance, bool pulling) {
    for (auto *view = hit; view; view = view->superview())
        if (auto *scroll = dynamic_cast<UIScrollView *>(view); scroll && scroll->canScroll(distance, pulling))
            return std::static_pointer_cast<UIScrollView>(scroll->shared_from_this());
    return nullptr;
}
} // namespace

class UIWindow::Surface : public QWidget {
public:
    // With this attribute Qt clears nothing before painting, so paintEvent has to fill the whole
    // area itself.
    explicit Surface(UIWindow &window) : window_(window) { setAttribute(Qt::WA_OpaquePaintEvent); }

protected:
    void paintEvent(QPaintEvent *event) override {
        QPainter painter(this);
        painter.setClipRegion(event->region());
        painter.fillRect(rect(), Qt::black);
        Composer::paint(window_, painter);
    }

    void mousePressEvent(QMouseEvent *event) override {
        if (event->button() == Qt::LeftButton)
            window_.touches().began(event->position());
    }
    void mouseMoveEvent(QMouseEvent *event) override { window_.touches().moved(event->position()); }
    void mouseReleaseEvent(QMouseEvent *event) override {
        if (event->button() == Qt::LeftButton)
            window_.touches().ended(event->position());
    }
    void wheelEvent(QWheelEvent *event) override {
        const bool smooth = !event->pixelDelta().isNull();
        const auto distance = smooth ? QPointF(event->pixelDelta())
                                     : QPointF(event->angleDelta()) * (PointsPerNotch / AnglePerNotch);
        window_.wheelTurned(event->position(), -distance, smooth);
    }

    void resizeEvent(QResizeEvent *) override { window_.setFrame(QRectF(rect())); }

private:
    UIWindow &window_;
};

// composer_ is built before surface_, so the callback must not run until the constructor is done.
UIWindow::UIWindow()
    : composer_(*this, [this](const QRegion &region) { surface_->update(region); }),
      surface_(std::make_unique<Surface>(*this)) {
    window_ = this;
}

UIWindow::~UIWindow() {
    // The views leave while composer_ and surface_ still exist, for members are destroyed only
    // after this body.
    for (const auto &view : subviews())
        view->removeFromSuperview();
    window_ = nullptr;
    if (key == this)
        key = nullptr;
}

UIWindow *UIWindow::keyWindow() {
    return key;
}

QWidget &UIWindow::surface() {
    return *surface_;
}

double UIWindow::scale() const {
    return surface_->devicePixelRatioF();
}

void UIWindow::setRootViewController(ControllerPtr controller) {
    if (root_ && root_->isViewLoaded())
        root_->view()->removeFromSuperview();
    root_ = std::move(controller);
    if (!root_)
        return;
    const auto view = root_->view();
    view->setAutoresizing(Flexible::Width | Flexible::Height);
    view->setFrame(bounds());
    insertSubview(view, 0);
}

void UIWindow::wheelTurned(QPointF position, QPointF distance, bool smooth) {
    auto scroll = wheeled_.lock();
    // Another scroll view is looked for only when the last one is gone or no longer wheeled, so a
    // turn under way doesn't jump to whatever comes under the pointer.
    if (!scroll || !scroll->isWheeled()) {
        auto *hit = hitTest(position);
        wheelSideways_ = false;
        scroll = scrollViewUnder(hit, distance, false);
        if (!scroll && smooth)
            scroll = scrollViewUnder(hit, distance, true);
        // A plain up and down turn may drive a view that only moves sideways: (0, 80) is tried,
        // and later passed on, as (80, 0).
        if (!scroll && distance.x() == 0) {
            scroll = scrollViewUnder(hit, distance.transposed(), false);
            wheelSideways_ = true;
        }
        wheeled_ = scroll;
    }
    if (scroll)
        scroll->scrollByWheel(wheelSideways_ ? distance.transposed() : distance, smooth);
}

void UIWindow::makeKeyAndVisible() {
    key = this;
    surface_->resize(bounds().size().toSize());
    surface_->show();
    composer_.makeFrame();
}
