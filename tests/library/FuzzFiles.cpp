/*
 * Feeds any bytes to the readers of tags, cue sheets, request heads and uploads, and ignores their
 * results, since only a crash or a sanitizer's report counts.
 */
#include "library/cue/CueSheetParser.h"
#include "library/tags/SongTags.h"
#include "library/upload/MultipartReader.h"
#include "library/upload/RequestHead.h"
#include "support/Fuzz.h"

#include <QFile>
#include <QTemporaryDir>

const char *const FuzzSamples = "mp3";

namespace {

struct Upload final : library::MultipartReader::Receiver {
    void fileBegins(const QString &) override {}
    void fileGoesOn(QByteArrayView) override {}
    void fileEnds() override {}
};

} // namespace

// What users put into their folder and browsers send.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *data, std::size_t size) {
    static const QTemporaryDir folder;
    const QByteArray bytes(reinterpret_cast<const char *>(data), static_cast<qsizetype>(size));
    const auto write = [](const char *name, const QByteArray &contents) {
        QFile file(folder.filePath(QString::fromLatin1(name)));
        // Opening for writing empties the file left by the input before. A failed write gives an
        // empty name.
        return file.open(QIODevice::WriteOnly) && file.write(contents) == contents.size() ? file.fileName()
                                                                                          : QString();
    };
    for (const char *name : {"a.mp3", "a.aac", "a.ape", "a.flac", "a.wav"})
        library::SongTags::read(write(name, bytes));
    // Turning each byte into a character first makes valid UTF-8 of any input: E9 becomes C3 A9.
    CueSheetParser().parse(write("a.cue", QString::fromLatin1(bytes).toUtf8()));

    library::RequestHead::parse(bytes);
    Upload upload;
    library::MultipartReader form(bytes.left(1), upload);
    // The boundary is the input's first byte, and the input goes on in the middle of the file
    // name, so that few bytes reach deep into the reader.
    form.read("\r\n--" + bytes.left(1) + "\r\nContent-Disposition: form-data; filename=");
    // Pieces of 1000 bytes let names and boundaries fall across two reads; 2500 bytes come as
    // 1000, 1000 and 500.
    for (qsizetype at = 0; at < bytes.size(); at += 1000)
        form.read(QByteArrayView(bytes).sliced(at, std::min<qsizetype>(1000, bytes.size() - at)));
    return 0;
}
