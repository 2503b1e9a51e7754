#pragma once

#include "platform/ui/drawing/UIImage.h"
#include "playback/desktop/DesktopControls.h"
#include "playback/queue/PlaceKeeper.h"

class AppWindow;
class RaToast;
struct PictureLoading;

// What the application does about the playing song, whatever screen is shown: it remembers the song, fetches
// its picture, shows it on the desktop, and tells the user when it waits for the network.
class PlaybackWatch {
public:
    explicit PlaybackWatch(AppWindow &window); // which gets the desktop's media keys
    ~PlaybackWatch();

    void rememberPlace() const { place_.store(); }

private:
    void playbackItemChanged(const MediaItemPtr &item);
    void otherItemPlays(const MediaItemPtr &item);
    void pictureLoaded(const PictureLoading &loaded);
    void showOnLockScreen(const UIImage &picture); // null: the default one
    void showAudioBufferTip();
    void dimissAudioBufferTip();

    const PlaceKeeper place_;
    DesktopControls desktop_;
    UIImage defaultPicture_;
    bool showsDefaultPicture_ = false;
    std::shared_ptr<RaToast> bufferingToast_;
    Timer stillBuffering_;
    bool beganWithoutNetwork_ = false; // the playing song, which needs one
    bool hasToldOfNetwork_ = false;
    std::vector<Observation> observations_;
    Lifetime lifetime_;
};
