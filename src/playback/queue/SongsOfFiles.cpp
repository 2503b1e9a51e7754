/*
 * Turns paths into songs on a background queue and hands them to the main thread in portions. Cue
 * sheets are first resolved into the files they divide. Each file is then opened in a silent
 * player: one that fails is noted as refused, the others get their songs from the library's
 * callback or from the file itself. A Reading serves one run and gathers everything in one
 * portion, which each hand-over empties. Unless the receiver goes, the last portion is sent even
 * when it is empty, since it carries the end mark.
 */
#include "playback/queue/SongsOfFiles.h"

#include "engine/control/IRaMediaPlayer.h"
#include "foundation/files/AudioFileType.h"
#include "foundation/text/Text.h"
#include "library/cue/CueSheetFiles.h"
#include "library/records/ConcreteMediaItem.h"
#include "platform/audio/SilentOutput.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/RunLoop.h"
#include "playback/queue/SplashSound.h"

#include <QDir>
#include <QFileInfo>
#include <QSet>
#include <atomic>

namespace {

// Opens files as the player does, and lets nothing sound.
class SilentPlayer final : private IRaMediaPlayerObserver {
public:
    [[nodiscard]] RaResult open(const QString &path) {
        // Stands as the answer when no event arrives during the call below, so that a silent
        // failure counts as a refusal.
        result_ = RaKErrCancelled;
        engine_->SetDataSourceSync(path.toStdString(), ++source_);
        return result_;
    }

private:
    void PlayerNotifdEdaru(const RaPlayerEvent &event) override {
        if (event.code == RaPlayerEventCode::PrepareFinished)
            result_ = RaKErrNone;
        else if (event.code == RaPlayerEventCode::PlayException)
            result_ = static_cast<RaResult>(event.first);
    }

    std::atomic<RaResult> result_ = RaKErrNone;
    std::uint32_t source_ = 0;
    // Declared after the members that its events write to, so that it is made after them and
    // released before them.
    const Ref<IRaMediaPlayer> engine_ =
        CreateMediaPlayer(*this, [] { return std::make_unique<SilentOutput>(); });
};

// As the library sees one whose name doesn't end in its kind.
MediaItemPtr songWithoutTags(const QString &path) {
    const auto song = std::make_shared<MediaItem>();
    song->setItemWithId(0, LocationType::AbsolutePath, fileNameWithNoExtension(path), {}, {});
    song->setFilePath(path);
    return song;
}

QList<MediaItemPtr> songsIn(const CueSheetFile &file) {
    const auto whole = ConcreteMediaItem::concreteMediaItemOfAbsoulteUrlWithPath(file.path);
    auto songs = whole ? songsInFile(*whole, file) : QList{songWithoutTags(file.path)};
    // Here `whole` isn't null, since without it the list above already has one song.
    if (songs.isEmpty())
        songs.append(whole);
    // Shared by all runs, so that two at once can't give out the same id. It counts down before
    // use: from -1 the first song gets -2.
    static std::atomic<int> lastId = SplashSoundId;
    for (const auto &song : std::as_const(songs))
        song->setSongId(--lastId);
    return songs;
}

// One that a sheet among them divides isn't played once more as a whole.
QList<CueSheetFile> filesToRead(const QStringList &paths) {
    QList<CueSheetFile> files;
    QSet<QString> divided;
    for (const QString &path : paths) {
        const QString file = QDir::cleanPath(QFileInfo(path).absoluteFilePath());
        const bool isSheet = pathExtension(file).compare(u"cue", Qt::CaseInsensitive) == 0;
        const auto parts = isSheet ? filesOfCueSheet(file) : QList<CueSheetFile>();
        for (const auto &part : parts)
            divided.insert(part.path);
        files += parts.isEmpty() ? QList{CueSheetFile{file, {}}} : parts;
    }
    // Done after all paths are known, because a sheet may come after its file. With a.flac and
    // a.cue, the plain a.flac goes and the one with the sheet's songs stays.
    files.removeIf([&](const auto &file) { return file.songs.isEmpty() && divided.contains(file.path); });
    return files;
}

class Reading {
public:
    Reading(SongsOfKnownFile known, Deferred<const SongsOfFiles &> found)
        : known_(std::move(known)), found_(std::move(found)) {}

    void read(const QStringList &paths) {
        for (const auto &file : filesToRead(paths)) {
            if (!found_)
                return;
            look(file);
            // With files of one song each, the portions hold 1, 2, 4, 8 songs, as each must exceed
            // all that went before.
            if (portion_.songs.size() > handedOver_) // so that there are few portions of many songs
                handOver();
        }
        portion_.isLast = true;
        handOver();
    }

private:
    void look(const CueSheetFile &file) {
        if (const RaResult error = player_.open(file.path); error != RaKErrNone) {
            // Refusals don't count towards the size of a portion; they travel with the next songs
            // or with the last portion.
            portion_.refused.append({file.path, FailureReason::of(error, 0, file.path)});
            return;
        }
        auto songs = known_ ? known_(file.path) : QList<MediaItemPtr>();
        // It may not know yet that a sheet divides the file. What the user has deleted of it stays away.
        if (songs.size() < std::clamp<qsizetype>(file.songs.size(), 1, 2)) {
            // A file without a sheet needs one known song, a divided one needs two. For a sheet of
            // 12 songs, one known song leads here, but two are kept as they are.
            const auto read = songsIn(file.songs.isEmpty() ? fileWithCueSheet(file.path) : file);
            if (read.size() != songs.size())
                songs = read;
        }
        portion_.songs += songs;
    }
    void handOver() {
        handedOver_ += portion_.songs.size();
        RunLoop::onMain(
            {Unowned, [found = found_, portion = std::exchange(portion_, {})] { found(portion); }});
    }

    const SongsOfKnownFile known_;
    const Deferred<const SongsOfFiles &> found_;
    SilentPlayer player_;
    SongsOfFiles portion_;
    qsizetype handedOver_ = 0;
};

} // namespace

void readSongsOfFiles(const QStringList &paths, const SongsOfKnownFile &known,
                      const Deferred<const SongsOfFiles &> &found) {
    // Copies the paths and both callbacks, since the caller's references may end before the work
    // starts.
    DispatchQueue::global().async([=] { Reading(known, found).read(paths); });
}
