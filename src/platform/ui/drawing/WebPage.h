#pragma once

#include <QHash>
#include <QImage>
#include <QTextDocument>
#include <QUrl>
#include <functional>
#include <memory>

class ImageLoad;
class UIImage;

// One HTML page, laid out as rich text. Of all that it refers to it fetches only pictures, and those only
// over HTTP: left to itself, a text document would read any file that the page names.
class WebPage : public QTextDocument {
public:
    // Without anybody to hear of its pictures, the page fetches none.
    WebPage(const QUrl &url, const QByteArray &body, const QByteArray &contentType,
            std::function<void()> pictureArrived);

    // The page can be shown only by a browser, as one that has nothing to show without scripts. It now says
    // so, with one link.
    void leaveToBrowser();
    bool needsBrowser() const { return needsBrowser_; }

    void fitTo(double width);
    void paint(QPainter &painter, const QRectF &area);
    QUrl linkAt(QPointF point) const; // empty where there is none
    double topOfAnchor(const QString &name) const;

protected:
    QVariant loadResource(int type, const QUrl &name) override;

private:
    struct Picture {
        std::shared_ptr<ImageLoad> load = {};
        QImage pixels = {};
    };
    QImage pictureAt(const QUrl &url);
    void keep(Picture &picture, const UIImage &image);

    QUrl url_;
    std::function<void()> pictureArrived_;
    QHash<QUrl, Picture> pictures_;
    qint64 pixelsKept_ = 0;
    bool picturesChanged_ = false;
    bool needsBrowser_ = false;
};
