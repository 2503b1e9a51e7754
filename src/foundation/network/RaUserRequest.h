#pragma once

#include "foundation/base/RaCollector.h"
#include "platform/core/Notice.h"

#include <QUrl>
#include <QVariantMap>
#include <atomic>

class HttpRequest;

namespace Notices {
// The service's reply, when it no longer accepts the account. Not for a request of an earlier session.
inline constexpr Notice<QVariantMap> NotificationRaUserAccountError{u"NotificationRaUserAccountError"};
} // namespace Notices

// The "code" of a result. The services have many more of their own.
namespace ResultCode {
enum : int {
    WrongParameterClass = -1,
    Success = 1,
    MissingParameter = 2,
    BadNetwork = 3,
    UnreadableReply = 4,
    RequestFailed = 5,
    NoNetwork = 6,
    LogInCancelled = 7,
    LogInFailed = 8,
    OnlyWifi = 1000,
    AccountRefused = 30305,
};
} // namespace ResultCode

// One exchange with a service that answers in JSON. Whatever happens, its caller hears of it once, as a
// dictionary with a "code": what the service answered, or why there is no answer.
class RaUserRequest : public RaElement, public std::enable_shared_from_this<RaUserRequest> {
public:
    using Pointer = std::shared_ptr<RaUserRequest>;
    using SuccessBlock = std::function<void(const QVariantMap &result)>;

    // These post: nothing, the dictionary as JSON ...
    static Pointer create(const QUrl &url);
    static Pointer create(const QUrl &url, const QVariantMap &body);
    // ... a multipart form with the JSON as "json_data" and the file, if one is named, as "image" ...
    static Pointer withJsonBodyDataAndFile(const QUrl &url, const std::optional<QVariantMap> &body,
                                           const QString &path);
    // ... a multipart form with a field for each value, and nothing but the values in the address.
    static Pointer withBodyValues(const QUrl &url, const QVariantMap &values);
    static Pointer withURLParamDic(const QUrl &url, const QVariantMap &values);
    // Gets the address, with each part ":name" of its path replaced by that value.
    static Pointer withRestfulURLFormat(const QString &pattern, const QVariantMap &values);

    void setHttpMethod(const QByteArray &method);
    void setSecret(const QString &secret); // a part of the address that no log may show
    HttpRequest &req() const { return *request_; }

    // The block runs on the main thread. A request that may not use the network now has ended before this
    // returns there.
    void startWithSuccessBlock(SuccessBlock block);
    void cancel(); // nobody hears of it any more
    void destroy() override { cancel(); }

    [[nodiscard]] QString brief() const; // its address, fit for a log

    [[nodiscard]] static int codeOf(const QVariantMap &result);
    [[nodiscard]] static bool isSuccess(const QVariantMap &result) {
        return codeOf(result) == ResultCode::Success;
    }
    [[nodiscard]] static QVariantMap failure(int code, const QString &message);
    [[nodiscard]] static QVariantMap noNetwork();
    [[nodiscard]] static QVariantMap noService(); // what a request without an address ends in

private:
    explicit RaUserRequest(const QUrl &url);

    const std::shared_ptr<HttpRequest> request_;
    QString unreadableFile_; // why the file to send can't be read
    std::atomic<bool> cancelled_ = false;
};
