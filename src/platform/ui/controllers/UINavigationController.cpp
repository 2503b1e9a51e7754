/*
 * Shows the top of a stack of screens under a bar and slides between them. push() and pop() change
 * the stack first and then hand both screens to exchange(), which announces the change, places the
 * views and stores the closing steps in arrive_. endSlide() runs those steps: at once without
 * animation, otherwise when the slide is over or a new push cuts it short. Layout reads barHidden_
 * and leaves the top screen's frame alone while arrive_ is set.
 */
#include "platform/ui/controllers/UINavigationController.h"

#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/drawing/Tint.h"
#include "platform/ui/window/UIWindow.h"

#include <QPainter>

namespace {

constexpr double StatusBarHeight = 20;
constexpr double BarHeight = 44;
constexpr double SlideSeconds = 0.35;
constexpr double HideSeconds = 0.2;
constexpr double LaggingShare = 0.3; // of the width: how far the covered screen moves along
constexpr QColor BarColor(248, 248, 248);

UIImage arrowBack() {
    return UIImage::draw(
        {24, 44},
        [](QPainter &painter) {
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(QPen(DefaultTint, 2.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            painter.drawPolyline(QPolygonF({{17, 13}, {8, 22}, {17, 31}}));
        },
        2);
}

} // namespace

void UINavigationController::viewDidLoad() {
    content_ = make<UIView>(view()->bounds());
    content_->setClipsToBounds(true);
    content_->addSubview(top()->view());
    view()->addSubview(content_);
    bar_ = make<UIView>({0, 0, 100, StatusBarHeight + BarHeight});
    bar_->setBackground(BarColor);
    const auto back = make<UIButton>({0, StatusBarHeight, 50, BarHeight});
    back->setImage(arrowBack());
    back->addTarget(weak(this), [this](UIControl &) { pop(true); });
    back_ = back;
    // Ends at the right edge of the bar's provisional width, 40 + 60 = 100. With the left margin
    // flexible it stays there: in a bar 320 wide it starts at 260.
    const auto done = make<UIButton>({40, StatusBarHeight, 60, BarHeight});
    done->setAutoresizing(Flexible::LeftMargin);
    done->setTitle(Bundle::text("Done"));
    done->setTitleColor(DefaultTint);
    done->titleLabel().setFont(systemFont(17, true));
    done_ = done;
    bar_->addSubview(back);
    bar_->addSubview(done);
    view()->addSubview(bar_);
    showBar();
}

void UINavigationController::viewDidLayoutSubviews() {
    const auto area = view()->bounds();
    const double barHeight = StatusBarHeight + BarHeight;
    // Hidden, the bar stands at -64, just above the edge, so the same layout run inside an
    // animation slides it in or out.
    bar_->setFrame({0, barHidden_ ? -barHeight : 0, area.width(), barHeight});
    content_->setFrame(contentArea());
    const auto screen = top()->view();
    if (!screen->superview())
        content_->addSubview(screen);
    if (!arrive_)
        screen->setFrame(content_->bounds());
}

QRectF UINavigationController::contentArea() {
    auto area = view()->bounds();
    if (!barHidden_)
        area.setTop(StatusBarHeight + BarHeight);
    return area;
}

void UINavigationController::showBar() {
    back_->setHidden(screens_.size() < 2);
    // doneOn_ is weak: once its screen is gone, lock() gives null, which differs from top(), and
    // the button hides.
    done_->setHidden(doneOn_.lock() != top());
}

void UINavigationController::push(ControllerPtr controller, bool animated) {
    if (!controller)
        return;
    // Finishes a running slide, so the screen about to be covered has had its viewDidAppear()
    // before it is told to disappear.
    endSlide();
    if (isViewLoaded())
        view()->layoutIfNeeded(); // the screen that is about to be covered may not have been shown yet
    const auto former = top();
    screens_.push_back(controller);
    exchange(former, controller, true, animated);
}

void UINavigationController::pop(bool animated) {
    // A second tap on the back button during a slide does nothing. The last screen can't be
    // popped, so top() has one to return.
    if (arrive_ || screens_.size() < 2)
        return;
    const auto former = top();
    screens_.pop_back();
    exchange(former, top(), false, animated);
}

void UINavigationController::exchange(ControllerPtr from, ControllerPtr to, bool forward, bool animated) {
    if (!isViewLoaded())
        return;
    const auto self = shared_from_this();
    from->viewWillDisappear(animated); // before the other one loads: it may call off what that one asks for
    const auto arriving = to->view();
    const auto leaving = from->view();
    to->viewWillAppear(animated);
    const auto area = content_->bounds();
    arriving->setFrame(area);
    // A pushed screen comes in above the old one; going back, the lower one lies beneath the
    // screen that slides off.
    content_->insertSubview(arriving, forward ? static_cast<int>(content_->subviews().size()) : 0);
    showBar();

    // Holds both controllers, so a popped one lives until its slide has ended.
    arrive_ = [this, from, to, animated] {
        from->view()->removeFromSuperview();
        from->view()->setTransform({});
        to->view()->setTransform({});
        view()->setNeedsLayout(); // it may have been resized meanwhile
        from->viewDidDisappear(animated);
        to->viewDidAppear(animated);
        keepForThisTurn(from); // it may have popped itself
    };
    // Tells an old animation's end from the current one's: if a push cuts slide 4 short and starts
    // slide 5, the late end of 4 finds 5 here and leaves it alone.
    const int slide = ++slides_;
    if (!animated || !view()->window())
        return endSlide();
    const auto outside = QTransform::fromTranslate(area.width(), 0);
    // At a width of 320 the covered screen moves 96 to the left.
    const auto behind = QTransform::fromTranslate(-area.width() * LaggingShare, 0);
    arriving->setTransform(forward ? outside : behind);
    UIView::animate(SlideSeconds,
                    [&] {
                        arriving->setTransform({});
                        leaving->setTransform(forward ? behind : outside);
                    },
                    {Unowned, [self, this, slide](bool) {
                         if (slide == slides_)
                             endSlide();
                     }});
}

void UINavigationController::endSlide() {
    // Emptied before the call, since the appearance methods may push or pop: they must find no
    // slide running, and the steps must not run twice.
    if (const auto arrive = std::exchange(arrive_, {}))
        arrive();
}

void UINavigationController::setNavigationBarHidden(bool hidden, bool animated) {
    if (std::exchange(barHidden_, hidden) == hidden || !isViewLoaded())
        return;
    if (animated && view()->window())
        UIView::animate(HideSeconds, [this] { viewDidLayoutSubviews(); });
    else
        viewDidLayoutSubviews();
}

void UINavigationController::setDoneButton(Owner owner, std::function<void()> action) {
    // Loads the view, as done_ exists only after viewDidLoad().
    view();
    doneOn_ = top();
    done_->removeTargets();
    done_->addTarget(std::move(owner), [action = std::move(action)](UIControl &) { action(); });
    showBar();
}
