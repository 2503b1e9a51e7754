#pragma once

#include "platform/ui/drawing/UIImage.h"

// Decoding on any thread, with no more pixels than it takes to cover so many; the picture keeps its size in
// points. An empty size needs them all, or of a huge photo as many as a bitmap can have. Null when the bytes
// are no picture.
[[nodiscard]] UIImage decodeImage(const QByteArray &bytes, QSize pixelsToCover = {});
[[nodiscard]] UIImage decodeImageFile(const QString &path, QSize pixelsToCover = {});
