#pragma once

#include "platform/ui/drawing/UIImage.h"

#include <QColor>
#include <span>
#include <vector>

// A picture as a scene's canvas reads it: its light, and smaller copies of that (mipmaps).
class SceneTexture {
public:
    SceneTexture() = default;
    explicit SceneTexture(const UIImage &image, QSize pixels = {512, 512});

    [[nodiscard]] const QImage &levelFor(double width) const; // the smallest that has so many pixels
    [[nodiscard]] QRgb at(double across, double down) const;  // both from 0 to 1

private:
    std::vector<QImage> levels_;
};

// A software rasteriser with additive blending, for hundreds of sprites in a frame: QPainter has no fast way
// to scale, tint and add a picture. Lengths are points, and y grows upwards.
class SceneCanvas {
public:
    void clear(QSizeF size, double scale); // to black; allocates only for a new size
    [[nodiscard]] const QImage &image() const { return image_; }
    [[nodiscard]] double scale() const { return scale_; }

    // The tint's alpha dims the light.
    void addSprite(const SceneTexture &texture, QPointF centre, double size, const QColor &tint);
    // From y = from to y = to, over which the texture is read from the depth fromDown to the depth toDown.
    struct Bar {
        double x, width;
        double from, to;
        double fromDown = 0, toDown = 0;
    };
    void addBar(const Bar &bar, const SceneTexture *texture, double alpha); // null: white
    // Through points that go from left to right; the texture runs along it.
    void addStrip(std::span<const QPointF> points, double thickness, const SceneTexture &texture,
                  double alpha);

private:
    [[nodiscard]] double rowOf(double y) const { return image_.height() - y * scale_; }
    [[nodiscard]] QRgb *row(int index) { return pixels_ + qsizetype(index) * image_.width(); }
    void addColumn(int column, double top, double bottom, QRgb light);

    QImage image_;
    QRgb *pixels_ = nullptr;
    double scale_ = 1;
    std::vector<int> columns_; // of a sprite's texture, for each pixel across
    std::vector<QRgb> line_;   // one row of a sprite
};
