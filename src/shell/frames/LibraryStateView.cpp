#include "shell/frames/LibraryStateView.h"

#include "foundation/storage/StorageRoots.h"
#include "library/lists/ListManager.h"
#include "look/Icons.h"
#include "platform/core/Bundle.h"
#include "platform/core/Home.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/UIProgressView.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/TabBarFrameController.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/RaToast.h"

#include <QDesktopServices>
#include <QDir>
#include <QUrl>

namespace {

constexpr QSizeF WelcomeButtonSize(132, 38);
constexpr double WelcomeIconSide = 64;
constexpr QSizeF ReadingSize(240, 40);

// Where a link leads, not the link: that is the folder which the user knows.
QString musicFolder() {
    return QDir(Home::documents()).canonicalPath();
}

QString shortened(const QString &path) {
    const auto home = QDir::homePath() + u'/';
    return path.startsWith(home) ? QStringLiteral("~/") + path.mid(home.size()) : path;
}

} // namespace

void LibraryStateView::addTo(TabBarFrameController &localMusic) {
    localMusic.view();
    const auto page = std::dynamic_pointer_cast<NBaseFrameController>(localMusic.viewControllers().front());
    page->canvasView()->add<LibraryStateView>(page->canvasView()->bounds(), page);
}

void LibraryStateView::init() {
    UIView::init();
    setAutoresizing(Flexible::Width | Flexible::Height);
    addWelcome();
    reading_ = add<UIView>({{}, ReadingSize});
    reading_->setCornerRadius(10);
    reading_->setHidden(true);
    readingLabel_ = reading_->add<UILabel>({12, 5, ReadingSize.width() - 24, 22}, systemFont(13), Qt::black,
                                           Alignment::Center);
    progress_ = reading_->add<UIProgressView>({16, 29, ReadingSize.width() - 32, 2});
    skin_ = Notices::kNotificationSkinChanged.observe([this] { loadThemeElements(); });
    loadThemeElements();
}

void LibraryStateView::addWelcome() {
    welcome_ = add<UIView>(bounds());
    welcome_->setHidden(true);
    const auto addLabel = [this](double size, const QString &text) {
        return welcome_->add<UILabel>({}, systemFont(size), Qt::black, Alignment::Center, text);
    };
    const bool canOpen = ListManager::sharedListManager().isDBExecutable();
    icon_ = welcome_->add<UIImageView>({});
    headline_ = addLabel(22, Bundle::text(canOpen ? "No songs yet" : "Library Not Opened"));
    advice_ = addLabel(14, Bundle::text(canOpen ? "No songs advice" : "Library Not Opened Advice"));
    folder_ = addLabel(14, shortened(canOpen ? musicFolder() : dataFolderPath()));
    folder_->setLineBreak(LineBreak::Middle);
    folderButton_ = addButton(QStringLiteral("Open music folder"), &LibraryStateView::openMusicFolder);
    wifiButton_ = addButton(QStringLiteral("sidebarmenu wifi"), &LibraryStateView::openWifiUpload);
    otherFolder_ = addLabel(12, Bundle::text(QStringLiteral("No songs other folder")));
    otherFolder_->setNumberOfLines(2);
    for (const ViewPtr &way : {ViewPtr(folderButton_), ViewPtr(wifiButton_), ViewPtr(otherFolder_)})
        way->setHidden(!canOpen); // no song gets in any more
}

std::shared_ptr<UIButton> LibraryStateView::addButton(const QString &titleKey,
                                                      void (LibraryStateView::*action)()) {
    const auto button = welcome_->add<UIButton>({});
    button->setTitle(Bundle::text(titleKey));
    button->titleLabel().setFont(systemFont(15));
    button->setCornerRadius(WelcomeButtonSize.height() / 2);
    button->addTarget(weak(this), [this, action](UIControl &) { (this->*action)(); });
    return button;
}

void LibraryStateView::loadThemeElements() {
    const auto colors = SkinColors::current();
    welcome_->setBackground(colors.ground);
    icon_->setImage(iconImage(QStringLiteral("library_music"), WelcomeIconSide, colors.accent));
    headline_->setTextColor(colors.text);
    advice_->setTextColor(colors.secondaryText);
    folder_->setTextColor(colors.text);
    otherFolder_->setTextColor(colors.secondaryText);
    folderButton_->setBackground(colors.accent);
    folderButton_->setTitleColor(colors.onAccent);
    wifiButton_->setBackground(colors.selectedGround);
    wifiButton_->setTitleColor(colors.text);
    reading_->setBackground(colors.raisedGround);
    reading_->setBorder(1, colors.separator);
    readingLabel_->setTextColor(colors.text);
    progress_->setProgressColor(colors.accent);
    progress_->setTrackColor(colors.separator);
}

void LibraryStateView::show(const LibraryWatch::State &state) {
    welcome_->setHidden(!state.hasNoSongs() || state.isReading());
    reading_->setHidden(!state.isReading());
    if (state.isReading()) {
        readingLabel_->setText(state.readingText());
        progress_->setProgress(static_cast<double>(state.read) / state.toRead);
    }
    // The page may have added views since, and its bars may have changed.
    superview()->bringSubviewToFront(*this);
    setNeedsLayout();
}

void LibraryStateView::layoutSubviews() {
    const auto page = page_.lock();
    if (!page)
        return;
    const auto area = page->freeArea();
    reading_->setCenter({area.center().x(), area.bottom() - 12 - ReadingSize.height() / 2});
    welcome_->setFrame(area);
    layOutWelcome();
}

void LibraryStateView::layOutWelcome() {
    constexpr double HeightWithoutIcon = 188;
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
    folderButton_->setFrame({{middle - WelcomeButtonSize.width() - 6, top + 98}, WelcomeButtonSize});
    wifiButton_->setFrame({{middle + 6, top + 98}, WelcomeButtonSize});
    otherFolder_->setFrame(line(148, 40));
}

bool LibraryStateView::pointInside(QPointF point) const {
    return !welcome_->hidden() && welcome_->frame().contains(point);
}

void LibraryStateView::openMusicFolder() {
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(musicFolder())))
        RaToast::showWithText(Bundle::text(QStringLiteral("Open music folder failed")));
}

void LibraryStateView::openWifiUpload() {
    const auto page = page_.lock();
    if (const auto screen = page ? sharedScreens().wifiUpload() : nullptr) {
        screen->themeInsensitive = true;
        page->push(screen);
    }
}
