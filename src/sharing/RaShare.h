#pragma once

#include "account/AccountServices.h"
#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"
#include "platform/ui/drawing/UIImage.h"

#include <map>

namespace Notices {
// A share has ended; true when its target has taken it.
inline constexpr Notice<bool> NotificationRaShareDidFinished{u"NotificationRaShareDidFinished"};
} // namespace Notices

enum class ShareTarget {
    QQFriends = 0,
    QZone = 1,
    TencentWeibo = 2,
    SinaWeibo = 3,
    WeChatFriends = 4,
    WeChatTimeline = 5,
    Message = 6,
    Mail = 7,
    MusicCircle = 8,
};

// What is shared, and where.
struct RaShareModel {
    QString title;
    QString content;
    ShareTarget shareTo = ShareTarget::Mail;
    UIImage preview = {};
};

// The way to one target.
class ShareClient {
public:
    virtual ~ShareClient() = default;
    // It tells why the target didn't take it; nothing when all is well.
    virtual void post(const RaShareModel &model, const Deferred<const QString &> &finished) = 0;
    virtual bool openURL(const QUrl &) { return false; } // the network calls back; false: not awaited
    virtual bool authorize() { return false; }           // for a log-in; true: it posts thirdAuthSucceed
};

// Hands what is shared to its target's client. The one that comes with the program opens the desktop's mail
// program; no other target can be reached without a client of its own. Main thread.
class RaShare : public RaBaseSingleton<RaShare> {
public:
    void setClient(ShareTarget target, std::shared_ptr<ShareClient> client) {
        clients_[target] = std::move(client);
    }
    [[nodiscard]] bool canReach(ShareTarget target) const { return clients_.contains(target); }
    [[nodiscard]] static QString nameOf(ShareTarget target);

    void share(const RaShareModel &model); // ends in NotificationRaShareDidFinished
    void thirdLoginWithShareType(LogInNetwork network);
    bool openURL(const QUrl &url); // for the client that was used last

private:
    friend RaBaseSingleton;
    RaShare();
    ShareClient *use(ShareTarget target); // null without one

    std::map<ShareTarget, std::shared_ptr<ShareClient>> clients_;
    std::shared_ptr<ShareClient> inUse_;
};
