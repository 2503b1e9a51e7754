#pragma once

#include "library-screens/songs/NSongsController.h"
#include "online/models/OnlineListInfoModel.h"

struct OfflineChange;

// The favourite songs, the newest first: those with a file, or all of them under a switch that keeps offline
// copies of the online ones.
class NFavoriteSongsController : public NSongsController {
public:
    explicit NFavoriteSongsController(bool onlyLocal);

    void editMenuPopup(const MediaItemPtr &song) override;

    void viewDidLoad() override;
    void viewDidAppear(bool animated) override;
    NavigationItemPtr navigationBarDescription() override;

protected:
    bool hasOnlineRows() const override;

private:
    void followUser();
    void showAutoDownloadSwitch();
    void autoDownloadSwitched(bool on);
    void checkAutoDownload();
    void offlinedCollectionChanged(const OfflineChange &change);

    bool onlyLocal_;
    bool hasAppeared_ = false;
    const OnlineListInfoModel onlineList_;
    std::vector<Observation> observations_;
};
