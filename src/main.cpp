#include "effect-settings/EffectSettings.h"
#include "foundation/FoundationServices.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/network/NetworkRules.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "foundation/storage/StorageRoots.h"
#include "library/lists/ListManager.h"
#include "online/OnlineServices.h"
#include "platform/core/Home.h"
#include "platform/desktop/ScreenSaver.h"
#include "platform/tls/SecureConnection.h"
#include "playback/desktop/DesktopControls.h"
#include "terminal/TerminalPlayer.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <cstdio>

namespace {

// What the lower floors ask for and only the upper ones know.
void joinFloors() {
    joinOnline();
    joinEffectSettings();
    engine::secureConnections() = openSecureConnection;
    deviceFacts().watchScreen = [](const DeviceFacts::ScreenHandler &tell) {
        return ScreenSaver::watch(std::bind_front(tell, DeviceFacts::ScreenEvent::Blanked),
                                  std::bind_front(tell, DeviceFacts::ScreenEvent::Locked));
    };
    foundationServices().keepScreenLit = ScreenSaver::keepScreenLit;
}

int play(const QStringList &songs) {
    const DesktopControls desktop(AuMusicPlayer::sharedMusicPlayer());
    TerminalPlayer terminal;
    return songs.isEmpty() ? terminal.playLibrary() : terminal.playFiles(songs);
}

} // namespace

int main(int argc, char **argv) {
    const QCoreApplication application(argc, argv);
    QStringList songs = application.arguments().mid(1);
    if (songs.size() == 1 && (songs.first() == u"--help" || songs.first() == u"-h")) {
        std::puts("Usage: run           plays your music from where it stopped\n"
                  "       run FOLDER    makes that folder your music\n"
                  "       run SONG...   plays just these songs");
        return 0;
    }
    const bool namesFolder = songs.size() == 1 && QFileInfo(songs.first()).isDir();
    if ((songs.isEmpty() || namesFolder) && !QFileInfo(Home::path()).isWritable()) {
        qWarning("Your library has no place: %s can't be written.", qUtf8Printable(Home::path()));
        return 2;
    }
    if (namesFolder && !Home::linkDocuments(songs.takeFirst())) {
        qWarning("%s has songs of its own: move them away first.", qUtf8Printable(Home::documents()));
        return 2;
    }
    joinFloors();
    applyNetworkRules();
    setupStorageDirectories();
    GeneralParameter::sharedParameter();
    RaSetting::currentSettings();
    SingleStatCollector::collectIssueForStartup();
    prepareEffectSettings();

    const int result = play(songs);
    AuMusicPlayer::releasesharedInstance(); // its threads end, and its sound output is closed
    ListManager::sharedListManager().closeIdleConnections();
    return result;
}
