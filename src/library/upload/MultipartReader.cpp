/*
 * Cuts a multipart body into its parts while the bytes arrive, and hands the content of files to
 * the receiver. Each step works on the front of the buffer and tells whether it got further; the
 * loop runs until a step needs more bytes.
 */
#include "library/upload/MultipartReader.h"

#include <QList>

namespace library {

// The line break before the dashes belongs to the delimiter, so it doesn't end up in the file.
MultipartReader::MultipartReader(const QByteArray &boundary, Receiver &receiver)
    : delimiter_("\r\n--" + boundary), receiver_(receiver) {}

void MultipartReader::read(QByteArrayView bytes) {
    buffer_.append(bytes);
    bool goesOn = true;
    while (goesOn)
        switch (place_) {
        case Place::BeforeParts:
        case Place::Field:
        case Place::File:
            goesOn = readToBoundary();
            break;
        case Place::AfterBoundary:
            goesOn = readAfterBoundary();
            break;
        case Place::Header:
            goesOn = readHeader();
            break;
        case Place::End:
            buffer_.clear();
            return;
        }
}

bool MultipartReader::readToBoundary() {
    const qsizetype boundary = buffer_.indexOf(delimiter_);
    // Without a boundary, the tail that might be the start of one stays behind: of 100 bytes with
    // a delimiter of 30, 71 pass on and 29 wait.
    const qsizetype size =
        boundary >= 0 ? boundary : std::max<qsizetype>(buffer_.size() - delimiter_.size() + 1, 0);
    if (place_ == Place::File && size > 0)
        receiver_.fileGoesOn(QByteArrayView(buffer_).first(size));
    if (place_ == Place::File && boundary >= 0)
        receiver_.fileEnds();
    buffer_.remove(0, boundary >= 0 ? boundary + delimiter_.size() : size);
    if (boundary >= 0)
        place_ = Place::AfterBoundary;
    return boundary >= 0;
}

bool MultipartReader::readAfterBoundary() {
    constexpr qsizetype EndMark = 2; // "--", or the end of the line
    if (buffer_.size() < EndMark)
        return false;
    // The two bytes stay in the buffer. In a part without header lines they begin the empty line
    // that readHeader() looks for.
    place_ = buffer_.startsWith("--") ? Place::End : Place::Header;
    return true;
}

bool MultipartReader::readHeader() {
    constexpr qsizetype Longest = 16384;
    constexpr QByteArrayView EmptyLine = "\r\n\r\n";
    const qsizetype end = buffer_.indexOf(EmptyLine);
    if (end < 0) {
        if (buffer_.size() > Longest)
            place_ = Place::End;
        // True after an overlong header makes read() go round once more, to the end state that
        // empties the buffer.
        return place_ == Place::End;
    }
    const auto name = fileNameOfPart(buffer_.first(end));
    buffer_.remove(0, end + EmptyLine.size());
    // A field runs through readToBoundary() like a file, but its content reaches nobody.
    place_ = name.isEmpty() ? Place::Field : Place::File;
    if (place_ == Place::File)
        receiver_.fileBegins(name);
    return true;
}

QString fileNameOfPart(const QByteArray &header) {
    for (const auto &line : header.split('\n')) {
        if (!line.toLower().startsWith("content-disposition:"))
            continue;
        // The form for names that aren't ASCII: its character set, its language and the name,
        // percent-encoded.
        constexpr QByteArrayView Encoded = "filename*=utf-8'";
        // This form wins over a plain one in the same line. From "filename*=UTF-8'en'a%20b.mp3"
        // the key leaves "en'a%20b.mp3", and what follows the quote becomes "a b.mp3". The search
        // uses a lower-case copy, the name is cut from the original.
        if (const qsizetype start = line.toLower().indexOf(Encoded); start >= 0) {
            const auto name = line.mid(start + Encoded.size()).split(';').first().trimmed();
            return QString::fromUtf8(QByteArray::fromPercentEncoding(name.mid(name.indexOf('\'') + 1)));
        }
        const qsizetype start = line.toLower().indexOf("filename=");
        if (start < 0)
            return {};
        QByteArray value = line.mid(start + qstrlen("filename=")).trimmed();
        if (!value.startsWith('"'))
            return QString::fromUtf8(value.split(';').first()).trimmed();
        // Quotes inside come as \" or as %22.
        QByteArray name;
        for (qsizetype at = 1; at < value.size() && value[at] != '"'; ++at) {
            // Other backslashes are kept, as in "C:\Music".
            if (value[at] == '\\' && at + 1 < value.size() && (value[at + 1] == '"' || value[at + 1] == '\\'))
                ++at;
            name.append(value[at]);
        }
        return QString::fromUtf8(name.replace("%22", "\""));
    }
    return {};
}

} // namespace library
