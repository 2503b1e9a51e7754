#pragma once

#include "platform/ui/scrolling/UICollectionReusableView.h"

class UILabel;

// Above the backgrounds: the button for a photo from the album.
class ThemeBackHeadView : public UICollectionReusableView {
public:
    static constexpr double Height = 78;

    explicit ThemeBackHeadView(Deferred<> album) : album_(std::move(album)) {}
    void init() override;

private:
    Deferred<> album_;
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
