/*
 * Gives each test a temporary home and the shared manager, with helpers that make songs and files
 * and read lists back as titles. Songs from file() and online() are only descriptions with fixed
 * values: nothing is on the disk until create() is called, and nothing in the library until the
 * manager gets them.
 */
#pragma once

#include "library/lists/ListManager.h"
#include "support/TemporaryHome.h"

#include <QDir>
#include <QFile>
#include <gtest/gtest.h>

// A library in a home of its own.
class LibraryFixture : public testing::Test {
protected:
    // A song as a file's tags give it. The path is below the home.
    static std::shared_ptr<ConcreteMediaItem> file(const QString &path, const QString &title,
                                                   const QString &artist = "Anna",
                                                   const QString &album = "First") {
        const auto song = std::make_shared<ConcreteMediaItem>();
        song->setItemWithId(0, LocationType::HomeRelative, title, artist, album);
        song->setFilePath(path);
        song->setPersistentID(0);
        song->setDuration(200);
        song->setTimeAdded(QDateTime::currentDateTime());
        // A fixed time, so that a test can name the same one when it looks for the song again.
        song->setTimeModified(QDateTime(QDate(2020, 1, 1), QTime(12, 0)));
        return song;
    }
    static MediaItemPtr online(int id, const QString &title) {
        const auto song = std::make_shared<MediaItem>();
        song->setItemWithId(0, LocationType::Online, title, "Anna", {});
        song->setUrl(QUrl(QStringLiteral("http://music.example/%1").arg(id)));
        song->setPersistentID(id);
        return song;
    }

    // Makes the folders too and leaves the file empty. It returns the path as given, below the
    // home, so that the result can go straight into file().
    QString create(const QString &path) const { // a real file
        QDir().mkpath(QFileInfo(home.path() + path).path());
        QFile file(home.path() + path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        return path;
    }
    bool exists(const QString &path) const { return QFile::exists(home.path() + path); }

    ListPtr permanent(PermanentList type) const { return manager.permanentListByPermanentListType(type); }
    QStringList titlesIn(const ListTypeNormal &list, GroupBy group = GroupBy::Title,
                         OrderBy order = OrderBy::Title) const {
        QStringList titles;
        const auto data = manager.listDataOfMediaList(list, group, order);
        // A list without data counts as empty.
        for (const auto &song : data ? data->mediaCollection() : QList<MediaItemPtr>())
            titles.append(song->title());
        return titles;
    }
    QStringList allTitles() const { return titlesIn(*permanent(PermanentList::AllSong)); }

    // Declared before the manager, so the home is there before a test first asks for the manager.
    // The manager is shared and outlives each home, so what it holds must not be taken for the
    // current test's.
    const TemporaryHome home;
    ListManager &manager = ListManager::sharedListManager();
};
