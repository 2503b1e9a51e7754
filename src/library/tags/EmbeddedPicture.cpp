/*
 * Gets the cover picture out of a tagged audio file as raw bytes, empty when there is none. The
 * type of the opened file decides which overload of pictureOf looks for it, and the first picture
 * found is taken.
 */
#include "library/tags/EmbeddedPicture.h"

#include "library/tags/BareFile.h"
#include "library/tags/SongTags.h"

#include <taglib/asffile.h>
#include <taglib/attachedpictureframe.h>
#include <taglib/flacfile.h>
#include <taglib/id3v2tag.h>
#include <taglib/mp4file.h>
#include <taglib/wavfile.h>

namespace {

// Copies the data, so the result outlives the tag and the file it came from.
QByteArray bytes(const TagLib::ByteVector &data) {
    return {data.data(), static_cast<qsizetype>(data.size())};
}

QByteArray pictureOf(const TagLib::ID3v2::Tag *tag) {
    if (!tag)
        return {};
    // A frame may carry this name without having been parsed as a picture; the cast passes over
    // it.
    for (const TagLib::ID3v2::Frame *frame : tag->frameList("APIC"))
        if (const auto *picture = dynamic_cast<const TagLib::ID3v2::AttachedPictureFrame *>(frame))
            return bytes(picture->picture());
    return {};
}

QByteArray pictureOf(const library::BareFile &file) {
    // Tags without a picture are passed over until one gives some bytes.
    for (const auto &tag : file.tags())
        if (const auto picture = pictureOf(tag.get()); !picture.isEmpty())
            return picture;
    return {};
}

QByteArray pictureOf(const TagLib::MP4::Tag *tag) {
    if (!tag || !tag->contains("covr"))
        return {};
    const TagLib::MP4::CoverArtList covers = tag->item("covr").toCoverArtList();
    return covers.isEmpty() ? QByteArray() : bytes(covers.front().data());
}

QByteArray pictureOf(const TagLib::ASF::Tag *tag) {
    if (!tag || !tag->contains("WM/Picture"))
        return {};
    const TagLib::ASF::AttributeList pictures = tag->attribute("WM/Picture");
    return pictures.isEmpty() ? QByteArray() : bytes(pictures.front().toPicture().picture());
}

QByteArray pictureOf(TagLib::FLAC::File &file) {
    // The picture in an ID3v2 tag wins; FLAC's own picture blocks count only when that is empty.
    const auto tagged = file.hasID3v2Tag() ? pictureOf(file.ID3v2Tag()) : QByteArray();
    const TagLib::List<TagLib::FLAC::Picture *> pictures = file.pictureList();
    return tagged.isEmpty() && !pictures.isEmpty() ? bytes(pictures.front()->data()) : tagged;
}

} // namespace

QByteArray embeddedPicture(const QString &path) {
    return embeddedPicture(library::openTaggedFile(path, false).get());
}

QByteArray embeddedPicture(TagLib::File *file) {
    // A BareFile answers null from tag(), so it would yield nothing at the last line and needs its
    // own list of tags.
    if (const auto *bare = dynamic_cast<const library::BareFile *>(file))
        return pictureOf(*bare);
    if (auto *flac = dynamic_cast<TagLib::FLAC::File *>(file))
        return pictureOf(*flac);
    if (auto *mp4 = dynamic_cast<TagLib::MP4::File *>(file))
        return pictureOf(mp4->tag());
    if (auto *asf = dynamic_cast<TagLib::ASF::File *>(file))
        return pictureOf(asf->tag());
    if (auto *wav = dynamic_cast<TagLib::RIFF::WAV::File *>(file))
        return wav->hasID3v2Tag() ? pictureOf(wav->ID3v2Tag()) : QByteArray();
    // Serves formats whose tag() is itself an ID3v2 tag, such as AIFF. A null file fails all casts
    // above and ends here with an empty result.
    return pictureOf(file ? dynamic_cast<const TagLib::ID3v2::Tag *>(file->tag()) : nullptr);
}
