/*
 * Listens on the session bus for the screen savers' signal and passes on each change of the lock.
 */
#include "platform/desktop/ScreenLock.h"

#include <QDBusConnection>
#include <QObject>
#include <memory>

namespace {

class ScreenLock : public QObject {
    Q_OBJECT

public:
    explicit ScreenLock(std::function<void(bool)> changed) : changed_(std::move(changed)) {
        // Each desktop has its own name for the same signal.
        for (const auto *interface : {"org.freedesktop.ScreenSaver", "org.gnome.ScreenSaver"})
            QDBusConnection::sessionBus().connect({}, {}, QString::fromLatin1(interface),
                                                  QStringLiteral("ActiveChanged"), this, SLOT(tell(bool)));
    }

private slots:
    // The state starts as unlocked: a first false tells nothing, and of two trues in a row only
    // the first is passed on.
    void tell(bool isLocked) {
        // Some desktops send it under both names.
        if (std::exchange(isLocked_, isLocked) != isLocked)
            changed_(isLocked);
    }

private:
    const std::function<void(bool)> changed_;
    bool isLocked_ = false;
};

} // namespace

Observation watchScreenLock(std::function<void(bool)> changed) {
    // The closure owns the listener. Once that is deleted, Qt drops its bus connections.
    return Observation([lock = std::make_shared<ScreenLock>(std::move(changed))]() mutable { lock.reset(); });
}

#include "ScreenLock.moc"
