#include "ui-kit/entries/RaEntryView.h"

#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "themes/SkinColors.h"

#include <QRegularExpression>

namespace {

constexpr double FieldHeight = 42;
constexpr double IconWidth = 32;
constexpr double SearchIconSize = 14;

bool isEmail(const QString &text) {
    return QRegularExpression(
               QRegularExpression::anchoredPattern(uR"([A-Z0-9a-z._%+-]+@[A-Z0-9a-z._\-]+\.[A-Za-z]{2,})"))
        .match(text)
        .hasMatch();
}

bool isPassword(const QString &text) {
    return text.size() >= 4 && text.size() <= 20;
}

bool isNickname(const QString &text) {
    const auto has = [&](const char *part) { return text.contains(QLatin1String(part)); };
    return !text.isEmpty() && text.size() <= 30 &&
           std::ranges::none_of(std::array{"@", "&&", "||", "!"}, has);
}

struct Kind {
    EntryType type;
    const char *icon;
    bool (*accepts)(const QString &) = nullptr;
    const char *rule = nullptr;
};

constexpr Kind Kinds[] = {
    {EntryType::Email, "user_email", isEmail, "Mailbox is invalid"},
    {EntryType::Password, "user_code.png", isPassword, "password input rule"},
    {EntryType::Nickname, "user_hint.png", isNickname, "username input rule"},
    {EntryType::Search, "onlinemusic_search.png"},
};

// Comes up while the user is somewhere else already.
class Complaint : public UILabel {
public:
    using UILabel::UILabel;
    AccessibleElement accessibleElement() override {
        return {.role = QAccessible::Notification, .name = text()};
    }
};

const Kind *kindOf(const RaEntryElement &element) {
    const auto *kind = std::ranges::find(Kinds, element.entryType, &Kind::type);
    return kind == std::end(Kinds) ? nullptr : kind;
}

} // namespace

void Shake(UITextField &field) {
    field.addAnimation(
        "TextFieldShake",
        {.kind = LayerAnimation::MoveX, .values = {0, 0, -5, 5, 0, -5, 5, 0, -5, 5, 0}, .duration = 0.5});
}

void RaEntryView::init() {
    UIView::init();
    background_ = add<UIImageView>(bounds(), UIImage::named("user-input.png"));
    icon_ = add<UIImageView>({});
    field_ = add<UITextField>({});
    field_->setDelegate(weak(this));
    field_->setShowsClearButton(true);
    field_->addTarget(
        weak(this), [this](UIControl &) { element_->textValue = field_->text(); },
        ControlEvent::ValueChanged);
    field_->addTarget(
        weak(this), [this](UIControl &) { textFieldEditingChanged(); }, ControlEvent::EditingChanged);
    error_ = add<Complaint>({}, systemFont(13), SkinColors::light().warning);
    error_->setMinimumFontSize(10);
    error_->setHidden(true);
}

void RaEntryView::prepareForElement(EntryElementPtr element) {
    element_ = std::move(element);
    field_->setText(element_->textValue);
    field_->setPlaceholder(element_->placeholder);
    field_->setFont(systemFont(14));
    field_->setSecure(element_->secureTextEntry);
    field_->setReturnKey(static_cast<int>(element_->returnKeyType));
    const auto *kind = kindOf(*element_);
    icon_->setImage(kind ? UIImage::named(kind->icon) : UIImage());
    setNeedsLayout();
    if (element_->isFirstResponder)
        field_->becomeFirstResponder();
}

void RaEntryView::setImageAlinmentRight(bool right) {
    imageAlinmentRight_ = right;
    setNeedsLayout();
}

void RaEntryView::addRightButton(const ViewPtr &button) {
    rightButtonWidth_ = button->frame().width();
    addSubview(button);
}

void RaEntryView::layoutSubviews() {
    UIView::layoutSubviews();
    const double width = bounds().width();
    const double height = bounds().height();
    if (element_->entryType == EntryType::Search) {
        const double margin = (height - SearchIconSize) / 2;
        icon_->setFrame({margin, margin, SearchIconSize, SearchIconSize});
        field_->setFrame({height, 0, width - height - rightButtonWidth_, height});
    } else {
        const double icon = icon_->image().isNull() ? 0 : IconWidth;
        const double left = imageAlinmentRight_ ? 4 : icon;
        icon_->setFrame({imageAlinmentRight_ ? width - icon : 0, 0, icon, FieldHeight});
        field_->setFrame({left, 0, width - left - rightButtonWidth_ - 10, FieldHeight});
    }
    const double bottom = field_->frame().bottom();
    background_->setFrame({0, 0, width, bottom});
    error_->setFrame({0, bottom, width, height - bottom});
}

// Checking

void RaEntryView::checkValid() {
    const auto *kind = kindOf(*element_);
    if (element_->textValue.isEmpty() || !kind || !kind->accepts)
        return;
    if (kind->type == EntryType::Nickname)
        element_->textValue = element_->textValue.trimmed();
    element_->isValid = kind->accepts(element_->textValue);
    if (element_->isValid)
        hideErrorMsg();
    else
        showErrorMsg(Bundle::text(kind->rule));
}

void RaEntryView::showErrorMsg(const QString &text) {
    element_->errMsg = text;
    if (const auto delegate = element_->delegate.lock();
        delegate && delegate->RaEntryShowErrorMessage(*element_))
        return;
    error_->setText(text);
    error_->setHidden(false);
}

void RaEntryView::hideErrorMsg() {
    error_->setHidden(true);
}

QString RaEntryView::errorMsg() const {
    return error_->hidden() ? QString() : error_->text();
}

void RaEntryView::shake() {
    Shake(*field_);
}

// Editing

std::shared_ptr<RaEntryView> RaEntryView::findNextElementToFocusOn() const {
    if (!superview())
        return nullptr;
    bool passed = false;
    for (const auto &sibling : superview()->subviews())
        if (sibling->tag() == tag())
            passed = true;
        else if (auto entry = std::dynamic_pointer_cast<RaEntryView>(sibling); entry && passed)
            return entry;
    return nullptr;
}

void RaEntryView::tell(void (RaEntryElementDelegate::*notice)(RaEntryElement &)) {
    if (const auto element = element_; const auto delegate = element->delegate.lock())
        std::invoke(notice, *delegate, *element);
}

void RaEntryView::didBeginEditing(UITextField &) {
    if (field_->returnKey() == static_cast<int>(ReturnKey::Default))
        field_->setReturnKey(
            static_cast<int>(findNextElementToFocusOn() ? ReturnKey::Next : ReturnKey::Done));
    element_->tag = tag();
    tell(&RaEntryElementDelegate::RaEntryDidBeginEditingElement);
}

bool RaEntryView::shouldChange(UITextField &, int start, int length, const QString &) {
    const auto delegate = element_->delegate.lock();
    return !delegate || delegate->RaEntryShouldChangeCharactersInRange(start, length, *element_);
}

void RaEntryView::textFieldEditingChanged() {
    tell(&RaEntryElementDelegate::RaEntryEditingChangedForElement);
}

bool RaEntryView::shouldReturn(UITextField &) {
    field_->resignFirstResponder();
    if (const auto next = findNextElementToFocusOn())
        next->becomeFirstResponder();
    tell(&RaEntryElementDelegate::RaEntryShouldReturnForElement);
    return true;
}

void RaEntryView::didEndEditing(UITextField &) {
    element_->textValue = field_->text();
    checkValid();
    tell(&RaEntryElementDelegate::RaEntryDidEndEditingElement);
}
