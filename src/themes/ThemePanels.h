#pragma once

#include "themes/ListThemePanel.h"

// The phone's home page.
class HomePanel : public ListThemePanel {
public:
    using ListThemePanel::ListThemePanel;

    StatusColors backgroundColor() const override { return ownOrCommon(&Colors::background); }
    StatusColors titleTextColor() const override {
        return own(&Colors::titleText, common(&Colors::contentText));
    }
    StatusColors subTitleTextColor() const override {
        return own(&Colors::subTitleText, common(&Colors::additionalText));
    }
    // Slot numbers belong to the panel: 0 is the avatar frame here, but the progress background in
    // PlayBarPanel. Renumbering a slot changes which entry of existing themes is read.
    QColor avatarFrameColor() const { return optionalColor(0, Qt::white); }

    // The picture names are plain strings that the compiler can't check, so a name changed only
    // here is noticed only when the picture is asked for.
    UIImage wifiOnImage() const { return imageWithName("home_wifi_only_on"); }
    UIImage wifiOffImage() const { return imageWithName("home_wifi_only_off"); }
    UIImage changeBackgroundImage() const { return imageWithName("home_change_background_n"); }
    UIImage changeBackgroundHighlighImage() const { return imageWithName("home_change_background_h"); }
    UIImage arrowImage() const { return imageWithName("home_arrow"); }
};

// The navigation bar.
class TopBarPanel : public ListThemePanel {
public:
    using ListThemePanel::ListThemePanel;

    // The common set has an entry for each kind of bar: topBar here, subBar in SubBarPanel and
    // bottomBar in PlayBarPanel. A theme can thus colour the bars apart without filling in the
    // panels.
    StatusColors backgroundColor() const override {
        return own(&Colors::background, common(&Colors::topBar));
    }
    StatusColors titleTextColor() const override { return ownOrCommon(&Colors::titleText); }

    // This name carries its extension, as the others given to listImage do, while those given to
    // imageWithName go without.
    UIImage backgroundImage() const override { return listImage("top_bar_bkg.png"); }
    UIImage indicatorImage() const override;
    // The two states are separate getters, so the caller has to pick the one that fits and ask
    // again when the state changes.
    UIImage searchImage() const { return imageWithName("top_bar_search_n"); }
    UIImage searchHighlightImage() const { return imageWithName("top_bar_search_h"); }
    UIImage backImage() const { return imageWithName("top_bar_back"); }
    UIImage editImage() const { return imageWithName("top_bar_edit"); }
    UIImage doneImage() const { return imageWithName("top_bar_done"); }
    UIImage addFriendsImage() const { return imageWithName("top_bar_add_friends"); }
    UIImage sharedImage() const { return imageWithName("top_bar_share"); }
    UIImage sendImage() const { return imageWithName("top_bar_send"); }
    UIImage messageImage() const { return imageWithName("top_bar_message"); }
    UIImage inLoveImage() const { return imageWithName("top_bar_list_inlove"); }
    UIImage unLoveImage() const { return imageWithName("top_bar_list_unlove"); }
    UIImage recognizedHistoryImage() const { return imageWithName("top_bar_recognize_history"); }
};

// Tab bars and section headers.
class SubBarPanel : public ListThemePanel {
public:
    using ListThemePanel::ListThemePanel;

    StatusColors backgroundColor() const override {
        return own(&Colors::background, common(&Colors::subBar));
    }
    // The title stands in with the common sub-title colour. If the common title is black and the
    // common sub-title grey, a header without a colour of its own gets a grey title.
    StatusColors titleTextColor() const override {
        return own(&Colors::titleText, common(&Colors::subTitleText));
    }
    // This ends at the same common entry as the title above, so title and sub-title look alike
    // when the panel sets neither.
    StatusColors subTitleTextColor() const override { return ownOrCommon(&Colors::subTitleText); }

    UIImage backgroundImage() const override { return listImage("sub_bar_bkg.png"); }
    UIImage indicatorImage() const override { return listImage("sub_bar_indicator.png"); }
};

// The rows of lists.
class SongListItemPanel : public ListThemePanel {
public:
    using ListThemePanel::ListThemePanel;

    StatusColors backgroundColor() const override { return ownOrCommon(&Colors::background); }
    StatusColors titleTextColor() const override {
        return own(&Colors::titleText, common(&Colors::contentText));
    }
    StatusColors subTitleTextColor() const override {
        return own(&Colors::subTitleText, common(&Colors::additionalText));
    }
    StatusColors contentTextColor() const override { return ownOrCommon(&Colors::contentText); }
    StatusColors additionalTextColor() const override { return ownOrCommon(&Colors::additionalText); }
    // Rows take turns in the first two.
    QColor normalBackgroundColor() const { return optionalColor(0, backgroundColor().normalColor); }
    QColor normal1BackgroundColor() const { return optionalColor(1, backgroundColor().normalColor); }
    QColor selectedBackgroundColor() const {
        return optionalColor(2, common(&Colors::background).highlightColor);
    }

    UIImage backgroundImage() const override { return listImage("song_list_item_bkg_n.png"); }
    UIImage selectedBackgroundImage() const override { return listImage("song_list_item_bkg_h.png"); }
    UIImage indicatorImage() const override { return listImage("song_list_item_indicator.png"); }
    UIImage inLoveImage() const { return imageWithName("song_list_item_inlove"); }
    UIImage unLoveImage() const { return imageWithName("song_list_item_unlove"); }
    UIImage operationMenuImage() const { return imageWithName("song_list_item_menu"); }
    UIImage playImage() const { return imageWithName("song_list_item_play"); }
    UIImage pauseImage() const { return imageWithName("song_list_item_pause"); }
    UIImage defaultAlbum() const { return imageWithName("song_list_item_album"); }
    UIImage defaultArtist() const { return imageWithName("song_list_item_artist"); }
    UIImage defaultFolder() const { return imageWithName("song_list_item_folder"); }
    UIImage defaultLocalList() const { return imageWithName("song_list_item_local_list"); }
    UIImage defaultOnlineList() const { return imageWithName("song_list_item_cloud_list"); }
};

// Cards, and the buttons on them.
class CardPanel : public ListThemePanel {
public:
    using ListThemePanel::ListThemePanel;

    StatusColors backgroundColor() const override { return ownOrCommon(&Colors::background); }
    StatusColors titleTextColor() const override {
        return own(&Colors::titleText, common(&Colors::contentText));
    }
    StatusColors subTitleTextColor() const override {
        return own(&Colors::subTitleText, common(&Colors::additionalText));
    }
    StatusColors additionalTextColor() const override {
        return own(&Colors::additionalText, common(&Colors::contentText));
    }
    StatusColors controlBackgroundColor() const { return optionalPair(common(&Colors::background)); }
};

// The player bar at the foot of the screens.
class PlayBarPanel : public ListThemePanel {
public:
    using ListThemePanel::ListThemePanel;

    StatusColors backgroundColor() const override {
        return own(&Colors::background, common(&Colors::bottomBar));
    }
    StatusColors titleTextColor() const override {
        return own(&Colors::titleText, common(&Colors::contentText));
    }
    StatusColors subTitleTextColor() const override {
        return own(&Colors::subTitleText, common(&Colors::additionalText));
    }
    StatusColors additionalTextColor() const override { return ownOrCommon(&Colors::additionalText); }
    // White at 30 percent opacity lets the bar show through: over black it comes out as a grey of
    // about 77 out of 255.
    QColor progressBackgroundColor() const { return optionalColor(0, QColor::fromRgbF(1, 1, 1, 0.3F)); }
    QColor progressPlayingColor() const { return optionalColor(1, {51, 153, 255}); }
    // Opaque white, so that the cached part stands out from the translucent white of slot 0.
    QColor progressCacheColor() const { return optionalColor(2, Qt::white); }

    UIImage backgroundImage() const override { return listImage("play_bar_bkg.png"); }
    UIImage defaultArtistImage() const { return imageWithName("play_bar_def_artist"); }
    UIImage playImage() const { return imageWithName("play_bar_play"); }
    UIImage pauseImage() const { return imageWithName("play_bar_pause"); }
    UIImage playNextImage() const { return imageWithName("play_bar_play_next"); }
    UIImage playPreviousImage() const { return imageWithName("play_bar_play_prev"); }
    UIImage sideBarImage() const { return imageWithName("play_bar_sidebar"); }
    UIImage playListImage() const { return imageWithName("play_bar_list"); }
    UIImage playingListImage() const { return imageWithName("play_bar_playing_list"); }
    UIImage sharedImage() const { return imageWithName("play_bar_shared"); }
    UIImage inloveImage() const { return imageWithName("play_bar_inlove"); }
    UIImage unloveImage() const { return imageWithName("play_bar_unlove"); }
    UIImage volumeImage() const { return imageWithName("play_bar_volume"); }
    UIImage imageForRepeatMode(int mode) const; // 0 all, 1 one, 2 once through, 3 shuffle
};

// The pad's left column.
class MasterViewPanel : public ListThemePanel {
public:
    using ListThemePanel::ListThemePanel;

    StatusColors backgroundColor() const override { return own(&Colors::background, {{238, 238, 238}, {}}); }
    StatusColors titleTextColor() const override {
        return own(&Colors::titleText, {{27, 59, 67}, Qt::white});
    }
    // These pairs go with the title's: dark text on light grey first, white text on dark blue
    // second. Change them together, or the titles may become hard to read.
    StatusColors rowBackgroundColor() const { return optionalPair({{221, 221, 221}, {0, 18, 52}}); }

    UIImage indicatorImage() const override { return imageWithName("left_bar_indicator"); }
    UIImage searchNormalImage() const { return imageWithName("left_bar_search_n"); }
    UIImage searchHighlighImage() const { return imageWithName("left_bar_search_h"); }
    UIImage mineNormalImage() const { return imageWithName("left_bar_mine_n"); }
    UIImage mineHighlighImage() const { return imageWithName("left_bar_mine_h"); }
    UIImage huntSongsNormalImage() const { return imageWithName("left_bar_online_n"); }
    UIImage huntSongsHighlighImage() const { return imageWithName("left_bar_online_h"); }
    UIImage discoveryNormalImage() const { return imageWithName("left_bar_explorer_n"); }
    UIImage discoveryHighlighImage() const { return imageWithName("left_bar_explorer_h"); }
    UIImage downloadNormalImage() const { return imageWithName("left_bar_download_n"); }
    UIImage downloadHighlighImage() const { return imageWithName("left_bar_download_h"); }
    UIImage arrowNormalImage() const { return imageWithName("left_bar_arrow_n"); }
    UIImage arrowHighlighImage() const { return imageWithName("left_bar_arrow_h"); }
    UIImage settingNormalImage() const { return imageWithName("left_bar_setting_n"); }
    UIImage settingHighlighImage() const { return imageWithName("left_bar_setting_h"); }
};
