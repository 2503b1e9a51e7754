#pragma once

#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/statistics/collectors/SingleStatCollector.h"

// What the user does with the account.
namespace UserStatCollector {

struct AccountPage {
    const char *name;

    void operator()() const {
        SingleStatCollector::showPage(name, "user");
        usageAnalytics().endTimedEvent("user", name);
    }
};
constexpr AccountPage enterLoginPage{"login"};
constexpr AccountPage enterResigerPage{"register"};
constexpr AccountPage enterUserInfoPage{"info"};

struct Attempt {
    const char *what;
    int way = 0;

    void operator()(bool succeed) const {
        SingleStatCollector::collect("user", "issue", what, {.optValue = succeed ? 1 : 2, .optValue2 = way});
    }
};
constexpr Attempt loginByOrvanSucceed{"login", 1};
constexpr Attempt loginByQQSucceed{"login", 2};
constexpr Attempt loginByWeiboSucceed{"login", 3};
constexpr Attempt regiterSucceed{"register"};
constexpr Attempt modifyNickNameSucceed{"modify_nick_name"};
constexpr Attempt modifyGenerSucceed{"modify_gender"};
constexpr Attempt modifyBirthdaySucceed{"modify_birthday"};
constexpr Attempt modifyPasswordSucceed{"modify_pwd"};
constexpr Attempt modifyCoverSucceed{"modify_cover"};
constexpr Attempt modifyAvatarSucceed{"modify_avatar"};

} // namespace UserStatCollector
