/*
 * Leads the whole application through its screens and reports how much memory the process holds.
 * Tour prepares a home full of songs and a service inside this process, opens the application and
 * offers walks through the column, the shared screens, the player and the skins. After its steps a
 * walk calls lookAround, which gives events, answers and frames time to pass. Memory is read
 * before the walks, right after them and once more after a rest, and the song has to be playing
 * still at the end.
 */
#include "library-screens/songs/NSongsController.h"
#include "online/models/OnlineListInfoModel.h"
#include "platform/core/Keychain.h"
#include "platform/net/HttpQueue.h"
#include "platform/net/Reachability.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "playback/player/AuMusicPlayer.h"
#include "playback/queue/SongsOfList.h"
#include "player-screens/now-playing/MusicPlayerController.h"
#include "screen-framework/SharedScreens.h"
#include "screen-framework/TabBarFrameController.h"
#include "shell/frames/NDetailsContainerViewController.h"
#include "shell/frames/NSplitViewController.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"
#include "support/ManySongFiles.h"
#include "support/MeasuredApplication.h"
#include "support/SongWithLyric.h"
#include "themes/ThemeManage.h"

#include <QThread>
#include <benchmark/benchmark.h>
#include <malloc.h>

// The resident memory of the whole application with 50,000 songs, playing, after a visit to every screen of
// the pad at one pixel a point. It should stay below 200 MB, although the service runs in this process too.

namespace {

// Takes the number between the field's colon and its kB. These are units of 1024 bytes, while the
// result counts millions: 100,000 kB give 102.4.
double megabytesOf(const QByteArray &field) {
    const QByteArray status = contentsOf("/proc/self/status");
    const auto rest = status.mid(status.indexOf(field + ':') + field.size() + 1);
    return rest.left(rest.indexOf("kB")).trimmed().toDouble() * 1024 / 1e6;
}

class Tour : public MeasuredApplication<1> {
public:
    // The order matters. The files must exist before they are read, and the restart and the trim
    // come before open, so that the heap left free by the preparation is not counted. Keychain,
    // network state and service are in place before the application can ask for them.
    Tour() {
        writeManySongs();
        songWithLyric();
        readSongFiles();
        TemporaryHome::restart();
        malloc_trim(0); // what that took
        Keychain::useFile(home.path("keychain.plist"));
        Reachability::pretend(NetworkStatus::ReachableViaWiFi);
        service_.use();
        open();
    }
    // Runs before service_ is destroyed, so requests are cancelled while the service that answers
    // them still exists.
    ~Tour() { HttpQueue::shared().cancelAll(); }

    void play() {
        const auto all =
            ListManager::sharedListManager().permanentListByPermanentListType(PermanentList::AllSong);
        const auto songs = songsOfList(*all);
        AuMusicPlayer::shared().setPlayerList(all, songs);
        // Takes the largest file, as the song has to last until the check at the end of
        // everyScreen. The list must not be empty, because the result is dereferenced.
        AuMusicPlayer::shared().playMediaItem(*std::ranges::max_element(songs, {}, &MediaItem::size));
        lookAround();
    }

    void visitColumn() {
        using enum MasterRow;
        for (const auto row : {Search, Online, Discovery, Download, My}) {
            show(row);
            visitTabs(stack().rootViewController());
        }
    }

    void visitSharedScreens() {
        const auto &all = sharedScreens();
        // Pointers to the makers, not screens: each screen is made only when its turn comes, so
        // they don't all exist at once.
        for (const auto *plain : {&all.feedback, &all.wifiUpload, &all.settings, &all.about, &all.backgrounds,
                                  &all.downloadSetting, &all.sleep, &all.localMusic, &all.favoriteSongs,
                                  &all.favoriteLists, &all.effects, &all.login, &all.userSetting})
            visit((*plain)());
        visit(all.onlineSongs(list(stand_in::AllSongsId)));
        visit(all.plaza(list(stand_in::SongListsId)));
        visit(all.radio(list(stand_in::SongListsId)));
        visit(all.songListGrid(list(stand_in::SongListsId)));
        visit(all.songListCategories(list(stand_in::SongListsId)));
        visit(all.singers(list(stand_in::SingerListsId)));
        visit(all.musicVideos(list(stand_in::VideosId)));
        visit(all.timeline({}));
        // One list of each kind is enough, as they all open in the same controller.
        for (const auto &lists : {ListUtily::allArtistCollections(), ListUtily::allAlbumCollections(),
                                  ListUtily::allFolderCollections()})
            visit(make<NSongsController>(lists.last()));
    }

    void visitPlayer() {
        split().showMusicPlayer();
        lookAround();
        // With 600 the finger goes from x = 812 to 212, with -600 from 212 to 812.
        for (const double distance : {600, -600}) { // to the lyric and back
            hand->fling({512 + distance / 2, 300}, {512 - distance / 2, 300});
            lookAround();
        }
        const auto player = MusicPlayerController::sharedMusicPlayerController();
        player->showVisualEffect();
        lookAround();
        player->stopVisualEffect();
        split().hideMusicPlayer();
        lookAround();
    }

    void tryOtherSkin() {
        for (const char *skin : {"Night", "Day"}) {
            ThemeManage::shared().replaceThemeWithThemeName(skin, SkinType::BuiltIn);
            lookAround();
        }
    }

private:
    static NSplitViewController &split() {
        // The cast is unchecked and the pointer is dereferenced, so this may be called only once
        // the application is open with its split view.
        return static_cast<NSplitViewController &>(*ControllerUtility::splitViewController());
    }
    // Parses the service's own entry with its URL, so that the model is filled the way an answer
    // would fill it. The id must be one that the catalogue knows.
    OnlineListPtr list(int id) const {
        const auto made = std::make_shared<OnlineListInfoModel>();
        made->parseFromData(stand_in::listEntry(*stand_in::listWithId(id), {{"GET", "/"}, service_.url()}),
                            OnlineListType::SongList);
        return made;
    }

    // Long enough for a slide, and for the service's answer and its pictures.
    void lookAround() {
        // At least 10 × 30 = 300 ms of real time, in which other threads can work. After each
        // sleep the events are handled and then a frame is made, so that what has arrived is also
        // drawn.
        for (int frame = 0; frame < 10; ++frame) {
            QThread::msleep(30);
            RunLoop::settle();
            nextFrame(100);
        }
        hand->save(QString::number(++looks_));
    }
    void show(MasterRow row) {
        split().detailsContainer()->setCurDetailViewID(row);
        lookAround();
    }
    void visitTabs(const ScreenPtr &screen) {
        const auto tabs = std::dynamic_pointer_cast<TabBarFrameController>(screen);
        // Screens of other types, or without a bar, have no tabs to visit, and this is no error.
        if (!tabs || !tabs->tabBar())
            return;
        for (const auto &button : tabs->tabBar()->tabButtons()) {
            hand->tap(*button);
            lookAround();
        }
    }
    // Goes back to the root after each screen, so that the next one doesn't pile up on it.
    void visit(const ScreenPtr &screen) {
        stack().topViewController()->push(screen);
        lookAround();
        visitTabs(screen);
        stack().popToRootViewController();
        rest();
    }

    StandInService service_;
    int looks_ = 0;
};

void everyScreen(benchmark::State &state) {
    Tour tour;
    tour.play();
    // The song already plays here, so the difference from the later figures is what the walks have
    // added.
    state.counters["at_first_MB"] = megabytesOf("VmRSS");
    for (auto _ : state) {
        tour.visitColumn();
        tour.visitSharedScreens();
        tour.visitPlayer();
        tour.tryOtherSkin();
    }
    // Read before the rest, so that comparing it with resident_MB shows how much was given back in
    // those 12 seconds.
    state.counters["at_once_MB"] = megabytesOf("VmRSS");
    QThread::sleep(12); // idle threads end, and hand back what is free
    state.counters["resident_MB"] = megabytesOf("VmRSS");
    // The part of the resident memory that is mapped from files, such as program code and
    // libraries. It is contained in resident_MB and must not be added to it.
    state.counters["of_it_files_MB"] = megabytesOf("RssFile");
    if (AuMusicPlayer::shared().playbackStatus() != PlaybackStatus::Playing)
        state.SkipWithError("it doesn't play");
}
// One iteration, since a second tour would start with what the first had already loaded.
BENCHMARK(everyScreen)->Unit(benchmark::kSecond)->Iterations(1);

} // namespace
