#pragma once

#include "platform/ui/views/UIImageView.h"

class UILabel;
class UserPhotosView;

// A user's picture, as a circle.
class AvatarView : public UIImageView {
public:
    void init() override;
    void setAvatarWithUrl(const QUrl &url) {
        setImageUrl(url, image());
    } // the old one stays until it is there
    void layoutSubviews() override { setCornerRadius(bounds().width() / 2); }
    AccessibleElement accessibleElement() override;
};

class UserPhotosViewDelegate {
public:
    virtual ~UserPhotosViewDelegate() = default;
    virtual void userPhotosCoverViewClicked(UserPhotosView &) = 0;
    virtual void userPhotosAvatarViewClicked(UserPhotosView &) = 0;
};

// The head of a profile: the cover picture, and on it the avatar over the name.
class UserPhotosView : public UIView {
public:
    void init() override;
    void setDelegate(std::weak_ptr<UserPhotosViewDelegate> delegate) { delegate_ = std::move(delegate); }

    AvatarView &avatarView() const { return *avatar_; }
    void setUserName(const QString &name);
    // What is shown stays for a null picture, and until that of an address is there.
    void setCoverWithImage(const UIImage &image);
    void setCoverWithUrl(const QUrl &url) { cover_->setImageUrl(url, cover_->image()); }
    void setAvatarWithImage(const UIImage &image);
    void setAvatorWithUrl(const QUrl &url) { avatar_->setAvatarWithUrl(url); }

    void layoutSubviews() override;

private:
    void reportTaps(UIView &view, void (UserPhotosViewDelegate::*clicked)(UserPhotosView &));

    std::weak_ptr<UserPhotosViewDelegate> delegate_;
    std::shared_ptr<UIImageView> cover_;
    std::shared_ptr<AvatarView> avatar_;
    std::shared_ptr<UILabel> name_;
};
