/*
 * Takes a suggestion and an optional contact and sends both to the feedback service. Without that
 * service the screen shows a notice instead and has no send button. Sending locks out a second
 * attempt and puts up a progress panel that reports the result on its own, even if the user has
 * left. If the screen still exists, it is told as well: success empties the fields and closes it,
 * failure keeps the text for another try.
 */
#include "shell/settings/FeedbackController.h"

#include "foundation/statistics/UsageAnalytics.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/net/HttpRequest.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/views/ProgressOverlay.h"
#include "platform/ui/window/UIWindow.h"
#include "screen-framework/NBaseNavigationController.h"
#include "ui-kit/entries/RaTextView.h"
#include "ui-kit/scrolling/ContentLoadState.h"

void FeedbackController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    contentView()->setBackground(colors().controlGround);
    contact_ = contentView()->add<UITextField>({});
    contact_->setFont(systemFont(16));
    contact_->setPlaceholder(Bundle::text("Feedback Contact"));
    feedback_ = contentView()->add<UIPlaceHolderTextView>({});
    feedback_->setFont(systemFont(16));
    feedback_->setPlaceholder(Bundle::text("Suggestion Input"));
    for (const ViewPtr &field : {ViewPtr(contact_), ViewPtr(feedback_)}) {
        field->setBackground(colors().ground);
        field->setCornerRadius(6);
        field->setBorder(1, colors().separator);
    }
    // Places the fields now that both exist; an earlier call would have found none to place.
    setNeedSetContentInset();
    if (!ServiceAddress::isSet(Service::Feedback))
        setContentLoadState(*contentView(), LoadState::NoService);
}

// The keyboard goes to the contact field only when there is a service to send to.
void FeedbackController::viewDidAppear(bool animated) {
    NBaseFrameController::viewDidAppear(animated);
    if (ServiceAddress::isSet(Service::Feedback))
        contact_->becomeFirstResponder();
}

void FeedbackController::viewWillDisappear(bool animated) {
    NBaseFrameController::viewWillDisappear(animated);
    endEditing();
}

NavigationItemPtr FeedbackController::navigationBarDescription() {
    const auto item = defaultNavigationDescription(Bundle::text("Feedback"));
    // Without a service the bar keeps its plain form, so sending cannot be started from it.
    if (!ServiceAddress::isSet(Service::Feedback))
        return item;
    const auto send =
        make<TVBarButtonItem>(UIImage::named("share-send.png"),
                              TVBarButtonItem::Action{weak(this), [this](UIButton &) { sendFeedback(); }});
    send->setWidth(65);
    item->setRightButtonItem(send);
    return item;
}

void FeedbackController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // The layout can be asked for before the view has loaded. This field is made last, so once it
    // exists the contact field does too.
    if (!feedback_)
        return;
    // For a free area 320 wide that begins at 64, both fields are 300 wide; the contact field
    // spans 76 to 116 and the suggestion starts at 130, which leaves a gap of 14.
    const auto area = freeArea().adjusted(10, 12, -10, 0);
    contact_->setFrame({area.left(), area.top(), area.width(), 40});
    feedback_->setFrame({area.left(), area.top() + 54, area.width(), 180});
}

void FeedbackController::endEditing() {
    contact_->resignFirstResponder();
    feedback_->resignFirstResponder();
}

void FeedbackController::sendFeedback() {
    endEditing();
    // The order matters: an empty suggestion returns before the flag is set, so it does not block
    // the next attempt. With text, the flag is set and its old value tested in one step, and a
    // second tap during sending ends here.
    if (feedback_->text().isEmpty() || std::exchange(isSending_, true))
        return;
    usageAnalytics().count("cmd_times", "EnterAboutSendFeedback", 1);
    const auto request =
        HttpRequest::create(ServiceAddress::url(Service::Feedback, "/m.do",
                                                Query()
                                                    .add("proposalContent", feedback_->text())
                                                    .add("qqNum", contact_->text())
                                                    .addCommonParameters()));

    // The panel outlasts this screen, to tell how it went; so it lies over what stays when that closes.
    const auto stack = sharedNavigationController();
    const auto panel = make<ProgressOverlay>({});
    panel->setText(Bundle::text("Feedback Sending"));
    panel->setUserInteractionEnabled(false); // the user goes on meanwhile
    panel->show(stack && stack->canPopViewControllers() ? *stack->view() : *view()->window());
    // The screen is held weakly here, while the request's own handler below has no owner. So the
    // panel gets its result and goes away even when the screen is gone.
    const Deferred<bool> tellScreen(weak(this), [this](bool isSent) { sendingEnded(isSent); });
    const auto ended = [panel, tellScreen](HttpRequest &sent) {
        // Any status from 200 to 299 counts as sent: 204 / 100 is 2, while 302 / 100 is 3 and
        // counts as failed.
        const bool isSent = sent.answer().error == HttpError::None && sent.answer().status / 100 == 2;
        panel->setText(Bundle::text(isSent ? "Feedback Sent OK" : "Feedback Sent Failed"));
        panel->hide(1.2);
        tellScreen(isSent);
    };
    request->finished = request->failed = {Unowned, ended};
    // If the request cannot start, the ending is run by hand; otherwise the panel would stay up
    // and the screen would remain locked as sending.
    if (!request->start())
        ended(*request);
}

void FeedbackController::sendingEnded(bool isSent) {
    // Cleared on failure too, so that the user can send the same text again.
    isSending_ = false;
    if (!isSent)
        return;
    contact_->setText({});
    feedback_->setText({});
    // The answer may come after the user has moved on. Only a screen that is still in a window
    // closes itself.
    if (view()->window())
        closeMyself();
}
