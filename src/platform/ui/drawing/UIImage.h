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

    static UIImage named(const QString &name); // of the application's pictures; "@2x" files by the plain name
    static UIImage fromFile(const QString &path);
    static UIImage draw(QSizeF size, const std::function<void(QPainter &)> &drawing, double scale = 1);

    [[nodiscard]] bool isNull() const { return !picture_; }
    [[nodiscard]] QSizeF size() const;
    [[nodiscard]] double scale() const;
    [[nodiscard]] QImage pixels() const;

    // Stretches only between the caps when painted larger.
    [[nodiscard]] UIImage resizable(const QMarginsF &caps) const;
    void paint(QPainter &painter, const QRectF &rect) const;

    bool operator==(const UIImage &other) const = default; // the same picture object

private:
    struct Picture;
    std::shared_ptr<const Picture> picture_;
};
