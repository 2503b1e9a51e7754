/*
 * Boils the many colours of a skin down to one small opaque set. The ground is worked out first,
 * from the mask and the common panel. Text, accent and the other grounds are then blended onto it,
 * so the order inside of() matters. light() is a fixed set that asks no skin.
 */
#include "themes/SkinColors.h"

#include "themes/ThemeManage.h"

namespace {

// The colour as it looks on that ground; a missing one is the ground.
QColor over(const QColor &ground, const QColor &color) {
    if (!color.isValid())
        return ground;
    const auto top = color.toRgb();
    // Alpha 0 keeps the ground and 255 gives the colour itself. White with alpha 128 on black
    // gives 0 + 255 * 128 / 255 = 128.
    const auto mix = [&](int below, int above) { return below + (above - below) * top.alpha() / 255; };
    return {mix(ground.red(), top.red()), mix(ground.green(), top.green()), mix(ground.blue(), top.blue())};
}

bool looksDark(const QColor &color) {
    return qGray(color.rgb()) < 140;
}

} // namespace

bool looksDark(const QColor &color, const QColor &ground) {
    // The one-argument form ignores alpha, so the colour is blended first.
    return looksDark(over(ground, color));
}

SkinColors SkinColors::current() {
    // The temporary pointer keeps the theme alive until of() returns, even if another skin becomes
    // current meanwhile.
    return of(*currentTheme());
}

SkinColors SkinColors::of(const ThemeDescription &theme) {
    const auto &common = theme.commonPanel();
    const auto &rows = theme.songListItemPanel();
    auto mask = theme.backgroundColor();
    // over() hands back its ground as it is when the colour is missing, so this must be opaque
    // already.
    mask.setAlpha(255);

    SkinColors colors;
    colors.ground = over(mask.toRgb(), common.backgroundColor().normalColor);
    colors.isDark = looksDark(colors.ground);
    const auto ink = [&](const QColor &color) {
        // A missing ink would vanish, as over() returns the ground for it; white or black stands
        // in.
        return over(colors.ground, color.isValid() ? color : QColor(colors.isDark ? Qt::white : Qt::black));
    };
    colors.text = ink(rows.titleTextColor().normalColor);
    colors.secondaryText = ink(rows.subTitleTextColor().normalColor);
    colors.accent = ink(common.indicatorColor());
    colors.onAccent = looksDark(colors.accent) ? QColor(Qt::white) : QColor(0x0c1a21);
    colors.warning = QColor(colors.isDark ? 0xff8a8f : 0xc9353f);
    colors.raisedGround = over(colors.ground, theme.cardPanel().backgroundColor().normalColor);
    colors.controlGround = over(colors.ground, theme.cardPanel().controlBackgroundColor().normalColor);
    colors.selectedGround = over(colors.ground, rows.selectedBackgroundColor());
    colors.separator = over(colors.ground, common.separatorColor());
    return colors;
}

SkinColors SkinColors::light() {
    return {.text = QColor(0x165274),
            .secondaryText = QColor(0x66757c),
            .accent = QColor(0x3f7784),
            .onAccent = Qt::white,
            .warning = QColor(0xc9353f),
            .ground = Qt::white,
            .raisedGround = Qt::white,
            .controlGround = QColor(0xeef4f6),
            .selectedGround = QColor(0xdcecf0),
            .separator = QColor(0xcfd2d7)};
}
