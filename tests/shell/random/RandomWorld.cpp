#include "shell/random/RandomWorld.h"

#include "account/RaUser.h"
#include "account/RaUserAPI.h"
#include "account/RaUserDic.h"
#include "online/models/OnlineListInfoModel.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/net/Reachability.h"
#include "playback/player/AuMusicPlayer.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/SharedScreens.h"
#include "shell/app/RaResponser.h"
#include "stand-in/Catalogue.h"
#include "support/TaggedSong.h"
#include "themes/ThemeManage.h"

#include <QDirIterator>

namespace {

// Also sets how many files changeFiles() lets gather, which is four times as many.
constexpr int SongsAtFirst = 24;

} // namespace

RandomWorld::RandomWorld(WholeApplication &application, Dice &dice, bool hasService)
    : application_(application), dice_(dice) {
    // Without a service the optional stays empty, and whatever dereferences it must not be called;
    // change() sees to that by its weights.
    if (hasService)
        service_.emplace();
    calmDown();
    // The dice may give the same name twice, so there can be fewer songs than this.
    for (int song = 0; song < SongsAtFirst; ++song)
        addSong();
}

RandomWorld::~RandomWorld() {
    // The application quits here, in the body, while the pretended desktop and the service still
    // exist; as members they are destroyed only afterwards.
    calmDown();
    application_.quit();
}

QString RandomWorld::change() {
    struct Event {
        QString (RandomWorld::*make)();
        double weight;
    };
    // A weight of 0 keeps out the events that need the service. The weights add up to 36 with it
    // and to 30 without, so files change in 8 of 36 or 8 of 30 events.
    const double online = service_ ? 1 : 0;
    const Event events[] = {{&RandomWorld::endSong, 6},         {&RandomWorld::changeFiles, 8},
                            {&RandomWorld::changeNetwork, 3},   {&RandomWorld::changeService, 5 * online},
                            {&RandomWorld::logInOrOut, online}, {&RandomWorld::pressMediaKey, 4},
                            {&RandomWorld::openAddress, 1},     {&RandomWorld::openScreen, 4},
                            {&RandomWorld::changeDate, 1},      {&RandomWorld::changeSkin, 2},
                            {&RandomWorld::runShortOfMemory, 1}};
    return (this->*dice_.pickWeighted(events).make)();
}

// Files, date, skin and log-in stay as the events have left them.
void RandomWorld::calmDown() {
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    if (service_)
        service_->setTrouble(Trouble::None);
}

QString RandomWorld::logInOrOut() {
    if (RaUser::currentActiveUser().isLoggedIn()) {
        RaUser::currentActiveUser().logout();
        return "the user is logged out";
    }
    const QString name = dice_.pick({"anna", "anna", "ben"});
    logIn(name);
    return name + " logs in";
}

void RandomWorld::logIn(const QString &name) {
    RaUserDicLogin credentials;
    credentials.setParam_user_name(name + "@example.org");
    credentials.setParam_password("secret-" + name);
    RaUserAPI::create(UserAPI::Login)->runAPIWithParam(credentials, {});
}

QString RandomWorld::endSong() {
    auto &player = AuMusicPlayer::sharedMusicPlayer();
    // The duration is in seconds: 200 gives 199940 ms, which leaves 60 ms to play. A duration of 0
    // would give -60 and is raised to 0.
    player.seekByMillisecond(std::max(player.duration() * 1000LL - 60, 0LL));
    return "the song nears its end";
}

QString RandomWorld::addSong() {
    // Six words with eight numbers, in three folders, make 144 paths. Among them are characters
    // that mean something in SQL, a leading digit and letters beyond ASCII.
    const QString title =
        dice_.pick({"Morning", "夜", "晴天", "9 Lives", "'%_", "Zoë"}) + QString::number(dice_.below(8));
    const QString name = dice_.pick({"/", "/", "/Jazz/", "/民谣/旧/"}) + title;
    const QString path = Home::documents() + name;
    // One song in four is a ready-made sound in another format, where the drawn title goes only
    // into the file's name.
    if (dice_.oneIn(4)) {
        const char *sound = dice_.pick({"flac-mono.flac", "m4a-he-64.m4a", "aac-hev2-32.aac"});
        writeFile(path + '.' + QFileInfo(sound).suffix(), testSound(sound));
    } else {
        const QString artist = dice_.pick({"Anna", "林晚", "", "A & B"});
        writeSong(path + ".mp3", {title, artist, dice_.pick({"Blue", "故事", ""})});
    }
    // The lyrics lie beside the song under the same name, with the ending exchanged.
    if (dice_.oneIn(2))
        writeFile(path + ".lrc", "[00:00.10]One\n[00:01.00]Two and a half\n[00:02.00]三\n[00:03.50]\n");
    return name + " is written";
}

QString RandomWorld::changeFiles() {
    QStringList files;
    for (QDirIterator walk(Home::documents(), QDir::Files, QDirIterator::Subdirectories); walk.hasNext();)
        files.append(walk.next());
    // A directory is listed in no fixed order. Sorted, the same throw of the dice picks the same
    // file in each run.
    files.sort();
    // The fewer files, the likelier a new one: with 24 it comes in 72 of 96 cases, with 96 or more
    // never. With none it always comes, so the pick below has something to pick from. Lyrics count
    // as files too.
    if (dice_.below(4 * SongsAtFirst) >= files.size())
        return addSong();

    const MediaItemPtr playing = AuMusicPlayer::sharedMusicPlayer().currentMediaItem();
    // Files whose path contains the title of the playing song; they are preferred half of the
    // time, so that the song often loses its file while it plays.
    const QStringList ofPlaying = playing ? files.filter(playing->title()) : QStringList();
    const QString path = dice_.pick(dice_.oneIn(2) && !ofPlaying.isEmpty() ? ofPlaying : files);
    const QString name = path.mid(Home::documents().size());
    // Of eight throws one cuts the file, two move it, one may empty its folder and four delete it.
    switch (dice_.below(8)) {
    case 0:
        QFile::resize(path, dice_.pick({0, 100, 5000}));
        return name + " is cut short";
    case 1:
    case 2:
        // There are only eight new names, and QFile::rename() doesn't replace a file that already
        // exists.
        QFile::rename(path,
                      QString("%1/Moved%2.%3")
                          .arg(Home::documents(), QString::number(dice_.below(8)), QFileInfo(path).suffix()));
        return name + " is moved";
    case 3:
        // For a file directly in the documents folder the filter matches every file there is, so
        // this is let through only once in eight times. Otherwise just the one file is deleted.
        if (QFileInfo(path).path() != Home::documents() || dice_.oneIn(8)) {
            for (const QString &neighbour : files.filter(QFileInfo(path).path() + '/'))
                QFile::remove(neighbour);
            return "the folder of " + name + " is emptied";
        }
        [[fallthrough]];
    default:
        QFile::remove(path);
        return name + " is deleted";
    }
}

QString RandomWorld::changeNetwork() {
    using enum NetworkStatus;
    const auto status =
        dice_.pick({NotReachable, ReachableViaWWAN, ReachableViaWiFi, ReachableViaWiFi, ReachableViaWiFi});
    Reachability::pretend(status);
    return QString("the network's status is %1").arg(static_cast<int>(status));
}

QString RandomWorld::changeService() {
    using enum Trouble;
    // Three times in five the service is well. Of the eleven other choices Hostile has four and
    // Slow has two.
    const Trouble trouble = dice_.below(5) < 3 ? None
                                               : dice_.pick({Slow, Slow, Failing, HangingUp, Cut, ErrorPage,
                                                             Refusing, Hostile, Hostile, Hostile, Hostile});
    service_->setTrouble(trouble);
    return QString("the service's trouble is %1").arg(static_cast<int>(trouble));
}

QString RandomWorld::pressMediaKey() {
    // Draws from Play to EndSeekingForward, both included, which needs the commands between them
    // to have consecutive values.
    const int command = AppWindow::Play + dice_.below(AppWindow::EndSeekingForward - AppWindow::Play + 1);
    application_.window().remoteControlReceived(command);
    return QString("remote command %1").arg(command);
}

QString RandomWorld::openAddress() {
    const QString address = dice_.pick({"orvan://play?target=song&id=1001", "orvan://play?target=song&id=7",
                                        "orvan://open?target=user&id=43", "orvan://open?target=post&id=1"});
    RaResponser::openURL(QUrl(address));
    return address + " arrives";
}

// Deep in the application, where the hand by itself seldom comes.
QString RandomWorld::openScreen() {
    // With a service, half of the calls open an online list, 1/8 the log-in, 3/32 the feedback and
    // 9/32 one of the screens below.
    if (service_ && dice_.oneIn(2)) {
        const stand_in::List entry = dice_.pick(stand_in::lists());
        const auto list = std::make_shared<OnlineListInfoModel>();
        list->parseFromData(stand_in::listEntry(entry, {{"GET", "/"}, service_->url()}),
                            OnlineListType::SongList);
        ControllerUtility::pushOnlineMusicController(nullptr, list, {});
        return entry.title + " opens";
    }
    if (dice_.oneIn(4)) {
        ControllerUtility::popLoginController();
        return "the log-in opens";
    }
    if (dice_.oneIn(4)) {
        ControllerUtility::popFeedbackController(nullptr);
        return "the feedback opens";
    }
    const auto &screens = sharedScreens();
    // Picks a pointer to the maker of a screen, so that only the chosen screen is made.
    const auto *screen =
        dice_.pick({&screens.localMusic, &screens.effects, &screens.effects, &screens.backgrounds,
                    &screens.settings, &screens.about, &screens.collectedLists});
    ControllerUtility::pushOnActiveStack((*screen)(), {});
    return "a deeper screen opens";
}

QString RandomWorld::changeSkin() {
    const QString name = dice_.pick({"Day", "Night"});
    ThemeManage::shared().replaceThemeWithThemeName(name, SkinType::BuiltIn);
    return "the skin is " + name;
}

QString RandomWorld::runShortOfMemory() {
    Notices::DidReceiveMemoryWarning.post();
    return "memory is short";
}

QString RandomWorld::changeDate() {
    // Both ways: the date may also jump back by 30 hours, or forward by 40 days, past any daily or
    // weekly limit.
    const int hours = dice_.pick({-30, 1, 25, 24 * 40});
    application_.hand->clock.setDate(RunLoop::date().addSecs(hours * 3600));
    return QString("the date moves by %1 hours").arg(hours);
}
