#include "platform/net/Reachability.h"

#include "platform/core/ObserverTable.h"
#include "platform/core/RunLoop.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QFileInfo>
#include <QHostAddress>
#include <QNetworkInformation>
#include <QNetworkInterface>

namespace {

std::atomic<NetworkStatus> present = NetworkStatus::ReachableViaWiFi;
std::atomic<bool> pretended = false;

ObserverTable<NetworkStatus> &observers() {
    static auto *table =
        new ObserverTable<NetworkStatus>; // outlives whatever still asks while the program ends
    return *table;
}

void change(NetworkStatus status) {
    if (present.exchange(status) == status)
        return;
    if (RunLoop::isMain())
        observers().tell({}, status);
    else
        RunLoop::onMain({Unowned, [status] { observers().tell({}, status); }});
}

void followMachine() {
    using Information = QNetworkInformation;
    const auto read = [] {
        const auto *machine = Information::instance();
        if (pretended)
            return;
        if (machine->reachability() == Information::Reachability::Disconnected)
            change(NetworkStatus::NotReachable);
        else
            change(machine->isMetered() ||
                           machine->transportMedium() == Information::TransportMedium::Cellular
                       ? NetworkStatus::ReachableViaWWAN
                       : NetworkStatus::ReachableViaWiFi);
    };
    // Without anything that watches the network, it is taken to be there.
    if (!Information::loadBackendByFeatures(Information::Feature::Reachability |
                                            Information::Feature::Metered) &&
        !Information::loadBackendByFeatures(Information::Feature::Reachability))
        return;
    const auto *machine = Information::instance();
    QObject::connect(machine, &Information::reachabilityChanged, read);
    QObject::connect(machine, &Information::transportMediumChanged, read);
    QObject::connect(machine, &Information::isMeteredChanged, read);
    read();
}

// Qt waits half a minute for a network manager that is there but doesn't answer. So we ask it first, and go
// on without it until it does.
void followMachineOnceItAnswers() {
    constexpr int LongestWait = 500, NoLimit = std::numeric_limits<int>::max(); // ms
    auto question = QDBusMessage::createMethodCall(
        QStringLiteral("org.freedesktop.NetworkManager"), QStringLiteral("/org/freedesktop/NetworkManager"),
        QStringLiteral("org.freedesktop.DBus.Properties"), QStringLiteral("Get"));
    question.setAutoStartService(false);
    question << QStringLiteral("org.freedesktop.NetworkManager") << QStringLiteral("State");
    const auto bus = QDBusConnection::systemBus();
    if (QDBusError(bus.call(question, QDBus::Block, LongestWait)).type() != QDBusError::NoReply)
        return followMachine();
    auto *late = new QDBusPendingCallWatcher(bus.asyncCall(question, NoLimit));
    QObject::connect(late, &QDBusPendingCallWatcher::finished, late, [late] {
        late->deleteLater();
        followMachine();
    });
}

} // namespace
Q_COREAPP_STARTUP_FUNCTION(followMachineOnceItAnswers)

NetworkStatus Reachability::status() {
    return present;
}

Observation Reachability::observe(std::function<void(NetworkStatus)> changed) {
    return observers().add({}, std::move(changed));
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
