/*
 * Runs one account operation at a time and hands its result to a handler or delegate. An ordinary
 * operation is looked up in a table, its parameters are checked, and a request is sent; a log-in
 * through an outside network first waits for that network's notice and then sends its token. Both
 * ways meet in start, where a success is applied to the current user before the caller hears of
 * it. Refusals found earlier go straight to sendBackData, so they can arrive before
 * runAPIWithParam returns.
 */
#include "account/RaUserAPI.h"

#include "account/AccountServices.h"
#include "account/RaUser.h"
#include "account/Session.h"
#include "foundation/network/GeneralParameter.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

#include <algorithm>

namespace {

constexpr QStringView AccountPath = u"/raus/user";

template <class Parameters>
bool isA(const RaUserDicBase &parameters) {
    return dynamic_cast<const Parameters *>(&parameters) != nullptr;
}

// One row for each operation that runAPIWithParam can send or refuse; the log-ins through outside
// networks have none, as they turn off to authorize before the lookup.
constexpr struct Call {
    UserAPI api;
    bool (*takes)(const RaUserDicBase &);
    // Only for the error text; takes does the check, so both must name the same class.
    const char *parameterClass;
    // Null where there is no service to call: the parameters are still checked, and then the
    // caller gets noService.
    const char *method = nullptr;
    const char *pictureKey = nullptr; // the parameter that names the file to upload
} Calls[] = {
    {UserAPI::Register, isA<RaUserDicRegister>, "RaUserDicRegister", "register"},
    {UserAPI::Login, isA<RaUserDicLogin>, "RaUserDicLogin", "login"},
    {UserAPI::Info, isA<RaUserDicInfo>, "RaUserDicInfo", "info"},
    {UserAPI::Search, isA<RaUserDicSearch>, "RaUserDicSearch", "search"},
    {UserAPI::CheckDump, isA<RaUserDicCheckDump>, "RaUserDicCheckDump", "checkname"},
    {UserAPI::Alter, isA<RaUserDicAlter>, "RaUserDicAlter", "alter"},
    {UserAPI::Avatar, isA<RaUserDicAvatar>, "RaUserDicAvatar", "avatar", "pic"},
    {UserAPI::Cover, isA<RaUserDicCover>, "RaUserDicCover", "cover", "cover_url"},
    {UserAPI::AltPwd, isA<RaUserDicAltPwd>, "RaUserDicAltPwd", "alter_pwd"},
    {UserAPI::FindPwd, isA<RaUserDicFindPwd>, "RaUserDicFindPwd", "find_pwd"},
    {UserAPI::StarList, isA<RaUserDicGraphStarList>, "RaUserDicGraphStarList"},
    {UserAPI::Friends, isA<RaUserDicGraph>, "RaUserDicGraph"},
    {UserAPI::Shares, isA<RaUserDicGraph>, "RaUserDicGraph"},
    {UserAPI::Notices, isA<RaUserDicGraph>, "RaUserDicGraph"},
    {UserAPI::PrivateMessages, isA<RaUserDicGraph>, "RaUserDicGraph"},
};

RaUserRequest::Pointer requestOf(const Call &call, const QVariantMap &args) {
    const RaUser &user = RaUser::currentActiveUser();
    QVariantMap envelope = {{"method", call.method}};
    if (user.isLoggedIn() || call.pictureKey)
        envelope.insert("access_token", user.isLoggedIn() ? user.access_token() : QStringLiteral(""));
    // A picture goes to an address of its own, ending in the method's name, and the file's path is
    // taken from the arguments: for Avatar from "pic". The other arguments are not sent.
    if (call.pictureKey)
        return RaUserRequest::withJsonBodyDataAndFile(
            ServiceAddress::secureUrl(Service::Account,
                                      AccountPath.toString() + "/alter_image/" + call.method),
            envelope, args.value(call.pictureKey).toString());
    envelope.insert("args", args);
    return RaUserRequest::create(ServiceAddress::secureUrl(Service::Account, AccountPath.toString()),
                                 envelope);
}

bool isThroughNetwork(UserAPI api) {
    return api == UserAPI::LoginWithQQ || api == UserAPI::LoginWithSinaWeibo;
}

QStringList keysOfNetworkLogIn() {
    return {"ruid",      "access_token", "expires_at",    "expires_in", "sex",       "pic",
            "nick_name", "via",          "is_local_bind", "old_name",   "cover_url", "birthday"};
}

QVariantMap unusableReply() {
    return RaUserRequest::failure(ResultCode::UnreadableReply,
                                  Bundle::text(QStringLiteral("Account Reply Unusable")));
}

} // namespace

QString RaUserDicResult::message() const {
    return Values::text(detail.value("msg"));
}

std::shared_ptr<RaUserAPI> RaUserAPI::create(UserAPI api) {
    // Other methods call shared_from_this, so an object has to be held by a shared pointer from
    // the start.
    return std::shared_ptr<RaUserAPI>(new RaUserAPI(api));
}

void RaUserAPI::runAPIWithParam(const RaUserDicBase &parameters, const Handler &handleResult) {
    handler_ = handleResult;
    runAPIWithParam(parameters);
}

void RaUserAPI::runAPIWithParam(const RaUserDicBase &parameters) {
    const auto self = shared_from_this();
    // Ends an earlier run, so that only one request or authorisation is under way.
    destroy();
    if (isThroughNetwork(api_))
        return authorize(api_ == UserAPI::LoginWithQQ ? LogInNetwork::QQ : LogInNetwork::SinaWeibo);
    const auto call = std::ranges::find(Calls, api_, &Call::api);
    if (call == std::end(Calls))
        return;
    // The class comes first, since validate can only judge the parameters of its own kind. An
    // address that is set but not secure is refused before a request is made.
    if (!call->takes(parameters))
        sendBackData({api_,
                      ResultCode::WrongParameterClass,
                      {{"msg", QStringLiteral("input param must be [%1] class").arg(call->parameterClass)}}});
    else if (!parameters.validate())
        sendBackData({api_, ResultCode::MissingParameter, parameters.errInfo()});
    else if (!call->method)
        sendBackData(RaUserRequest::noService());
    else if (ServiceAddress::isSet(Service::Account) && !ServiceAddress::isSecure(Service::Account))
        sendBackData(
            RaUserRequest::failure(ResultCode::RequestFailed, Bundle::text("account service not secure")));
    else
        start(requestOf(*call, parameters.paramDic()), parameters.paramDic());
}

void RaUserAPI::start(const RaUserRequest::Pointer &request, const QVariantMap &args) {
    req_ = request;
    // The closure keeps this object alive until the reply, and notes the session number to tell
    // applied whether the session has changed meanwhile.
    request->startWithSuccessBlock(
        [self = shared_from_this(), args, session = Session::number()](const QVariantMap &reply) {
            // Emptied before the caller hears, as a handler that starts the next run would
            // otherwise cancel this finished request.
            self->req_ = nullptr;
            const QVariantMap result = RaUserRequest::isSuccess(reply)
                                           ? self->applied(reply, args, session == Session::number())
                                           : reply;
            // Posted after a failure too, and before the caller gets the result.
            if (self->api_ == UserAPI::Alter)
                Notices::RaUserInfoUpdated.post();
            self->sendBackData(result);
        });
}

// What a success does to the current user. It turns into a failure where it is of no use.
QVariantMap RaUserAPI::applied(const QVariantMap &reply, const QVariantMap &args, bool isSameSession) const {
    RaUser &user = RaUser::currentActiveUser();
    if (api_ == UserAPI::Register || api_ == UserAPI::Login || isThroughNetwork(api_)) {
        const auto keys = isThroughNetwork(api_) ? RaModel::KeySet(keysOfNetworkLogIn()) : std::nullopt;
        // A log-in begun in session 3 and answered in session 4 is refused if somebody is logged
        // in by then; if nobody is, it still counts.
        const bool isOvertaken = !isSameSession && user.isLoggedIn();
        Session::wasAccepted();
        if (isOvertaken || !user.logIn(reply.value("data"), keys))
            return unusableReply();
        if (api_ == UserAPI::LoginWithQQ)
            RaUser::updateCurrentUserInfo();
    } else if (api_ == UserAPI::Alter && isSameSession) {
        // Takes over what was sent, not what came back.
        user.updateWithDictionary(args);
    } else if ((api_ == UserAPI::Avatar || api_ == UserAPI::Cover) && isSameSession) {
        const QUrl address = ServiceAddress::fromReply(Values::text(reply.value("url")));
        if (address.isEmpty())
            return unusableReply();
        (api_ == UserAPI::Avatar ? user.pic : user.cover_url).setDisplay(address.toString());
        // The picture was set directly, without updateWithDictionary, so it has to be saved here.
        user.saveUserInfo();
    }
    return reply;
}

void RaUserAPI::authorize(LogInNetwork network) {
    if (!GeneralParameter::sharedParameter().hasActiveNetwork())
        return sendBackData(RaUserRequest::noNetwork());
    // Observed before the network is asked: failAtOnce posts its answer inside that call, and it
    // would be missed. The closure also keeps this object alive while it waits.
    authorization_ = Notices::thirdAuthSucceed.observe(
        [self = shared_from_this(), network](const ThirdAuthorization &answer) {
            // The notice is shared by the networks; an answer from the other one leaves this
            // waiting.
            if (answer.app != AccountServices::appOf(network))
                return;
            self->authorization_.end();
            self->logInThrough(network, answer);
        });
    accountServices().thirdLoginWithShareType(network);
}

void RaUserAPI::logInThrough(LogInNetwork network, const ThirdAuthorization &answer) {
    const bool isQQ = network == LogInNetwork::QQ;
    const QString name = isQQ ? QStringLiteral("QQ") : Bundle::text("新浪微博");
    // Before the token: after a failure a network's client may still hold an older one.
    if (answer.cancelled.value_or(false))
        return sendBackData(
            RaUserRequest::failure(ResultCode::LogInCancelled, Bundle::text("目测你取消了%1登录").arg(name)));
    // Reached with cancelled unset or false. Any set value is a failure, and "null" is the text
    // that ThirdAuthorization starts with: failAtOnce, with false and "null", ends here.
    if (answer.cancelled || answer.access_token.isEmpty() || answer.access_token == u"null")
        return sendBackData(RaUserRequest::failure(ResultCode::LogInFailed,
                                                   Bundle::text("啊！%1登录失败了！为什么呢？").arg(name)));

    QVariantMap values = {{"access_token", answer.access_token}, {"openid", answer.openid}};
    if (!isQQ)
        values.insert({{"client_id", answer.client_id}, {"expires_in", Values::integer(answer.expires_in)}});
    const QString path = isQQ ? QStringLiteral("/third/login/qq") : QStringLiteral("/third/login/sina");
    start(RaUserRequest::create(ServiceAddress::secureUrl(Service::NetworkLogIn, path, Query().add(values))));
}

void RaUserAPI::sendBackData(const QVariantMap &reply) {
    sendBackData({api_, RaUserRequest::codeOf(reply), reply});
}

void RaUserAPI::sendBackData(RaUserDicResult result) {
    if (result.errCode == ResultCode::BadNetwork)
        result.detail.insert("msg", Bundle::text("网络不给力啊"));
    // Copied, since the handler may call cancel, which resets handler_ while it runs. The delegate
    // is told only when there is no handler.
    if (const auto handler = handler_)
        (*handler)(result);
    else if (const auto delegate = delegate_.lock())
        delegate->apiDidFinishedWithResult(result);
}

void RaUserAPI::cancel() {
    // The receivers go first, so nothing that ending the request sets off can reach them.
    handler_.reset();
    delegate_.reset();
    destroy();
}

void RaUserAPI::destroy() {
    const auto self = shared_from_this(); // what runs may be its last holder
    authorization_.end();
    // Emptied before cancel, so whatever that runs finds no request here.
    if (const auto request = std::exchange(req_, nullptr))
        request->cancel();
}

QString RaUserAPI::brief() const {
    return QStringLiteral("api type : %1; url : %2")
        .arg(static_cast<int>(api_))
        .arg(req_ ? req_->brief() : QString());
}
