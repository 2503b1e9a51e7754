/*
 * Turns services, pages and values into configured texts, and builds URLs from them. An enum value
 * is looked up in its table, and the name found there is the key for ServiceConfiguration. url()
 * joins host, path and query once the host has proved to be a web address, and secureUrl() passes
 * that result on if mayCarrySecrets() agrees. Query gathers encoded parts and leaves the common
 * parameters open until text() is called.
 */
#include "online/ServiceAddress.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/network/RaNetworkSwitcher.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "platform/core/Values.h"
#include "platform/net/Reachability.h"
#include "platform/net/WebAddress.h"

#include <QHostAddress>
#include <algorithm>

namespace {

template <class Thing>
struct Line {
    Thing thing;
    const char *name;
};

constexpr Line<Service> ServiceLines[] = {
    {Service::Configuration, "online.configuration.host"},
    {Service::Plaza, "online.plaza.host"},
    {Service::Lists, "online.lists.host"},
    {Service::Splash, "online.splash.host"},
    {Service::Radio, "online.radio.host"},
    {Service::Search, "online.search.host"},
    {Service::Songs, "online.songs.host"},
    {Service::HotWords, "online.hotwords.host"},
    {Service::Recommend, "recommend.host"},
    {Service::OnlineWeb, "web.host"},
    {Service::MusicCircle, "circle.host"},
    {Service::Lyrics, "lyrics.host"},
    {Service::PictureSearch, "pictures.host"},
    {Service::SingerPictures, "singers.host"},
    {Service::Skins, "skins.host"},
    {Service::CloudEffects, "effects.host"},
    {Service::Account, "account.host"},
    {Service::NetworkLogIn, "account.network.host"},
    {Service::Social, "social.host"},
    {Service::UserData, "userdata.host"},
    {Service::ListDetails, "listdetails.host"},
    {Service::Update, "update.host"},
    {Service::Feedback, "feedback.host"},
    {Service::RecommendedApps, "apps.host"},
    {Service::ClickLog, "apps.log.host"},
};

constexpr Line<ServicePage> PageLines[] = {
    {ServicePage::UploadHelp, "page.upload-help"}, {ServicePage::MakerHome, "page.maker"},
    {ServicePage::Microblog, "page.microblog"},    {ServicePage::PartnerStore, "page.partner-store"},
    {ServicePage::WebSearch, "page.web-search"},
};

constexpr Line<ServiceValue> ValueLines[] = {
    {ServiceValue::LyricKey, "lyrics.key"},
    {ServiceValue::PictureKey, "pictures.key"},
    {ServiceValue::ReservedUserId, "account.reserved-user"},
    {ServiceValue::WebMailSuffix, "account.webmail-suffix"},
    {ServiceValue::WeChatAccount, "contact.wechat"},
    {ServiceValue::SupportMail, "contact.support"},
    {ServiceValue::BusinessMail, "contact.business"},
    {ServiceValue::MusicCircleMail, "contact.circle"},
};

// Taking the table by reference lets the compiler deduce its length. A thing without a row gives a
// null name, so a new enum value needs its row here as well.
template <class Thing, std::size_t Count>
QString nameOf(Thing thing, const Line<Thing> (&lines)[Count]) {
    const auto line = std::ranges::find(lines, thing, &Line<Thing>::thing);
    return line == std::end(lines) ? QString() : QString::fromLatin1(line->name);
}

QString hostOf(Service service) {
    return ServiceConfiguration::host(nameOf(service, ServiceLines));
}

bool isThisMachine(const QUrl &url) {
    return url.host() == u"localhost" || QHostAddress(url.host()).isLoopback();
}

// Commas stay, as lists of ids are written with them.
QString encoded(const QString &text) {
    return QString::fromLatin1(QUrl::toPercentEncoding(text, ","));
}

} // namespace

Query &Query::add(const QString &key, const QString &value) {
    // Key and value are encoded apart, so "a&b" becomes "a%26b" and can't start another parameter.
    // The "=" also keeps the part from ever being null, which is the mark of the common
    // parameters.
    parts_.append(encoded(key) + u'=' + encoded(value));
    return *this;
}

Query &Query::add(const QVariantMap &values) {
    // A QVariantMap is walked in the order of its keys, not in that of insertion.
    for (auto entry = values.begin(); entry != values.end(); ++entry)
        add(entry.key(), Values::text(entry.value()));
    return *this;
}

Query &Query::addCommonParameters() {
    parts_.append(QString());
    return *this;
}

QString Query::text() const {
    // Works on a copy, so that parts_ keeps its null marks and a later call reads the common
    // parameters afresh.
    QStringList parts = parts_;
    for (QString &part : parts)
        if (part.isNull())
            part = GeneralParameter::sharedParameter().generalParameter();
    return parts.join(u'&');
}

bool ServiceAddress::isSet(Service service) {
    return !fromReply(hostOf(service)).isEmpty();
}

bool ServiceAddress::isReachable(Service service) {
    return Reachability::reaches(QUrl(hostOf(service)));
}

bool ServiceAddress::mayBeAsked(Service service) {
    // The network mode is asked first; when it warns, reachability isn't tested at all.
    return !RaNetworkSwitcher::shared().warnning() && isReachable(service);
}

QUrl ServiceAddress::url(Service service, const QString &path, const Query &query) {
    // Checked before the query is written, so the common parameters aren't read for a service
    // without an address.
    if (!isSet(service))
        return {};
    const QString parameters = query.text();
    // Host and path are joined as plain text: without its leading "/" a path would run on into the
    // host name.
    return QUrl(hostOf(service) + path + (parameters.isEmpty() ? QString() : u'?' + parameters));
}

// Encoding turns "/" into "%2F", so a value stays within one segment of the path.
QString ServiceAddress::segment(const QString &value) {
    // No encoding keeps these two from leading to another path.
    return value == u"." || value == u".." ? QStringLiteral("_") : encoded(value);
}

bool ServiceAddress::isSecure(Service service) {
    // Any path would do for this test, as the decision rests on scheme and host.
    return !secureUrl(service, QStringLiteral("/")).isEmpty();
}

QUrl ServiceAddress::secureUrl(Service service, const QString &path, const Query &query) {
    const QUrl address = url(service, path, query);
    return mayCarrySecrets(address) ? address : QUrl();
}

bool ServiceAddress::mayCarrySecrets(const QUrl &url) {
    // QUrl keeps the scheme in lower case, so an exact comparison is enough.
    return url.scheme() == u"https" || (isWebAddress(url) && isThisMachine(url));
}

QString ServiceAddress::provider(Service service) {
    const QUrl address = fromReply(hostOf(service));
    // An address without a port is named with 80. One that fromReply() refused has an empty host,
    // and so gives an empty text.
    return isThisMachine(address) ? QStringLiteral("localhost:%1").arg(address.port(80)) : address.host();
}

QUrl ServiceAddress::fromReply(const QString &address) {
    const QUrl url(address);
    return isWebAddress(url) ? url : QUrl();
}

QUrl ServiceAddress::page(ServicePage page) {
    return fromReply(ServiceConfiguration::value(nameOf(page, PageLines)));
}

QString ServiceAddress::value(ServiceValue value) {
    return ServiceConfiguration::value(nameOf(value, ValueLines));
}

QUrl ServiceAddress::singerPicture(int singerId) {
    // The divisions drop their remainders: singer 5100 is found at /singerpic/20/728/5100_208.jpg.
    return url(
        Service::SingerPictures,
        QStringLiteral("/singerpic/%1/%2/%3_208.jpg").arg(singerId / 255).arg(singerId / 7).arg(singerId));
}
