/*
 * Declares a tappable banner that is filled through its update methods and reports taps to a
 * delegate. The delegate is held weakly, so its owner must keep it alive, and a tap after its end
 * does nothing.
 */
#pragma once

#include "platform/ui/views/UIView.h"

class RaSlider;
class TVAutoScrollLabel;
class UIImageView;
class UILabel;

class TAUserLevelViewDelegate {
public:
    virtual ~TAUserLevelViewDelegate() = default;
    virtual void userLevelViewWasTapped() = 0;
};

// The user's banner, white on a picture: avatar, name, medal, and the way to the next level.
class TAUserLevelView : public UIView {
public:
    // The lowest part, the progress bar, ends at 127, so a change of the layout has 13 to spare.
    static constexpr double Height = 140;

    void init() override;
    void setDelegate(std::weak_ptr<TAUserLevelViewDelegate> delegate) { delegate_ = std::move(delegate); }

    void updateAvatar(const QString &address);
    void updateNickname(const QString &nickname);
    void updateViewsWithCurrentExpPoints(int points);
    void hideAllViews(bool hide, bool animate);

    void layoutSubviews() override;
    // The empty overrides keep the base class's handling of these touches from running. Only the
    // end of a touch has an effect here.
    void touchesBegan(const UITouch &) override {}
    void touchesMoved(const UITouch &) override {}
    void touchesEnded(const UITouch &touch) override;
    AccessibleElement accessibleElement() override;
    void touchesCancelled(const UITouch &) override {}

private:
    std::weak_ptr<TAUserLevelViewDelegate> delegate_;
    std::shared_ptr<UIImageView> avatarView_;
    std::shared_ptr<TVAutoScrollLabel> nicknameLabel_;
    std::shared_ptr<UIImageView> medalImageView_;
    std::shared_ptr<UILabel> medalDescriptionLabel_;
    std::shared_ptr<UILabel> nextLevelTipLabel_;
    std::shared_ptr<UILabel> maxPointsLabel_;
    std::shared_ptr<RaSlider> progressView_;
};
