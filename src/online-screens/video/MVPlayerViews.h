#pragma once

#include "platform/ui/views/UIView.h"

class RaAVPlayer;
class UIActivityIndicatorView;
class UIButton;
class UIImageView;
class UILabel;

// Shows the pictures of a video, which fill it and keep their shape.
class MVPlayerView : public UIView {
public:
    void setPlayer(RaAVPlayer &player);
    [[nodiscard]] const QImage &picture() const { return picture_; }

protected:
    void paintContent(QPainter &painter) override;

private:
    QImage picture_;
};

// Covers the screen until the video has begun to come.
class RaMVLoadingView : public UIView {
public:
    void init() override;
    void layoutSubviews() override;

    void setMVName(const QString &name);
    UIActivityIndicatorView &loadingIndicator() { return *loadingIndicator_; }
    UIButton &returnButton() { return *returnButton_; }

private:
    std::shared_ptr<UIImageView> logoImageView_;
    std::shared_ptr<UIActivityIndicatorView> loadingIndicator_;
    std::shared_ptr<UILabel> playingMVTitleLabel_;
    std::shared_ptr<UIButton> returnButton_;
};
