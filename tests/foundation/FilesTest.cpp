#include "foundation/files/AudioFileType.h"
#include "foundation/files/Directories.h"
#include "foundation/files/RaFileManager.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class Files : public testing::Test {
protected:
    void write(const QString &name, const QByteArray &contents = {}) {
        QFile file(path(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(contents) == contents.size());
    }
    QString path(const QString &name) const { return folder.filePath(name); }

    QTemporaryDir folder;
};

TEST_F(Files, ListsAFolderByKindAndExtension) {
    ASSERT_TRUE(createSubDirectory(folder.path(), QStringLiteral("inner/deep")));
    write(QStringLiteral("A.MP3"));
    write(QStringLiteral("a.mp3.txt"));
    write(QStringLiteral(".hidden.mp3"));

    EXPECT_EQ(directoryEntries(folder.path(), EntryKind::Directories), QStringList(QStringLiteral("inner")));
    EXPECT_EQ(directoryEntries(folder.path(), EntryKind::Files).size(), 3);
    EXPECT_TRUE(directoryEntries(path(QStringLiteral("missing")), EntryKind::All).isEmpty());
    EXPECT_EQ(
        filePathesOfDirectoryRelativeToParentDirectory(folder.path(), folder.path(), {QStringLiteral("mp3")}),
        (QSet<QString>{QStringLiteral("/A.MP3"), QStringLiteral("/.hidden.mp3")}));
}

TEST_F(Files, LeavesOutOnlyTheFolderThatWasNamed) {
    for (const char *name : {"Download", "My Download/x", ".hidden", "Download/kept"})
        ASSERT_TRUE(createSubDirectory(folder.path(), QString::fromLatin1(name)));
    QStringList folders = subDirectoryWithExcludedDirectorys(folder.path(), {QStringLiteral("Download")});
    folders.sort();
    EXPECT_EQ(folders,
              QStringList({path(QStringLiteral("Download/kept")), path(QStringLiteral("My Download")),
                           path(QStringLiteral("My Download/x"))}));
    EXPECT_EQ(formerTwoSubDirectoryWithExcludedDirectory(folder.path(), {path(QStringLiteral("Download"))}),
              QStringList(path(QStringLiteral("My Download"))));
}

TEST_F(Files, SumsATreeWithoutFollowingLinks) {
    const quint64 empty = directorySizeInBytes(folder.path());
    EXPECT_EQ(empty, 0u);
    write(QStringLiteral("song"), QByteArray(1000, 'x'));
    ASSERT_TRUE(QFile::link(QStringLiteral("song"), path(QStringLiteral("link"))));
    EXPECT_EQ(directorySizeInBytes(folder.path() + u'/'), 1004u);
    ASSERT_TRUE(QFile::link(folder.path(), path(QStringLiteral("circle"))));
    EXPECT_EQ(directorySizeInBytes(folder.path()), 1004u + quint64(folder.path().size()));
}

TEST(Paths, AreRelativeToAParentOnlyBelowIt) {
    const auto relate = [](const char *path, const char *parent) {
        return filePathRelateToParentDirectory(QString::fromLatin1(path), QString::fromLatin1(parent))
            .toStdString();
    };
    EXPECT_EQ(relate("/var/x/Documents/a/b.mp3", "/var/x/Documents"), "/a/b.mp3");
    EXPECT_EQ(relate("/private/var/x/a.mp3", "/var/x"), "/a.mp3");
    EXPECT_EQ(relate("/var/xy/a.mp3", "/var/x"), "/var/xy/a.mp3");
    EXPECT_EQ(relate("/a.mp3", ""), "/a.mp3");
}

TEST_F(Files, AreRemovedAndRenamedOnlyInTheirFolder) {
    ASSERT_TRUE(createSubDirectory(folder.path(), QStringLiteral("inner")));
    for (const char *name : {"x.tmp", "cachetmp", "x.tmp1", "keep.tmp", "song"})
        write(QString::fromLatin1(name));
    EXPECT_TRUE(
        RaFileManager::removeFilesExclude(folder.path(), {path(QStringLiteral("keep.tmp"))}).isEmpty());
    QStringList left = directoryEntries(folder.path(), EntryKind::Files);
    left.sort();
    EXPECT_EQ(left,
              QStringList({QStringLiteral("keep.tmp"), QStringLiteral("song"), QStringLiteral("x.tmp1")}));

    const QStringList outside = {QStringLiteral("../") + path(QStringLiteral("song")), QStringLiteral("..")};
    EXPECT_EQ(RaFileManager::removeFilesInclude(path(QStringLiteral("inner")), outside), outside);
    EXPECT_FALSE(RaFileManager::renameFilePath(path(QStringLiteral("song")), QStringLiteral("inner/song")));
    EXPECT_FALSE(RaFileManager::renameFilePath(path(QStringLiteral("song")), QStringLiteral("keep.tmp")));
    EXPECT_TRUE(RaFileManager::renameFilePath(path(QStringLiteral("song")), QStringLiteral("100% \"it's\"")));
    EXPECT_TRUE(QFile::exists(path(QStringLiteral("100% \"it's\""))));
}

TEST_F(Files, TellTheirTypeByTheirFirstBytes) {
    write(QStringLiteral("a.mp3"), QByteArray("\0\0\0\x20"
                                              "ftypM4A ",
                                              12) +
                                       QByteArray(32, '\0'));
    write(QStringLiteral("b.mp3"), "MAC " + QByteArray(32, '\0'));
    write(QStringLiteral("c.flac"), "MAC ");
    EXPECT_EQ(FileExt(path(QStringLiteral("a.mp3"))), QStringLiteral("M4A"));
    EXPECT_EQ(FileExt(path(QStringLiteral("b.mp3"))), QStringLiteral("APE"));
    EXPECT_EQ(FileExt(path(QStringLiteral("c.flac"))), QStringLiteral("flac"));
}

} // namespace
