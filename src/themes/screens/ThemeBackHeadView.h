#pragma once

#include "platform/ui/scrolling/UICollectionReusableView.h"

class UIButton;
class UILabel;

// Above the backgrounds: the buttons for a photo from the album and from the camera.
class ThemeBackHeadView : public UICollectionReusableView {
public:
    static constexpr double Height = 78;

    ThemeBackHeadView(Deferred<> album, Deferred<> camera) : actions_{std::move(album), std::move(camera)} {}
    void init() override;
    void layoutSubviews() override;

private:
    void addButton(const char *picture, const char *title, const QColor &color);

    std::array<Deferred<>, 2> actions_;
    std::vector<std::shared_ptr<UIButton>> buttons_;
};

// The title of a group of backgrounds.
class ThemeBackTitleView : public UICollectionReusableView {
public:
    static constexpr double Height = 26;

    void init() override;
    void show(const QString &title, const QColor &color);

private:
    std::shared_ptr<UILabel> label_;
};
