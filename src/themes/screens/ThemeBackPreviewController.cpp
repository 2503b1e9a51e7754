/*
 * Shows the chosen photo fitted whole into the free area and waits for a decision. Only the Done
 * button runs the callback given to the constructor; leaving in another way drops it with the
 * screen.
 */
#include "themes/screens/ThemeBackPreviewController.h"

#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"

ThemeBackPreviewController::ThemeBackPreviewController(UIImage photo, Deferred<> confirmed)
    : photo_(std::move(photo)), confirmed_(std::move(confirmed)) {
    themeInsensitive = true;
}

void ThemeBackPreviewController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    const auto picture = contentView()->add<UIImageView>(freeArea(), photo_);
    picture->setContentMode(ContentMode::Fit);
    picture->setAutoresizing(Flexible::Width | Flexible::Height);
    // A bar at any opacity above 0 goes to 0, otherwise to 1; without a bar the tap does nothing.
    const auto onTapClick = [this](UIGestureRecognizer &) {
        if (const auto bar = headerView())
            UIView::animate(0.2, [&] { bar->setAlpha(bar->alpha() > 0 ? 0 : 1); });
    };
    contentView()->addGestureRecognizer(
        make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this), onTapClick));
}

NavigationItemPtr ThemeBackPreviewController::navigationBarDescription() {
    // The callback is taken out of the member before it runs, so confirmed_ is already empty by
    // then.
    const auto confirm = [this](UIButton &) {
        closeMyself();
        std::exchange(confirmed_, {})();
    };
    const auto done =
        make<TVBarButtonItem>(Bundle::text("Done"), TVBarButtonItem::Action{weak(this), confirm});
    done->setWidth(60);
    const auto item = defaultNavigationDescription(Bundle::text("Theme Set Background"));
    item->setButtonTextColor(colors().accent);
    item->setRightButtonItem(done);
    return item;
}
