/*
 * Builds a modal panel from a title, a message, text fields and buttons, and reports the button
 * that ends it. The constructor settles the order of the buttons and the keys; init creates the
 * views, so message, alignment and fields can be set after it and not before. layoutSubviews
 * stacks the parts from the top and sizes the panel to their sum. Presses and keys end in dismiss,
 * which starts the fade and calls the action. User interaction doubles as state: while it is off,
 * the alert is on its way out.
 */
#include "platform/ui/views/UIAlertView.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/window/UIWindow.h"

#include <QPainter>
#include <algorithm>

namespace {

constexpr double Width = 280;
constexpr double Margin = 18;
constexpr double Gap = 6;
constexpr double FieldHeight = 30;
constexpr double ButtonHeight = 44;
constexpr double LineWidth = 0.5;
constexpr double ShowSeconds = 0.25;
constexpr double HideSeconds = 0.2;
constexpr QColor Shade(0, 0, 0, 100);

// What Return does in a field, unless its owner gives it another delegate.
struct AlertReturnKey : UITextFieldDelegate {
    Deferred<> pressed;
    bool shouldReturn(UITextField &) override {
        pressed();
        return true;
    }
};

} // namespace

UIAlertView::UIAlertView(QString title, QString message, const QString &cancel, const QStringList &others)
    : title_(std::move(title)),
      message_(std::move(message)),
      buttons_(others),
      cancelable_(!cancel.isNull()) {
    // Makes the cancel button number 0 and moves the others up by one: with others A and B, A is 1
    // and B is 2. A cancel text that is empty but not null still makes a button.
    if (cancelable_)
        buttons_.prepend(cancel);
    // One button: 0. Cancel and one other: 1, the other. Two without cancel, or three and more:
    // -1, because no choice is obvious.
    returnButton_ = buttons_.size() == 1 ? 0 : buttons_.size() == 2 && cancelable_ ? 1 : -1;
    escapeButton_ = cancelable_ || buttons_.size() == 1 ? 0 : -1;
}

void UIAlertView::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    setBackground(Shade);
    // The height of 100 is provisional; layoutSubviews replaces it with the sum of the parts.
    panel_ = make<UIView>({0, 0, Width, 100});
    panel_->setBackground(colors_.paper);
    panel_->setCornerRadius(12);
    panel_->setClipsToBounds(true);
    titleLabel_ = make<UILabel>({});
    titleLabel_->setFont(systemFont(17, true));
    messageLabel_ = make<UILabel>({});
    messageLabel_->setFont(systemFont(13));
    for (const auto &label : {titleLabel_, messageLabel_}) {
        label->setTextColor(colors_.text);
        label->setNumberOfLines(0);
        label->setLineBreak(LineBreak::Word);
        label->setAlignment(Alignment::Center);
    }
    titleLabel_->setText(title_);
    messageLabel_->setText(message_);
    messageArea_ = make<UIScrollView>({});
    messageArea_->addSubview(messageLabel_);
    panel_->addSubview(titleLabel_);
    panel_->addSubview(messageArea_);
    addButtons();
    addSubview(panel_);
}

void UIAlertView::addButtons() {
    // Button and line are stored at the same index as the title, and placeButtons relies on that.
    for (int number = 0; number < buttons_.size(); ++number) {
        const auto button = make<UIButton>({});
        button->setTitle(buttons_[number]);
        button->setTitleColor(colors_.action);
        button->setBackgroundImage(
            UIImage::draw(
                {1, 1}, [this](QPainter &painter) { painter.fillRect(0, 0, 1, 1, colors_.pressed); }),
            ControlState::Highlighted);
        button->addTarget(weak(this), [this, number](UIControl &) { dismiss(number); });
        const auto line = make<UIView>({});
        line->setBackground(colors_.line);
        panel_->addSubview(button);
        panel_->addSubview(line);
        buttonViews_.push_back(button);
        lines_.push_back(line);
    }
    markReturnButton();
}

void UIAlertView::setKeyButtons(int returnButton, int escapeButton) {
    returnButton_ = returnButton;
    escapeButton_ = escapeButton;
    markReturnButton();
}

void UIAlertView::markReturnButton() {
    // Does nothing before init, when there are no button views yet; addButtons calls it again
    // then. A single button stays regular, as there is nothing to set it apart from.
    for (int number = 0; number < std::ssize(buttonViews_); ++number)
        buttonViews_[static_cast<std::size_t>(number)]->titleLabel().setFont(
            systemFont(17, number == returnButton_ && buttons_.size() > 1));
}

void UIAlertView::setMessage(const QString &message) {
    message_ = message;
    messageLabel_->setText(message);
    setNeedsLayout();
}

void UIAlertView::setMessageAlignment(Alignment alignment) {
    messageAlignment_ = alignment;
    messageLabel_->setAlignment(alignment);
}

UITextField &UIAlertView::addTextField(bool secure) {
    const auto field = make<UITextField>({});
    field->setSecure(secure);
    field->setBackground(colors_.field);
    field->setTextColor(colors_.text);
    field->setBorder(LineWidth, colors_.line);
    field->setCornerRadius(4);
    auto &returnKey = field->attached<AlertReturnKey>();
    // The size before the push is this field's own index, so next is the one after it. It is
    // looked up when Return is pressed, so a field added later is found. The last field presses
    // the button only where there is a cancel button and one other.
    returnKey.pressed = {weak(this), [this, next = static_cast<int>(fields_.size()) + 1] {
                             if (auto *following = textField(next))
                                 following->becomeFirstResponder();
                             else if (buttons_.size() == 2 && cancelable_)
                                 dismiss(returnButton_);
                         }};
    // Points to the return key but shares ownership with the field it is attached to, so the key
    // needs no owner of its own.
    field->setDelegate(std::shared_ptr<UITextFieldDelegate>(field, &returnKey));
    panel_->addSubview(field);
    fields_.push_back(field);
    setNeedsLayout();
    return *field;
}

UITextField *UIAlertView::textField(int index) const {
    return index >= 0 && index < std::ssize(fields_) ? fields_[static_cast<std::size_t>(index)].get()
                                                     : nullptr;
}

void UIAlertView::onButton(Owner owner, std::function<void(int)> action) {
    owner_ = std::move(owner);
    action_ = std::move(action);
}

void UIAlertView::layoutSubviews() {
    UIView::layoutSubviews();
    const double inner = Width - 2 * Margin;
    // An empty text counts as 0, so that it takes no line. The width is 280 - 2 * 18 = 244.
    const auto heightOf = [&](const UILabel &label) {
        return label.text().isEmpty() ? 0 : textSize(label.text(), label.font(), {inner, 0}).height();
    };
    double y = Margin;
    const double titleHeight = heightOf(*titleLabel_);
    titleLabel_->setFrame({Margin, y, inner, titleHeight});
    y += titleHeight > 0 ? titleHeight + Gap : 0;

    const bool stacked = buttons_.size() > 2;
    // What must still fit under the message. With one field and two buttons: 18 + 36 + 44 = 98,
    // since two buttons share a row.
    const double below =
        Margin + static_cast<double>(fields_.size()) * (FieldHeight + Gap) +
        ButtonHeight *
            static_cast<double>(stacked ? buttons_.size() : std::min<qsizetype>(1, buttons_.size()));
    const double messageHeight = heightOf(*messageLabel_);
    // A message that is too long for the screen scrolls.
    const double room = std::max(lineHeight(messageLabel_->font()), bounds().height() - 60 - y - below);
    // With bounds 480 high, y at 44 and 62 below, the room is 480 - 60 - 44 - 62 = 314; a message
    // of 400 is cut to that and scrolls. The room never falls under one line.
    messageArea_->setFrame({Margin, y, inner, std::min(messageHeight, room)});
    messageArea_->setContentSize({inner, messageHeight});
    messageArea_->setScrollEnabled(messageHeight > room);
    messageLabel_->setFrame({0, 0, inner, messageHeight});
    y += messageArea_->frame().height();

    for (const auto &field : fields_) {
        y += Gap;
        field->setFrame({Margin, y, inner, FieldHeight});
        y += FieldHeight;
    }
    y = placeButtons(y + Margin);
    // Not its frame: it may still be growing.
    panel_->setBounds({0, 0, Width, y});
    panel_->setCenter(bounds().center());
}

double UIAlertView::placeButtons(double top) {
    if (buttonViews_.size() == 2) {
        const double half = Width / 2;
        buttonViews_[0]->setFrame({0, top, half, ButtonHeight});
        buttonViews_[1]->setFrame({half, top, half, ButtonHeight});
        lines_[0]->setFrame({0, top, Width, LineWidth});
        lines_[1]->setFrame({half, top, LineWidth, ButtonHeight});
        return top + ButtonHeight;
    }
    // One below the other, the cancel button last.
    for (std::size_t place = 0; place < buttonViews_.size(); ++place) {
        // Three buttons with cancel come in the order 1, 2, 0. A single one gives (0 + 1) % 1 = 0.
        const auto number = cancelable_ ? (place + 1) % buttonViews_.size() : place;
        buttonViews_[number]->setFrame({0, top, Width, ButtonHeight});
        lines_[number]->setFrame({0, top, Width, LineWidth});
        top += ButtonHeight;
    }
    return top;
}

AccessibleElement UIAlertView::accessibleElement() {
    return {.role = QAccessible::AlertMessage};
}

void UIAlertView::show() {
    auto *window = UIWindow::keyWindow();
    // An alert that is up and still answers needs nothing. One that is fading out has interaction
    // off and goes on from here, which brings it back.
    if (!window || (this->window() && userInteractionEnabled()))
        return;
    // Also tells the end of a running fade in dismiss to leave the view in the window.
    setUserInteractionEnabled(true);
    setFrame(window->bounds());
    // A returning alert skips this and grows visible from where its fade had come to.
    if (!this->window()) {
        setAlpha(0);
        panel_->setTransform(QTransform::fromScale(1.15, 1.15));
    }
    window->addSubview(std::static_pointer_cast<UIView>(shared_from_this()));
    // Lays the panel out before the animation block, so that only opacity and scale are changed
    // inside it.
    layoutIfNeeded();
    animate(
        ShowSeconds,
        [this] {
            setAlpha(1);
            panel_->setTransform({});
        },
        {}, Curve::EaseOut);
}

// Returns true even if no button answers to Escape.
bool UIAlertView::escapePressed() {
    if (escapeButton_ >= 0)
        dismiss(escapeButton_);
    return true;
}

// Not before it can be read: the key may have been meant for what it covers.
bool UIAlertView::returnPressed() {
    if (returnButton_ >= 0 && !panel_->isTravelling())
        dismiss(returnButton_);
    return true;
}

void UIAlertView::dismiss(int button) {
    // Makes a second press during the fade do nothing, so one showing reports one button.
    if (!window() || !userInteractionEnabled())
        return;
    // The end of the animation holds this reference, so the alert outlives its removal from the
    // window.
    const auto self = shared_from_this();
    setUserInteractionEnabled(false);
    for (const auto &field : fields_)
        field->resignFirstResponder();
    animate(HideSeconds, [this] { setAlpha(0); },
            {Unowned, [self, this](bool) {
                 if (!userInteractionEnabled()) // else it was shown again
                     removeFromSuperview();
             }});
    // The action may call onButton and replace action_, so a copy runs. It is called while the
    // fade has just begun, and not at all once the owner is gone.
    const auto action = action_;
    if (const auto owner = owner_.lock(); owner && action)
        action(button);
}
