#pragma once

#include <QUrl>
#include <QVariantMap>

// What services.conf names; the file says what each is for.
enum class Service {
    Configuration,
    Plaza,
    Lists,
    Splash,
    Radio,
    Search,
    Songs,
    HotWords,
    Recommend,
    OnlineWeb,
    MusicCircle,
    Lyrics,
    PictureSearch,
    SingerPictures,
    Skins,
    CloudEffects,
    Account,
    NetworkLogIn,
    Social,
    UserData,
    ListDetails,
    Update,
    Feedback,
    RecommendedApps,
    ClickLog,
};
enum class ServicePage { UploadHelp, MakerHome, Microblog, PartnerStore, WebSearch };
enum class ServiceValue {
    LyricKey,
    PictureKey,
    ReservedUserId,
    WebMailSuffix,
    WeChatAccount,
    SupportMail,
    BusinessMail,
    MusicCircleMail,
};

// The query of a URL, in the order in which it is written. Values are given plain and encoded here, once:
//     Query().add("q", words).add("page", 2).addCommonParameters()
class Query {
public:
    Query &add(const QString &key, const QString &value);
    Query &add(const QString &key, qint64 value) { return add(key, QString::number(value)); }
    Query &add(const QVariantMap &values);
    Query &addCommonParameters(); // those of GeneralParameter, read only when a URL is really made

    [[nodiscard]] QString text() const; // without the "?"

private:
    QStringList parts_; // a null one stands for the common parameters
};

// The one way to a service's address. What has none is not asked: an empty URL is the sign. Any thread.
namespace ServiceAddress {

[[nodiscard]] bool isSet(Service service);
[[nodiscard]] bool isReachable(Service service); // also without the internet, if it is near
[[nodiscard]] bool mayBeAsked(Service service);  // it is, and the only-Wi-Fi mode allows it

// The path is the program's own text and begins with "/"; what comes from outside goes through segment().
[[nodiscard]] QUrl url(Service service, const QString &path, const Query &query = {});
[[nodiscard]] QString segment(const QString &value);

// For a request with a password or a token: also empty when the address may not carry one.
[[nodiscard]] bool isSecure(Service service);
[[nodiscard]] QUrl secureUrl(Service service, const QString &path, const Query &query = {});
[[nodiscard]] bool mayCarrySecrets(const QUrl &url); // https, or http to this machine itself

// Who answers there: the host, whose certificate proves its name and no port; on this machine, where each
// program has its own, the port too. Empty without an address.
[[nodiscard]] QString provider(Service service);

// An address that a reply names; empty unless it is http or https. ReplyEntry::webAddress reads one as text.
[[nodiscard]] QUrl fromReply(const QString &address);

[[nodiscard]] QUrl page(ServicePage page);
[[nodiscard]] QString value(ServiceValue value); // "" when it isn't set

[[nodiscard]] QUrl singerPicture(int singerId); // 208 pixels square

} // namespace ServiceAddress
