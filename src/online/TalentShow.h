#pragma once

#include "platform/core/Notice.h"

namespace Notices {
// The service advertises its partner's show: OnlineMusicManager::isTalentShowEnable has been set.
inline constexpr Notice<> GetTalentShowNotification{u"GetTalentShowNotification"};
} // namespace Notices
