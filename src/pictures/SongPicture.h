#pragma once

#include "platform/ui/drawing/UIImage.h"

class MediaItem;

// The picture that a path or a marker stands for, no larger than it takes to cover so many pixels, with
// scale 1. It reads and decodes, so it is for background queues; screens ask PictureManager::loadImage.
[[nodiscard]] UIImage decodeSongPicture(const QString &path, const MediaItem &song, QSize pixelsToCover);

// Whether the song's own picture has more pixels than may be read.
[[nodiscard]] bool isOwnPictureTooLarge(const MediaItem &song);
