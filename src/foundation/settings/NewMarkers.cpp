#include "foundation/settings/NewMarkers.h"

#include "foundation/storage/SettingsDictionary.h"

namespace {

constexpr char NewMarkersKey[] = "NewMarkers";

// A bit that is set has been read. That of the sound effects doesn't go by its number.
quint64 bitOfMarker(NewMarker marker) {
    return marker == NewMarker::SoundEffects ? 0x20U : 1U << static_cast<int>(marker);
}

quint64 readMarkers() {
    return sharedSettingsDictionary()->value(NewMarkersKey).toULongLong();
}

} // namespace

bool isMarkerRead(NewMarker marker) {
    return (readMarkers() & bitOfMarker(marker)) != 0;
}

void markAsRead(NewMarker marker) {
    if (isMarkerRead(marker))
        return;
    changeSetting(NewMarkersKey, readMarkers() | bitOfMarker(marker));
    Notices::ReadNewMarker.post(marker);
}

void markAsNew(NewMarker marker) {
    if (isMarkerRead(marker))
        changeSetting(NewMarkersKey, readMarkers() & ~bitOfMarker(marker));
    Notices::NewMarkers.post(marker);
}
