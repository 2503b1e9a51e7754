#pragma once

#include "platform/core/Deferred.h"
#include "platform/ui/drawing/UIImage.h"

#include <QString>
#include <vector>

class UIButton;

// Describes one button of a navigation bar. Title and pictures that change later change on the bar too.
//     make<TVBarButtonItem>(image, TVBarButtonItem::Action{weak(this), [this](UIButton &) { close(); }})
class TVBarButtonItem {
public:
    using Action = Deferred<UIButton &>;

    TVBarButtonItem(QString title, Action action) : title_(std::move(title)), action_(std::move(action)) {}
    TVBarButtonItem(UIImage image, Action action) : image_(std::move(image)), action_(std::move(action)) {}

    const QString &title() const { return title_; }
    void setTitle(const QString &title);
    const UIImage &image() const { return image_; } // fills the button
    void setImage(const UIImage &image);
    const UIImage &highlightImage() const { return highlightImage_; }
    void setHighlightImage(const UIImage &image);
    double width() const { return width_; }
    void setWidth(double width) { width_ = width; } // 0: 44 points
    const Action &action() const { return action_; }
    void setAction(Action action) { action_ = std::move(action); }
    const QString &selectedTitle() const { return selectedTitle_; } // the owner's own; no bar shows it
    void setSelectedTitle(const QString &title) { selectedTitle_ = title; }

    std::shared_ptr<UIButton> barButton() const { return barButton_.lock(); } // null while no bar shows it
    void setBarButton(const std::shared_ptr<UIButton> &button);

private:
    void dressButton() const;

    QString title_;
    QString selectedTitle_;
    UIImage image_;
    UIImage highlightImage_;
    double width_ = 0;
    Action action_;
    std::weak_ptr<UIButton> barButton_;
};

using BarButtonItemPtr = std::shared_ptr<TVBarButtonItem>;
using BarButtonItems = std::vector<BarButtonItemPtr>;
