/*
 * Gives about screens a table heading and an alert with the build and channel numbers. The alert's
 * gesture is attached on loading, while the heading appears only once showHeading() is called.
 */
#include "shell/settings/BaseAboutController.h"

#include "foundation/network/GeneralParameter.h"
#include "platform/core/Bundle.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

void BaseAboutController::viewDidLoad() {
    SettingsListController::viewDidLoad();
    const auto showBaseInfo = [](UIGestureRecognizer &) {
        const auto &client = GeneralParameter::sharedParameter();
        showAlert("General Parameter", "v=" + client.orvanBuildNumber() + " f=" + client.channelNumber(),
                  Bundle::text("Ok"));
    };
    const auto taps = make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this), showBaseInfo);
    // Eight taps in a row keep the alert from opening in ordinary use.
    taps->setTapsRequired(8);
    tableView()->addGestureRecognizer(taps);
}

void BaseAboutController::showHeading(const QString &line, const UIImage &name) {
    constexpr double Width = 320;
    // Without a name picture the line moves up by 30, and the heading is 124 high and not 154.
    const double lineTop = name.isNull() ? 102 : 132;
    const auto heading = make<UIView>({0, 0, Width, lineTop + 22});
    const auto column = heading->add<UIView>(heading->bounds());
    // Flexible margins on both sides keep the 320 wide column centred when the heading is
    // stretched.
    column->setAutoresizing(Flexible::LeftMargin | Flexible::RightMargin);
    column->add<UIImageView>({(Width - 70) / 2, 20, 70, 70}, UIImage::named("about-logo.png"));
    column->add<UIImageView>({(Width - 108) / 2, 90, 108, 45}, name);
    column->add<UILabel>({0, lineTop, Width, 20}, systemFont(14), colors().secondaryText, Alignment::Center,
                         line);
    tableView()->setHeaderView(heading);
}
