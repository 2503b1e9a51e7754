/*
 * Keeps the only-Wi-Fi mode, stores each change of it, and tells others when it or the network
 * changes. Both ways to change the mode end in didTapSwitch(), so neither skips the storing or the
 * notices.
 */
#include "foundation/network/RaNetworkSwitcher.h"

#include "foundation/FoundationServices.h"
#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/RaSerialization.h"
#include "platform/core/Bundle.h"

namespace {

const QString StateKey = QStringLiteral("RaNetworkSwitcherState");

} // namespace

// The mode is declared before netChanged_ and is therefore read before the observer, which uses
// it, is set up.
RaNetworkSwitcher::RaNetworkSwitcher()
    : onlyWifiMode_(RaSerialization::objectForKey(StateKey).toBool()),
      netChanged_(Notices::NetChanged.observe([this](const NetChange &change) {
          if (onlyWifiMode_ && change.newNet == NetworkType::Cellular)
              Notices::NetLimited.post();
          Notices::NetworkUseChanged.post();
      })) {}

void RaNetworkSwitcher::setOnlyWifiMode(bool on) {
    if (on != onlyWifiMode_)
        didTapSwitch();
}

void RaNetworkSwitcher::didTapSwitch() {
    const bool on = !onlyWifiMode_;
    // Set before anyone is told, so that an observer or delegate who asks warnning() gets the new
    // answer.
    onlyWifiMode_ = on;
    RaSerialization::addObject(on, StateKey);
    if (on)
        warned = 0;
    keyDidChange({QStringLiteral("onlyWifiMode"), !on, on});
    foundationServices().showToast(
        Bundle::text(on ? QStringLiteral("Only connect in Wi-Fi") : QStringLiteral("Cellar connect")));
    if (const auto delegate = delegate_.lock())
        on ? delegate->trunOnNetworkSwitcher(*this) : delegate->trunOffNetworkSwitcher(*this);
    // On Wi-Fi or without a network, warnning() is false in either mode, so the switch changes
    // nothing for those who wait.
    if (networkState() == NetworkState::Cellular)
        Notices::NetworkUseChanged.post();
}

bool RaNetworkSwitcher::warnning() const {
    return onlyWifiMode_ && networkState() == NetworkState::Cellular;
}

RaNetworkSwitcher::NetworkState RaNetworkSwitcher::networkState() {
    const auto &network = GeneralParameter::sharedParameter();
    return network.isWiFi()       ? NetworkState::WiFi
           : network.isCellular() ? NetworkState::Cellular
                                  : NetworkState::None;
}
