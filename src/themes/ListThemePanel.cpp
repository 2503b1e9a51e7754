/*
 * Answers the colours and pictures of one area, choosing between the skin's own, those of the
 * common panel and the application's. Colours are looked up when asked for, so the common panel
 * has to outlive the panels that point to it. A picture that the skin lacks is drawn for a dark or
 * a light ground, judged by what this panel shows behind it.
 */
#include "themes/ListThemePanel.h"

#include "look/Pictures.h"
#include "themes/SkinColors.h"
#include "themes/ThemeUtil.h"

namespace {

QColor averageColor(const QImage &picture) {
    // The first step thins the picture out quickly, so the smooth blending into one pixel has just
    // 256 pixels to work on.
    return picture.scaled(16, 16)
        .scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .pixelColor(0, 0);
}

} // namespace

QColor ListThemePanel::indicatorColor() const {
    return colors_.indicator.isValid() || !commonTheme_ ? colors_.indicator : commonTheme_->indicatorColor();
}

QColor ListThemePanel::separatorColor() const {
    return colors_.separator.isValid() || !commonTheme_ ? colors_.separator : commonTheme_->separatorColor();
}

UIImage ListThemePanel::listImage(const QString &name) const {
    return ThemeUtil::imageForList(name, skinRootPath_);
}

UIImage ListThemePanel::drawnImage(const QString &name) const {
    // The ground is set on the common panel, so a panel that has one must ask there; its own would
    // still be white.
    const auto &behind = commonTheme_ ? commonTheme_->skinGround_ : skinGround_;
    const QImage picture = backgroundImage().pixels(); // hides the colour
    const QColor ground = picture.isNull() ? backgroundColor().normalColor : averageColor(picture);
    const bool isDark = looksDark(ground, behind);
    return Pictures::named(name, isDark ? Pictures::Ground::Dark : Pictures::Ground::Light);
}

UIImage ListThemePanel::imageWithName(const QString &name) const {
    const auto image = listImage(name);
    return image.isNull() ? drawnImage(name) : image;
}

UIImage ListThemePanel::sendImageAtPostAdvanced() const {
    // The skin's file and the application's picture have different names here, so imageWithName()
    // can't serve.
    const auto image = listImage("btn_send");
    return image.isNull() ? drawnImage("btn_send_normal") : image;
}

void ListThemePanel::addOptionalColor(const QColor &color) {
    if (color.isValid())
        colors_.optionalColors.append(color);
}

void ListThemePanel::fillUndefinedColors() {
    const std::pair<Role, StatusColors> defaults[] = {
        {&Colors::background, {{246, 250, 246}, {244, 253, 254}}},
        {&Colors::topBar, {{240, 246, 248}, {}}},
        {&Colors::bottomBar, {{200, 209, 211}, {}}},
        {&Colors::subBar, {{53, 108, 128}, {}}},
        {&Colors::titleText, {{63, 119, 133}, {27, 59, 67}}},
        {&Colors::subTitleText, {{204, 231, 242}, {255, 255, 255}}},
        {&Colors::contentText, {{22, 82, 116}, {22, 82, 116}}},
        {&Colors::additionalText, {{172, 172, 172}, {172, 172, 172}}},
    };
    // own() returns a pair that is present, even one with invalid colours, so only absent pairs
    // are filled. Afterwards this panel no longer asks the common one for its indicator or
    // separator, as both are valid.
    for (const auto &[role, pair] : defaults)
        colors_.*role = own(role, pair);
    if (!colors_.indicator.isValid())
        colors_.indicator = {63, 119, 132};
    if (!colors_.separator.isValid())
        colors_.separator = {207, 210, 215};
}
