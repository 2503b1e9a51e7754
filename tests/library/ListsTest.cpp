/*
 * Fills a library with three songs and checks what its lists show and how they are searched,
 * named, sorted, filled, cleared and renamed. SetUp() adds the songs through the manager, and the
 * helpers read songs and lists back through it, so an expectation is held against what the library
 * gives out and not against the objects passed in. Records and lists are shared objects, and
 * several tests depend on whether the same object or a new one comes back.
 */
#include "LibraryFixture.h"

namespace {

// Three songs in two folders, by two artists.
class Lists : public LibraryFixture {
protected:
    void SetUp() override {
        // The paths run c, b, a against the titles Beta, 周杰伦, alpha, so that orders by title, by
        // file name and by time of adding can be told apart.
        ASSERT_TRUE(manager.addNewMediaItems({file("/Documents/c.mp3", "Beta"),
                                              file("/Documents/b.mp3", "周杰伦", "Émile", "Second"),
                                              file("/Documents/Rock/a.mp3", "alpha")}));
    }
    // Returns null when no title matches, so a test can also use it to show that a song is gone.
    // Of two songs with one title it takes the first.
    MediaItemPtr song(const QString &title) const {
        const auto all = manager.listDataOfMediaList(*permanent(PermanentList::AllSong));
        for (const auto &each : all->mediaCollection())
            if (each->title() == title)
                return each;
        return nullptr;
    }
    ListPtr listNamed(const QList<ListPtr> &lists, const QString &name) const {
        for (const auto &list : lists)
            if (list->listName == name)
                return list;
        return nullptr;
    }
    QList<ListPtr> contentsOf(PermanentList type) const {
        return manager.listDataOfMediaList(*permanent(type))->listCollection();
    }
};

QStringList titles(std::initializer_list<const char *> texts) {
    QStringList list;
    for (const char *text : texts)
        list.append(QString::fromUtf8(text));
    return list;
}

TEST_F(Lists, ShowTheLibraryFromEachSide) {
    EXPECT_EQ(allTitles(), titles({"alpha", "Beta", "周杰伦"}));
    // Émile comes after Anna, so grouping by artist gives the same order here as the titles do:
    // alpha and Beta by Anna, then 周杰伦.
    EXPECT_EQ(titlesIn(*permanent(PermanentList::AllSong), GroupBy::Artist),
              titles({"alpha", "Beta", "周杰伦"}));
    // This list goes by file name, b.mp3 before c.mp3, where titles would put Beta first. It
    // leaves out a.mp3, which lies one folder deeper.
    EXPECT_EQ(titlesIn(*permanent(PermanentList::DocumentsFolder)), titles({"周杰伦", "Beta"}));

    const auto anna = listNamed(contentsOf(PermanentList::AllArtist), "Anna");
    ASSERT_TRUE(anna);
    EXPECT_EQ(anna->itemCount, 2);
    EXPECT_EQ(titlesIn(*anna), titles({"alpha", "Beta"}));
    const auto album = listNamed(contentsOf(PermanentList::AllAlbum), "Second");
    ASSERT_TRUE(album);
    EXPECT_EQ(titlesIn(*album), titles({"周杰伦"}));
    const auto folders = contentsOf(PermanentList::UserCreatedFolder);
    ASSERT_EQ(folders.size(), 1);
    EXPECT_EQ(folders.first()->listName, "/Documents/Rock");
    EXPECT_EQ(titlesIn(*folders.first()), titles({"alpha"}));
    for (const auto &list : {anna, album, folders.first()})
        EXPECT_EQ(manager.newestListTypeNormal(*list)->itemCount, list->itemCount);
    // The list of all songs can't be grouped by time of insertion. The answer is null, not an
    // empty list, so a caller has to check it.
    EXPECT_FALSE(manager.listDataOfMediaList(*permanent(PermanentList::AllSong), GroupBy::TimeInserted));
}

TEST_F(Lists, AreSearchedForWhatWasTyped) {
    ASSERT_TRUE(manager.addNewMediaItem(file("/Documents/d.mp3", "100% 'it_s\\", "x")));
    // ALPH finds alpha in either case, emile finds 周杰伦 by its artist, and zjl and zhoujie find it
    // by initials and spelling. A spelling has to start at a syllable, so houjie finds nothing,
    // while the title itself may match in the middle, as with t_s\. The signs %, _ and ' stand for
    // themselves: were _ a wildcard, a_p would find the "alp" of alpha.
    const std::pair<const char *, QStringList> searches[] = {{"ALPH", titles({"alpha"})},
                                                             {"zjl", titles({"周杰伦"})},
                                                             {"杰", titles({"周杰伦"})},
                                                             {"emile", titles({"周杰伦"})},
                                                             {"zhoujie", titles({"周杰伦"})},
                                                             {"ZhouJ ie", titles({"周杰伦"})},
                                                             {"houjie", {}},
                                                             {"%", titles({"100% 'it_s\\"})},
                                                             {"'it", titles({"100% 'it_s\\"})},
                                                             {"t_s\\", titles({"100% 'it_s\\"})},
                                                             {"a_p", {}},
                                                             {"' OR 1 --", {}}};
    const auto all = permanent(PermanentList::AllSong);
    for (const auto &[text, found] : searches) {
        all->searchText = QString::fromUtf8(text);
        EXPECT_EQ(titlesIn(*all), found) << text;
    }
}

TEST_F(Lists, KeepASongsRecordUntilItChanges) {
    const auto alpha = song("alpha");
    const auto beta = song("Beta");
    ASSERT_TRUE(manager.updateSongInfo(beta->songId(), !beta->embededPicExist()));
    // beta was read before the change and still holds the old value, so the record read now has to
    // differ from it.
    EXPECT_NE(song("Beta")->embededPicExist(), beta->embededPicExist());
    // Two pointers are compared here, not two songs: a change to Beta must leave alpha's record
    // the very same object.
    EXPECT_EQ(song("alpha"), alpha);
    const auto named = ConcreteMediaItem::concreteMediaItemWithMediaItem(*beta);
    named->setTitle("Gamma");
    ASSERT_TRUE(manager.updateSongInfo(named));
    EXPECT_EQ(song("Gamma")->songId(), beta->songId());

    ASSERT_TRUE(manager.renameFolder(contentsOf(PermanentList::UserCreatedFolder).first(), "/Documents/Pop"));
    EXPECT_EQ(song("alpha")->contentOfURL(), "/Documents/Pop/a.mp3");
}

// The records of online songs are made anew each time they are read.
TEST_F(Lists, AreReadAgainOnlyWhenTheirSongsHaveChanged) {
    ASSERT_TRUE(manager.addMediaItem({online(7, "Seven")}, permanent(PermanentList::Favorite)));
    const auto song = [this] {
        return manager.listDataOfMediaList(*permanent(PermanentList::AllSong))->mediaCollection().first();
    };
    auto before = song();
    // std::exchange hands back the former record and leaves the new one in before, so a call tells
    // what has happened since the previous call. Comparing pointers is enough, because a list that
    // wasn't read again gives out the same object.
    const auto isReadAgain = [&] {
        const auto now = song();
        return std::exchange(before, now) != now;
    };
    ASSERT_TRUE(manager.addMediaItemWithId(before->songId(), manager.addMediaList("Own")));
    EXPECT_FALSE(isReadAgain());
    ASSERT_TRUE(manager.updateMediaItem(before)); // it was played
    EXPECT_FALSE(isReadAgain());

    before->setDuration(before->duration() + 1);
    ASSERT_TRUE(manager.updateMediaItem(before));
    EXPECT_TRUE(isReadAgain());
    // The second manager writes past the first, which gets no call of its own and still has to
    // notice the change.
    ASSERT_TRUE(ListManager().updateSongInfo(before->songId(), true)); // as from another process
    EXPECT_TRUE(isReadAgain());
    EXPECT_TRUE(before->embededPicExist());
}

TEST_F(Lists, MayHaveAnyName) {
    for (const char *name :
         {"ListTypeArtist", "Robert'); DROP TABLE songinfo;--", "../../x", "100%", "_", "\""}) {
        const auto list = manager.addMediaList(QString::fromLatin1(name));
        ASSERT_TRUE(list) << name;
        EXPECT_FALSE(manager.addMediaList(QString::fromLatin1(name)));
        const auto read = manager.userdefinedListByListName(QString::fromLatin1(name));
        ASSERT_TRUE(read) << name;
        EXPECT_EQ(read->listid, list->listid);
        // The kind doesn't follow from the name, not even for ListTypeArtist.
        EXPECT_EQ(read->kind, ListKind::Normal);
        EXPECT_TRUE(manager.renameMediaList(list, QString::fromLatin1(name) + u'\''));
        EXPECT_TRUE(manager.listExist(QString::fromLatin1(name) + u'\''));
    }
    EXPECT_EQ(manager.customLists().size(), 6);
    EXPECT_EQ(manager.mediaLists().size(), 7 + 6);
    // The three songs are still there, so the DROP TABLE in a name stayed mere text.
    EXPECT_EQ(allTitles().size(), 3);
}

TEST_F(Lists, OfTheUserStandInTheOrderOfTheirReading) {
    // Chinese names stand under the first letter of their reading, 时光 under S and 周杰伦 under Z.
    // Shower comes before 时光 all the same, though shiguang would precede it letter by letter. The
    // name with a leading digit comes last.
    const auto sorted = titles({"apple", "Go", "Shower", "时光", "Zebra", "周杰伦", "80s"});
    for (const auto &name : {"Zebra", "80s", "时光", "Go", "周杰伦", "apple", "Shower"})
        ASSERT_TRUE(manager.addMediaList(QString::fromUtf8(name)));
    QStringList names;
    for (const auto &list : manager.customLists())
        names.append(list->listName);
    EXPECT_EQ(names, sorted);
}

TEST_F(Lists, KeepTheirSongsInOrderAndOnce) {
    const auto mine = std::make_shared<ListTypeNormal>(0, "Mine", 0, 0); // has no row yet
    const auto now = QDateTime::currentDateTime();
    // The call fills in the list object with the id of its new row and its count, which is why
    // mine can be used below without being read again.
    ASSERT_TRUE(manager.addMediaItem({song("Beta"), song("alpha")}, mine, {now, now.addSecs(-60)}));
    // Beta is in the list already. Adding it again succeeds but leaves the count at two.
    ASSERT_TRUE(manager.addMediaItem({song("Beta")}, mine));
    EXPECT_GT(mine->listid, 1);
    EXPECT_EQ(mine->itemCount, 2);
    // The latest comes first: Beta was put in at now, alpha a minute earlier.
    EXPECT_EQ(titlesIn(*mine, GroupBy::TimeInserted), titles({"Beta", "alpha"}));

    // Times go with the songs one to one, so two times for one song are refused.
    EXPECT_FALSE(manager.addMediaItem({song("Beta")}, mine, {now, now}));
    EXPECT_FALSE(manager.addMediaItem({song("Beta")}, permanent(PermanentList::AllSong)));

    ASSERT_TRUE(manager.removeMediaItem(song("Beta"), mine));
    EXPECT_EQ(mine->itemCount, 1);
    EXPECT_EQ(allTitles().size(), 3);
    ASSERT_TRUE(manager.copyMediaItemsFromList(*mine, *permanent(PermanentList::Favorite)));
    // The second copy has nothing new to bring and reports failure, while
    // copyGlobalFavoriteToList() below reports success in the same case.
    EXPECT_FALSE(manager.copyMediaItemsFromList(*mine, *permanent(PermanentList::Favorite)));
    EXPECT_TRUE(manager.copyGlobalFavoriteToList(*mine)); // though there is nothing to copy
    ASSERT_TRUE(manager.deleteMediaList(mine));
    EXPECT_EQ(permanent(PermanentList::Favorite)->itemCount, 1);
}

TEST_F(Lists, HoldOnlineSongsForAsLongAsTheyAreIn) {
    const auto favorites = permanent(PermanentList::Favorite);
    const auto mine = manager.addMediaList("Mine");
    const auto streamed = online(77, "Stream");
    ASSERT_TRUE(manager.addMediaItem({streamed, song("alpha")}, favorites));
    ASSERT_TRUE(manager.addMediaItem({streamed}, mine));
    EXPECT_EQ(manager.mediaItemsWithPersistentId(77).size(), 1);
    EXPECT_TRUE(manager.isMediaItemWithPersistentId(77, *mine));
    EXPECT_EQ(allTitles().size(), 3); // the list of all songs leaves it out
    EXPECT_EQ(titlesIn(*favorites), titles({"alpha", "Stream"}));
    favorites->hasOnlyLocal = true;
    EXPECT_EQ(titlesIn(*favorites), titles({"alpha"}));

    ASSERT_TRUE(manager.removeMediaItem(streamed, mine));
    EXPECT_EQ(manager.mediaItemsWithPersistentId(77).size(), 1);
    ASSERT_TRUE(manager.removeMediaItems({streamed, song("alpha")}, favorites));
    // The favourites were the last list to hold the online song, so it leaves the library. alpha
    // comes from a file and stays.
    EXPECT_TRUE(manager.mediaItemsWithPersistentId(77).isEmpty());
    EXPECT_TRUE(song("alpha"));
}

TEST_F(Lists, AreClearedAndFoldersDeletedWithoutHarmToOthers) {
    ASSERT_TRUE(manager.addNewMediaItems(
        {file(create("/Documents/Live/x.mp3"), "in"), file("/Documents/y.mp3", "out")}));
    const ListPtr mine = manager.addMediaList("Cleared");
    const ListPtr favorites = permanent(PermanentList::Favorite);
    for (const auto &list : {mine, favorites})
        ASSERT_TRUE(manager.addMediaItem({song("in"), song("out")}, list));
    ASSERT_TRUE(manager.clearMediaList(mine));
    EXPECT_TRUE(titlesIn(*mine).isEmpty());
    EXPECT_EQ(titlesIn(*favorites), titles({"in", "out"}));

    ASSERT_TRUE(manager.addFolder("/Documents/Live"));
    ASSERT_TRUE(
        manager.deleteFolder(listNamed(contentsOf(PermanentList::UserCreatedFolder), "/Documents/Live")));
    // Deleting the folder takes its song out of the library and so out of the favourites, but the
    // file itself stays on the disk.
    EXPECT_EQ(titlesIn(*favorites), titles({"out"}));
    EXPECT_TRUE(exists("/Documents/Live/x.mp3"));
}

TEST_F(Lists, FollowTheirFoldersWhateverTheNames) {
    // In a plain LIKE pattern the _ would match the X of MyXMusic, and case would not count for
    // my_music. Both neighbours have to stay untouched when My_Music is renamed or deleted.
    ASSERT_TRUE(manager.addNewMediaItems({file("/Documents/My_Music/Ü%/x.mp3", "in"),
                                          file("/Documents/MyXMusic/x.mp3", "out"),
                                          file("/Documents/my_music/x.mp3", "low")}));
    ASSERT_TRUE(manager.addFolder("/Documents/My_Music"));
    const auto path = [&](const char *title) { return song(QString::fromLatin1(title))->contentOfURL(); };
    const ListPtr folder = listNamed(contentsOf(PermanentList::UserCreatedFolder), "/Documents/My_Music");
    ASSERT_TRUE(manager.addMediaItem({song("in")}, permanent(PermanentList::Favorite)));

    ASSERT_TRUE(manager.renameFolder(folder, "/Documents/It's"));
    EXPECT_EQ(path("in"), "/Documents/It's/Ü%/x.mp3");
    EXPECT_EQ(path("out"), "/Documents/MyXMusic/x.mp3");
    EXPECT_EQ(path("low"), "/Documents/my_music/x.mp3");

    // The new folder may have been found before the library hears of its new name.
    ASSERT_TRUE(manager.addNewMediaItem(file("/Documents/Else/Ü%/x.mp3", "in")));
    // The same folder object is renamed a second time, so it must still lead to its folder after
    // the first. Both folders now have Ü%/x.mp3: the two records become one, and the place in the
    // favourites is kept.
    ASSERT_TRUE(manager.renameFolder(folder, "/Documents/Else"));
    EXPECT_EQ(allTitles().filter("in").size(), 1);
    EXPECT_EQ(titlesIn(*permanent(PermanentList::Favorite)), titles({"in"}));

    ASSERT_TRUE(manager.deleteFolderByName("/Documents/Else"));
    EXPECT_FALSE(song("in"));
    EXPECT_TRUE(song("out") && song("low"));
    EXPECT_EQ(permanent(PermanentList::Favorite)->itemCount, 0);

    // The Documents folder itself stays what its list shows.
    ASSERT_TRUE(manager.deleteFolderByName("/Documents"));
    EXPECT_TRUE(allTitles().isEmpty());
    ASSERT_TRUE(manager.addNewMediaItem(file("/Documents/a.mp3", "a")));
    EXPECT_EQ(permanent(PermanentList::DocumentsFolder)->itemCount, 1);
}

TEST_F(Lists, TellWhatRecentlyHappened) {
    const auto old = file("/Documents/old.mp3", "old");
    old->setTimeAdded(QDateTime::currentDateTimeUtc().addDays(-30).addSecs(-1)); // where each has 24 hours
    ASSERT_TRUE(manager.addNewMediaItem(old));
    // The songs of SetUp() come last added first: a.mp3, b.mp3, c.mp3. The old one lies a second
    // beyond thirty days and is left out.
    EXPECT_EQ(titlesIn(ListTypeNormal(ListKind::RecentAdd, 0, 0, 0)), titles({"alpha", "周杰伦", "Beta"}));
    EXPECT_TRUE(titlesIn(ListTypeNormal(ListKind::RecentPlay, 0, 0, 0)).isEmpty());
    // Passing an unchanged record to updateMediaItem() counts as a play, which brings Beta into
    // the list below.
    ASSERT_TRUE(manager.updateMediaItem(song("Beta")));
    EXPECT_EQ(titlesIn(ListTypeNormal(ListKind::RecentPlay, 0, 0, 0)), titles({"Beta"}));
}

} // namespace
