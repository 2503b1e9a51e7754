/*
 * Tests the HTTP server that takes songs from a web page into a folder, by talking to it over real
 * sockets on this machine. The fixture starts a server on a temporary home; post() and part()
 * build a form, ask() sends it and returns the answer, and uploads() shows what is in the folder.
 * The fsync below replaces the system's, so a test that holds slowDisk can keep a song from being
 * finished. The last test feeds the form reader directly.
 */
#include "library/synchronization/SongFiles.h"
#include "library/upload/HttpServer.h"
#include "platform/core/Bundle.h"
#include "platform/core/ManualClock.h"
#include "support/OpeningFiles.h"
#include "support/TaggedSong.h"

#include <QHostInfo>
#include <QStandardPaths>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <atomic>
#include <cstring>
#include <gtest/gtest.h>
#include <mutex>

namespace {
std::mutex slowDisk; // whoever has it
// Atomic because the count is raised on another thread: a test waits for it while holding the lock
// that fsync needs.
std::atomic<int> syncs = 0;
} // namespace

// In place of the system's, for Qt too.
extern "C" int fsync(int file) {
    // Counted before the lock is taken, so that a test which holds the lock can see that the disk
    // was asked.
    ++syncs;
    const std::lock_guard turn(slowDisk);
    // Goes to the kernel directly, as a call of fsync would end up here again.
    return static_cast<int>(syscall(SYS_fsync, file));
}

namespace {

class Upload : public testing::Test {
protected:
    Upload() {
        // The page and its style may be shown. The notes lie in the same folder but are of another
        // kind, and secret.html lies one level above the root.
        writeFile(at("www/index.html"), "the page");
        writeFile(at("www/inner/look.css"), "colours");
        writeFile(at("www/notes.txt"), "notes");
        writeFile(at("secret.html"), "secret");
        QDir().mkpath(at("Documents"));
        server.setDocumentRoot(at("www"));
        server.setUploadFileSavePath(at("Documents"));
        // Port 0 lets the system choose a free one, which server.port() then tells.
        EXPECT_TRUE(server.start(0));
    }

    QString at(const char *name) const { return home.filePath(QString::fromUtf8(name)); }
    QByteArray contents(const char *name) const {
        QFile file(at(name));
        // Tells a missing file from an empty one.
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("nothing");
    }
    QStringList uploads() const {
        // Hidden files are listed too, so that an unfinished upload left behind is noticed.
        return QDir(at("Documents")).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }

    // The answer's status and body.
    QByteArray ask(const QByteArray &request) const {
        QTcpSocket socket;
        socket.connectToHost(QHostAddress::LocalHost, server.port());
        EXPECT_TRUE(socket.waitForConnected());
        socket.write(request);
        // Reads until the server closes the connection, which is how the end of an answer is
        // known.
        while (socket.waitForReadyRead()) {
        }
        const auto answer = socket.readAll();
        // The status begins after the nine characters of "HTTP/1.0 " and is taken with its space,
        // so an answer without a body is "200 ".
        return answer.mid(9, 4) + answer.mid(answer.indexOf("\r\n\r\n") + 4);
    }
    void sendUntilTheDiskIsAsked(QTcpSocket &socket) const {
        // The count is reset before anything is sent. Callers must hold slowDisk already, or the
        // song may be finished by the time this returns.
        syncs = 0;
        socket.connectToHost(QHostAddress::LocalHost, server.port());
        EXPECT_TRUE(socket.waitForConnected());
        socket.write(post(part("\"a.mp3\"", "song") + "---xy--\r\n"));
        EXPECT_TRUE(RunLoop::runUntil([] { return syncs > 0; }));
    }
    static QByteArray post(const QByteArray &body, const QByteArray &headers = {}) {
        // The boundary is "-xy" and each delimiter puts two more dashes in front, hence "---xy" in
        // the parts and "---xy--" at the end.
        return "POST / HTTP/1.1\r\nContent-Type: multipart/form-data; boundary=\"-xy\"\r\n" + headers +
               "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
    }
    static QByteArray part(const QByteArray &fileName, const QByteArray &file) {
        // The name is put in as given, quotes included, so that tests can send any form of it. The
        // closing delimiter is left to the caller, who may leave it out.
        return "---xy\r\nContent-Disposition: form-data; name=\"f\"; filename=" + fileName +
               "\r\nContent-Type: audio/mpeg\r\n\r\n" + file + "\r\n";
    }

    // Members are destroyed in reverse order, so the server is gone before its folders are
    // removed.
    QTemporaryDir home;
    HttpServer server;
};

TEST_F(Upload, ShowsThePageAndNothingElse) {
    // A refusal also has the status 200 and differs just in its text. What follows the question
    // mark is no part of the path, and "%2e%2e" must be refused like "..".
    const std::pair<const char *, const char *> cases[] = {
        {"/", "200 the page"},
        {"/index.html?x=/../1", "200 the page"},
        {"/inner/look.css", "200 colours"},
        {"/notes.txt", "200 Forbidden Access!!!"},
        {"/inner", "200 Forbidden Access!!!"},
        {"/../secret.html", "200 Forbidden Access!!!"},
        {"/%2e%2e/secret.html", "200 Forbidden Access!!!"}};
    for (const auto &[path, answer] : cases)
        EXPECT_EQ(ask("GET " + QByteArray(path) + " HTTP/1.1\r\n\r\n"), answer) << path;
    EXPECT_EQ(ask("DELETE / HTTP/1.1\r\n\r\n"), "200 Server Unsurpported operation!");
    EXPECT_EQ(ask("POST / HTTP/1.1\r\nContent-Length: -5\r\n\r\n"), "400 Bad request");
    EXPECT_EQ(ask("POST / HTTP/1.1\r\nContent-Length: 3\r\n\r\nabc"), "500 no-file");
    EXPECT_TRUE(uploads().isEmpty());
}

TEST_F(Upload, KeepsNamesInsideTheFolder) {
    // Folders are cut off and the last part of the path is kept. Quoted names may have escapes
    // with a backslash, "%22" is a quote, but a lone "%" stays. If filename* is there, it goes
    // before filename: decoded it ends in "/夜.mp3", so "夜.mp3" remains.
    const std::pair<QByteArray, const char *> cases[] = {
        {"\"It's 100%_.mp3\"", "It's 100%_.mp3"},
        {"plain.mp3", "plain.mp3"},
        {"\"...Baby One More Time.mp3\"", "...Baby One More Time.mp3"},
        {R"("say \"a\\b\".mp3")", R"(say "a\b".mp3)"},
        {"\"%22x%22.mp3\"; size=3", "\"x\".mp3"},
        {"\"../../七里香.mp3\"", "七里香.mp3"},
        {"\"/etc/list.CUE\"", "list.CUE"},
        {"\"?.mp3\"; filename*=UTF-8''%E9%9B%A8%20%2F%E5%A4%9C.mp3", "夜.mp3"}};
    QStringList names;
    for (const auto &[sent, kept] : cases) {
        EXPECT_EQ(ask(post(part(sent, "song") + "---xy--\r\n")), "200 ") << sent.constData();
        names.append(QString::fromUtf8(kept));
        EXPECT_TRUE(uploads().contains(names.last())) << kept;
    }
    // Nothing usable is left of these names once the folders are cut off, or the file would be
    // hidden.
    for (const char *sent : {"\"..\"", "\"a/\"", "\"../\"", "\".hidden.mp3\""})
        EXPECT_EQ(ask(post(part(sent, "song") + "---xy--\r\n")), "500 bad-name") << sent;
    EXPECT_EQ(ask(post(part("run.sh", "song") + "---xy--\r\n")), "500 not-music");
    // The refused files have left nothing behind and were not counted.
    EXPECT_EQ(uploads().size(), names.size());
    EXPECT_EQ(server.uploadCount(), names.size());
}

TEST_F(Upload, PutsAnotherSongOfTheSameNameIntoTheTrash) {
    const auto upload = [&](const QByteArray &song) {
        EXPECT_EQ(ask(post(part("\"Track 01.mp3\"", song) + "---xy--\r\n")), "200 ");
        EXPECT_EQ(contents("Documents/Track 01.mp3"), song);
    };
    QDir trash(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash");
    // A file of the same name from an earlier run would make the checks below meaningless.
    trash.removeRecursively();
    QFile inTrash(trash.filePath("files/Track 01.mp3"));
    // The same sound with an empty ID3v1 tag of 128 bytes behind it: other bytes, but the same
    // song.
    const QByteArray tagged = testSound() + QByteArray("TAG").leftJustified(128, '\0');
    upload(testSound());
    upload(tagged); // the same song
    EXPECT_FALSE(inTrash.exists());
    upload(testSound("mp3-128-joint.mp3"));
    // The trash has the file that was replaced last, which is the tagged one.
    EXPECT_TRUE(inTrash.open(QIODevice::ReadOnly) && inTrash.readAll() == tagged);
}

TEST_F(Upload, TakesTheKindsThatThePageOffersAndThePlayerKnows) {
    QFile page(Bundle::pathForResource("www/index", "html"));
    ASSERT_TRUE(page.open(QIODevice::ReadOnly));
    // Takes the list of extensions out of the script in the page. If the script were written
    // otherwise, the list would be empty and the first loop below would fail.
    const auto kinds = QRegularExpression(R"(songs = /\\.\(([^)]+)\)\$/i)").match(page.readAll()).captured(1);
    const auto offered = kinds.split('|');
    for (const auto &playable : audioMediaFileExtension())
        EXPECT_TRUE(offered.contains(playable)) << qUtf8Printable(playable);
    for (const auto &kind : offered)
        EXPECT_EQ(ask(post(part("a." + kind.toUtf8(), "song") + "---xy--\r\n")), "200 ")
            << qUtf8Printable(kind);
}

// Any web site can have its visitor's browser send a form to this machine.
TEST_F(Upload, TakesNothingFromForeignPages) {
    const std::pair<QByteArray, bool> cases[] = {
        {"Host: 192.168.1.5:8888\r\nOrigin: http://192.168.1.5:8888\r\n", true},
        {"Host: " + QHostInfo::localHostName().toUtf8() + "\r\nOrigin: http://" +
             QHostInfo::localHostName().toUtf8() + "\r\n",
         true},
        {"Host: localhost:8888\r\n", true}, // a program that is no browser
        {"Host: 192.168.1.5:8888\r\nOrigin: http://192.168.1.5\r\n", false},
        {"Host: 192.168.1.5:8888\r\nOrigin: https://192.168.1.5:8888\r\n", false},
        {"Host: 192.168.1.5:8888\r\nOrigin: null\r\n", false},
        {"Origin: http://foreign.example\r\n", false},
        // A name that leads here for the moment.
        {"Host: foreign.example:8888\r\nOrigin: http://foreign.example:8888\r\n", false}};
    for (const auto &[headers, isTaken] : cases) {
        EXPECT_EQ(ask(post(part("a.mp3", "song") + "---xy--\r\n", headers)),
                  isTaken ? "200 " : "403 Forbidden")
            << headers.constData();
        // Removing succeeds only if the song was stored, and it clears the folder for the next
        // case.
        EXPECT_EQ(QFile::remove(at("Documents/a.mp3")), isTaken) << headers.constData();
    }
    EXPECT_EQ(ask("GET / HTTP/1.1\r\nHost: foreign.example\r\n\r\n"), "403 Forbidden");
}

TEST_F(Upload, EndsConnectionsThatNeverGetToTheirRequest) {
    ManualClock clock;
    // Started again, now that the manual clock is in place.
    ASSERT_TRUE(server.start(0));
    QTcpSocket slow;
    slow.connectToHost(QHostAddress::LocalHost, server.port());
    ASSERT_TRUE(slow.waitForConnected());
    // Sends one more byte, lets five seconds pass and tells whether the connection still stands.
    // The bytes never make up a request, and they must not extend its time.
    const auto goesOn = [&] {
        slow.write("G");
        slow.waitForBytesWritten();
        clock.advance(std::chrono::seconds(5));
        return !slow.waitForDisconnected(10) && slow.state() != QTcpSocket::UnconnectedState;
    };
    int seconds = 0;
    while (goesOn() && seconds < 10'000) // on a busy machine it may be accepted late
        seconds += 5;
    // A client gets at least ten seconds. The limit of 10,000 in the loop keeps the test from
    // running on if the connection is never ended.
    EXPECT_GE(seconds, 10);
    EXPECT_EQ(slow.state(), QTcpSocket::UnconnectedState);

    // A browser that was given "https" says hello in its own way.
    QTcpSocket secure;
    secure.connectToHost(QHostAddress::LocalHost, server.port());
    ASSERT_TRUE(secure.waitForConnected());
    // The clock stands still here, so these bytes themselves must end the connection.
    secure.write("\x16\x03\x01");
    EXPECT_TRUE(secure.waitForDisconnected());
}

TEST_F(Upload, LeavesTheOldSongUntilTheNewOneIsWhole) {
    writeFile(at("Documents/a.mp3"), "old");
    const auto whole = post(part("\"a.mp3\"", "new song") + "---xy--\r\n");
    {
        QTcpSocket socket;
        socket.connectToHost(QHostAddress::LocalHost, server.port());
        ASSERT_TRUE(socket.waitForConnected());
        // The last 20 bytes are missing, so the server goes on waiting for the rest. The loop ends
        // when a second file appears beside the old one, or when there is nothing left to write.
        socket.write(whole.chopped(20));
        while (uploads().size() < 2 && socket.waitForBytesWritten(10)) {
        }
    }
    server.stop();
    // Stopping gives up the unfinished file, and the old song stays alone.
    EXPECT_TRUE(RunLoop::runUntil([this] { return uploads() == QStringList("a.mp3"); }));
    EXPECT_EQ(contents("Documents/a.mp3"), "old");

    ASSERT_TRUE(server.start(0));
    // The length of the request is right, but the form lacks its closing delimiter, so the song
    // may be incomplete and must not replace the old one.
    EXPECT_EQ(ask(post(part("\"a.mp3\"", "a form without its end"))), "500 cut-off");
    EXPECT_EQ(contents("Documents/a.mp3"), "old");
    EXPECT_EQ(ask(whole), "200 ");
    EXPECT_EQ(contents("Documents/a.mp3"), "new song");

    // A folder stands where the song should go. The two entries counted below are a.mp3 and this
    // folder, so no unfinished file is left.
    QDir().mkpath(at("Documents/b.mp3"));
    EXPECT_EQ(ask(post(part("\"b.mp3\"", "song") + "---xy--\r\n")), "500 not-written");
    EXPECT_EQ(uploads().size(), 2);
}

TEST_F(Upload, KeepsNobodyWaitingForASlowDisk) {
    std::unique_lock busy(slowDisk);
    QTcpSocket socket;
    sendUntilTheDiskIsAsked(socket);
    const quint16 port = server.port();
    // Must return although the disk is still busy, and the port must be free again at once.
    server.stop();
    EXPECT_TRUE(server.start(port));
    EXPECT_EQ(contents("Documents/a.mp3"), "nothing");
    busy.unlock();
    // The song that was under way is still finished, even though the server was stopped and
    // started in between.
    EXPECT_TRUE(RunLoop::runUntil([&] { return contents("Documents/a.mp3") == "song"; }));
    EXPECT_EQ(ask("GET / HTTP/1.1\r\n\r\n"), "200 the page");
}

TEST_F(Upload, AnswersOnceASlowDiskHasTheSong) {
    ManualClock clock;
    ASSERT_TRUE(server.start(0));
    std::unique_lock busy(slowDisk);
    QTcpSocket socket;
    sendUntilTheDiskIsAsked(socket);
    // Far more than the time in which an idle connection is ended. Waiting for the disk must not
    // count as idleness.
    clock.advance(std::chrono::minutes(2));
    busy.unlock();
    EXPECT_TRUE(socket.waitForReadyRead());
    EXPECT_TRUE(socket.readAll().startsWith("HTTP/1.0 200"));
}

TEST_F(Upload, RenamesOnlyWhatTheDiskRefuses) {
    // Returns the error that opening is to fail with, or 0 to let it go on. Only creating a file
    // is refused, as reading never needs such a name.
    const auto asCardsDo = [](const char *path, int flags) {
        return flags & O_CREAT && std::strpbrk(path, "\\*|:?\"<>") ? EINVAL : 0;
    };
    for (const auto &[isRefused, name] : {std::pair(false, "Who? 1:2.mp3"), {true, "Who_ 1_2.mp3"}}) {
        // The plus turns the lambda into a function pointer, so that both sides of the choice have
        // a common type. It is reset after the request, so no other file is affected.
        beforeOpening = isRefused ? +asCardsDo : nullptr;
        EXPECT_EQ(ask(post(part("\"Who? 1:2.mp3\"", "song") + "---xy--\r\n")), "200 ");
        beforeOpening = nullptr;
        EXPECT_EQ(uploads(), QStringList(QString::fromLatin1(name)));
        QDir(at("Documents")).remove(QString::fromLatin1(name));
    }
}

// Whatever the pieces are in which it comes.
TEST(MultipartForm, GivesItsFilesAsTheyWere) {
    // Writes down the calls as text, "[name:contents]", so that their order and the bytes can be
    // compared at once.
    struct Files final : library::MultipartReader::Receiver {
        void fileBegins(const QString &name) override { text += '[' + name.toUtf8() + ':'; }
        void fileGoesOn(QByteArrayView bytes) override { text.append(bytes); }
        void fileEnds() override { text += ']'; }
        QByteArray text;
    };
    // The field has no file name and is left out. File 1 contains line breaks and dashes that look
    // like the start of a delimiter, which must all come back. File 2 is empty but still begins
    // and ends. What follows "--b--" is no longer part of the form.
    const QByteArray form =
        "--b\r\nContent-Disposition: form-data; name=\"x\"\r\n\r\nfield\r\n"
        "--b\r\ncontent-disposition: form-data; filename=\"1\"\r\n\r\n\r\n--a\r\n--\r\n\r\n"
        "--b\r\nContent-Disposition: form-data; filename=\"2\"\r\n\r\n\r\n"
        "--b--\r\nContent-Disposition: form-data; filename=\"3\"\r\n\r\nafter the end";
    // From single bytes up to the whole form at once, so that each delimiter and header is cut at
    // every possible place.
    for (qsizetype size = 1; size <= form.size(); ++size) {
        Files files;
        library::MultipartReader reader("b", files);
        for (qsizetype at = 0; at < form.size(); at += size)
            reader.read(QByteArrayView(form).sliced(at, std::min(size, form.size() - at)));
        ASSERT_EQ(files.text, "[1:\r\n--a\r\n--\r\n][2:]") << size;
    }
}

} // namespace
