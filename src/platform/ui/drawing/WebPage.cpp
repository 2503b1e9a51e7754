/*
 * Turns the bytes of a fetched page into a rich text document that can be laid out, painted and
 * searched for links. The layout asks loadResource for pictures; one from the net is blank at
 * first and is put into pictures_ when it arrives. Its arrival lays nothing out: it sets
 * picturesChanged_ and calls pictureArrived_, and the next fitTo takes it into the layout. So
 * whoever hears of a picture has to call fitTo again, even with the same width.
 */
#include "platform/ui/drawing/WebPage.h"

#include "platform/core/Bundle.h"
#include "platform/core/PictureLimit.h"
#include "platform/core/TextEncoding.h"
#include "platform/ui/drawing/ImageDecoding.h"
#include "platform/ui/drawing/ImageLoad.h"
#include "platform/ui/drawing/Text.h"

#include <QAbstractTextDocumentLayout>
#include <QPainter>
#include <QRegularExpression>
#include <QTextBlock>

namespace {

constexpr double Margin = 14;
constexpr int MostPictures = 200;
constexpr qint64 MostPixels = 150'000'000; // of all pictures together
constexpr double HighestPicture = 16000;   // in points; all of them together leave the page below 8 million
constexpr qsizetype HeadLength = 2048;     // in which a page names its character set

QString textOf(const QByteArray &body, const QByteArray &contentType) {
    // The content type stands before the body, so a character set named there wins over one in the
    // page itself. Latin-1 gives each byte one character, so a body in an unknown encoding can be
    // searched too.
    const auto named =
        QRegularExpression(R"(charset\s*=\s*["']?([\w-]+))", QRegularExpression::CaseInsensitiveOption)
            .match(QString::fromLatin1(contentType + ' ' + body.left(HeadLength)));
    const auto text = named.hasMatch() ? decodedText(body, named.captured(1).toLatin1()) : QString();
    // UTF-8 serves when no character set is named, and also when decodedText gives null for the
    // one that is.
    return text.isNull() ? QString::fromUtf8(body) : text;
}

// The document would add a picture that follows a paragraph to its last line, and make that as high.
QString withPicturesApart(QString html) {
    return html.replace(QRegularExpression(R"((</(?:p|h\d|div)>\s*)(<img\b[^<>]*>))",
                                           QRegularExpression::CaseInsensitiveOption),
                        QStringLiteral(R"(\1<p>\2</p>)"));
}

// In place of a picture that isn't there. Given nothing, the document would look for it on the disk.
QImage blank() {
    QImage dot(1, 1, QImage::Format_ARGB32);
    dot.fill(Qt::transparent);
    return dot;
}

} // namespace

WebPage::WebPage(const QUrl &url, const QByteArray &body, const QByteArray &contentType,
                 std::function<void()> pictureArrived)
    : url_(url), pictureArrived_(std::move(pictureArrived)) {
    setUndoRedoEnabled(false);
    setDefaultFont(systemFont(16));
    // The style sheet applies to HTML that is set after it, so it has to come before setHtml.
    setDefaultStyleSheet("a { color: #1a6fc4 }");
    const auto source = textOf(body, contentType);
    if (contentType.toLower().startsWith("text/plain")) {
        setPlainText(source);
    } else {
        setHtml(withPicturesApart(source));
        if (toPlainText().trimmed().isEmpty() && source.contains(u"<script", Qt::CaseInsensitive))
            leaveToBrowser();
    }
    setDocumentMargin(Margin);
}

void WebPage::leaveToBrowser() {
    needsBrowser_ = true;
    // Both texts go in with one call of arg, so a percent sign in the first can't be taken for the
    // place of the second.
    setHtml(QStringLiteral("<br><p align=center>%1</p><p align=center><a href='#'>%2</a></p>")
                .arg(Bundle::text("Page needs a browser"), Bundle::text("Open in browser")));
}

QVariant WebPage::loadResource(int type, const QUrl &name) {
    if (type != ImageResource)
        return QString("");
    // The ratio is set on a copy, and the kept picture stays as it was, so each width gets a ratio
    // of its own. With a text width of 400, 371 points are left: a picture 1484 pixels wide gets
    // the ratio 4 and fills them.
    auto picture = pictureAt(url_.resolved(name));
    if (picture.isNull())
        return blank();
    // One that is wider than the page keeps its pixels, which are then smaller.
    picture.setDevicePixelRatio(std::max({1.0, picture.width() / std::max(1.0, textWidth() - 2 * Margin - 1),
                                          picture.height() / HighestPicture}));
    return picture;
}

QImage WebPage::pictureAt(const QUrl &url) {
    // An address whose picture failed or is still on its way is known too, with null pixels, so it
    // isn't fetched again at each layout.
    if (const auto known = pictures_.constFind(url); known != pictures_.cend())
        return known->pixels;
    if (pictures_.size() >= MostPictures)
        return {};
    auto &picture = pictures_[url];
    if (url.scheme() == u"data") {
        keep(picture, decodeImage(QByteArray::fromBase64(url.path().section(u',', 1).toLatin1())));
    } else if (pictureArrived_ && (url.scheme() == u"http" || url.scheme() == u"https")) {
        picture.load = ImageLoad::start(
            url,
            [this, url](const UIImage &image) {
                // Looked up anew, since pictures added in the meantime may have moved the entries
                // of the hash and left the earlier reference dangling.
                keep(pictures_[url], image);
                picturesChanged_ = true;
                pictureArrived_();
            });
    }
    return picture.pixels;
}

void WebPage::keep(Picture &picture, const UIImage &image) {
    const auto pixels = image.pixels();
    // What is turned away counts as well, and the sum doesn't go down: after 100 million pixels, a
    // picture of 60 million is dropped, and so is a small one after it.
    pixelsKept_ += pixelsOf(pixels.size());
    if (pixelsKept_ <= MostPixels)
        picture.pixels = pixels;
}

void WebPage::fitTo(double width) {
    constexpr double Narrowest = 200; // a view without a size yet would give each letter a line of its own
    width = std::max(width, Narrowest);
    // A new width lays everything out by itself. With the old one, the whole text is marked as
    // changed only if pictures came, so several that arrive between two calls cost one layout.
    if (width != textWidth())
        setTextWidth(width);
    else if (picturesChanged_)
        markContentsDirty(0, characterCount());
    picturesChanged_ = false;
}

void WebPage::paint(QPainter &painter, const QRectF &area) {
    QAbstractTextDocumentLayout::PaintContext context;
    context.clip = area;
    context.palette.setColor(QPalette::Text, Qt::black); // whatever the desktop's colours are
    painter.save();
    painter.setClipRect(area, Qt::IntersectClip);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    documentLayout()->draw(&painter, context);
    painter.restore();
}

QUrl WebPage::linkAt(QPointF point) const {
    const auto link = documentLayout()->anchorAt(point).trimmed();
    return link.isEmpty() ? QUrl() : url_.resolved(QUrl(link));
}

double WebPage::topOfAnchor(const QString &name) const {
    // The first block with that name wins, and an unknown name leads to the top of the page.
    for (auto block = begin(); block.isValid(); block = block.next())
        for (const auto &run : block.textFormats())
            if (run.format.anchorNames().contains(name))
                return documentLayout()->blockBoundingRect(block).top();
    return 0;
}
