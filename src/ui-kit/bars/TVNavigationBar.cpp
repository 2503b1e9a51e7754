/*
 * Shows one navigation item at a time and follows its title and button lists through observations;
 * the title colour and the background are read only when the item is installed. Buttons are reused
 * by position: each side keeps items and buttons in step, and layout indexes both with the same
 * number. Before a button is dropped or serves another item, its old item's link to it is cut, so
 * that item can no longer change it.
 */
#include "ui-kit/bars/TVNavigationBar.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "ui-kit/bars/BlurredBackgroundView.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

namespace {
constexpr double ButtonSize = 44;
constexpr double WordButtonWidth = 60;
} // namespace

// Items are shared and may outlive the bar, as may buttons that someone else holds.
TVNavigationBar::~TVNavigationBar() {
    releaseItems(left_);
    releaseItems(right_);
}

// Where a screen begins.
class TVNavigationBar::Title : public TVAutoScrollLabel {
public:
    AccessibleElement accessibleElement() override {
        return {.role = text().isEmpty() ? QAccessible::NoRole : QAccessible::Heading, .name = text()};
    }
};

void TVNavigationBar::init() {
    UIView::init();
    titleLabel_ = add<Title>({});
    titleLabel_->setFont(systemFont(20));
    titleLabel_->setAlignment(Alignment::Center);
    titleLabel_->setUserInteractionEnabled(true);
}

void TVNavigationBar::setNavigationItem(NavigationItemPtr item) {
    using Key = TVNavigationItem::Key;
    if (item == item_)
        return;
    // The callbacks read item_ when they run and don't check it for null, so the old observations
    // go before it changes.
    observations_.clear();
    item_ = std::move(item);
    loadBackground();
    if (!item_) {
        titleLabel_->setText({});
        loadButtons(left_, {});
        loadButtons(right_, {});
        return;
    }
    // Shows the present value once, then again at each later change of that key.
    const auto follow = [this](Key key, const std::function<void()> &show) {
        show();
        observations_.push_back(item_->observe(key, show));
    };
    titleLabel_->setTextColor(item_->titleTextColor());
    follow(
        Key::Title, [this] { titleLabel_->setText(item_->title()); });
    follow(
        Key::LeftButtonItems, [this] { loadButtons(left_, item_->leftButtonItems()); });
    follow(Key::RightButtonItems, [this] { loadButtons(right_, item_->rightButtonItems()); });
}

void TVNavigationBar::loadBackground() {
    const auto image = item_ ? item_->backgroundImage() : UIImage();
    const auto color = item_ ? item_->blurredColor() : QColor();
    if (!backgroundView_) {
        if (image.isNull() && !color.isValid())
            return;
        backgroundView_ = make<BlurredBackgroundView>(bounds());
        backgroundView_->setAutoresizing(Flexible::Width | Flexible::Height);
        insertSubview(backgroundView_, 0);
    }
    // Picture first: a null one removes the old picture, which would otherwise make the view
    // ignore the colour.
    backgroundView_->setBackgroundImage(image);
    if (color.isValid())
        backgroundView_->setBlurredBackgroundColor(color);
}

// Their buttons are about to go, or to serve other items.
void TVNavigationBar::releaseItems(Side &side) {
    // Only links to this side's own buttons are cut. An item that another bar has taken over since
    // keeps its new button.
    for (const auto &item : side.items)
        if (std::ranges::count(side.buttons, item->barButton()) > 0)
            item->setBarButton(nullptr);
}

// Fits the number of buttons to the items at the end of the row, then binds each button anew.
// Going from three items to one removes two buttons and gives the first to the new item. A list
// that isn't empty needs item_ to be set, because the text colour comes from it.
void TVNavigationBar::loadButtons(Side &side, const BarButtonItems &items) {
    // Has to come before side.items is overwritten, while the old items can still be reached.
    releaseItems(side);
    side.items = items;
    for (; side.buttons.size() > items.size(); side.buttons.pop_back())
        side.buttons.back()->removeFromSuperview();
    while (side.buttons.size() < items.size())
        side.buttons.push_back(addButton());
    for (std::size_t index = 0; index < items.size(); ++index) {
        const auto &item = items[index];
        const auto &button = side.buttons[index];
        // Without this a reused button would run its former item's action as well.
        button->removeTargets();
        // The lambda holds a plain pointer and so doesn't own the item; side.items does. The
        // action is looked up at each press, so one set later takes effect without a reload.
        button->addTarget(item, [item = item.get()](UIControl &sender) {
            item->action()(static_cast<UIButton &>(sender));
        });
        button->setTitleColor(item_->buttonTextColor());
        item->setBarButton(button);
    }
    setNeedsLayout();
}

std::shared_ptr<UIButton> TVNavigationBar::addButton() {
    auto button = add<UIButton>({});
    button->titleLabel().setFont(systemFont(16));
    button->titleLabel().setMinimumFontSize(12);
    button->setShowsTouch(true);
    return button;
}

void TVNavigationBar::layoutSubviews() {
    UIView::layoutSubviews();
    const double width = bounds().width();
    // 20 in a bar 64 high, 0 in one 44 high.
    const double top = bounds().height() - ButtonSize;
    if (backgroundView_) { // a short bar leaves out the part of the picture that is meant for the status bar
        backgroundView_->setClipsToBounds(top <= 0);
        backgroundView_->setImageContentMode(top <= 0 ? ContentMode::Bottom : ContentMode::Top);
    }
    double margin = 0; // the same on both sides, so that the title stays in the middle
    for (const auto *side : {&left_, &right_}) {
        double used = 0;
        for (std::size_t index = 0; index < side->buttons.size(); ++index) {
            const double wanted = side->items[index]->width();
            const bool isWordAtEdge = index == 0 && !side->items[index]->title().isEmpty();
            // A positive width of the item wins. In a bar 320 wide, one word on the left takes 60
            // and two pictures on the right take 88, standing at 276 and 232. The margin is then
            // 88 and the title gets 320 - 176 = 144.
            const double own = wanted > 0 ? wanted : isWordAtEdge ? WordButtonWidth : ButtonSize;
            side->buttons[index]->setFrame(
                {side == &left_ ? used : width - used - own, top, own, ButtonSize});
            used += own;
        }
        margin = std::max(margin, used);
    }
    titleLabel_->setFrame({margin, top, std::max(0.0, width - 2 * margin), ButtonSize});
}
