/*
 * Builds a song record from an audio file on disk, out of its tags, its file name and the file
 * system's data. The two public makers differ in the address they store, relative to the home
 * folder or whole, and in the location type that goes with it; both leave the reading to
 * songOfFile(). It gives null for a file that can't be used, so callers must check the result. The
 * record has row 0, as it is not stored yet.
 */
#include "foundation/files/AudioFileType.h"
#include "foundation/files/Directories.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/text/Text.h"
#include "library/records/ConcreteMediaItem.h"
#include "library/tags/SongTags.h"
#include "library/tags/SoundMark.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"

#include <QFileInfo>
#include <algorithm>

namespace {

bool isInDownloadCache(const QString &path) {
    // The slash at the end keeps a sibling folder whose name merely starts the same from counting
    // as the cache.
    return path.startsWith(dataFolderPath() + QStringLiteral("/User/WebCache/"));
}

// The path is where the file is read now, while url is the text that the record keeps; the
// location type must match the form of that text.
ConcreteMediaItemPtr songOfFile(const QString &path, const QString &url, LocationType location,
                                qint64 persistentId, bool pickPersistentIdFromFileName) {
    const QFileInfo file(path);
    const auto extension = pathExtension(path);
    if (!file.isFile() || !file.isReadable() || extension.isEmpty()) // it would seem to have lost its tags
        return nullptr;
    const library::SongTags tags = library::SongTags::read(path);
    // A negative length rejects the file, before anything is built from its tags.
    if (tags.sound.length < 0)
        return nullptr;

    // A given id also means that the name may carry one, so the name is taken apart to keep the
    // number out of the title. The given id still goes before the one in the name.
    const bool hasIdInName = persistentId != 0 || pickPersistentIdFromFileName;
    const ConcreteMediaItem::TitleAndPersistentId named =
        hasIdInName ? ConcreteMediaItem::titleAndPersistentIdFromFilePath(path)
                    : ConcreteMediaItem::TitleAndPersistentId{fileNameWithNoExtension(path), 0};
    // Some file systems record no creation time; the present moment stands in for an invalid one.
    const auto orNow = [](const QDateTime &time) { return time.isValid() ? time : RunLoop::date(); };

    const auto song = std::make_shared<ConcreteMediaItem>();
    // The title from the tags goes first, and the file name serves where it is empty.
    song->setItemWithId(0, location, tags.title.isEmpty() ? named.title : tags.title, tags.artist,
                        tags.album);
    // Without any id this stores 0, not an absent value.
    song->setPersistentID(persistentId != 0 ? persistentId : named.persistentId);
    song->setFilePath(url);
    // Milliseconds are cut to whole seconds, so 205900 becomes 205; the exact length is kept by
    // setSoundLength() below. The identifier uses the whole seconds.
    song->setDuration(static_cast<int>(tags.sound.length / 1000));
    song->setSize(file.size());
    song->setEmbededPicExist(tags.hasPicture);
    song->setBitrate(tags.sound.bitrate);
    song->setTrack(tags.track);
    song->setYear(tags.year);
    song->setChannels(tags.sound.channels);
    song->setSampleRate(tags.sound.sampleRate);
    song->setGenre(tags.genre);
    song->setMimeType(extension);
    song->setTimeAdded(orNow(file.birthTime()));
    song->setTimeModified(orNow(file.lastModified()));
    song->setFileChanged(file.metadataChangeTime().toMSecsSinceEpoch());
    song->setSoundMark(library::soundMark(path));
    song->setSoundLength(tags.sound.length);
    return song;
}

} // namespace

ConcreteMediaItem::TitleAndPersistentId
ConcreteMediaItem::titleAndPersistentIdFromFilePath(const QString &path) {
    const auto name = fileNameWithNoExtension(path);
    const qsizetype underscore = name.indexOf(u'_');
    bool isNumber = false;
    // Without an underscore the position is -1 and left() returns the whole name; the test on the
    // position below then rejects it even if it is a number.
    const qint64 id = name.left(underscore).toLongLong(&isNumber);
    constexpr int Unknown = -1; // to the music service, as downloads from elsewhere are
    // "123_Song" gives "Song" with id 123, and "12_a_b" gives "a_b", as the first underscore
    // splits. "-1_Song" loses its prefix too, but its id becomes 0. "0_Song", "Song_2" and "123_"
    // stay whole, since a positive number or -1 must come before the underscore and a title after
    // it.
    if (underscore > 0 && isNumber && (id > 0 || id == Unknown) && underscore + 1 < name.size())
        return {name.mid(underscore + 1), std::max<qint64>(id, 0)};
    return {name, 0};
}

ConcreteMediaItemPtr ConcreteMediaItem::concreteMediaItemWithFilePath(const QString &path,
                                                                      const QString &bundleId,
                                                                      qint64 persistentId,
                                                                      bool pickPersistentIdFromFileName) {
    const auto song =
        songOfFile(path, filePathRelateToApplicationHome(path),
                   isInDownloadCache(path) ? LocationType::CachedRelative : LocationType::HomeRelative,
                   persistentId, pickPersistentIdFromFileName);
    // The song is null when the file was refused, and that null is passed on to the caller.
    if (song)
        song->setBundleID(bundleId);
    return song;
}

ConcreteMediaItemPtr
ConcreteMediaItem::concreteMediaItemOfAbsoulteUrlWithPath(const QString &path, qint64 persistentId,
                                                          bool pickPersistentIdFromFileName) {
    // The path serves both for reading and as the stored address, so the record depends on the
    // file staying at that place. No bundle id is set here.
    return songOfFile(path, path,
                      isInDownloadCache(path) ? LocationType::CachedAbsolute : LocationType::AbsolutePath,
                      persistentId, pickPersistentIdFromFileName);
}
