/*
 * Tests the download manager against a local server whose answers each test writes, along with the
 * names of files, the quality settings and the shared fetching of small files. The Transfer
 * fixture has one manager and one task already in its list. A test sets an answer, resumes the
 * manager and waits on the main loop until the listener or the task shows what it expects. Time
 * passes only when a test advances the clock, so stalls and waits are exact. What counts in the
 * end is the file on disk, the partial file beside it and the requests that the server saw.
 */
#include "DownloadsFixture.h"
#include "downloads/DownloadQuality.h"
#include "downloads/OnlineFileManager.h"
#include "foundation/storage/SettingsDictionary.h"
#include "platform/net/IncomingFile.h"
#include "support/TaggedSong.h"

#include <QThread>
#include <future>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The url is the same for all cases, so a missing title can be seen to fall back to its last part,
// b, without the query.
QString nameOfSong(const QString &title, const QString &artist, const QString &format) {
    OnlineMusicUrlInfoModel url;
    url.url = "http://host/a/b.mp3?x=1";
    url.format = format;
    return DownloadingMusicRequestInfo::create(url, title, artist, 1234, {})->fileName();
}

TEST(DownloadTask, IsNamedSoThatItStaysInItsFolder) {
    // Each row has the title, artist and format, then the expected name. Slashes and control
    // characters are dropped, so dots that are left can't lead out of the folder. A format that is
    // no kind of music gives way to mp3.
    const std::array<QString, 4> cases[] = {
        {"Song", "Singer", "", "1234_Song - Singer.mp3"},
        {"A/B", "", "flac", "1234_AB.flac"},
        {"", "", "mp3", "1234_b.mp3"},
        {QString("../../a\n") + QChar(0) + "b", "c", "mp3", "1234_....ab - c.mp3"},
        {"Song", "", "desktop", "1234_Song.mp3"},
        {"Song", "", "/../../x", "1234_Song.mp3"},
    };
    for (const auto &[title, artist, format, name] : cases)
        EXPECT_EQ(nameOfSong(title, artist, format), name);
    // Both characters take 3 bytes in UTF-8, so the uncut name would have over 600 bytes where
    // file systems commonly allow 255. Room must also be left for the three letters of the
    // temporary file's suffix, and the cut may cost neither the number in front nor the extension.
    const QString cut = nameOfSong(QString(100, u'歌'), QString(100, u'手'), "flac");
    EXPECT_LE((cut + "tmp").toUtf8().size(), 255);
    EXPECT_TRUE(cut.startsWith("1234_歌") && cut.endsWith(".flac"));

    RequestInfo plain;
    EXPECT_EQ(plain.fileName(), "");
    plain.urlString = "abc";
    EXPECT_EQ(plain.requestInfoID(), "-1abc");
    EXPECT_EQ(plain.fileName(), "900150983cd24fb0d6963f7d28e17f72");
    plain.title = "Title";
    // Two dots would name the parent folder, so the name is made from the number and the url
    // instead.
    plain.setFileName("..");
    EXPECT_EQ(plain.fileName(), "-1_abc");
}

TEST(DownloadQuality, HasItsDefaultsAndLimits) {
    const TemporaryHome home;
    EXPECT_EQ(DownloadQuality::getDownloadBitrate(), 128);
    EXPECT_EQ(DownloadQuality::getAutoDownType(), 4);
    // A stored 32 is not accepted and reads as the default, while 64 is taken as it is.
    for (const auto &[stored, read] : {std::pair(32, 128), {64, 64}}) {
        changeSetting("DownloadBitrate", stored);
        EXPECT_EQ(DownloadQuality::getDownloadBitrate(), read);
    }
    // The setting holds a row of a list, not the type itself. Rows outside the list give 3, which
    // differs from the 4 that is read when nothing is stored.
    for (const auto &[row, type] : {std::pair(0, 1), {1, 3}, {3, 5}, {4, 0}, {7, 3}, {-1, 3}}) {
        changeSetting("AutoDownQuality", row);
        EXPECT_EQ(DownloadQuality::getAutoDownType(), type) << row;
    }
}

// One manager alone, with a file of any kind from a server whose answers the test writes.
class Transfer : public DownloadsFixture {
protected:
    // Keeps a state only when it differs from the last one, so repeated progress reports don't
    // lengthen the list. Finished and failed downloads both count as ends, but a removed one
    // doesn't.
    struct Listener : DownloadManagerDelegate {
        void updateProgress(const RequestInfoPtr &task) override {
            if (states.isEmpty() || states.last() != task->state)
                states.append(task->state);
        }
        void downloadFinished(const RequestInfoPtr &, const QString &) override { ++ends; }
        void downloadFailed(const RequestInfoPtr &, const QString &) override { ++ends; }
        QList<DownloadState> states;
        int ends = 0;
    };

    Transfer() {
        manager->setProgressDelegate(listener);
        file->setRequestInfoID("1001");
        file->urlString = QString::fromStdString(server.url("/file"));
        manager->addRequest(file);
    }
    // Until it has ended, whichever way.
    template <typename Answer = LocalServer::Answer>
    DownloadState attempt(const Answer &answer) {
        server.answer("/file", answer);
        // Taken before the manager goes on, so that an end from an earlier attempt isn't mistaken
        // for this one.
        const int before = listener->ends;
        manager->resume();
        EXPECT_TRUE(await([&] { return listener->ends > before; }));
        return file->state;
    }
    void pauseAfter(std::size_t bytes, LocalServer::Answer answer) {
        // The server stops sending after so many bytes but keeps the connection open, so the task
        // is paused with exactly that much received.
        answer.holdAfter = bytes;
        server.answer("/file", answer);
        manager->resume();
        EXPECT_TRUE(await([&] { return std::cmp_equal(file->downloadedFileSize, bytes); }));
        manager->pause();
    }
    // The file has taken its place then, but nobody has heard of it yet.
    RequestInfoPtr runUntilLastMoment(const std::function<void()> &act) {
        // Tells the test when its content is being checked, which is the last step before the file
        // is moved into place.
        struct Song : RequestInfo {
            bool isWhole(const QString &, const QString &) const override { // asked when all has come
                RunLoop::onMain(hasCome);
                return true;
            }
            // Must give a Song again, since a plain RequestInfo would have neither this check nor
            // hasCome.
            RequestInfoPtr copy() const override { return std::make_shared<Song>(*this); }
            Deferred<> hasCome;
        };
        // Sleeps instead of running the main loop, because the loop would deliver the very news
        // that has to wait. It gives up after 10'000 tries of a millisecond, about ten seconds.
        const auto isAnswered = [](const std::function<bool()> &answer) {
            for (int tries = 0; !answer() && tries < 10'000; ++tries)
                QThread::msleep(1);
            return answer();
        };
        // The lambda runs after this function has returned, so it holds copies of act and
        // isAnswered.
        const Deferred<> lastMoment(Unowned, [=, this] {
            EXPECT_TRUE(isAnswered([&] { return whole() == first; }));
            act();
        });
        server.answer("/file", {.body = first});
        // Takes the fixture's own task off the list, so that the song is alone and may use the
        // same file name, which whole() reads.
        manager->stop();
        const auto song = std::make_shared<Song>();
        song->urlString = file->urlString;
        song->setFileName(file->fileName());
        // Runs on the main loop while the check returns. Once all queues are idle, the manager's
        // news of the check is already waiting in the loop, and lastMoment is put behind it. So
        // the manager starts to move the file first, and lastMoment then blocks the loop until the
        // file is there.
        song->hasCome = {Unowned, [=] {
                             EXPECT_TRUE(isAnswered(DispatchQueue::allIdle)); // the manager hears of it next
                             RunLoop::onMain(lastMoment);
                         }};
        manager->addRequest(song);
        manager->start();
        return song;
    }
    std::string whole() const {
        return contentsOf(manager->destDownloadingFold(file->fileName())).toStdString();
    }
    // QFileInfo gives 0 for a file that doesn't exist, so 0 also means that the partial file is
    // gone.
    qint64 partial() const { return QFileInfo(manager->tempDownloadingFold(file->fileName())).size(); }

    // They differ in every byte, so a file spliced from both can't equal either of them.
    const std::string first = std::string(60000, 'a'), second = std::string(60000, 'b');
    LocalServer server;
    // Members are destroyed in reverse order, so the fixture lets go of the manager before the
    // listener and the server.
    const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
    const std::shared_ptr<DownloadManager> manager =
        std::make_shared<DownloadManager>(DownloadManager::NoPriority, home.path("files"));
    const RequestInfoPtr file = std::make_shared<RequestInfo>();
};

TEST_F(Transfer, GoesOnWhereItWasCut) {
    const LocalServer::Answer good{.body = first, .headers = {{"ETag", "\"1\""}}};
    pauseAfter(40000, good);
    // The body of an error must neither be added to the partial file nor replace it.
    EXPECT_EQ(attempt({.status = 503, .body = std::string(30000, 'x')}), Failed);
    EXPECT_EQ(partial(), 40000);
    const auto give5000 = [this](const LocalServer::Request &request) { // of what it was asked for
        // Skips the 6 characters of "bytes=", and stoul stops at the dash: "bytes=40000-" gives
        // 40000.
        const auto from = std::stoul(request.headers.at("range").substr(6));
        const auto range = std::to_string(from) + '-' + std::to_string(from + 4999);
        // The end of a content range is included: from 40000 it is 40000-44999. The body is cut
        // already, so the server must not apply the range a second time.
        return LocalServer::Answer{
            .status = 206,
            .body = first.substr(from, 5000),
            .headers = {{"ETag", "\"1\""}, {"Content-Range", "bytes " + range + "/60000"}},
            .ranges = false};
    };
    // Four such answers are needed from 40000 to 60000, and the manager has to ask for all of them
    // within one attempt.
    EXPECT_EQ(attempt(give5000), Finished);
    EXPECT_TRUE(whole() == first);

    // A finished task has left the list, so the same one can be added and downloaded anew.
    manager->addRequest(file);
    pauseAfter(45000, good);
    listener->states.clear();
    EXPECT_EQ(attempt(good), Finished);
    EXPECT_THAT(listener->states, ElementsAre(Waiting, Started, Receiving, Finished));
    EXPECT_EQ(server.requests().back().headers.at("range"), "bytes=45000-");
    // Makes the server send the whole file instead of a part if its version has changed.
    EXPECT_EQ(server.requests().back().headers.at("if-range"), "\"1\"");
    EXPECT_TRUE(whole() == first);
    EXPECT_EQ(file->downProgress, "0.06M/0.06M");
    EXPECT_THAT(manager->requestInfoArray(), IsEmpty());
}

TEST_F(Transfer, NeverSplicesTwoVersions) {
    using Answer = LocalServer::Answer;
    // The first answer leaves 20000 bytes, then the second one comes from a changed file. The
    // change shows by another tag, by another length, by an end before the 20000 bytes, or not at
    // all because the server gives no parts. In the last case the first answer told no length that
    // could be compared.
    const std::pair<Answer, Answer> cases[] = {
        {{.body = first, .headers = {{"ETag", "\"1\""}}}, {.body = second, .headers = {{"ETag", "\"2\""}}}},
        {{.body = first}, {.body = second + "longer"}},
        {{.body = first}, {.body = second.substr(0, 15000)}},
        {{.body = first}, {.body = second, .ranges = false}},
        {{.body = first, .length = false, .reset = true}, {.body = second}},
    };
    for (const auto &[before, after] : cases) {
        // In the first round the task is in the list already. Later rounds need this, since
        // finishing took it off.
        manager->addRequest(file);
        pauseAfter(20000, before);
        ASSERT_EQ(attempt(after), Finished);
        EXPECT_TRUE(whole() == after.body) << after.body.size();
    }
}

TEST_F(Transfer, KeepsTheOldCopyWhenWhatComesIsNoFile) {
    ASSERT_EQ(attempt({.body = first}), Finished);
    manager->addRequest(file);
    // The line break in front checks that a page is recognized even when its markup isn't the very
    // first byte. With second behind it, its size alone gives no reason to refuse it.
    const std::string page = "\n<!DOCTYPE html>" + second;
    for (const LocalServer::Answer &answer : {LocalServer::Answer{.status = 404, .body = second},
                                              {.status = 500, .body = second},
                                              {.body = second.substr(0, 10240)},
                                              {.body = page},
                                              {.body = page, .cutAfter = 20000}}) {
        EXPECT_EQ(attempt(answer), Failed);
        // The partial file may go a little after the failure is reported, so this waits for it.
        EXPECT_TRUE(await([&] { return partial() == 0; }));
        EXPECT_TRUE(whole() == first);
    }
    // A refused login gives up the 20000 bytes that had come, unlike the 503 in
    // GoesOnWhereItWasCut, which keeps them.
    pauseAfter(20000, {.body = second});
    EXPECT_EQ(attempt({.status = 401}), Failed);
    EXPECT_EQ(file->errorCodeForFail(), DownloadFailure::AuthenticationNeeded);
    EXPECT_TRUE(await([&] { return partial() == 0; }));
    EXPECT_TRUE(whole() == first);
}

// Though that server gives no parts of it.
TEST_F(Transfer, KeepsWhatHasComeWhileANetworkWantsALogIn) {
    const std::string page = "\n<!DOCTYPE html>" + second;
    pauseAfter(40000, {.body = first, .headers = {{"ETag", "\"1\""}}});
    // These pages come with a status of success in place of the part that was asked for. Some have
    // no length, one breaks off after 3 bytes and one isn't HTML at all, so the manager can't rely
    // on a single sign.
    for (const LocalServer::Answer &answer : {LocalServer::Answer{.body = page, .ranges = false},
                                              {.body = page, .ranges = false, .length = false},
                                              {.body = page, .ranges = false, .cutAfter = 3},
                                              {.body = "<html>", .ranges = false, .length = false},
                                              {.body = "Log in first.", .ranges = false}}) {
        EXPECT_EQ(attempt(answer), Failed);
        EXPECT_EQ(partial(), 40000);
    }
    EXPECT_EQ(attempt({.body = first, .headers = {{"ETag", "\"1\""}}}), Finished);
    // The range shows that the download went on from the kept bytes and didn't merely succeed from
    // the start.
    EXPECT_EQ(server.requests().back().headers.at("range"), "bytes=40000-");
    EXPECT_TRUE(whole() == first);
}

TEST_F(Transfer, AsksAgainAfterAStallAndHasOneRequestAtATime) {
    server.answer("/file", [this](const LocalServer::Request &request) -> LocalServer::Answer {
        // Only the request after the stall asks for a range. The first one gets 20000 bytes and
        // then nothing more.
        if (request.headers.contains("range"))
            return {.body = first};
        return {.body = first, .holdAfter = 20000};
    });
    manager->setMaxConcurrentDownloadTask(3);
    // It has the number of the task that is in the list, so it is refused.
    EXPECT_FALSE(manager->addRequest(task(1001)));
    // Three calls in a row, with room for three downloads, must still not open a second connection
    // for the same file.
    manager->resumeRequest(*file);
    manager->resumeRequest(*file);
    manager->resume();
    ASSERT_TRUE(await([&] { return file->downloadedFileSize == 20000; }));
    clock.advance(std::chrono::seconds(21));
    ASSERT_TRUE(await([&] { return listener->ends == 1; }));
    EXPECT_TRUE(whole() == first);
    // One that stalled and one that fetched the rest.
    EXPECT_EQ(server.requests().size(), 2);
}

// After a hole in the line they come all at once, and a slow line is shared by all.
TEST_F(Transfer, LetsFewOthersBeginWhileNothingComesAndFirstFromElsewhere) {
    LocalServer elsewhere;
    elsewhere.answer("/file", {.body = second});
    // In the first round nothing comes at all, in the second each download gets 20'000 bytes and
    // then hangs.
    for (const auto &answer : {LocalServer::Answer{.silent = true}, {.body = first, .holdAfter = 20'000}}) {
        server.answer("/file", answer);
        for (int number = 1; number < 9; ++number) {
            const auto other = std::make_shared<RequestInfo>();
            other->urlString = file->urlString + '?' + QString::number(number);
            manager->addRequest(other);
        }
        const auto last = std::make_shared<RequestInfo>();
        // Added behind all the others, yet it must finish before they have all begun, because its
        // host is another one.
        last->urlString = QString::fromStdString(elsewhere.url("/file"));
        manager->addRequest(last);
        // The server counts through both rounds, so the second must start from what the first
        // left.
        const auto before = server.requests().size();
        manager->resume();
        // One download begins at once, and another after each 8 seconds in which nothing came.
        // From the second round of this loop on, the file from elsewhere has to be finished too.
        for (std::size_t slow = 1; slow <= 3; ++slow) {
            ASSERT_TRUE(await([&] {
                const auto come =
                    std::ranges::count(manager->requestInfoArray(), 20'000, &RequestInfo::downloadedFileSize);
                return server.requests().size() == before + slow &&
                       (answer.silent || std::cmp_equal(come, slow)) &&
                       (slow == 1 || last->state == Finished);
            }));
            // Together 8 + 8 + 3 = 19 seconds, less than the 21 after which other tests expect a
            // stall. A repeated request would spoil the count.
            clock.advance(std::chrono::seconds(slow < 3 ? 8 : 3));
        }
        RunLoop::settle();
        EXPECT_EQ(server.requests().size(), before + 3);
        // Empties the list, so the fixture's task has to be added again to be the first of the
        // next round.
        manager->stop();
        manager->addRequest(file);
    }
}

// Or a slow line is shared by more and more of them, and none comes to its end.
TEST_F(Transfer, HoldsUpTheNextOneAgainOnceItsLateAnswerComes) {
    const std::string large(400'000, 'a');
    std::promise<void> late;
    // The server holds back its answer for the first file until the promise is kept, and doesn't
    // answer the others. A shared future can be copied along with the lambda, which a plain one
    // can't.
    server.answer("/file", [&, isDue = late.get_future().share()](const LocalServer::Request &request) {
        if (request.path != "/file")
            return LocalServer::Answer{.silent = true};
        isDue.wait();
        return LocalServer::Answer{.body = large, .holdAfter = 200'000};
    });
    for (const auto *query : {"?second", "?third"}) {
        const auto other = std::make_shared<RequestInfo>();
        other->urlString = file->urlString + query;
        manager->addRequest(other);
    }
    manager->resume();
    ASSERT_TRUE(await([&] { return file->state == Started && server.requests().size() == 1; }));
    clock.advance(std::chrono::seconds(8));
    ASSERT_TRUE(await([&] { return manager->requestInfoArray()[1]->state == Started; }));
    // The second download has been running for 5 seconds when the first one's answer comes at
    // last.
    clock.advance(std::chrono::seconds(5));
    late.set_value();
    ASSERT_TRUE(await([&] { return file->downloadedFileSize == 200'000; }));
    // Now 10 seconds have passed since the second began, more than the 8 that let it begin. But
    // only 5 have passed since bytes came, so the third must still wait.
    clock.advance(std::chrono::seconds(5));
    RunLoop::settle();
    EXPECT_EQ(manager->requestInfoArray()[2]->state, Waiting);
    // With the first one gone its place is free, and the third is asked for without any more time
    // passing.
    manager->stopRequest(file->requestInfoID());
    EXPECT_TRUE(await([&] { return server.requests().size() == 3; }));
}

// As the engine of web pages does, which would lose it.
TEST_F(Transfer, TakesOverAtOnceWhatSomebodyReceivesUnlessNothingMayCome) {
    // Notes that it was taken over but never reports an end, so the download stays open without
    // any bytes.
    struct Arriving : IncomingFile {
        void writeTo(const QString &, Deferred<const HttpRequest::Answer &>) override { isTaken = true; }
        bool isTaken = false;
    };
    server.answer("/file", {.silent = true});
    manager->resume();
    // First with downloads allowed, then with the manager suspended. The silent first file holds a
    // place throughout, which must not keep the arriving one waiting.
    for (const bool mayCome : {true, false}) {
        const auto other = std::make_shared<RequestInfo>();
        other->urlString = file->urlString + (mayCome ? "?1" : "?2");
        const auto arriving = std::make_shared<Arriving>();
        other->incoming = arriving;
        manager->addRequest(other);
        // start returns a value that is not needed here, and the cast gives both branches the type
        // void.
        mayCome ? static_cast<void>(manager->start()) : manager->suspend();
        EXPECT_EQ(arriving->isTaken, mayCome);
        // Without permission nobody but the test may keep hold of it, so the count falls back to
        // 1.
        EXPECT_EQ(arriving.use_count() > 1, mayCome);
        // The ordinary download goes back to waiting, but the one taken over stays, since it
        // couldn't be asked for again. While suspended neither state changes.
        manager->giveWay();
        EXPECT_EQ(other->state, mayCome ? Started : PausedForNetwork);
        EXPECT_EQ(file->state, mayCome ? Waiting : PausedForNetwork);
        clock.advance(std::chrono::seconds(21)); // it stalls
        RunLoop::settle();
        EXPECT_EQ(other->downloadedFileSize, 0);
    }
}

TEST_F(Transfer, PausesResumesAndStopsByACopyOfTheTask) {
    server.answer("/file", {.body = first, .holdAfter = 20000});
    int changes = 0;
    manager->busyChanged = {Unowned, [&] { ++changes; }};
    manager->start();
    ASSERT_TRUE(await([&] { return file->downloadedFileSize == 20000; }));
    // The same call pauses a running task and resumes a paused one. It gets a copy, so the manager
    // must find its own task by the number and not by the pointer.
    manager->requestOpration(file->copy());
    EXPECT_EQ(file->state, Paused);
    EXPECT_FALSE(manager->isBusy());
    RunLoop::runPending();
    // One change when the download began and one when it was paused. They are reported through the
    // main loop, hence the call before.
    EXPECT_EQ(changes, 2);
    manager->requestOpration(file->copy());
    // The server holds each answer after 20000 bytes, so the resumed one brings the total to
    // 40000.
    ASSERT_TRUE(await([&] { return file->downloadedFileSize == 40000; }));
    manager->stopRequest("1001");
    EXPECT_EQ(listener->states.last(), Removed);
    // A task that the user stops has neither finished nor failed, and its partial file goes too.
    EXPECT_EQ(listener->ends, 0);
    EXPECT_TRUE(await([&] { return filesIn(home.path("files")).isEmpty(); }));
}

TEST_F(Transfer, LeavesEverythingAsItWasWhenItIsStoppedAtTheLastMoment) {
    const QString place = manager->destDownloadingFold(file->fileName());
    // Once with nothing at the file's place and once with an older copy, which has to come back
    // although the new file had already replaced it.
    for (const QByteArray &older : {QByteArray(), QByteArray("an older copy")}) {
        if (!older.isEmpty())
            writeFile(place, older);
        const auto song = runUntilLastMoment([this] { manager->stop(); });
        EXPECT_TRUE(await([&] { return song->state == Removed; }));
        EXPECT_TRUE(await([&] {
            // The comparison with a bool expects 1 file if there was an older copy and 0 if not,
            // so no temporary file may be left either.
            return whole() == older.toStdString() && filesIn(home.path("files")).size() == !older.isEmpty();
        }));
        EXPECT_EQ(listener->ends, 0);
    }
}

TEST_F(Transfer, StaysPausedThoughItTurnsOutNotToBeWhole) {
    struct Half : RequestInfo {
        bool isWhole(const QString &, const QString &) const override {
            // Put into the main loop before the answer is returned, so the pause reaches the
            // manager ahead of the news that the file isn't whole.
            RunLoop::onMain(isLookedThrough);
            return false;
        }
        RequestInfoPtr copy() const override { return std::make_shared<Half>(*this); }
        Deferred<> isLookedThrough;
    };
    const auto half = std::make_shared<Half>();
    half->urlString = file->urlString;
    half->isLookedThrough = {Unowned, [this] { manager->pause(); }};
    server.answer("/file", {.body = first});
    manager->stop();
    manager->addRequest(half);
    manager->start();
    ASSERT_TRUE(await([&] { return half->state == Paused; }));
    // Lets that news arrive, which must not turn the pause into a failure or a new attempt.
    RunLoop::settle();
    EXPECT_EQ(half->state, Paused);
}

// By a network that may not be used.
TEST_F(Transfer, LeavesTheOthersPausedThatWereSoAtTheLastMoment) {
    const RequestInfoPtr other = task(1002);
    // The song is in its place already when the network is forbidden, so it finishes all the same.
    // Its end must not start the other task, which may only go on with the start below.
    const auto song = runUntilLastMoment([&] {
        manager->addRequest(other);
        manager->suspend();
    });
    ASSERT_TRUE(await([&] { return song->state == Finished; }));
    EXPECT_EQ(other->state, PausedForNetwork);
    EXPECT_TRUE(manager->start());
    EXPECT_TRUE(await([&] { return manager->requestInfoArray().isEmpty(); }));
}

TEST_F(Transfer, OfAFileIsSharedByAllWhoAskForIt) {
    auto &files = OnlineFileManager::shared();
    std::vector<std::string> told;
    const auto fetch = [&](const std::string &path) {
        const auto wanted = std::make_shared<RequestInfo>();
        wanted->urlString = QString::fromStdString(server.url(path));
        files.downloadFileWithRequestInfo(
            wanted, home.path("fetched"),
            {Unowned,
             [&](const RequestInfoPtr &, const QByteArray &data) { told.push_back(data.toStdString()); }},
            {Unowned, [&](const RequestInfoPtr &) { told.emplace_back("failed"); }});
        return wanted;
    };
    server.answer("/file", {.body = first});
    // Cancelled right after it was asked for, so neither of its callbacks may add to told.
    files.cancelRequestInfo(*fetch("/file"), home.path("fetched"));
    fetch("/file");
    fetch("/file");
    ASSERT_TRUE(await([&] { return told.size() == 2; }));
    // The file is there by now and is read from the folder, while the other path has no answer and
    // fails.
    fetch("/file");
    fetch("/missing");
    ASSERT_TRUE(await([&] { return told.size() == 4; }));
    EXPECT_TRUE(told == std::vector<std::string>({first, first, first, "failed"}));
    // One for the file and one for the missing path: the cancelled call, the shared one and the
    // later one cost no requests of their own.
    EXPECT_EQ(server.requests().size(), 2);
    EXPECT_EQ(filesIn(home.path("fetched")).size(), 1);
}

} // namespace
