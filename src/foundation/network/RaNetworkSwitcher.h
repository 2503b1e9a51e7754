#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Notice.h"

class RaNetworkSwitcher;

// Told when the user turns the only-Wi-Fi mode on or off.
class RaNetWorkSwitcherDelegate {
public:
    virtual ~RaNetWorkSwitcherDelegate() = default;
    virtual void trunOnNetworkSwitcher(RaNetworkSwitcher &) {}
    virtual void trunOffNetworkSwitcher(RaNetworkSwitcher &) {}
};

namespace Notices {
inline constexpr Notice<> NetLimited{u"NetLimited"}; // the network turned cellular in only-Wi-Fi mode
// What may be loaded is another matter now: the network has changed, or the mode on a cellular one.
inline constexpr Notice<> NetworkUseChanged{u"NetworkUseChanged"};
// A request was refused for the mode.
inline constexpr Notice<> NotificationWillTriggerNoWIFIWarning{u"NotificationWillTriggerNoWIFIWarning"};
} // namespace Notices

// The only-Wi-Fi mode: while it is on, the cellular network is not used for online content without asking. It
// outlives the process. Whoever waits for a network that may be used hears of it through "NetworkUseChanged".
// Changed on the main thread.
class RaNetworkSwitcher : public RaBaseSingleton<RaNetworkSwitcher> {
    friend RaBaseSingleton;

public:
    bool onlyWifiMode() const { return onlyWifiMode_; }
    void setOnlyWifiMode(bool on);
    void didTapSwitch(); // what the switch button does: turns the mode over and says so
    // The mode can be watched as the key "onlyWifiMode".

    // Whether a use of the network has to be refused or confirmed now. Whether there is one at all is seen by
    // who asks for something: without the internet, this machine and its neighbours can be reached. Any
    // thread.
    bool warnning() const;
    enum class NetworkState { None = 0, Cellular = 1, WiFi = 2 };
    static NetworkState networkState();

    // For whoever warns: whether the user has been told since the mode was turned on.
    std::atomic<int> warned = 0;
    void setDelegate(const std::weak_ptr<RaNetWorkSwitcherDelegate> &delegate) { delegate_ = delegate; }

private:
    RaNetworkSwitcher();

    std::atomic<bool> onlyWifiMode_;
    std::weak_ptr<RaNetWorkSwitcherDelegate> delegate_;
    Observation netChanged_;
};
