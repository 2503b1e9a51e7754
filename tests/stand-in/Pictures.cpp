/*
 * Paints landscapes, patterns and silhouettes from a number and serves them as JPEG. The seed
 * picks the palette and starts the random generator, and for covers it also picks the motif. A
 * canvas lays down the sky first, then one motif paints over it from back to front, and the
 * finished image is taken out once. Request paths carry seed and size, so nothing needs to be
 * stored between requests.
 */
#include "stand-in/Pictures.h"

#include "stand-in/StandInService.h"

#include <QBuffer>
#include <QPainter>
#include <QPainterPath>
#include <QRegularExpression>
#include <random>

namespace stand_in {
namespace {

struct Palette {
    QRgb sky, horizon, light, land;
};

// Eleven palettes against five motifs: covers repeat a pairing only after 55 seeds. Changing the
// order or number of entries recolours existing seeds.
constexpr Palette Palettes[] = {
    {0x35306b, 0xf58f6c, 0xffe3a3, 0x231c45}, {0x0f4c75, 0x8fd6d2, 0xfff6dc, 0x0a2c47},
    {0xe9687a, 0xffd29d, 0xfffaf0, 0x6b2d52}, {0x0b1736, 0x3f5fa8, 0xf4f0d9, 0x070d22},
    {0x5fa8a0, 0xf2ebc4, 0xf2805a, 0x1f4a48}, {0x7a5cc4, 0xf7b2cf, 0xfff3e6, 0x34245e},
    {0xd9622b, 0xf7cf6b, 0xfff8e1, 0x54261a}, {0x7fb4e0, 0xeaf4f7, 0xffcf6e, 0x2b4a73},
    {0x16302b, 0x6fa56b, 0xf0f2b6, 0x0b1c19}, {0x22223b, 0xc2567a, 0xffc6a8, 0x14131f},
    {0x2a9db5, 0xffe0b5, 0xff7b6b, 0x12506b},
};

QColor mixed(QColor from, QColor to, double share) {
    const auto part = [&](int a, int b) { return int(a + (b - a) * share); };
    return {part(from.red(), to.red()), part(from.green(), to.green()), part(from.blue(), to.blue())};
}

// Paints in hundredths of the picture's height.
class Canvas {
public:
    // The unsigned cast keeps the palette index in range for negative seeds. Height is always 100
    // units and the width follows from the shape: 960x400 is 240 units wide.
    Canvas(int seed, QSize size)
        : picture_(size, QImage::Format_RGB32),
          painter_(&picture_),
          colours_(Palettes[unsigned(seed) % std::size(Palettes)]),
          width_(100.0 * size.width() / size.height()),
          chance_(unsigned(seed)) {
        painter_.setRenderHint(QPainter::Antialiasing);
        painter_.scale(size.height() / 100.0, size.height() / 100.0);
        painter_.setPen(Qt::NoPen);
        QLinearGradient sky(0, 0, 0, 75);
        sky.setStops({{0, colours_.sky}, {1, colours_.horizon}});
        // A new QImage has undefined pixels, so the sky must cover all of it; the extra unit
        // allows for rounding at the edges.
        painter_.fillRect(QRectF(0, 0, width_ + 1, 101), sky);
    }

    QImage finished() {
        // Painting has to end before the image is handed over; this canvas cannot be drawn on
        // afterwards.
        painter_.end();
        return picture_;
    }

    void hills() {
        sun({between(0.25, 0.75) * width_, between(34, 46)}, between(12, 18));
        // From back to front: the ridges sit around 56, 67, 78 and 89, each covering the foot of
        // the one before.
        for (int layer = 0; layer < 4; ++layer) {
            const double phase = between(0, 6), length = between(14, 26), height = between(3, 6);
            ridge(layer, 1,
                  [&](double x) { return 56 + layer * 11 + height * std::sin(x / length + phase); });
        }
    }

    void mountains() {
        for (int star = 0; star < width_ / 3; ++star)
            disc({between(0, width_), between(0, 45)}, between(0.15, 0.45), colours_.light, 0.8);
        sun({between(0.2, 0.8) * width_, between(20, 28)}, 8);
        for (int layer = 0; layer < 4; ++layer) {
            bool peak = layer % 2;
            // The heights are asked for from left to right, once per point, so flipping peak makes
            // summits and valleys alternate.
            ridge(layer, between(14, 22),
                  [&](double) { return 54 + layer * 12 - (peak = !peak) * between(7, 18); });
        }
    }

    void sea() {
        const double middle = between(0.35, 0.65) * width_;
        sun({middle, 52}, 19);
        QLinearGradient water(0, 60, 0, 100);
        water.setStops({{0, mixed(colours_.horizon, colours_.land, 0.55)}, {1, colours_.land}});
        // The sun reaches down to 71, so the water has to be painted after it to cut it off at 60.
        painter_.fillRect(QRectF(0, 60, width_ + 1, 41), water);
        for (int row = 0; row < 8; ++row) {
            const double half = between(13, 19) - row * 1.5;
            painter_.setBrush(withAlpha(colours_.light, 0.8 - row * 0.08));
            painter_.drawRoundedRect(QRectF(middle - half + between(-3, 3), 62.5 + row * 4.2, 2 * half, 1.4),
                                     0.7, 0.7);
        }
    }

    void city() {
        sun({between(0.2, 0.8) * width_, between(24, 34)}, 11);
        for (int layer = 0; layer < 3; ++layer) {
            for (double x = -2; x < width_;) {
                const QRectF house(x, 42 + layer * 13 + between(0, 20), between(8, 14), 60);
                // The extra 0.3 hides the seam to the next house, which begins exactly where this
                // one ends.
                painter_.fillRect(house.adjusted(0, 0, 0.3, 0), land(layer + 1));
                // Only the front row has windows. A house 10 wide gets two columns, 1.8 and 4.8
                // from its left side.
                for (double y = house.top() + 3; layer == 2 && y < 98; y += 4)
                    for (double left = x + 1.8; left < house.right() - 2.4; left += 3)
                        if (between(0, 1) < 0.4)
                            painter_.fillRect(QRectF(left, y, 1.3, 1.8), colours_.light);
                x = house.right();
            }
        }
    }

    void rings() {
        const QPointF centre(between(0.3, 0.7) * width_, between(35, 65));
        // Largest first, or it would cover the smaller ones. Ring 4 is pure horizon colour and
        // ring 1 pure light.
        for (int ring = 7; ring > 0; --ring)
            disc(centre + QPointF(ring, ring) * 1.2, ring * 8.5,
                 ring > 3 ? mixed(colours_.horizon, colours_.land, (ring - 4) / 3.5)
                          : mixed(colours_.light, colours_.horizon, (ring - 1) / 3.0),
                 1);
    }

    void figure() {
        const double middle = width_ / 2;
        for (int spot = 0; spot < 14; ++spot)
            disc({between(0, width_), between(0, 80)}, between(3, 10), colours_.light, between(0.06, 0.2));
        sun({middle, 44}, 29);
        // Body, neck, head and hair share this brush, so they merge into one silhouette before the
        // bright disc.
        painter_.setBrush(QColor(colours_.land));
        painter_.drawEllipse(QPointF(middle, 104), 33, 33);
        painter_.drawRect(QRectF(middle - 5.5, 55, 11, 20));
        painter_.drawEllipse(QPointF(middle, 44), 13, 16);
        if (const double hair = between(0, 3); hair < 1) {
            painter_.drawRoundedRect(QRectF(middle - 16.5, 26, 33, 48), 16, 16);
        } else if (hair < 2) {
            painter_.drawEllipse(QPointF(middle, 34), 22, 3.2); // a hat
            painter_.drawRoundedRect(QRectF(middle - 12, 21, 24, 14), 6, 6);
        } else {
            painter_.drawEllipse(QPointF(middle + 1, 35), 14.5, 10);
        }
    }

private:
    // Every call moves the generator on, so an added or reordered call changes the rest of the
    // picture for the same seed. The upper bound is never reached: a remainder of 250 between 34
    // and 46 gives 37.
    double between(double low, double high) { return low + (high - low) * double(chance_() % 1000) / 1000; }
    // Layer 0 is 30 percent land colour and layer 3 all of it, so what is farther away looks
    // hazier.
    QColor land(int layer) const { return mixed(colours_.horizon, colours_.land, 0.3 + layer * 0.7 / 3); }
    static QColor withAlpha(QColor colour, double alpha) {
        colour.setAlphaF(float(alpha));
        return colour;
    }

    void disc(QPointF centre, double radius, QColor colour, double alpha) {
        painter_.setBrush(withAlpha(colour, alpha));
        painter_.drawEllipse(centre, radius, radius);
    }

    void sun(QPointF centre, double radius) {
        QRadialGradient glow(centre, radius * 2.4);
        // The disc covers the glow's inner 1/2.4, so its visible part starts at an alpha of about
        // 0.33 and fades to nothing.
        glow.setStops({{0.3, withAlpha(colours_.light, 0.4)}, {1, withAlpha(colours_.light, 0)}});
        painter_.setBrush(glow);
        painter_.drawEllipse(centre, radius * 2.4, radius * 2.4);
        disc(centre, radius, colours_.light, 1);
    }

    void ridge(int layer, double step, const std::function<double(double)> &heightAt) {
        // Starts and ends outside the picture so that no gap shows at the sides. A step of 1 looks
        // smooth, a wide one gives straight slopes.
        QPainterPath outline({-step, 101});
        for (double x = -step / 2; x < width_ + step; x += step)
            outline.lineTo(x, heightAt(x));
        outline.lineTo(width_ + step, 101);
        painter_.fillPath(outline, land(layer));
    }

    QImage picture_;
    // Must stay below picture_, which it paints on: members are built in this order and destroyed
    // in reverse.
    QPainter painter_;
    const Palette colours_;
    const double width_;
    std::mt19937 chance_;
};

QString pathOf(const char *kind, int seed, QSize size) {
    return QString("/%1/%2_%3x%4.jpg").arg(kind).arg(seed).arg(size.width()).arg(size.height());
}

StandInService::Handler painted(QImage (*paint)(int, QSize)) {
    return [paint](Call &call) {
        // Sizes run from 1 to 9999, so an empty picture cannot be asked for. The pattern has to
        // fit what pathOf() writes, such as /covers/701_300x300.jpg.
        static const QRegularExpression name(R"(/(\d+)_([1-9]\d{0,3})x([1-9]\d{0,3})\.jpg$)");
        const auto parts = name.match(call.path);
        if (!parts.hasMatch())
            return notFound();
        const QSize size(parts.captured(2).toInt(), parts.captured(3).toInt());
        return bytes(encoded(paint(parts.captured(1).toInt(), size)), "image/jpeg");
    };
}

const bool ArePicturesAdded = StandInService::addPaths([](StandInService &service) {
    service.serve("/covers/", painted(cover));
    service.serve("/portraits/", painted(portrait));
    service.serve("/singerpic/", [](Call &call) {
        // Text that is no number becomes singer 0, so this handler has a picture for any path.
        const int singer = call.path.section('/', -1).section('_', 0, 0).toInt();
        return bytes(encoded(portrait(singer, {208, 208})), "image/jpeg");
    });
});

} // namespace

QImage cover(int seed, QSize size) {
    constexpr std::array Motifs = {&Canvas::hills, &Canvas::sea, &Canvas::mountains, &Canvas::rings,
                                   &Canvas::city};
    Canvas canvas(seed, size);
    (canvas.*Motifs[unsigned(seed) % Motifs.size()])();
    return canvas.finished();
}

QImage portrait(int seed, QSize size) {
    Canvas canvas(seed, size);
    canvas.figure();
    return canvas.finished();
}

QByteArray encoded(const QImage &picture, const char *format) {
    QBuffer file;
    // save() opens the buffer itself. Its result is dropped: a format that Qt cannot write leaves
    // the bytes empty.
    picture.save(&file, format, 90);
    return file.data();
}

QString coverPath(int seed, QSize size) {
    return pathOf("covers", seed, size);
}

QString portraitPath(int seed, QSize size) {
    return pathOf("portraits", seed, size);
}

} // namespace stand_in
