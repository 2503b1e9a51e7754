/*
 * Walks through the whole program by finger and checks at each stop what could be wrong on any
 * screen. A visit starts at home, follows a way of text keys and ends in look(), which saves a
 * picture and the screen reader's view before it runs the checks. Below that, seek() scrolls until
 * a text can be touched, and arrive() waits after a step until requests are answered and nothing
 * is loading. The constructor has to prepare settings, network and songs before it launches the
 * program, and the destructor takes things down in reverse.
 */
#include "shell/tour/Tour.h"

#include "account/favourites/SongsCollector.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/settings/GuideFlags.h"
#include "library-screens/rows/SongTableViewCell.h"
#include "pictures/ImageProcessing.h"
#include "platform/core/Bundle.h"
#include "platform/core/Keychain.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/Reachability.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/MenuButton.h"
#include "platform/ui/controls/UISwitch.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/scrolling/UICollectionView.h"
#include "platform/ui/scrolling/UITableView.h"
#include "platform/ui/views/WebView.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/now-playing/FloatingPanel.h"
#include "player-screens/now-playing/MusicPlayerController.h"
#include "player-screens/now-playing/MusicPlayerPortraitView.h"
#include "player-screens/now-playing/PageView.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/NTabBar.h"
#include "screen-framework/PageGuideController.h"
#include "screen-framework/PlayerViews.h"
#include "shell/frames/MasterTableViewCell.h"
#include "shell/frames/UserAvatarView.h"
#include "shell/tour/SongsOnTour.h"
#include "stand-in/EffectPaths.h"
#include "themes/ThemeManage.h"
#include "ui-kit/bars/TVNavigationBar.h"
#include "ui-kit/controls/TVAutoScrollLabel.h"

#include <ranges>

namespace {

// What the program itself says, and not a song or a list.
QSet<QString> textsIn(const QString &language) {
    QFile table(":/texts.tsv");
    EXPECT_TRUE(table.open(QIODevice::ReadOnly));
    QSet<QString> texts;
    // Traditional Chinese has the third column, and any other language gets the second. A line
    // with too few columns adds an empty text, which does no harm because empty labels are passed
    // over.
    const int column = language == "zh-Hant" ? 2 : 1;
    while (!table.atEnd())
        texts.insert(QString::fromUtf8(table.readLine()).trimmed().split(u'\t').value(column));
    return texts;
}

bool isCut(const UILabel &label) {
    // Half a point of grace, so that rounding in the layout doesn't count as cut.
    const QSizeF room = label.bounds().size() + QSizeF(0.5, 0.5);
    // A minimum font size other than 0 lets a single line shrink to fit, so such a label doesn't
    // count as cut.
    if (label.numberOfLines() == 1)
        return label.minimumFontSize() == 0 && textSize(label.text(), label.font()).width() > room.width();
    // Several lines are wrapped at the label's width with practically endless height, and the
    // height they need is then compared.
    return textSize(label.text(), label.font(), {room.width(), 10000}).height() > room.height();
}

// A finger that aims at its middle touches it, or what it is a part of.
bool isInReach(const UIView &view) {
    const UIView *hit = view.window() ? view.window()->hitTest(Hand::middleOf(view)) : nullptr;
    // Both directions count: the touch may land on a part inside the view, or on the row that a
    // label belongs to.
    return hit && (hit->isDescendantOf(view) || view.isDescendantOf(*hit));
}

// A tap on a screen's title only leads to the top of its list.
bool isTitle(const UIView &view) {
    // The nearest scrolling label decides, and it is a title if it lies directly in a navigation
    // bar. Such labels elsewhere, as in a row, can be tapped as usual.
    for (const auto *part = &view; part; part = part->superview())
        if (dynamic_cast<const TVAutoScrollLabel *>(part))
            return dynamic_cast<const TVNavigationBar *>(part->superview()) != nullptr;
    return false;
}

// Where the picture that is the whole button lets through what lies behind.
bool isClearAt(const UIButton &button, QPointF point) {
    const UIImage picture = button.backgroundImage();
    const QSizeF area = button.bounds().size();
    // A button with an icon, a title or a filled background is more than its picture, so it isn't
    // called clear anywhere.
    if (picture.isNull() || area.isEmpty() || !button.image().isNull() || !button.title().isEmpty() ||
        button.background().style() != Qt::NoBrush)
        return false;
    // The point is scaled from the button to the picture: at x = 10 in a button 40 wide, a picture
    // 80 wide is read at 20. Where there is no pixel, it counts as clear.
    const auto color = colorAtPixel(picture, {point.x() * picture.size().width() / area.width(),
                                              point.y() * picture.size().height() / area.height()});
    return !color || color->alphaF() < 0.1;
}

// Not simply the opposite of isClearAt: a button without a background picture is neither clear nor
// solid.
bool isSolidAt(const UIButton &button, QPointF point) {
    return !button.backgroundImage().isNull() && !isClearAt(button, point);
}

} // namespace

Tour::Tour(const Surroundings &surroundings)
    : surroundings_(surroundings), ownTexts_(textsIn(surroundings.language)) {
    // The keychain lies in the tour's own home folder, so logging in leaves no trace in the
    // user's.
    Keychain::useFile(home.path("keychain.plist"));
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    Bundle::setLanguage(surroundings.language);
    // Without the service the tour is offline in effect, and the visits that need an account or
    // online lists leave early.
    if (surroundings.hasService) {
        auto &effects = service_.emplace().state<stand_in::CloudEffects>().ofSong;
        // This is the song that visitPlayer plays, so the effects screen has something to show for
        // it.
        effects["清晨的海|林晚"] = effects.first();
    }
    writeSongsOnTour();

    deviceFacts().isPad = surroundings.idiom == Idiom::Pad; // each has its own guides
    markGuideAsSeen(GuideFlag::SideBar);
    std::ignore = PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun);
    launch(surroundings.idiom);
    window().surface().resize(surroundings.window);
    ThemeManage::shared().replaceThemeWithThemeName(surroundings.skin, SkinType::BuiltIn);
    readSongs();
    // The reader refers to the window and the hand, so it can't be made before the launch.
    reader_.emplace(window(), *hand);
}

Tour::~Tour() {
    // The reader goes before the window it refers to, and open requests are cancelled so that no
    // answer reaches a program that is quitting.
    reader_.reset();
    HttpQueue::shared().cancelAll();
    quit();
}

void Tour::arrive() {
    const QString loading = Bundle::text("loading");
    // An empty queue isn't enough, since a screen may still show its loading text after the last
    // answer.
    const auto isAnswered = [&] { return HttpQueue::shared().requests().isEmpty() && !hand->sees(loading); };
    do {
        EXPECT_TRUE(until([&] { return RunLoop::settle() && isAnswered(); }));
        settle();
    } while (!isAnswered()); // one answer leads to the next question, such as for its pictures
}

// By hand

ViewPtr Tour::inReach(const QString &text) {
    // Texts are compared whole. A view that is covered or scrolled away is passed over, so the
    // result can be tapped at once.
    for (const auto &view : hand->findAll())
        if (view->readableText() == text && !isTitle(*view) && isInReach(*view))
            return view;
    return nullptr;
}

// How far the list can be scrolled towards its end, or back to its start.
double Tour::roomIn(const UIScrollView &list, bool towardsEnd) {
    // A list at its start has an offset of minus its top inset, so the sum is 0 there. With 1000
    // of content, insets of 50 and 50 and a height of 600, the whole way is 500: at offset -50 all
    // of it lies ahead, at 450 nothing.
    const double gone = list.contentOffset().y() + list.contentInset().top();
    const double all = list.contentSize().height() + list.contentInset().top() +
                       list.contentInset().bottom() - list.bounds().height();
    return towardsEnd ? all - gone : gone;
}

// The list with the most to come.
bool Tour::dragOn(bool towardsEnd) {
    constexpr double LeastDrag = 20; // less is a tap
    std::shared_ptr<UIScrollView> longest;
    // Room of up to 1 counts as none, so rounding can't keep a finished list going. Between equals
    // the first one found stays.
    for (const auto &list : hand->findAll<UIScrollView>())
        if (isInReach(*list) && roomIn(*list, towardsEnd) > (longest ? roomIn(*longest, towardsEnd) : 1))
            longest = list;
    if (!longest)
        return false;
    // A third of the list's height, or what is left if that is less, but at least 20. A list 600
    // high with 500 to go is dragged by 200, and one with 5 to go by 20.
    const double way =
        std::max(LeastDrag, std::min(roomIn(*longest, towardsEnd), longest->bounds().height() / 3));
    const auto middle = Hand::middleOf(*longest);
    // The finger moves up to bring on what lies further down.
    hand->drag(middle, middle + QPointF(0, towardsEnd ? -way : way));
    arrive();
    return true;
}

ViewPtr Tour::seek(const QString &text) {
    constexpr int MostDrags = 12;
    // Searches to the end first and then back, because the list may have been left in the middle.
    // Twelve drags of a third cover up to four times its height each way. A direction is given up
    // early when no list can move further.
    for (const bool towardsEnd : {true, false})
        for (int drags = 0; drags < MostDrags; ++drags)
            if (const auto view = inReach(text))
                return view;
            else if (!dragOn(towardsEnd))
                break;
    // The failure is recorded without ending the tour, and callers have to cope with the null.
    ADD_FAILURE() << "No way to " << qPrintable(text) << " among " << qPrintable(hand->texts().join(u" | "));
    return nullptr;
}

void Tour::tap(const char *textKey) {
    if (const auto target = seek(Bundle::text(textKey)))
        hand->tap(*target);
    arrive();
}

void Tour::openMenu() {
    // The phone has a menu button of its own. On the tablet the way in is the plain button that
    // lies beside the user's avatar.
    if (isPhone())
        hand->tap(*hand->find<MenuButton>());
    else
        for (const auto &view : hand->find<UserAvatarView>()->superview()->subviews())
            if (const auto gear = std::dynamic_pointer_cast<UIButton>(view))
                hand->tap(*gear);
    arrive();
}

void Tour::openAccount() {
    // On the phone the avatar is reached through the menu, which opens from home. The tablet needs
    // neither step.
    if (isPhone()) {
        goHome();
        openMenu();
    }
    hand->tap(*hand->find<UserAvatarView>());
    arrive();
}

void Tour::closeMenu() {
    hand->key(Qt::Key_Escape);
    arrive();
}

bool Tour::isHome() {
    // Having nothing to pop isn't enough, since a menu or a panel may cover the root screen. So
    // the menu button must also show its closed form and be in reach, or, where there is no such
    // button, a row of the side table.
    if (ControllerUtility::currentActiveNavigationController()->canPopViewControllers())
        return false;
    if (const auto menu = hand->find<MenuButton>())
        return menu->style() == MenuButton::Style::Menu && isInReach(*menu);
    return std::ranges::any_of(hand->findAll<MasterTableViewCell>(),
                               [](const auto &row) { return isInReach(*row); });
}

// The order matters, because several ways out can exist at once: a left button that can be touched
// comes first, then the player in front, then the open menu, and Escape for anything else.
void Tour::goBack() {
    std::shared_ptr<UIButton> back;
    for (const auto &bar : hand->findAll<TVNavigationBar>())
        for (const auto &button : bar->leftButtons())
            if (!back && isInReach(*button))
                back = button;
    const auto menu = hand->find<MenuButton>();
    const auto player = MusicPlayerController::sharedMusicPlayerController();
    if (back)
        hand->tap(*back);
    else if (player->isFront())
        hand->tap(*playerControl("ListButton"));
    else if (menu && menu->style() == MenuButton::Style::Open)
        hand->tap(*menu);
    else
        return closeMenu();
    arrive();
}

UIControl *Tour::playerControl(const QString &id) {
    // A control may be on any page of the portrait view, also one that isn't showing. An unknown
    // id gives null.
    const auto pages = MusicPlayerController::sharedMusicPlayerController()->portraitView().pages();
    for (const auto *page : pages)
        if (auto *control = page->control<UIControl>(id))
            return control;
    return nullptr;
}

void Tour::goHome() {
    // The limit of eight steps keeps a screen without a way back from holding the tour up for
    // good.
    for (int steps = 0; !isHome() && steps < 8; ++steps)
        goBack();
    EXPECT_TRUE(isHome()) << "No way back from " << qPrintable(hand->texts().join(u" | "));
}

// What is wrong with any screen

void Tour::look(const QString &stop) {
    arrive();
    // The number is filled up to three digits, as in 007, so the saved pictures sort in the order
    // of the visits.
    const auto name = QString("%1-%2-%3").arg(surroundings_.name).arg(++stops_, 3, 10, QChar(u'0')).arg(stop);
    hand->save(name);
    reader_->save(name);
    checkTexts(stop);
    checkButtons(stop);
    // This moves the lists, so it has to come after the pictures are saved.
    dragLists(stop);
    checkHearts(stop);
    checkNames(stop);
}

void Tour::checkTexts(const QString &stop) {
    for (const auto &label : hand->findAll<UILabel>())
        if (!label->text().isEmpty()) {
            // Looking up a text that is no key is expected to give it back unchanged. A difference
            // therefore means that the label shows a key which was never translated.
            EXPECT_EQ(label->text(), Bundle::text(label->text()))
                << "The key of a text is shown at " << qPrintable(stop);
            // Names of songs and lists may be too long for their label; the program's own texts
            // may not.
            EXPECT_FALSE(ownTexts_.contains(label->text()) && isCut(*label))
                << '"' << qPrintable(label->text()) << "\" is cut at " << qPrintable(stop);
        }
}

// Where a button is seen, its neighbour doesn't take the tap.
void Tour::checkButtons(const QString &stop) {
    // Seven by seven points, each in the middle of its field. Place 8 is column 1 of row 1, so it
    // lies at 1.5 sevenths of the width and of the height.
    constexpr int Points = 7;
    for (const auto &button : hand->findAll<UIButton>()) {
        const auto isLost = [&](int place) {
            const QPointF point((place % Points + 0.5) * button->bounds().width() / Points,
                                (place / Points + 0.5) * button->bounds().height() / Points);
            const auto *hit =
                dynamic_cast<const UIButton *>(window().hitTest(button->convertPoint(point, nullptr)));
            // All of it must hold: a sibling button takes the touch, this button is visibly solid
            // there, and the sibling is see-through at the same spot. An overlap where the upper
            // button is solid too is what the eye expects.
            return hit && hit != button.get() && hit->superview() == button->superview() &&
                   isSolidAt(*button, point) && isClearAt(*hit, button->convertPoint(point, hit));
        };
        EXPECT_FALSE(std::ranges::any_of(std::views::iota(0, Points * Points), isLost))
            << "A button takes the tap on its neighbour at " << qPrintable(stop);
    }
}

// A list goes with the finger, and nothing else does. What is in a web page moves by itself.
void Tour::dragLists(const QString &stop) {
    for (const auto &list : hand->findAll<UIScrollView>()) {
        if (dynamic_cast<WebView *>(list.get()))
            continue;
        const auto place = [&] { return list->superview()->convertRect(list->frame(), nullptr); };
        const QRectF before = place();
        // The middle of the part inside the window, since a list may reach beyond its edge.
        const QPointF middle = (before & window().bounds()).center();
        const double room = roomIn(*list, true);
        const bool isList =
            dynamic_cast<UITableView *>(list.get()) || dynamic_cast<UICollectionView *>(list.get());
        const double way = std::min(300.0, before.height() / 3);
        // Tables and collections are tried even if everything fits, to see that the screen behind
        // stays put. Other scrolling views need something to scroll, and all need height for a
        // drag of at least 30.
        if ((!isList && room < 1) || way < 30 || !isInReach(*list))
            continue;
        const double offset = list->contentOffset().y();
        hand->press(middle);
        hand->moveTo(middle - QPointF(0, way));
        // Checked while the finger is still down, because a screen that was pulled along could
        // spring back once it is lifted.
        EXPECT_EQ(place(), before) << "The finger takes the whole screen along at " << qPrintable(stop);
        EXPECT_TRUE(room <= 1 || list->contentOffset().y() > offset)
            << "A list can't be scrolled at " << qPrintable(stop);
        // Resting before the lift keeps the drag from turning into a fling, which would carry the
        // list on.
        hand->wait(200);
        hand->lift();
        arrive();
        // Brings the list back by as far as it went, so the visit continues from where it was. A
        // shift of 20 or less is left, because so short a drag could count as a tap.
        if (const double gone = list->contentOffset().y() - offset; gone > 20)
            hand->drag(middle - QPointF(0, gone), middle);
        arrive();
    }
}

// A song has one heart, wherever it is shown.
void Tour::checkHearts(const QString &stop) {
    const auto song = AuMusicPlayer::shared().currentMediaItem();
    if (!song)
        return;
    const bool isFavourite = SongsCollector::shared().isIncludeMediaItem(*song);
    // Rows are matched by title alone, so the titles of the collection have to differ from one
    // another.
    for (const auto &row : hand->findAll<SongContentView>())
        EXPECT_FALSE(row->titleText() == song->title() && row->collected() != isFavourite)
            << "The heart of the song's row is wrong at " << qPrintable(stop);
    // The bar's heart has no type of its own here. It is recognised by its selected picture, which
    // must equal the one from the current theme.
    const QImage heart = currentTheme()->playBarPanel().inloveImage().pixels();
    const auto bar = hand->find<PlayerBar>();
    for (const auto &button : hand->findAll<UIButton>())
        EXPECT_FALSE(bar && button->isDescendantOf(*bar) && button->selected() != isFavourite &&
                     button->image(ControlState::Selected).pixels() == heart)
            << "The heart of the player's bar is wrong at " << qPrintable(stop);
}

// Who can't see the screen finds whatever there is by its name.
void Tour::checkNames(const QString &stop) {
    const auto placeOf = [](const QRect &place) {
        return QString("%1 x %2 at %3, %4")
            .arg(place.width())
            .arg(place.height())
            .arg(place.x())
            .arg(place.y());
    };
    // Lists and popup menus need no name. Groups and blank tiles don't either, unless they can be
    // pressed.
    const auto isGround = [](QAccessibleInterface &thing) { // it only holds others, or fills a line
        const auto role = thing.role();
        const bool isBlankTile = role == QAccessible::ListItem && thing.state().offscreen;
        return role == QAccessible::List || role == QAccessible::PopupMenu ||
               ((role == QAccessible::Grouping || isBlankTile) && !Reader::canPress(thing));
    };
    // Compared as text with an empty string, so that a failure prints the names of the things
    // concerned.
    EXPECT_EQ(reader_->nameless.join(u", ").toStdString(), "")
        << "It was sent there up to " << qPrintable(stop);
    for (auto *thing : reader_->all())
        EXPECT_FALSE(!isGround(*thing) && Reader::nameOf(*thing).isEmpty())
            << "The " << Reader::roleOf(*thing) << " that is " << qPrintable(placeOf(thing->rect()))
            << " in \"" << qPrintable(Reader::nameOf(*thing->parent())) << "\" has no name at "
            << qPrintable(stop);
    for (const auto &view : hand->findAll()) {
        const auto middle = Hand::middleOf(*view);
        const auto *hit = window().hitTest(middle);
        if (!hit || !hit->isDescendantOf(*view) || !view->accessibleElement().isPressable)
            continue;
        // Where the finger finds something to press, the reader must find more than the window
        // itself. Views that are covered at their middle have been skipped before.
        EXPECT_NE(reader_->at(middle), reader_->window())
            << typeid(*view).name() << " can't be found at " << qPrintable(stop);
    }
}

// The way

void Tour::visitTabs(const QString &stop) {
    // The first bar that can be touched is the one in front, and the rest are left alone. Its
    // stops are numbered, as in local-1 and local-2; a screen without tabs gets a single look.
    for (const auto &bar : hand->findAll<NTabBar>()) {
        const auto buttons = bar->tabButtons();
        if (buttons.empty() || !isInReach(*buttons.front()))
            continue;
        int page = 0;
        for (const auto &button : buttons) {
            hand->tap(*button);
            look(QString("%1-%2").arg(stop).arg(++page));
        }
        return;
    }
    look(stop);
}

void Tour::visit(const QString &stop, const Way &way, const std::function<void()> &stayThere) {
    goHome();
    // Steps are plain character pointers, so Menu is recognised by its address and not by its
    // letters.
    for (const auto *step : way)
        if (step == Menu)
            openMenu();
        else
            tap(step);
    // A guide lies over the screen when it first opens, so it is looked at and then dismissed
    // before the tabs can be tapped.
    if (inReach(Bundle::text("Guide Done"))) {
        look(stop + "-guide");
        tap("Guide Done");
    }
    visitTabs(stop);
    if (stayThere)
        stayThere();
}

void Tour::visitRoots() {
    if (isPhone())
        return visitTabs("root");
    // The tablet has a side table in place of the phone's root tabs, and each of its rows leads to
    // a root screen.
    for (const auto &row : hand->findAll<MasterTableViewCell>()) {
        hand->tap(*row);
        visitTabs("root");
    }
}

void Tour::visitLibrary() {
    // The phone needs one more step into the local music, so the same ways serve both devices.
    const auto inLibrary = [this](const Way &way) {
        Way whole{"My"};
        if (isPhone())
            whole.push_back("Local Music");
        whole.insert(whole.end(), way.begin(), way.end());
        return whole;
    };
    visit("local", inLibrary({}), [this] {
        if (!isPhone())
            return;
        tap("Songs");
        const auto firstSong = [this] {
            const auto rows = hand->findAll<SongTableViewCell>();
            // Rows may be found in any order, so the one with the lowest index counts as first.
            // Without rows the title is empty.
            const auto first = std::ranges::min_element(rows, {}, &SongTableViewCell::index);
            return first == rows.end() ? QString() : (*first)->songContentView().titleText();
        };
        for (const auto &bar : hand->findAll<TVNavigationBar>())
            if (!bar->rightButtons().empty() && isInReach(*bar))
                hand->tap(*bar->rightButtons().front());
        look("list-menu");
        tap("Sort List");
        look("sort-menu");
        const QString first = firstSong();
        // The arrow sits near the right edge of the row, so the tap keeps the row's height but
        // goes 30 points in from the window's edge. A tap on the text would be a different choice.
        if (const auto row = seek(Bundle::text("SortByTitle")))
            hand->tap(QPointF(window().bounds().width() - 30, Hand::middleOf(*row).y()));
        arrive();
        EXPECT_NE(firstSong(), first) << "The arrow turns the order over";
    });
    visit("favourite-songs", {"My", "Favorite Songs"});
    visit("favourite-lists", {"My", "Favorite Lists"});
    visit("artist", inLibrary({"Artist", "Anna Field"}));
    visit("album", inLibrary({"Album", "慢船"}));
    visit("folder", inLibrary({"Folders", "录音"}), [this] {
        // Held down where a tap would play the song, this opens the song's menu instead.
        if (const auto row = hand->find<SongTableViewCell>())
            window().touches().pressedLong(Hand::middleOf(*row));
        look("song-menu");
        tap("Add To List");
        look("add-to-list");
        closeMenu();
    });
}

void Tour::visitSettings() {
    visit("settings", {Menu, "sidebarmenu setting"}, [this] {
        for (const char *row : {"Online Music Quality", "Download Song", "Show Headset Usage Tip"}) {
            tap(row);
            look(QString("settings-") + row);
            goBack();
        }
    });
    visit("skins", {Menu, "sidebarmenu setting", "sidebarmenu skin"});
    visit("about", {Menu, "sidebarmenu about"});
    if (service_)
        visit("feedback", {Menu, "sidebarmenu about", "Send Suggestions"});
    visit("upload", {Menu, "sidebarmenu wifi"}, [this] {
        if (hand->sees(Bundle::text("StartWifiFailed"))) // another program on this machine has the port
            tap("确定");
    });
    visit("sleep", {Menu, "sidebarmenu sleep"});
    visit("effects", {Menu, "sidebarmenu eq"});
}

void Tour::visitOnlineLists() {
    if (!service_)
        return;
    // Each pair is the name for the saved pictures and the text on the tile to tap.
    const std::pair<const char *, const char *> lists[] = {
        {"online-songs", "热歌榜"}, {"plaza", "音乐广场"}, {"radio", "电台"}, {"grid", "精选歌单"},
        {"categories", "心情"},     {"singers", "歌手"},   {"videos", "MV"}};
    for (const auto &[stop, tile] : lists)
        visit(stop, {"Online", tile});
}

void Tour::openSongs() {
    goHome();
    tap("My");
    if (isPhone())
        tap("Local Music");
    tap("Songs");
}

void Tour::tapHeart(const QString &song) {
    // The title has to belong to a song row. Otherwise the cast gives null and nothing is tapped.
    // The heart's place is given within the row and is converted to the window for the finger.
    if (const auto row = std::dynamic_pointer_cast<SongContentView>(seek(song)))
        hand->tap(row->convertPoint(row->collectedFrame().center(), nullptr));
    arrive();
}

void Tour::visitPlayer() {
    openSongs();
    // Made a favourite before it plays, so checkHearts finds a filled heart both in the row and in
    // the player's bar.
    tapHeart("清晨的海");
    tap("清晨的海");
    EXPECT_TRUE(until([] { return AuMusicPlayer::shared().playbackStatus() == PlaybackStatus::Playing; }));
    AuMusicPlayer::shared().seek(31);
    look("player-bar");

    const auto window = this->window().bounds();
    // The two ends of a fling, at a tenth and at eight tenths of the width and on the same height,
    // so that it is purely sideways.
    const QPointF left(window.width() * 0.1, window.height() / 3), right(window.width() * 0.8, left.y());
    hand->tap(hand->find<PlayerBar>()->convertPoint({20, 20}, nullptr));
    look("now-playing");
    using Tool = FloatingPanel::Tool;
    // The panel is called up anew for each tool, because a tool opens something of its own over
    // the player, which is closed at the end of the round.
    for (const auto tool : {Tool::LyricAdjust, Tool::ChangeLyric, Tool::ChangePicture, Tool::LyricSetting}) {
        hand->tap(QPointF(window.width() / 2, 130));
        look("floating-panel");
        hand->tap(hand->find<FloatingPanel>()->button(tool));
        look(QString("lyric-tool-%1").arg(static_cast<int>(tool)));
        closeMenu();
    }
    // To the left brings the lyrics page, and back to the right restores the page on which the
    // buttons below are looked for.
    hand->fling(right, left);
    look("lyric");
    hand->fling(left, right);
    arrive();
    const struct {
        const char *button;
        bool isScreen; // on the phone, with a way back; else a menu
    } stops[] = {
        {"EQButton", true}, {"SleepButton", true}, {"ShareButton", false}, {"PlayingListButton", false}};
    for (const auto &[id, isScreen] : stops) {
        hand->tap(*playerControl(id));
        arrive();
        // A switch is found on some of these stops only, and it is turned over when there is a
        // service to answer.
        if (const auto sharedEffects = hand->find<UISwitch>(); sharedEffects && service_)
            hand->tap(*sharedEffects);
        visitTabs(id);
        // A full screen on the phone has a button back. Menus, and all of these stops on the
        // tablet, are closed with Escape.
        if (isPhone() && isScreen)
            goBack();
        else
            closeMenu();
    }
}

void Tour::visitAccount() {
    openSongs();
    openAccount();
    look("log-in");
    tap("Register");
    look("register");
    // Without a service nobody can log in, so the tour ends at the two forms.
    if (!service_)
        return;
    goBack();
    // Gives the keyboard to the mail field, recognised by its placeholder, before anything is
    // typed.
    for (const auto &field : hand->findAll<UITextField>())
        if (field->placeholder() == Bundle::text("input your mailbox"))
            hand->tap(*field);
    for (const char *entry : {"anna@example.org", "secret-anna"}) {
        hand->type(entry);
        hand->key(Qt::Key_Return); // on to the password, then logged in
        arrive();
    }
    look("logged-in");
    tap("不同步"); // so the playing song is no favourite any more
    // The songs are shown again under the account, so the look that follows compares the hearts
    // with the changed favourites.
    openSongs();
    look("songs-of-account");
    openAccount();
    look("profile");
}
