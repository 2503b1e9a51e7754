#include "themes/service/SkinArchive.h"

#include "platform/core/FileNames.h"
#include "platform/core/TextEncoding.h"
#include "themes/ThemeUtil.h"
#include "themes/ThemeValidation.h"

#include <QDir>
#include <QFileInfo>
#include <QScopeGuard>
#include <minizip/unzip.h>
#include <sys/stat.h>

namespace {

constexpr int MostArchiveEntries = 2000;
constexpr qsizetype DeepestArchivePath = 8;
constexpr qint64 MostUnpackedBytes = 128 << 20;
// A skin is mostly pictures, which hardly shrink. Only a small one may have shrunk more than this.
constexpr qint64 HighestCompression = 20;
constexpr qint64 SmallSkinBytes = 8 << 20;

// The path below the folder; null for one that would leave it. That of a folder keeps its "/".
QString pathOfEntry(const QByteArray &stored) {
    auto path = QString::fromUtf8(stored);
    if (path.contains(QChar::ReplacementCharacter))
        path = decodedText(stored, "gb18030");
    path.replace(u'\\', u'/');
    auto parts = (path.endsWith(u'/') ? path.chopped(1) : path).split(u'/');
    parts.removeAll(".");
    return parts.size() <= DeepestArchivePath && std::ranges::all_of(parts, isFileName) ? path : QString();
}

bool isFileOrFolder(const unz_file_info64 &entry) {
    const auto kind = (entry.external_fa >> 16) & S_IFMT; // 0 from systems that don't tell
    return kind == 0 || kind == S_IFREG || kind == S_IFDIR;
}

// Counts what really comes out: the sizes that an archive states may be lies.
bool unpackCurrentFile(unzFile zip, const QString &path, qint64 &bytesLeft) {
    QFile file(path);
    if (!QDir().mkpath(QFileInfo(path).path()) || !file.open(QIODevice::WriteOnly) ||
        unzOpenCurrentFile(zip) != UNZ_OK)
        return false;
    std::array<char, 1 << 15> block{};
    int count = 0;
    while ((count = unzReadCurrentFile(zip, block.data(), block.size())) > 0)
        if ((bytesLeft -= count) < 0 || file.write(block.data(), count) != count)
            break;
    const bool hasItsChecksum = unzCloseCurrentFile(zip) == UNZ_OK;
    return count == 0 && hasItsChecksum && file.flush();
}

bool unpackCurrentEntry(unzFile zip, const QString &folder, qint64 &bytesLeft) {
    unz_file_info64 entry{};
    std::array<char, 1024> name{};
    if (unzGetCurrentFileInfo64(zip, &entry, name.data(), name.size(), nullptr, 0, nullptr, 0) != UNZ_OK ||
        entry.size_filename >= name.size() || !isFileOrFolder(entry))
        return false;
    const auto below = pathOfEntry({name.data(), static_cast<qsizetype>(entry.size_filename)});
    if (below.isNull())
        return false;
    const QString path = folder + u'/' + below;
    if (below.endsWith(u'/'))
        return QDir().mkpath(path);
    // minizip compares the checksum only of a file that has reached its stated size.
    return unpackCurrentFile(zip, path, bytesLeft) &&
           static_cast<quint64>(QFileInfo(path).size()) == entry.uncompressed_size;
}

// Some archivers put a folder of their own beside the skin's.
QString skinFolderIn(const QDir &unpacked) {
    const auto folders = unpacked.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name);
    for (const auto &name : folders)
        if (QFileInfo(ThemeUtil::playBoundPath(unpacked.filePath(name))).isDir())
            return name;
    return folders.value(0);
}

} // namespace

bool SkinArchive::unpack(const QString &archive, const QString &folder) {
    const unzFile zip = unzOpen64(QFile::encodeName(archive).constData());
    if (!zip)
        return false;
    const auto closing = qScopeGuard([zip] { unzClose(zip); });
    qint64 bytesLeft =
        std::clamp(QFileInfo(archive).size() * HighestCompression, SmallSkinBytes, MostUnpackedBytes);
    int place = unzGoToFirstFile(zip);
    for (int entries = 0; place == UNZ_OK; place = unzGoToNextFile(zip))
        if (++entries > MostArchiveEntries || !unpackCurrentEntry(zip, folder, bytesLeft))
            return false;
    return place == UNZ_END_OF_LIST_OF_FILE;
}

bool SkinArchive::install(const QString &archive, const QString &name) {
    const auto place = ThemeUtil::skinPathWithFolderName(name, SkinType::Downloaded);
    if (place.isNull())
        return false;
    // Not among the skins, where every folder counts as one.
    QDir unpacked(ThemeUtil::ThemeListPath() + "/temp_" + name);
    unpacked.removeRecursively();
    const auto tidying = qScopeGuard([&] { unpacked.removeRecursively(); });
    const bool isWhole = QDir().mkpath(unpacked.path()) && unpack(archive, unpacked.path());
    QFile::remove(archive);
    const auto skin = isWhole ? skinFolderIn(unpacked) : QString();
    return !skin.isEmpty() && ThemeValidation::hasReadablePictures(unpacked.filePath(skin)) &&
           QDir().rename(unpacked.filePath(skin), place);
}
