/*
 * Draws icons from the glyphs of a bundled font, which is registered when the application object
 * is created. An icon's name is laid out as text, and the outline of the resulting glyph is scaled
 * and filled around the middle of the area.
 */
#include "look/Icons.h"

#include "platform/core/Bundle.h"
#include "platform/core/Warning.h"

#include <QFont>
#include <QFontDatabase>
#include <QGlyphRun>
#include <QGuiApplication>
#include <QPainter>
#include <QTextLayout>
#include <algorithm>

namespace {
constexpr auto IconFont = u"Material Icons";
constexpr int Em = 96;

void addIconFont() {
    // Fonts need a QGuiApplication, so a program with a plain core application skips this.
    if (qobject_cast<QGuiApplication *>(QCoreApplication::instance()))
        QFontDatabase::addApplicationFont(Bundle::pathForResource(QStringLiteral("icons.ttf")));
}

} // namespace
Q_COREAPP_STARTUP_FUNCTION(addIconFont)

QPainterPath glyphOutline(const QString &glyph, double size) {
    QFont font(QString::fromUtf16(IconFont));
    font.setPixelSize(Em);
    font.setHintingPreference(QFont::PreferNoHinting);

    // The font joins the letters of a name into its glyph, as a ligature.
    QTextLayout layout(glyph, font);
    layout.beginLayout();
    layout.createLine();
    layout.endLayout();
    const auto runs = layout.glyphRuns();
    // A name that the font knows shrinks to one glyph; an unknown one stays several and gives an
    // empty path.
    if (runs.size() != 1 || runs[0].glyphIndexes().size() != 1) {
        warn("There is no icon \"%\" in the font %.", {glyph, font.family()});
        return {};
    }
    const auto outline = runs[0].rawFont().pathForGlyph(runs[0].glyphIndexes()[0]);
    // Points are moved first and scaled afterwards: for size 24, (96, -96) becomes (48, -48) and
    // then (12, -12).
    return QTransform::fromScale(size / Em, size / Em).translate(-Em / 2.0, Em / 2.0).map(outline);
}

UIImage iconImage(const QString &glyph, double size, const QColor &color, QSizeF canvas) {
    if (canvas.isEmpty())
        canvas = {size, size};
    return UIImage::scalable(canvas, [=](QPainter &painter, QSizeF area) {
        // The smaller ratio keeps the whole canvas inside the area: 20 by 20 drawn into 40 by 60
        // gives 2.
        const double zoom = std::min(area.width() / canvas.width(), area.height() / canvas.height());
        painter.translate(area.width() / 2, area.height() / 2);
        painter.fillPath(glyphOutline(glyph, size * zoom), color);
    });
}
