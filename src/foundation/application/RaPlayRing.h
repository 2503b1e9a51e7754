#pragma once

#include <QString>

// Short sounds that tell of something, such as the next song when a headset's button was pressed.
namespace RaPlayRing {

// One that comes with the program, by name and extension; a WAV file of that name stands in for any other
// type. False when there is none or it can't be played.
bool playWithName(const QString &name, const QString &type);
bool playWithPath(const QString &path);

} // namespace RaPlayRing
