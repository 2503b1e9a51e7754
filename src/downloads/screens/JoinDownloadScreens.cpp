/*
 * Fills two entries of sharedScreens(), so that other code can open the downloads or show the
 * alert without knowing their classes.
 */
#include "downloads/screens/JoinDownloadScreens.h"

#include "downloads/screens/ShowDownloadStateSetting.h"
#include "downloads/screens/SongsDownloadController.h"
#include "screen-framework/SharedScreens.h"

void joinDownloadScreens() {
    sharedScreens().downloads = [] { return make<SongsDownloadController>(); };
    sharedScreens().meteredNetworkAlert = showChangeDownloadSettingAlertView;
}
