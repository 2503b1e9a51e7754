#pragma once

#include "platform/core/Notice.h"

// The user has changed the profile. A new picture lies in the user's folder as "avatar.jpg".
namespace Notices {
inline constexpr Notice<> NotificationUserAvatarChanged{u"NotificationUserAvatarChanged"};
inline constexpr Notice<> NotificationUserNickNameChanged{u"NotificationUserNickNameChanged"};
} // namespace Notices
