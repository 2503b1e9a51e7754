#pragma once

#include "platform/core/Notice.h"

namespace Notices {
// The root frame is in front for the first time, on the pad as on the phone.
inline constexpr Notice<> NotificationMainFrameAppearedFirstly{u"NotificationMainFrameAppearedFirstly"};
} // namespace Notices
