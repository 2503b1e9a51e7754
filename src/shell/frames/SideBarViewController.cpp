/*
 * Builds a menu from one constant array, dark with an avatar header on the phone and light without
 * one on the pad. Text, icon, screen and statistic of a row are all read from SideBarEntries by
 * its index. A tap on a row, or on the header when someone is logged in, ends in open(), which
 * pushes the screen on the shared navigation stack. The mark beside the sound effects depends on a
 * stored marker: didSelect marks it as read, and an observer reloads the row when the notice
 * comes.
 */
#include "shell/frames/SideBarViewController.h"

#include "account/RaUser.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/settings/NewMarkers.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/statistics/collectors/SidebarStatCollector.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controllers/UIPopoverController.h"
#include "platform/ui/window/Application.h"
#include "platform/ui/window/StatusBar.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NavigationPopoverController.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/SidebarSlide.h"
#include "shell/frames/UserAvatarView.h"
#include "themes/SkinColors.h"

namespace {

// The screen is a pointer to a member of SharedScreens, so the table can be constant and the
// screen is made only when its row is tapped.
struct SideBarEntry {
    // "eq" gives the text key "sidebarmenu eq" and the picture "sidebarmenu_eq.png".
    const char *name; // of its text and its icon
    SharedScreens::Plain SharedScreens::*screen;
    SingleStatCollector::Page statistic;
    // Null means that no usage event is counted, as for "wifi".
    const char *usageLabel = nullptr;
};

constexpr std::array<SideBarEntry, 5> SideBarEntries{{
    {"wifi", &SharedScreens::wifiUpload, SidebarStatCollector::showWifiUpload},
    {"eq", &SharedScreens::effects, SidebarStatCollector::showAudioEffect, "Click_EQ"},
    {"sleep", &SharedScreens::sleep, SidebarStatCollector::showSleep, "Click_Sleep"},
    {"setting", &SharedScreens::settings, SidebarStatCollector::showSettings, "Click_Setting"},
    {"about", &SharedScreens::about, SidebarStatCollector::showAbout, "EnterAbout"},
}};
// Has to be the index of "eq" above. If the entries are reordered without it, the mark and its
// reading move to another row.
constexpr int SideBarEffectsRow = 1;

constexpr double SideBarRowHeight = 50;
constexpr double SideBarHeaderHeight = 60;
constexpr QColor SideBarGround(47, 53, 56);
constexpr QColor SideBarSelectedGround(34, 39, 41);
constexpr QColor SideBarIconColor(0x7F, 0xC8, 0xDE);

// A row with room for a mark after its text.
class SideBarMenuCell : public UITableViewCell {
public:
    void init() override {
        UITableViewCell::init();
        const bool isPad = deviceFacts().isPad;
        // The pad's menu has a white ground under every skin, so its colours come from the light
        // skin and not from the current one.
        const auto light = SkinColors::light();
        setBackground(Qt::transparent);
        setSelectedBackgroundView(make<UIView>(bounds()));
        selectedBackgroundView()->setBackground(isPad ? light.selectedGround : SideBarSelectedGround);
        // 13 above and below a picture of 24 fill the row's 50.
        icon = contentView()->add<UIImageView>({16, 13, 24, 24});
        title = contentView()->add<UILabel>({}, systemFont(isPad ? 17 : 18), isPad ? light.text : Qt::white);
        markedIcon =
            contentView()->add<UIImageView>({}, UIImage::named(QStringLiteral("sidebarmenu_pointer.png")));
        // The table's own separators are on only for the pad; the phone's cell draws a line in its
        // last point, at 49.
        if (isPad)
            setAccessoryType(Disclosure);
        else
            contentView()->add<UIImageView>({0, SideBarRowHeight - 1, SidebarSlide::Width, 1},
                                            UIImage::named(QStringLiteral("sidebarmenu_seperate_line.png")));
    }
    void layoutSubviews() override {
        UITableViewCell::layoutSubviews();
        // Only as wide as the text, so that the mark can follow it. The icon ends at 40 and the
        // title starts at 56; a text of 80 ends at 136 and puts the mark at 144.
        title->setFrame({icon->frame().right() + 16, 0, textSize(title->text(), title->font()).width(),
                         bounds().height()});
        markedIcon->setFrame({title->frame().right() + 8, bounds().height() / 2 - 6, 12, 12});
    }

    std::shared_ptr<UIImageView> icon;
    std::shared_ptr<UILabel> title;
    std::shared_ptr<UIImageView> markedIcon;
};

// A screen reader goes into it, and back to the menu button.
class SideBarMenu : public UIView {
public:
    AccessibleElement accessibleElement() override { return {.role = QAccessible::PopupMenu}; }
};

} // namespace

void SideBarViewController::loadView() {
    if (deviceFacts().isPad) // the popover says what it is
        NRaBaseViewController::loadView();
    else
        setView(make<SideBarMenu>(Screen::bounds()));
}

void SideBarViewController::viewDidLoad() {
    tableView_ = view()->add<UITableView>({});
    tableView_->setBackground(Qt::transparent);
    tableView_->setRowHeight(SideBarRowHeight);
    tableView_->setShowsIndicators(false, false);
    tableView_->setBounces(false);
    tableView_->setShowsSeparators(deviceFacts().isPad);
    tableView_->setSeparatorColor(SkinColors::light().separator);
    tableView_->setSeparatorInset({});
    tableView_->setDelegate(weak(this));
    view()->setBackground(deviceFacts().isPad ? Qt::white : SideBarGround);
    if (!deviceFacts().isPad)
        addHeaderView();
    // Reloading goes through cellForRow, which asks for the marker again. Other markers have no
    // row here and are passed over.
    markers_ = Notices::ReadNewMarker.observe([this](NewMarker marker) {
        if (marker == NewMarker::SoundEffects)
            tableView_->reloadRows({{0, SideBarEffectsRow}}, UITableView::Fade);
    });
    // Called last, when the tableView_ that gestureTargetView() hands out exists.
    NRaBaseViewController::viewDidLoad();
}

void SideBarViewController::addHeaderView() {
    headerView_ = view()->add<UIView>({0, 0, SidebarSlide::Width, SideBarHeaderHeight});
    headerView_->addGestureRecognizer(make<UIGestureRecognizer>(
        UIGestureRecognizer::Tap, weak(this), [this](UIGestureRecognizer &) { userSettingClicked(); }));
    const auto avatar =
        headerView_->add<UserAvatarView>({10, 4, 44, 44}, QStringLiteral("sidebar_avatar_default.png"));
    // The avatar has a tap recognizer of its own. With its touches off, a tap on the picture
    // reaches the header and does the same as one on the name.
    avatar->setUserInteractionEnabled(false);
    // The avatar reloads its picture by itself, so only the name is left to do here.
    avatar->userChanged = {weak(this), [this] { showUser(); }};
    // The main frame's menu button stays in the corner beside it.
    nameLabel_ = headerView_->add<UILabel>({64, 4, 146, 44}, systemFont(15), Qt::white);
    showUser();
}

void SideBarViewController::showUser() {
    nameLabel_->setText(UserAvatarView::nickNameOr(Bundle::text(QStringLiteral("login immediately to try"))));
}

void SideBarViewController::viewDidLayoutSubviews() {
    auto menu = view()->bounds();
    // Only the phone has a header; on the pad the table fills the view.
    if (headerView_) {
        // QRectF::setTopLeft moves that corner alone, which leaves a strip along the right edge,
        // SidebarSlide::Width wide and reaching to the bottom.
        menu.setTopLeft({menu.width() - SidebarSlide::Width, StatusBar::Height});
        headerView_->setFrame({menu.topLeft(), headerView_->frame().size()});
        menu.setTop(headerView_->frame().bottom());
    }
    tableView_->setFrame(menu);
}

// A popover is as high as the menu, and grows for the screens that it opens.
void SideBarViewController::viewWillAppear(bool) {
    // Five rows of 50 make 250. The width is kept. On coming back from a screen, this undoes the
    // larger size that open() has set.
    if (const auto popover = sharedPopoverController())
        popover->setContentSize({popover->contentSize().width(), SideBarEntries.size() * SideBarRowHeight});
}

int SideBarViewController::numberOfRows(UITableView &, int) {
    return SideBarEntries.size();
}

CellPtr SideBarViewController::cellForRow(UITableView &table, IndexPath path) {
    const auto name = QString::fromLatin1(SideBarEntries.at(static_cast<std::size_t>(path.row)).name);
    const auto icon = UIImage::named(QStringLiteral("sidebarmenu_%1.png").arg(name));
    const auto cell = table.dequeue<SideBarMenuCell>();
    cell->icon->setImage(deviceFacts().isPad ? icon : icon.tinted(SideBarIconColor));
    cell->title->setText(Bundle::text(QStringLiteral("sidebarmenu ") + name));
    // Set for every row and not just the marked one, since a reused cell may still show the mark.
    cell->markedIcon->setHidden(path.row != SideBarEffectsRow || isMarkerRead(NewMarker::SoundEffects));
    // The title's width and the mark's place depend on the text, which may have changed in a
    // reused cell.
    cell->setNeedsLayout();
    return cell;
}

void SideBarViewController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, true);
    // The tap itself counts as reading, whether or not open() has a screen to show.
    if (path.row == SideBarEffectsRow)
        markAsRead(NewMarker::SoundEffects);
    const auto &entry = SideBarEntries.at(static_cast<std::size_t>(path.row));
    if (entry.usageLabel)
        usageAnalytics().count(QStringLiteral("cmd_times"), QString::fromLatin1(entry.usageLabel), 1);
    entry.statistic();
    // The parentheses are needed: a call binds tighter than the access through a member pointer.
    open((sharedScreens().*entry.screen)());
}

void SideBarViewController::userSettingClicked() {
    if (!RaUser::currentActiveUser().isLoggedIn())
        ControllerUtility::popLoginController();
    else
        open(sharedScreens().userSetting());
    // Counted for both outcomes, the login as well as the settings.
    SidebarStatCollector::clickAvatar();
}

void SideBarViewController::open(const ScreenPtr &screen) {
    const auto stack = sharedNavigationController();
    if (!screen || !stack)
        return;
    // The popover grows before the push, and the canvas is read from the stack's view after that.
    // In the other order the canvas would be taken from the menu's smaller size.
    if (const auto popover = sharedPopoverController()) {
        popover->setContentSize(NavigationPopoverController::Size);
        stack->setCanvasSize(stack->view()->bounds().size());
    }
    // Both are set before the push, so that they hold when the stack takes the screen.
    screen->depth = Deepest;
    screen->themeInsensitive = true;
    stack->pushViewController(screen, true);
}
