/*
 * Wraps an HttpRequest so that its outcome reaches the caller as a dictionary with a code. The
 * create and with... functions prepare address, method and body; startWithSuccessBlock() then
 * looks for reasons not to send before it sets the handlers and starts. A reply passes through
 * resultOf(), which checks that it is readable and reports a refused account. The other outcomes
 * are built by failure(), so callers read them in the same way.
 */
#include "foundation/network/RaUserRequest.h"

#include "foundation/FoundationServices.h"
#include "foundation/network/NetworkRules.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/core/Values.h"
#include "platform/net/HttpForm.h"

#include <QFile>
#include <QFileInfo>
#include <QJsonDocument>

namespace {

QByteArray jsonOf(const QVariantMap &dictionary) {
    return QJsonDocument::fromVariant(dictionary).toJson(QJsonDocument::Compact);
}

QVariantMap resultOf(const HttpRequest &request, int session) {
    // Text that isn't JSON, or JSON that isn't an object, gives an empty map here, which has no
    // code and so ends as UnreadableReply.
    const auto result = QJsonDocument::fromJson(request.answer().body).toVariant().toMap();
    if (Values::isAbsent(result.value(QStringLiteral("code")))) // a network that wants a log-in, for one
        return RaUserRequest::failure(ResultCode::UnreadableReply, Bundle::text("login server error"));
    // The session is the one in which the request was started. A late refusal for an account that
    // has since been left must not be taken for one of the present account.
    if (RaUserRequest::codeOf(result) == ResultCode::AccountRefused &&
        session == foundationServices().session())
        Notices::NotificationRaUserAccountError.post(result);
    return result;
}

} // namespace

RaUserRequest::RaUserRequest(const QUrl &url) : request_(HttpRequest::create(url)) {
    request_->method = "POST";
    request_->timeOut = std::chrono::seconds(30);
}

RaUserRequest::Pointer RaUserRequest::create(const QUrl &url) {
    // The constructor is private, so std::make_shared couldn't call it.
    return Pointer(new RaUserRequest(url));
}

RaUserRequest::Pointer RaUserRequest::create(const QUrl &url, const QVariantMap &body) {
    const auto made = create(url);
    made->req().headers["Content-Type"] = "application/json; charset=utf-8";
    made->req().body = jsonOf(body);
    return made;
}

RaUserRequest::Pointer RaUserRequest::withJsonBodyDataAndFile(const QUrl &url,
                                                              const std::optional<QVariantMap> &body,
                                                              const QString &path) {
    const auto made = create(url);
    HttpFields fields;
    if (body)
        fields.append({QStringLiteral("json_data"), QString::fromUtf8(jsonOf(*body))});
    QList<HttpFile> files;
    // Only a null path means that there is no file. An open that fails is kept as a text until the
    // start, since there is no block to tell yet.
    if (QFile file(path); !path.isNull() && file.open(QFile::ReadOnly))
        files.append({QStringLiteral("image"), QFileInfo(path).fileName(), file.readAll()});
    else if (!path.isNull())
        made->unreadableFile_ = file.errorString();
    setMultipartForm(made->req(), fields, files);
    return made;
}

RaUserRequest::Pointer RaUserRequest::withBodyValues(const QUrl &url, const QVariantMap &values) {
    HttpFields fields;
    for (const auto &[key, value] : values.asKeyValueRange())
        fields.append({key, Values::text(value)});
    const auto made = create(url);
    setMultipartForm(made->req(), fields);
    return made;
}

RaUserRequest::Pointer RaUserRequest::withURLParamDic(const QUrl &url, const QVariantMap &values) {
    // An empty address must stay empty: with a query added it would pass the check in
    // startWithSuccessBlock() that ends in noService().
    if (values.isEmpty() || url.isEmpty())
        return create(url);
    // The pairs already in the address stay in front: "a=1" with the value b = 2 gives "a=1&b=2".
    // A key that is there already appears twice and isn't replaced.
    QStringList parts = url.query(QUrl::FullyEncoded).split(u'&', Qt::SkipEmptyParts);
    for (const auto &[key, value] : values.asKeyValueRange())
        parts.append(stringWithUrlFormat(key) + u'=' + stringWithUrlFormat(Values::text(value)));
    QUrl address = url;
    address.setQuery(parts.join(u'&'));
    return create(address);
}

RaUserRequest::Pointer RaUserRequest::withRestfulURLFormat(const QString &pattern,
                                                           const QVariantMap &values) {
    // "/user/:id/songs" with id = 7 becomes "/user/7/songs". A name without a value is left as it
    // stands, and so are "https:" and a port, as the colon has to come first.
    QStringList parts = pattern.split(u'/');
    for (QString &part : parts)
        if (part.startsWith(u':') && values.contains(part.mid(1)))
            part = stringWithUrlFormat(Values::text(values.value(part.mid(1))));
    const auto made = create(QUrl(parts.join(u'/')));
    made->setHttpMethod("GET");
    return made;
}

void RaUserRequest::setHttpMethod(const QByteArray &method) {
    request_->method = method;
}

void RaUserRequest::setSecret(const QString &secret) {
    hideInLogs(*request_, secret);
}

void RaUserRequest::startWithSuccessBlock(SuccessBlock block) {
    // On the main thread the block runs at once, before the start returns. From another thread it
    // is queued; the queued call keeps this object alive and looks at cancelled_ when its turn
    // comes. shared_from_this() needs an object owned by a shared pointer, as create() makes it.
    const auto refuse = [&](const QVariantMap &result) {
        if (RunLoop::isMain())
            return block(result);
        RunLoop::onMain({Unowned, [self = shared_from_this(), block, result] {
                             if (!self->cancelled_)
                                 block(result);
                         }});
    };
    if (request_->url.isEmpty())
        return refuse(noService());
    if (RaNetworkSwitcher::shared().warnning()) {
        Notices::NotificationWillTriggerNoWIFIWarning.postOnMain();
        return refuse(failure(ResultCode::RequestFailed, Bundle::text("WIFI 受限")));
    }
    if (!unreadableFile_.isNull())
        return refuse(failure(ResultCode::RequestFailed, unreadableFile_));
    // Neither handler captures this object: request_ belongs to it, and a shared pointer back
    // would keep both alive. The session is read now, not when the reply comes, for the comparison
    // in resultOf().
    request_->finished = {Unowned, [block, session = foundationServices().session()](HttpRequest &request) {
                              block(resultOf(request, session));
                          }};
    request_->failed = {Unowned, [block](HttpRequest &request) {
                            const auto &answer = request.answer();
                            // A refusal has a code of its own, 1000, and brings its own text; the
                            // other errors share code 5 and one general message.
                            if (answer.error == HttpError::Refused)
                                block(failure(ResultCode::OnlyWifi, answer.errorText));
                            else
                                block(failure(ResultCode::RequestFailed, Bundle::text("login server error")));
                        }};
    if (!request_->start())
        refuse(noNetwork());
}

void RaUserRequest::cancel() {
    // Stops a result that refuse() has queued for the main thread, which request_ knows nothing
    // of.
    cancelled_ = true;
    request_->cancel();
}

QString RaUserRequest::brief() const {
    return addressForLogs(*request_);
}

int RaUserRequest::codeOf(const QVariantMap &result) {
    const auto code = Values::integer(result.value(QStringLiteral("code")));
    // A code beyond int becomes 0 instead of being cut to its lower bits: 4294967297 would
    // otherwise turn into 1, which is Success.
    return std::in_range<int>(code) ? static_cast<int>(code) : 0;
}

QVariantMap RaUserRequest::failure(int code, const QString &message) {
    return {{QStringLiteral("code"), code}, {QStringLiteral("msg"), message}};
}

QVariantMap RaUserRequest::noNetwork() {
    return failure(ResultCode::NoNetwork, Bundle::text("目测你没开网啊"));
}

QVariantMap RaUserRequest::noService() {
    return failure(ResultCode::RequestFailed, Bundle::text(QStringLiteral("no service set up")));
}
