#pragma once

#include "platform/ui/views/UIImageView.h"

class PlayerEventResponder;
class UIButton;
class UILabel;

// The strip at the foot of the landscape view: the song's name over previous, play and next, and the lock
// that keeps the window from being turned.
class VisualEffectCtrlPanel : public UIImageView {
public:
    static constexpr double Height = 80;
    [[nodiscard]] static bool isLandscapeLocked();

    explicit VisualEffectCtrlPanel(std::weak_ptr<PlayerEventResponder> responder)
        : responder_(std::move(responder)) {}
    void init() override;
    void layoutSubviews() override;

    void setTitle(const QString &title);
    void setArtist(const QString &artist);
    void setPlayPauseButtonState(bool isPlaying);

private:
    std::shared_ptr<UIButton> addButton(const QString &picture, int tag,
                                        void (PlayerEventResponder::*action)());
    void lockScreenClicked();
    void setArtistTitle();

    const std::weak_ptr<PlayerEventResponder> responder_;
    QString title_;
    QString artist_;
    std::shared_ptr<UILabel> labelInfo_;
    std::shared_ptr<UIButton> btnLockScreen_, btnPrevious_, btnPlayPause_, btnNext_;
    Timer promptEnd_; // until then the label tells of the lock
};
