#pragma once

#include "platform/core/Notice.h"

#include <QSizeF>

// What a keyboard on the screen says of itself, with its size.
// A desktop's keyboard covers nothing and is silent.
namespace Notices {
inline constexpr Notice<QSizeF> KeyboardWillShow{u"UIKeyboardWillShowNotification"};
inline constexpr Notice<QSizeF> KeyboardWillChangeFrame{u"UIKeyboardWillChangeFrameNotification"};
inline constexpr Notice<QSizeF> KeyboardWillHide{u"UIKeyboardWillHideNotification"};
} // namespace Notices
