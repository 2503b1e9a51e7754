/*
 * Plays files or the user's library from a terminal and answers the exit code. Both ways fill the
 * queue of the shared player and then wait in run(), while the player's notices drive
 * itemStarted(), itemFailed() and statusChanged(), and a clock redraws the line. showSong() is
 * also the check for the end: once the queue is over and no more files are being read, it calls
 * stop(). A stop can come before the event loop runs, so isStopped_ remembers it.
 */
#include "terminal/TerminalPlayer.h"

#include "foundation/text/Dates.h"
#include "foundation/text/Text.h"
#include "library/lists/ListManager.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"
#include "playback/player/FailureReason.h"
#include "playback/queue/SongsOfList.h"

#include <QCoreApplication>
#include <QFileInfo>

using enum PlaybackStatus;
using namespace std::chrono_literals;

namespace {

QString nameForUser(const QUrl &url) {
    if (!url.isLocalFile())
        return url.toDisplayString(QUrl::RemoveQuery);
    // A path below the documents is shown as lying in the music folder: the documents' path is cut
    // off and the rest, with its slash, is put behind the other. Other paths stay as they are.
    const QString path = url.toLocalFile();
    return path.startsWith(Home::documents() + u'/')
               ? Home::musicFolder() + path.mid(Home::documents().size())
               : path;
}

} // namespace

TerminalPlayer::TerminalPlayer() {
    observations_.push_back(
        Notices::PlayItemStarted.observe([this](const auto &item) { itemStarted(item); }));
    observations_.push_back(Notices::PlayStatusChanged.observe([this] { statusChanged(); }));
    observations_.push_back(
        Notices::PlayItemFailed.observe([this](const auto &failure) { itemFailed(failure); }));
}

int TerminalPlayer::playFiles(const QStringList &paths) {
    player_.setRepeatMode(RepeatMode::Once);
    // Set before the reading starts, or showSong() could take the still empty queue for one that
    // has ended.
    isReading_ = true;
    readSongsOfFiles(paths, {}, {lifetime_, [this](const auto &found) { take(found); }});
    return run();
}

void TerminalPlayer::take(const SongsOfFiles &found) {
    isReading_ = !found.isLast;
    for (const auto &[path, reason] : found.refused)
        line_.message(QStringLiteral("%1: %2").arg(path, reason.inEnglish()));
    if (!found.songs.isEmpty()) {
        // Asked before the list is replaced, since the answer depends on the queue as it was. If
        // three songs have all been played when two more arrive, playing goes on with the fourth;
        // otherwise the song that is playing is left alone.
        const bool areOver = isOver(); // all before them, if there were any
        player_.setPlayerList(nullptr, player_.playCollection().items() + found.songs);
        if (areOver)
            player_.playMediaItem(found.songs.first());
    }
    // Needed even when the last batch brings no songs: isReading_ is false by then, and this call
    // may end the program.
    showSong();
}

int TerminalPlayer::playLibrary() {
    place_.emplace(player_);
    if (const QFileInfo folder(Home::musicFolder()); !folder.isDir() || !folder.isReadable()) {
        line_.message(QStringLiteral("Your music can't be played: %1 %2.")
                          .arg(Home::musicFolder(), folder.isDir() ? QStringLiteral("may not be read")
                                                                   : QStringLiteral("isn't there")));
        return 1;
    }
    std::optional<LastPlayed> last;
    for (int tries = 0; !last && tries < 2; ++tries) { // the first one may meet a damage
        if (!synchronize()) {
            end();
            return 0;
        }
        // A refused reading leaves "last" empty, and the loop synchronizes once more before the
        // message below gives up.
        last = ListManager::sharedListManager().unlessRefused([] {
            const LastPlayed known = lastPlayedList();
            return known.song ? known : LastPlayed{allSongs(), nullptr};
        });
    }
    if (!last) {
        line_.message(QStringLiteral("Your library in %1 can't be opened now. Its disk may be full, or away.")
                          .arg(Home::library()));
        return 1;
    }
    if (!last->song && last->songs.isEmpty()) {
        line_.message(QStringLiteral("There are no songs in %1. Name the folder that has yours: run FOLDER")
                          .arg(Home::musicFolder()));
        return 1;
    }
    if (last->song) {
        player_.setPlayerList(last->list, last->songs);
        player_.playMediaItem(last->song);
    } else {
        player_.play(); // the first one of all
    }
    return run();
}

// False when the user has had enough.
bool TerminalPlayer::synchronize() {
    // Runs the event loop while it waits, so a signal can still call stop(), and isStopped_ then
    // ends the wait before the condition holds.
    const auto waitFor = [this](const std::function<bool()> &condition) {
        RunLoop::runUntil([&] { return isStopped_ || condition(); }, std::chrono::hours(24));
    };
    auto &songs = ListManager::sharedListManager();
    const auto waitForRescue = [&] {
        if (songs.isBeingRescued())
            line_.show(
                QStringLiteral("A part of your library can't be read now. It is looked at, and mended if "
                               "need be."));
        waitFor([&] { return !songs.isBeingRescued(); });
        line_.leave();
    };
    songs.ensureDBExecutable();
    waitForRescue();
    const auto &library = SongsSynchronizationManager::sharedSynchronizedManager();
    const QString folder = Home::musicFolder();
    const auto showProgress = [&] {
        const int toRead = library.progress().toRead;
        if (line_.isLive() && toRead > 0)
            line_.show(QStringLiteral("Reading %1: %2 of %3 files")
                           .arg(folder)
                           .arg(library.progress().read)
                           .arg(toRead));
    };
    clock_ = RunLoop::every(200ms, showProgress);
    waitFor([&] { return library.isSynchronizationFinished(); });
    clock_.cancel();
    // The clock ticks every 200 ms and may have missed the last files, so the final count is shown
    // once more before the line is left.
    showProgress();
    line_.leave();
    // A rescue may also have begun while the files were read.
    waitForRescue();
    return !isStopped_;
}

int TerminalPlayer::run() {
    clock_ = RunLoop::every(250ms, [this] { showSong(); });
    // quit() has no effect on a loop that hasn't started, so after an early stop exec() would
    // never return.
    if (!isStopped_)
        QCoreApplication::exec();
    clock_.cancel();
    // Set by playLibrary() alone, so playing single files leaves the library's place as it was. It
    // is stored before end() stops the player.
    if (place_)
        place_->store();
    end();
    return hasPlayed_ ? 0 : 1;
}

void TerminalPlayer::end() {
    lifetime_ = {};
    line_.leave();
    player_.stop();
    Notices::WillTerminate.post();
    RunLoop::settle(2s);
}

void TerminalPlayer::itemStarted(const MediaItemPtr &item) {
    hasPlayed_ = true;
    failuresInARow_ = 0;
    // The same song starting again goes on in its line; another one leaves the old line standing
    // and begins below it.
    if (item == shown_)
        return;
    line_.leave();
    shown_ = item;
    // Without a terminal this is the song's one line, since showSong() draws the time on a live
    // line only.
    line_.show(connectString(item->title(), item->artist()));
}

void TerminalPlayer::itemFailed(const PlayFailure &failure) {
    const auto &[item, error, statusCode] = failure;
    const QString address = nameForUser(item->absoluteUrl());
    line_.message(
        QStringLiteral("%1: %2").arg(address, FailureReason::of(error, statusCode, address).inEnglish()));
    // With three songs in the queue, the third failure without a start in between ends the
    // program. While files are still being read, a playable one may yet come.
    if (++failuresInARow_ >= player_.playCollection().itemCount() && !isReading_)
        stop();
}

void TerminalPlayer::statusChanged() {
    const PlaybackStatus status = player_.playbackStatus();
    // itemStarted() sets the count to 0, so a count above 0 means that nothing has started since
    // the last failure, and the player must be pushed on to the next song.
    if ((status == Failed || status == Idle) && failuresInARow_ > 0 && !isOver())
        player_.playNextByForce(player_.repeatMode() == RepeatMode::One); // not the same one again
    showSong();
}

bool TerminalPlayer::isOver() const {
    return player_.playbackStatus() == Idle && player_.playCollection().isOver();
}

void TerminalPlayer::showSong() {
    const PlaybackStatus status = player_.playbackStatus();
    if (isOver() && !isReading_)
        stop();
    else if (line_.isLive() && shown_ && (status == Playing || status == Paused))
        line_.show(QStringLiteral("%1 %2 / %3  %4")
                       .arg(QChar(status == Playing ? u'▶' : u'⏸'))
                       .arg(FormatOutputTime::formatDisplayString(player_.currentTime()),
                            FormatOutputTime::formatDisplayString(player_.duration()),
                            connectString(shown_->title(), shown_->artist())));
}

void TerminalPlayer::stop() {
    // The flag ends the waits in synchronize() and keeps run() out of its loop; quit() ends the
    // loop if it is already running.
    isStopped_ = true;
    QCoreApplication::quit();
}
