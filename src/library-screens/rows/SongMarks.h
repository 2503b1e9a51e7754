#pragma once

#include "library/records/MediaItem.h"
#include "platform/ui/drawing/UIImage.h"

class ImageCaches;
class SongContentView;
class UIView;

// What the rows of all song lists say of a song in the same way.
namespace SongMarks {

[[nodiscard]] const ImageCaches &icons(); // all loaded, in the current skin

// The badge for lossless or high quality; null for anything less.
[[nodiscard]] UIImage qualityImage(const MediaItem &song);
[[nodiscard]] UIImage qualityImageOfOnlineBitrate(int kilobits);

// Where the song is kept; for an online one, how its download goes.
void showFileStatus(SongContentView &row, const MediaItem &song);
void showFileStatusOfOnlineSong(SongContentView &row, int onlineSongId);

// A large heart rises from the row's own, or a broken one sinks, and fades.
void showCollectedAnimation(const SongContentView &row, UIView &in, bool collected);
void driftHeart(UIView &in, const QRectF &frame, bool collected); // the same, from any place

} // namespace SongMarks
