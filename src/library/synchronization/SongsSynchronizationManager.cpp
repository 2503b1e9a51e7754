/*
 * Keeps the song database in step with three sources: the files in the documents and download
 * folders, the web cache of an empty library, and the device's media library. Passes run on the
 * serial queue_, so the plain members they share need no lock; arrivals_ takes in finished files
 * beside them, and stops_ and status_ are atomic because other threads use them. The constructor
 * queues the setup, which makes the watcher and runs the first full pass. Later folder changes,
 * lookAgain and the delayed retries lead to synchronizeFiles, which compares the disk with the
 * lists. Delayed blocks hold the watcher weakly: once it is replaced or reset, they do nothing.
 */
#include "library/synchronization/SongsSynchronizationManager.h"

#include "foundation/storage/SettingsDictionary.h"
#include "foundation/storage/StorageRoots.h"
#include "library/LibraryServices.h"
#include "library/tags/SoundMark.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/FileNames.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

#include <QFile>
#include <QFileInfo>
#include <filesystem>
#include <future>

namespace {

const QString SynchronizedStatusKey = QStringLiteral("synchronizedStatus");
constexpr Milliseconds UntilImport = std::chrono::seconds(2);
constexpr Milliseconds UntilListening = std::chrono::seconds(1);
constexpr Milliseconds UntilCountedAgain = std::chrono::seconds(10);
constexpr Milliseconds FirstRetry = std::chrono::seconds(5);
constexpr int MostDoublings = 6; // then it is five minutes

// Once for each installation: downloads of older versions move to where the user finds them.
void moveDownloadDir() {
    // One bit of a number whose other bits are kept: it is tested with & and set with |.
    constexpr quint64 HasMoved = 0x400;
    const auto key = QStringLiteral("DeveloperFlag");
    const quint64 flags = sharedSettingsDictionary()->value(key).toULongLong();
    if (flags & HasMoved)
        return;
    const auto oldDirectory = dataFolderPath() + QStringLiteral("/WebMusic/");
    bool haveAllMoved = true;
    // One failure doesn't keep the other files from moving, as &= evaluates its right side for
    // every name. QFile::rename doesn't overwrite, so a file whose name is taken in the new folder
    // stays where it is and leaves the flag unset. The new folder is made only when there is
    // something to move.
    for (const auto &name : directoryEntries(oldDirectory, EntryKind::Files))
        haveAllMoved &= ensureDirectoryExists(library::downloadDirectory()) &&
                        QFile::rename(oldDirectory + name, library::downloadDirectory() + u'/' + name);
    if (haveAllMoved) // else the next start tries again
        changeSetting(key, flags | HasMoved);
}

// Decoding puts U+FFFD in place of bytes that aren't UTF-8. A valid name may contain that
// character too, so this is only a first sign; countSongsOutOfReach looks at the bytes themselves.
bool hasDamagedName(const FileAttribute &entry) {
    return entry.name.contains(QChar::ReplacementCharacter);
}

// A name that isn't UTF-8 is lost in any text: nothing opens its file, nor those in a folder called so.
void countSongsOutOfReach(const QString &directory, QMap<QString, int> &songs) {
    // The hash of the damaged entry at depth 0 that is being walked. The iterator goes depth
    // first, so whatever lies beneath that entry follows it and is counted under the same key.
    QString damaged;
    std::error_code error;
    // With an error code instead of exceptions, a folder that can't be read ends the walk, and
    // what was counted so far stands.
    std::filesystem::recursive_directory_iterator entry(QFile::encodeName(directory).toStdString(), error);
    for (; !error && entry != end(entry); entry.increment(error)) {
        const auto bytes = entry->path().filename().string();
        const QString name = QFile::decodeName(bytes.c_str());
        // Other folders are looked through by themselves.
        if (isHiddenName(name) || (entry.depth() == 0 && QUtf8StringView(bytes.c_str()).isValidUtf8())) {
            // Keeps the iterator out of this folder. A valid "Jazz" at depth 0 is passed over with
            // all it holds, while a folder with a stray byte 0xE9 in its name is entered, and
            // there songs with valid names count as well.
            entry.disable_recursion_pending();
            continue;
        }
        // Different damaged names can decode to the same text, so the hash is taken from the
        // bytes.
        if (entry.depth() == 0)
            damaged = QString::number(std::hash<std::string>()(bytes));
        if (isSupportedMusicFile(name))
            ++songs[damaged];
    }
}

// Walks the documents folder afresh instead of using what the watcher knows. The pass gets this as
// a function, so the walk happens only if the pass calls it.
library::SongFiles allSongFiles() {
    library::SongFiles files;
    MonitorredDirectory directorys(documentsDirectoryPath());
    directorys.addMonitorDirectorys(documentsDirectoryPath(), [&](const QString &directory) {
        const auto contents = visibleContentsOfDirectory(directory);
        library::addSongFiles(files, directory, contents);
        return contents;
    });
    return files;
}

} // namespace

SongsSynchronizationManager::SongsSynchronizationManager()
    : lists_(ListManager::sharedListManager()),
      queue_(DispatchQueue::serial(QStringLiteral("library synchronisation"))),
      arrivals_(DispatchQueue::serial(QStringLiteral("songs that arrive"))),
      deviceImport_(lists_) {
    // Stays off until synchronizedFinished turns it on at the end of the first pass.
    lists_.setNeedNotify(false);
    mediaLibraryObservation_ = libraryServices().deviceMediaLibrary->observe([this] { iPodSongsChanged(); });
    terminationObservation_ = Notices::WillTerminate.observe([this] { stopSoon(); });
    // Songs that have lost their place are found by their sound.
    rescueObservation_ = Notices::LibraryRescued.observe([this] { lookAgain(); });
    queue_.async([this] { initDocumentsDirectoryWatcher(); });
}

// The queued blocks use this object, so both queues are drained before its members go. Arrivals
// come first, because one of them may still put a lookAgain on queue_.
SongsSynchronizationManager::~SongsSynchronizationManager() {
    stopSoon();
    arrivals_.sync([] {});
    queue_.sync([] {});
}

void SongsSynchronizationManager::stopSoon() {
    importTimer_.cancel();
    ++stops_;
    // Shared with the block, since the wait below may give up before the block sets the value.
    const auto stopped = std::make_shared<std::promise<void>>();
    queue_.async([this, stopped] {
        // Reset on the queue, where the passes use it. From here on the weak pointers in delayed
        // blocks are empty and those blocks return at once.
        autoDirectoryWatcher_.reset();
        stopped->set_value();
    });
    // A disk that doesn't answer holds the pass up, but not the end of the program.
    stopped->get_future().wait_for(std::chrono::seconds(1));
}

QVariant SongsSynchronizationManager::valueForKey(const QString &key) const {
    return key == SynchronizedStatusKey ? QVariant(static_cast<int>(status_.load()))
                                        : KeyObservable::valueForKey(key);
}

// The new status is stored before anyone is told, so an observer that asks for it gets the same
// value as in the notice.
void SongsSynchronizationManager::setSynchronizedStatus(SynchronizedStatus status) {
    const auto before = status_.exchange(status);
    keyDidChange({SynchronizedStatusKey, static_cast<int>(before), static_cast<int>(status)});
    Notices::SynchronizedStatusChanged.post(status);
}

// True means only that the file's type is supported and its reading is queued. The callback comes
// on the main thread later, also when no song could be made of the file.
bool SongsSynchronizationManager::scanSongWithFilePath(const QString &path, const QDateTime &addedTime,
                                                       qint64 persistentId, const QString &title,
                                                       const QString &artist, const Deferred<> &added) {
    if (!isSupportedMusicFile(path))
        return false;
    const ListPtr favorites =
        persistentId > 0 ? libraryServices().favListWithOnlineSong(static_cast<int>(persistentId)) : nullptr;
    // The parameters are references that may be gone when the block runs, so it captures copies.
    arrivals_.async([=, this] {
        if (const auto song = ConcreteMediaItem::concreteMediaItemWithFilePath(path, {}, persistentId)) {
            song->setTimeAdded(addedTime);
            // A title equal to the one derived from the file's name is taken as a sign that no tag
            // gave one. Any other title stays, and so does an artist that is already there.
            if (!title.isEmpty() &&
                song->title() == ConcreteMediaItem::titleAndPersistentIdFromFilePath(path).title)
                song->setTitle(title);
            if (song->artist().isEmpty())
                song->setArtist(artist);
            // When nothing was added, a pass over all files gets another chance to find this one.
            if (lists_.addNewMediaItem(song, nullptr, favorites) == 0)
                lookAgain();
        }
        RunLoop::onMain(added);
    });
    return true;
}

void SongsSynchronizationManager::lookAgain() {
    queue_.async([this] {
        // There is no watcher before the setup has run or after stopSoon, and a pass can't do
        // without one.
        if (stops_ == 0 && autoDirectoryWatcher_)
            synchronizeFiles();
    });
}

void SongsSynchronizationManager::linkDocuments(const QString &folder, Deferred<bool> done) {
    ++stops_; // the present pass would read songs that may not be wanted any more
    queue_.async([this, folder, done = std::move(done)] {
        // A count rather than a flag, so that reasons may overlap: if the program has begun to end
        // meanwhile, 2 falls to 1 and passes stay held back.
        --stops_;
        // The canonical path names the real folder behind the link. Linking to the same folder
        // again thus posts no change.
        const QString former = QFileInfo(documentsDirectoryPath()).canonicalFilePath();
        const bool isLinked = Home::linkDocuments(folder);
        if (isLinked && QFileInfo(documentsDirectoryPath()).canonicalFilePath() != former)
            Notices::MusicFolderChanged.postOnMain(former);
        // Answered before the setup below, whose full pass may take long. That setup also runs
        // when linking has failed, because the pass under way was told to stop.
        RunLoop::onMain({Unowned, [done, isLinked] { done(isLinked); }});
        initDocumentsDirectoryWatcher();
    });
}

void SongsSynchronizationManager::initDocumentsDirectoryWatcher() {
    // The old delayed blocks return before they clear these flags. Left at true, they would keep
    // any new retry or listening from being scheduled.
    isToRetry_ = isToListen_ = false; // they ended with the former watcher
    ensureDirectoryExists(documentsDirectoryPath());
    // Before the first pass, so that it finds the moved files in their new place.
    moveDownloadDir();
    autoDirectoryWatcher_ = std::make_shared<DirectoryMoniter>(
        MonitorredDirectory(documentsDirectoryPath(), {library::downloadDirectory()}),
        static_cast<DirectoryChangedDelegate &>(*this), queue_);
    autoDirectoryWatcher_->start();
    synchronizeWhenAppLaunched();
}

void SongsSynchronizationManager::synchronizeWhenAppLaunched() {
    // Asked before the files are compared, since that may itself add the first songs. An empty
    // library also takes in the web cache and uses the other device import below.
    const bool wasEmpty = lists_.unlessRefused([this] { return lists_.hasLocalSongs(); }) == false;
    setSynchronizedStatus(SynchronizedStatus::Running);
    synchronizeFiles();
    if (wasEmpty)
        synchronizeCachedSongs();
    hasDatabaseChanged_ |=
        wasEmpty ? deviceImport_.synchronizeIPod() : deviceImport_.synchronizeiPodLibrary();
    synchronizedFinished();
}

// What the database has refused is tried again, less and less often: another program may hold it for a moment
// only, but a disk may stay full for long.
void SongsSynchronizationManager::synchronizeFiles() {
    const int failures = lists_.failures();
    compareWithFiles();
    // Any rise in the count of failures during the comparison makes this a failed pass; one pass
    // without a failure starts the row at 0 again.
    failedPasses_ = lists_.failures() == failures ? 0 : failedPasses_ + 1;
    if (failedPasses_ == 0)
        return;
    lists_.ensureDBExecutable(); // it may be damaged, or have room again
    // One retry waits at a time. A pass started by a folder change meanwhile may raise
    // failedPasses_, but doesn't move the waiting retry.
    if (std::exchange(isToRetry_, true))
        return;
    // The first failure waits 5 s, the second 10 s, the third 20 s; from the seventh on the shift
    // stays at 6, which gives 5 × 64 = 320 s.
    queue_.after(FirstRetry * (1 << std::min(failedPasses_ - 1, MostDoublings)),
                 [this, watcher = std::weak_ptr(autoDirectoryWatcher_)] {
                     if (!watcher.lock())
                         return; // the program ends
                     // Cleared before the pass, or a further failure couldn't schedule the next
                     // retry.
                     isToRetry_ = false;
                     synchronizeFiles();
                 });
}

void SongsSynchronizationManager::compareWithFiles() {
    // This pass covers the changes reported so far; a later one may queue another.
    isPassDue_ = false;
    const auto hasOtherFolder = lists_.followDocumentsLink();
    if (!hasOtherFolder)
        return; // the songs of the former folder would be taken for deleted
    hasDatabaseChanged_ |= *hasOtherFolder;
    library::SongFiles files;
    QSet<QString> folders;
    QMap<QString, int> songsOutOfReach;
    const auto addFiles = [&](const QString &directory, const QSet<FileAttribute> &contents) {
        library::addSongFiles(files, directory, contents);
        if (std::ranges::any_of(contents, hasDamagedName))
            countSongsOutOfReach(directory, songsOutOfReach);
    };
    for (const auto &[directory, contents] : autoDirectoryWatcher_->contentOfDirectorys().asKeyValueRange()) {
        addFiles(directory, contents);
        // Only the watched folders go in here, as synchronizeFolders gets this set below. The
        // download folder is added just for the pass.
        folders.insert(filePathRelateToApplicationHome(directory));
    }
    // Read from the disk in each pass rather than taken from the watcher.
    addFiles(library::downloadDirectory(), visibleContentsOfDirectory(library::downloadDirectory()));
    tellOfSongsOutOfReach(songsOutOfReach);
    isChanging_ = autoDirectoryWatcher_->isChanging();
    library::FilePass pass(lists_, std::move(files),
                           folders + QSet{filePathRelateToApplicationHome(library::downloadDirectory())},
                           allSongFiles);
    hasDatabaseChanged_ |= pass.run(stops_, progress_, isChanging_);
    neverHeard_ = pass.filesNeverHeard();
    listenSoon();
    hasDatabaseChanged_ |= lists_.synchronizeFolders(folders);
}

// Once their number stands still. An archive may yet be unpacked into a folder that has such a name itself,
// and that one can't be watched.
void SongsSynchronizationManager::tellOfSongsOutOfReach(const QMap<QString, int> &songs) {
    // Two passes in a row must agree. Three songs, then five: not told yet; five again ten seconds
    // later: told. The member starts out empty, so a first pass that finds none posts an empty map
    // at once.
    if (std::exchange(songsOutOfReach_, songs) == songs)
        return Notices::SongsOutOfReach.postOnMain(songs);
    queue_.after(UntilCountedAgain, [this, watcher = std::weak_ptr(autoDirectoryWatcher_)] {
        if (watcher.lock())
            lookAgain();
    });
}

// An older version didn't note how its songs sound. There is no hurry: each start has its own work.
void SongsSynchronizationManager::listenSoon() {
    // A true flag means that a block is already waiting. It isn't touched when there is nothing to
    // hear.
    if (neverHeard_.isEmpty() || std::exchange(isToListen_, true))
        return;
    queue_.after(UntilListening, [this, watcher = std::weak_ptr(autoDirectoryWatcher_)] {
        if (!watcher.lock())
            return; // the program ends
        isToListen_ = false;
        listen();
        // Works in rounds, so other blocks on the queue get their turn in between: 250 files take
        // rounds of 100, 100 and 50, then the empty hash ends the chain.
        listenSoon();
    });
}

void SongsSynchronizationManager::listen() {
    constexpr int FilesAtOnce = 100;
    QHash<QString, ListManager::Sound> sounds;
    for (auto file = neverHeard_.begin(); file != neverHeard_.end() && sounds.size() < FilesAtOnce;) {
        // The key and value must be read before erase, which answers the next entry. The file
        // leaves the list whatever its sound gave; a later pass fills the list anew.
        sounds.insert(file.key(), {library::soundMark(Home::path() + file.key()), file.value()});
        file = neverHeard_.erase(file);
    }
    lists_.noteSoundsOfFiles(sounds);
}

void SongsSynchronizationManager::synchronizeCachedSongs() {
    QList<MediaItemPtr> songs;
    const auto cache = dataFolderPath() + QStringLiteral("/User/WebCache");
    for (const auto &path :
         filePathesOfDirectoryRelativeToParentDirectory(cache, {}, audioMediaFileExtension()))
        if (const auto song = ConcreteMediaItem::concreteMediaItemWithFilePath(path, {}, 0, true))
            songs.append(song);
    // The database isn't asked when no cached file gave a song.
    hasDatabaseChanged_ |= !songs.isEmpty() && lists_.addNewMediaItems(songs);
}

void SongsSynchronizationManager::synchronizedFinished() {
    lists_.setNeedNotify(true);
    setSynchronizedStatus(SynchronizedStatus::Finished);
    // Taken and cleared in one step, so the same change isn't announced twice.
    if (std::exchange(hasDatabaseChanged_, false))
        Notices::KNotificationListNotify.postOnMain(
            {KListMayBeChangeLists | KListMayBeChangeSongs | KListMayBeChangeAlbumIds,
             ListChangeSubtype::SynchronizationFinished});
}

void SongsSynchronizationManager::didChangeAtDirectory(const QString &directory,
                                                       const QSet<FileAttribute> &changes) {
    using Action = FileAttribute::Action;
    const auto eachDirectory = [&](Action action, void (DirectoryMoniter::*follow)(const QString &)) {
        for (const auto &entry : changes)
            if (entry.isDirectory && entry.userAction == action)
                (*autoDirectoryWatcher_.*follow)(directory + u'/' + entry.name);
    };
    // Removed folders go first: were one name both removed and added in a batch, the other order
    // would leave the new folder unwatched.
    eachDirectory(Action::Removed, &DirectoryMoniter::removeDirectoryToMoniter);
    eachDirectory(Action::Added, &DirectoryMoniter::addDirectoryToMoniter);
    // Many folders settle at the same time. A pass that ran while others were changing has left some work.
    if ((!changes.isEmpty() || isChanging_) && !std::exchange(isPassDue_, true))
        queue_.async([this] {
            // isPassDue_ stays set here. After linkDocuments the full pass of the new setup clears
            // it.
            if (stops_ > 0)
                return;
            Notices::MusicFilesChanged.postOnMain();
            synchronizeFiles();
        });
}

// Once the last change of a burst is two seconds old.
void SongsSynchronizationManager::iPodSongsChanged() {
    // The new timer takes the place of the waiting one: changes at 0 s and 1.5 s give a single
    // import at 3.5 s.
    importTimer_ = RunLoop::after(
        UntilImport,
        [this] {
            Notices::kiPodLibraryChangedNotification.post();
            queue_.async([this] {
                if (stops_ > 0 || !deviceImport_.synchronizeiPodLibrary())
                    return;
                // Set by hand so that synchronizedFinished posts the list notice; an import
                // without changes returns above and posts neither that nor a status.
                hasDatabaseChanged_ = true;
                synchronizedFinished();
            });
        });
}
