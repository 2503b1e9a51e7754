// ORVAN_RANDOM_KILLS="SEED LIVES MOVES" makes another run, in which a random hand begins each life.
#include "account/RaUser.h"
#include "account/favourites/ListCollector.h"
#include "account/favourites/SongsCollector.h"
#include "downloads/OfflineStorage.h"
#include "effect-settings/TAEqualizerPresetsManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library/lists/ListManager.h"
#include "online-screens/lists/UserDownloads.h"
#include "platform/net/Reachability.h"
#include "shell/random/RandomHand.h"
#include "shell/random/RandomWorld.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"
#include "support/TaggedSong.h"
#include "support/WholeApplication.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QProcess>
#include <QRegularExpression>
#include <thread>

namespace {

// When this variable is set, the same executable plays the process to be killed. Its value holds
// the orders, one on each line.
constexpr char LifeMark[] = "ORVAN_TEST_LIFE";
constexpr int FirstOnlineSong = 1001, OnlineSongs = 60;

// All that the user has made, as the running application knows it: a line for each thing.
QStringList possessions() {
    QStringList all;
    const auto &library = ListManager::sharedListManager();
    // The favourites kept without a log-in are always told, those of the user only while one is
    // logged in.
    QList<ListPtr> lists = library.customLists() << SongsCollector::globalFavList();
    if (RaUser::currentActiveUser().isLoggedIn()) {
        all.append("log-in");
        lists.append(SongsCollector::favList());
    }
    for (const ListPtr &list : lists) {
        // Lives are compared by whole lines, so a song's line names its list too: "song 7 in 700"
        // is lost if the song turns up in another list only.
        all.append("list " + list->listName);
        for (const int song : library.songIDsInList(*list))
            all.append(QString("song %1 in ").arg(song) + list->listName);
    }
    for (const ListId list : ListCollector::defaultCollector().collectedListIds())
        all.append("collected " + list.text());

    // QJsonDocument takes an array or an object but no bare value, so 5 becomes "[5]". JSON also
    // escapes tabs and newlines in strings, which would otherwise break up the report.
    const auto shown = [](const QVariant &value) {
        return QString::fromUtf8(
            QJsonDocument(QJsonArray::fromVariantList({value})).toJson(QJsonDocument::Compact));
    };
    const QVariantMap settings = sharedSettingsDictionary()->all();
    // Some change by themselves, as the effects do with the song.
    // The presets' counter goes up with a change that the kill may keep from being told.
    const QRegularExpression unsteady("^Last|LastPlayback|SleepTime|MaxUsedMusicStyle|"
                                      "Boost|virtualizer|Reverb|Eq|Boom|Balance");
    // Apart from "^Last" the patterns match anywhere in a key. The settings that makeSomething()
    // adds have plain numbers for keys and so are always told.
    for (const QString &key : settings.keys())
        if (!key.contains(unsteady))
            all.append("setting " + key + shown(settings[key]));
    // While a song has an effect of its own, the user's waits on the disk.
    const auto effect = TAEffectManager::sharedInstance().playsSongsEffect()
                            ? TACacheManager().defaultEffect()->audioEffect
                            : TAEqualizerModel::inForce();
    all.append("effect " + shown(effect.equalizerDetailsDictionary()));
    const auto &presets = TAEqualizerPresetsManager::sharedInstance();
    for (const QString &name : presets.allCustomEqualizerNames())
        all.append("preset " + name + shown(storedLevels(presets.equalizerValuesArrayByName(name))));

    // Any state but None counts, so a download needn't be complete to be missed after a kill.
    for (int song = FirstOnlineSong; song < FirstOnlineSong + OnlineSongs; ++song)
        if (OfflineStorage::sharedStorage().stateOfOnlineSongId(song) != OfflineState::None)
            all.append(QString("download %1").arg(song));
    return all;
}

// The remainder by 7 chooses the kind, so seven numbers in a row try each kind once. The number is
// the name as well: 700 makes the list "700", 703 the setting "703".
void makeSomething(int number, Dice &dice, const QString &serviceUrl) {
    const QString name = QString::number(number);
    auto &library = ListManager::sharedListManager();
    const auto songs = ListUtily::allSongCollection();
    // Made for every number, even if the kind has no use for it, so the dice are thrown here each
    // time.
    OnlineMusicInfoModel online;
    online.parseFromData(stand_in::songEntry(*stand_in::songWithId(FirstOnlineSong + dice.below(OnlineSongs)),
                                             {{"GET", "/"}, serviceUrl}));
    switch (number % 7) {
    case 0:
        // Without songs the new list stays empty, but it is still something that must survive.
        if (const ListPtr list = library.addMediaList(name); list && !songs.isEmpty())
            library.addMediaItem({dice.pick(songs)}, list);
        break;
    case 1:
        if (!songs.isEmpty())
            SongsCollector::shared().collectSongWithMediaItem(dice.pick(songs));
        break;
    case 2:
        SongsCollector::shared().collectSongWithMediaItem(
            ConcreteMediaItem::concreteMediaItemWithOnlineMusicInfo(online));
        break;
    case 3:
        changeSetting(name, dice.below(1000));
        break;
    case 4:
        TAEqualizerPresetsManager::shared().addCustomEqWithName(
            name, EqualizerLevels(EqualizerBandCount, dice.below(HighestBandLevel)));
        break;
    case 5:
        // Nobody logs out here, so once the log-in has succeeded this case does nothing more.
        if (!RaUser::currentActiveUser().isLoggedIn() && dice.oneIn(4))
            RandomWorld::logIn("anna");
        break;
    default:
        UserDownloads::start(UserDownloads::batchOf({online}, 3, {}).tasks);
    }
}

// The other process: it tells what it has found at its start, and what it has after each change. Its orders
// are the home, the service's address, a seed and the hand's moves.
[[noreturn]] void liveUntilKilled(const QStringList &orders) {
    WholeApplication application;
    // The home has to be set before the launch, since it holds what the earlier lives have left.
    Home::setPath(orders[0]);
    Dice dice(orders[2].toUInt());
    const PretendedDesktop desktop(dice);
    // Tabs part the things and a newline ends the report, so newlines within names become spaces.
    // Standard output is buffered when it goes to a pipe; without the flush the parent would wait
    // in vain and the kill would swallow reports.
    const auto tell = [] {
        RunLoop::settle();
        std::printf("has\t%s\n", possessions().join(u'\t').toUtf8().replace('\n', ' ').constData());
        std::fflush(stdout);
    };
    Reachability::pretend(NetworkStatus::ReachableViaWiFi);
    application.launchAndReadSongs(dice.pick({Idiom::Pad, Idiom::Phone}));
    // The parent compares this first report with the last one of the life before, so nothing may
    // be changed ahead of it.
    tell();

    RandomHand user(*application.hand, application.window(), dice);
    for (int move = orders[3].toInt(); move > 0; --move) {
        user.move();
        application.settle();
    }
    // The random moves may have left a finger down, and files may have changed, so both are put in
    // order before the numbered changes begin.
    if (orders[3].toInt() > 0) {
        application.hand->loseFingers();
        application.hand->wait(3000);
        application.readSongs();
    }
    // Starting at the life's seed, somewhere below a million, keeps the names of different lives
    // mostly apart. The loop ends only with the kill.
    for (int number = orders[2].toInt();; ++number) {
        // Each change is told in the next round. One that the kill interrupts has therefore not
        // been told, and the parent doesn't ask for it.
        tell();
        makeSomething(number, dice, orders[1]);
        // Two times in three the next report follows at once; otherwise the application gets three
        // seconds on the hand's clock, in which delayed work can run.
        application.hand->wait(dice.pick({0, 0, 3000}));
    }
}

TEST(RandomKills, LoseNothingThatTheUserHasMade) {
    // This has to come first: the child must neither set up a home and service of its own nor
    // start further children. The call never returns.
    if (qEnvironmentVariableIsSet(LifeMark))
        liveUntilKilled(qEnvironmentVariable(LifeMark).split(u'\n'));

    const QStringList wish = qEnvironmentVariable("ORVAN_RANDOM_KILLS").split(u' ', Qt::SkipEmptyParts);
    Dice dice(wish.value(0).toUInt());
    const int lives = wish.value(1, "3").toInt();
    // One home and one service serve all lives, so that each finds what the last has left.
    const TemporaryHome home;
    const PretendedDesktop desktop(dice);
    StandInService service;
    QByteArray addresses;
    for (const auto lines = service.configuration(); const QString &name : lines.keys())
        addresses += QString(name + " = " + lines[name] + '\n').toUtf8();
    writeFile(home.path("services.conf"), addresses);
    for (int song = 0; song < 40; ++song)
        writeSong(Home::documents() + QString("/%1.mp3").arg(song), {QString::number(song)});

    QStringList had;
    for (int life = 0; life < lives; ++life) {
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("TMPDIR", home.path("user-data"));
        environment.insert(LifeMark, QStringList{Home::path(), service.url(),
                                                 QString::number(dice.below(1'000'000)), wish.value(2, "0")}
                                         .join(u'\n'));
        QProcess player;
        player.setProcessEnvironment(environment);
        // Only the errors are passed on. Standard output stays in the pipe, where listen() reads
        // it.
        player.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        // Runs this very executable again, and the filter leads it straight to this test, where
        // LifeMark turns it into the player.
        player.start("/proc/self/exe", {"--gtest_filter=RandomKills.*"});

        QList<QStringList> told;
        // googletest writes to the same output, so only lines with the mark count. canReadLine()
        // waits for the newline, so a report that the kill has cut off is never taken for a whole
        // one.
        const auto listen = [&] {
            while (player.canReadLine())
                if (const QByteArray line = player.readLine(); line.startsWith("has\t"))
                    told.append(QString::fromUtf8(line.chopped(1)).split(u'\t'));
        };
        // Waits for 9 to 22 reports. Two come before the first numbered change, so the ninth
        // follows the seventh change, when each kind has had its turn.
        for (const int enough = 9 + dice.below(14); told.size() < enough; listen())
            ASSERT_TRUE(player.waitForReadyRead(120'000)) << "life " << life;
        std::this_thread::sleep_for(std::chrono::microseconds(dice.below(20'000))); // anywhere in a change
        player.kill();
        player.waitForFinished();
        // Reports that were in the pipe at the kill count too: what has been told must last.
        listen();

        // Only losses matter. A change that reached the disk but was never told may show up as an
        // extra line. In the first life there is nothing to compare.
        for (const QString &one : had)
            EXPECT_TRUE(told.first().contains(one)) << "Life " << life << " lacks " << qPrintable(one);
        // Replaced, not added to, since a life may rightly remove or alter what it found.
        had = told.last();
    }
    // Keeps the test from passing because nothing was made. The log-in is left out, as it comes
    // only by chance.
    for (const char *kind : {"list ", "song ", "setting ", "preset ", "download "})
        EXPECT_FALSE(had.filter(kind).isEmpty()) << kind;
}

} // namespace
