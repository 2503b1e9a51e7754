/*
 * Lays out a search field between two groups of buttons and passes on what happens in each. The
 * owner swaps both groups at once with setButtons, which builds new buttons and colours them from
 * the colours kept in colors_. Layout then gives the field whatever width the buttons leave.
 */
#include "library-screens/songs/SongListHeaderBar.h"

#include "foundation/device/DeviceFacts.h"
#include "library-screens/NamedButton.h"
#include "platform/core/Bundle.h"
#include "ui-kit/entries/SearchField.h"

void SongListHeaderBar::init() {
    UIView::init();
    searchEntry_ = add<SearchField>({0, 0, 100, 30}, Bundle::text("Search Note"));
    searchEntry_->element().delegate = weak(this);
}

void SongListHeaderBar::replace(Buttons &buttons, const std::vector<Button> &descriptions) {
    // The old buttons leave the view as well as the vector; otherwise they would stay visible
    // beneath the new ones.
    for (const auto &button : std::exchange(buttons, {}))
        button->removeFromSuperview();
    for (const auto &description : descriptions) {
        const auto button = add<NamedButton>({}, description.title);
        if (description.picture)
            button->setImage(UIImage::named(description.picture));
        else
            button->setTitle(description.title);
        button->titleLabel().setFont(systemFont(14));
        // The action is copied into the handler, so the descriptions need not outlive this call.
        button->addTarget(weak(this), [action = description.action](UIControl &sender) {
            action(static_cast<UIButton &>(sender));
        });
        buttons.push_back(button);
    }
}

void SongListHeaderBar::setButtons(const std::vector<Button> &left, const std::vector<Button> &right) {
    replace(left_, left);
    replace(right_, right);
    // New buttons have no colours of their own yet, so the last ones set are applied again.
    setColors(colors_);
}

void SongListHeaderBar::setColors(const SkinColors &colors) {
    colors_ = colors;
    setBackground(colors.ground);
    searchEntry_->setColors(colors);
    for (const auto *side : {&left_, &right_})
        for (const auto &button : *side) {
            button->setTitleColor(colors.accent);
            button->setTitleColor(colors.text, ControlState::Highlighted);
            if (!button->image().isNull())
                button->setImage(button->image().tinted(colors.accent));
        }
}

bool SongListHeaderBar::isSearching() const {
    return searchEntry_->textField().isFirstResponder();
}

void SongListHeaderBar::endSearch() {
    if (isSearching())
        searchEntry_->resignFirstResponder();
}

void SongListHeaderBar::layoutSubviews() {
    constexpr double Margin = 6;
    constexpr double ButtonWidth = 40;
    double left = deviceFacts().isPad ? 14 : Margin;
    double right = bounds().width() - left;
    for (const auto &button : left_)
        button->setFrame({std::exchange(left, left + ButtonWidth), 3, ButtonWidth, 44});
    // The right group is placed from the edge inwards, so its first button is the outermost. On a
    // pad 700 wide with two buttons left and three right, left ends at 94 and right at 566, and
    // the field runs from 100 to 560.
    for (const auto &button : right_)
        button->setFrame({right -= ButtonWidth, 3, ButtonWidth, 44});
    // When the buttons leave no room the width stops at zero instead of turning negative.
    searchEntry_->setFrame({left + Margin, 10, std::max(0.0, right - left - 2 * Margin), 30});
}
