#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"

class HttpRequest;
class UIAlertView;

// What the update service answers.
struct ClientUpdateInfo {
    bool needUpdate = false;
    QString newestVersion;
    QString updateDescription;
    QString url;

    [[nodiscard]] static std::optional<ClientUpdateInfo> parse(const QByteArray &xml); // nothing: no answer
};

// Asks whether there is a newer version and offers it: unasked at most once a day, and the same version at
// most once a week. Without an update service it does nothing. Main thread.
class ClientUpdate : public RaBaseSingleton<ClientUpdate> {
public:
    enum class Occasion { StartUp, LyricSearch };

    static ClientUpdate &sharedClientUpdate() { return shared(); }
    ~ClientUpdate() override;

    void checkClientUpdate(Occasion occasion);
    void manualCheckClientUpdate(); // at once, and the user hears of any outcome

private:
    friend RaBaseSingleton;
    ClientUpdate() = default;

    static bool doCheckNeedClientUpdate(Occasion occasion);
    void doGetUpdateInfoFromRaServer(bool isManual);
    void doParseUpdateInfo(const ClientUpdateInfo &info, bool isManual);
    void doTellUserResult(const ClientUpdateInfo &info);

    std::shared_ptr<HttpRequest> httpRequest_;
    std::weak_ptr<UIAlertView> prompt_; // while it is on the screen
    Lifetime lifetime_;
};
