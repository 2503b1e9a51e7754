#pragma once

#include "look/Pictures.h"

// The picture that a row of the table describes; the table's head explains the words. A recipe with a mistake
// gives a warning and no picture.
[[nodiscard]] UIImage pictureFromRecipe(const QString &recipe, Pictures::Ground ground);
