#include "ui-kit/controls/SettingButton.h"

#include "platform/ui/accessibility/AccessibleElement.h"

void SettingButton::setTitleAndImages(const QString &title, const UIImage &onImage, const UIImage &offImage) {
    setShowsTouch(true);
    onImage_ = onImage;
    offImage_ = offImage;
    setTitle(title);
    titleLabel().setFont(systemFont(14));
    setOn(on_);
}

void SettingButton::setOn(bool on) {
    on_ = on;
    setBackgroundImage(on ? onImage_ : offImage_);
    setTitleColor(Qt::white);
}

AccessibleElement SettingButton::accessibleElement() {
    auto element = UIButton::accessibleElement();
    element.role = QAccessible::CheckBox;
    element.isOn = on_;
    return element;
}

void SettingButton::touchesEnded(const UITouch &touch) {
    // A finger that has slid off tells no target, so it must not change what the button shows either.
    if (!keepStatus_ && highlighted())
        setOn(!on_);
    UIButton::touchesEnded(touch);
}
