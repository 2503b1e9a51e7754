/*
 * Shows the player's queue and keeps it in step with the player, the settings, the favourites and
 * the skin. Notices lead to showPlayerState for the buttons or to initSource, which takes a new
 * copy of the queue and reloads the table; rows are then looked up in that copy, tableSource_. On
 * the phone popUp and popDown slide the sheet and share animating_, which also holds off row taps
 * and layout during a slide. The popover variant overrides close, so the paths that end the screen
 * work for both.
 */
#include "player-screens/bars/RaPlayListController.h"

#include "foundation/settings/RaSetting.h"
#include "library-screens/rows/SongMarks.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/accessibility/Unheard.h"
#include "platform/ui/controls/UIButton.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/bars/PlayerCommands.h"
#include "player-screens/bars/RaPlayListCell.h"
#include "screen-framework/ControllerUtility.h"
#include "themes/ThemeManage.h"
#include "ui-kit/alerts/RaToast.h"
#include "ui-kit/helpers/RaAnimation.h"
#include "ui-kit/menus/PopoverControllerQueue.h"

namespace {

constexpr double QueueHeaderHeight = 40;
constexpr double QueueStripHeight = 50;
constexpr double QueueBounce = 8; // more of its ground, for the moment when the sheet jumps up
constexpr double QueueSlideSeconds = 0.2;
// Indexed by the repeat mode, so the order must match the names in advanceRepeatMode.
constexpr std::array QueueModePictures = {"playmodecycle", "playmodesinglecycle", "playmodenormal",
                                          "playmoderandom"};

// Where the queue begins.
class QueueTitle : public UILabel {
public:
    using UILabel::UILabel;
    AccessibleElement accessibleElement() override { return {.role = QAccessible::Heading, .name = text()}; }
};

// Fills a view unseen, and tells when that has turned from upright to lying, or back.
class TurnWatcher : public UIView {
public:
    explicit TurnWatcher(Deferred<> turned) : turned_(std::move(turned)) {}
    void init() override {
        UIView::init();
        setUserInteractionEnabled(false);
        setAutoresizing(Flexible::Width | Flexible::Height);
        // The starting direction is taken from the bounds at creation, so the watched view needs
        // its real size before the watcher is added; otherwise its first proper layout could pass
        // for a turn.
        wasLying_ = isLying();
    }
    void layoutSubviews() override {
        // Compares the direction before this layout with the present one: 320 x 480 turning into
        // 480 x 320 reports, a mere resize to 320 x 400 doesn't. A square counts as upright. The
        // report goes through the run loop because its receiver takes views down, which shouldn't
        // happen in the middle of their layout.
        if (std::exchange(wasLying_, isLying()) != isLying())
            RunLoop::onMain(turned_);
    }

private:
    bool isLying() const { return bounds().width() > bounds().height(); }

    Deferred<> turned_;
    bool wasLying_ = false;
};

} // namespace

void RaPlayListController::viewDidLoad() {
    UIViewController::viewDidLoad();
    view()->setFrame({{}, ContentSize});
    // Added before the sheet, so it lies underneath and gets the taps that fall beside the sheet.
    const auto outside = view()->add<Unheard<UIControl>>(view()->bounds()); // a button closes it, too
    outside->setAutoresizing(Flexible::Width | Flexible::Height);
    outside->addTarget(weak(this), [this](UIControl &) { close(); });

    sheet_ = view()->add<UIView>(view()->bounds());
    // From a sheet of 320 x 480 this leaves the table 40 to 430, a height of 390. The header and
    // the strip fill the rest.
    table_ = sheet_->add<UITableView>(sheet_->bounds().adjusted(0, QueueHeaderHeight, 0, -QueueStripHeight));
    table_->setAutoresizing(Flexible::Width | Flexible::Height);
    table_->setRowHeight(RaPlayListCell::Height);
    table_->setSeparatorInset({});
    table_->setBackground({});
    table_->setDelegate(weak(this));
    emptyTipsLabel_ = sheet_->add<UILabel>(table_->frame(), systemFont(14), QColor(), Alignment::Center,
                                           Bundle::text("Your playlist is empty"));
    emptyTipsLabel_->setAutoresizing(table_->autoresizing());
    addHeader();
    // Reads the table's frame, so the table must exist by now. applySkin in turn needs the buttons
    // made here, and through initSource the table and the empty label.
    addControlStrip();
    applySkin();
    observePlayer();
}

void RaPlayListController::addHeader() {
    header_ = sheet_->add<UIView>({0, 0, ContentSize.width(), QueueHeaderHeight});
    header_->setAutoresizing(Flexible::Width);
    headerLabel_ = header_->add<QueueTitle>(header_->bounds().adjusted(15, 0, -15, 0), systemFont(16, true),
                                            QColor(), Alignment::Left, Bundle::text("Head Title"));
}

void RaPlayListController::addControlStrip() {
    // Starts at 430 and is 58 high, so it ends at 488, 8 below the sheet's own edge.
    footer_ = sheet_->add<UIView>(
        {0, table_->frame().bottom(), ContentSize.width(), QueueStripHeight + QueueBounce});
    footer_->setAutoresizing(Flexible::Width | Flexible::TopMargin);
    const auto addButton = [&](int place, std::function<void()> action) {
        const auto button = footer_->add<UIButton>({0, 0, QueueStripHeight, QueueStripHeight});
        // Centres the button in one of five equal columns: at a width of 320, places 0 to 4 lie at
        // 32, 96, 160, 224 and 288.
        button->setCenter({ContentSize.width() * (2 * place + 1) / 10, QueueStripHeight / 2});
        button->setAutoresizing(Flexible::LeftMargin | Flexible::RightMargin);
        button->addTarget(
            weak(this), [action = std::move(action)](UIControl &) { action(); });
        return button;
    };
    playModeButton_ = addButton(
        0, [this] { RaToast::showWithText(advanceRepeatMode(), *sheet_); });
    lastButton_ = addButton(
        1, [] { AuMusicPlayer::sharedMusicPlayer().playPrevious(); });
    playButton_ = addButton(
        2, [] { AuMusicPlayer::sharedMusicPlayer().play(); });
    nextButton_ = addButton(
        3, [] { AuMusicPlayer::sharedMusicPlayer().playNext(); });
    expandButton_ = addButton(4, [this] { close(); });
}

void RaPlayListController::applySkin() {
    const auto colors = SkinColors::current();
    sheet_->setBackground(colors.raisedGround);
    header_->setBackground(colors.controlGround);
    footer_->setBackground(colors.controlGround);
    headerLabel_->setTextColor(colors.text);
    emptyTipsLabel_->setTextColor(colors.secondaryText);
    table_->setSeparatorColor(colors.separator);
    const auto icon = [&](const char *name) { return UIImage::named(name).tinted(colors.text); };
    lastButton_->setImage(icon("lastsong"));
    playButton_->setImage(icon("playlist-resume"));
    playButton_->setImage(icon("playlist-pause"), ControlState::Selected);
    nextButton_->setImage(icon("nextsong"));
    expandButton_->setImage(icon("expand"));
    // The mode picture is tinted in showPlayerState and the cells take their colours in setModel,
    // so both must run again for a new skin.
    showPlayerState();
    initSource();
}

// The handlers capture a plain this; their observations are members and so go when the controller
// goes.
void RaPlayListController::observePlayer() {
    observations_.push_back(Notices::PlayItemChanged.observe([this] {
        showPlayerState();
        // The reload is what moves the highlight to the new song. It comes before the scrolling,
        // so that pathOf searches the present queue and not the former one.
        initSource();
        scrollToPlayingItem(true);
    }));
    observations_.push_back(Notices::PlayStatusChanged.observe([this] { showPlayerState(); }));
    observations_.push_back(RaSetting::currentSettings().observeKey(
        "repeatMode", [this](const KeyChange &) { showPlayerState(); }));
    observations_.push_back(Notices::QueueChanged.observe([this] { initSource(); }));
    observations_.push_back(Notices::KNotificationListNotify.observe([this] { initSource(); }));
    observations_.push_back(Notices::SongsCollectionChanged.observe([this] { initSource(); }));
    observations_.push_back(Notices::kNotificationSkinChanged.observe([this] { applySkin(); }));
    observations_.push_back(Notices::NotificationOrientationStateChanged.observe([this] { close(); }));
}

void RaPlayListController::initSource() {
    // The former list is kept until the end because followRows compares old rows with new ones:
    // before indexes former, now indexes tableSource_. With one song put in at the top, old row 5
    // matches new row 6.
    const auto former =
        std::exchange(tableSource_, AuMusicPlayer::sharedMusicPlayer().playCollection().items());
    emptyTipsLabel_->setHidden(!tableSource_.isEmpty());
    table_->reloadData();
    // At the top, too: a finger may be on its way to one of the first.
    table_->followRows([&](int before, int now) { return isSameSong(former[before], tableSource_[now]); },
                       RaPlayListCell::Height);
}

void RaPlayListController::showPlayerState() {
    // Selected shows the pause picture that applySkin set for that state.
    playButton_->setSelected(AuMusicPlayer::sharedMusicPlayer().isPlaying());
    playModeButton_->setImage(UIImage::named(QueueModePictures.at(RaSetting::currentSettings().repeatMode()))
                                  .tinted(SkinColors::current().text));
}

// Gives the first matching row, so a song queued twice is found at its upper place. A null song
// matches nothing and yields no path.
std::optional<IndexPath> RaPlayListController::pathOf(const MediaItemPtr &song) const {
    const auto found =
        std::ranges::find_if(tableSource_, [&](const MediaItemPtr &one) { return isSameSong(one, song); });
    if (found == tableSource_.end())
        return {};
    return IndexPath{0, static_cast<int>(found - tableSource_.begin())};
}

void RaPlayListController::scrollToPlayingItem(bool animated) {
    if (const auto path = pathOf(AuMusicPlayer::sharedMusicPlayer().currentMediaItem()))
        table_->scrollToRow(*path, ScrollPosition::Middle, animated);
}

CellPtr RaPlayListController::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<RaPlayListCell>();
    const auto song = tableSource_.at(path.row);
    cell->setModel(song, path.row, isCurrentSong(song));
    // Set again at each dequeue, since a reused cell may come from another row. The cell passes
    // its song along, so no row number is kept that a changed queue would make wrong.
    cell->heartTapped = {weak(this), [this](const MediaItemPtr &tapped) { didTapHeart(tapped); }};
    return cell;
}

void RaPlayListController::didSelect(UITableView &, IndexPath path) {
    // A tap during the slide would otherwise start a song on a sheet that is still moving or
    // already leaving.
    if (animating_)
        return;
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    const auto song = tableSource_.at(path.row);
    // The play button of an idle player would go on to the next song.
    if (isCurrentSong(song) && player.playbackStatus() != PlaybackStatus::Idle)
        player.play();
    else
        player.playMediaItem(song);
}

void RaPlayListController::didTapHeart(const MediaItemPtr &song) {
    // The answer may come after a dialog, when the queue has changed. So the song is captured
    // instead of its row, and the source is renewed before the animation looks the row up.
    toggleFavourite(song, {weak(this),
                           [this, song](bool collected) {
                               initSource();
                               showCollectedAnimation(collected, song);
                           }});
}

void RaPlayListController::showCollectedAnimation(bool collected, const MediaItemPtr &song) {
    const auto path = pathOf(song);
    if (!path)
        return;
    // The heart is drawn on the sheet, so the row's top is converted from the table. Row 2 of an
    // unscrolled table has its top at 100, or 140 on the sheet; a collected heart starts 25 lower,
    // at 165.
    const QRectF high(20, table_->convertRect(table_->rectForRow(*path), sheet_.get()).top(), 64, 64);
    SongMarks::driftHeart(*sheet_, collected ? high.translated(0, 25) : high, collected);
}

QRectF RaPlayListController::shownSheetFrame() {
    const auto all = view()->bounds();
    // Rests the sheet on the bottom edge at full width. A view 800 high gives a top of 320; one
    // only 400 high gives 0, and the sheet shrinks to fit.
    return all.adjusted(0, std::max(0.0, all.height() - ContentSize.height()), 0, 0);
}

void RaPlayListController::viewDidLayoutSubviews() {
    // During a slide a layout would throw the sheet to its resting place. popUp asks for a layout
    // afterwards to catch up with what was skipped.
    if (!animating_)
        sheet_->setFrame(shownSheetFrame());
}

void RaPlayListController::closeWhenTurned(UIView &cover) {
    cover.add<TurnWatcher>(cover.bounds(), Deferred<>{weak(this), [this] { close(); }});
}

void RaPlayListController::popUp(UIView &over) {
    if (std::exchange(animating_, true))
        return;
    // The caller may drop its pointer right after popUp, so this hold keeps the controller alive
    // until popDown's matching release.
    ControllerUtility::RaControllerRetain(weak(this).lock());
    view()->setFrame(over.bounds());
    view()->setAutoresizing(Flexible::Width | Flexible::Height);
    view()->setBackground(QColor(Qt::transparent));
    over.addSubview(view());
    closeWhenTurned(*view());
    // Depends on the view already having the size of over. The sheet then starts one sheet height
    // lower, out of sight, and the list is scrolled there without animation.
    const auto shown = shownSheetFrame();
    sheet_->setFrame(shown.translated(0, shown.height()));
    scrollToPlayingItem(false);
    const auto slide = [&] {
        sheet_->setFrame(shown);
        view()->setBackground(QColor(0, 0, 0, 100));
    };
    UIView::animate(QueueSlideSeconds, slide, {weak(this), [this](bool) {
                                                   animating_ = false;
                                                   shakeAlongY(*sheet_);
                                                   view()->setNeedsLayout();
                                               }});
}

bool RaPlayListController::escapePressed() {
    close();
    return true;
}

void RaPlayListController::popDown() {
    // Also ignores a close that arrives while the sheet is still sliding up or already sliding
    // down, so the release below runs once.
    if (std::exchange(animating_, true))
        return;
    const auto slide = [&] {
        sheet_->setFrame(sheet_->frame().translated(0, sheet_->frame().height()));
        view()->setBackground(QColor(Qt::transparent));
    };
    UIView::animate(QueueSlideSeconds, slide, {weak(this), [this](bool) {
                                                   animating_ = false;
                                                   view()->removeFromSuperview();
                                                   // Comes last because it may give up the last hold on
                                                   // this controller.
                                                   ControllerUtility::RaControllerRelease(*this);
                                               }});
}

void RaPlayListController_iPad::showInPopover(UIView &anchor) {
    const auto popover = make<UIPopoverController>(weak(this).lock());
    // Kept as a weak pointer: the controller can reach its popover but doesn't keep it alive.
    pop_ = popover;
    popover->setContentSize(ContentSize);
    view()->setBackground(SkinColors::current().controlGround); // and so the popover's arrow
    scrollToPlayingItem(false);
    // Above a button at the window's foot, so that it leaves the button's neighbours free.
    const bool fitsAbove = anchor.convertPoint({}, nullptr).y() > ContentSize.height() + 40;
    popover->present(anchor.bounds(), anchor,
                     fitsAbove ? Arrow::Down : Arrow::Up | Arrow::Down | Arrow::Left | Arrow::Right, true);
    PopoverControllerQueue::shared().appendPopoverController(popover);
    // Watches the view around this one, as the content itself is given a fixed size. That view
    // exists only after present has run.
    if (auto *cover = view()->superview())
        closeWhenTurned(*cover);
}

void RaPlayListController_iPad::close() {
    // popDown is bypassed, since nothing was retained or slid in here. Once the popover is gone, a
    // further close does nothing.
    if (const auto popover = pop_.lock())
        popover->dismiss(true);
}
