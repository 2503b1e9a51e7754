#include "platform/ui/UIWindow.h"

#include "platform/ui/UIViewController.h"

#include <QMouseEvent>
#include <QPaintEvent>
#include <QPainter>
#include <QWidget>

namespace {
UIWindow *key = nullptr;
}

class UIWindow::Surface : public QWidget {
public:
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

    void resizeEvent(QResizeEvent *) override { window_.setFrame(QRectF(rect())); }

private:
    UIWindow &window_;
};

UIWindow::UIWindow()
    : composer_(*this, [this](const QRegion &region) { surface_->update(region); }),
      surface_(std::make_unique<Surface>(*this)) {
    window_ = this;
}

UIWindow::~UIWindow() {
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

void UIWindow::makeKeyAndVisible() {
    key = this;
    surface_->resize(bounds().size().toSize());
    surface_->show();
    composer_.makeFrame();
}
