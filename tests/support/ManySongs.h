/*
 * Makes a large library out of a random generator with a fixed seed, so names and paths are the
 * same on each call. addManySongs puts these songs into the database the slow way once, keeps a
 * copy of the file, and later calls in the same program start from that copy. The storage folders
 * are set up first, and the database file is put in place before the library is told to open it.
 */
#pragma once

#include "foundation/storage/StorageRoots.h"
#include "library/lists/ListManager.h"
#include "platform/core/UserDefaults.h"

#include <QFileInfo>
#include <QTemporaryDir>
#include <random>

// 50,000 songs with names of the usual length: 2,500 artists with two albums each, in 500 folders; every
// third name is Chinese.
inline QList<MediaItemPtr> manySongs() {
    // The names depend on the order of the draws: one more or one fewer changes all that come
    // after it.
    std::mt19937 random{1};
    const auto name = [&random](int words) -> QString {
        static const QStringList latin =
            QStringLiteral("Love Night The of River Blue Dance heart Summer Rain Road Little Golden You Me "
                           "Never Again Fire Light Moon Paris City Train Home")
                .split(u' ');
        static const QStringList chinese =
            QStringLiteral("月 亮 代 表 我 的 心 夜 来 香 甜 蜜 小 城 故 事 多 晴 天 稻").split(u' ');
        // Drawn once a name, so that the two languages never mix within one.
        const bool isChinese = random() % 3 == 0;
        const QStringList &parts = isChinese ? chinese : latin;
        QStringList text;
        for (int word = 0; word < words; ++word)
            text.append(parts[static_cast<qsizetype>(random() % static_cast<size_t>(parts.size()))]);
        return text.join(isChinese ? QString() : QStringLiteral(" ")) + QString::number(random() % 100);
    };
    QList<MediaItemPtr> songs;
    for (int artist = 0; artist < 2500; ++artist) {
        const auto artistName = name(2);
        const QString albums[] = {name(3), name(3)};
        for (int number = 0; number < 20; ++number) {
            const auto song = std::make_shared<ConcreteMediaItem>();
            const auto title = name(3);
            // Numbers 0 to 9 go to the first album and 10 to 19 to the second; number 13 becomes
            // its track 4.
            song->setItemWithId(0, LocationType::HomeRelative, title, artistName, albums[number / 10]);
            // Five artists share a folder, which makes 100 songs in each.
            song->setFilePath(
                QStringLiteral("/Documents/%1/%2 %3.mp3").arg(artist / 5).arg(number).arg(title));
            song->setPersistentID(0);
            song->setDuration(240);
            song->setTrack(number % 10 + 1);
            song->setTimeAdded(QDateTime::currentDateTime());
            song->setTimeModified(QDateTime::currentDateTime());
            songs.append(song);
        }
    }
    return songs;
}

// For a library that hasn't been opened yet. They have no files, so Documents passes for a folder whose disk
// isn't mounted.
inline void addManySongs() {
    setupStorageDirectories();
    UserDefaults::setValue(
        QStringLiteral("DocumentsDisks"),
        QVariantMap{{QStringLiteral("/Documents"), QFileInfo(documentsDirectoryPath()).canonicalFilePath()}});
    auto &library = ListManager::sharedListManager();
    const QString database = dataFolderPath() + "/ratb";
    static const QTemporaryDir firstTime; // adding them takes seconds
    // The copy fails as long as "songs" doesn't exist, and that is how the first call is told from
    // later ones. It would fail too if the database were already there, as QFile::copy doesn't
    // overwrite.
    if (!QFile::copy(firstTime.filePath("songs"), database)) {
        library.addNewMediaItems(manySongs());
        library.closeIdleConnections();
        QFile::copy(database, firstTime.filePath("songs"));
    }
    library.ensureDBExecutable();
}
