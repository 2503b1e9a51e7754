/*
 * Shows a cover picture with an avatar and a name on it, and passes taps on to a delegate. init
 * builds the three subviews and hooks cover and avatar up through reportTaps; layoutSubviews
 * places them. The delegate is held weakly and looked up at each tap, so it can be set after init,
 * and a tap does nothing once it is gone.
 */
#include "circle/UserPhotosView.h"

#include "account/RaUserAbs.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/views/UILabel.h"

void AvatarView::init() {
    UIImageView::init();
    setImage(UIImage::named(RaUserAbs::defaultAvatar));
    setContentMode(ContentMode::Fill);
    setClipsToBounds(true);
}

AccessibleElement AvatarView::accessibleElement() {
    auto element = UIImageView::accessibleElement();
    // Only an avatar that can be pressed is announced as a way to change it; otherwise the base
    // class's description stands.
    if (element.isPressable)
        element.name = Bundle::text("ChangeAvatar");
    return element;
}

void UserPhotosView::init() {
    // The cover describes itself as a button without asking, since init always gives it a tap
    // recognizer.
    struct Cover : UIImageView {
        using UIImageView::UIImageView;
        AccessibleElement accessibleElement() override {
            return {.role = QAccessible::Button, .name = Bundle::text("ChangeCover"), .isPressable = true};
        }
    };
    UIView::init();
    cover_ = add<Cover>({}, UIImage::named(RaUserAbs::defaultCover));
    cover_->setContentMode(ContentMode::Fill);
    cover_->setClipsToBounds(true);
    avatar_ = add<AvatarView>({0, 0, 84, 84});
    avatar_->setBorder(2, Qt::white);
    name_ = add<UILabel>({}, systemFont(17), Qt::white, Alignment::Center);
    reportTaps(*cover_, &UserPhotosViewDelegate::userPhotosCoverViewClicked);
    reportTaps(*avatar_, &UserPhotosViewDelegate::userPhotosAvatarViewClicked);
}

// Takes the delegate's method as a member pointer, so one function serves both pictures.
void UserPhotosView::reportTaps(UIView &view, void (UserPhotosViewDelegate::*clicked)(UserPhotosView &)) {
    view.setUserInteractionEnabled(true);
    view.addGestureRecognizer(make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this),
                                                        [this, clicked](UIGestureRecognizer &) {
                                                            if (const auto delegate = delegate_.lock())
                                                                std::invoke(clicked, *delegate, *this);
                                                        }));
}

void UserPhotosView::setUserName(const QString &name) {
    name_->setText(name);
}

void UserPhotosView::setCoverWithImage(const UIImage &image) {
    if (!image.isNull())
        cover_->setImage(image);
}

void UserPhotosView::setAvatarWithImage(const UIImage &image) {
    if (!image.isNull())
        avatar_->setImage(image);
}

void UserPhotosView::layoutSubviews() {
    cover_->setFrame(bounds());
    // The avatar is centred before the name is placed, as the name hangs 4 below it: in bounds of
    // 320 by 200 the avatar spans 58 to 142 from the top, and the name starts at 146 and is 296
    // wide.
    avatar_->setCenter(bounds().center());
    name_->setFrame({12, avatar_->frame().bottom() + 4, bounds().width() - 24, 26});
}
