/*
 * Feeds arbitrary bytes to the skin parsers, using the same input once as the theme's description
 * and once as the player panel's. Whatever comes out must satisfy require(), which aborts so that
 * the fuzzer records the input; input that is merely refused has to leave usable defaults.
 */
#include "support/Fuzz.h"

#include "platform/core/Bundle.h"
#include "themes/MusicPlayerThemePanel.h"
#include "themes/SkinColors.h"
#include "themes/ThemeDescription.h"

#include <QGuiApplication>
#include <cmath>
#include <cstdlib>

const char *const FuzzSamples = "";

namespace {

void require(bool holds) {
    if (!holds)
        std::abort();
}

void check(const SkinControl &control) {
    // The far corner takes in position and size at once. NaN fails too, as no comparison with it
    // holds.
    for (const auto &frame : {control.portraitFrame, control.landscapeFrame})
        require(QRectF(-1e5, -1e5, 2e5, 2e5).contains(frame.bottomRight()) && frame.size().isValid());
    // One sum tests everything: an infinite or NaN anchor spoils it, and so does a rotation of
    // zero degrees. An anchor of (0.5, 0.5) with 2 degrees gives 1 + 180.
    for (const auto &rotation : {control.transform, control.animation})
        require(!rotation || std::isfinite(rotation->anchor.manhattanLength() + 360 / rotation->degrees));
}

// Fonts need an application.
void start() {
    // Static because QGuiApplication keeps referring to the count and the arguments for as long as
    // it lives, which here is until the process ends.
    static int count = 1;
    static char name[] = "fuzz";
    static char *arguments[] = {name, nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    new QGuiApplication(count, arguments);
    Bundle::setLanguage("zh-Hans");
}

} // namespace

// Whatever the two files of a skin hold, screens get colours to paint with and numbers to lay out by.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    // Only the first input sets up the application; later ones share it.
    if (!qGuiApp)
        start();
    const QByteArray bytes(reinterpret_cast<const char *>(data), static_cast<qsizetype>(size));

    const ThemeDescription theme("Day", SkinType::BuiltIn, bytes);
    const auto colors = SkinColors::of(theme);
    for (const auto &color : {colors.text, colors.accent, colors.ground, colors.selectedGround})
        require(color.isValid() && color.alpha() == 255);

    for (const auto &page : MusicPlayerThemePanel::loadPlayerPanel(bytes, theme.themeRootPath()).pages) {
        std::ranges::for_each(page.icons, check);
        std::ranges::for_each(page.covers, check);
        std::ranges::for_each(page.texts, check);
        std::ranges::for_each(page.buttons, check);
        if (page.gauge)
            check(*page.gauge);
        if (page.lyric)
            check(*page.lyric);
    }
    return 0;
}
