#pragma once

#include "platform/core/Notice.h"

// The dots that point the user to a screen which has something new. The numbers are stored and sent.
enum class NewMarker {
    Backgrounds = 0,
    Settings = 1,
    SoundEffects = 2,
    About = 3,
    Skins = 4,
    Recognition = 6
};

namespace Notices {
inline constexpr Notice<NewMarker> NewMarkers{u"NewMarkers"};       // its screen has something new
inline constexpr Notice<NewMarker> ReadNewMarker{u"ReadNewMarker"}; // its screen has been seen
} // namespace Notices

// Main thread.
[[nodiscard]] bool isMarkerRead(NewMarker marker);
void markAsRead(NewMarker marker); // posts only when it was unread
void markAsNew(NewMarker marker);  // always posts
