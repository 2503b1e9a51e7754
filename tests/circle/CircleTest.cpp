/*
 * Checks the circle's screens, which explain why they are empty and ask the service for nothing,
 * along with the messages kept for each user and the pager for pictures. The screens are shown
 * first without a service and then with one, as the reason they give differs. The kept messages
 * depend on the user id set in the session at the time of the call.
 */
#include "account/Session.h"
#include "circle/CircleScreens.h"
#include "circle/JoinCircleScreens.h"
#include "circle/MusicCirclePhotoPreviewController.h"
#include "circle/RaInfoService.h"
#include "circle/RaPost.h"
#include "online/kernel/ParseDataFromWeb.h"
#include "platform/core/Bundle.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "screen-framework/SharedScreens.h"
#include "stand-in/StandInService.h"
#include "support/Stage.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

class Circle : public Test, protected Stage {
protected:
    Circle() { joinCircleScreens(); }
};

TEST_F(Circle, ItsScreensSayWhyTheyAreEmptyAndAskForNothing) {
    show(sharedScreens().timeline({2, "发现"}));
    EXPECT_TRUE(hand.sees("发现") && hand.sees(Bundle::text("no service set up")));

    const StandInService service;
    const std::pair<ScreenPtr, const char *> screens[] = {
        {sharedScreens().timeline({}), "Music Circle"},
        {sharedScreens().timeline({1, "x"}), "Recommendation"},
        {sharedScreens().post("501", false, {}), "Circle Post"},
        {sharedScreens().userHome(42, {}), "Circle User"}};
    for (const auto &[screen, title] : screens) {
        show(screen);
        EXPECT_THAT(hand.texts(), IsSupersetOf({Bundle::text(title), Bundle::text("Circle Unavailable")}));
    }
    hand.save("circle");
    EXPECT_THAT(service.calls(), IsEmpty());
}

TEST_F(Circle, KeptMessagesBelongToTheirUser) {
    const auto keep = [](const char *id) {
        RaInfoService::insertFavourite(ParseDataFromWeb::constructOneFavoriteMessage(id, ""));
    };
    const auto kept = [] {
        QList<qint64> ids;
        for (const QVariant &message : RaInfoService::favourites())
            ids.append(RaModel::withDictionary<RaPost>(message).msg_id);
        return ids;
    };
    // Without a user there is nobody to keep the message for, so it is dropped.
    keep("1");
    EXPECT_THAT(kept(), IsEmpty());
    Session::setUserId(42);
    // The first id does not fit into 32 bits, and keeping it twice must leave a single entry:
    // three calls, two messages.
    for (const char *id : {"5000000000", "7", "5000000000"})
        keep(id);
    Session::setUserId(43);
    EXPECT_THAT(kept(), IsEmpty());
    Session::setUserId(42);
    EXPECT_THAT(kept(), ElementsAre(5000000000, 7));
}

TEST_F(Circle, ThePagerOpensOnTheChosenPictureAndClosesOnATap) {
    show(make<NBaseFrameController>());
    const auto preview = make<MusicCirclePhotoPreviewController>();
    preview->imageArray = {{}, {}, {}};
    preview->selectedIndex = 1;
    preview->photoOriginRect = {200, 100, 80, 80};
    stack()->present(preview, false);
    settle();
    // A page is as wide as the window, 1024, so index 1 starts there and the fling to the left
    // ends at 2048.
    EXPECT_EQ(hand.find<UIScrollView>()->contentOffset().x(), 1024);
    hand.fling({800, 400}, {200, 400});
    settle();
    EXPECT_EQ(hand.find<UIScrollView>()->contentOffset().x(), 2048);
    hand.tap({500, 400});
    EXPECT_FALSE(stack()->presentedViewController());
}

} // namespace
