#pragma once

#include "foundation/statistics/collectors/SingleStatCollector.h"

namespace ShareStatCollector {

constexpr SingleStatCollector::Event shareWithQQ{"share", "share", "qq"};
constexpr SingleStatCollector::Event shareWithQQZone{"share", "share", "qzone"};
constexpr SingleStatCollector::Event shareWithQQWebbo{"share", "share", "qq-weibo"};
constexpr SingleStatCollector::Event shareWithSinaWeibo{"share", "share", "sina_weibo"};
constexpr SingleStatCollector::Event shareWithWechat{"share", "share", "wechat"};
constexpr SingleStatCollector::Event shareWithWechatFriendCircle{"share", "share", "wechat-friend"};
constexpr SingleStatCollector::Event shareWithSMS{"share", "share", "sms"};
constexpr SingleStatCollector::Event shareWithEmail{"share", "share", "email"};

// With the three networks that the share editor can also post to.
void shareWithMusicCircle(bool first, bool second, bool third);

} // namespace ShareStatCollector
