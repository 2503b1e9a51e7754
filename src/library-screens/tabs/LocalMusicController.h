#pragma once

#include "screen-framework/TitledTabsController.h"

// The music on this machine: its songs, artists, albums, the user's own lists, and the folders.
class LocalMusicController : public TitledTabsController {
public:
    LocalMusicController()
        : TitledTabsController("Local Music", {"Songs", "Artist", "Album", "Local SongList", "Folders"}, 48) {
    }

    void viewDidAppear(bool animated) override;

protected:
    std::vector<ScreenPtr> makeTabControllers() override;

private:
    Timer preparing_;
    bool hasAppeared_ = false;
};
