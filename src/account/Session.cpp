#include "account/Session.h"

#include "foundation/application/RaUtil.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/storage/UnsavedChange.h"
#include "online/ServiceAddress.h"
#include "platform/core/DispatchQueue.h"
#include "platform/core/Home.h"
#include "platform/core/Keychain.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Singleton.h"
#include "platform/core/Values.h"

#include <QFile>
#include <atomic>
#include <future>

namespace {

constexpr char KeychainService[] = "ORVANORVANORVANORVAN";
constexpr auto WaitForKeychain = std::chrono::seconds(2);

constexpr char UserKey[] = "user";
constexpr char LastUserKey[] = "lastLoggedUser";
constexpr char TokenKey[] = "access_token";
constexpr char ProvidersKey[] = "services";

QString usersFolder() {
    return dataFolderPath() + QStringLiteral("/User/");
}

// Of the log-in that such a file tells of: who gets its token, the account's own service first. Empty while
// no service has known it.
QStringList providersIn(const QVariantMap &info) {
    return Values::text(info.value(ProvidersKey)).split(u' ', Qt::SkipEmptyParts);
}

// The end of all names that belong to accounts of this service. The first that the home had one at needs
// none.
QString markOfService() {
    const QString provider = ServiceAddress::provider(Service::Account);
    const QString first =
        providersIn(PropertyList::readDictionary(usersFolder() + QStringLiteral("info.plist"))).value(0);
    return provider.isEmpty() || first.isEmpty() || provider == first ? QString() : u'@' + provider;
}

struct State {
    std::atomic<qint64> userId = 0;
    std::atomic<int> number = 0;
    const QString markOfService = ::markOfService();
    const DispatchQueue keychain = DispatchQueue::serial(QStringLiteral("session"));
    QString keptToken;     // what the keychain has for this session
    QStringList providers; // who may get it
};

State &state() {
    return Singleton<State>::get();
}

QString infoPath() {
    const QString path = usersFolder() + QStringLiteral("info%1.plist").arg(state().markOfService);
    ensureDirectoryExists(usersFolder());
    RaUtil::ensurePathExistAt(path, false);
    return path;
}

// All that the token is sent to, as services.conf has them now.
QStringList providersWithToken() {
    QStringList providers;
    for (const Service service :
         {Service::Account, Service::UserData, Service::CloudEffects, Service::MusicCircle})
        if (const QString provider = ServiceAddress::provider(service);
            !provider.isEmpty() && !providers.contains(provider))
            providers.append(provider);
    return providers;
}

bool mayHaveToken(const QStringList &providers) {
    return providers.isEmpty() ||
           std::ranges::all_of(
               providersWithToken(), [&](const QString &provider) { return providers.contains(provider); });
}

QString recordPath(qint64 userId) {
    return Session::folderOfUser(userId) + QStringLiteral("user.plist");
}

// Homes share the keychain, and each has a token of its own.
QString keychainAccount(qint64 userId) {
    return Session::nameOf(userId) + u'@' + Home::path();
}

} // namespace

qint64 Session::userId() {
    return state().userId;
}

int Session::number() {
    return state().number;
}

QString Session::nameOf(qint64 userId) {
    return userId == 0 ? QStringLiteral("0") : QString::number(userId) + state().markOfService;
}

QString Session::folderOfUser(qint64 userId) {
    const QString folder = usersFolder() + nameOf(userId) + u'/';
    ensureDirectoryExists(folder);
    return folder;
}

void Session::setUserId(qint64 userId) {
    state().userId = userId;
}

void Session::renumber() {
    ++state().number;
}

void Session::wasAccepted() {
    state().providers = providersWithToken();
}

void Session::save(qint64 userId, QVariantMap record) {
    const QString token = record.take(TokenKey).toString();
    if (std::exchange(state().keptToken, token) != token)
        state().keychain.async(
            [account = keychainAccount(userId), token] { Keychain::write(KeychainService, account, token); });
    const bool isRecordKept = PropertyList::write(recordPath(userId), record);
    const QVariantMap info = {{UserKey, userId},
                              {LastUserKey, record.value("user_name")},
                              {ProvidersKey, state().providers.join(u' ')}};
    if (PropertyList::readDictionary(infoPath()) != info &&
        !(isRecordKept && PropertyList::write(infoPath(), info)))
        tellOfUnsavedChange(); // the next start knows nothing of this log-in
}

void Session::end(qint64 userId) {
    QVariantMap info = PropertyList::readDictionary(infoPath());
    info.insert(UserKey, 0);
    if (!PropertyList::write(infoPath(), info))
        QFile::remove(infoPath()); // the next start must not log in again
    state().keptToken.clear();
    state().keychain.async(
        [account = keychainAccount(userId)] { Keychain::remove(KeychainService, account); });
}

QString Session::lastLoggedUserName() {
    return Values::text(PropertyList::readDictionary(infoPath()).value(LastUserKey));
}

QVariantMap Session::load(const Deferred<QVariantMap> &late) {
    const QVariantMap info = PropertyList::readDictionary(infoPath());
    const qint64 userId = Values::integer(info.value(UserKey));
    QVariantMap record = userId != 0 ? PropertyList::readDictionary(recordPath(userId)) : QVariantMap();
    const QStringList providers = providersIn(info);
    if (record.isEmpty() || !mayHaveToken(providers))
        return {};
    state().providers = providers;

    const auto reading = std::make_shared<std::packaged_task<QVariantMap()>>(
        [record, account = keychainAccount(userId)]() mutable {
            const QString token = Keychain::read(KeychainService, account).text;
            record.insert(TokenKey, token);
            return token.isEmpty() ? QVariantMap() : record;
        });
    const auto read = reading->get_future().share();
    state().keychain.async([reading] { (*reading)(); });
    if (read.wait_for(WaitForKeychain) != std::future_status::ready) {
        state().keychain.async([read] { return read.get(); }, late);
        return {};
    }
    const QVariantMap &session = read.get();
    state().keptToken = session.value(TokenKey).toString();
    return session;
}
