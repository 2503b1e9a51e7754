#include "library/records/ConcreteMediaItem.h"

bool ConcreteMediaItem::isEqual(const MediaItem &other) const {
    if (!dynamic_cast<const ConcreteMediaItem *>(&other) || !MediaItem::isEqual(other))
        return false;
    if (other.locationType() == LocationType::MediaLibrary)
        return identifier() == other.identifier();
    // The tracks of a cue sheet share one file.
    return !other.isLocalFile() || (url() == other.url() && track() == other.track());
}
