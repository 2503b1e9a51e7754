#include "shell/settings/JoinSettingsScreens.h"

#include "lyrics/LyricServices.h"
#include "shell/settings/ClientUpdate.h"

void joinSettingsScreens() {
    lyricServices().checkClientUpdate = [] {
        ClientUpdate::sharedClientUpdate().checkClientUpdate(ClientUpdate::Occasion::LyricSearch);
    };
}
