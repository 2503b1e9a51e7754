/*
 * Gathers the facts about app, device and network that describe this client, and gives them out as
 * a query string or as a map. Most are read once in the constructor. The network type follows a
 * reachability observer that posts a notice when it changes, and the two identifiers are fetched
 * on first use. Callers reach the one instance through sharedParameter, which also announces the
 * first network type.
 */
#include "foundation/network/GeneralParameter.h"

#include "foundation/FoundationServices.h"
#include "foundation/base/NilSafeCollections.h"
#include "foundation/device/DeviceFacts.h"
#include "foundation/network/DeviceModelName.h"
#include "foundation/network/RaUDIDTools.h"
#include "foundation/storage/SettingsDictionary.h"
#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"
#include "platform/core/PropertyList.h"

namespace {

const QString AppName = QStringLiteral("zeriziv");

QString channel() {
    const auto path = Bundle::pathForResource(QStringLiteral("ReleaseConfig"), QStringLiteral("plist"));
    return PropertyList::readDictionary(path).value(QStringLiteral("ChannelNumber")).toString();
}

QString firstRunFlag() {
    const auto key = QStringLiteral("Activated");
    // Looked up before the key is written, so the first run answers "0" and later ones "1". A
    // second call within the first run would already answer "1", which is why the constructor
    // keeps the result.
    const bool ranBefore = sharedSettingsDictionary()->contains(key);
    if (!ranBefore)
        changeSetting(key, QStringLiteral("1"));
    return ranBefore ? QStringLiteral("1") : QStringLiteral("0");
}

NetworkType typeOf(NetworkStatus status) {
    return status == NetworkStatus::NotReachable       ? NetworkType::None
           : status == NetworkStatus::ReachableViaWWAN ? NetworkType::Cellular
                                                       : NetworkType::WiFi;
}

} // namespace

GeneralParameter &GeneralParameter::sharedParameter() {
    // Of several threads arriving together, exchange lets just one post the notice; the plain read
    // before it spares later calls the write. The notice names Cellular as the old type, so
    // nothing is posted when the type is Cellular.
    auto &parameter = shared();
    // Only now that it is made: whoever is told will ask for it.
    if (!parameter.isNetworkTold_ && !parameter.isNetworkTold_.exchange(true))
        if (const auto type = parameter.netServiceType(); type != NetworkType::Cellular)
            Notices::NetChanged.postOnMain({NetworkType::Cellular, type});
    return parameter;
}

GeneralParameter::GeneralParameter()
    : orvanBuildNumber_(Bundle::information().value(QStringLiteral("CFBundleVersion")).toString()),
      deviceId_(deviceModelName(deviceFacts().model)),
      channelNumber_(channel()),
      platformNumber_(deviceFacts().isPad ? QStringLiteral("s500") : QStringLiteral("s310")),
      splus_(deviceFacts().systemVersion),
      active_(firstRunFlag()),
      idfa_(deviceFacts().advertisingIdentifier),
      reachability_(Reachability::observe([this](NetworkStatus status) {
          // Different statuses can map to one type, so types are compared, not statuses. exchange
          // stores the new one and returns the old in a single step.
          const auto type = typeOf(status);
          if (const auto old = netServiceType_.exchange(type); old != type)
              Notices::NetChanged.post({old, type});
      })) {
    // This first value is set without a notice, since the instance isn't finished yet;
    // sharedParameter posts it afterwards.
    netServiceType_ = typeOf(Reachability::status());
}

// Only when a request is really made.
const GeneralParameter::Identifiers &GeneralParameter::identifiers() const {
    // Threads that arrive together wait here until both identifiers are set, so the reference
    // returned below never shows a half-filled pair.
    std::call_once(identifiersMade_, [this] {
        identifiers_ = {RaUDIDTools::openUDIDString(), RaUDIDTools::UUIDString()};
    });
    return identifiers_;
}

QString GeneralParameter::openUDID() const {
    return identifiers().openUdid;
}

QString GeneralParameter::uuid() const {
    return identifiers().uuid;
}

QString GeneralParameter::generalParameter() const {
    // The multi-argument arg fills all places in one pass, so a "%1" inside a value isn't replaced
    // in turn. The remaining two values go into a second text that numbers its places anew. The
    // device name goes through stringWithUrlFormat, since it can hold spaces and brackets, as in
    // "iPad Mini (WiFi)".
    return QStringLiteral(
               "app=%1&v=v%2&uid=&mid=%3&f=%4&s=%5&imsi=&hid=&splus=%6&active=%7&net=%8&openudid=%9")
               .arg(AppName, orvanBuildNumber_, stringWithUrlFormat(deviceId_), channelNumber_,
                    platformNumber_, splus_, active_, QString::number(static_cast<int>(netServiceType())),
                    openUDID()) +
           QStringLiteral("&uuid=%1&idfa=%2").arg(uuid(), idfa_);
}

QVariantMap GeneralParameter::dictionaryValue() const {
    const auto none = QStringLiteral("");
    const auto user = foundationServices().loggedInUser();
    // Not quite the query string's fields: the openUDID goes under "openid" instead of "openudid",
    // the device name is left unformatted, and "rid" is added for the logged-in user, with empty
    // text when that is 0.
    QVariantMap values{
        {QStringLiteral("uid"), none},
        {QStringLiteral("hid"), none},
        {QStringLiteral("imsi"), none},
        {QStringLiteral("app"), AppName},
        {QStringLiteral("v"), QString(u'v' + orvanBuildNumber_)},
        {QStringLiteral("s"), platformNumber_},
        {QStringLiteral("net"), static_cast<int>(netServiceType())},
        {QStringLiteral("mid"), deviceId_},
        {QStringLiteral("splus"), splus_},
        {QStringLiteral("active"), active_},
        {QStringLiteral("rid"), user != 0 ? QVariant(user) : none},
        {QStringLiteral("openid"), openUDID()},
        {QStringLiteral("uuid"), uuid()},
        {QStringLiteral("idfa"), idfa_},
    };
    setObject(values, QStringLiteral("f"), channelNumber_);
    return values;
}
