#include "effect-settings/JoinEffectSettings.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/settings/RaSetting.h"
#include "foundation/statistics/collectors/SingleStatCollector.h"
#include "foundation/text/Format.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/Home.h"
#include "platform/core/RunLoop.h"
#include "platform/desktop/ReaderStatus.h"
#include "platform/net/Reachability.h"
#include "playback/desktop/DesktopControls.h"
#include "shell/app/AppDelegate.h"
#include "shell/app/AppWindow.h"
#include "shell/app/CommandLine.h"
#include "shell/app/Floors.h"
#include "shell/app/RaResponser.h"
#include "shell/app/SingleInstance.h"
#include "terminal/TerminalPlayer.h"

#include <QApplication>
#include <QFileInfo>
#include <QMessageBox>
#include <QRegularExpression>
#include <QSessionManager>
#include <QWidget>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <functional>
#include <string_view>
#include <thread>
#include <unistd.h>

namespace {

// Whatever waits longer than that, for a disk or a device that doesn't answer, is left alone.
void endWithin(std::chrono::seconds limit) {
    std::thread([limit] {
        std::this_thread::sleep_for(limit);
        std::_Exit(0);
    }).detach();
}

// What the main thread has still to do when the display goes away.
std::function<void()> lastWish;
pid_t itsProcess = 0; // a child that can't begin ends the same way

void fulfilLastWish() {
    if (getpid() != itsProcess)
        return;
    endWithin(std::chrono::seconds(5));
    RunLoop::onMainAndWait([] {
        if (lastWish)
            std::exchange(lastWish, {})();
    });
}

} // namespace

// Qt's plug-ins call them when the display goes away, that for X the first and that for Wayland the second,
// on any thread. Others may be reading songs then, and must not go on with what the orderly end destroys.
extern "C" [[noreturn, gnu::visibility("default")]] void exit(int code) {
    fulfilLastWish();
    std::fflush(nullptr);
    std::_Exit(code);
}
extern "C" [[noreturn, gnu::visibility("default")]] void _exit(int code) {
    fulfilLastWish();
    std::_Exit(code);
}

namespace {

constexpr int CannotStart = 2;

// Whether its user sees in a terminal what it does, and can end it there. Not where a file manager hands on
// the terminal behind which it was started.
bool isInTerminal() {
    if (tcgetpgrp(STDIN_FILENO) >= 0)
        return true;
    const int terminal = open("/dev/tty", O_RDONLY | O_NOCTTY | O_CLOEXEC);
    const bool isInFront = terminal >= 0 && tcgetpgrp(terminal) == getpgrp();
    close(terminal);
    return isInFront;
}

// A variable that only Qt's start shall see: a browser would inherit it.
class StartVariable {
public:
    StartVariable(const char *name, const QByteArray &value) : name_(name), before_(qgetenv(name)) {
        qputenv(name, value);
    }
    ~StartVariable() { before_.isEmpty() ? qunsetenv(name_) : qputenv(name_, before_); }
    StartVariable(const StartVariable &) = delete;
    StartVariable &operator=(const StartVariable &) = delete;

private:
    const char *name_;
    const QByteArray before_;
};

// Null without a screen. Qt would end the program when it reaches none, so it is given one to fall back on.
std::unique_ptr<QCoreApplication> applicationOnScreen(int &argc, char **argv) {
    const QByteArray chosen = qgetenv("QT_QPA_PLATFORM");
    QByteArray platforms = chosen;
    if (chosen.isEmpty() && !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        platforms += "wayland;";
    if (chosen.isEmpty() && !qEnvironmentVariableIsEmpty("DISPLAY"))
        platforms += "xcb";
    if (platforms.isEmpty())
        return nullptr;

    ReaderStatus::welcomeLateOnes();
    const StartVariable platform("QT_QPA_PLATFORM", platforms + ";offscreen");
    // With it the file dialogues are the desktop's own. All else comes from the theme of the desktop, as
    // usual.
    const QByteArray theme = qgetenv("QT_QPA_PLATFORMTHEME");
    const StartVariable dialogues("QT_QPA_PLATFORMTHEME", theme.isEmpty() ? "xdgdesktopportal" : theme);
    const auto usual = qInstallMessageHandler([](QtMsgType type, const auto &, const QString &text) {
        if (type == QtFatalMsg)
            std::fprintf(stderr, "%s\n", qUtf8Printable(text));
    });
    QGuiApplication::setDesktopFileName(QStringLiteral("orvan"));
    auto application = std::make_unique<QApplication>(argc, argv);
    qInstallMessageHandler(usual);
    return QGuiApplication::platformName() == u"offscreen" ? nullptr : std::move(application);
}

void closeServices() {
    AuMusicPlayer::releasesharedInstance(); // its threads end, and its sound output is closed
    ListManager::sharedListManager().closeIdleConnections();
}

int playInTerminal(const QStringList &songs) {
    Reachability::followMachine();
    joinServices();
    GeneralParameter::sharedParameter();
    RaSetting::currentSettings();
    SingleStatCollector::collectIssueForStartup();
    prepareEffectSettings();

    const int result = [&] {
        const DesktopControls desktop(AuMusicPlayer::sharedMusicPlayer());
        TerminalPlayer terminal;
        return songs.isEmpty() ? terminal.playLibrary() : terminal.playFiles(songs);
    }();
    endWithin(std::chrono::seconds(5));
    closeServices();
    return result;
}

// How a log-in starts this program again. Desktops keep only the plain letters of its path as they are.
QStringList ownStart() {
    const QString path = QCoreApplication::applicationFilePath();
    static const QRegularExpression Plain(QStringLiteral("^[A-Za-z0-9/ ._+-]*$"));
    if (Plain.match(path).hasMatch())
        return {path};
    const QString letters = QString::fromLatin1(QFile::encodeName(path).toBase64());
    return {QStringLiteral("/bin/sh"), QStringLiteral("-c"),
            QStringLiteral("exec \"$(echo %1 | base64 -d)\" \"$@\"").arg(letters), QStringLiteral("orvan")};
}

[[noreturn]] void playInWindow(const CommandLine &wanted, SingleInstance &instance) {
    const StopSignals stopSignals([] { QCoreApplication::exit(); });
    QObject::connect(qGuiApp, &QGuiApplication::saveStateRequest, [&wanted](QSessionManager &session) {
        const QString name = session.sessionId() + u'_' + session.sessionKey();
        session.setRestartCommand(ownStart() + wanted.forSession(name));
    });
    Reachability::followMachine();
    joinFloors(wanted.idiom);
    auto &delegate = AppDelegate::sharedAppDelegate();
    delegate.didFinishLaunching();
    RunLoop::whenIdle({Unowned, [addresses = wanted.addresses()] { RaResponser::open(addresses); }});
    instance.startedAgain = [&](const QList<QUrl> &addresses) {
        delegate.window()->bringToFront();
        RaResponser::open(addresses);
    };
    itsProcess = getpid();
    lastWish = [&delegate] {
        delegate.saveAtOnce();
        ListManager::sharedListManager().closeIdleConnections();
    };
    QCoreApplication::exec();

    endWithin(std::chrono::seconds(5));
    instance.stopListening();
    delegate.window()->surface().hide();
    delegate.applicationWillTerminate();
    RunLoop::settle(std::chrono::milliseconds(500));
    closeServices();
    lastWish = {}; // at a log-out, the display may go away until here
    // All is on the disk. The screens and whatever still waits for the network need no orderly end.
    std::exit(0);
}

// Who starts the program from the desktop sees no terminal.
int refuseToStart(const QString &reason, const QString &inWindow) {
    qWarning("%s", qUtf8Printable(reason));
    if (qobject_cast<QApplication *>(QCoreApplication::instance()))
        QMessageBox::warning(nullptr, QStringLiteral("Orvan"), inWindow);
    return CannotStart;
}

// Its exit code, when another player has the home.
std::optional<int> leaveToRunningPlayer(const CommandLine &wanted, SingleInstance &instance) {
    const auto claim = instance.claim(wanted.addresses());
    if (claim == SingleInstance::Claim::Ours)
        return {};
    if (claim == SingleInstance::Claim::NoAnswer)
        return refuseToStart(QStringLiteral("Orvan is running already, and doesn't answer."),
                             Bundle::text("Running Without Answer"));
    if (!wanted.folder.isEmpty() && QFileInfo(wanted.folder) != QFileInfo(Home::documents())) {
        qWarning("Orvan is running already: end it before you name another folder.");
        return CannotStart;
    }
    if (wanted.addresses().isEmpty())
        std::puts("Orvan is running already.");
    return 0;
}

} // namespace

int main(int argc, char **argv) {
    const CommandLine wanted = CommandLine::read({argv + 1, argv + argc});
    if (wanted.asksForHelp || !wanted.mistake.isEmpty()) {
        if (!wanted.asksForHelp)
            qWarning("%s", qUtf8Printable(wanted.mistake));
        std::fprintf(wanted.asksForHelp ? stdout : stderr, "Usage: %s %s", argv[0], CommandLine::Usage);
        return wanted.asksForHelp ? 0 : CannotStart;
    }
    // The other arguments are ours, and the desktop knows the window by this name, however the program is
    // called.
    char name[] = "orvan", option[] = "-session";
    QByteArray session = wanted.session;
    char *qtArgv[] = {name, option, session.data(), nullptr};
    int qtArgc = 3;
    const bool playsHere = !wanted.songs.isEmpty() && isInTerminal();
    auto application = playsHere ? nullptr : applicationOnScreen(qtArgc, qtArgv);
    const bool hasScreen = application != nullptr;
    if (!hasScreen)
        application = std::make_unique<QCoreApplication>(qtArgc, qtArgv);
    if (!hasScreen && !wanted.songs.isEmpty()) {
        Home::leaveToOthers(); // a player may be running
        return playInTerminal(wanted.songs);
    }

    if (const QFileInfo home(Home::path()); !home.isDir() || !home.isWritable())
        return refuseToStart(
            QStringLiteral("Your library has no place: %1 can't be written.").arg(Home::path()),
            stringWithFormat(Bundle::text("Home Not Writable"), {Home::path()}));
    SingleInstance instance(Home::path());
    if (const auto exitCode = leaveToRunningPlayer(wanted, instance))
        return *exitCode;
    if (wanted.folder.isEmpty()) {
        Home::linkDocumentsToDesktopMusic();
    } else if (!Home::linkDocuments(wanted.folder)) {
        if (Home::documentsHaveOwnFiles())
            qWarning("%s has songs of its own: move them away first.", qUtf8Printable(Home::documents()));
        else
            qWarning("%s can't be read.", qUtf8Printable(wanted.folder));
        return CannotStart;
    }
    if (hasScreen)
        playInWindow(wanted, instance);
    qWarning("There is no screen for a window, so Orvan plays here.");
    return playInTerminal({});
}
