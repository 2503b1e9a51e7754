/*
 * Tries the file helpers on real files in a temporary folder that is new for each test. Listing,
 * summing, removing and renaming are given the awkward cases: hidden names, links, pipes, similar
 * names and paths that lead out of the folder. File types are told from the first bytes, with the
 * extension as the fallback.
 */
#include "foundation/files/AudioFileType.h"
#include "foundation/files/Directories.h"
#include "foundation/files/RaFileManager.h"
#include "platform/core/Bundle.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace {

class Files : public testing::Test {
protected:
    void write(const QString &name, const QByteArray &contents = {}) {
        QFile file(path(name));
        // A failed assertion leaves just this helper, not the test that called it. The size is
        // compared so that a short write does not pass.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(contents) == contents.size());
    }
    QString path(const QString &name) const { return folder.filePath(name); }

    QTemporaryDir folder;
};

TEST_F(Files, ListsAFolderByKindAndExtension) {
    ASSERT_TRUE(createSubDirectory(folder.path(), "inner/deep"));
    write("A.MP3");
    write("a.mp3.txt");
    write(".hidden.mp3");

    EXPECT_EQ(directoryEntries(folder.path(), EntryKind::Directories), QStringList("inner"));
    EXPECT_EQ(directoryEntries(folder.path(), EntryKind::Files).size(), 3);
    EXPECT_TRUE(directoryEntries(path("missing"), EntryKind::All).isEmpty());
    // The extension is compared without regard to case and must be the last one, so A.MP3 counts
    // and a.mp3.txt does not. The results start with a slash.
    EXPECT_EQ(filePathesOfDirectoryRelativeToParentDirectory(folder.path(), folder.path(), {"mp3"}),
              (QSet<QString>{"/A.MP3", "/.hidden.mp3"}));
}

TEST_F(Files, PassesOverWhatCouldKeepItsReaderWaiting) {
    // Opening a pipe for reading blocks until someone writes to it. The link with the harmless
    // name leads to the same pipe, so it has to be passed over as well.
    ASSERT_EQ(mkfifo(QFile::encodeName(path("mix.cue")).constData(), 0600), 0);
    ASSERT_TRUE(QFile::link("mix.cue", path("mix.mp3")));
    write("mix.flac");
    const auto contents = contentsOfDirectory(folder.path());
    ASSERT_EQ(contents.size(), 1);
    EXPECT_EQ(contents.begin()->name, "mix.flac");
}

TEST_F(Files, LeavesOutOnlyTheFolderThatWasNamed) {
    for (const char *name : {"Download", "My Download/x", ".hidden", "Download/kept"})
        ASSERT_TRUE(createSubDirectory(folder.path(), QString::fromLatin1(name)));
    // Leaving out "Download" drops that folder itself but neither its child nor "My Download",
    // whose name merely contains it. The hidden folder is not listed.
    QStringList folders = subDirectoryWithExcludedDirectorys(folder.path(), {"Download"});
    folders.sort();
    EXPECT_EQ(folders, QStringList({path("Download/kept"), path("My Download"), path("My Download/x")}));
    EXPECT_EQ(formerTwoSubDirectoryWithExcludedDirectory(folder.path(), {path("Download")}),
              QStringList(path("My Download")));
}

TEST_F(Files, SumsATreeWithoutFollowingLinks) {
    const quint64 empty = directorySizeInBytes(folder.path());
    EXPECT_EQ(empty, 0u);
    write("song", QByteArray(1000, 'x'));
    ASSERT_TRUE(QFile::link("song", path("link")));
    // A link counts as the length of its target's name: 1000 bytes plus 4 for "song". The second
    // link points back at the folder itself, so following it would never come to an end.
    EXPECT_EQ(directorySizeInBytes(folder.path() + u'/'), 1004u);
    ASSERT_TRUE(QFile::link(folder.path(), path("circle")));
    EXPECT_EQ(directorySizeInBytes(folder.path()), 1004u + quint64(folder.path().size()));
}

TEST_F(Files, SumsAFolderOfTheBundle) {
    const QFileInfo page(Bundle::pathForResource("www/index", "html"));
    ASSERT_GT(page.size(), 0);
    EXPECT_EQ(directorySizeInBytes(page.path()), quint64(page.size()));
}

TEST(Paths, AreRelativeToAParentOnlyBelowIt) {
    const auto relate = [](const char *path, const char *parent) {
        return filePathRelateToParentDirectory(QString::fromLatin1(path), QString::fromLatin1(parent))
            .toStdString();
    };
    EXPECT_EQ(relate("/var/x/Documents/a/b.mp3", "/var/x/Documents"), "/a/b.mp3");
    EXPECT_EQ(relate("/private/var/x/a.mp3", "/var/x"), "/a.mp3");
    // The parent must end where a part of the path ends, so /var/xy is not below /var/x and the
    // path is returned whole.
    EXPECT_EQ(relate("/var/xy/a.mp3", "/var/x"), "/var/xy/a.mp3");
    EXPECT_EQ(relate("/a.mp3", ""), "/a.mp3");
}

TEST_F(Files, AreRemovedAndRenamedOnlyInTheirFolder) {
    ASSERT_TRUE(createSubDirectory(folder.path(), "inner"));
    for (const char *name : {"x.tmp", "cachetmp", "x.tmp1", "keep.tmp", "song"})
        write(QString::fromLatin1(name));
    // Names ending in "tmp" go, even without a dot, unless they are listed. x.tmp1 merely contains
    // it and stays.
    EXPECT_TRUE(RaFileManager::removeFilesExclude(folder.path(), {path("keep.tmp")}).isEmpty());
    QStringList left = directoryEntries(folder.path(), EntryKind::Files);
    left.sort();
    EXPECT_EQ(left, QStringList({"keep.tmp", "song", "x.tmp1"}));

    const QStringList outside = {"../" + path("song"), ".."};
    // What could not be removed is returned. Both entries lead out of the inner folder, so both
    // come back, and song is still there for the renaming below.
    EXPECT_EQ(RaFileManager::removeFilesInclude(path("inner"), outside), outside);
    EXPECT_FALSE(RaFileManager::renameFilePath(path("song"), "inner/song"));
    EXPECT_FALSE(RaFileManager::renameFilePath(path("song"), "keep.tmp"));
    EXPECT_TRUE(RaFileManager::renameFilePath(path("song"), "100% \"it's\""));
    EXPECT_TRUE(QFile::exists(path("100% \"it's\"")));
}

TEST_F(Files, TellTheirTypeByTheirFirstBytes) {
    // The literal is split because "\x20" followed by an f would be read as one longer hex number.
    // The length is given because the text starts with zero bytes.
    write("a.mp3", QByteArray("\0\0\0\x20"
                              "ftypM4A ",
                              12) +
                       QByteArray(32, '\0'));
    write("b.mp3", "MAC " + QByteArray(32, '\0'));
    // The same mark as above, but with nothing after it: four bytes are too few to tell, so the
    // extension decides.
    write("c.flac", "MAC ");
    EXPECT_EQ(FileExt(path("a.mp3")), "M4A");
    EXPECT_EQ(FileExt(path("b.mp3")), "APE");
    EXPECT_EQ(FileExt(path("c.flac")), "flac");
}

} // namespace
