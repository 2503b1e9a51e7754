#include "platform/desktop/ReaderStatus.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusServiceWatcher>
#include <memory>

namespace {

// With it Qt stays reachable for readers. Else it only asks for them when the program starts.
constexpr const char *AlwaysOn = "QT_LINUX_ACCESSIBILITY_ALWAYS_ON";
bool isOurs = false;

// Who sets it has a desktop that doesn't tell of its reader.
bool isUsersWish() {
    return qEnvironmentVariableIsSet(AlwaysOn) && !isOurs;
}

class Watcher : public QObject {
    Q_OBJECT

public:
    explicit Watcher(std::function<void(bool)> changed) : changed_{std::move(changed)} {
        bus_.connect({}, path_, properties_, QStringLiteral("PropertiesChanged"), this,
                     SLOT(propertiesChanged(QString, QVariantMap)));
        connect(&service_, &QDBusServiceWatcher::serviceOwnerChanged, this, &Watcher::ask);
        ask();
    }

private slots:
    void propertiesChanged(const QString &interface, const QVariantMap &changed) {
        if (interface == status_)
            heed(changed);
    }

private:
    void ask() {
        auto question = QDBusMessage::createMethodCall(name_, path_, properties_, QStringLiteral("GetAll"));
        question.setAutoStartService(false);
        question << status_;
        auto *answer = new QDBusPendingCallWatcher(bus_.asyncCall(question), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            answer->deleteLater();
            const QDBusPendingReply<QVariantMap> said = *answer;
            isRead_ = hasReader_ = false;
            heed(said.isError() ? QVariantMap() : said.value());
        });
    }
    void heed(const QVariantMap &said) {
        isRead_ = said.value(QStringLiteral("IsEnabled"), isRead_).toBool();
        hasReader_ = said.value(QStringLiteral("ScreenReaderEnabled"), hasReader_).toBool();
        const bool isOn = isRead_ || hasReader_ || isUsersWish();
        if (std::exchange(isOn_, isOn) != isOn)
            changed_(isOn);
    }

    const QString name_ = QStringLiteral("org.a11y.Bus");
    const QString path_ = QStringLiteral("/org/a11y/bus");
    const QString status_ = QStringLiteral("org.a11y.Status");
    const QString properties_ = QStringLiteral("org.freedesktop.DBus.Properties");
    const std::function<void(bool)> changed_;
    QDBusConnection bus_ = QDBusConnection::sessionBus();
    QDBusServiceWatcher service_{name_, bus_, QDBusServiceWatcher::WatchForOwnerChange};
    bool isRead_ = false;
    bool hasReader_ = false;
    bool isOn_ = false;
};

} // namespace

void ReaderStatus::welcomeLateOnes() {
    if (!qEnvironmentVariableIsSet(AlwaysOn))
        isOurs = qputenv(AlwaysOn, "1");
}

Observation ReaderStatus::watch(std::function<void(bool)> changed) {
    return Observation(
        [watcher = std::make_shared<Watcher>(std::move(changed))]() mutable { watcher.reset(); });
}

#include "ReaderStatus.moc"
