/*
 * Checks how the songs and playlists of the device's own media library get into this one, with
 * Device in place of the real one. A test changes the items, lists and date of Device, then either
 * restarts the synchronization or calls the stored handler as the system would. The number of
 * calls of songs() tells whether an import took place.
 */
#include "LibraryFixture.h"
#include "foundation/storage/SettingsDictionary.h"
#include "library/LibraryServices.h"
#include "library/synchronization/SongsSynchronizationManager.h"
#include "platform/core/ManualClock.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using Item = DeviceMediaLibrary::Item;

struct Device : DeviceMediaLibrary {
    QDateTime lastModifiedDate() const override { return modified; }
    QList<Item> songs() const override {
        ++imports;
        return items;
    }
    QList<Album> albums() const override { return {{"First", "Anna", 2}}; }
    QList<Playlist> playlists() const override { return lists; }
    Observation observe(std::function<void()> handler) override {
        // Kept for the test to call. Nothing calls it by itself, so changing items alone sets off
        // no import.
        changed = std::move(handler);
        return {};
    }

    mutable std::atomic<int> imports = 0;
    QDateTime modified = QDateTime(QDate(2024, 1, 1), QTime(0, 0));
    QList<Item> items;
    QList<Playlist> lists;
    std::function<void()> changed;
};

Item item(qint64 id, const char *title, double duration, bool isPlayable = true) {
    Item song;
    song.persistentId = id;
    song.title = QString::fromLatin1(title);
    song.album = "First";
    song.artist = "Anna";
    song.duration = duration;
    // A song that can't be played has no address, and such a song must stay out of the library.
    if (isPlayable)
        song.assetUrl = QUrl(QStringLiteral("device:%1").arg(id));
    return song;
}

class DeviceLibrary : public LibraryFixture {
protected:
    DeviceLibrary() { libraryServices().deviceMediaLibrary = device; }
    // The synchronization is released first, while the device library it was started with is still
    // in place. An empty library then takes over, so that later tests don't see this one's songs.
    ~DeviceLibrary() override {
        SongsSynchronizationManager::releasesharedInstance();
        libraryServices().deviceMediaLibrary = std::make_shared<DeviceMediaLibrary>();
    }
    static void restart() {
        // The old instance has to go first, or the shared one would be handed out again without a
        // new start.
        SongsSynchronizationManager::releasesharedInstance();
        auto &synchronization = SongsSynchronizationManager::sharedSynchronizedManager();
        EXPECT_TRUE(RunLoop::runUntil([&] { return synchronization.isSynchronizationFinished(); }) &&
                    RunLoop::settle());
    }

    const std::shared_ptr<Device> device = std::make_shared<Device>();
};

TEST_F(DeviceLibrary, ItsSongsAndPlaylistsJoinTheLibrary) {
    // An id that no song row and no 32 bits have.
    constexpr qint64 Large = 5'000'000'000;
    device->items = {item(1, "Protected", 5, false), item(2, "ab", 180.4), item(Large, "c", 60)};
    const auto name = QStringLiteral("Morning");
    device->lists = {{name, 77, false, {device->items[1], device->items[2]}}, {"Smart", 78, true, {}}};
    EXPECT_EQ(playlistFingerprint(device->lists[0]), 1'030'792'151'139U);

    restart();
    EXPECT_THAT(allTitles(), ElementsAre("ab", "c"));
    EXPECT_FALSE(manager.listExist("Smart"));
    // The list is stored with its fingerprint as identifier, not with the 77 that the device gives
    // it.
    EXPECT_EQ(manager.iPodListIdentifierByListName(name), 1'030'792'151'139);
    EXPECT_EQ(sharedSettingsDictionary()->value("GeminUrlOfPlayer"), "device:2");
    const auto own = file(create("/Documents/own.mp3"), "own");
    ASSERT_TRUE(manager.addMediaItem({own}, manager.userdefinedListByListName(name)));

    restart(); // nothing is new
    // The date of the device library is the same as at the last import, so its songs aren't even
    // asked for.
    EXPECT_EQ(device->imports, 1);

    device->items.removeAt(1);
    // Now "ab" is gone from the device and its playlist. The user's "own", which the device never
    // had in the list, must stay there.
    device->lists[0].items = {device->items.last()};
    device->modified = device->modified.addDays(1);
    ManualClock clock;
    // Each notice starts a wait of two seconds afresh. Five notices 1900 ms apart therefore import
    // nothing in 9.5 seconds, and 100 ms more complete the wait after the last one.
    for (int burst = 0; burst < 5; ++burst) {
        device->changed();
        clock.advance(std::chrono::milliseconds(1900));
    }
    EXPECT_EQ(device->imports, 1);
    clock.advance(std::chrono::milliseconds(100));
    EXPECT_TRUE(RunLoop::settle());
    EXPECT_EQ(device->imports, 2);
    EXPECT_THAT(titlesIn(*manager.userdefinedListByListName(name)),
                testing::UnorderedElementsAre("c", "own"));
}

} // namespace
