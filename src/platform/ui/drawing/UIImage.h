#pragma once

#include <QImage>
#include <QMarginsF>
#include <QRectF>
#include <QSizeF>
#include <functional>
#include <memory>

class QPainter;

// A picture as a value, measured in points. A null one shows nothing and is harmless everywhere.
class UIImage {
public:
    UIImage() = default;
    explicit UIImage(const QImage &pixels, double scale = 1);

    // One of the application's pictures, with or without its extension. They come from the floor above.
    static UIImage named(const QString &name);
    static void setSourceOfNamed(UIImage (*source)(const QString &name));

    static UIImage fromFile(const QString &path, const QString &text = {}); // see saying
    static UIImage draw(QSizeF size, const std::function<void(QPainter &)> &drawing, double scale = 1);
    // A picture that is sharp at any scale: it is drawn when it is painted, on any thread, for the size at
    // which it is painted. Its pixels() have scale 2.
    using Drawing = std::function<void(QPainter &, QSizeF)>;
    static UIImage scalable(QSizeF size, Drawing drawing);

    [[nodiscard]] bool isNull() const { return !picture_; }
    [[nodiscard]] QSizeF size() const;
    [[nodiscard]] double scale() const;
    [[nodiscard]] QImage pixels() const;

    // Stretches only between the caps when painted larger. A scalable picture needs none.
    [[nodiscard]] UIImage resizable(const QMarginsF &caps) const;
    // The same picture with another size, no less sharp.
    [[nodiscard]] UIImage resized(QSizeF size) const;
    // The same shape in one colour.
    [[nodiscard]] UIImage tinted(const QColor &color) const;
    // The same with what it says to those who can't see it. These three keep that; an ornament says nothing.
    [[nodiscard]] UIImage saying(const QString &text) const;
    [[nodiscard]] QString text() const;

    void paint(QPainter &painter, const QRectF &rect) const;

    bool operator==(const UIImage &other) const = default; // the same picture object

private:
    struct Picture;
    std::shared_ptr<const Picture> picture_;
};
