#pragma once

#include "themes/ThemeTypes.h"

#include <QString>

// The user's choice of skin and background, as the settings keep it. Name and type change together.

template <class Type>
struct ThemeChoice {
    QString name;
    Type type{};

    bool operator==(const ThemeChoice &) const = default;
};
using SkinChoice = ThemeChoice<SkinType>;
using BackgroundChoice = ThemeChoice<BackgroundType>;

namespace ThemeSettings {

[[nodiscard]] SkinChoice skin();
void setSkin(const SkinChoice &choice);

[[nodiscard]] BackgroundChoice background();
void setBackground(const BackgroundChoice &choice);
[[nodiscard]] BackgroundChoice backgroundOfSkin(); // the choice of the skin's own picture

// The start-up checks have deleted a skin, and the user has not been told yet.
[[nodiscard]] bool skinUpdateDelete();
void setSkinUpdateDelete(bool deleted);

} // namespace ThemeSettings
