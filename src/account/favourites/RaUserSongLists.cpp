/*
 * Sends changes to the user's collected list ids, fetches details of lists and pulls all the ids
 * from the service. The local ids change when the service has confirmed a change or a pull has
 * brought a usable list, not when a request is sent. updateTime_ links the two: it holds back
 * pulls that follow too soon, and a change that wasn't done clears it so that the next pull goes
 * out. A new token starts a pull by itself.
 */
#include "account/favourites/RaUserSongLists.h"

#include "online/ServiceAddress.h"
#include "platform/net/HttpForm.h"

#include <QJsonDocument>

namespace {

constexpr auto BetweenPulls = std::chrono::seconds(10);

QByteArray jsonOf(const QVariant &value) {
    return QJsonDocument::fromVariant(value).toJson(QJsonDocument::Compact);
}

// A success without a list in "data" counts as a failure here, while an empty list is a valid
// answer.
bool bringsList(const QVariantMap &result) {
    return RaUserRequest::isSuccess(result) && result.value("data").typeId() == QMetaType::QVariantList;
}

// The service sends some as dictionaries, some as the JSON text of one.
QList<ReplyEntry> detailsOf(const QVariantList &elements) {
    QList<ReplyEntry> details;
    // An element that is neither a dictionary nor readable JSON is left out, so there can be fewer
    // details than ids asked for.
    for (const QVariant &element : elements)
        if (element.typeId() == QMetaType::QVariantMap)
            details.append(element.toMap());
        else if (const auto parsed = ReplyEntry::fromJson(element.toString().toUtf8()))
            details.append(*parsed);
    return details;
}

} // namespace

void RaUserSongLists::setAccessToken(const QString &token) {
    accessToken_ = token;
    syncListsWithStateAndNotification();
}

QUrl RaUserSongLists::addressWithToken(const QString &path) const {
    return ServiceAddress::secureUrl(Service::UserData, path + ServiceAddress::segment(accessToken_));
}

RaUserSongLists::RequestCode RaUserSongLists::addSongLists(const QList<ListId> &ids, const Changed &handler) {
    return change(Change::Add, ids, handler);
}

RaUserSongLists::RequestCode RaUserSongLists::removeSongLists(const QList<ListId> &ids,
                                                              const Changed &handler) {
    return change(Change::Remove, ids, handler);
}

RaUserSongLists::RequestCode RaUserSongLists::change(Change change, const QList<ListId> &ids,
                                                     const Changed &handler) {
    // The text "null" counts as no token. The handler is called before this returns, and the null
    // code tells that nothing was sent.
    if (ids.isEmpty() || accessToken_.isEmpty() || accessToken_ == u"null") {
        handler(ChangeAnswer::None, ids);
        return {};
    }
    const auto request = RaUserRequest::create(
        addressWithToken(change == Change::Add ? "/songlists/create/" : "/songlists/destroy/"),
        QVariantMap());
    request->req().body = jsonOf(ListId::toList(ids));
    request->setSecret(accessToken_);
    return sendChange(request, [this, change, ids, handler](ChangeAnswer answer) {
        if (answer == ChangeAnswer::Done)
            songListsData_.confirm(change, ids);
        else
            updateTime_.reset(); // what the service has is news
        handler(answer, ids);
    });
}

RaUserSongLists::RequestCode RaUserSongLists::fetchlistsDetail(const QList<ListId> &ids,
                                                               const Details &handler) {
    if (ids.isEmpty()) {
        handler(false, {});
        return {};
    }
    const auto request = RaUserRequest::create(ServiceAddress::url(
        Service::ListDetails, QStringLiteral("/orvan.php"), Query().add("a", "getIOSList")));
    // The ids travel as JSON text inside a form field: json_data holds {"favourites":[...]}.
    setForm(request->req(),
            {{"json_data", QString::fromUtf8(jsonOf(QVariantMap{{"favourites", ListId::toList(ids)}}))}});
    return send(request, [handler](const QVariantMap &result) {
        if (bringsList(result))
            handler(true, detailsOf(result.value("data").toList()));
        else
            handler(false, {});
    });
}

RaUserSongLists::RequestCode
RaUserSongLists::updatedNewestWithFinishedBlock(const Deferred<PullResult> &handler) {
    // After a pull at 100 s, a call at 105 s is answered at once with isFresh false, and one at
    // 110 s is sent again.
    if (updateTime_ && RunLoop::now() - *updateTime_ < BetweenPulls) {
        handler({.success = true});
        return {};
    }
    // Set before sending: a refusal is answered inside send, and the reset in that answer would be
    // overwritten if the time were noted afterwards.
    updateTime_ = RunLoop::now();
    // The handler of the pull that is replaced is not called any more.
    cancelRequestWithCode(pull_);
    songListsData_.pullBegins();
    return pull_ = send(get(addressWithToken("/songlists/"), accessToken_), [this, handler](
                                                                                const QVariantMap &result) {
               const QVariantList entries = result.value("data").toList();
               const QList<ListId> ids = ListId::fromList(entries);
               // Three entries of which none can be read are a failure, so they can't pass for an
               // empty collection. If two can be read it is a success, but pulled is told that the
               // list isn't whole.
               const bool success = bringsList(result) && ids.isEmpty() == entries.isEmpty();
               if (!success)
                   updateTime_.reset(); // the network may be there the next moment
               // The && keeps pulled from running after a failure, so a bad reply leaves the ids
               // as they are.
               handler(
                   {success, success && songListsData_.pulled(ids, ids.size() == entries.size()), success});
           });
}

// On a later turn: the token comes while the user's record is still being filled.
void RaUserSongLists::syncListsWithStateAndNotification() {
    if (accessToken_.isEmpty())
        return;
    // Both notices are posted even if the pull is skipped for coming too soon; the result then has
    // isFresh false.
    RunLoop::onMain({weak(this), [this] {
                         Notices::RaUserSonglistsUpdating.post();
                         updatedNewestWithFinishedBlock({weak(this), [](PullResult result) {
                                                             Notices::RaUserSonglistsUpdated.post(result);
                                                         }});
                     }});
}
