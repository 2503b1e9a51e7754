#pragma once

#include "platform/core/Notice.h"

namespace Notices {
// A music video begins (true) or its screen leaves. Meanwhile the media keys don't reach the music.
inline constexpr Notice<bool> MVPlayerStatusChangedNotification{u"MVPlayerStatusChangedNotification"};
} // namespace Notices
