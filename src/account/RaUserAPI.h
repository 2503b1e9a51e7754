#pragma once

#include "account/RaUserDic.h"
#include "foundation/network/RaUserRequest.h"
#include "platform/core/Deferred.h"

enum class LogInNetwork;
struct ThirdAuthorization;

enum class UserAPI {
    Register = 0,
    Login = 1,
    Info = 2,
    Search = 3,
    CheckDump = 4,
    Alter = 5,
    Avatar = 6,
    Cover = 7,
    LoginWithQQ = 8,
    LoginWithSinaWeibo = 9,
    AltPwd = 12,
    FindPwd = 13,
    // The music circle's calls. This program doesn't know their service, so they fail.
    StarList = 14,
    Friends = 15,
    Shares = 16,
    Notices = 17,
    PrivateMessages = 18,
};

struct RaUserDicResult {
    UserAPI apiType;
    int errCode;        // a ResultCode, or one of the service's own
    QVariantMap detail; // the whole reply, or what went wrong

    [[nodiscard]] bool isSuccess() const { return errCode == ResultCode::Success; }
    [[nodiscard]] QString message() const; // its "msg"
};

class RaUserAPIDelegate {
public:
    virtual ~RaUserAPIDelegate() = default;
    virtual void apiDidFinishedWithResult(const RaUserDicResult &result) = 0;
};

// One kind of call to the account service. A run ends in one result, on the main thread and perhaps before it
// returns, unless it is cancelled or run again. What succeeds also changes the current user.
//     RaUserDicLogin parameters;
//     parameters.setParam_user_name(name);
//     parameters.setParam_password(password);
//     call_ = RaUserAPI::create(UserAPI::Login);
//     call_->runAPIWithParam(parameters, {weak(this), [this](const RaUserDicResult &result) { ... }});
class RaUserAPI : public RaElement, public std::enable_shared_from_this<RaUserAPI> {
public:
    using Handler = Deferred<const RaUserDicResult &>;

    [[nodiscard]] static std::shared_ptr<RaUserAPI> create(UserAPI api);

    void setDelegate(const std::weak_ptr<RaUserAPIDelegate> &delegate) { delegate_ = delegate; }
    void runAPIWithParam(const RaUserDicBase &parameters);
    void runAPIWithParam(const RaUserDicBase &parameters, const Handler &handleResult); // not to the delegate

    [[nodiscard]] UserAPI api() const { return api_; }
    [[nodiscard]] bool isRunning() const { return req_ || authorization_; }
    void cancel(); // forgets the handler and the delegate too
    void destroy() override;
    [[nodiscard]] QString brief() const;

private:
    explicit RaUserAPI(UserAPI api) : api_(api) {}

    void start(const RaUserRequest::Pointer &request, const QVariantMap &args = {});
    void authorize(LogInNetwork network);
    void logInThrough(LogInNetwork network, const ThirdAuthorization &answer);
    [[nodiscard]] QVariantMap applied(const QVariantMap &reply, const QVariantMap &args,
                                      bool isSameSession) const;
    void sendBackData(const QVariantMap &reply);
    void sendBackData(RaUserDicResult result);

    const UserAPI api_;
    std::weak_ptr<RaUserAPIDelegate> delegate_;
    std::optional<Handler> handler_;
    RaUserRequest::Pointer req_;
    Observation authorization_;
};
