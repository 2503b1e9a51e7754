/*
 * Fills the about screen with a heading, a foot of three lines and up to four rows. rows() adds a
 * row only if the service, page or contact behind it is there, so the code that a row starts can
 * count on that address. The rows run an update check, open the feedback or contact screen, or
 * share the maker's page.
 */
#include "shell/settings/AboutController.h"

#include "foundation/settings/NewMarkers.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/statistics/collectors/UpdateStatCollector.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controllers/UIPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "shell/settings/ClientUpdate.h"
#include "shell/settings/ContactUsController.h"
#include "shell/settings/FeedbackController.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

namespace {

void checkForUpdate() {
    // A set address is enough for the row to be listed, but the service may still be out of reach.
    // The user then gets an alert, and nothing is counted.
    if (!ServiceAddress::isReachable(Service::Update)) {
        showAlert(Bundle::text("Alert"), Bundle::text("Client Update Failed"), Bundle::text("Ok"));
        return;
    }
    usageAnalytics().count("cmd_times", "checkForUpdate", 1);
    ClientUpdate::sharedClientUpdate().manualCheckClientUpdate();
    UpdateStatCollector::updatedManually();
}

} // namespace

void AboutController::viewDidLoad() {
    BaseAboutController::viewDidLoad();
    showHeading(u'V' + Bundle::information().value("CFBundleShortVersionString").toString(),
                UIImage::named("about-label.png"));
    const auto foot = make<UIView>({0, 0, 320, 72});
    // Each label is 6 higher than its font size. The last starts at 55 and is 17 high, so it ends
    // at 72, the height of the foot.
    const auto addLine = [&](double top, double size, const QColor &color, const QString &text) {
        foot->add<UILabel>({0, top, 320, size + 6}, systemFont(size), color, Alignment::Center, text)
            ->setAutoresizing(Flexible::Width);
    };
    addLine(16, 14, colors().text, Bundle::text("Application Slogon"));
    addLine(39, 11, colors().secondaryText, Bundle::text("About Motto"));
    addLine(55, 11, colors().secondaryText, Bundle::text("About Makers"));
    tableView()->setFooterView(foot);
}

void AboutController::viewDidAppear(bool animated) {
    BaseAboutController::viewDidAppear(animated);
    // Done on appearing and not on loading, so the marker stays unread until the page has been
    // shown.
    markAsRead(NewMarker::About);
}

void AboutController::recommendToFriends() const {
    // On the pad this page may stand in a popover, which is closed before the share screen is
    // asked for.
    if (const auto popover = sharedPopoverController())
        popover->dismiss(true);
    // The text ends with the address of the maker's page; rows() offers this only while that
    // address isn't empty.
    sharedScreens().share({.origin = Share::Origin::Application,
                           .content = Bundle::text("我在用Orvan音乐播放器，推荐给你。") +
                                      Bundle::text("下载链接:") +
                                      ServiceAddress::page(ServicePage::MakerHome).toString(),
                           .snapView = make<UIImageView>({}, UIImage::named("about-share-HD.jpg"))});
}

SettingsListController::Groups AboutController::rows() {
    // The three groups are made up front, so the indexes below hold even when a group stays empty.
    Groups groups(3);
    if (ServiceAddress::isSet(Service::Update))
        groups[0].append(
            {.title = Bundle::text("Check for Update"), .chosen = checkForUpdate, .isCentered = true});
    if (ServiceAddress::isSet(Service::Feedback))
        groups[1].append(screenRow("Send Suggestions", [] { return make<FeedbackController>(); }));
    if (!ServiceAddress::page(ServicePage::MakerHome).isEmpty())
        groups[2].append({.title = Bundle::text("recommend to friends"),
                          .mark = UITableViewCell::Disclosure,
                          .chosen = [this] { recommendToFriends(); }});
    // This row has its own condition, so the last group may hold either row, both or none.
    if (!ContactUsController::contacts().isEmpty())
        groups[2].append(screenRow("contact us", [] { return make<ContactUsController>(); }));
    return groups;
}
