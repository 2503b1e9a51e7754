// ORVAN_RANDOM_FILES="SEED STEPS" makes another and longer walk.
#include "AccountFixture.h"
#include "account/favourites/SongsCollector.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "shell/random/Dice.h"
#include "support/Disk.h"
#include "support/OlderLibrary.h"
#include "support/TaggedSong.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QRegularExpression>
#include <QtEndian>
#include <sys/stat.h>

namespace {

using std::chrono::milliseconds;

// Does to a music folder what people and their programs do, while the library runs and between its starts.
// Each file says in its sound which song it holds and which encoding of it: its version. So one knows which
// versions the lists have to have. The user is logged in, and the service knows some of the songs.
class RandomFiles : public AccountFixture, public testing::WithParamInterface<std::pair<int, int>> {
protected:
    // The order matters: the music folder has to be named before anything is written through at(),
    // and the files of the lists follow while isRunning is false. So the first expectNothingLost()
    // has to start the library, and that start meets all of them at once.
    RandomFiles() {
        name(home.path("music"));
        logIn();
        for (const QString &path : Downloads) {
            // The id goes from the file's name into the song's name, so that onlineIdOf() can read
            // it back from the version: "Download/1001_Morning.mp3" gets the mark
            // "<online-1001|0>".
            const QString song = "online-" + QString::number(onlineIdOf(path));
            writeSong(at(path), {song, "Anna", "First", '<' + song + "|0>"});
            downloaded(Home::documents() + '/' + path, onlineIdOf(path));
        }
        end();
        QDir().mkpath(at("Own"));
        // It has the same bytes as the first download, mark included. Only its path tells the two
        // apart, for which versionIn() adds "own" to the version.
        QFile::copy(at(Downloads.first()), at(OwnCopy));
        QDir().mkpath(away);
        QDir().mkpath(backups);
        for (int folder = 0; folder < 4; ++folder)
            for (int number = 1; number <= 4; ++number) {
                // The files of F3 have neither title nor singer, so their file names count. They
                // are called b to e, while the tagged ones are called 1 to 4; otherwise
                // noteNames() would make kin of all that share a name with an untagged one.
                const bool isTagged = folder != 3;
                write(QString("F%1/%2.mp3").arg(folder).arg(QChar((isTagged ? '0' : 'a') + number)),
                      QString("song-%1-%2").arg(folder).arg(number), isTagged);
            }
        // This version is in two files from the start, which is why `copied` begins with
        // "song-0-1|0".
        QFile::copy(at("F0/1.mp3"), at("F0/Copy.mp3"));
        for (const QString folder : {"F1", "F2"}) // only their names are the same
            writeSong(at(folder + "/Same.mp3"), {"Same", "Anna", "First", "<same-" + folder + "|0>"});
        for (const QString album : {"Live", "Studio"}) {
            write("Albums/" + album + ".mp3", album);
            writeSheet("Albums/" + album);
        }
        // The names have to be keys of `lists`, where the expected contents are kept. The third
        // key, Hearts, is not made here.
        for (const char *list : {"Mine", "Yours"})
            EXPECT_TRUE(library().addMediaList(list));
    }
    ~RandomFiles() override { end(); }

    // The disk

    QString at(const QString &path) const { return root + u'/' + path; }
    // All paths of the test go through `root`, and those of the library through the linked
    // documents. Both have to change together, so no one else sets `root`. The steps that change
    // the folder call end() first.
    void name(const QString &folder) {
        root = folder;
        QDir().mkpath(root);
        EXPECT_TRUE(Home::linkDocuments(root));
    }
    void write(const QString &path, const QString &song, bool isTagged = true, int tags = 0,
               int encoding = 0) {
        // The title ends with the number of the tags and the mark with that of the encoding:
        // "song-1-2" gets the title "song-1-2 0" and the mark "<song-1-2|0>". Without tags both
        // title and singer are empty, but the album stays.
        const auto title = isTagged ? QString("%1 %2").arg(song).arg(tags) : QString();
        writeSong(at(path),
                  {title, isTagged ? singers() : "", "First", QString("<%1|%2>").arg(song).arg(encoding)});
    }
    // Four ways to write the same two singers. Each call throws the dice, so that another call
    // anywhere changes the rest of a walk with the same seed.
    QString singers() { return dice.pick({"Anna/Ben", "Anna, Ben", "Anna Ben", "ANNA & BEN"}); }
    // All encodings of a song last as long, and no two songs do: each a third of a second more.
    int thirdsAdded(const QString &version) {
        // Only what is before the bar counts, so "song-1-2|0" and "song-1-2|flac7" get the same
        // number. A new song gets the count of those known before it: the first download 0, the
        // second 1.
        const QString song = version.section('|', 0, 0);
        if (!lengths.contains(song))
            lengths.insert(song, static_cast<int>(lengths.size()));
        return lengths[song];
    }
    void writeSong(const QString &path, TaggedSong song) {
        // The mark begins with "<", which has to go before the song is looked up, or writeFlac(),
        // which passes the bare version, would get another length for the same song.
        song.track = 1000 + thirdsAdded(song.sound.mid(1)); // of an album on which no title comes twice
        ::writeSong(path, song);
        // The division is one of integers and gives 1333 bytes, so the sixth song, with the number
        // 5, is 6665 bytes longer. Three times the test sound has to be at least as long as the
        // part taken from it, and each new song, also those of takeDiskAway(), asks for 1333 bytes
        // more.
        constexpr int BytesOfAThird = 4000 / 3;
        const int added = thirdsAdded(song.sound.mid(1)) * BytesOfAThird;
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::Append) && // a long song is known by its middle
                    file.write(song.sound.toUtf8() + testSound().repeated(3).first(added)) >= 0);
    }
    void writeFlac(const QString &path, const QString &version) {
        QByteArray file = testSound("flac-mono.flac");
        // In the header of a FLAC file the number of samples has 36 bits: the lower half of the
        // byte before this place and the four bytes from here on. Therefore the byte before is
        // replaced, too, with the upper four bits of the number set to zero.
        constexpr int Samples = 22;
        constexpr int Digest = 26;
        QByteArray samples(4, '\0');
        // A third of a second is 14'700 samples, so the song with the number 5 has 182'800 +
        // 73'500 = 256'300. The number is stored with its highest byte first.
        qToBigEndian<quint32>(182'800 + thirdsAdded(version) * 44'100 / 3, samples.data());
        file.replace(Samples - 1, 1, "\xf0").replace(Samples, 4, samples);
        // The header has a digest of the sound, which would be the same in all files made from
        // this one. The MD5 of the version has just the 16 bytes of that field and differs with
        // each version.
        file.replace(Digest, 16, QCryptographicHash::hash(version.toUtf8(), QCryptographicHash::Md5));
        writeFile(at(path), file + '<' + version.toUtf8() + '>');
    }
    // The sheet belongs to the music file with the same name beside it; the name after FILE plays
    // no part in what versionsOnDisk() expects. The second track begins at two seconds, hence the
    // places that end with "|0" and "|2".
    void writeSheet(const QString &album) const {
        writeFile(at(album) + ".cue", "FILE x.mp3 MP3\nTRACK 1 AUDIO\nTITLE One\nINDEX 1 0:0:0\n"
                                      "TRACK 2 AUDIO\nTITLE Two\nINDEX 1 0:2:0\n");
    }
    QStringList files(const QString &folder, const QStringList &names) const {
        QStringList all;
        for (QDirIterator file(folder, names, QDir::Files, QDirIterator::Subdirectories); file.hasNext();)
            all.append(file.next().mid(folder.size() + 1));
        // A directory lists its files in no certain order. The dice pick by position, so without
        // sorting the same seed could make different walks.
        all.sort();
        return all;
    }
    QStringList music() const { return files(root, {"*.mp3", "*.flac"}); }
    // Albums with sheets, the downloads and the copy of one have steps of their own, which rely on
    // their paths. All other steps choose from what is left, including the songs on the disk.
    QStringList loose() const { return music().filter(QRegularExpression("^(?!Albums|Download|Own)")); }
    QString anySong() { // people stay with the versions of one for a while
        const QStringList songs = loose();
        QStringList same = songs;
        // `latest` is empty at first, so no song fits and the first choice is made among all.
        // Later three of four choices stay with the song of the last one, in whatever versions
        // there are of it.
        same.removeIf([&](const QString &path) { return songOf(versionIn(at(path))) != latest; });
        const QString path = dice.pick(same.isEmpty() || dice.oneIn(4) ? songs : same);
        latest = songOf(versionIn(at(path)));
        return path;
    }
    QString newPath(const QString &old) { // a new name, perhaps in another folder
        // F4 and F5 do not exist at the beginning, and any folder may have got another name since,
        // so the folder is made if need be. As the counter only grows, the new name is free:
        // "F1/2.mp3" may become "F4/n17.mp3".
        const QString folder = dice.oneIn(2) ? QFileInfo(old).path() : QString("F%1").arg(dice.below(6));
        QDir().mkpath(at(folder));
        return QString("%1/n%2.%3").arg(folder).arg(++counter).arg(QFileInfo(old).suffix());
    }
    static QString versionIn(const QString &path) {
        // The first mark in the file counts. Latin-1 makes one character of every byte, so the
        // sound around the mark cannot spoil the reading. "<song-1-2|0>" gives "song-1-2|0"; a
        // file without a mark gives an empty version.
        static const QRegularExpression mark("<([\\w-]+\\|\\w+)>");
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << path.toStdString();
        const QString version = mark.match(QString::fromLatin1(file.readAll())).captured(1);
        return path.endsWith(OwnCopy) ? version + "own" : version; // it never moves
    }
    static int onlineIdOf(const QString &text) { // of a download's name or version
        // "online-1001|0" gives 1001, but "online-1001|0own" gives 0, since the copy is a song of
        // its own that the service does not know. So 0 means for all callers that it is no
        // download.
        static const QRegularExpression number("(?:Download/|online-)(\\d+)(?!.*own)");
        return number.match(text).captured(1).toInt();
    }
    static QString songOf(const QString &version) { // or the track of a sheet
        // The encoding falls out and the track stays: "Live|0#2" becomes "Live#2". Thus the two
        // tracks of a sheet count as different songs, though they share one file.
        const qsizetype track = version.indexOf('#');
        return version.section('|', 0, 0) + (track < 0 ? QString() : version.mid(track));
    }

    // The library

    static ListManager &library() { return ListManager::sharedListManager(); }
    void start() {
        launch();
        SongsSynchronizationManager::sharedSynchronizedManager();
        isRunning = true;
    }
    // It is also called when the library is closed already, as step() may have ended it before a
    // step does so itself. Whoever starts the library or ends it has to keep isRunning right,
    // since wait() and letItLook() go by it.
    void end() {
        crash();
        isRunning = false;
    }
    void wait(milliseconds time) {
        // The clock moves in small steps, and the loop settles after each, so that what one timer
        // starts can set the next one before its time has passed. 500 ms make two turns. While the
        // library is closed, no time passes.
        for (; isRunning && time > milliseconds(0); time -= milliseconds(250)) {
            clock.advance(milliseconds(250));
            RunLoop::settle();
        }
    }
    // The library looks while things are in between.
    void letItLook() {
        if (isRunning)
            return wait(milliseconds(dice.pick({500, 1500, 4000})));
        // The library is closed here. In half of the cases it misses the state in between
        // altogether; in the others it starts, sees it, and is closed again, so that the step goes
        // on as it began.
        if (dice.oneIn(2))
            return;
        start();
        const auto &pass = SongsSynchronizationManager::sharedSynchronizedManager();
        // With INT_MAX only the end of the pass counts. With 3 the library is closed as soon as
        // three files are read, and with 0 without waiting for any. The next start has to cope
        // with a half finished pass.
        const int isEnough = dice.oneIn(2) ? dice.below(10) : INT_MAX; // it may end in the middle
        EXPECT_TRUE(RunLoop::runUntil(
            [&] { return pass.isSynchronizationFinished() || pass.progress().read >= isEnough; }));
        end();
    }

    // Which version each row has to be: by its file and its beginning.
    QMap<QString, QString> versionsOnDisk() const {
        // The keys have the form of placeOf(), the path and the beginning in seconds. Being a QMap
        // it has them sorted, which fault() needs to compare them with the sorted rows.
        QMap<QString, QString> versions;
        for (const QString &path : music()) {
            const QString version = versionIn(at(path));
            // Chopping the suffix leaves the dot, so that "Albums/Live.mp3" leads to
            // "Albums/Live.cue". With that sheet it has two rows: "Albums/Live.mp3|0" with
            // "Live|0#1" and "Albums/Live.mp3|2" with "Live|0#2".
            if (!QFile::exists(at(path).chopped(QFileInfo(path).suffix().size()) + "cue")) {
                versions[path + "|0"] = version;
                continue;
            }
            versions[path + "|0"] = version + "#1";
            versions[path + "|2"] = version + "#2";
        }
        // A deleted track is known by its file and its last two characters, "#1" or "#2". Once the
        // sheet is gone, the version ends otherwise, and the row of the whole file is expected
        // again.
        versions.removeIf([this](const auto &song) {
            return deletedTracks.contains(fileOf(song.key()) + song.value().last(2));
        });
        return versions;
    }
    // The same wherever it moves.
    QString fileOf(const QString &place) const {
        // The number of the inode stays when a file is renamed within its file system, while a
        // copy gets a new one. The file has to exist when this is called.
        struct stat status = {};
        EXPECT_EQ(stat(QFile::encodeName(at(place.section('|', 0, 0))).constData(), &status), 0);
        return QString::number(status.st_ino);
    }
    static QString placeOf(const MediaItem &song) {
        return song.contentOfURL().mid(QStringLiteral("/Documents/").size()) + u'|' +
               QString::number(song.beginPos());
    }
    QList<MediaItemPtr> songsOf(const QString &list) const {
        // An empty name asks for all songs. A list that does not exist gives no songs and no
        // error, so its absence shows only as songs lost.
        const auto found = list.isEmpty() ? library().permanentListByPermanentListType(PermanentList::AllSong)
                                          : library().userdefinedListByListName(list);
        return found ? library().listDataOfMediaList(*found)->mediaCollection() : QList<MediaItemPtr>();
    }
    // One that the service streams while its file is missing is itself.
    static QString versionOf(const MediaItem &song, const QMap<QString, QString> &versions) {
        // A streamed song has no file, so its version is made from its id. For any other row a
        // place that is not on the disk gives an empty version.
        return song.isMusicFromNetwork() ? QString("online-%1|0").arg(song.onlineSongId())
                                         : versions.value(placeOf(song));
    }
    // One may stand for another while that one's file is missing, if they have the same tags or, where one
    // has none, the same file name. And for whom that one stood: they are of one kin.
    QString kinOf(QString name) const {
        // Every name points to another of its kin, and the last one, which points nowhere, stands
        // for all of them. Two names are kin if they lead to the same last one.
        while (kin.contains(name))
            name = kin.value(name);
        return name;
    }
    void unite(const QString &one, const QString &other) {
        // Only the last ones of two different kins are joined. If one were made to point to
        // itself, the loop in kinOf() would not end. Nothing takes a kin apart again, so what is
        // allowed grows during a walk.
        if (kinOf(one) != kinOf(other))
            kin.insert(kinOf(one), kinOf(other));
    }
    // This is what the library may do; hasToStandFor() is the much narrower part that it must do.
    // What lies between the two is accepted either way.
    bool mayStandFor(const QString &version, const QString &missing) const {
        return kinOf(songOf(version)) == kinOf(songOf(missing));
    }
    // The user has deleted it: here, or where it was last.
    bool isDeleted(const QString &missing) const {
        return deletions.value(missing).contains(root) || wasDeletedLast(missing);
    }
    // If it was in another folder since, its copies may still show here what it had.
    bool wasDeletedLast(const QString &missing) const {
        // A version that was not seen in any folder yet has an empty last folder, which is not
        // among the deletions, so it counts as not deleted.
        return deletions.value(missing).contains(lastFolders.value(missing));
    }
    bool hasToStandFor(const QString &version, const QString &missing) const {
        if (copied.contains(missing)) // each of the two may have had other names
            return false;
        if (missing.startsWith("same-")) // names that two have tell nothing
            return formerVersions.value(version) == missing;
        // The same file held both, one after the other, which is the strongest sign. It goes both
        // ways: the new encoding stands for the old one, and a restored old one for the new one,
        // unless the old one has copies.
        if (formerVersions.value(version) == missing ||
            (formerVersions.value(missing) == version && !copied.contains(version)))
            return true;
        // Without a common file the names decide, and only if each version was last seen in
        // exactly one row; two rows might have had different names. An untagged version has an
        // empty title here and one encoded without an album an empty album, and neither obliges
        // anybody.
        const auto names = lastNames.values(version), others = lastNames.values(missing);
        if (songOf(version) != songOf(missing) || names.size() != 1 || others.size() != 1)
            return false;
        const auto [title, album] = names.first();
        const auto [otherTitle, otherAlbum] = others.first();
        return !title.isEmpty() && title == otherTitle && !album.isEmpty() && album == otherAlbum;
    }
    // What a song shows of the kind: an effect or a picture. It begins with the version for which it was
    // chosen.
    QString shown(const QString &kind, const MediaItem &song) const {
        return kind == "effect" ? library().effectDataForSong(song.songId())
                                : library().pictureInfoWithMediaItem(song).value("picid").toString();
    }
    // What the user sees at a file that was encoded anew is what he saw there before.
    QString seenBefore(const QMap<QString, QString> &own, const QString &version,
                       const QSet<QString> &present) const {
        const QString former = formerVersions.value(version);
        // What was there before passes on nothing if it still exists and shows its choice itself,
        // if it has copies, or if the user has deleted it where it was last.
        if (former.isEmpty() || present.contains(former) || copied.contains(former) || wasDeletedLast(former))
            return {};
        // Of several that took its place, one after the other, only the last one shows it.
        const auto isPresent = [&](const QString &heir) { return present.contains(heir); };
        if (std::ranges::count_if(formerVersions.keys(former), isPresent) > 1)
            return {};
        // It goes back from version to version. If a|9 took the place of a|5 and that one of a|0,
        // the choice for a|0 is expected at a|9, unless a|5 had one of its own; even an empty one
        // ends the search. The search comes to an end, as each new version gets a new number and
        // no chain can close.
        return own.contains(former) ? own.value(former) : seenBefore(own, former, present);
    }
    QString faultOfChoices(const MediaItem &song, const QString &version,
                           const QSet<QString> &present) const {
        for (const auto &[kind, own] : choices.asKeyValueRange()) {
            const QString choice = shown(kind, song);
            // A choice is written as give() makes it, "song-1-2|0 31", so the part before the
            // space tells for which version it was made.
            const QString owner = choice.section(' ', 0, 0);
            const QString expected =
                own.contains(version) ? own.value(version) : seenBefore(own, version, present);
            // A choice is lent if it is shown at a version for which none was noted. An empty
            // entry, left by chooseFor(), counts as noted: it neither asks for a choice nor makes
            // the shown one a lent one.
            const bool isLent = !choice.isEmpty() && !own.contains(version);
            // Two things are wrong: an expected choice that is not shown, and a lent one that is
            // out of date or whose owner is present, was deleted last or is not of the same kin.
            // Versions with copies are left out where nobody can tell which of them is meant.
            if ((!expected.isEmpty() && choice != expected && !copied.contains(version)) ||
                (isLent &&
                 ((choice != own.value(owner) && !copied.contains(owner)) || present.contains(owner) ||
                  wasDeletedLast(owner) || !mayStandFor(version, owner))))
                return QString("the %1 of %2 is [%3] in place of [%4]").arg(kind, version, choice, expected);
        }
        return {};
    }
    QSet<QString> thingsShown() const { // by files
        // The lines name places, not versions, so that two looks at the library can be compared as
        // sets. A place without a choice adds no line, and so a later look may show more, but not
        // less.
        QSet<QString> things;
        for (const QString &list : lists.keys())
            for (const auto &song : songsOf(list))
                things.insert(list + " has " + placeOf(*song));
        for (const QString &kind : choices.keys())
            for (const auto &song : songsOf({}))
                if (!shown(kind, *song).isEmpty())
                    things.insert("there is the " + kind + " of " + placeOf(*song));
        return things;
    }
    void noteNames(const QMap<QString, QString> &versions) {
        // Only versions that are present lose their old names and get the present ones below.
        // Those that are missing keep the names under which they were last seen, which
        // hasToStandFor() needs. This also makes it harmless that fault() calls this many times.
        for (const QString &version : versions)
            lastNames.remove(version);
        for (const auto &song : songsOf({})) {
            const QString version = versions.value(placeOf(*song));
            const bool isNamed = !song->artist().isEmpty();
            lastNames.insert(version, isNamed ? std::pair(song->title().toLower(), song->album().toLower())
                                              : std::pair<QString, QString>());
            const QString name = QFileInfo(song->contentOfURL()).completeBaseName();
            // The signs in front keep a title, with "|", and a file name, with "/", apart from
            // songs and from each other. All songs that ever had the same title become kin by
            // this.
            unite(songOf(version), '|' + song->title().toLower());
            songsNamed[name].insert(songOf(version));
            if (!isNamed)
                untagged.insert(name);
        }
        // A file name makes kin only if an untagged file had it at some time, and then of all
        // songs ever seen under it, the tagged ones and the earlier ones, too.
        for (const QString &name : std::as_const(untagged))
            for (const QString &song : std::as_const(songsNamed[name]))
                unite(song, '/' + name);
    }
    // What is wrong in the library; empty when nothing is.
    QString fault() {
        const auto versions = versionsOnDisk();
        const auto read = library().storedFiles().value_or(library::StoredFiles());
        // The rows may look right before a changed file has been read. The change time of the file
        // is compared, as it is new even where a copy or a move has kept the old time of the
        // modification.
        for (const QString &path : music())
            if (read.value("/Documents/" + path).changed <
                QFileInfo(at(path)).metadataChangeTime().toMSecsSinceEpoch())
                return path + " was not read";
        // This is a list and no set, so a place that has two rows is found as well. Only when rows
        // and files agree can the rest go on, because everything below looks up versions by place.
        QStringList places;
        for (const auto &song : songsOf({}))
            places.append(placeOf(*song));
        places.sort();
        if (places != versions.keys())
            return "there are\n" + places.join(u'\n') + "\nin place of\n" + versions.keys().join(u'\n');
        noteNames(versions);
        // Nobody hears which of two copies is missing.
        const QSet<QString> present = QSet<QString>(versions.cbegin(), versions.cend()) - copied;
        for (const auto &song : songsOf({}))
            if (const auto fault = faultOfChoices(*song, versions.value(placeOf(*song)), present);
                !fault.isEmpty())
                return fault;
        for (const auto &[list, own] : lists.asKeyValueRange()) {
            QSet<QString> held;
            for (const auto &song : songsOf(list))
                held.insert(versionOf(*song, versions));
            // First rule: what was put into the list and is certainly here has to be in it.
            if (const auto lost = (own & present) - held; !lost.isEmpty())
                return list + " has lost " + lost.values().join(u' ');
            auto missing = own - present;
            // Second rule: a download whose file is missing stays in its lists, either streamed
            // under its own version or by its copy: for "online-1001|0" that is
            // "online-1001|0own".
            for (const QString &version : std::as_const(missing))
                if (onlineIdOf(version) != 0 && !held.contains(version) && !held.contains(version + "own"))
                    return list + " has neither the song nor the copy of " + version;
            // This has to come before the next check. A version that the user deleted leaves no
            // gap, so nobody may be in the list in its place.
            missing.removeIf([this](const QString &version) { return wasDeletedLast(version); });
            // Third rule: whatever else is in the list needs a missing version of its kin for
            // which it stands.
            for (const QString &version : held - own)
                if (std::none_of(missing.begin(), missing.end(),
                                 [&](const QString &other) { return mayStandFor(version, other); }))
                    return list + " has wrongly " + version;
            // Fourth rule: if somebody on the disk has to stand for a missing version, the list
            // must not be without any of its kin. It is enough that one of the kin is there; it
            // need not be the one that was obliged.
            for (const QString &version : missing - leftAlone)
                if (!isDeleted(version) &&
                    std::any_of(versions.begin(), versions.end(),
                                [&](const QString &other) { return hasToStandFor(other, version); }) &&
                    std::none_of(held.begin(), held.end(),
                                 [&](const QString &other) { return mayStandFor(other, version); }))
                    return list + " has nobody for " + version;
        }
        return {};
    }
    // It checks with assertions that end a function, which work only in one that returns nothing.
    // So the steps, which return their story, use only those that go on.
    void expectNothingLost(const std::string &step) {
        if (!isRunning)
            start();
        writeFile(at("notes.txt"), QByteArray::number(++counter)); // nobody watches the downloads
        mergeFavourites();
        const QStringList versions = versionsOnDisk().values();
        // Once in `copied`, a version stays there, even if one of its files is deleted later,
        // because it remains unknown which of the two the library takes for the first one.
        for (const QString &version : versions) // it may have been in both music folders
            if (versions.count(version) > 1)
                copied.insert(version);
        const auto isRight = [this] {
            // Each look lets half a second pass on the test's clock, so the library gets on with
            // its timers as long as something is still wrong.
            clock.advance(milliseconds(500));
            return fault().isEmpty();
        };
        if (!RunLoop::runUntil(isRight) || !RunLoop::settle())
            FAIL() << fault().toStdString() << "\nafter" << log << "\n" << step;
        // A second merge must not change anything. The wait then gives later passes twelve turns
        // of the clock to spoil a state that was right.
        mergeFavourites();
        wait(milliseconds(3000)); // it has to stay so
        ASSERT_EQ(fault().toStdString(), "") << "later, after" << log << "\n" << step;
        log += "\n" + step;
        // Only after a check without faults is it noted what is here now. A version that has come
        // back is no longer deleted in this folder, and takeOff() may deal with it again, unless
        // it has copies.
        for (const QString &version : versionsOnDisk()) {
            deletions[version].remove(root);
            lastFolders[version] = root;
            if (!copied.contains(version))
                leftAlone.remove(version);
        }
    }
    void mergeFavourites() {
        pull();
        merge();
        auto &hearts = lists[Hearts];
        // The service decides about the downloads, so their hearts are taken from the account's
        // favourites each time. Songs without an id, the copy of the first download among them,
        // keep what the steps have put there.
        hearts.removeIf([](const QString &version) { return onlineIdOf(version) != 0; });
        for (const int id : std::as_const(anna().favourites))
            hearts.insert(QString("online-%1|0").arg(id));
    }

    // What people do

    std::string choose() { // the lists themselves change, too
        const auto versions = versionsOnDisk();
        auto songs = songsOf({});
        const QString place = anySong() + "|0";
        // Three of four times it is the song that the other steps are busy with; otherwise any
        // row, so the downloads and the tracks of sheets get their turn here, too.
        if (versions.contains(place) && !dice.oneIn(4))
            songs.removeIf([&](const MediaItemPtr &song) { return placeOf(*song) != place; });
        const auto song = dice.pick(songs);
        const QString version = versions.value(placeOf(*song));
        const QString name = dice.pick(lists.keys());
        const ListPtr list = library().userdefinedListByListName(name);
        if (dice.oneIn(2))
            return chooseFor(song, version);
        // The hearts of downloads follow the favourites of the service, and the next
        // mergeFavourites() would undo a change made only in `lists`. So the change is made there.
        if (name == Hearts && song->onlineSongId() != 0)
            return changeElsewhere();
        if (library().isMediaItem(*song, *list))
            return takeOff(version, name);
        // Who changes his mind may have it back in a missing one, too.
        if (std::ranges::any_of(takenOff[name], [&](auto &other) { return mayStandFor(version, other); }))
            return "nothing";
        EXPECT_TRUE(library().addMediaItem({song}, list));
        lists[name].insert(version);
        return "puts " + version.toStdString() + " into " + name.toStdString();
    }
    std::string chooseFor(const MediaItemPtr &song, const QString &version) {
        auto &effects = choices["effect"];
        if (const QString effect = shown("effect", *song); !effect.isEmpty() && dice.oneIn(3)) {
            // The effect shown may be lent by another version. It has to go from its owner, or the
            // owner would be expected to show it when it comes back.
            effects.removeIf([&](const auto &own) { return own.value() == effect; });
            EXPECT_TRUE(library().unbindSongEffect(song->songId()));
            EXPECT_EQ(shown("effect", *song), QString());
            effects[version] = QString(); // nor does he want the one that he has seen there before
            return "takes " + effect.toStdString() + " off " + version.toStdString();
        }
        return give(dice.pick(choices.keys()), song, version);
    }
    std::string give(const QString &kind, const MediaItemPtr &song, const QString &version) {
        // The version in front names the owner, and the number makes each choice unlike all
        // others, even a second one for the same version: "song-1-2|0 31".
        const QString choice = version + ' ' + QString::number(++counter);
        choices[kind][version] = choice;
        EXPECT_TRUE(kind == "effect" ? library().bindSong(song->songId(), choice)
                                     : library().setPictureInfo({{{}, choice}}, {song}));
        return "chooses the " + (kind + ' ' + choice).toStdString();
    }
    // It goes for all that the user sees as this song.
    std::string takeOff(const QString &version, const QString &name) {
        const auto isTheSong = [&](const QString &other) { return mayStandFor(version, other); };
        const auto isAnother = [&](const QString &other) { // what was deleted with others keeps its lists
            return isTheSong(other) &&
                   (leftAlone.contains(other) || (other != version && !hasToStandFor(version, other)));
        };
        const auto present = versionsOnDisk().values();
        // If several of the kin are on the disk, or the list has one for which this one need not
        // stand, it is open what the user would see afterwards. Then nothing is done rather than
        // guess.
        if (std::count_if(present.begin(), present.end(), isTheSong) > 1 ||
            std::any_of(lists[name].begin(), lists[name].end(), isAnother))
            return "nothing";
        for (const auto &song : songsOf(name))
            if (versionsOnDisk().value(placeOf(*song)) == version)
                library().removeMediaItem(song, library().userdefinedListByListName(name));
        lists[name].remove(version);
        // The versions that this one has stood for leave the list with it, and takenOff keeps them
        // so that choose() does not put their kin back. The loop goes over a copy, as it removes
        // from the set itself.
        for (const QString &other : lists[name].values())
            if (isTheSong(other) && lists[name].remove(other))
                takenOff[name].insert(other);
        return "takes " + version.toStdString() + " out of " + name.toStdString();
    }
    std::string changeElsewhere() {
        const int id = onlineIdOf(dice.pick(Downloads));
        // Only the account of the service is changed here. The library hears of it when
        // expectNothingLost() pulls the favourites.
        const bool isOff = anna().favourites.removeAll(id) > 0;
        if (isOff)
            lastFolders.remove(QString("online-%1|0").arg(id)); // one without a file was last in none
        else
            anna().favourites.prepend(id);
        return "another device " + std::string(isOff ? "takes the heart off " : "hearts ") +
               std::to_string(id);
    }
    std::string handleDownloads() { // and the copy of one
        const QString path = dice.pick(Downloads + QStringList(OwnCopy));
        const QString kept = home.path("kept/" + path);
        QDir().mkpath(QFileInfo(kept).path());
        if (!QFile::exists(at(path))) {
            QFile::copy(kept, at(path));
            return "brings back " + path.toStdString();
        }
        // Neither rename() nor copy() of QFile writes over an existing file, so what was kept
        // earlier has to go first.
        QFile::remove(kept);
        if (dice.oneIn(2)) {
            QFile::rename(at(path), kept);
            letItLook();
            return "takes away " + path.toStdString();
        }
        QFile::copy(at(path), kept);
        return deleteHere(path);
    }
    std::string deleteHere(const QString &path) {
        return deleteHere(library().mediaItemsWithFilePath("/Documents/" + path), versionIn(at(path)));
    }
    std::string deleteHere(const MediaItemPtr &song, const QString &version) {
        // With two copies of a version it would be unknown afterwards whether it is deleted or
        // still here.
        if (!song || copied.contains(version))
            return "nothing";
        // Those for whom it has stood are deleted with it. Nobody sees who they were.
        for (const auto &own : std::as_const(lists))
            for (const QString &missing : own)
                if (mayStandFor(version, missing))
                    leftAlone.insert(missing);
        deletions[version].insert(root);
        EXPECT_TRUE(library().deleteSongFileByMediaItemOrPath({song}));
        return "deletes " + version.toStdString();
    }
    std::string deleteTrack() { // its file stays with the other one
        const auto versions = versionsOnDisk();
        auto songs = songsOf({});
        // Only files with both rows are left, so one of the two tracks stays and keeps the file.
        // fileOf() needs that file after the deletion.
        songs.removeIf([&](const MediaItemPtr &song) {
            const QString place = placeOf(*song), path = place.section('|', 0, 0);
            return !versions.contains(path + "|0") || !versions.contains(path + "|2");
        });
        if (songs.isEmpty())
            return "nothing";
        const MediaItemPtr song = dice.pick(songs);
        const QString place = placeOf(*song), version = versions.value(place);
        const std::string told = deleteHere(song, version);
        if (told != "nothing")
            deletedTracks.insert(fileOf(place) + version.last(2));
        return told;
    }
    std::string deleteAny() {
        if (loose().size() < 12)
            return "nothing";
        const QString path = anySong();
        // The copy has to be made before the deletion. bringBack() may return it later, with the
        // same version, and expectNothingLost() then forgets that it was deleted.
        if (dice.oneIn(2)) // it will be taken out of the trash again
            QFile::copy(at(path), away + QString("/%1.%2").arg(++counter).arg(QFileInfo(path).suffix()));
        return deleteHere(path);
    }
    std::string goToTheOtherFolder() {
        if (otherRoot.isEmpty())
            return "nothing";
        end();
        // The present folder is stored as the one to go back to before name() replaces `root`, so
        // that this step can be made again and again between the two.
        const QString other = std::exchange(otherRoot, root);
        name(other);
        formerVersions.clear(); // other files have the same names there
        return "goes back to the other folder";
    }
    std::string rename() {
        const QString from = anySong(), to = newPath(from);
        QFile::rename(at(from), at(to));
        return "renames " + (from + " to " + to).toStdString();
    }
    std::string renameFolderTwice() {
        const QString folder = QFileInfo(anySong()).path();
        QDir().rename(at(folder), at("between"));
        letItLook();
        QDir().rename(at("between"), at(folder + 'x'));
        return "renames twice " + folder.toStdString();
    }
    std::string sort() {
        std::string told = "sorts";
        for (int count = 2 + dice.below(3); count > 0; --count) {
            told += ' ' + rename();
            writeFile(at("F1/notes.txt"), QByteArray::number(++counter));
            // A running library sees the folder half sorted, after each of the two to four
            // renamings. While it is closed this does nothing, and it finds them all at its next
            // start.
            wait(milliseconds(500));
        }
        return told;
    }
    std::string takeAway() {
        if (loose().size() < 5)
            return "nothing";
        const QString from = anySong();
        QFile::rename(at(from), away + QString("/%1.%2").arg(++counter).arg(QFileInfo(from).suffix()));
        letItLook();
        return "takes away " + from.toStdString();
    }
    std::string bringBack() {
        const auto gone = files(away, {"*"});
        if (gone.isEmpty())
            return "nothing";
        const QString from = dice.pick(gone), to = newPath(from);
        QFile::rename(away + u'/' + from, at(to));
        return "brings back " + to.toStdString();
    }
    std::string writeAnew() {
        const QString path = anySong();
        QFile file(at(path));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        const QByteArray bytes = file.readAll();
        // The same bytes come back under the same name, so the version stays. In between the file
        // is missing, and the library may already have looked for somebody to stand for it.
        file.remove();
        letItLook();
        writeFile(at(path), bytes);
        return "writes anew " + path.toStdString();
    }
    std::string copyFirst() {
        const QString from = anySong(), to = newPath(from);
        QFile::copy(at(from), at(to));
        // While both files exist, the library may learn of the second one as a copy. Then the
        // first one goes, and the second has to take over everything that belongs to the song.
        letItLook();
        QFile::remove(at(from));
        const QString version = versionIn(at(to));
        movedAsCopy.insert(version);
        // The first one may still be there, or whoever took its place once stands for it again.
        if (!otherRoot.isEmpty() || formerVersions.values().contains(version))
            copied.insert(version);
        return "copies, then deletes " + (from + ' ' + to).toStdString();
    }
    std::string encodeAnew() {
        const QString path = anySong();
        const QString former = versionIn(at(path)), song = songOf(former);
        // The tags have to be read before the file is written over, as the new encoding takes them
        // from here.
        const auto before = ConcreteMediaItem::concreteMediaItemWithFilePath(at(path), {});
        QFile::copy(at(path), backups + QString("/%1.%2").arg(++counter).arg(QFileInfo(path).suffix()));
        const auto encode = [&](const QString &newPath) {
            const bool areSeveral = before->artist().contains("Ben", Qt::CaseInsensitive);
            // An untagged file stays untagged, whatever title the library shows for it. For two
            // singers another spelling may be chosen, and the number at the end of the mark makes
            // it a version of its own.
            TaggedSong tags{before->artist().isEmpty() ? QString() : before->title(),
                            areSeveral ? singers() : before->artist(), before->album(),
                            QString("<%1|%2>").arg(song).arg(++counter)};
            // In capitals and without an album, the names are no longer enough for
            // hasToStandFor(), so only the same file or nothing obliges this version.
            if (dice.oneIn(3)) // some encoders write tags their own way
                tags = {tags.title.toUpper(), tags.artist.toUpper(), {}, tags.sound};
            if (dice.oneIn(3)) { // and others none: the user does it once the old file is gone
                writeSong(at(newPath), {{}, {}, {}, tags.sound});
                letItLook();
                if (newPath != path)
                    QFile::remove(at(path));
                letItLook();
            }
            writeSong(at(newPath), tags);
        };
        // A FLAC file goes straight to the last case, without throwing the dice. The first two
        // would be wrong for it: one writes a FLAC file beside an MP3, and the other writes an MP3
        // under the old name.
        switch (path.endsWith("flac") ? 2 : dice.below(3)) {
        case 0:
            writeFlac(path.chopped(3) + "flac", song + QString("|flac%1").arg(++counter));
            letItLook();
            QFile::remove(at(path));
            return "has a better file beside " + path.toStdString();
        case 1:
            encode(path);
            // Only here is the former version noted, as only here does the new encoding stand in
            // the same file. In the other two cases nothing but the names connects them.
            formerVersions.insert(versionIn(at(path)), former);
            return "has a better file at " + path.toStdString();
        default:
            const QString other = newPath(path).section('.', 0, 0) + ".mp3";
            encode(other);
            return "has another file of " + (path + " at " + other).toStdString();
        }
    }
    // The file stays that song, though its names may have been corrected, too.
    std::string normalise() {
        const QString path = anySong(), former = versionIn(at(path));
        const QString version = songOf(former) + QString("|%1").arg(++counter);
        const auto before = ConcreteMediaItem::concreteMediaItemWithFilePath(at(path), {});
        QFile::copy(at(path), backups + QString("/%1.%2").arg(++counter).arg(QFileInfo(path).suffix()));
        TaggedSong tags{{}, {}, before->album(), '<' + version + '>'};
        // In half of the cases the names stay, in the others they become "Correct ..." by "Berta".
        // As the former version is noted below, the song has to keep its lists and choices even
        // then.
        if (!before->artist().isEmpty())
            std::tie(tags.title, tags.artist) = dice.oneIn(2) ? std::pair(before->title(), before->artist())
                                                              : std::pair("Correct " + version, "Berta");
        path.endsWith("flac") ? writeFlac(path, version) : writeSong(at(path), tags);
        formerVersions.insert(version, former);
        return "normalises " + path.toStdString();
    }
    // The user sees on his songs what he saw before it came.
    std::string tryBackup() {
        const auto kept = files(backups, {"*"});
        if (kept.isEmpty())
            return "nothing";
        const QString backup = backups + u'/' + dice.pick(kept), version = versionIn(backup);
        // The version has to be new to the disk and without doubt as to what belongs to it. One
        // that is here, was deleted or has been copied would change more than its own coming and
        // going.
        if (versionsOnDisk().values().contains(version) || isDeleted(version) || copied.contains(version) ||
            movedAsCopy.contains(version))
            return "nothing";
        if (!isRunning)
            start();
        const auto before = thingsShown();
        const QString path = newPath(QFileInfo(backup).fileName());
        QFile::copy(backup, at(path));
        // The whole check runs while the backup is there, and by its end the library has made the
        // backup a song with all that belongs to it. Only then is it taken away again.
        expectNothingLost("gets a backup of " + version.toStdString() + " at " + path.toStdString());
        QFile::remove(at(path));
        const auto isAsBefore = [&] {
            clock.advance(milliseconds(500));
            // All that was shown before has to come back; more than that is allowed. The loop
            // needs this look more than once, as the library sees the loss only after some time.
            return thingsShown().contains(before);
        };
        EXPECT_TRUE(RunLoop::runUntil(isAsBefore))
            << (before - thingsShown()).values().join(u'\n').toStdString() << "\nafter" << log;
        return "loses the backup again";
    }
    std::string restoreBackup() {
        const QString path = anySong(), present = versionIn(at(path));
        auto kept = files(backups, {"*." + QFileInfo(path).suffix()});
        const QStringList versions = versionsOnDisk().values();
        // Only another version of the same song may come over the file, and only if it is in no
        // other file, was not deleted and has no copies.
        kept.removeIf([&](const QString &name) {
            const QString version = versionIn(backups + u'/' + name);
            return songOf(version) != songOf(present) || versions.contains(version) || isDeleted(version) ||
                   copied.contains(version) || movedAsCopy.contains(version);
        });
        if (kept.isEmpty() || copied.contains(present))
            return "nothing";
        const QString backup = backups + u'/' + dice.pick(kept);
        QFile::remove(at(path));
        QFile::copy(backup, at(path));
        return "restores " + versionIn(backup).toStdString() + " over " + path.toStdString();
    }
    std::string throwAway() {
        if (loose().size() < 12)
            return "nothing";
        const QString path = anySong();
        // The library is not told, other than in deleteAny(). So nothing is noted as deleted, and
        // the song counts as missing: others may or must stand for it in its lists.
        QFile::remove(at(path));
        return "throws away " + path.toStdString();
    }
    std::string tag() {
        const QString from = anySong(), to = dice.oneIn(2) ? newPath(from) : from;
        if (from.endsWith("flac"))
            return "nothing";
        QFile file(at(from));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        // The mark is taken with its brackets and written unchanged, so only the tags and perhaps
        // the place are new. It is still the same version, which has to keep its lists under a
        // wholly different title.
        const QString mark =
            QRegularExpression("<[\\w|-]+>").match(QString::fromLatin1(file.readAll())).captured();
        file.remove();
        writeSong(at(to), {"Title " + QString::number(++counter), "Berta", "Second", mark});
        return "tags " + (from + " as " + to).toStdString();
    }
    std::string swap() {
        const QString one = anySong(), other = anySong();
        // With different suffixes each file would have the name of the other format after the
        // exchange.
        if (one == other || QFileInfo(one).suffix() != QFileInfo(other).suffix())
            return "nothing";
        // The third name is needed as rename() does not write over a file. Its suffix keeps the
        // file out of music().
        QFile::rename(at(one), at("between.tmp"));
        QFile::rename(at(other), at(one));
        QFile::rename(at("between.tmp"), at(other));
        return "swaps " + (one + " and " + other).toStdString();
    }
    std::string renumber() {
        const QString folder = QFileInfo(anySong()).path();
        const auto numbered = files(at(folder), {"?.*"});
        // It goes from the last one to the first, so that each next name is free: 4 becomes 5
        // before 3 becomes 4. Afterwards most names belong to another song than before. Only names
        // of one character take part.
        for (auto name = numbered.crbegin(); name != numbered.crend(); ++name)
            QFile::rename(at(folder + u'/' + *name),
                          at(folder + u'/' + QChar(name->front().unicode() + 1) + name->mid(1)));
        return "renumbers " + folder.toStdString();
    }
    std::string handleSheets() {
        const QString album = "Albums/" + dice.pick(files(at("Albums"), {"*.mp3"})).chopped(4);
        const QString newName = QString("Albums/a%1").arg(++counter);
        const bool hasSheet = QFile::exists(at(album) + ".cue");
        switch (dice.below(3)) {
        case 0:
            // The sheet goes first, so that in between the music file stands without it and the
            // library may see one row instead of two.
            if (hasSheet)
                QFile::rename(at(album) + ".cue", at(newName) + ".cue");
            letItLook();
            QFile::rename(at(album) + ".mp3", at(newName) + ".mp3");
            break;
        case 1:
            QFile::remove(at(album) + ".cue");
            letItLook();
            writeSheet(album);
            break;
        default:
            // This one changes the number of rows for good: without a sheet it gets one, and with
            // a sheet it loses it.
            hasSheet ? void(QFile::remove(at(album) + ".cue")) : writeSheet(album);
        }
        return "handles the sheet of " + album.toStdString();
    }
    std::string nameAnotherFolder() {
        end();
        const QString former = root, next = home.path(QString("music%1").arg(++counter));
        const bool isCopied = dice.oneIn(2);
        if (isCopied) { // as "cp" does: with new times, or as "cp -a"
            const bool keepsTimes = dice.oneIn(2);
            for (const QString &path : files(former, {"*"})) {
                QDir().mkpath(QFileInfo(next + u'/' + path).path());
                QFile copy(next + u'/' + path);
                EXPECT_TRUE(QFile::copy(former + u'/' + path, copy.fileName()));
                // The time can only be set on an open file. A copy then looks as old as the
                // original, though it is another file.
                if (keepsTimes && copy.open(QIODevice::ReadWrite))
                    copy.setFileTime(QFileInfo(former + u'/' + path).lastModified(),
                                     QFileDevice::FileModificationTime);
            }
            name(next);
            // The old folder stays whole, so there is a way back to it. With the disk in it there
            // is none.
            otherRoot = disk.isIn(former + '/' + diskFolder) ? QString() : former;
        } else { // first the empty folder, then the songs
            name(next);
            // The library may start with an empty folder here and must not take all songs for
            // deleted. The empty folder then makes room for the real one.
            letItLook();
            QDir(next).removeRecursively();
            const bool hasDisk = disk.isIn(former + '/' + diskFolder);
            // The disk has to be out before the folder above it is moved, and it is put in again
            // at the new place only if it was in before.
            disk.takeAway();
            EXPECT_TRUE(QDir().rename(former, next) && (!hasDisk || disk.putIn(next + '/' + diskFolder)));
        }
        return isCopied ? "names a copy" : "names another folder and moves all there";
    }
    std::string putDiskIn() {
        // There is only one disk, which now belongs to this folder, so the way back to the other
        // one is given up.
        otherRoot.clear();
        diskFolder = QString("Disk%1").arg(++counter);
        QDir().mkpath(at(diskFolder));
        if (!disk.putIn(at(diskFolder)))
            return "nothing";
        // What an earlier step left on the disk is removed, so the three songs moved there are the
        // only ones on it.
        for (const QString &former : files(at(diskFolder), {"*"}))
            QFile::remove(at(diskFolder + '/' + former));
        std::string told = "puts a disk in with";
        for (int count = 3; count > 0; --count) {
            const QString song = anySong();
            const QString there =
                QString("%1/%2.%3").arg(diskFolder).arg(++counter).arg(QFileInfo(song).suffix());
            QFile::rename(at(song), at(there));
            told += ' ' + (song + " as " + there).toStdString();
        }
        return told;
    }
    std::string takeDiskAway() {
        if (!disk.isIn(at(diskFolder)))
            return putDiskIn();
        const auto songsThere = [this] {
            QSet<QString> songs;
            for (const auto &song : songsOf({}))
                if (const QString place = placeOf(*song); place.startsWith(diskFolder + '/'))
                    songs.insert(place);
            return songs;
        };
        // The songs of the disk have to keep their rows while it is out, even when a new song
        // appears in the folder where it was. That must not look as if the disk had been emptied.
        const auto before = songsThere();
        disk.takeAway();
        letItLook();
        const QString name = QString("new-%1").arg(++counter);
        write(diskFolder + '/' + name + ".mp3", name);
        letItLook();
        EXPECT_TRUE(songsThere().contains(before)) << log;
        EXPECT_TRUE(disk.putIn(at(diskFolder)));
        return "takes the disk away for a while";
    }
    std::string startWithoutTheFolder() {
        end();
        // A start without the music folder must not cost any song its lists. The next check shows
        // whether it did, since the folder is back by then.
        QDir().rename(root, root + "-away");
        letItLook();
        QDir().rename(root + "-away", root);
        return "has the disk away";
    }
    std::string installTheNewVersion() { // the old one didn't know how songs sound
        const QStringList copies = Downloads + QStringList(OwnCopy);
        // Nothing may be missing, since the expected lists are made anew from the rows there are.
        // What is away would otherwise return without anybody knowing its lists.
        const bool isAnyAway =
            std::ranges::any_of(copies, [&](auto &path) { return !QFile::exists(at(path)); });
        if (isAnyAway || !files(away, {"*"}).isEmpty() || !deletedTracks.isEmpty())
            return "nothing";
        end();
        const auto versions = versionsOnDisk(); // nor did it keep any others, or who they were
        formerVersions.clear();
        // From here on counts what the library holds now, streamed songs included. Those that
        // stood for others become the owners of their places in the lists.
        for (const auto &[list, own] : lists.asKeyValueRange()) {
            own.clear();
            for (const auto &song : songsOf(list))
                own.insert(versionOf(*song, versions));
        }
        for (const QString &kind : choices.keys()) {
            choices[kind].clear();
            for (const auto &song : songsOf({}))
                if (!shown(kind, *song).isEmpty())
                    give(kind, song, versions.value(placeOf(*song)));
        }
        end(); // it has been read just now
        makeOlder(home.path("Library/ORVAN/ratb"),
                  "DROP TABLE song_sound; DROP TABLE shelved_lately; DROP VIEW loan; DROP TABLE heir;"
                  "DROP TABLE stand_in;"
                  "DELETE FROM shelved_file; DELETE FROM shelved_songinfo; DELETE FROM shelved_songinlist;"
                  "DELETE FROM shelved_songpic");
        return "installs the new version";
    }

    std::string step() {
        struct Step {
            std::string (RandomFiles::*make)();
            double weight;
        };
        static constexpr Step Steps[] = {{&RandomFiles::choose, 10},
                                         {&RandomFiles::changeElsewhere, 1},
                                         {&RandomFiles::handleDownloads, 4},
                                         {&RandomFiles::deleteAny, 3},
                                         {&RandomFiles::deleteTrack, 1},
                                         {&RandomFiles::goToTheOtherFolder, 3},
                                         {&RandomFiles::rename, 2},
                                         {&RandomFiles::renameFolderTwice, 1},
                                         {&RandomFiles::sort, 2},
                                         {&RandomFiles::takeAway, 2},
                                         {&RandomFiles::bringBack, 2},
                                         {&RandomFiles::writeAnew, 2},
                                         {&RandomFiles::copyFirst, 2},
                                         {&RandomFiles::encodeAnew, 6},
                                         {&RandomFiles::normalise, 3},
                                         {&RandomFiles::tryBackup, 3},
                                         {&RandomFiles::restoreBackup, 3},
                                         {&RandomFiles::throwAway, 2},
                                         {&RandomFiles::tag, 2},
                                         {&RandomFiles::swap, 2},
                                         {&RandomFiles::renumber, 2},
                                         {&RandomFiles::handleSheets, 3},
                                         {&RandomFiles::nameAnotherFolder, 1},
                                         {&RandomFiles::takeDiskAway, 2},
                                         {&RandomFiles::startWithoutTheFolder, 1},
                                         {&RandomFiles::installTheNewVersion, 1}};
        // The weights are shares of 66, so choose(), with 10, comes about every seventh time and
        // each step with a 1 once in 66.
        const auto make = dice.pickWeighted(Steps).make;
        // The library runs when a step begins, as the check before has left it so. Half of the
        // steps, other than choose(), find it closed, and the next check starts it again.
        if (make != &RandomFiles::choose && dice.oneIn(2))
            end();
        // Of two files of one name, one would pass for a version of the other.
        for (const QString &path : music().filter(".flac"))
            if (QFile::exists(at(path.chopped(4) + "mp3")))
                QFile::rename(at(path), at(newPath(path)));
        return (isRunning ? "" : "while closed: ") + (this->*make)();
    }

    // All chance comes from here, so the seed repeats a walk as long as the throws are made in the
    // same order.
    Dice dice{static_cast<unsigned>(GetParam().first)};
    const QString away = home.path("away"), backups = home.path("backups");
    inline static const QStringList Downloads{"Download/1001_Morning.mp3", "Download/1002_Evening.mp3"};
    inline static const QString OwnCopy = "Own/Morning.mp3"; // of the first
    // It has to be declared before `lists`, which uses it as a key when it is made.
    const QString Hearts = "Orvan42";
    Disk disk;
    QString diskFolder;
    QString root;
    QString otherRoot; // to which it may go back
    QString latest;    // song
    QHash<QString, int> lengths;
    // It only grows and serves names of files, encodings and choices alike, so none of these meets
    // an earlier one.
    int counter = 0;
    bool isRunning = false;
    // What each list is expected to hold, by versions. It is a QMap, as the dice pick from its
    // keys, which have to come in the same order in each run; so is `choices`.
    QMap<QString, QSet<QString>> lists{{"Mine", {}}, {"Yours", {}}, {Hearts, {}}};
    QHash<QString, QSet<QString>> takenOff;  // lists, with the version that was seen there
    QHash<QString, QSet<QString>> deletions; // of versions, with the music folders
    QHash<QString, QString> lastFolders;     // where they were last
    QSet<QString> leftAlone;                 // maybe deleted with others
    QSet<QString> deletedTracks;             // each by its file
    // An empty choice means that the user took the effect off, which is not the same as no entry:
    // without one, seenBefore() looks for an older choice.
    QMap<QString, QMap<QString, QString>> choices{{"effect", {}}, {"picture", {}}}; // of versions, by kind
    // From the new version to the one before it, so a file that was encoded several times makes a
    // chain.
    QHash<QString, QString> formerVersions; // that stood in the same file
    QSet<QString> copied{"song-0-1|0"};
    QSet<QString> movedAsCopy;                                  // a backup may be either of the two
    QMultiHash<QString, std::pair<QString, QString>> lastNames; // of each version
    QHash<QString, QString> kin;                                // of songs, titles and names of files
    QHash<QString, QSet<QString>> songsNamed;                   // by names of files
    QSet<QString> untagged;                                     // names of files
    std::string log;
};

// The seed and the number of steps.
std::vector<std::pair<int, int>> walks() {
    const auto chosen = qEnvironmentVariable("ORVAN_RANDOM_FILES").split(u' ', Qt::SkipEmptyParts);
    // "7 200" makes one walk of 200 steps with the seed 7. Anything but two parts gives the four
    // usual walks, and a part that is not a number counts as 0.
    if (chosen.size() == 2)
        return {{chosen[0].toInt(), chosen[1].toInt()}};
    return {{1, 25}, {2, 25}, {3, 25}, {4, 25}};
}
INSTANTIATE_TEST_SUITE_P(Walk, RandomFiles, testing::ValuesIn(walks()));

TEST_P(RandomFiles, LeaveEachSongExactlyItsLists) {
    expectNothingLost("the beginning");
    // These choices fill the lists before anything happens to the files. They are not checked one
    // by one; the first step is followed by a check that covers them all.
    for (int i = 0; i < 12; ++i)
        choose();
    // A failed assertion only leaves expectNothingLost(), not this loop. Without asking for it
    // here, the walk would go on from a state that is already wrong.
    for (int steps = GetParam().second; steps > 0 && !HasFatalFailure(); --steps)
        expectNothingLost(step());
}

} // namespace
