/*
 * Fills a SongTags from one file. openTaggedFile picks a TagLib class by the file's type, soundOf
 * combines its figures with measured ones, and textsIn collects the names in order of preference.
 * Names whose encoding is in doubt stay bytes until TagTexts::read takes them together. The
 * handler for RIFF INFO texts must be in place before a file is opened, so openTaggedFile sets it
 * first.
 */
#include "library/tags/SongTags.h"

#include "foundation/files/AudioFileType.h"
#include "library/tags/BareFile.h"
#include "library/tags/EmbeddedPicture.h"
#include "library/tags/MeasuredSound.h"
#include "library/tags/PlainFrames.h"

#include <QFile>
#include <taglib/aifffile.h>
#include <taglib/asffile.h>
#include <taglib/flacfile.h>
#include <taglib/id3v1tag.h>
#include <taglib/id3v2tag.h>
#include <taglib/infotag.h>
#include <taglib/mp4file.h>
#include <taglib/oggflacfile.h>
#include <taglib/vorbisfile.h>
#include <taglib/wavfile.h>

namespace library {

namespace {

// Walks the metadata blocks and returns the raw contents of the first Vorbis comment, so that
// TagTexts can judge bytes that aren't UTF-8. Empty for an invalid file or one without such a
// block.
TagLib::ByteVector vorbisCommentOf(TagLib::File &flac) {
    constexpr int CommentBlock = 4, MostBlocks = 1000;
    constexpr long HeadSize = 4;
    if (!flac.isValid())
        return {};
    long place = flac.find("fLaC") + HeadSize;
    for (int block = 0; block < MostBlocks; ++block) {
        flac.seek(place);
        const TagLib::ByteVector head = flac.readBlock(HeadSize);
        if (head.size() < HeadSize)
            break;
        // The head is one byte, with the kind in its low seven bits and the last-block flag on
        // top, then a big-endian size: 84 00 01 02 is a last block, a comment of 258 bytes.
        const unsigned size = head.toUInt(1, 3, true);
        const int kind = static_cast<uchar>(head[0]) & 0x7f;
        if (kind == CommentBlock)
            return flac.readBlock(size);
        if (kind != static_cast<uchar>(head[0])) // the last one
            break;
        place += HeadSize + static_cast<long>(size);
    }
    return {};
}

// What is taken first wins, since add only fills gaps: ID3v2 before INFO in WAV; Vorbis comment,
// ID3v2, then ID3v1 in FLAC. A null tag gives empty texts.
TagTexts textsIn(TagLib::File &file) {
    TagTexts texts;
    if (const auto *bare = dynamic_cast<const BareFile *>(&file)) {
        texts = bare->texts();
    } else if (const auto *wav = dynamic_cast<const TagLib::RIFF::WAV::File *>(&file)) {
        texts = TagTexts(wav->ID3v2Tag());
        texts.add(TagTexts(wav->InfoTag()));
    } else if (auto *flac = dynamic_cast<TagLib::FLAC::File *>(&file)) {
        const TagLib::ByteVector comment = vorbisCommentOf(file);
        texts = TagTexts::ofVorbisComment({comment.data(), static_cast<qsizetype>(comment.size())});
        texts.add(TagTexts(flac->ID3v2Tag()));
        texts.add(TagTexts(flac->ID3v1Tag()));
    } else {
        texts = TagTexts(file.tag(), &file);
    }
    return texts;
}

// Makes a character of each byte, as for other old tags: TagTexts finds out what they mean.
struct ChunkText : TagLib::RIFF::Info::StringHandler {
    TagLib::String parse(const TagLib::ByteVector &data) const override {
        return {data, TagLib::String::Latin1};
    }
};

// TagLib has one such handler for the process, so this replaces one set earlier, as by
// readLegacyTextInTags.
void keepBytesOfChunks() {
    static const bool done = [] {
        static const ChunkText chunkText;
        TagLib::RIFF::Info::Tag::setStringHandler(&chunkText);
        return true;
    }();
    Q_UNUSED(done);
}

template <class Tag>
std::unique_ptr<TagLib::File> open(const QString &path, bool measureSound) {
    const auto name = QFile::encodeName(path);
    // Classes that accept a frame factory here get PlainFrames, which leaves title, artist and
    // album as bytes for TagTexts. The choice is made at compile time, as the other classes have
    // no such constructor.
    if constexpr (std::is_constructible_v<Tag, const char *, PlainFrames *, bool>)
        return std::make_unique<Tag>(name.constData(), &PlainFrames::instance(), measureSound);
    else
        return std::make_unique<Tag>(name.constData(), measureSound);
}

SoundProperties soundOf(const QString &path, const TagLib::File *file) {
    const TagLib::AudioProperties *told = file ? file->audioProperties() : nullptr;
    const bool hasLength = told && told->lengthInMilliseconds() > 0; // a streaming encoder can't know it
    const bool isSure =
        hasLength && !dynamic_cast<const TagLib::RIFF::File *>(file); // whose sizes are often wrong
    // Measuring may read the whole file, so it is skipped when the told length is sure. For RIFF
    // only the length is replaced: told 300 s but measured 180 s gives 180 s with the told
    // bitrate, rate and channels.
    const SoundProperties measured = isSure ? SoundProperties() : measuredSound(path);
    if (!told || (!hasLength && measured.length > 0))
        return measured;
    const qint64 length = measured.length > 0 ? measured.length : told->lengthInMilliseconds();
    return {length, told->bitrate(), told->sampleRate(), told->channels()};
}

} // namespace

// The result may be a file that TagLib finds invalid; null means only that the type is none of
// these.
std::unique_ptr<TagLib::File> openTaggedFile(const QString &path, bool measureSound) {
    keepBytesOfChunks();
    const auto type = FileExt(path).toUpper();
    const auto is = [&](auto... names) { return ((type == QLatin1String(names)) || ...); };
    if (is("MP3", "AAC", "APE"))
        return std::make_unique<BareFile>(QFile::encodeName(path).constData());
    if (is("M4A", "M4B", "M4P", "MP4", "3G2"))
        return open<TagLib::MP4::File>(path, measureSound);
    if (is("FLAC"))
        return open<TagLib::FLAC::File>(path, measureSound);
    if (is("WMA", "ASF"))
        return open<TagLib::ASF::File>(path, measureSound);
    if (is("WAV"))
        return open<TagLib::RIFF::WAV::File>(path, measureSound);
    if (is("AIF", "AIFF"))
        return open<TagLib::RIFF::AIFF::File>(path, measureSound);
    // If it isn't valid as Ogg FLAC, this attempt is dropped and the file is opened again as
    // Vorbis below.
    if (is("OGA")) // Ogg with any sound in it
        if (auto file = open<TagLib::Ogg::FLAC::File>(path, measureSound); file->isValid())
            return file;
    if (is("OGG", "OGA"))
        return open<TagLib::Ogg::Vorbis::File>(path, measureSound);
    return nullptr;
}

SongTags SongTags::read(const QString &path) {
    SongTags tags;
    const auto file = openTaggedFile(path, true);
    // Set before the null check, so that files without a tag class still get their measured sound.
    tags.sound = soundOf(path, file.get());
    if (!file) // CAF files are none that the tag library knows
        return tags;
    const TagTexts texts = textsIn(*file);
    const auto names = texts.read();
    tags.title = names[TagTexts::Title];
    tags.artist = names[TagTexts::Artist];
    tags.album = names[TagTexts::Album];
    tags.genre = names[TagTexts::Genre];
    tags.year = texts.year;
    tags.track = texts.track;
    tags.hasPicture = !embeddedPicture(file.get()).isEmpty();
    return tags;
}

} // namespace library
