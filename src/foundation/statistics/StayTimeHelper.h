#pragma once

// How long the user stays on a page, for the usage analytics.
namespace StayTimeHelper {

enum class Page {
    Background,
    BackgroundPlay,
    ListMain,
    ListAllSongs,
    ListArtist,
    ListArtistSongs,
    ListAlbum,
    ListAlbumSongs,
    ListFavoriteSongs,
    ListFolderSongs,
    ListUserCreatedSongs,
    PortraitPlayMain,
    PortraitPlayLyric,
    LandscapePlayMainPicture,
    LandscapePlayMainVisualEffect,
    LandscapePlayLyricPicture,
    LandscapePlayLyricVisualEffect,
    Skin,
    EQ,
    EQAdvanced,
    Recommend,
};

// Counts whole minutes; the seconds left over wait for the next call.
void accumulateStayTime(unsigned seconds, Page page);

} // namespace StayTimeHelper
