/*
 * Does two separate things with the desktop's idle behaviour. It turns the screen savers' signals
 * into two flags, blanked and locked, and reports a flag only when it changes. In the other
 * direction it keeps one lasting wish for each reason to stay awake, with a list of the services
 * that can grant it; the wishes are shared by the whole program.
 */
#include "platform/desktop/ScreenSaver.h"

#include "platform/core/Bundle.h"
#include "platform/core/Singleton.h"
#include "platform/desktop/Inhibition.h"

#include <QDBusConnection>
#include <QObject>
#include <memory>

namespace {

class Watcher : public QObject {
    Q_OBJECT

public:
    Watcher(std::function<void(bool)> blanked, std::function<void(bool)> locked)
        : blanked_{std::move(blanked)}, locked_{std::move(locked)} {
        // Each desktop has its own name for the same signals.
        auto bus = QDBusConnection::sessionBus();
        for (const auto &interface :
             {QStringLiteral("org.freedesktop.ScreenSaver"), QStringLiteral("org.gnome.ScreenSaver")}) {
            // The empty service and path let the signal through from whichever sender has this
            // interface.
            bus.connect({}, {}, interface, QStringLiteral("ActiveChanged"), this, SLOT(activeChanged(bool)));
            bus.connect({}, {}, interface, QStringLiteral("WakeUpScreen"), this, SLOT(wakeUp()));
        }
    }

private slots:
    // Compares with the lock, not with the blanking, because a wake-up clears only the latter.
    // After true, a wake-up and a second true, the screen is lit but still locked; a comparison
    // with blanked_ would report it as dark again.
    void activeChanged(bool isActive) {
        if (isActive == locked_.isOn) // some desktops send it under both names
            return;
        blanked_.set(isActive);
        locked_.set(isActive);
    }
    void wakeUp() { blanked_.set(false); }

private:
    struct Flag {
        const std::function<void(bool)> changed;
        bool isOn = false;

        // The new value is stored before the callback runs, and an equal one isn't reported.
        void set(bool value) {
            if (std::exchange(isOn, value) != value)
                changed(value);
        }
    };
    Flag blanked_;
    Flag locked_;
};

// Each desktop has one of these.
QList<Inhibition::Service> servicesFor(AwakeFor reason) {
    const auto program = Bundle::information().value(QStringLiteral("CFBundleDisplayName")).toString();
    // Lyrics and videos need a lit screen, so the screen saver itself is asked to hold off. For
    // music it isn't, and the screen may go dark.
    if (reason != AwakeFor::Music) {
        const auto why =
            reason == AwakeFor::Video ? QStringLiteral("Playing a video") : QStringLiteral("Showing lyrics");
        return {{"org.freedesktop.ScreenSaver",
                 "/org/freedesktop/ScreenSaver",
                 "org.freedesktop.ScreenSaver",
                 "UnInhibit",
                 {program, why}}};
    }
    // D-Bus tells signed from unsigned numbers, so these must be quint32 to fit the method.
    constexpr quint32 NoWindow = 0, Suspending = 4;
    const auto why = QStringLiteral("Playing music");
    // The services take different arguments, each list in the order of its own method. The last
    // one has no method to end the wish: its file handle does that.
    return {{"org.gnome.SessionManager",
             "/org/gnome/SessionManager",
             "org.gnome.SessionManager",
             "Uninhibit",
             {program, NoWindow, why, Suspending}},
            {"org.freedesktop.PowerManagement",
             "/org/freedesktop/PowerManagement/Inhibit",
             "org.freedesktop.PowerManagement.Inhibit",
             "UnInhibit",
             {program, why}},
            {"org.freedesktop.login1",
             "/org/freedesktop/login1",
             "org.freedesktop.login1.Manager",
             nullptr,
             {QStringLiteral("idle"), program, why, QStringLiteral("block")}}};
}

// One wish for each reason, so that the end of a video doesn't end the wish for music.
struct Wishes {
    Inhibition lyrics{servicesFor(AwakeFor::Lyrics)};
    Inhibition video{servicesFor(AwakeFor::Video)};
    Inhibition music{servicesFor(AwakeFor::Music)};
};

} // namespace

Observation ScreenSaver::watch(std::function<void(bool)> blanked, std::function<void(bool)> locked) {
    return Observation([watcher = std::make_shared<Watcher>(
                            std::move(blanked), std::move(locked))]() mutable { watcher.reset(); });
}

void ScreenSaver::stayAwake(AwakeFor reason, bool isOn) {
    auto &wishes = Singleton<Wishes>::get();
    (reason == AwakeFor::Lyrics  ? wishes.lyrics
     : reason == AwakeFor::Video ? wishes.video
                                 : wishes.music)
        .want(isOn);
}

#include "ScreenSaver.moc"
