/*
 * Fills in the hooks through which the lower layers reach this one: the UI kit gets functions for
 * the roots and the user's birthday, and the shared screens get a maker of web pages. The hooks
 * look things up when called, so later changes of root or user are seen.
 */
#include "screen-framework/JoinScreenFramework.h"

#include "account/RaUser.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/RaWebViewController.h"
#include "screen-framework/SharedScreens.h"
#include "ui-kit/UiKitServices.h"

void joinScreenFramework() {
    auto &kit = uiKitServices();
    kit.navigationController = ControllerUtility::navigationController;
    kit.splitViewController = [] {
        // SplitRoot is no UIViewController by its type, so this casts across to the object's other
        // base; it gives null on the phone.
        return std::dynamic_pointer_cast<UIViewController>(ControllerUtility::splitViewController());
    };
    kit.birthday = [] { return RaUser::currentActiveUser().birthday; };

    sharedScreens().webPage = [](const QString &address, const QString &title, bool isGestureView) {
        auto page = make<RaWebViewController>();
        page->requestURLString = address;
        page->title = title;
        page->isGestureView = isGestureView;
        return page;
    };
}
