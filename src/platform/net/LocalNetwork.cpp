/*
 * Asks the network cards in turn for their Wi-Fi name, by a wireless ioctl on a socket opened just
 * for that, and returns the first that isn't empty.
 */
#include "platform/net/LocalNetwork.h"

#include <QNetworkInterface>
#include <QScopeGuard>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <linux/wireless.h>

QString wifiNetworkName() {
    const int asking = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (asking < 0)
        return {};
    const auto closing = qScopeGuard([asking] { close(asking); });
    for (const auto &card : QNetworkInterface::allInterfaces()) {
        // One byte more than the kernel may fill, so a name of full length still ends in zero.
        std::array<char, IW_ESSID_MAX_SIZE + 1> ssid{};
        iwreq question{};
        qstrncpy(question.ifr_name, card.name().toLocal8Bit().constData(), sizeof question.ifr_name);
        question.u.essid = {ssid.data(), IW_ESSID_MAX_SIZE, 0};
        if (ioctl(asking, SIOCGIWESSID, &question) == 0 && ssid.front() != 0)
            return QString::fromUtf8(ssid.data());
    }
    return {};
}
