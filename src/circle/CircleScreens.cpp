/*
 * Shows a one-line notice where posts would be, for a timeline, a single post and a user's home.
 * The shared base sets the notice up, reloads its theme elements when the theme changes and fits
 * it into the free area. The subclasses supply little more than a title.
 */
#include "circle/CircleScreens.h"

#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "ui-kit/scrolling/ContentLoadState.h"

void MusicCircleScreen::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    if (nonInbuilt)
        setFooterViewAsDefault();
    setRemindType(*contentView(), RemindType::Never);
    // The tip is tied to the EmptyPage state, which is chosen below when a service address is set;
    // without an address the page goes to NoService.
    setContentTip(*contentView(), Bundle::text("Circle Unavailable"), LoadState::EmptyPage);
    setContentLoadState(*contentView(), ServiceAddress::isSet(Service::MusicCircle) ? LoadState::EmptyPage
                                                                                    : LoadState::NoService);
    setNeedSetContentInset();
}

void MusicCircleScreen::reloadViewWhenThemeChanged() {
    NBaseFrameController::reloadViewWhenThemeChanged();
    loadThemeElementsForLoadStateView(*contentView());
}

void MusicCircleScreen::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // The frame is adjusted only if there is a load view, as an inset update can come while there
    // is none.
    if (subviewKindOfContentLoadView(*contentView()))
        adjustLoadStateFrame(*contentView(), freeArea());
}

void RaMusicCircleTimeLineController::viewDidAppear(bool animated) {
    MusicCircleScreen::viewDidAppear(animated);
    if (exposedContentType_ == Content::Channel)
        SingleStatCollector::showPage("home", "discovery");
}

QString RaMusicCircleTimeLineController::title() const {
    // Recommended ignores the title it was given. The other kinds show theirs and fall back to the
    // general name when it is empty.
    if (exposedContentType_ == Content::Recommended)
        return Bundle::text("Recommendation");
    return exposedTitle_.isEmpty() ? Bundle::text("Music Circle") : exposedTitle_;
}

QString RaMusicCirclePostAdvancedController::title() const {
    return Bundle::text("Circle Post");
}

QString RaMusicCircleUserHomeController::title() const {
    return Bundle::text("Circle User");
}
