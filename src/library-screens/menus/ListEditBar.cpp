/*
 * Lays out a row of equally wide buttons, in the order they were added, and shows one shared count
 * in a badge on each. The badges stay hidden until setBadgeValue gets a count of 1 or more.
 */
#include "library-screens/menus/ListEditBar.h"

#include "ui-kit/cells/BubbleLabel.h"

void ListEditBar::addButton(const QString &title, const UIImage &icon, Deferred<> action) {
    setBackground(QColor(86, 94, 100)); // seen between the buttons
    const auto button = add<UIButton>({});
    button->setBackgroundImage(UIImage::named("list_edit_button_normal.png"));
    button->setBackgroundImage(UIImage::named("list_edit_button_highlight.png"), ControlState::Highlighted);
    button->setImage(icon.resized({24, 24}).tinted(Qt::white));
    button->setTitle(title);
    button->setTitleColor(Qt::white);
    button->titleLabel().setFont(systemFont(14));
    button->setTitleInsets({10, 0, 0, 0});
    button->addTarget(weak(this), [action = std::move(action)](UIControl &) { action(); });

    const auto badge = add<BubbleLabel>({0, 0, 19, 19});
    badge->setImage(UIImage::named("list_edit_song_count.png"));
    // The badge lies over its button and would otherwise take the touches meant for it.
    badge->setUserInteractionEnabled(false);
    badge->setHidden(true);
    items_.push_back({button, badge});
}

void ListEditBar::setBadgeValue(int count) {
    for (const auto &item : items_) {
        item.badge->setHidden(count < 1);
        item.badge->setContentWithInteger(count);
    }
}

void ListEditBar::layoutSubviews() {
    // The extra 1 makes up for the gap the last button doesn't need: at width 299, three buttons
    // of 99 start at 0, 100 and 200. The minimum of 1 avoids dividing by zero.
    const double step = (bounds().width() + 1) / static_cast<double>(std::max<std::size_t>(items_.size(), 1));
    double x = 0;
    for (const auto &item : items_) {
        item.button->setFrame({x, 0, step - 1, bounds().height()});
        x += step;
        const auto size = item.badge->frame().size();
        item.badge->setFrame({{x - 16 - size.width(), 5}, size});
    }
}
