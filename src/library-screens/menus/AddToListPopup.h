#pragma once

#include "library/records/MediaItem.h"
#include "platform/core/Deferred.h"

#include <QRectF>

class UIView;

// The popup behind a row's mark "add to a list": the user's own lists and a new one. It points at a rectangle
// of a view, and keeps the songs that it was opened for, which need not be in the library yet.
void showAddToListPopup(const QList<MediaItemPtr> &songs, const QRectF &anchor, UIView &in,
                        Deferred<> added = {});
