/*
 * Reads the XML of a skin within fixed bounds of file size and number range, and hands each
 * element to the caller's callbacks as a SkinElement.
 */
#include "themes/SkinXml.h"

#include "platform/core/WholeFile.h"
#include "platform/ui/drawing/ColorParsing.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>

namespace {
constexpr qint64 LargestFile = 1 << 20;
constexpr double LargestNumber = 8192;
} // namespace

QColor SkinElement::color(const char *attribute) const {
    return colorWithSkinSyntaxText(text(attribute));
}

Application::StatusBarStyle SkinElement::statusBarStyle() const {
    return text("StatusBar") == u"Black" ? Application::StatusBarStyle::Dark
                                         : Application::StatusBarStyle::Light;
}

QByteArray readSkinFile(const QString &path) {
    const QFileInfo file(path);
    // A file of exactly 1 << 20 = 1048576 bytes is still read.
    return file.isFile() && file.size() <= LargestFile ? readWhole(path) : QByteArray();
}

QString parseSkinXml(const QByteArray &bytes, const std::function<void(const SkinElement &)> &elementBegins,
                     const std::function<void()> &panelEnds) {
    QXmlStreamReader reader(bytes);
    // With this off, a prefix without a declaration is no mistake, and qualifiedName() is the name
    // as written.
    reader.setNamespaceProcessing(false);
    // An error, also one raised below, makes atEnd() true and so ends the loop. What the callbacks
    // did before it stands.
    while (!reader.atEnd()) {
        reader.readNext();
        if (reader.isDTD() && !reader.entityDeclarations().isEmpty())
            reader.raiseError(QStringLiteral("A skin declares no entities."));
        else if (reader.isStartElement())
            elementBegins({reader.qualifiedName().toString(), reader.attributes()});
        else if (reader.isEndElement() && reader.qualifiedName() == u"Panel")
            panelEnds();
    }
    return reader.hasError() ? reader.errorString() : QString();
}

double leadingNumber(const QString &text) {
    static const QRegularExpression number(QStringLiteral(R"(^\s*[-+]?(\d+\.?\d*|\.\d+))"));
    // "12.5px" gives 12.5 and "-9000" is held at -8192. No match captures a null string, which
    // converts to 0.
    return std::clamp(number.match(text).captured().toDouble(), -LargestNumber, LargestNumber);
}
