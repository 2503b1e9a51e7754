/*
 * Makes song records from the device's library, online songs, plain records and cue sheets, and
 * compares them. Each maker returns a new record and leaves its source as it was. Songs of the
 * device and parts of a file start with id 0.
 */
#include "library/records/ConcreteMediaItem.h"

#include "library/cue/CueSheetParser.h"
#include "platform/core/RunLoop.h"

ConcreteMediaItemPtr
ConcreteMediaItem::concreteMediaItemWithMPMediaItem(const DeviceMediaLibrary::Item &item) {
    // Written as a negation so that a duration that is NaN is refused too.
    if (item.assetUrl.isEmpty() || !(item.duration >= 0))
        return nullptr;
    constexpr int Stereo = 2;
    const auto song = std::make_shared<ConcreteMediaItem>();
    song->setItemWithId(0, LocationType::MediaLibrary, item.title, item.artist, item.album);
    song->setPersistentID(item.persistentId);
    song->setDuration(static_cast<int>(item.duration));
    song->setUrl(item.assetUrl);
    song->setEmbededPicExist(item.hasArtwork);
    song->setTrack(item.track);
    song->genre_ = item.genre;
    song->channels_ = Stereo;
    song->mimeType_ = QStringLiteral("mp3");
    song->timeAdded_ = song->timeModified_ = RunLoop::date();
    return song;
}

ConcreteMediaItemPtr
ConcreteMediaItem::concreteMediaItemWithOnlineMusicInfo(const OnlineMusicInfoModel &song) {
    return std::make_shared<ConcreteMediaItem>(song, false);
}

ConcreteMediaItemPtr ConcreteMediaItem::concreteMediaItemWithMediaItem(const MediaItem &item) {
    const auto song = std::make_shared<ConcreteMediaItem>(item);
    song->setBundleID({});
    return song;
}

ConcreteMediaItemPtr ConcreteMediaItem::concreteMediaItemWithCueSheetSong(const CueSheetSong &song,
                                                                          int track) const {
    // A track without a duration lasts to the file's end: in a file of 300 seconds, one from 240
    // on gets 60, and one from 310 on would get -10 and is refused.
    const int length = song.duration > 0 ? song.duration : duration() - song.seconds;
    if (length < 0)
        return nullptr;
    const auto part = std::make_shared<ConcreteMediaItem>(*this);
    part->setItemWithId(0, locationType(), song.title, song.performer, album());
    part->setBeginPos(song.seconds);
    part->setDuration(length);
    // The copied length was that of the whole file; 0 marks it as not known.
    part->setSoundLength(0);
    part->setTrack(track);
    part->isPartOfFile_ = true;
    return part;
}

// A plain MediaItem is never equal to this record, even with the same contents.
bool ConcreteMediaItem::isEqual(const MediaItem &other) const {
    if (!dynamic_cast<const ConcreteMediaItem *>(&other) || !MediaItem::isEqual(other))
        return false;
    if (other.locationType() == LocationType::MediaLibrary)
        return identifier() == other.identifier();
    // The tracks of a cue sheet share one file.
    return !other.isLocalFile() || (url() == other.url() && track() == other.track());
}
