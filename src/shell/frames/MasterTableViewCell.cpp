/*
 * Builds a row's views once in init(), fills them for a given row and skin in show(), and places
 * them in layoutSubviews(). A cell is reused for different rows, so show() sets each image, text
 * and colour afresh, with empty values where a row has none. Whether the mark is hidden is left to
 * the caller, who must set it after each show().
 */
#include "shell/frames/MasterTableViewCell.h"

#include "themes/ThemeManage.h"
#include "ui-kit/cells/ListCellLook.h"

namespace {

constexpr StatusColors TalentShowGround{QColor(0xB1, 0xF0, 0xF0), QColor(0xC2, 0x1D, 0x2E)};
constexpr QColor TalentShowIndicator(255, 23, 20);

// Normal and highlighted.
std::pair<UIImage, UIImage> iconsOf(MasterRow row, const MasterViewPanel &panel) {
    // Without a default, a compiler can warn when a new MasterRow has no icons here. TalentShow
    // leaves by the break and gets two empty images, as its logo takes their place.
    switch (row) {
    case MasterRow::Search:
        return {panel.searchNormalImage(), panel.searchHighlighImage()};
    case MasterRow::My:
        return {panel.mineNormalImage(), panel.mineHighlighImage()};
    case MasterRow::Online:
        return {panel.huntSongsNormalImage(), panel.huntSongsHighlighImage()};
    case MasterRow::Discovery:
        return {panel.discoveryNormalImage(), panel.discoveryHighlighImage()};
    case MasterRow::Download:
        return {panel.downloadNormalImage(), panel.downloadHighlighImage()};
    case MasterRow::TalentShow:
        break;
    }
    return {};
}

} // namespace

void MasterTableViewCell::init() {
    UITableViewCell::init();
    setBackgroundView(make<UIView>(bounds()));
    setSelectedBackgroundView(make<UIView>(bounds()));
    // As a child of the selected background, the bar comes and goes with the selection and needs
    // no code for it.
    indicatorView_ = selectedBackgroundView()->add<UIView>({});
    icon_ = contentView()->add<UIImageView>({});
    title_ = contentView()->add<UILabel>({});
    entryImageView_ = contentView()->add<UIImageView>({});
    markedImageView_ = contentView()->add<UIImageView>({});
    logo_ = contentView()->add<UIImageView>({});
    logo_->setContentMode(ContentMode::Fit);
}

void MasterTableViewCell::show(MasterRow row, bool layoutImageTitleHorizontally) {
    const auto theme = currentTheme();
    const auto &panel = *theme->masterPanel();
    const bool isLogo = row == MasterRow::TalentShow;
    isHorizontal_ = layoutImageTitleHorizontally;

    const auto ground = isLogo ? TalentShowGround : panel.rowBackgroundColor();
    backgroundView()->setBackground(ground.normalColor);
    selectedBackgroundView()->setBackground(ground.highlightColor);
    indicatorView_->setBackground(isLogo ? TalentShowIndicator : theme->subBarPanel().indicatorColor());
    // The empty image clears the logo from a cell that showed TalentShow before.
    logo_->setImage(isLogo ? UIImage::named(QStringLiteral("TalentShow_logo")) : UIImage());

    const auto [icon, highlightedIcon] = iconsOf(row, panel);
    icon_->setImage(icon);
    icon_->setHighlightedImage(highlightedIcon);
    title_->setText(isLogo ? QString() : titleOfMasterRow(row));
    title_->setFont(systemFont(isHorizontal_ ? 17 : 14));
    title_->setAlignment(isHorizontal_ ? Alignment::Left : Alignment::Center);
    setTextColors(*title_, panel.titleTextColor());
    entryImageView_->setImage(panel.arrowNormalImage());
    entryImageView_->setHighlightedImage(panel.arrowHighlighImage());
    entryImageView_->setHidden(!isHorizontal_);
    markedImageView_->setImage(panel.indicatorImage());
    // The arrangement may have changed while the bounds stayed the same, so the layout must be
    // asked for.
    setNeedsLayout();
}

void MasterTableViewCell::layoutSubviews() {
    UITableViewCell::layoutSubviews();
    const double width = bounds().width();
    const double middle = bounds().height() / 2;
    indicatorView_->setFrame({0, 0, 4, bounds().height()});
    logo_->setFrame(bounds());
    // In a row 60 high and 200 wide, the icon spans 18 to 42 vertically, the mark begins at x 160
    // and the arrow at 180.
    if (isHorizontal_) {
        icon_->setFrame({16, middle - 12, 24, 24});
        title_->setFrame({60, middle - 12, 80, 24});
        entryImageView_->setFrame({width - 20, middle - 8, 12, 16});
        markedImageView_->setFrame({width - 40, middle - 6, 12, 12});
    } else {
        // In a row 75 high, the icon ends at 38 and the title runs from 42 to 66. The arrow gets
        // no frame, because show() hid it.
        icon_->setFrame({width / 2 - 12, 14, 24, 24});
        title_->setFrame({0, 42, width, 24});
        markedImageView_->setFrame({width - 18, 8, 12, 12});
    }
}
