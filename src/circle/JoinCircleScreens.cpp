/*
 * Fills the shared table of screen factories with lambdas, so callers can open circle screens
 * through sharedScreens() alone. The post and user factories ignore their arguments.
 */
#include "circle/JoinCircleScreens.h"

#include "circle/CircleScreens.h"
#include "screen-framework/SharedScreens.h"

void joinCircleScreens() {
    auto &screens = sharedScreens();
    screens.timeline = [](const Timeline &posts) {
        // The cast isn't checked: the number in Timeline has to be one of Content's values, 0 to
        // 3.
        return make<RaMusicCircleTimeLineController>(
            static_cast<RaMusicCircleTimeLineController::Content>(posts.exposedContentType),
            posts.exposedTitle);
    };
    screens.post = [](const QString &, bool, const QString &) {
        return make<RaMusicCirclePostAdvancedController>();
    };
    screens.userHome = [](qint64, const QString &) { return make<RaMusicCircleUserHomeController>(); };
    // Where no posts can be read, there is never any news.
    screens.watchCircleNews = [](double, const Deferred<bool> &) {};
}
