#pragma once

#include "platform/core/Observation.h"
#include "platform/ui/views/UIImageView.h"

// The round picture of whoever is logged in. It follows log-in, log-out and changes of the profile.
class UserAvatarView : public UIImageView {
public:
    explicit UserAvatarView(const QString &defaultPicture) : nobody_(UIImage::named(defaultPicture)) {}
    void init() override;

    Deferred<> tapped;
    Deferred<> userChanged; // for the name that stands beside it
    // The user's; that text while nobody is logged in.
    [[nodiscard]] static QString nickNameOr(const QString &nobody);

    AccessibleElement accessibleElement() override;
    void layoutSubviews() override { setCornerRadius(bounds().width() / 2); }

private:
    void loadPicture();

    UIImage nobody_;
    std::vector<Observation> user_;
};
