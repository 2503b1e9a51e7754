#pragma once

#include "platform/core/ObserverTable.h"
#include "ui-kit/bars/TVBarButtonItem.h"

#include <QColor>

// What a navigation bar shows. A screen changes its bar by changing the title or the buttons of its item.
class TVNavigationItem {
public:
    explicit TVNavigationItem(QString title = {}) : title_(std::move(title)) {}

    const QString &title() const { return title_; }
    void setTitle(const QString &title);

    // Each list begins at its edge of the bar. A single item replaces the list; null leaves that as it is.
    const BarButtonItems &leftButtonItems() const { return left_.items; }
    void setLeftButtonItems(BarButtonItems items) { setItems(left_, std::move(items)); }
    BarButtonItemPtr leftButtonItem() const { return left_.first; }
    void setLeftButtonItem(BarButtonItemPtr item) { setItem(left_, std::move(item)); }
    const BarButtonItems &rightButtonItems() const { return right_.items; }
    void setRightButtonItems(BarButtonItems items) { setItems(right_, std::move(items)); }
    BarButtonItemPtr rightButtonItem() const { return right_.first; }
    void setRightButtonItem(BarButtonItemPtr item) { setItem(right_, std::move(item)); }

    // A bar reads these when the item is installed.
    QColor titleTextColor() const { return titleTextColor_; }
    void setTitleTextColor(const QColor &color) { titleTextColor_ = color; }
    QColor buttonTextColor() const { return buttonTextColor_.isValid() ? buttonTextColor_ : titleTextColor_; }
    void setButtonTextColor(const QColor &color) { buttonTextColor_ = color; }
    const UIImage &backgroundImage() const { return backgroundImage_; }
    void setBackgroundImage(const UIImage &image) { backgroundImage_ = image; }
    QColor blurredColor() const { return blurredColor_; } // the plain background, without a picture
    void setBlurredColor(const QColor &color) { blurredColor_ = color; }

    enum class Key { Title, LeftButtonItems, RightButtonItems };
    [[nodiscard]] Observation observe(Key key, std::function<void()> changed); // at every set

private:
    struct Side {
        Key key;
        BarButtonItems items = {};
        BarButtonItemPtr first = {};
    };
    void setItems(Side &side, BarButtonItems items);
    void setItem(Side &side, BarButtonItemPtr item);
    void notify(Key key) const { observers_.tell({}, key); }

    QString title_;
    Side left_{Key::LeftButtonItems};
    Side right_{Key::RightButtonItems};
    QColor titleTextColor_ = Qt::black;
    QColor buttonTextColor_;
    UIImage backgroundImage_;
    QColor blurredColor_;
    ObserverTable<Key> observers_;
};

using NavigationItemPtr = std::shared_ptr<TVNavigationItem>;
