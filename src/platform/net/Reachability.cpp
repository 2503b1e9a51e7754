#include "platform/net/Reachability.h"

#include "platform/core/ObserverTable.h"
#include "platform/core/RunLoop.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusError>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QFileInfo>
#include <QHostAddress>
#include <QNetworkInterface>
#include <QNetworkProxyFactory>
#include <QSocketNotifier>
#include <QTimer>
#include <linux/rtnetlink.h>
#include <netdb.h>
#include <unistd.h>

namespace {

std::atomic<NetworkStatus> present = NetworkStatus::ReachableViaWiFi;
std::atomic<unsigned> changesSoFar = 0;
std::atomic<bool> isAlone = false;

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

// Whether this machine knows a way to there. Nothing is sent.
bool hasWayTo(const QByteArray &address) {
    addrinfo wanted{}, *place = nullptr;
    wanted.ai_flags = AI_NUMERICHOST;
    wanted.ai_socktype = SOCK_DGRAM;
    if (getaddrinfo(address, "9", &wanted, &place) != 0)
        return false;
    const int socket = ::socket(place->ai_family, place->ai_socktype | SOCK_CLOEXEC, 0);
    const bool hasWay = connect(socket, place->ai_addr, place->ai_addrlen) == 0;
    close(socket);
    freeaddrinfo(place);
    return hasWay;
}

// Only it knows its own way out. One on this machine has none but ours.
bool asksNeighbourForAll() {
    const QNetworkProxyQuery anywhere(QUrl(QStringLiteral("http://198.51.100.1/")));
    const auto proxy = QNetworkProxyFactory::proxyForQuery(anywhere).value(0).hostName();
    return !proxy.isEmpty() && proxy != u"localhost" && !QHostAddress(proxy).isLoopback();
}

class Machine : public QObject {
    Q_OBJECT

public:
    explicit Machine(QObject *parent) : QObject(parent) {
        constexpr int Settled = 500; // ms: ways are replaced one by one, and names are found a little later
        settling_.setSingleShot(true);
        settling_.setInterval(Settled);
        connect(&settling_, &QTimer::timeout, this, &Machine::read);
        followWays();
        followNetworkManager();
        read();
    }

private slots:
    void propertiesChanged(const QString &, const QVariantMap &changed) {
        if (changed.contains(metered_))
            setMetered(QDBusVariant(changed[metered_]));
        // Once the user has logged in where a page stood before everything, it is another network. One whose
        // internet comes and goes is not.
        constexpr uint Limited = 3, Full = 4; // below them: unknown, none, a log-in page
        const uint before =
            std::exchange(connectivity_, changed.value("Connectivity", connectivity_).toUInt());
        if (connectivity_ == Full && before < Limited) {
            change(NetworkStatus::NotReachable);
            read();
        }
    }
    void setMetered(const QDBusVariant &answer) {
        constexpr uint Yes = 1, ProbablyYes = 3;
        isMetered_ = answer.variant().toUInt() == Yes || answer.variant().toUInt() == ProbablyYes;
        readSoon();
    }

private:
    // However many changes follow.
    void readSoon() {
        if (!settling_.isActive())
            settling_.start();
    }
    void read() {
        // Two addresses that nobody has. Where the kernel tells nothing, the network is taken to be there.
        const bool isOffline =
            tellsOfWays_ && !hasWayTo("198.51.100.1") && !hasWayTo("2001:db8::1") && !asksNeighbourForAll();
        change(isOffline    ? NetworkStatus::NotReachable
               : isMetered_ ? NetworkStatus::ReachableViaWWAN
                            : NetworkStatus::ReachableViaWiFi);
    }

    // The kernel tells of each way that comes or goes, whoever manages the cards.
    void followWays() {
        const int kernel = socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE);
        sockaddr_nl wanted{};
        wanted.nl_family = AF_NETLINK;
        wanted.nl_groups = RTMGRP_LINK | RTMGRP_IPV4_ROUTE | RTMGRP_IPV6_ROUTE;
        tellsOfWays_ = bind(kernel, reinterpret_cast<const sockaddr *>(&wanted), sizeof wanted) == 0;
        if (!tellsOfWays_)
            return;
        connect(new QSocketNotifier(kernel, QSocketNotifier::Read, this), &QSocketNotifier::activated, this,
                [this, kernel] {
                    std::array<char, 1 << 14> unread;
                    recv(kernel, unread.data(), unread.size(), 0);
                    readSoon();
                });
    }

    // It knows whether the connection is metered. One that is there but doesn't answer holds up the start by
    // half a second at most.
    void followNetworkManager() {
        constexpr int LongestWait = 500, NoLimit = std::numeric_limits<int>::max(); // ms
        const auto name = QStringLiteral("org.freedesktop.NetworkManager");
        const auto path = QStringLiteral("/org/freedesktop/NetworkManager");
        const auto properties = QStringLiteral("org.freedesktop.DBus.Properties");
        auto bus = QDBusConnection::systemBus();
        bus.connect(name, path, properties, QStringLiteral("PropertiesChanged"), this,
                    SLOT(propertiesChanged(QString, QVariantMap)));
        auto question = QDBusMessage::createMethodCall(name, path, properties, QStringLiteral("Get"));
        question.setAutoStartService(false);
        question << name << metered_;
        const auto answer = bus.call(question, QDBus::Block, LongestWait);
        if (QDBusError(answer).type() == QDBusError::NoReply)
            bus.callWithCallback(question, this, SLOT(setMetered(QDBusVariant)), NoLimit);
        else
            setMetered(answer.arguments().value(0).value<QDBusVariant>());
    }

    const QString metered_ = QStringLiteral("Metered");
    bool tellsOfWays_ = false, isMetered_ = false;
    uint connectivity_ = 0;
    QTimer settling_;
};

} // namespace

void Reachability::followMachine() {
    new Machine(QCoreApplication::instance());
}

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
    const QString host = url.host();
    const bool isNamedHere = !host.contains(u'.') || host.endsWith(u".local"); // no other network knows it
    return !isAlone && (isNamedHere || hasWayTo(host.toLatin1()));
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

void Reachability::pretend(NetworkStatus status, bool hasNeighbours) {
    isAlone = !hasNeighbours;
    change(status);
}

#include "Reachability.moc"
