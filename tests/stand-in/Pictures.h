#pragma once

#include <QImage>

// Pictures that are painted from a number, always the same for the same one.
// They need no fonts and no window.
namespace stand_in {

[[nodiscard]] QImage cover(int seed, QSize size = {500, 500}); // a landscape or a pattern, of any shape
[[nodiscard]] QImage portrait(int seed, QSize size = {500, 500});
[[nodiscard]] QByteArray encoded(const QImage &picture, const char *format = "JPEG");

// Where the stand-in serves them.
[[nodiscard]] QString coverPath(int seed, QSize size = {300, 300});
[[nodiscard]] QString portraitPath(int seed, QSize size = {300, 300});

} // namespace stand_in
