/*
 * Lies over the first page of the local music and shows two things: a welcome with ways to get
 * songs while there are none, and a small panel while work goes on. show takes each new state and
 * sets what is visible; tellOfMusicFolder then chooses words and buttons, loadThemeElements
 * colours them and layoutSubviews places them. Which button is hidden decides which is the main
 * one, so colours and places have to follow each change of that. The page is held weakly, and
 * without it nothing is laid out or opened.
 */
#include "shell/frames/LibraryStateView.h"

#include "foundation/storage/StorageRoots.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "look/Icons.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/Bundle.h"
#include "platform/core/DispatchQueue.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/UIProgressView.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/TabBarFrameController.h"
#include "shell/settings/MusicFolder.h"
#include "themes/ThemeManage.h"

namespace {

constexpr QSizeF WelcomeButtonSize(132, 38);
constexpr double WelcomeIconSide = 64;
constexpr QSizeF WorkSize(240, 40);

} // namespace

void LibraryStateView::addTo(TabBarFrameController &localMusic) {
    // Called for its effect alone: the view has to exist before its pages are used.
    localMusic.view();
    // The first page must be an NBaseFrameController, whose canvas carries this view.
    const auto page = std::dynamic_pointer_cast<NBaseFrameController>(localMusic.viewControllers().front());
    page->canvasView()->add<LibraryStateView>(page->canvasView()->bounds(), page);
}

void LibraryStateView::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    // All views must exist before loadThemeElements, which colours each of them without asking.
    addWelcome();
    work_ = add<UIView>({{}, WorkSize});
    work_->setCornerRadius(10);
    work_->setHidden(true);
    workLabel_ = work_->add<UILabel>({}, systemFont(13), Qt::black, Alignment::Center);
    // A margin of 16 on both sides: 16 + 208 + 16 = 240.
    progress_ = work_->add<UIProgressView>({16, 29, WorkSize.width() - 32, 2});
    skin_ = Notices::kNotificationSkinChanged.observe([this] { loadThemeElements(); });
    musicFolder_ = Notices::MusicFolderChanged.observe([this] { lookAtMusicFolder(); });
    loadThemeElements();
}

// Hidden until show finds that there are no songs. Frames are left empty here, as layOutWelcome
// sets them all.
void LibraryStateView::addWelcome() {
    welcome_ = add<UIView>(bounds());
    welcome_->setHidden(true);
    const auto addLabel = [this](double size) {
        return welcome_->add<UILabel>({}, systemFont(size), Qt::black, Alignment::Center);
    };
    icon_ = welcome_->add<UIImageView>({});
    headline_ = addLabel(22);
    advice_ = addLabel(14);
    folder_ = addLabel(14);
    folder_->setLineBreak(LineBreak::Middle);
    openButton_ = addButton("Open music folder", MusicFolder::open);
    chooseButton_ = addButton("Choose music folder", MusicFolder::choose);
    wifiButton_ = addButton("sidebarmenu wifi", [this] { openWifiUpload(); });
    uses_ = addLabel(12);
    uses_->setText(Bundle::text("Music folder takes all"));
}

std::shared_ptr<UIButton> LibraryStateView::addButton(const char *titleKey, std::function<void()> action) {
    const auto button = welcome_->add<UIButton>({});
    button->setTitle(Bundle::text(titleKey));
    button->titleLabel().setFont(systemFont(15));
    // Half the height of 38 makes the ends round.
    button->setCornerRadius(WelcomeButtonSize.height() / 2);
    button->addTarget(weak(this), [action = std::move(action)](UIControl &) { action(); });
    return button;
}

// It passes for readable until its disk has answered, which may be asleep.
void LibraryStateView::lookAtMusicFolder() {
    // Unseen, the welcome needs no answer, and a sleeping disk is not woken for it.
    if (welcome_->hidden())
        return;
    // Speaks at once from the last known answer, and again when the disk has given a new one.
    tellOfMusicFolder();
    DispatchQueue::global().async(&MusicFolder::canBeRead, {weak(this), [this](bool canBeRead) {
                                                                canReadFolder_ = canBeRead;
                                                                tellOfMusicFolder();
                                                            }});
}

// A hidden folder of the program's own is no place to put music into by hand.
void LibraryStateView::tellOfMusicFolder() {
    struct Words {
        const char *headline;
        const char *advice;
        QString folder;
    };
    const bool canOpen = ListManager::sharedListManager().isDBExecutable();
    const bool isNamed = MusicFolder::isNamed();
    // The first case that fits wins: a library that did not open, then no folder named, then a
    // folder that can be read, then one that can't. So a full disk is told of even when the music
    // folder is missing too.
    const auto [headline, advice, folder] =
        !canOpen
            ? Words{"Library Not Opened",
                    hasNoRoom(dataFolderPath()) ? "Library Lacks Room Advice" : "Library Not Opened Advice",
                    dataFolderPath()}
        : !isNamed ? Words{"No songs yet", "No folder advice", {}}
        : canReadFolder_
            ? Words{"No songs yet", "No songs advice", MusicFolder::shownPath()}
            : Words{"Music folder missing", "Music folder missing advice", MusicFolder::shownPath()};
    headline_->setText(Bundle::text(headline));
    advice_->setText(Bundle::text(advice));
    folder_->setText(folder);
    chooseButton_->setTitle(Bundle::text(isNamed ? "Choose other folder" : "Choose music folder"));
    // Hiding this one makes chooseButton_ the main button, so it is settled before the colours and
    // the layout below.
    openButton_->setHidden(!canOpen || !isNamed || !canReadFolder_);
    for (const ViewPtr &way : {ViewPtr(chooseButton_), ViewPtr(wifiButton_), ViewPtr(uses_)})
        way->setHidden(!canOpen); // no song gets in any more
    loadThemeElements();
    setNeedsLayout();
}

// Runs at a change of skin and also after each change of buttons, because the accent colour
// belongs to the main button only.
void LibraryStateView::loadThemeElements() {
    const auto colors = SkinColors::current();
    welcome_->setBackground(colors.ground);
    icon_->setImage(iconImage(QStringLiteral("library_music"), WelcomeIconSide, colors.accent));
    headline_->setTextColor(colors.text);
    advice_->setTextColor(colors.secondaryText);
    folder_->setTextColor(colors.text);
    uses_->setTextColor(colors.secondaryText);
    for (const auto &button : {openButton_, chooseButton_, wifiButton_}) {
        const bool isMain = button == mainButton();
        button->setBackground(isMain ? colors.accent : colors.selectedGround);
        button->setTitleColor(isMain ? colors.onAccent : colors.text);
    }
    work_->setBackground(colors.raisedGround);
    work_->setBorder(1, colors.separator);
    workLabel_->setTextColor(colors.text);
    progress_->setProgressColor(colors.accent);
    progress_->setTrackColor(colors.separator);
}

void LibraryStateView::show(const LibraryWatch::State &state) {
    // While songs are being read the welcome stays away, since "no songs" may soon be untrue. It
    // is set before lookAtMusicFolder, which does nothing for a hidden welcome.
    welcome_->setHidden(!state.hasNoSongs() || state.isReading());
    lookAtMusicFolder(); // its disk may have come or gone
    work_->setHidden(state.work().isNull());
    workLabel_->setText(state.work());
    // Without the bar the label sits in the middle, (40 - 22) / 2 = 9; with it, it moves up to 5
    // and ends at 27, just above the bar at 29.
    workLabel_->setFrame({12, state.isReading() ? 5.0 : 9.0, WorkSize.width() - 24, 22});
    progress_->setHidden(!state.isReading());
    // The cast keeps the fraction: 30 of 120 gives 0.25.
    if (state.isReading())
        progress_->setProgress(static_cast<double>(state.read) / state.toRead);
    // The page may have added views since, and its bars may have changed.
    superview()->bringSubviewToFront(*this);
    setNeedsLayout();
}

void LibraryStateView::layoutSubviews() {
    const auto page = page_.lock();
    if (!page)
        return;
    const auto area = page->freeArea();
    // The panel's lower edge stays 12 points above the end of the free area.
    work_->setCenter({area.center().x(), area.bottom() - 12 - WorkSize.height() / 2});
    welcome_->setFrame(area);
    layOutWelcome();
}

// Centres the lines, with the icon above them if there is room. They end at 182 + 20 = 202, and
// the icon's row adds 64 + 12 = 76, so below 202 + 76 + 32 = 310 points the icon goes. At a height
// of 400, top is (400 - 202 + 76) / 2 = 137 and the icon starts at 61, with 61 left below as well.
// In less than 202 points the text starts at 0 and runs over the lower edge.
void LibraryStateView::layOutWelcome() {
    constexpr double HeightWithoutIcon = 202;
    constexpr double IconRow = WelcomeIconSide + 12;
    const auto size = welcome_->bounds().size();
    const double middle = size.width() / 2;
    icon_->setHidden(size.height() < HeightWithoutIcon + IconRow + 32);
    const double top =
        std::max(0.0, (size.height() - HeightWithoutIcon + (icon_->hidden() ? 0 : IconRow)) / 2);
    const auto line = [&](double y, double height) { return QRectF(12, top + y, size.width() - 24, height); };
    icon_->setFrame({middle - WelcomeIconSide / 2, top - IconRow, WelcomeIconSide, WelcomeIconSide});
    headline_->setFrame(line(0, 30));
    advice_->setFrame(line(38, 22));
    folder_->setFrame(line(60, 22));
    const QSizeF &button = WelcomeButtonSize;
    // Placed in the second row first. If it is the main button, the next line moves it up to 92
    // beside wifiButton_, so the two lines must keep their order.
    chooseButton_->setFrame({{middle - button.width() / 2, top + 138}, button});
    mainButton()->setFrame({{middle - button.width() - 6, top + 92}, button});
    wifiButton_->setFrame({{middle + 6, top + 92}, button});
    // With chooseButton_ moved up, the second row is empty and this line takes its place at 138.
    uses_->setFrame(line(mainButton() == chooseButton_ ? 138 : 182, 20));
}

// Choosing a folder is the main way whenever there is none that could be opened.
const std::shared_ptr<UIButton> &LibraryStateView::mainButton() const {
    return openButton_->hidden() ? chooseButton_ : openButton_;
}

// Only the visible welcome takes touches; elsewhere, the work panel included, they go to the page
// beneath.
bool LibraryStateView::pointInside(QPointF point) const {
    return !welcome_->hidden() && welcome_->frame().contains(point);
}

void LibraryStateView::openWifiUpload() {
    const auto page = page_.lock();
    // Does nothing when the page is gone or no upload screen is offered.
    if (const auto screen = page ? sharedScreens().wifiUpload() : nullptr) {
        screen->themeInsensitive = true;
        page->push(screen);
    }
}
