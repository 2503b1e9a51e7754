#pragma once

#include "library-screens/tabs/LocalMusicController.h"

// The pad's page of the user's own music: the local music's tabs under a band of three tiles, which open the
// favourite songs, the favourite lists and the music circle.
class RaHomeController : public LocalMusicController {
public:
    void viewDidLoad() override;
    NavigationItemPtr navigationBarDescription() override;
};
