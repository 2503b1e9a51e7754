/*
 * Checks that joinFloors() connects the layers of the application: it must fill the tables of
 * hooks, register the screens and clear old video files away. Each test works in a temporary home
 * of its own. For the hooks, a HookCheck goes through a table member by member and adds up their
 * sizes, so a member added later without a check makes the sum differ from the size of the table.
 */
#include "shell/app/Floors.h"
#include "account/AccountServices.h"
#include "foundation/FoundationServices.h"
#include "foundation/device/DeviceFacts.h"
#include "library/LibraryServices.h"
#include "lyrics/LyricServices.h"
#include "online/OnlineServices.h"
#include "pictures/PictureServices.h"
#include "playback/PlaybackServices.h"
#include "screen-framework/SharedScreens.h"
#include "support/TaggedSong.h"
#include "support/TemporaryHome.h"
#include "ui-kit/UiKitServices.h"

#include <gmock/gmock.h>

namespace {

// Names the hooks of a table that still hold what it is born with.
template <class Table>
class HookCheck {
public:
    // Keeps references, so the table and the list must outlive the chain of calls. One list
    // gathers the names from all tables.
    HookCheck(const Table &table, QStringList &unset) : table_(table), unset_(unset) {}

    // Compares the type of the function in the hook with that in a newly made table. The same type
    // means that nobody has replaced the default, be it empty or a function of its own.
    template <class Hook>
    HookCheck &check(Hook Table::*hook, const char *name) {
        if ((table_.*hook).target_type() == (Table().*hook).target_type())
            unset_.append(name);
        return leave(hook);
    }
    // Takes a member into the sum without checking it, for hooks that may rightly stay as they
    // are.
    template <class Member>
    HookCheck &leave(Member Table::*) {
        bytes_ += sizeof(Member);
        return *this;
    }
    // The sum fits if each member was named once and there is no padding between them.
    void andThatIsAll() const {
        EXPECT_EQ(bytes_, sizeof(Table)) << typeid(Table).name() << " has a hook that isn't checked here";
    }

private:
    const Table &table_;
    QStringList &unset_;
    std::size_t bytes_ = 0;
};

// Needs an alias Table in the scope around it, which is why each block below declares one.
#define HOOK(name) check(&Table::name, #name)

TEST(Floors, LeaveNoHookUnset) {
    const TemporaryHome home;
    joinFloors(Idiom::Pad);
    QStringList unset;
    {
        using Table = FoundationServices;
        HookCheck(foundationServices(), unset)
            .HOOK(loggedInUser)
            .HOOK(session)
            .HOOK(showToast)
            .HOOK(keepScreenLit)
            .HOOK(playSound)
            .andThatIsAll();
    }
    {
        using Table = DeviceFacts;
        HookCheck(deviceFacts(), unset).HOOK(textWidth).HOOK(watchScreen);
    }
    {
        using Table = LibraryServices; // a desktop has no media library
        HookCheck(libraryServices(), unset)
            .HOOK(collectedListCount)
            .HOOK(favListWithOnlineSong)
            .HOOK(storeOnlineMusicDict)
            .HOOK(keepLyric)
            .HOOK(keepPicture)
            .leave(&Table::configGeminiWithUrl)
            .leave(&Table::deviceMediaLibrary)
            .andThatIsAll();
    }
    {
        using Table = PlaybackServices;
        HookCheck(playbackServices(), unset)
            .HOOK(resetAudioEffects)
            .HOOK(gotoSongsListPlayedRecently)
            .HOOK(ask)
            .HOOK(showLockedScreenLyric)
            .HOOK(showControlCenterLyric)
            .HOOK(whenAppInBackgroundShowPlayingMusic)
            .HOOK(requestDownloadUrl)
            .HOOK(lastOnlineList)
            .HOOK(fetchMoreSongs)
            .HOOK(offlinePath)
            .HOOK(updateFavoriteOnlineSong)
            .andThatIsAll();
    }
    {
        using Table = OnlineServices;
        HookCheck(onlineServices(), unset).HOOK(hasCollectSongsCollection).HOOK(accessToken).andThatIsAll();
    }
    {
        using Table = AccountServices;
        HookCheck(accountServices(), unset)
            .HOOK(popLoginController)
            .HOOK(showActivity)
            .HOOK(hideActivity)
            .HOOK(canLogInThrough)
            .HOOK(thirdLoginWithShareType)
            .andThatIsAll();
    }
    {
        using Table = LyricServices;
        HookCheck(lyricServices(), unset).HOOK(checkClientUpdate).andThatIsAll();
    }
    {
        using Table = PictureServices;
        HookCheck(pictureServices(), unset).HOOK(inLoveImage).HOOK(unLoveImage).andThatIsAll();
    }
    {
        using Table = UiKitServices;
        HookCheck(uiKitServices(), unset)
            .HOOK(navigationController)
            .HOOK(splitViewController)
            .HOOK(birthday)
            .andThatIsAll();
    }
    // Joined into one text, so that a failure names every hook found unset and not just the first.
    EXPECT_EQ(unset.join(u' '), "");
}

#undef HOOK

TEST(Floors, LeaveNoScreenUnregistered) {
    const TemporaryHome home;
    joinFloors(Idiom::Pad);
    EXPECT_EQ(sharedScreens().unset().join(u' '), "");
}

TEST(Floors, ClearAwayTheVideoThatTheLastRunHasLeft) {
    const TemporaryHome home;
    // A file cut short, as a run leaves it that ended during a video. The folder as a whole has to
    // go.
    writeFile(Home::caches() + "/Video/1", "half of it");
    joinFloors(Idiom::Pad);
    EXPECT_FALSE(QFileInfo::exists(Home::caches() + "/Video"));
}

} // namespace
