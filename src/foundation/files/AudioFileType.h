#pragma once

#include <QString>

// What an audio file really is: "WMA", "M4A" or "APE" when its first bytes say so, else its extension.
[[nodiscard]] QString FileExt(const QString &path);

// The path's extension as written, without the dot.
[[nodiscard]] QString pathExtension(const QString &path);
