/*
 * Builds a row of equally wide buttons from what the data source describes, and places an
 * indicator among them. reloadData remakes the buttons, dressButtons gives them font, colours and
 * selection, and layoutSubviews shares out the area between title view and strip. Selection and
 * indicator are held apart: setSelectedIndex moves both, offsetIndicator the indicator alone, so
 * that it can stand between two tabs.
 */
#include "screen-framework/NTabBar.h"

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/views/UIImageView.h"
#include "ui-kit/bars/BlurredBackgroundView.h"

namespace {

constexpr double IndicatorHeight = 2;
constexpr double IndicatorSeconds = 0.3;

// Of a tab, some readers never say whether it is open. So it is one choice of several, as in other programs.
class TabBarButton : public UIButton {
public:
    AccessibleElement accessibleElement() override {
        auto element = UIButton::accessibleElement();
        element.role = QAccessible::RadioButton;
        element.isOn = selected();
        return element;
    }
};

} // namespace

// The strip is added after the background so that it lies above it. setIndicator comes last, as it
// needs indicatorView_.
void NTabBar::init() {
    UIView::init();
    backgroundView_ = add<BlurredBackgroundView>(bounds());
    strip_ = add<UIScrollView>(bounds());
    strip_->setBounces(false);
    strip_->setShowsIndicators(false, false);
    indicatorView_ = strip_->add<UIImageView>({});
    setIndicator(QColor(63, 119, 133));
}

void NTabBar::setDataSource(std::weak_ptr<NTabBarDataSource> source) {
    dataSource_ = std::move(source);
    reloadData();
}

void NTabBar::reloadData() {
    // The old buttons go first, so a bar whose source is gone ends up empty.
    for (const auto &button : std::exchange(tabButtons_, {}))
        button->removeFromSuperview();
    const auto source = dataSource_.lock();
    for (int index = 0; source && index < source->numberOfTabs(); ++index) {
        const auto tab = source->cellForIndex(index);
        const auto button = tabButtons_.emplace_back(strip_->add<TabBarButton>({}));
        // One picture of the two is enough to leave out the title.
        if (tab.normalImage.isNull() && tab.hightlightImage.isNull())
            button->setTitle(tab.title);
        button->setImage(tab.normalImage);
        button->setImage(tab.hightlightImage, ControlState::Highlighted);
        button->setImage(tab.hightlightImage, ControlState::Selected);
        // The selection changes before the owner is told, so that selectedIndex() is already right
        // inside didSelectIndex.
        button->addTarget(weak(this), [this, index](UIControl &) {
            setSelectedIndex(index);
            didSelectIndex(index);
        });
    }
    dressButtons();
    setNeedsLayout();
}

void NTabBar::dressButtons() {
    int index = 0;
    for (const auto &button : tabButtons_) {
        button->titleLabel().setFont(systemFont(fontSize_));
        button->setTitleColor(normalColor_);
        button->setTitleColor(selectedColor_, ControlState::Highlighted);
        button->setTitleColor(selectedColor_, ControlState::Selected);
        button->setSelected(index++ == selectedIndex_);
    }
}

void NTabBar::setSelectedIndex(int index) {
    if (std::exchange(selectedIndex_, index) == index)
        return;
    dressButtons();
    // Outside a window the time is 0, and the indicator jumps to its tab.
    animate(window() ? IndicatorSeconds : 0, [&] { offsetIndicator(index); });
}

void NTabBar::offsetIndicator(double page) {
    indicatorPage_ = page;
    placeIndicator();
}

// A bar 320 wide with insets of 10 at both sides and three tabs gives 300 / 3 = 100. The minimum
// of 1 avoids a division by zero when there are no tabs.
double NTabBar::tabWidth() const {
    const auto source = dataSource_.lock();
    if (const double desired = source ? source->desiredTabBarWidth() : 0; desired > 0)
        return desired;
    return bounds().marginsRemoved(contentInset_).width() /
           std::max<double>(1, static_cast<double>(tabButtons_.size()));
}

// At page 1.5, with tabs of 100 and an indicator of 40, x is 150 + 30 = 180. In a strip 44 high
// the line starts at 41 and leaves 1 free below it.
void NTabBar::placeIndicator() {
    const double tab = tabWidth();
    const double height = strip_->bounds().height();
    const double width = indicatorWidth_ > 0 ? indicatorWidth_ : tab;
    indicatorView_->setHidden(tabButtons_.empty());
    if (indicatorView_->image().isNull())
        indicatorView_->setFrame(
            {indicatorPage_ * tab + (tab - width) / 2, height - IndicatorHeight - 1, width, IndicatorHeight});
    else
        indicatorView_->setFrame({indicatorPage_ * tab, 0, tab, height});
}

void NTabBar::layoutSubviews() {
    auto area = bounds().marginsRemoved(contentInset_);
    if (titleView_) {
        titleView_->setFrame({area.topLeft(), QSizeF(area.width(), titleView_->frame().height())});
        area.setTop(titleView_->frame().bottom());
    }
    // Must come before placeIndicator, which reads the strip's height. The background ignores the
    // side insets and spans the bar's full width.
    strip_->setFrame(area);
    backgroundView_->setFrame(extendsBackground_ ? bounds()
                                                 : QRectF(0, area.top(), bounds().width(), area.height()));
    const double width = tabWidth();
    double x = 0;
    for (const auto &button : tabButtons_)
        button->setFrame({std::exchange(x, x + width), 0, width, area.height() - IndicatorHeight});
    // Rounded down, so that a sum of fractional widths just above the strip's width does not make
    // it scroll.
    strip_->setContentSize({std::floor(x), area.height()});
    placeIndicator();
}

// The top edge stays and the bottom moves: a bar of 44 with a title of 30 becomes 74, and 64 once
// a title of 20 replaces it. The view needs its height beforehand, as the bar grows by what it has
// now.
void NTabBar::setTitleView(ViewPtr view) {
    if (view == titleView_)
        return;
    auto place = frame();
    if (titleView_) {
        place.adjust(0, 0, 0, -titleView_->frame().height());
        titleView_->removeFromSuperview();
    }
    titleView_ = std::move(view);
    if (titleView_) {
        place.adjust(0, 0, 0, titleView_->frame().height());
        addSubview(titleView_);
    }
    setFrame(place);
    setNeedsLayout();
}

void NTabBar::setContentInset(const QMarginsF &inset) {
    contentInset_ = inset;
    setNeedsLayout();
}

void NTabBar::setTabTitleFontSize(double size) {
    fontSize_ = size;
    dressButtons();
}

void NTabBar::setTabTitleColors(const QColor &normal, const QColor &selected) {
    normalColor_ = normal;
    selectedColor_ = selected;
    dressButtons();
}

void NTabBar::setIndicatorWidth(double width) {
    indicatorWidth_ = width;
    setNeedsLayout();
}

void NTabBar::setIndicator(const QColor &color, const UIImage &image) {
    // Leaves one column in the middle to stretch: a picture 21 wide keeps 10 at each side, one 20
    // wide keeps 10 and 9.
    const double cap = std::floor(image.size().width() / 2);
    indicatorView_->setImage(image.isNull() ? image
                                            : image.resizable({cap, 0, image.size().width() - cap - 1, 0}));
    indicatorView_->setBackground(image.isNull() ? QBrush(color) : QBrush());
    setNeedsLayout();
}

void NTabBar::setBarBackground(const QColor &color, const UIImage &image) {
    backgroundView_->setBackgroundImage(image);
    backgroundView_->setBlurredBackgroundColor(color);
}

void NTabBar::setExtendBarBackgroundToEdge(bool extend) {
    extendsBackground_ = extend;
    setNeedsLayout();
}
