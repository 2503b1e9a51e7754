#include "platform/net/Reachability.h"

#include "platform/core/ObserverTable.h"
#include "platform/core/RunLoop.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>
#include <QFileInfo>
#include <QHostAddress>
#include <QNetworkInformation>
#include <QNetworkInterface>

namespace {

std::atomic<NetworkStatus> present = NetworkStatus::ReachableViaWiFi;
std::atomic<unsigned> changesSoFar = 0;
std::atomic<bool> pretended = false;

ObserverTable<NetworkStatus> &observers() {
    static auto *table =
        new ObserverTable<NetworkStatus>; // outlives whatever still asks while the program ends
    return *table;
}

void change(NetworkStatus status) {
    if (present.exchange(status) == status)
        return;
    ++changesSoFar;
    if (RunLoop::isMain())
        observers().tell({}, status);
    else
        RunLoop::onMain({Unowned, [status] { observers().tell({}, status); }});
}

// What the network manager says. Qt takes every connection for free until that changes for the first time.
bool isMetered = false;

void readMachine() {
    if (pretended)
        return;
    const auto *machine = QNetworkInformation::instance();
    if (machine != nullptr && machine->reachability() == QNetworkInformation::Reachability::Disconnected)
        change(NetworkStatus::NotReachable);
    else
        change(isMetered ? NetworkStatus::ReachableViaWWAN : NetworkStatus::ReachableViaWiFi);
}

void followMachine() {
    using Information = QNetworkInformation;
    // Without it, the network is taken to be there. Qt's backend for others never tells of a change.
    if (Information::loadBackendByName(u"networkmanager"))
        QObject::connect(Information::instance(), &Information::reachabilityChanged, readMachine);
    readMachine();
}

class NetworkManager : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    // Qt waits half a minute for one that is there but doesn't answer. So we ask it first, and go on without
    // it until it does.
    void follow() {
        constexpr int LongestWait = 500, NoLimit = std::numeric_limits<int>::max(); // ms
        auto bus = QDBusConnection::systemBus();
        bus.connect(name_, path_, properties_, QStringLiteral("PropertiesChanged"), this,
                    SLOT(propertiesChanged(QString, QVariantMap)));
        auto question = QDBusMessage::createMethodCall(name_, path_, properties_, QStringLiteral("Get"));
        question.setAutoStartService(false);
        question << name_ << metered_;
        const auto answer = bus.call(question, QDBus::Block, LongestWait);
        if (QDBusError(answer).type() != QDBusError::NoReply)
            return begin(answer);
        auto *late = new QDBusPendingCallWatcher(bus.asyncCall(question, NoLimit), this);
        connect(late, &QDBusPendingCallWatcher::finished, this, [this, late] {
            late->deleteLater();
            begin(late->reply());
        });
    }

private slots:
    void propertiesChanged(const QString &, const QVariantMap &changed) {
        if (!changed.contains(metered_))
            return;
        setMetered(changed[metered_]);
        readMachine();
    }

private:
    static void setMetered(const QVariant &answer) {
        constexpr uint Yes = 1, ProbablyYes = 3;
        isMetered = answer.toUInt() == Yes || answer.toUInt() == ProbablyYes;
    }
    static void begin(const QDBusMessage &answer) {
        setMetered(answer.arguments().value(0).value<QDBusVariant>().variant());
        followMachine();
    }

    const QString name_ = QStringLiteral("org.freedesktop.NetworkManager");
    const QString path_ = QStringLiteral("/org/freedesktop/NetworkManager");
    const QString properties_ = QStringLiteral("org.freedesktop.DBus.Properties");
    const QString metered_ = QStringLiteral("Metered");
};

void followNetworkManager() {
    (new NetworkManager(QCoreApplication::instance()))->follow();
}

} // namespace
Q_COREAPP_STARTUP_FUNCTION(followNetworkManager)

NetworkStatus Reachability::status() {
    return present;
}

Observation Reachability::observe(std::function<void(NetworkStatus)> changed) {
    return observers().add({}, std::move(changed));
}

unsigned Reachability::changes() {
    return changesSoFar;
}

bool Reachability::reaches(const QUrl &url) {
    if (present != NetworkStatus::NotReachable)
        return true;
    return !pretended && (url.host() == u"localhost" || QHostAddress(url.host()).isLoopback());
}

QString Reachability::localAddress() {
    // Real cards first: the bridges of containers and virtual machines lead nowhere outside.
    auto cards = QNetworkInterface::allInterfaces();
    std::stable_partition(cards.begin(), cards.end(), [](const QNetworkInterface &card) {
        return QFileInfo::exists("/sys/class/net/" + card.name() + "/device");
    });
    for (const auto &card : std::as_const(cards)) {
        if (!card.flags().testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning) ||
            card.flags().testAnyFlags(QNetworkInterface::IsLoopBack | QNetworkInterface::IsPointToPoint))
            continue;
        for (const auto &entry : card.addressEntries())
            if (entry.ip().protocol() == QAbstractSocket::IPv4Protocol)
                return entry.ip().toString();
    }
    return {};
}

void Reachability::pretend(NetworkStatus status) {
    pretended = true;
    change(status);
}

#include "Reachability.moc"
