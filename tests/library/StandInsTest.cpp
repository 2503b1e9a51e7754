/*
 * Checks that whatever a user has attached to a song (lists, effect, picture, plays) passes to
 * another file of the same song while its own is missing, and returns with it. A test writes
 * tagged sound files, attaches things by file name, changes files on disk through expectAfter()
 * and compares what each song then shows. Most tests run twice, with the program running during
 * the change or closed until afterwards. Some rewrite the database into the state an older version
 * would have left, which they do after ending the program and closing its idle connections. Tests
 * that don't need both ways use SynchronizedLibrary directly.
 */
#include "SynchronizedLibrary.h"
#include "library/database/Loans.h"

#include <QCryptographicHash>
#include <filesystem>

namespace {

// What the user has made of his songs, while their files come and go: followed while the program runs, or
// found at its next start.
class StandIns : public SynchronizedLibrary, public testing::WithParamInterface<bool> {
protected:
    StandIns() {
        // These three names are known to thingsOf() as well. A list that is only made here would
        // never show up in a comparison.
        for (const char *list : {"Mine", "Yours", "Ours"})
            EXPECT_TRUE(manager.addMediaList(list));
    }

    MediaItemPtr songAt(const QString &name) const {
        return manager.mediaItemsWithFilePath("/Documents/" + name);
    }
    ListPtr list(const QString &name) const { return manager.userdefinedListByListName(name); }
    // An online song has one effect, whether it has a file or not.
    static int effectKeyOf(const MediaItem &song) {
        // The song 1234567 of the service has the key -1234567, and a song of the user's own has
        // its row id. As row ids are positive, the two kinds can't collide.
        return song.onlineSongId() > 0 ? -song.onlineSongId() : song.songId();
    }
    // A word other than effect, picture or plays is taken as the name of a list. Effect and
    // picture get the file's name as their value, so that a test can tell later from whom they
    // came. The assertion only leaves this function: the test itself goes on.
    void give(const QString &name, const QStringList &things) {
        const MediaItemPtr song = songAt(name);
        ASSERT_TRUE(song) << name.toStdString();
        for (const QString &thing : things)
            if (thing == "effect")
                EXPECT_TRUE(manager.bindSong(effectKeyOf(*song), name));
            else if (thing == "picture")
                EXPECT_TRUE(manager.setPictureInfo({{name, name}}, {song}));
            else if (thing == "plays")
                EXPECT_TRUE(manager.updateMediaItem(song));
            else
                EXPECT_TRUE(manager.addMediaItem({song}, list(thing)));
    }
    // What was chosen for it, as it was told to give().
    QString effectOf(const QString &name) const { return manager.effectDataForSong(songAt(name)->songId()); }
    // Dereferences the song at once, so it may be asked only for a file that has a row at that
    // moment.
    QString pictureOf(const QString &name) const {
        return manager.pictureInfoWithMediaItem(*songAt(name))["picid"].toString();
    }
    // Sets effect and picture to the same free value. Tests use it where not only the presence of
    // a choice counts but which of several was the last.
    void choose(const QString &name, const QString &choice) {
        EXPECT_TRUE(manager.bindSong(songAt(name)->songId(), choice));
        EXPECT_TRUE(manager.setPictureInfo({{{}, choice}}, {songAt(name)}));
    }
    // The order is fixed: Mine, Yours, Ours, effect, picture, plays. Expected lists have to be
    // written in it, since QStringList compares by position. No row gives "no song", which differs
    // from an empty list, a song that has nothing.
    QStringList thingsOf(const QString &name) const {
        const MediaItemPtr song = songAt(name);
        if (!song)
            return {"no song"};
        QStringList things;
        for (const QString thing : {"Mine", "Yours", "Ours"})
            if (manager.isMediaItem(*song, *list(thing)))
                things.append(thing);
        // Asks for null, as no effect and an empty one are not the same.
        if (!manager.effectDataForSong(effectKeyOf(*song)).isNull())
            things.append("effect");
        if (manager.pictureInfoWithMediaItem(*song).contains("picid"))
            things.append("picture");
        const auto played = manager.listDataOfMediaList(ListTypeNormal(ListKind::RecentPlay, 0, 0, 0));
        // There is no break: a song that the history lists twice yields "plays" twice, and the
        // comparison fails.
        for (const auto &item : played->mediaCollection())
            if (item->songId() == song->songId())
                things.append("plays");
        return things;
    }
    // And what was there before has left its place, and has found another: the next change would come too
    // early for it.
    bool comesTrue(const std::function<bool()> &condition) {
        // Finds a row as long as something waits in shelved_lately, or two songs share one place,
        // as a new row may do with the one it replaces. The beginning belongs to the place,
        // because the tracks of one image file share folder and name.
        constexpr char UnderWay[] = "SELECT 1 FROM shelved_lately UNION ALL SELECT 1 FROM songinfo"
                                    " GROUP BY folderid, url, beginpos HAVING count(*) > 1";
        // Hides the function of the base class and adds to its condition. The database is asked
        // only once the condition itself holds.
        return SynchronizedLibrary::comesTrue([&] {
            return condition() && !library::Database(home.path("Library/ORVAN/ratb")).exists(UnderWay);
        });
    }
    using Things = QMap<QString, QStringList>; // of songs, by their files
    // The change runs between end() and start() in the closed variant, and under the running
    // program in the other. Only the files named in expected are compared; a test that wants to
    // exclude a wrong heir has to name it with an empty list.
    void expectAfter(const std::function<bool()> &change, const Things &expected) {
        if (!GetParam())
            end();
        EXPECT_TRUE(change());
        start();
        // Rebuilt at every poll, since rows are replaced while a pass is at work, and an item read
        // earlier would show the old one.
        const auto present = [&] {
            Things things;
            for (const QString &name : expected.keys())
                things.insert(name, thingsOf(name));
            return things;
        };
        // Kept outside the loop so that a failure prints what was really there. The comparison
        // below decides, so the result of comesTrue() is not needed.
        Things last; // what is true at once may change for a moment
        comesTrue([&] { return (last = present()) == expected; });
        EXPECT_EQ(last, expected);
    }
    // QFile::rename() doesn't overwrite, so the target must be free. A moved file keeps its
    // content and its time of modification; tests that need a file with a new time copy or write
    // it instead.
    bool move(const QString &from, const QString &to) const {
        return QDir().mkpath(QFileInfo(at(to)).path()) && QFile::rename(at(from), at(to));
    }
    // The sound takes 4000 bytes a second, that is 32 kbit/s. Ten repetitions of the 4 second
    // sound give about 40 seconds, the most that may be asked for here, because first() must not
    // go beyond the end.
    void lengthen(const QString &name, double seconds) const {
        constexpr int BytesOfASecond = 4000;
        QFile file(at(name));
        EXPECT_TRUE(file.open(QIODevice::Append) &&
                    file.write(testSound().repeated(10).first(qsizetype(seconds * BytesOfASecond))) >= 0);
    }
    // Leads to a folder beside the music folder, where the library finds nothing. A file that is
    // moved there counts as missing, and can come back unchanged.
    QString away(const QString &name) const { return "../away/" + name; }
};
// The parameter answers whether the program is running while the files change; expectAfter() reads
// it.
INSTANTIATE_TEST_SUITE_P(WhileRunning, StandIns, testing::Values(true));
INSTANTIATE_TEST_SUITE_P(WhileClosed, StandIns, testing::Values(false));

TEST_P(StandIns, HaveWhatAMissingSongHasUntilItIsBack) {
    writeSong(at("Old/1.mp3"), {"Song", "Anna", "First", "its sound"});
    writeSong(at("New/Song.mp3"), {"Song", "Anna", "First", "another encoding"});
    start();
    give("Old/1.mp3", {"Mine", "Yours", "effect", "picture", "plays"});
    // Has to be read before the file goes, for afterwards no path leads to this row any more.
    const int missing = songAt("Old/1.mp3")->songId();
    expectAfter([&] { return move("Old/1.mp3", away("1.mp3")); },
                {{"New/Song.mp3", {"Mine", "Yours", "effect", "picture", "plays"}}});
    // By which the player knows the last song, if it was killed before it heard of this.
    EXPECT_EQ(manager.mediaItemShownAs(missing)->songId(), songAt("New/Song.mp3")->songId());

    // What the user does meanwhile counts, too.
    const MediaItemPtr song = songAt("New/Song.mp3");
    EXPECT_TRUE(manager.removeMediaItem(song, list("Mine")));
    EXPECT_TRUE(manager.unbindSongEffect(song->songId()));
    give("New/Song.mp3", {"Ours"});
    // It comes back under another folder and name, and is still recognised.
    expectAfter([&] { return move(away("1.mp3"), "Again/2.mp3"); },
                {{"New/Song.mp3", {"Ours"}}, {"Again/2.mp3", {"Yours", "picture", "plays"}}});
}

TEST_P(StandIns, ShowWhatWasChosenLast) {
    const auto encode = [&](const QString &name, const QString &encoding) {
        // Copies its arguments, because the returned function runs when encode() has long ended,
        // and references to them would dangle.
        return [=, this] {
            writeSong(at(name), {"Song", "Anna", "First", encoding});
            return true;
        };
    };
    encode("1.mp3", "quiet")();
    start();
    give("1.mp3", {"Mine"});
    // Each round chooses a value for the present encoding and then overwrites the file. The new
    // row has to show that value and not one from an earlier round, so the chain of replaced rows
    // grows by one each time.
    for (const QString encoding : {"louder", "quiet again", "loudest"}) {
        choose("1.mp3", encoding);
        const int former = songAt("1.mp3")->songId();
        expectAfter(encode("1.mp3", encoding), {{"1.mp3", {"Mine", "effect", "picture"}}});
        EXPECT_TRUE(comesTrue([&] { // it finds for whom it stands a moment after it has come
            return songAt("1.mp3")->songId() != former && effectOf("1.mp3") == encoding;
        }));
        EXPECT_EQ(pictureOf("1.mp3"), encoding);
    }
    // Encoded anew elsewhere, and the old file goes.
    choose("1.mp3", "last");
    // Four encodings have been at 1.mp3 by now, with several choices among them. The file that
    // takes over has to show the last one, and so has the list of all effects.
    encode("Other/Song.mp3", "another")();
    expectAfter([&] { return QFile::remove(at("1.mp3")); },
                {{"Other/Song.mp3", {"Mine", "effect", "picture"}}});
    EXPECT_EQ(effectOf("Other/Song.mp3"), "last");
    EXPECT_EQ(pictureOf("Other/Song.mp3"), "last");
    EXPECT_EQ(manager.allBindedData().first().effectData, "last"); // as the effects' screen lists them
    EXPECT_EQ(manager.allBindedData().first().title, "Song");
    EXPECT_TRUE(manager.unbindSongEffect(songAt("Other/Song.mp3")->songId()));
    EXPECT_EQ(effectOf("Other/Song.mp3"), QString()); // nor those from before
}

TEST_P(StandIns, ShowWhatTheLastOneHadThoughItWasThereBefore) {
    // Waits for a new row id as well. The effect alone may be the same before and after, and would
    // then be found on the former row.
    const auto expectAfterSaving = [&](const QString &encoding, const QString &effect) {
        const int former = songAt("1.mp3")->songId();
        expectAfter(
            [&] {
                writeSong(at("1.mp3"), {"Song", "Anna", "First", encoding});
                return true;
            },
            {{"1.mp3", {"effect", "picture"}}});
        EXPECT_TRUE(comesTrue([&] {
            return songAt("1.mp3")->songId() != former && effectOf("1.mp3") == effect;
        })) << encoding.toStdString();
    };
    writeSong(at("1.mp3"), {"Song", "Anna", "First", "quiet"});
    start();
    choose("1.mp3", "first");
    expectAfterSaving("louder", "first");
    choose("1.mp3", "second");
    // The sound is that of the very first file, which has its own choice, "first". It shows this
    // again, not the "second" that was chosen for the louder one in between.
    expectAfterSaving("quiet", "first");
    // Now the quiet one is replaced, so its choice goes on. The louder one was chosen for later,
    // but it wasn't the last at this place.
    expectAfterSaving("loudest", "first");
}

// Though each of the two stood for the other once.
TEST_P(StandIns, AreFirstOfAllThoseAtWhosePlaceTheyWereWritten) {
    const auto encode = [&](const QString &name, const QString &encoding) {
        // The sound contains the name, so the two files never agree in it. Title, singer, album
        // and number are the same, and either could stand for the other.
        writeSong(at(name), {"Song", "Anna", "First", name + encoding, 1});
        return true;
    };
    const Things own = {{"1.mp3", {"Mine", "effect", "picture"}}, {"2.mp3", {"Yours", "effect", "picture"}}};
    for (const QString &name : own.keys())
        encode(name, "quiet");
    start();
    for (const auto &[name, things] : own.asKeyValueRange())
        give(name, things);
    const QStringList all = {"Mine", "Yours", "effect", "picture"};
    // Lets 2.mp3 stand for the other once and give everything back. The loan is over, but must not
    // draw the later encodings to the wrong file.
    expectAfter([&] { return move("1.mp3", away("1.mp3")); }, {{"2.mp3", all}});
    expectAfter([&] { return move(away("1.mp3"), "1.mp3"); }, own);
    // Begins with the one that has stood for the other. Both candidates fit by their names, so the
    // place has to decide: each new file shows what was at its own path.
    for (const QString name : {"2.mp3", "1.mp3"}) {
        const int former = songAt(name)->songId();
        expectAfter([&] { return encode(name, "louder"); }, own);
        EXPECT_TRUE(comesTrue([&] { // it finds for whom it stands a moment after it has come
            return songAt(name)->songId() != former && thingsOf(name) == own[name];
        }));
    }
    // With 2.mp3 gone, 1.mp3 shows the lists of both, while its own effect and picture go before
    // the borrowed ones.
    expectAfter([&] { return QFile::remove(at("2.mp3")); }, {{"1.mp3", all}});
    EXPECT_EQ(effectOf("1.mp3"), "1.mp3");
    EXPECT_EQ(pictureOf("1.mp3"), "1.mp3");
}

TEST_P(StandIns, GiveBackWhatAnOlderVersionGaveToTheOtherOfTwo) {
    const Things own = {{"1.mp3", {"Mine"}}, {"2.mp3", {"Yours"}}};
    const auto encode = [&](const QString &encoding) {
        for (const QString &name : own.keys())
            writeSong(at(name), {"Song", "Anna", "First", name + encoding, 1});
        return true;
    };
    const auto ids = [&] { return std::pair(songAt("1.mp3")->songId(), songAt("2.mp3")->songId()); };
    encode("quiet");
    start();
    for (const auto &[name, things] : own.asKeyValueRange())
        give(name, things);
    // The rows of the quiet files. Those of the louder ones are read into firstNow and secondNow
    // once they have replaced them.
    const auto [first, second] = ids();
    expectAfter([&] { return encode("louder"); }, own);
    EXPECT_TRUE(comesTrue([&] { return ids().first != first && ids().second != second; }));
    // A round without a change, so that everything is settled before the rows are rewritten by
    // hand.
    expectAfter([] { return true; }, own);
    const auto [firstNow, secondNow] = ids();
    end();
    manager.closeIdleConnections();
    {
        library::Database database(home.path("Library/ORVAN/ratb"));
        // Builds the wrong chain: the former 1.mp3 leads to the former 2.mp3, and that one to the
        // present 1.mp3. The list entries are moved to match, so 1.mp3 holds Mine and Yours, and
        // 2.mp3 nothing. The next start has to undo all of it.
        database.run("UPDATE heir SET song = ?, likeness = ? WHERE id = ?", second,
                     library::shelf::Judged + library::SongTrace::Names, first);
        database.run("UPDATE heir SET song = ? WHERE id = ?", firstNow, second);
        database.run("UPDATE songinlist SET songid = ? WHERE songid = ?", firstNow, secondNow);
        database.run("DELETE FROM stand_in WHERE id = ?", secondNow);
        // Creating and dropping a table leaves no table behind, but it does change SQLite's schema
        // version.
        database.execute("PRAGMA application_id = 1; CREATE TABLE other(id); DROP TABLE other");
    }
    expectAfter([] { return true; }, own);
}

TEST_P(StandIns, TakeOffNoEffectThatWasNeverSeenOnThem) {
    for (const QString name : {"1.mp3", "2.mp3"})
        writeSong(at(name), {"Song", "Anna", "First", name, 1});
    start();
    give("1.mp3", {"Mine", "effect"});
    give("2.mp3", {"effect"});
    // While it stands in, 2.mp3 gets the list of the missing song but shows its own effect. The
    // other effect is hidden behind it.
    expectAfter([&] { return move("1.mp3", away("1.mp3")); }, {{"2.mp3", {"Mine", "effect"}}});
    EXPECT_EQ(effectOf("2.mp3"), "2.mp3");
    // Takes off the effect that is seen, the song's own. The hidden one must neither appear in its
    // place nor be lost: 2.mp3 shows only Mine afterwards, and 1.mp3 has its effect when it
    // returns.
    EXPECT_TRUE(manager.unbindSongEffect(songAt("2.mp3")->songId()));
    expectAfter([] { return true; }, {{"2.mp3", {"Mine"}}});
    expectAfter([&] { return move(away("1.mp3"), "1.mp3"); }, {{"1.mp3", {"Mine", "effect"}}, {"2.mp3", {}}});
}

TEST_P(StandIns, KeepTheirOwnListsWhenAnotherFolderGetsTheNameOfAMissingOne) {
    // The songs in A and C are copies, while B holds another song under the same file name. Once B
    // is called A, that other song lies exactly where the hearted one was.
    for (const QString name : {"A/1.mp3", "C/1.mp3"})
        writeSong(at(name), {"Song", "Anna", "First", "one sound"});
    writeSong(at("B/1.mp3"), {"Other", "Anna", "First"});
    start();
    give("A/1.mp3", {"Mine"});
    give("C/1.mp3", {"Yours"});
    // The manager is told of B's new name while its rows still know the old A. It must not mix the
    // rows of the missing folder with those that move to its path.
    const auto renameBeforeItIsNoticed = [&] {
        const auto folder = std::make_shared<ListTypeNormal>(0, "/Documents/B", 0, 0, ListKind::Folder);
        return QDir().rename(at("A"), at("../away")) && QDir().rename(at("B"), at("A")) &&
               manager.renameFolder(folder, "/Documents/A");
    };
    expectAfter(renameBeforeItIsNoticed, {{"A/1.mp3", {}}, {"C/1.mp3", {"Mine", "Yours"}}});
    // The folder returns under a third name. D/1.mp3 is recognised and takes Mine back from the
    // copy in C.
    expectAfter([&] { return QDir().rename(at("../away"), at("D")); },
                {{"A/1.mp3", {}}, {"C/1.mp3", {"Yours"}}, {"D/1.mp3", {"Mine"}}});
}

TEST_P(StandIns, MayDifferInTrifles) {
    struct Conversion {
        QString from, to;
        TaggedSong before, after;
    };
    // Each pair differs in one kind of trifle: case, separators between singers, remarks in
    // brackets, a guest, the order of singers and an article, tags missing at first. The last pair
    // has no tags at all, just the same file name. Every pair has a title or a name of its own, so
    // none can be taken for another.
    const Conversion conversions[] = {
        {"Letters/1.mp3",
         "Letters/2.mp3",
         {"Letters", "Anna", "First", {}, 1},
         {"LETTERS", "ANNA", "first", {}, 1}},
        {"Singers/1.mp3",
         "Singers/2.mp3",
         {"Singers", "Anna Ben", "First", {}, 1},
         {"Singers", "Anna, Ben", "First", {}, 1}},
        {"Bought/1.mp3",
         "Bought/2.mp3",
         {"Bought", "Anna", "First", {}, 1},
         {"Bought (Remastered 2011)", "Anna feat. Ben", "First (Deluxe Edition)", {}, 1}},
        {"Choir/1.mp3",
         "Choir/2.mp3",
         {"Choir", "Anna", "First", {}, 1},
         {"Choir (feat. Liverpool Choir)", "Anna", "First", {}, 1}},
        {"Shop/1.mp3",
         "Shop/2.mp3",
         {"Shop", "The Annas & Ben", "First", {}, 1},
         {"Shop (with Ben) [Explicit]", "Ben, Annas", "First [Explicit]", {}, 1}},
        {"Few/1.mp3", "Few/2.mp3", {"Few", "Anna"}, {"Few", "Anna", "First", {}, 1}},
        {"None/Old/Recording.mp3", "None/New/Recording.mp3", {}, {}},
    };
    // Builds the sound from path and encoding, so that no two files agree in it and only the names
    // are left to compare.
    const auto write = [&](const QString &path, TaggedSong song, const QString &encoding) {
        song.sound = path + encoding;
        writeSong(at(path), song);
    };
    Things lent, none;
    for (const auto &[from, to, before, after] : conversions) {
        write(from, before, "old");
        write(to, after, "new");
        lent.insert(to, {"Mine"});
        none.insert(to, {"no song"});
    }
    start();
    for (const Conversion &conversion : conversions)
        give(conversion.from, {"Mine"});
    // Takes a pointer to the member, so that one function removes either all the old files or all
    // the converted ones.
    const auto remove = [&](QString Conversion::*path) {
        return std::ranges::all_of(
            conversions, [&](const auto &one) { return QFile::remove(at(one.*path)); });
    };
    expectAfter([&] { return remove(&Conversion::from); }, lent);
    // They may as well come only later.
    expectAfter([&] { return remove(&Conversion::to); }, none);
    // By now both files of each pair are missing, and the things wait without an heir. Files with
    // yet another sound have to find them.
    const auto writeAgain = [&] {
        for (const auto &[from, to, before, after] : conversions)
            write(to, after, "newer");
        return true;
    };
    expectAfter(writeAgain, lent);
}

TEST_P(StandIns, GiveBackToSeveralSongsAndByWayOfOthers) {
    const QStringList names = {"a/1.mp3", "b/1.mp3", "c/1.mp3"};
    for (const QString &name : names)
        writeSong(at(name), {"Song", "Anna", "First", "one sound"});
    start();
    give("a/1.mp3", {"Mine"});
    give("b/1.mp3", {"Yours"});
    // Two copies could stand in, and only one does: b gets Mine beside its own list, c stays
    // empty.
    expectAfter([&] { return move("a/1.mp3", away("a/1.mp3")); },
                {{"b/1.mp3", {"Mine", "Yours"}}, {"c/1.mp3", {}}});
    // What b held for a goes on to c together with b's own list.
    expectAfter([&] { return move("b/1.mp3", away("b/1.mp3")); }, {{"c/1.mp3", {"Mine", "Yours"}}});
    // When b returns it takes both back from c, since a is still missing. Only when a is there too
    // does each have its own again.
    expectAfter([&] { return move(away("b/1.mp3"), "b/1.mp3"); },
                {{"b/1.mp3", {"Mine", "Yours"}}, {"c/1.mp3", {}}});
    expectAfter([&] { return move(away("a/1.mp3"), "a/1.mp3"); },
                {{"a/1.mp3", {"Mine"}}, {"b/1.mp3", {"Yours"}}, {"c/1.mp3", {}}});
}

TEST_P(StandIns, AreCopiesBeforeOthersOfTheSameName) {
    writeSong(at("Song.mp3"), {"", "", "", "one sound"});
    // Has the sound but not the name, while the next file has the name but not the sound. The copy
    // comes first, and the other follows only when the copy is missing too.
    writeSong(at("copy.mp3"), {"", "", "", "one sound"});
    writeSong(at("Other/Song.mp3"), {"", "", "", "another"});
    start();
    give("Song.mp3", {"Mine", "effect"});
    const Things atCopy = {{"copy.mp3", {"Mine", "effect"}}, {"Other/Song.mp3", {}}};
    expectAfter([&] { return move("Song.mp3", away("Song.mp3")); }, atCopy);
    expectAfter([&] { return move("copy.mp3", away("copy.mp3")); }, {{"Other/Song.mp3", {"Mine", "effect"}}});
    expectAfter([&] { return move(away("copy.mp3"), "copy.mp3"); }, atCopy);
}

TEST_P(StandIns, AreNotWhatHasTakenThePlaceOfASongThatHasMoved) {
    writeSong(at("Unknown/1.mp3"), {"", "", "", "first CD"});
    start();
    give("Unknown/1.mp3", {"Mine"});
    // Two things happen before the library looks: the song moves, and another is written at its
    // old path. Normally a file written over a song inherits from it, but here the song itself
    // still exists elsewhere, and its sound shows where.
    const auto ripTheNext = [&] {
        const bool isMoved = move("Unknown/1.mp3", "Boats/1.mp3");
        writeSong(at("Unknown/1.mp3"), {"", "", "", "second CD"});
        return isMoved;
    };
    expectAfter(ripTheNext, {{"Boats/1.mp3", {"Mine"}}, {"Unknown/1.mp3", {}}});
}

TEST_P(StandIns, AreThePartOfABookThatHasItsNumberAndLength) {
    const QStringList owners = {"Mine", "Yours", "Ours"};
    // Title, singer and album are the same for all parts. Part 1 is made a second longer than the
    // basic sound, part 2 two and part 3 three seconds, so number and length together tell them
    // apart.
    const auto write = [&](const QString &folder) {
        for (int part = 1; part <= owners.size(); ++part) {
            const QString file = QString("%1/%2.mp3").arg(folder).arg(part);
            writeSong(at(file), {"Book", "Ben", "Book", file, static_cast<unsigned>(part)});
            lengthen(file, part);
        }
    };
    write("Mp3");
    // A decoy with the title, the singer and the length of part 1, but without album and number.
    // It must get nothing.
    writeSong(at("Sample.mp3"), {"Book", "Ben", "", "as long as the first"});
    lengthen("Sample.mp3", 1);
    start();
    Things parts = {{"Sample.mp3", {}}};
    for (int part = 1; part <= owners.size(); ++part) {
        give(QString("Mp3/%1.mp3").arg(part), {owners[part - 1]});
        parts[QString("New/%1.mp3").arg(part)] = {owners[part - 1]};
    }
    const auto convert = [&] {
        write("New");
        return QDir(at("Mp3")).removeRecursively();
    };
    expectAfter(convert, parts);
}

// On each disc they begin anew, and are called alike.
TEST_P(StandIns, AreTheSameSongsOfASetThatWasRippedAnew) {
    const QStringList lists = {"Mine", "Yours", "Ours"};
    // The discs differ by 1.3 seconds each. Allegro is lengthened by 36, 37.3 and 38.6 in the old
    // rip, and by 36.5, 37.8 and 39.1 in the new one. For the old 37.3 the right one is .5 away
    // and the next nearest .8, so the closest length leads to the right disc.
    const auto rip = [&](const TaggedSong &song, const QString &path, double seconds) {
        for (const int disc : {0, 1, 2}) {
            const QString name = path.arg(disc);
            writeSong(at(name), {song.title, "Trio", "Sonatas", name, song.track});
            lengthen(name, seconds + 1.3 * disc);
        }
    };
    const TaggedSong allegro{.title = "Allegro", .track = 1}, adagio{.title = "Adagio", .track = 2};
    rip(allegro, "Old/CD %1/Allegro.mp3", 36);
    rip(allegro, "New/CD %1/Allegro.mp3", 36.5);
    rip(adagio, "Old/CD %1/Adagio.mp3", 20);
    // The disc is in the file name here, and in the folder's name for the other movement. Equal
    // folder names can't be what decides.
    rip(adagio, "New/%1-2.mp3", 20);
    start();
    Things expected;
    for (const int disc : {0, 1, 2}) {
        for (const QString name : {"Old/CD %1/Allegro.mp3", "Old/CD %1/Adagio.mp3"})
            give(name.arg(disc), {lists[disc]});
        // Every file of a disc has to get the list of that same disc; a heart on the right title
        // but the wrong disc would show as a different list.
        for (const QString name : {"New/CD %1/Allegro.mp3", "New/%1-2.mp3"})
            expected[name.arg(disc)] = {lists[disc]};
    }
    expectAfter([&] { return QDir(at("Old")).removeRecursively(); }, expected);
}

// Some of them are as long as others.
TEST_P(StandIns, AreThePartsOfABookThatWasConverted) {
    const QStringList lists = {"Mine", "Yours", "Ours"};
    const auto write = [&](const QString &path) {
        for (const int disc : {0, 1, 2})
            for (const unsigned part : {1, 2, 3, 4}) {
                const QString name = path.arg(disc).arg(part);
                writeSong(at(name), {"Emma", "Jane", "Emma", name, part});
                // Gives part 2 the values 11, 6 and 8 on the three discs. Part 3 of the last disc
                // has 11 as well, since 5 + (4 + 9) % 7 = 11, so neither length nor number alone
                // is enough to find a part.
                lengthen(name, 5 + (2 * disc + 3 * part) % 7);
            }
        return true;
    };
    write("Old/CD %1/%2.mp3");
    start();
    Things expected;
    for (const int disc : {0, 1, 2}) {
        // Only the second part of each disc is hearted, with a list for each disc, so that a
        // mix-up of discs can be seen.
        give(QString("Old/CD %1/2.mp3").arg(disc), {lists[disc]});
        expected[QString("New/%1-2.mp3").arg(disc)] = {lists[disc]};
    }
    expectAfter([&] { return write("New/%1-%2.mp3") && QDir(at("Old")).removeRecursively(); }, expected);

    // A disc that is deleted leaves nothing on the others.
    expected["New/0-2.mp3"] = {"no song"};
    // Now both the old and the new disc 0 are missing. Its list must wait, although parts of the
    // same title and number are there on the other discs.
    const auto deleteDisc = [&] {
        return std::ranges::all_of(QDir(at("New")).entryList({"0-*"}),
                                   [&](const QString &part) { return QFile::remove(at("New/" + part)); });
    };
    expectAfter(deleteDisc, expected);
}

// All songs of an album are called alike here.
TEST_P(StandIns, AreFoundByTheOthersOfTheirAlbum) {
    // The album's name is also the title of every song in it, so titles don't tell the songs
    // apart. Number, length, singer and the neighbours in the album have to.
    const auto write = [&](const QString &album, const QString &path, double seconds, unsigned track,
                           const QString &singer = "Jane") {
        const QString name = album + '/' + path;
        writeSong(at(name), {album, singer, album, name, track});
        lengthen(name, seconds);
    };
    const auto writeAll = [&](bool isNew) {
        // The new files of some albums are all .6 seconds longer, like a rip whose tracks are cut
        // at other points.
        const double cutLater = isNew ? .6 : 0;
        for (const unsigned track : {1, 2, 3, 4}) {
            // Gives 21, 26, 31 and 36 for the four tracks. They are far enough apart for the
            // length to tell tracks even where the old files have no numbers.
            const double seconds = 16 + 5 * track;
            const QString name = (isNew ? "New/%1.mp3" : "Old/%1.mp3");
            write("Once without numbers", name.arg(track), seconds, isNew ? track : 0);
            write("Passion", name.arg(track), seconds + cutLater, track, track % 3 == 1 ? "Anna" : "Ben");
            if (!isNew)
                for (const QString encoding : {"%1.mp3", "%1 (320k).mp3"})
                    write("Twice", encoding.arg(track), seconds, track);
            // Only tracks 1 and 2 get new files. The old 03 and 04 stay, so the album is never
            // replaced as a whole.
            if (!isNew || track < 3)
                write("Replaced in part",
                      isNew ? QString("%1.mp3").arg(track) : QString("0%1.mp3").arg(track), seconds, track);
            // For track 1 the old discs have 21.3 and 21.6, and the new ones 21.9 and 22.2. The
            // old disc 2 is thus nearer to the new disc 1 than to its own successor. As this can't
            // be decided, both new files are expected to stay empty.
            for (const int disc : {1, 2}) // each part fits both
                write("Discs",
                      (isNew ? QString("CD %1/%2.mp3") : QString("Old/%1%2.mp3")).arg(disc).arg(track),
                      seconds + .3 * disc + cutLater, track);
        }
    };
    writeAll(false);
    start();
    for (const QString name : {"Once without numbers/Old/1.mp3", "Passion/Old/1.mp3", "Twice/1.mp3",
                               "Replaced in part/01.mp3", "Discs/Old/11.mp3", "Discs/Old/21.mp3"})
        give(name, {"Mine"});
    // The new files are written first. In two albums only single old files are removed, and the
    // rest must keep what it is.
    const auto replace = [&] {
        writeAll(true);
        for (const QString old : {"Once without numbers/Old", "Passion/Old", "Discs/Old"})
            EXPECT_TRUE(QDir(at(old)).removeRecursively());
        return QFile::remove(at("Twice/1.mp3")) && QFile::remove(at("Replaced in part/01.mp3")) &&
               QFile::remove(at("Replaced in part/02.mp3"));
    };
    const Things expected = {{"Once without numbers/New/1.mp3", {"Mine"}},
                             {"Passion/New/1.mp3", {"Mine"}},
                             {"Twice/1 (320k).mp3", {"Mine"}},
                             {"Replaced in part/1.mp3", {"Mine"}},
                             {"Discs/CD 1/1.mp3", {}},
                             {"Discs/CD 2/1.mp3", {}}};
    expectAfter(replace, expected);
    restart(); // who finds a stand-in does so a moment later
    expectAfter([] { return true; }, expected);
}

TEST_P(StandIns, MayBeCutALittleOtherwiseThoughThereAreMoreVersions) {
    // Writes a second song of the same album, too, whose length changes twice as much. For 36,
    // 36.5 and 39 seconds it gets 22, 23 and 28, which makes another cut of the whole album
    // visible.
    const auto write = [&](const QString &name, const QString &title, const QString &album, double seconds) {
        writeSong(at(name), {title, "Anna", album, name, 1});
        lengthen(name, seconds);
        const QString next = name.chopped(4) + " and next.mp3";
        writeSong(at(next), {title + " and next", "Anna", album, next, 2});
        lengthen(next, 2 * seconds - 50);
    };
    write("Old/1.mp3", "Song", "First", 36);
    write("Remaster/Song.mp3", "Song", "First (Remastered 2011)", 39);
    // Its songs are .5 and 1 second off the old ones, against 3 and 6 for the remaster. That makes
    // the deluxe edition the heir.
    write("Deluxe/Song.mp3", "Song", "First (Deluxe Edition)", 36.5);
    write("Old/2.mp3", "Other", "Second", 36);
    write("Older/Other.mp3", "Other", "Second", 39);
    write("Bought/Other.mp3", "Other", "Second", 36.5);
    start();
    // Older goes first and had nothing. It is missing too when Old goes, and must not get in the
    // way of the version that is still there.
    expectAfter([&] { return QDir(at("Older")).removeRecursively(); }, {{"Older/Other.mp3", {"no song"}}});
    for (const QString name : {"Old/1.mp3", "Old/2.mp3"})
        give(name, {"Mine"});
    expectAfter([&] { return QDir(at("Old")).removeRecursively(); },
                {{"Remaster/Song.mp3", {}}, {"Deluxe/Song.mp3", {"Mine"}}, {"Bought/Other.mp3", {"Mine"}}});
}

TEST_P(StandIns, AreOfTheSameKindWhereTwoAreWrittenAnewBesideEachOther) {
    const auto encode = [&](const QByteArray &encoding) {
        // FLAC begins with 4 bytes of marker, 4 of block header and 18 of other stream data; then
        // comes the MD5 of the sound, at byte 26. Replacing just these 16 bytes makes it another
        // recording by its own account, at the same size.
        constexpr int Digest = 26;
        const QByteArray sound = QCryptographicHash::hash(encoding, QCryptographicHash::Md5);
        writeFile(at(away("Song.flac")), testSound("flac-mono.flac").replace(Digest, sound.size(), sound));
        writeSong(at(away("Song.mp3")), {"", "", "", encoding});
        lengthen(away("Song.mp3"), 1.873);
        // std::filesystem::rename() replaces an existing file in one step, which QFile::rename()
        // refuses to do. The library thus never sees a half-written file.
        for (const QString name : {"Song.flac", "Song.mp3"}) // as programs save
            std::filesystem::rename(at(away(name)).toStdString(), at(name).toStdString());
        return true;
    };
    encode("quiet");
    start();
    const Things own = {{"Song.flac", {"Mine"}}, {"Song.mp3", {"Yours"}}};
    for (const auto &[name, things] : own.asKeyValueRange())
        give(name, things);
    const int former = songAt("Song.mp3")->songId();
    // Both files get new contents at once, and have the same name but for the ending. Each has to
    // inherit from the one of its own kind.
    expectAfter([&] { return encode("louder"); }, own);
    EXPECT_TRUE(comesTrue([&] { return songAt("Song.mp3")->songId() != former; }));
    // Another round without a change, since a wrong pairing might only come about at a later pass.
    expectAfter([] { return true; }, own);
}

TEST_P(StandIns, StayWhateverOtherKindOfFileIsMadeBesideThem) {
    // All three kinds share a name and have no tags. The WAV file has the things, and the MP3 file
    // takes over when it goes.
    writeFile(at("Song.wav"), testSound("music-44100-stereo.wav"));
    writeSong(at("Song.mp3"), {"", "", "", "its sound"});
    lengthen("Song.mp3", 2);
    start();
    give("Song.wav", {"Mine", "effect"});
    expectAfter([&] { return QFile::remove(at("Song.wav")); }, {{"Song.mp3", {"Mine", "effect"}}});
    const Things expected = {{"Song.mp3", {"Mine", "effect"}}, {"Song.flac", {}}};
    expectAfter(
        [&] {
            // The new file would be a candidate as well, had it been there earlier. What has found
            // a place stays there, even after a restart.
            writeFile(at("Song.flac"), testSound("flac-8.flac"));
            return true;
        },
        expected);
    restart(); // who finds a stand-in does so a moment later
    expectAfter([] { return true; }, expected);
}

// A heart that waits for its song is better than one on a song that nobody has chosen.
TEST_P(StandIns, AreNeverGuessed) {
    const auto write = [&](const QString &name, const TaggedSong &song) {
        writeSong(at(name), song);
        return true;
    };
    Things all;
    // Each of these differs from the lost song in one respect that makes it another recording: an
    // instrumental, a live or an acoustic version, another singer or another track number. The
    // sound's text doubles as the file name.
    for (const TaggedSong &song : {TaggedSong{"Song", "Anna", "First (Instrumentals)", "without voice", 1},
                                   {"Song (Live)", "Anna", "First", "on stage", 1},
                                   {"Song (Livemitschnitt, Bonus)", "Anna", "First", "abroad", 1},
                                   {"Song (feat. Ben) - Live", "Anna", "First", "on stage with a guest", 1},
                                   {"Song", "Anna", "First (Acoustic Edition)", "with a guitar", 1},
                                   {"Song", "Berta", "First", "by another singer", 1},
                                   {"Song", "Anna", "First", "another track", 2}}) {
        write("Others/" + song.sound + ".mp3", song);
        all["Others/" + song.sound + ".mp3"] = {};
    }
    lengthen("Others/another track.mp3", 1);
    // Without tags only the file name is left, and numbered names like this one occur on every
    // disc. The length differs by a second, and each text is another sound.
    for (const QString name : {"CD A/Track 01.mp3", "CD B/Track 01.mp3"})
        write(name, {"", "", "", name});
    lengthen("CD B/Track 01.mp3", 1);
    // The parts have one title and no numbers. Two of them are lost, and part 2, which stays, says
    // nothing about either.
    for (const int part : {1, 2, 3})
        write(QString("Book/%1.mp3").arg(part), {"Book", "Ben", "Book", QString("part %1").arg(part)});
    for (const QString disc : {"Disc 1", "Disc 2"})
        for (const unsigned part : {1, 2})
            write(QString("%1/%2.mp3").arg(disc).arg(part),
                  {"Emma", "Jane", "Emma", disc + QChar('0' + part), part});
    for (const QString rip : {"Unknown", "Unknown again"}) // as ripping programs do
        write(rip + "/04.mp3", {"Track 4", "Unknown", "Unknown", rip, 4});
    lengthen("Unknown again/04.mp3", 1);
    write("Album/1.mp3", {"Song", "Anna", "First", "its sound", 1});
    start();
    // One loss for each kind of doubt. Each must stay without an heir, and the files that could
    // tempt are expected to show nothing.
    const QStringList lost{"Album/1.mp3", "CD A/Track 01.mp3", "Book/1.mp3",
                           "Book/3.mp3",  "Disc 1/2.mp3",      "Unknown/04.mp3"};
    for (const QString &name : lost) {
        give(name, {"Mine", "effect"});
        all[name] = {"no song"};
    }
    for (const QString name : {"CD B/Track 01.mp3", "Book/2.mp3", "Disc 2/2.mp3", "Unknown again/04.mp3"})
        all[name] = {};
    const auto takeAway = [&](const QString &name) { return move(name, away(name)); };
    expectAfter([&] { return std::ranges::all_of(lost, takeAway); }, all);
    restart(); // who finds a stand-in does so a moment later
    expectAfter([] { return true; }, all);
    // All files come back, and each has its things again. So they were kept all the time, though
    // no song showed them.
    for (const QString &name : lost)
        all[name] = {"Mine", "effect"};
    expectAfter([&] { return std::ranges::all_of(lost, [&](auto &name) { return move(away(name), name); }); },
                all);
}

TEST_P(StandIns, AreFoundThoughTheSongIsThereInOneMoreFile) {
    for (const QString name : {"Downloads/Song.mp3", "Phone/Song.mp3", "Phone/Song (2).mp3"})
        writeSong(at(name), {"Song", "Anna", "First", name, 1});
    start();
    give("Downloads/Song.mp3", {"Mine"});
    // Both files on the phone fit equally well by their tags. That is no reason to choose none:
    // one of them gets the list, here the one with the same file name, and the other stays empty.
    expectAfter([&] { return QFile::remove(at("Downloads/Song.mp3")); },
                {{"Phone/Song.mp3", {"Mine"}}, {"Phone/Song (2).mp3", {}}});
}

// Others that have only its name.
TEST_P(StandIns, GiveWayToTheFormerOneOnceThatIsThereAgain) {
    const auto write = [&](const QString &name, const QString &sound) {
        writeSong(at(name), {"", "", "", sound});
        return true;
    };
    const Things atFormer = {{"New.mp3", {"Mine", "effect"}}, {"Other/Song.mp3", {}}};
    // There are no tags, so the library has only sounds, names, places and lengths to go by.
    write("Song.mp3", "old");
    write("Other/Song.mp3", "another song");
    lengthen("Other/Song.mp3", 1);
    start();
    give("Song.mp3", {"Mine", "effect"});
    const int old = songAt("Song.mp3")->songId();
    // The new sound is written over the old one and inherits by its place, though Other/Song.mp3
    // has the same file name too.
    expectAfter([&] { return write("Song.mp3", "new"); },
                {{"Song.mp3", {"Mine", "effect"}}, {"Other/Song.mp3", {}}});
    EXPECT_TRUE(
        comesTrue([&] { return songAt("Song.mp3")->songId() != old && !effectOf("Song.mp3").isEmpty(); }));
    // The heir moves on and no longer has the name. The things go with it, and don't fall back to
    // the other Song.mp3.
    expectAfter([&] { return move("Song.mp3", "New.mp3"); }, atFormer);
    // Even with both encodings missing, the file that only shares the name gets nothing. When the
    // heir returns, it has everything again.
    expectAfter([&] { return move("New.mp3", away("New.mp3")); }, {{"Other/Song.mp3", {}}});
    expectAfter([&] { return move(away("New.mp3"), "New.mp3"); }, atFormer);
}

TEST_P(StandIns, HaveItAllAgainWhenABackupCameOnlyForAWhile) {
    const auto write = [&](const TaggedSong &song) {
        return [this, song] {
            writeSong(at("1.mp3"), song);
            return true;
        };
    };
    const QStringList all{"Mine", "effect", "picture", "plays"};
    const TaggedSong former{"Song", "Anna", "First", "its sound"};
    write(former)();
    writeSong(at(away("backup.mp3")), former);
    // The same recording on another album. By its sound and title it could claim the things, which
    // nevertheless have to stay at 1.mp3.
    writeSong(at("Best/7.mp3"), {"Song", "Anna", "Best of", "its sound"});
    start();
    give("1.mp3", all);
    // First only the tags change, and then only the sound. After both steps nothing but the
    // history of 1.mp3 connects it with the backup.
    expectAfter(write({"Another title", "Berta", "Second", "its sound"}), {{"1.mp3", all}});
    EXPECT_TRUE(comesTrue([&] { return songAt("1.mp3")->title() == "Another title"; }));
    const int old = songAt("1.mp3")->songId();
    expectAfter(write({"Another title", "Berta", "Second", "better"}), {{"1.mp3", all}});
    EXPECT_TRUE(comesTrue([&] { return songAt("1.mp3")->songId() != old && thingsOf("1.mp3") == all; }));
    // The backup has the original sound and tags, so it takes everything while it is there. Two
    // rounds show that a visit leaves no trace that would change the next one.
    for (int times = 0; times < 2; ++times) {
        expectAfter([&] { return move(away("backup.mp3"), "backup.mp3"); },
                    {{"1.mp3", {}}, {"backup.mp3", all}});
        expectAfter([&] { return move("backup.mp3", away("backup.mp3")); }, {{"1.mp3", all}});
    }
}

// Neither its names nor its sound nor its place are theirs.
TEST_P(StandIns, LeaveTheirOwnThingsToTheBackupThatReplacesThem) {
    const TaggedSong former{"Sogn", "Ana", "", "its sound"};
    writeSong(at("1.mp3"), former);
    start();
    give("1.mp3", {"Mine"});
    const int old = songAt("1.mp3")->songId();
    const auto correct = [&] {
        writeSong(at("1.mp3"), {"Song", "Anna", "First", "louder"});
        return true;
    };
    expectAfter(correct, {{"1.mp3", {"Mine"}}});
    EXPECT_TRUE(comesTrue([&] { return songAt("1.mp3")->songId() != old && !thingsOf("1.mp3").isEmpty(); }));
    // These are given to the corrected song itself, while Mine is only borrowed from the former
    // one. The backup gets its own list back and stands in for the rest as well.
    give("1.mp3", {"Yours", "effect", "plays"});
    const auto restore = [&] {
        writeSong(at("Old/2.mp3"), former);
        return QFile::remove(at("1.mp3"));
    };
    expectAfter(restore, {{"Old/2.mp3", {"Mine", "Yours", "effect", "plays"}}});
}

// Their tags and names tell nothing.
TEST_P(StandIns, ShowTheSameWheneverTheSameFilesAreThere) {
    // Overwrites the file and waits for a row with another id, since the things look the same
    // before and after.
    const auto encodeAnew = [&](const QString &name, const QString &sound) {
        const MediaItemPtr former = songAt(name);
        expectAfter(
            [&] {
                writeSong(at(name), {"", "", "", sound});
                return true;
            },
            {{name, {"Mine", "effect"}}});
        EXPECT_TRUE(comesTrue([&] { return songAt(name)->songId() != former->songId(); }));
    };
    // Brings the oldest file in and takes it out again. In between, the other songs have to show
    // exactly what is passed here.
    const auto expectBackupFor = [&](const Things &others) {
        Things all = others;
        all.insert("backup.mp3", {"Mine", "effect"});
        expectAfter([&] { return move(away("old.mp3"), "backup.mp3"); }, all);
        expectAfter([&] { return move("backup.mp3", away("old.mp3")); }, {{"backup.mp3", {"no song"}}});
    };
    for (const QString &name : {QStringLiteral("1.mp3"), away("old.mp3")})
        writeSong(at(name), {"", "", "", "old"});
    start();
    give("1.mp3", {"Mine", "effect"});
    encodeAnew("1.mp3", "new");
    // Old and new are both away now. Whichever comes back alone, be it the old one as backup.mp3
    // or the new one as 2.mp3, shows the same two things.
    expectAfter([&] { return move("1.mp3", away("new.mp3")); }, {{"1.mp3", {"no song"}}});
    expectBackupFor({});
    expectAfter([&] { return move(away("new.mp3"), "2.mp3"); }, {{"2.mp3", {"Mine", "effect"}}});

    // The second encoding is copied aside first, because the next line overwrites it with a third.
    ASSERT_TRUE(QFile::copy(at("2.mp3"), at(away("new.mp3"))));
    encodeAnew("2.mp3", "newest");
    give("2.mp3", {"Yours"});
    // Yours was given to the third encoding, so that one keeps it. Mine and the effect belong to
    // the original and go to the backup.
    expectBackupFor({{"2.mp3", {"Yours"}}});
    expectAfter([&] { return move(away("new.mp3"), "3.mp3"); },
                {{"2.mp3", {"Yours"}}, {"3.mp3", {"Mine", "effect"}}});

    // Whichever of them is there alone.
    const QStringList all{"Mine", "Yours", "effect"};
    ASSERT_TRUE(move("2.mp3", away("newest.mp3")));
    expectAfter([&] { return move("3.mp3", away("new.mp3")); }, {{"3.mp3", {"no song"}}});
    // Goes through the three encodings and back again, so that each is tried after different
    // predecessors. What a file shows when alone must not depend on which one was there before.
    for (const QString name : {"old.mp3", "new.mp3", "newest.mp3", "new.mp3", "old.mp3"}) {
        expectAfter([&] { return move(away(name), name); }, {{name, all}});
        expectAfter([&] { return move(name, away(name)); }, {{name, {"no song"}}});
    }
}

TEST_P(StandIns, LeaveEachVersionItsOwnLists) {
    writeSong(at("Flac/Song.mp3"), {"Song", "Anna", "First", "one encoding"});
    writeSong(at("Mp3/Song.mp3"), {"Song", "Anna", "First", "another"});
    writeSong(at("Albums/1.mp3"), {"Hit", "Anna", "First", "one recording"});
    writeSong(at("Best/1.mp3"), {"Hit", "Anna", "Best of", "one recording"});
    writeSong(at("X/Morning.mp3"), {"Morning", "Anna", "First"});
    QDir().mkpath(at("Y"));
    ASSERT_TRUE(QFile::copy(at("X/Morning.mp3"), at("Y/Morning.mp3")));
    start();
    Things own;
    // Three kinds of near twins: two encodings with the same tags, one recording on two albums,
    // and two identical files. The members of each pair have different things, so any exchange
    // shows.
    for (const auto &[one, other] : {std::pair("Flac/Song.mp3", "Mp3/Song.mp3"),
                                     {"Albums/1.mp3", "Best/1.mp3"},
                                     {"X/Morning.mp3", "Y/Morning.mp3"}}) {
        own.insert(one, {"Mine", "effect"});
        own.insert(other, {"Yours", "Ours"});
    }
    for (const auto &[name, things] : own.asKeyValueRange())
        give(name, things);
    for (const QString folder : {"Flac", "Mp3", "Albums", "Best", "X", "Y"}) {
        if (!GetParam())
            end();
        ASSERT_TRUE(QDir().rename(at(folder), home.path() + "/away"));
        start();
        // Six files less one. Its absence must have been noticed before the folder returns,
        // otherwise nothing would be tested.
        ASSERT_TRUE(comesTrue([&] { return paths().size() == 5; }));
        expectAfter([&] { return QDir().rename(home.path() + "/away", at(folder)); }, own);
    }
    // The folders of both copies are renamed.
    own.insert("Z/X/Morning.mp3", own.take("X/Morning.mp3"));
    // In the order of their paths the two copies change places, as Z/A comes before Z/X. Going
    // through identical files in sorted order would therefore exchange their lists.
    own.insert("Z/A/Morning.mp3", own.take("Y/Morning.mp3"));
    expectAfter(
        [&] { return move("X/Morning.mp3", "Z/X/Morning.mp3") && move("Y/Morning.mp3", "Z/A/Morning.mp3"); },
        own);
    // Or they are copied there.
    own.insert("Album (2004)/1.mp3", own.take("Albums/1.mp3"));
    own.insert("Best (2004)/1.mp3", own.take("Best/1.mp3"));
    // Unlike move(), this makes new files, which can't be recognised by anything that a rename
    // keeps.
    const auto copy = [&](const QString &from, const QString &to) {
        return QDir().mkpath(QFileInfo(at(to)).path()) && QFile::copy(at(from), at(to)) &&
               QFile::remove(at(from));
    };
    expectAfter(
        [&] { return copy("Albums/1.mp3", "Album (2004)/1.mp3") && copy("Best/1.mp3", "Best (2004)/1.mp3"); },
        own);
}

// A copy that comes back first has been there all along: the missing song can't have moved to it.
TEST_P(StandIns, GiveAllBackToCopiesThatWereAwayForLonger) {
    const Things own = {{"1.mp3", {"Mine"}}, {"2.mp3", {"Yours"}}, {"3.mp3", {"Ours"}}};
    for (const QString &name : own.keys())
        writeSong(at(name), {"Song", "Anna", "First", "one sound"});
    start();
    for (const auto &[name, things] : own.asKeyValueRange())
        give(name, things);
    const auto takeAway = [&](const QString &name) { return move(name, away(name)); };
    const auto bringBack = [&](const QString &name) { return move(away(name), name); };
    expectAfter([&] { return std::ranges::all_of(own.keys(), takeAway); }, {{"1.mp3", {"no song"}}});
    // Two of three identical files return, and neither may take what belongs to the third. The
    // check comes with the next step, when all have their own again.
    expectAfter([&] { return bringBack("1.mp3") && bringBack("2.mp3"); }, {{"3.mp3", {"no song"}}});
    expectAfter([&] { return bringBack("3.mp3"); }, own);

    expectAfter([&] { return takeAway("2.mp3") && takeAway("3.mp3"); },
                {{"1.mp3", {"Mine", "Yours", "Ours"}}});
    end(); // before it has looked for another
    EXPECT_TRUE(takeAway("1.mp3") && manager.removeSongsOfMissingFiles({"/Documents/1.mp3"}));
    // The third file comes first and alone, and takes all three lists, whoever held them last.
    expectAfter([&] { return bringBack("3.mp3"); }, {{"3.mp3", {"Mine", "Yours", "Ours"}}});
    expectAfter([&] { return bringBack("1.mp3") && bringBack("2.mp3"); }, own);
}

TEST_P(StandIns, AreWhatIsSavedOverASongUnlessItsNamesAndItsLengthAreOthers) {
    struct Change {
        QString file;
        TaggedSong before, after;
        // Files start with 4 or 16 seconds and all end with 4. A 4 therefore means that the length
        // changes, and a 1 that it stays.
        int partsBefore; // of 4 seconds each
        QStringList things;
    };
    // A changed length is forgiven if the names agree, and changed names if the length does.
    // "Another.mp3" changes both and loses its things. Names that are merely numbered, such as
    // Recording 3 or Track 01, don't count as agreeing, while "Summer of 69" is a real title
    // despite its number.
    const Change changes[] = {
        {"Applause cut off.mp3", {"Live", "Anna", "First"}, {"Live", "Anna", "First"}, 4, {"Mine", "effect"}},
        {"Recording cut.mp3", {}, {}, 4, {"Mine", "effect"}},
        {"Corrected and louder.mp3", {"Sogn", "Ana"}, {"Song", "Anna", "First"}, 1, {"Mine", "effect"}},
        {"Another.mp3", {"Song", "Berta"}, {"Else", "Berta"}, 4, {}},
        {"Hit.mp3", {"Summer of 69", "Anna"}, {"Summer of 69", "Anna"}, 4, {"Mine", "effect"}},
        {"Recording 3.mp3", {}, {}, 4, {}}, // telephones use such a name again
        {"Track 01.mp3", {"Track 01", "Unknown", "", {}, 1}, {"Track 01", "Unknown", "", {}, 1}, 4, {}},
    };
    // The first part is the sound that writeSong() writes, hence one less is appended. The text of
    // the sound contains the file name, so no two files are copies of each other.
    const auto write = [&](const Change &change, TaggedSong song, const QString &encoding, int parts) {
        song.sound = change.file + encoding;
        writeSong(at(change.file), song);
        QFile file(at(change.file));
        EXPECT_TRUE(file.open(QIODevice::Append) && file.write(testSound().repeated(parts - 1)) >= 0);
    };
    for (const Change &change : changes)
        write(change, change.before, "old", change.partsBefore);
    start();
    Things expected;
    QHash<QString, int> former;
    for (const Change &change : changes) {
        give(change.file, {"Mine", "effect"});
        former[change.file] = songAt(change.file)->songId();
        expected[change.file] = change.things;
    }
    const auto save = [&] {
        for (const Change &change : changes)
            write(change, change.after, "new", 1);
        return true;
    };
    // Most expected values are the same as before the change, so they may be met at once. Only the
    // new row ids checked afterwards prove that every file has been read again.
    expectAfter(save, expected);
    EXPECT_TRUE(comesTrue([&] { // it finds for whom it stands a moment after it has come
        return std::ranges::all_of(changes, [&](const Change &change) {
            return songAt(change.file)->songId() != former[change.file] &&
                   thingsOf(change.file) == change.things;
        });
    }));
}

TEST_P(StandIns, AreNoOtherSongsOfTheSameName) {
    const auto write = [&](const QString &name, TaggedSong song, int seconds) {
        song.sound = name;
        writeSong(at(name), song);
        lengthen(name, seconds);
    };
    // Each pair tempts in another way: a numbered file name at nearly the same length, the same
    // song 6 seconds longer, and a file of the right length that has no tags.
    write("CD 1/Track 01.mp3", {}, 30);
    write("CD 2/Track 01.mp3", {}, 31);
    write("CD 1/Studio.mp3", {"Song", "Anna"}, 30);
    write("CD 2/Live.mp3", {"Song", "Anna"}, 36);
    write("CD 1/Track 02.mp3", {"Other", "Anna", "First"}, 30);
    write("New/Track 02.mp3", {}, 30); // encoded anew
    // The first two discs are close: 36 and 37 seconds for Allegro, and 22 and 24 for Adagio by 2
    // * seconds - 50. Still, they are different discs, and the heart must not move from one to the
    // other.
    for (const auto &[disc, seconds] : {std::pair("CD 1", 36), {"CD 2", 37}, {"CD 3", 40}}) {
        write(disc + QString("/Allegro.mp3"), {"Allegro", "Trio", "Sonatas", {}, 1}, seconds);
        write(disc + QString("/Adagio.mp3"), {"Adagio", "Trio", "Sonatas", {}, 2}, 2 * seconds - 50);
    }
    start();
    for (const QString name :
         {"CD 1/Track 01.mp3", "CD 1/Studio.mp3", "CD 1/Track 02.mp3", "CD 1/Allegro.mp3"})
        give(name, {"Mine", "effect"});
    expectAfter([&] { return QDir(at("CD 1")).removeRecursively(); }, {{"CD 2/Track 01.mp3", {}},
                                                                       {"CD 2/Live.mp3", {}},
                                                                       {"CD 2/Allegro.mp3", {}},
                                                                       {"New/Track 02.mp3", {}}});
}

TEST_P(StandIns, MayGetTheirNamesLater) {
    const auto write = [&](const QString &name, const TaggedSong &song) {
        writeSong(at(name), song);
        return true;
    };
    // Tags are all that could connect the two files: their sounds, names and folders differ.
    write("Album/1.mp3", {"Song", "Anna", "First", "one encoding"});
    write("New/track.mp3", {"", "", "", "another"});
    start();
    give("Album/1.mp3", {"Mine", "effect", "plays"});
    expectAfter([&] { return QFile::remove(at("Album/1.mp3")); },
                {{"Album/1.mp3", {"no song"}}, {"New/track.mp3", {}}});
    expectAfter(
        [&] {
            // The title and the album fit now, but "Unknown" is no singer's name and proves
            // nothing. Only the real name in the next step brings the things over.
            return write("New/track.mp3", {"Song", "Unknown", "First", "another"});
        },
        {{"New/track.mp3", {}}});
    expectAfter(
        [&] {
            return write("New/track.mp3", {"Song", "Anna", "First", "another"});
        },
        {{"New/track.mp3", {"Mine", "effect", "plays"}}});
}

// A song of the service was downloaded, and its file copied into a folder of the user's own.
class CopiedDownload : public StandIns {
protected:
    // The copy agrees with the download in every byte, so they are known as one recording. The
    // members below are initialised before this body runs, and so Download can be used here.
    CopiedDownload() {
        writeSong(at(Download), {"Song", "Anna", "First"});
        QDir().mkpath(at("Own"));
        EXPECT_TRUE(QFile::copy(at(Download), at("Own/Song.mp3")));
        start();
    }
    // Shows both halves of what matters: the id of the service, and whether the entry has a file
    // to play.
    QStringList songsIn(const QString &name) const { // and whether they are streamed
        QStringList songs;
        for (const auto &song : manager.listDataOfMediaList(*list(name))->mediaCollection())
            songs.append(QString::number(song->onlineSongId()) +
                         (song->isMusicFromNetwork() ? " streamed" : " file"));
        return songs;
    }
    // Relative to the music folder, as at() expects it; the 1 drops the slash. The number at the
    // beginning of the name is the only hint at the service's id, for the tags don't contain it.
    const QString Download =
        library::downloadDirectory().mid(Home::documents().size() + 1) + "/1234567_Song.mp3";
};
INSTANTIATE_TEST_SUITE_P(WhileClosed, CopiedDownload, testing::Values(false));

TEST_P(CopiedDownload, IsStreamedOnceTheCopyIsGoneToo) {
    const QString copy = "Own/Song.mp3";
    // The first round deletes the copy through the program, and the second lets it vanish from
    // outside. Only what vanished is still waited for.
    for (const bool isDeletedHere : {true, false}) {
        give(Download, {"Mine"});
        give(copy, {"Yours"});
        expectAfter([&] { return move(Download, away("1.mp3")); }, {{copy, {"Mine", "Yours"}}});
        const auto deleteHere = [&] { return manager.deleteSongFileByMediaItemOrPath({songAt(copy)}); };
        EXPECT_TRUE(!isDeletedHere || deleteHere());
        expectAfter([&] { return isDeletedHere || move(copy, away("2.mp3")); }, {{copy, {"no song"}}});
        // With both files gone the song can still be streamed, so its list keeps it under its id.
        // The copy is the user's own, has no such source and drops out of its list.
        EXPECT_EQ(songsIn("Mine"), QStringList("1234567 streamed"));
        EXPECT_EQ(songsIn("Yours"), QStringList());

        const QStringList all{"Mine", "Yours"}; // while the copy is missing
        // The download stands for the missing copy in the second round and shows Yours too. In the
        // first round the copy was deleted on purpose, and its list isn't passed on.
        expectAfter([&] { return move(away("1.mp3"), Download); },
                    {{Download, isDeletedHere ? QStringList("Mine") : all}});
        EXPECT_EQ(songsIn("Mine"), QStringList("1234567 file"));
        const auto bringCopy = [&] {
            // A deleted copy has to be made again from the download; a missing one is moved back.
            // Either way it has Yours again, and the download only Mine.
            return isDeletedHere ? QFile::copy(at(Download), at(copy)) : move(away("2.mp3"), copy);
        };
        expectAfter(bringCopy, {{Download, {"Mine"}}, {copy, {"Yours"}}});
    }
}

// An older version knew nothing of the missing file when the song was hearted elsewhere.
TEST_P(CopiedDownload, IsOneWithTheSongThatIsStreamedInItsPlace) {
    // Without the copy nothing can stand in, and the missing download is left to its streamed
    // form.
    EXPECT_TRUE(QFile::remove(at("Own/Song.mp3")));
    expectAfter([] { return true; }, {{"Own/Song.mp3", {"no song"}}});
    give(Download, {"plays", "picture"});
    expectAfter([&] { return move(Download, away("1.mp3")); }, {{Download, {"no song"}}});
    // Adds the song as if it came fresh from the service, while the row of the file waits among
    // the missing.
    ASSERT_GT(manager.addNewMediaItem(online(1234567, "Song"), nullptr, list("Mine")), 0);
    EXPECT_EQ(songsIn("Mine"), QStringList("1234567 streamed"));
    // When the file returns, the two must become one song: the list from the streamed entry, the
    // picture and the plays from the file. A single title at the end shows that no second row is
    // left.
    expectAfter([&] { return move(away("1.mp3"), Download); }, {{Download, {"Mine", "picture", "plays"}}});
    EXPECT_EQ(songsIn("Mine"), QStringList("1234567 file"));
    EXPECT_EQ(allTitles(), QStringList("Song"));
}

TEST_P(CopiedDownload, LeavesTheCopyItsOwnEffect) {
    const QString copy = "Own/Song.mp3";
    give(Download, {"Mine"});
    give(copy, {"Yours", "effect"});
    // The copy shows the list of both but keeps its own effect, and takes it along unchanged when
    // the download returns.
    expectAfter([&] { return move(Download, away("1.mp3")); }, {{copy, {"Mine", "Yours", "effect"}}});
    expectAfter([&] { return move(away("1.mp3"), Download); },
                {{Download, {"Mine"}}, {copy, {"Yours", "effect"}}});
}

TEST_P(StandIns, KeepWhatTheUserGivesThemThoughTheyShowItAlready) {
    writeSong(at("1.mp3"), {"Song", "Anna", "First", "its sound", 1});
    writeSong(at("2.mp3"), {"Song", "Anna", "First", "another encoding", 1});
    start();
    give("1.mp3", {"Mine"});
    expectAfter([&] { return move("1.mp3", away("1.mp3")); }, {{"2.mp3", {"Mine"}}});
    // The list is visible on the song already, but only as a loan. Adding it must still be
    // recorded as the song's own, or it would leave with the loan when 1.mp3 returns.
    give("2.mp3", {"Mine"});
    expectAfter([&] { return move(away("1.mp3"), "1.mp3"); }, {{"1.mp3", {"Mine"}}, {"2.mp3", {"Mine"}}});
}

TEST_P(StandIns, LeaveNothingThatWasTakenOffThemThoughTheyAreDeleted) {
    for (const QString name : {"1.mp3", "2.mp3"})
        writeSong(at(name), {"Song", "Anna", "First", name, 1});
    start();
    give("1.mp3", {"Mine", "Yours", "effect"});
    expectAfter([&] { return move("1.mp3", away("1.mp3")); }, {{"2.mp3", {"Mine", "Yours", "effect"}}});
    EXPECT_TRUE(manager.removeMediaItem(songAt("2.mp3"), list("Mine")));
    EXPECT_TRUE(manager.unbindSongEffect(songAt("2.mp3")->songId()));
    EXPECT_TRUE(manager.deleteSongFileByMediaItemOrPath({songAt("2.mp3")}));
    expectAfter([&] { return move(away("1.mp3"), "1.mp3"); }, {{"1.mp3", {"Yours"}}});
}

TEST_P(StandIns, MayBeDeleted) {
    for (const QString name : {"1/1.mp3", "2/1.mp3", "3/1.mp3"})
        writeSong(at(name), {"Song", "Anna", "First", "one sound"});
    start();
    give("1/1.mp3", {"Mine"});
    expectAfter([&] { return move("1/1.mp3", away("1/1.mp3")); }, {{"2/1.mp3", {"Mine"}}, {"3/1.mp3", {}}});
    EXPECT_TRUE(manager.deleteSongFileByMediaItemOrPath({songAt("2/1.mp3")}));
    // Who deletes one of two versions has not hearted the other.
    expectAfter([] { return true; }, {{"2/1.mp3", {"no song"}}, {"3/1.mp3", {}}});
    expectAfter([&] { return move(away("1/1.mp3"), "1/1.mp3"); }, {{"1/1.mp3", {"Mine"}}, {"3/1.mp3", {}}});
}

// A copy stands for two, and shows what was chosen for its own recording.
TEST_P(StandIns, ShowWhatTheirCopyHasBeforeWhatOtherVersionsHave) {
    writeSong(at("1.mp3"), {"Song", "Anna", "First", "one encoding"});
    writeSong(at("2.mp3"), {"Song", "Anna", "First", "another"});
    start();
    choose("1.mp3", "own");
    choose("2.mp3", "other");
    // With both originals there the copy shows nothing. Afterwards it stands first for 1.mp3, its
    // own recording, and then for 2.mp3 too.
    expectAfter([&] { return QFile::copy(at("1.mp3"), at("Copy.mp3")); }, {{"Copy.mp3", {}}});
    for (const char *name : {"1.mp3", "2.mp3"}) {
        expectAfter([&] { return QFile::remove(at(name)); },
                    {{name, {"no song"}}, {"Copy.mp3", {"effect", "picture"}}});
        restart(); // all that are missing have found their stand-in
        // Remains "own" in the second round, although 2.mp3 was the last to go: the same recording
        // comes before another encoding.
        EXPECT_EQ(effectOf("Copy.mp3"), "own");
        EXPECT_EQ(pictureOf("Copy.mp3"), "own");
    }
    for (const auto &bound : manager.allBindedData()) // as the effects' screen lists them
        EXPECT_TRUE(bound.title != "Song" || bound.effectData == "own");
}

class DeletedSongs : public StandIns {
protected:
    DeletedSongs() {
        // Makes two music folders with the same files at the same relative paths, as with a
        // collection that was copied to a stick. Only one of them is the library at a time.
        for (const char *folder : {"/Music", "/Stick"}) {
            writeSong(home.path() + folder + "/Flac/Song.mp3", {"Song", "Anna", "First", "one encoding"});
            writeSong(home.path() + folder + "/Mp3/Song.mp3", {"Song", "Anna", "First", "another"});
        }
        name("Music");
        start();
        give("Flac/Song.mp3", Own);
        give("Mp3/Song.mp3", {"Yours"});
    }
    // Makes another folder the music folder, for which the program has to be ended first. As a
    // change in expectAfter() it therefore means a restart in both variants; there start() follows
    // anyway.
    bool name(const QString &folder) {
        end();
        return Home::linkDocuments(home.path() + u'/' + folder);
    }
    bool deleteHere(const QString &song) { return manager.deleteSongFileByMediaItemOrPath({songAt(song)}); }
    const QStringList Own = {"Mine", "Ours", "effect", "picture", "plays"};
};
INSTANTIATE_TEST_SUITE_P(WhileRunning, DeletedSongs, testing::Values(true));
INSTANTIATE_TEST_SUITE_P(WhileClosed, DeletedSongs, testing::Values(false));

TEST_P(DeletedSongs, AreDeletedInThatMusicFolderAlone) {
    const Things whole = {{"Flac/Song.mp3", Own}, {"Mp3/Song.mp3", {"Yours"}}};
    const Things deleted = {{"Flac/Song.mp3", {"no song"}}, {"Mp3/Song.mp3", {"Yours"}}};
    ASSERT_TRUE(name("Stick"));
    expectAfter([] { return true; }, whole);
    // The song is deleted on the stick only. Its row is shared by the two folders in so far as
    // everything is there again in Music, but the stick must remember the deletion.
    expectAfter([&] { return deleteHere("Flac/Song.mp3"); }, deleted);
    // Switches to and fro twice, so that neither visit undoes the deletion or spreads it.
    for (int visit = 0; visit < 2; ++visit) {
        expectAfter([&] { return name("Music"); }, whole);
        expectAfter([&] { return name("Stick"); }, deleted);
    }
}

// From outside, another song's file may look just like theirs in the other folder.
TEST_P(DeletedSongs, GiveNothingToOthersWhoseFileHasTheirPlace) {
    ASSERT_TRUE(name("Stick"));
    start();
    ASSERT_TRUE(deleteHere("Flac/Song.mp3"));
    // "Else" is as long as "Song" and "new encoding" as long as "one encoding", so both files have
    // the same size. With the time set below, path, size and time agree, and only the content is
    // different.
    writeSong(at("Flac/Song.mp3"), {"Else", "Anna", "First", "new encoding"});
    const QFileInfo other(home.path() + "/Music/Flac/Song.mp3");
    ASSERT_EQ(QFileInfo(at("Flac/Song.mp3")).size(), other.size());
    QFile file(at("Flac/Song.mp3"));
    // Qt sets the time only of an open file. It comes after all writing, since a later write would
    // renew it.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) &&
                file.setFileTime(other.lastModified(), QFileDevice::FileModificationTime));
    file.close();
    expectAfter([&] { return name("Music"); }, {{"Flac/Song.mp3", Own}, {"Mp3/Song.mp3", {"Yours"}}});
    expectAfter([&] { return name("Stick"); }, {{"Flac/Song.mp3", {}}, {"Mp3/Song.mp3", {"Yours"}}});
}

TEST_P(DeletedSongs, AreWholeAgainWhenTheirFileIsBack) {
    // A file with the same content that survives in the other folder, from which the deleted song
    // can be brought back.
    const QString kept = home.path() + "/Stick/Flac/Song.mp3";
    expectAfter([&] { return deleteHere("Flac/Song.mp3"); },
                {{"Flac/Song.mp3", {"no song"}}, {"Mp3/Song.mp3", {"Yours"}}});
    // A deleted song isn't forgotten: when the same file turns up, even under another name, it has
    // everything again. The other version in Mp3 gets nothing in the meantime.
    expectAfter([&] { return QDir().mkpath(at("New")) && QFile::copy(kept, at("New/1.mp3")); },
                {{"New/1.mp3", Own}, {"Mp3/Song.mp3", {"Yours"}}});
    const auto folder = std::make_shared<ListTypeNormal>(0, "/Documents/New", 0, 0, ListKind::Folder);
    // Deletes it once more, now as a whole folder, which has to keep the song's things just as a
    // single deletion does.
    expectAfter([&] { return QDir(at("New")).removeRecursively() && manager.deleteFolder(folder); },
                {{"New/1.mp3", {"no song"}}, {"Mp3/Song.mp3", {"Yours"}}});
    expectAfter([&] { return QDir().mkpath(at("New")) && QFile::copy(kept, at("New/1.mp3")); },
                {{"New/1.mp3", Own}, {"Mp3/Song.mp3", {"Yours"}}});
}

TEST_P(DeletedSongs, TakeThoseForWhomTheyStoodWithThem) {
    // Renames the whole music folder while the program is ended, and makes it the library under
    // its new name.
    const auto moveAll = [&](const QString &from, const QString &to) {
        end();
        return QDir(home.path()).rename(from, to) && name(to);
    };
    const auto encode = [&](const QString &song) {
        writeSong(at(song), {"Song", "Anna", "First", "encoded as " + song});
        return true;
    };
    const int former = songAt("Flac/Song.mp3")->songId();
    // The new encoding takes the place of the former, and so two rows share the things from now
    // on: the missing one, and the one that shows them.
    expectAfter([&] { return encode("Flac/Song.mp3"); }, {{"Flac/Song.mp3", Own}});
    EXPECT_TRUE(comesTrue([&] { return songAt("Flac/Song.mp3")->songId() != former; }));
    expectAfter([&] { return moveAll("Music", "Moved"); }, {{"Flac/Song.mp3", Own}});
    // Deletes the one that stands in. The former one must go with it, otherwise the next folder
    // change or the next encoding would bring its things back to light.
    ASSERT_TRUE(deleteHere("Flac/Song.mp3"));
    expectAfter([&] { return moveAll("Moved", "Again"); }, {{"Mp3/Song.mp3", {"Yours"}}});
    expectAfter([&] { return encode("New/1.mp3"); }, {{"Mp3/Song.mp3", {"Yours"}}, {"New/1.mp3", {}}});
    restart(); // who finds a stand-in does so a moment later
    // Joins the lists of both songs, so a single check shows that nothing of the deleted song has
    // appeared on either.
    EXPECT_EQ(thingsOf("New/1.mp3") + thingsOf("Mp3/Song.mp3"), QStringList("Yours"));
}

// One of two copies is deleted: the other one stays itself, wherever it goes.
TEST_P(DeletedSongs, GiveNothingToTheirCopies) {
    expectAfter([&] { return QFile::copy(at("Flac/Song.mp3"), at("Mp3/Copy.mp3")); },
                {{"Flac/Song.mp3", Own}, {"Mp3/Copy.mp3", {}}});
    // Gives the copy a list of its own, so that its identity can be followed from here on.
    give("Mp3/Copy.mp3", {"Yours"});
    expectAfter([&] { return deleteHere("Flac/Song.mp3"); }, {{"Mp3/Copy.mp3", {"Yours"}}});
    restart(); // or a pass may see the copy in both places
    // The copy moves to the very path of the deleted song, with the same content. It must stay
    // itself and show Yours, not what the deleted one had.
    expectAfter([&] { return move("Mp3/Copy.mp3", "Flac/Song.mp3"); },
                {{"Mp3/Copy.mp3", {"no song"}}, {"Flac/Song.mp3", {"Yours"}}});
    // A new copy at the path that the first has left is a new song and begins with nothing.
    expectAfter([&] { return QFile::copy(at("Flac/Song.mp3"), at("Mp3/Copy.mp3")); },
                {{"Mp3/Copy.mp3", {}}, {"Flac/Song.mp3", {"Yours"}}});
}

// As the player has it, which goes on with the song.
TEST_P(StandIns, HaveNoPartInTheHeartOfASongThatIsStillHeard) {
    const auto name = [&](const QString &folder) {
        end();
        QDir().mkpath(home.path() + folder);
        return Home::linkDocuments(home.path() + folder);
    };
    ASSERT_TRUE(name("/first"));
    writeSong(at("1.mp3"), {"Song", "Anna", "First", "its sound"});
    writeSong(at("2.mp3"), {"Other", "Berta", "Second", "another sound"});
    start();
    // A snapshot of the item with its old path and row id, which doesn't follow what happens to
    // the file.
    const auto heard = std::make_shared<ConcreteMediaItem>(*songAt("1.mp3"));
    const auto isHearted = [&] { return manager.isMediaItem(*heard, *list("Mine")); };
    // The song goes away, and another takes its path. The snapshot now names a path at which a
    // different song lies.
    expectAfter([&] { return move("1.mp3", away("1.mp3")) && move("2.mp3", "1.mp3"); }, {{"1.mp3", {}}});
    ASSERT_TRUE(comesTrue([&] { return songAt("1.mp3")->title() == "Other"; }));
    // Heart and removal have to reach the missing song by its identity. Going by the path would
    // heart "Other", which the last comparison would show.
    EXPECT_TRUE(manager.addMediaItem({heard}, list("Mine")) && isHearted());
    EXPECT_TRUE(manager.removeMediaItem(heard, list("Mine")) && !isHearted());
    EXPECT_TRUE(manager.addMediaItem({heard}, list("Mine")) && isHearted());
    expectAfter([&] { return move("1.mp3", "2.mp3") && move(away("1.mp3"), "1.mp3"); },
                {{"1.mp3", {"Mine"}}, {"2.mp3", {}}});

    ASSERT_TRUE(name("/second"));
    start();
    // In the second folder the song can only be named by its absolute path. It may be hearted
    // there, but must not appear among that folder's files.
    heard->setLocationType(LocationType::AbsolutePath);
    heard->setFilePath(home.path() + "/first/1.mp3");
    EXPECT_TRUE(manager.addMediaItem({heard}, list("Yours")));
    EXPECT_EQ(paths(), QStringList());
    // Both lists are found on the song again, the one given in its own folder and the one given
    // from the other. The second file has nothing of this.
    expectAfter([&] { return name("/first"); }, {{"1.mp3", {"Mine", "Yours"}}, {"2.mp3", {}}});
    EXPECT_EQ(paths(), QStringList({"1.mp3", "2.mp3"}));
}

// An older version gave them a second row then.
TEST_P(StandIns, AreNoSecondRowsOfAFile) {
    const auto name = [&](const QString &folder) {
        end();
        QDir().mkpath(home.path() + folder);
        return Home::linkDocuments(home.path() + folder);
    };
    // The parameter has another meaning here: whether the song's folder is out of use while its
    // second row is made. Everything else is the same for both values.
    const bool isWaiting = GetParam();
    ASSERT_TRUE(name("/music"));
    writeSong(at("1.mp3"), {"Song", "Anna", "First", "its sound"});
    start();
    give("1.mp3", {"Mine"});
    const auto second = std::make_shared<ConcreteMediaItem>(*songAt("1.mp3"));
    // Without an id and with an absolute path the item looks like a new song, though it names the
    // very same file.
    second->setSongId(0);
    second->setLocationType(LocationType::AbsolutePath);
    second->setFilePath(home.path() + "/music/1.mp3");
    ASSERT_TRUE(name(isWaiting ? "/other" : "/music"));
    start();
    ASSERT_TRUE(manager.addMediaItem({second}, list("Yours")));
    // With the other folder in use only the second row is visible; with the right one there are
    // two rows for one file.
    ASSERT_EQ(allSongs().size(), isWaiting ? 1 : 2);
    const MediaItemPtr made = manager.listDataOfMediaList(*list("Yours"))->mediaCollection().first();
    // Plays and picture are given to the second row, so that there is something to lose when the
    // two are joined.
    EXPECT_TRUE(manager.updateMediaItem(made) && manager.setPictureInfo({{{}, "chosen"}}, {made}));
    ASSERT_TRUE(name("/music"));
    start();
    // After the start one row is left, and it has the list of the first as well as list, picture
    // and plays of the second.
    EXPECT_EQ(paths(), QStringList("1.mp3"));
    EXPECT_EQ(thingsOf("1.mp3"), QStringList({"Mine", "Yours", "picture", "plays"}));
}

// It took them for the same by their names alone.
TEST_P(StandIns, GiveBackWhatAnOlderVersionHasWronglyGuessed) {
    writeSong(at("Album/1.mp3"), {"Song", "Anna", "First", "its sound"});
    // Shares title and singer with the lost song, but its album marks it as instrumental. The
    // other pair is a true match and has to survive the correction.
    writeSong(at("Other/1.mp3"), {"Song", "Anna", "First (Instrumentals)", "without voice"});
    writeSong(at("Album/2.mp3"), {"Second", "Anna", "First", "encoded"});
    writeSong(at("Other/2.mp3"), {"Second", "Anna", "First", "anew"});
    start();
    const int missing = songAt("Album/1.mp3")->songId(), other = songAt("Other/1.mp3")->songId();
    for (const QString name : {"Album/1.mp3", "Album/2.mp3"})
        give(name, {"Mine", "plays"});
    const Things right = {{"Other/1.mp3", {}}, {"Other/2.mp3", {"Mine", "plays"}}};
    expectAfter([&] { return QDir().rename(at("Album"), at("../away")); }, right);
    end();
    manager.closeIdleConnections();
    {
        ListDbOperator database(home.path() + "/Library/ORVAN/ratb");
        library::Loans loans(database);
        // Records the wrong loan directly, as if the names had been enough, and show() makes it
        // visible on the other song.
        loans.lend(missing, other, library::SongTrace::Names);
        loans.show();
        database.execute("UPDATE heir SET likeness = 3; DROP INDEX idx_shelved_songpic_id");
    }
    // Checked before the next start, to prove that the wrong state has been built. Otherwise the
    // correction could pass without having anything to correct.
    EXPECT_EQ(thingsOf("Other/1.mp3"), QStringList({"Mine", "plays"}));
    manager.closeIdleConnections();
    expectAfter([] { return true; }, right);
    expectAfter(
        [&] { return QDir().rename(at("../away"), at("Album")); },
        {{"Album/1.mp3", {"Mine", "plays"}}, {"Album/2.mp3", {"Mine", "plays"}}, {"Other/1.mp3", {}}});
}

// An older version lent effects as copies, and had the shelf's columns in another order.
TEST_P(StandIns, GiveBackWhatAnOlderVersionHasLentThem) {
    // The third song has another title, so it can't stand for the others. It is needed later to
    // send a row through the changed tables.
    for (const QString name : {"1.mp3", "2.mp3", "3.mp3"})
        writeSong(at(name), {name == "3.mp3" ? "Other" : "Song", "Anna", "First", name, 1});
    start();
    give("1.mp3", {"Mine", "effect"});
    give("3.mp3", {"Yours", "effect", "plays"});
    expectAfter([&] { return move("1.mp3", away("1.mp3")); }, {{"2.mp3", {"Mine", "effect"}}});
    end();
    manager.closeIdleConnections();
    ListDbOperator(home.path() + "/Library/ORVAN/ratb")
        .execute("INSERT INTO song_eq SELECT song, eq_value FROM loan JOIN song_eq ON song_id = loan.id;"
                 "ALTER TABLE stand_in ADD COLUMN has_picture integer NOT NULL DEFAULT 0;"
                 "ALTER TABLE stand_in ADD COLUMN has_effect integer NOT NULL DEFAULT 0;"
                 "ALTER TABLE songinfo DROP COLUMN newestsong;"
                 "ALTER TABLE shelved_songinfo DROP COLUMN newestsong;"
                 "ALTER TABLE shelved_songinfo DROP COLUMN year");
    manager.closeIdleConnections();
    start();
    // The copied effect has to leave 2.mp3 together with the loan, or it would pass for its own.
    // Meanwhile 3.mp3 is put on the shelf with the restored columns.
    expectAfter([&] { return move(away("1.mp3"), "1.mp3") && move("3.mp3", away("3.mp3")); },
                {{"1.mp3", {"Mine", "effect"}}, {"2.mp3", {}}, {"3.mp3", {"no song"}}});
    expectAfter([&] { return move(away("3.mp3"), "3.mp3"); }, {{"3.mp3", {"Yours", "effect", "plays"}}});
    // Had the values been copied by position between tables whose columns are in different orders,
    // the title would hardly be right.
    EXPECT_EQ(songAt("3.mp3")->title(), "Other");
}

// The service knows the one song, and the other is the user's own.
TEST_P(StandIns, KeepTheirOwnEffectForASongOfTheService) {
    const QString download =
        library::downloadDirectory().mid(Home::documents().size() + 1) + "/1234567_Song.mp3";
    writeSong(at(download), {"Song", "Anna", "First", "its sound"});
    writeSong(at("Song.mp3"), {"Song", "Anna", "First", "another encoding"});
    start();
    give(download, {"plays"});
    give("Song.mp3", {"Mine"});
    const auto takeAway = [&] {
        // Any new file in the watched folder starts a pass, and that one notices that the download
        // is gone as well.
        writeFile(at("notes.txt"), "something to follow"); // nobody watches the downloads
        return move(download, away("1.mp3"));
    };
    expectAfter(takeAway, {{"Song.mp3", {"Mine", "plays"}}});
    EXPECT_EQ(songAt("Song.mp3")->onlineSongId(), 0); // effects are kept by it
}

// As a volume normaliser does, and the program is closed while it reads them.
TEST_F(SynchronizedLibrary, KeepsListsOfFilesThatWereEncodedAnewThoughItIsClosedMeanwhile) {
    constexpr int Count = 600;
    const auto write = [&](const QString &encoding) {
        for (int number = 0; number < Count; ++number)
            writeSong(at(QStringLiteral("%1.mp3").arg(number)),
                      {QString::number(number), "Anna", "First", encoding + QString::number(number)});
    };
    write("first ");
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    end();
    write("second ");
    const auto &pass = SongsSynchronizationManager::sharedSynchronizedManager().progress();
    // Cuts the work off when more than 300 of the 600 files have been read. The progress is held
    // by reference, so it is seen to advance while the loop runs.
    EXPECT_TRUE(RunLoop::runUntil([&] { return pass.read > Count / 2; }));
    restart();
    // As many rows as files means that no song was doubled, and as many hearts means that none was
    // lost on the way from the old encodings to the new ones.
    EXPECT_EQ(allSongs().size(), Count);
    EXPECT_EQ(permanent(PermanentList::Favorite)->itemCount, Count);
}

// A newer version reads one more field. Here it is the bit rate.
TEST_F(SynchronizedLibrary, ReadsNewFieldsOfSongsThatWereAwayDuringTheUpdate) {
    for (const QString name : {"Here/1.mp3", "Away/2.mp3"})
        writeSong(at(name), {name, "Anna", "First"});
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    end();
    // One song is missing during the update and the other is there. Their rows lie in different
    // tables and take different ways to be read again.
    ASSERT_TRUE(QDir().rename(at("Away"), home.path() + "/Away"));
    restart();
    end();
    manager.closeIdleConnections();
    // Sets the rates to 0, as a version that didn't know the field would have left them, and marks
    // the shelved files as read by an earlier scheme. The 32 expected below can then only come
    // from reading the files anew.
    ListDbOperator(home.path() + "/Library/ORVAN/ratb")
        .execute(
            "UPDATE songinfo SET bitrate = 0, time_modified = 0; UPDATE shelved_songinfo SET bitrate = 0;"
            "UPDATE shelved_file SET schema = schema - 1");
    ASSERT_TRUE(QDir().rename(home.path() + "/Away", at("Away")));
    start();
    EXPECT_EQ(permanent(PermanentList::Favorite)->itemCount, 2);
    for (const auto &song : allSongs())
        EXPECT_EQ(song->bitrate(), 32) << song->title().toStdString();
}

// It was stricter, and knew nothing of loans.
TEST_F(SynchronizedLibrary, FindsAnotherForASongForWhichAnOlderVersionFoundNone) {
    writeSong(at("1.mp3"), {"Song", "Anna", "First", "one encoding", 1});
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    writeSong(at("2.mp3"), {"Another", "Anna", "First", "another encoding", 1});
    ASSERT_TRUE(QFile::remove(at("1.mp3")));
    restart();
    EXPECT_EQ(permanent(PermanentList::Favorite)->itemCount, 0);
    end();
    manager.closeIdleConnections();
    // Removes what the older version didn't have, and gives the present song the title of the
    // missing one. Now the two would match, and the next start has to search again for a song that
    // was given up before. Each table has a single row, so the subquery is unambiguous.
    ListDbOperator(home.path() + "/Library/ORVAN/ratb")
        .execute("DROP VIEW loan; DROP TABLE heir; DROP TABLE stand_in; PRAGMA application_id = 0;"
                 "UPDATE songinfo SET (title, spelling) = (SELECT title, spelling FROM shelved_songinfo)");
    manager.closeIdleConnections();
    start();
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList("Song"));
}

// It took what one had for the other's, once one had stood for the other.
TEST_F(SynchronizedLibrary, GivesBackToASongWhatAnOlderVersionHasGivenToAnotherEncodingOfIt) {
    // Restarts after each writing, so the first call also serves as the first start.
    const auto encode = [&](const QString &encoding) {
        for (const QString name : {"1.mp3", "2.mp3"})
            writeSong(at(name), {"Song", "Anna", "First", name + encoding, 1});
        restart();
    };
    const auto songAt = [&](const char *path) { return manager.mediaItemsWithFilePath(path); };
    const auto isFavorite = [&](const char *path) {
        return manager.isMediaItem(*songAt(path), *permanent(PermanentList::Favorite));
    };
    encode("quiet");
    const MediaItemPtr former = songAt("/Documents/2.mp3");
    ASSERT_TRUE(manager.addMediaItem({former}, permanent(PermanentList::Favorite)));
    // The hearted 2.mp3 is replaced at its place, and its new row inherits. That is the right
    // state, which the lines below spoil.
    encode("louder");
    end();
    {
        ListDbOperator database(home.path() + "/Library/ORVAN/ratb");
        library::Loans loans(database);
        // Lends the heart of the former 2.mp3 to 1.mp3, as if that had taken its place. The
        // assertion after it makes sure that the heart is really on the wrong song.
        loans.lend(former->songId(), songAt("/Documents/1.mp3")->songId(), library::SongTrace::Place);
        loans.show();
        database.execute("DROP TABLE shelved_lately; PRAGMA application_id = 1");
    }
    manager.closeIdleConnections();
    ASSERT_TRUE(isFavorite("/Documents/1.mp3") && !isFavorite("/Documents/2.mp3"));
    start();
    EXPECT_TRUE(comesTrue([&] { return !isFavorite("/Documents/1.mp3") && isFavorite("/Documents/2.mp3"); }));
}

// Two versions share a home: the older one has found the file first, and doesn't listen.
TEST_F(SynchronizedLibrary, KnowsASongThatCameBackWhileAnOlderVersionRan) {
    const TaggedSong song{"Song", "Anna", "First", "its sound"};
    writeSong(at("1.mp3"), song);
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    const int id = allSongs().first()->songId();
    ASSERT_TRUE(QFile::remove(at("1.mp3")));
    // The missing song must have reached the shelf before the program ends, for the row is copied
    // from there.
    EXPECT_TRUE(becomes({}));
    end();
    writeSong(at("1.mp3"), song);
    const QFileInfo file(at("1.mp3"));
    // Adds the file as a fresh row with its real size and time, so that it looks as if it had
    // already been read. The id isn't copied, so this is another row than the one with the heart.
    ListDbOperator(home.path() + "/Library/ORVAN/ratb")
        .run(
            "INSERT INTO songinfo(title, artist_id, album_id, url, duration, spelling, genre_id, type,"
            " mimetype, identifier, folderid, size, time_modified) SELECT title, artist_id, album_id, url,"
            " duration, spelling, genre_id, type, mimetype, identifier, folderid, ?, ? FROM shelved_songinfo",
            file.size(), databaseTime(file.lastModified()));
    start();
    EXPECT_TRUE(comesTrue([&] { return permanent(PermanentList::Favorite)->itemCount == 1; }));
    ASSERT_EQ(allSongs().size(), 1);
    // It isn't enough that the heart is back: the song must have its old id, and the row made in
    // between must be gone.
    EXPECT_EQ(allSongs().first()->songId(), id);
}

// Many disks find a file by its name in any letters. Here it is there twice, and listed once.
TEST_F(SynchronizedLibrary, KnowsAFileThatIsSpeltAnotherWay) {
    writeSong(at("album/song.mp3"), {"", "", "", "its sound"});
    start();
    ASSERT_TRUE(manager.addMediaItem(allSongs(), permanent(PermanentList::Favorite)));
    end();
    ASSERT_TRUE(QDir().mkpath(at("Album")) && QFile::copy(at("album/song.mp3"), at("Album/Song.mp3")));
    // Only the new spelling is listed, with invented size and time, while the old name can still
    // be opened. That is just what a disk shows that ignores case.
    const library::SongFiles files{{"/Documents/Album/Song.mp3", {.size = 1, .modified = 1, .changed = 1}}};
    library::PassProgress progress;
    // Runs a single pass directly with this listing instead of letting the program look at the
    // disk, where it would find both files.
    library::FilePass(manager, files, {}, [&] { return files; }).run(false, progress, false);
    // One path and the heart in place: the row has taken on the new spelling and wasn't left
    // beside a second one.
    EXPECT_EQ(paths(), QStringList("Album/Song.mp3"));
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), QStringList("Song"));
}

TEST_P(StandIns, AreNoFilesOfAnotherFolderThatHaveTheSameNames) {
    const auto name = [&](const QString &folder) {
        end();
        QDir().mkpath(home.path() + folder);
        return Home::linkDocuments(home.path() + folder);
    };
    ASSERT_TRUE(name("/first"));
    writeSong(at("Track 01.mp3"), {"", "", "", "first"});
    start();
    give("Track 01.mp3", {"Mine"});
    expectAfter(
        [&] {
            // The new folder has a file of the same name, without tags, with another sound and a
            // second longer. The song of the first folder is missing at this moment, but this file
            // isn't its heir.
            const bool isNamed = name("/second");
            writeSong(at("Track 01.mp3"), {"", "", "", "second"});
            lengthen("Track 01.mp3", 1);
            return isNamed;
        },
        {{"Track 01.mp3", {}}});
    // Gives the second song a list of its own, which mustn't reach the first folder either.
    give("Track 01.mp3", {"Yours"});
    expectAfter([&] { return name("/first"); }, {{"Track 01.mp3", {"Mine"}}});
}

TEST_P(StandIns, OfTheServiceAreStreamedWhileTheMusicLiesInAnotherFolder) {
    const auto name = [&](const QString &folder) {
        end();
        QDir().mkpath(home.path() + folder);
        return Home::linkDocuments(home.path() + folder);
    };
    ASSERT_TRUE(name("/first"));
    writeSong(at("Download/1234567_Song.mp3"), {"Song", "Anna", "First"});
    start();
    give("Download/1234567_Song.mp3", {"Mine"});
    // Gives one answer for each entry of the list. Compared with a list of one, this also shows
    // that the song is there exactly once in both folders.
    const auto isStreamed = [this] {
        QList<bool> all;
        for (const auto &song : manager.listDataOfMediaList(*list("Mine"))->mediaCollection())
            all.append(song->isMusicFromNetwork());
        return all;
    };
    for (const bool isAway : {true, false}) {
        ASSERT_TRUE(name(isAway ? "/second" : "/first"));
        start();
        EXPECT_EQ(isStreamed(), QList{isAway});
    }
}

// One file of 40 seconds.
class Sheets : public SynchronizedLibrary {
protected:
    // Each part takes 4 seconds, so 10 parts make an image of 40 and 5 parts a track of 20.
    void writeLongSong(const QString &name, const QString &title, int parts, const QString &sound = {},
                       unsigned track = 0) const {
        writeSong(at(name), {title, "Anna", "First", sound, track});
        QFile file(at(name));
        ASSERT_TRUE(file.open(QIODevice::Append) && file.write(testSound().repeated(parts - 1)) > 0);
    }
    // Times are minutes, seconds and frames. Only the seconds are filled in, so a beginning must
    // be below 60. Tracks are numbered from 1 in the order given.
    void writeSheet(const QList<std::pair<QByteArray, int>> &tracks) const { // each with its beginning
        QByteArray sheet = "PERFORMER Anna\nFILE x.mp3 MP3\n";
        int number = 0;
        for (const auto &[title, begin] : tracks)
            sheet += "TRACK " + QByteArray::number(++number) + " AUDIO\nTITLE " + title +
                     "\nINDEX 1 0:" + QByteArray::number(begin) + ":0\n";
        writeFile(at("album.cue"), sheet);
    }
    // Leaves the program ended with one heart set, so that a test can change the files before it
    // starts again. An assertion that fails here leaves only this function.
    void beginWithAHeartFor(const QString &title) {
        writeLongSong("album.mp3", "Album", 10);
        writeSheet({{"One", 0}, {"Two", 20}});
        start();
        for (const auto &song : allSongs())
            if (song->title() == title)
                manager.addMediaItem({song}, permanent(PermanentList::Favorite));
        ASSERT_EQ(favorites(), QStringList(title));
        end();
    }
    QStringList favorites() const { return titlesIn(*permanent(PermanentList::Favorite)); }
};

TEST_F(Sheets, KeepHeartsWhenTheyAreReplaced) {
    beginWithAHeartFor("One");
    // The hearted track ran from 0 to 20. "Hidden" begins at the same point but covers only 2
    // seconds of it, while "Uno" covers the other 18. The greater share decides, not the
    // beginning.
    writeSheet({{"Hidden", 0}, {"Uno", 2}, {"Dos", 20}});
    start();
    EXPECT_EQ(favorites(), QStringList("Uno"));
}

TEST_F(Sheets, KeepHeartsWhenTheirFileIsEncodedAnew) {
    writeLongSong("album.mp3", "Album", 10);
    // Three tracks of one name, so that only the beginning tells which of them has the heart.
    writeSheet({{"Allegro", 0}, {"Allegro", 12}, {"Allegro", 25}});
    start();
    const auto hearted = [&] {
        QList<int> beginnings;
        for (const auto &song :
             manager.listDataOfMediaList(*permanent(PermanentList::Favorite))->mediaCollection())
            beginnings.append(song->beginPos());
        return beginnings;
    };
    for (const auto &song : allSongs())
        if (song->beginPos() == 12)
            manager.addMediaItem({song}, permanent(PermanentList::Favorite));
    ASSERT_EQ(hearted(), QList{12});
    end();
    // The sheet stays as it is and the sound becomes another. The track that begins at 12 has to
    // keep its heart, with neither of its namesakes getting one.
    writeLongSong("album.mp3", "Album", 10, "louder");
    restart();
    EXPECT_EQ(hearted(), QList{12});
}

TEST_F(Sheets, LeaveHeartsToTheFilesIntoWhichTheImageWasSplit) {
    beginWithAHeartFor("Two");
    writeLongSong("1.mp3", "One", 5, {}, 1);
    writeLongSong("2.mp3", "Two", 5, {}, 2);
    restart();
    // Two tracks of the image and two single files are there side by side. The heart stays with
    // the image for now.
    EXPECT_EQ(allSongs().size(), 4);
    end();
    // Image and sheet go together, so both tracks are lost at once. The heart goes to the single
    // file with the title, number and length of the second track.
    ASSERT_TRUE(QFile::remove(at("album.mp3")) && QFile::remove(at("album.cue")));
    start();
    EXPECT_EQ(allSongs().size(), 2);
    EXPECT_EQ(favorites(), QStringList("Two"));
}

} // namespace
