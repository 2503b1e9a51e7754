/*
 * Covers the main frame with a mask picture, puts a button of its own where the menu button lies
 * and lets a bubble move up and down below it. Both ways out mark the guide as seen. After that
 * close() takes the screen off the navigation stack itself, while dummyButtonWasTapped() hands it
 * to the main frame.
 */
#include "shell/frames/SideBarGuideViewController.h"

#include "foundation/settings/GuideFlags.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/MenuButton.h"
#include "screen-framework/NBaseNavigationController.h"
#include "shell/frames/NMainFrameController.h"

namespace {

// Stands over the menu button, which shines through.
class MenuButtonInSight : public UIButton {
public:
    AccessibleElement accessibleElement() override {
        return {.role = QAccessible::Button, .name = Bundle::text("Spoken Menu"), .isPressable = true};
    }
};

} // namespace

void SideBarGuideViewController::viewDidLoad() {
    NRaBaseViewController::viewDidLoad();
    const auto mainFrame = guideDelegate_.lock();
    // The menu button's frame is used unconverted below, which relies on this view starting at the
    // main frame's origin.
    view()->setFrame(mainFrame->view()->bounds());
    view()
        ->add<UIImageView>(view()->bounds(), UIImage::named(QStringLiteral("sidebar_hint_mask")))
        ->setAutoresizing(Flexible::Width | Flexible::Height);
    const auto button = view()->add<MenuButtonInSight>(mainFrame->livelyButton()->frame());
    // With a flexible left margin the button keeps its distance from the right edge when the width
    // changes.
    button->setAutoresizing(Flexible::LeftMargin);
    button->setShowsTouch(true);
    button->addTarget(weak(this), [this](UIControl &) { dummyButtonWasTapped(); });
    addBubble(button->frame());
}

void SideBarGuideViewController::addBubble(const QRectF &button) {
    constexpr double PointerHeight = 6;
    const auto text = Bundle::text(QStringLiteral("SideBarV7.tips"));
    const auto font = systemFont(14);
    // Ten points of room on each side of the text.
    const auto size = textSize(text, font) + QSizeF(20, 20);
    // The right edge stays 10 from the view's: with a view 320 wide and a bubble of 150 it starts
    // at 160. Its top lies 5 above the button's lower edge, so the two overlap slightly.
    bubbleImageView_ = view()->add<UIImageView>(
        {QPointF(view()->bounds().width() - size.width() - 10, button.bottom() - 5), size},
        UIImage::named(QStringLiteral("sidebar_hint_bubble")).resizable({5, 0, 25, 0}));
    bubbleImageView_->setAutoresizing(Flexible::LeftMargin);
    // Starts below the pointer, so that the text is centred in the body of the bubble alone.
    bubbleImageView_->add<UILabel>(bubbleImageView_->bounds().adjusted(0, PointerHeight, 0, 0), font,
                                   Qt::white, Alignment::Center, text);
}

void SideBarGuideViewController::viewDidAppear(bool animated) {
    NRaBaseViewController::viewDidAppear(animated);
    // A new lifetime cuts off the steps of an earlier appearance, so that two chains never move
    // the bubble at once.
    bobbing_ = {};
    animateTips(true);
}

void SideBarGuideViewController::viewDidDisappear(bool) {
    bobbing_ = {};
    std::exchange(operationBlock, nullptr)();
}

void SideBarGuideViewController::animateTips(bool downwards) {
    // Each step starts the opposite one when it ends: two seconds down to 8, two seconds back to
    // 0, until bobbing_ is replaced.
    UIView::animate(
        2.0, [&] { bubbleImageView_->setTransform(QTransform::fromTranslate(0, downwards ? 8 : 0)); },
        {bobbing_, [this, downwards](bool) { animateTips(!downwards); }}, Curve::EaseOut);
}

void SideBarGuideViewController::touchesEnded(const UITouch &touch) {
    if (bubbleImageView_->frame().contains(touch.locationIn(*view())))
        return dummyButtonWasTapped();
    close();
}

bool SideBarGuideViewController::escapePressed() {
    close();
    return true;
}

void SideBarGuideViewController::close() {
    markGuideAsSeen(GuideFlag::SideBar);
    // Without a stack there is nothing to pop, but the guide has been marked already.
    if (const auto stack = sharedNavigationController())
        stack->popViewController(*this, false);
}

void SideBarGuideViewController::dummyButtonWasTapped() {
    markGuideAsSeen(GuideFlag::SideBar);
    if (const auto mainFrame = guideDelegate_.lock())
        mainFrame->controllerDidWantToTapLivelyButton(*this);
}
