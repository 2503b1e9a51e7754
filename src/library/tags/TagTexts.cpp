#include "library/tags/TagTexts.h"

#include "engine/parsers/Bytes.h"
#include "foundation/text/Text.h"
#include "platform/core/TextEncoding.h"

#include <QHash>
#include <QStringDecoder>
#include <algorithm>
#include <charconv>
#include <taglib/id3v1tag.h>
#include <taglib/id3v2tag.h>
#include <taglib/infotag.h>
#include <taglib/textidentificationframe.h>
#include <taglib/tfile.h>
#include <taglib/tpropertymap.h>
#include <taglib/unknownframe.h>

namespace library {

namespace {

constexpr qsizetype MostBytes = 4096; // of a text, which is cut off anyway

struct CalledInTags {
    const char *frame; // of ID3v2
    const char *name;  // everywhere else
};
constexpr std::array<CalledInTags, TagTexts::NameCount> Called = {
    {{"TIT2", "TITLE"}, {"TPE1", "ARTIST"}, {"TALB", "ALBUM"}, {"TCON", "GENRE"}}};
static_assert(Called.back().name, "each name has a row");

// A song may have several singers, and some taggers write one of them twice. They are shown alike whatever
// the format: as they stand in older MP3 tags, where nobody can tell them from one name with a slash in it.
template <class Text>
Text asOne(const QList<Text> &values) {
    QList<Text> different;
    for (const Text &value : values)
        if (const Text name = value.trimmed(); !name.isEmpty() && !different.contains(name))
            different.append(name);
    return different.join(Text("/"));
}

// Zeros tell several values apart.
TagText known(QString text) {
    text.remove(QChar::ByteOrderMark);
    return {truncateByMaxLength(asOne(text.left(LongestName + 1).split(QChar::Null)), LongestName), {}};
}

TagText unknown(const QByteArray &bytes) {
    return {{}, asOne(bytes.split('\0'))};
}

// The tag library has made a character of each byte.
TagText unknown(const TagLib::String &bytes) {
    return unknown(QByteArray::fromStdString(bytes.to8Bit()));
}

QString textOf(const TagLib::StringList &values) {
    QString text;
    for (auto value = values.begin(); value != values.end() && text.size() <= LongestName; ++value)
        text += QString::fromStdWString(value->substr(0, LongestName + 1).toWString()) + QChar::Null;
    return text;
}

TagText ofUtf8(const QByteArray &bytes) {
    return QUtf8StringView(bytes).isValidUtf8() ? known(QString::fromUtf8(bytes)) : unknown(bytes);
}

// For a text without the mark that tells it: the higher byte of a letter is zero, or that of a Chinese one.
bool isBigEndian(QByteArrayView utf16) {
    int likeHigher[2] = {}; // of the first and the second bytes
    for (qsizetype at = 0; at < utf16.size(); ++at) {
        const auto byte = static_cast<uchar>(utf16[at]);
        likeHigher[at % 2] += byte == 0 ? 2 : byte >= 0x4e && byte < 0xa0;
    }
    return likeHigher[0] > likeHigher[1];
}

TagText ofUtf16(QByteArrayView bytes, bool isMarked) {
    const bool hasMark = bytes.startsWith("\xff\xfe") || bytes.startsWith("\xfe\xff");
    const auto order =
        hasMark || (isMarked && !isBigEndian(bytes)) ? QStringDecoder::Utf16 : QStringDecoder::Utf16BE;
    return known(QStringDecoder(order)(bytes));
}

// The text frames of a tag that PlainFrames has left as they are.
TagText ofBytes(const TagLib::ByteVector &frame) {
    enum Encoding { Latin1, Utf16, Utf16BigEndian, Utf8 };
    if (frame.isEmpty())
        return {};
    const QByteArray bytes(frame.data() + 1, std::min<qsizetype>(frame.size() - 1, MostBytes));
    switch (frame[0]) {
    case Utf16:
    case Utf16BigEndian:
        return ofUtf16(bytes, frame[0] == Utf16);
    case Utf8:
        return ofUtf8(bytes);
    default:
        return unknown(bytes);
    }
}

TagText ofFrame(const TagLib::ID3v2::Tag &tag, const char *name) {
    const TagLib::ID3v2::FrameList &frames = tag.frameList(name);
    if (frames.isEmpty())
        return {};
    if (const auto *plain = dynamic_cast<const TagLib::ID3v2::UnknownFrame *>(frames.front()))
        return ofBytes(plain->data());
    const auto *read = dynamic_cast<const TagLib::ID3v2::TextIdentificationFrame *>(frames.front());
    const QString text =
        textOf(!read || qstrcmp(name, "TCON") == 0 ? TagLib::StringList(tag.genre()) : read->fieldList());
    return read && read->textEncoding() == TagLib::String::Latin1 ? unknown(text.toLatin1()) : known(text);
}

// By their names, in capitals.
using Comments = QHash<QByteArray, QByteArray>;

void addTo(Comments &comments, QByteArrayView name, QByteArrayView value) {
    QByteArray &all = comments[name.toByteArray().toUpper()];
    if (all.size() < MostBytes)
        all += value.first(std::min(value.size(), MostBytes)).toByteArray() + '\0';
}

TagTexts textsOf(const Comments &comments) {
    const auto number = [&](const char *name, const char *otherName) {
        const QByteArray text = comments.value(name, comments.value(otherName)).trimmed();
        int value = 0;
        std::from_chars(text.begin(), text.end(), value); // "3/12" is the third
        return value;
    };
    TagTexts texts;
    // They should be UTF-8. Whether they are, only all of them tell.
    for (size_t name = 0; name < Called.size(); ++name)
        texts.names[name] = unknown(comments[Called[name].name]);
    texts.year = number("DATE", "YEAR");
    texts.track = number("TRACKNUMBER", "TRACK");
    return texts;
}

// Takes as many bytes off the beginning, or all that there are.
QByteArrayView take(QByteArrayView &bytes, qsizetype count) {
    const auto taken = bytes.first(std::min(count, bytes.size()));
    bytes = bytes.sliced(taken.size());
    return taken;
}

qsizetype takeNumber(QByteArrayView &bytes) {
    constexpr qsizetype Size = 4;
    const auto number = take(bytes, Size);
    return number.size() < Size
               ? 0
               : engine::littleEndian32(reinterpret_cast<const std::uint8_t *>(number.data()));
}

} // namespace

TagTexts::TagTexts(const TagLib::Tag *tag, const TagLib::File *file) {
    if (!tag)
        return;
    year = static_cast<int>(tag->year());
    track = static_cast<int>(tag->track());
    const auto *framed = dynamic_cast<const TagLib::ID3v2::Tag *>(tag);
    const bool isOld =
        dynamic_cast<const TagLib::ID3v1::Tag *>(tag) || dynamic_cast<const TagLib::RIFF::Info::Tag *>(tag);
    // Of several values, other tags have made one text. Their file still has them all.
    TagLib::PropertyMap all;
    if (isOld)
        all = tag->properties();
    else if (file && !framed)
        all = file->properties();
    for (size_t name = 0; name < names.size(); ++name) {
        const auto &[frame, called] = Called[name];
        names[name] = framed  ? ofFrame(*framed, frame)
                      : isOld ? unknown(all[called].toString())
                              : known(textOf(all[called]));
    }
}

TagTexts TagTexts::ofApeItems(QByteArrayView items) {
    Comments comments;
    while (!items.isEmpty()) {
        const qsizetype size = takeNumber(items);
        constexpr qsizetype KindBits = 6;
        const bool isText = (takeNumber(items) & KindBits) == 0;
        const auto name = take(items, std::max<qsizetype>(items.indexOf('\0'), 0));
        take(items, 1);
        const auto value = take(items, size);
        if (isText)
            addTo(comments, name, value);
    }
    return textsOf(comments);
}

TagTexts TagTexts::ofVorbisComment(QByteArrayView comment) {
    Comments comments;
    take(comment, takeNumber(comment)); // the program that has written it
    takeNumber(comment);                // how many there are
    while (!comment.isEmpty()) {
        const auto entry = take(comment, takeNumber(comment));
        if (const qsizetype equals = entry.indexOf('='); equals > 0)
            addTo(comments, entry.first(equals), entry.sliced(equals + 1));
    }
    return textsOf(comments);
}

bool TagTexts::readsAsBytes(const TagLib::ByteVector &frame) {
    const auto isIt = [&](const CalledInTags &called) { return frame == called.frame; };
    return frame != Called[Genre].frame && std::ranges::any_of(Called, isIt);
}

void TagTexts::add(const TagTexts &other) {
    for (size_t name = 0; name < names.size(); ++name)
        if (names[name].isEmpty())
            names[name] = other.names[name];
    year = year != 0 ? year : other.year;
    track = track != 0 ? track : other.track;
}

bool TagTexts::tellsTitleArtistAndAlbum() const {
    return !names[Title].isEmpty() && !names[Artist].isEmpty() && !names[Album].isEmpty();
}

std::array<QString, TagTexts::NameCount> TagTexts::read() const {
    QByteArrayList unread;
    for (const TagText &name : names)
        unread.append(name.bytes);
    const QStringList read = plainTexts(unread);
    std::array<QString, NameCount> texts;
    for (size_t name = 0; name < names.size(); ++name)
        texts[name] = names[name].bytes.isEmpty() ? names[name].text : known(read[qsizetype(name)]).text;
    return texts;
}

} // namespace library
