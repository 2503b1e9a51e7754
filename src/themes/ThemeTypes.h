#pragma once

// Where a skin or a background comes from. The numbers are stored in the settings.

enum class SkinType { BuiltIn = 0, Downloaded = 1 }; // any other number counts as downloaded
enum class BackgroundType { BuiltIn = 0, Downloaded = 1, Photo = 2, OfSkin = 3 };
