#include "platform/desktop/ScreenSaver.h"

#include "platform/core/Bundle.h"
#include "platform/core/Singleton.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QObject>
#include <memory>
#include <optional>

namespace {

const QString Service = QStringLiteral("org.freedesktop.ScreenSaver");

class Watcher : public QObject {
    Q_OBJECT

public:
    Watcher(std::function<void(bool)> blanked, std::function<void(bool)> locked)
        : blanked_{std::move(blanked)}, locked_{std::move(locked)} {
        // Each desktop has its own name for the same signals.
        auto bus = QDBusConnection::sessionBus();
        for (const auto &interface : {Service, QStringLiteral("org.gnome.ScreenSaver")}) {
            bus.connect({}, {}, interface, QStringLiteral("ActiveChanged"), this, SLOT(activeChanged(bool)));
            bus.connect({}, {}, interface, QStringLiteral("WakeUpScreen"), this, SLOT(wakeUp()));
        }
    }

private slots:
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

        void set(bool value) {
            if (std::exchange(isOn, value) != value)
                changed(value);
        }
    };
    Flag blanked_;
    Flag locked_;
};

// The service answers an inhibition with a cookie, later; only that can end it.
class Inhibition : public QObject {
public:
    ~Inhibition() override { want(false); }

    void want(bool isWanted) {
        isWanted_ = isWanted;
        if (isWanted && !cookie_ && !isAsking_)
            ask();
        else if (!isWanted && cookie_)
            call("UnInhibit", {*std::exchange(cookie_, std::nullopt)});
    }

private:
    static QDBusPendingCall call(const char *method, const QVariantList &arguments) {
        auto message = QDBusMessage::createMethodCall(Service, QStringLiteral("/org/freedesktop/ScreenSaver"),
                                                      Service, QString::fromLatin1(method));
        message.setArguments(arguments);
        return QDBusConnection::sessionBus().asyncCall(message);
    }

    void ask() {
        isAsking_ = true;
        const auto application =
            Bundle::information().value(QStringLiteral("CFBundleDisplayName")).toString();
        auto *answer = new QDBusPendingCallWatcher(
            call("Inhibit", {application, QStringLiteral("Showing lyrics")}), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            answer->deleteLater();
            isAsking_ = false;
            if (const QDBusPendingReply<quint32> cookie = *answer; cookie.isValid()) {
                cookie_ = cookie.value();
                want(isWanted_);
            }
        });
    }

    std::optional<quint32> cookie_;
    bool isWanted_ = false;
    bool isAsking_ = false;
};

} // namespace

Observation ScreenSaver::watch(std::function<void(bool)> blanked, std::function<void(bool)> locked) {
    return Observation([watcher = std::make_shared<Watcher>(
                            std::move(blanked), std::move(locked))]() mutable { watcher.reset(); });
}

void ScreenSaver::keepScreenLit(bool isKeptLit) {
    Singleton<Inhibition>::get().want(isKeptLit);
}

#include "ScreenSaver.moc"
