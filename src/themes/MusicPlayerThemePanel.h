#pragma once

#include "themes/PlayerPanel.h"

// Reads the player panel file of a skin. A file that is missing or has a mistake gives an empty panel.
namespace MusicPlayerThemePanel {

[[nodiscard]] PlayerPanel parseMusicPlayerPanelWithFile(const QString &skinPath);
[[nodiscard]] PlayerPanel loadPlayerPanel(const QByteArray &file, const QString &skinPath);

} // namespace MusicPlayerThemePanel
