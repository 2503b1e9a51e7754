#include "account/Session.h"

#include "foundation/application/RaUtil.h"
#include "foundation/storage/StorageRoots.h"
#include "foundation/storage/UnsavedChange.h"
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

struct State {
    std::atomic<qint64> userId = 0;
    std::atomic<int> number = 0;
    const DispatchQueue keychain = DispatchQueue::serial(QStringLiteral("session"));
    QString keptToken; // what the keychain has for this session
};

State &state() {
    return Singleton<State>::get();
}

QString usersFolder() {
    return dataFolderPath() + QStringLiteral("/User/");
}

QString infoPath() {
    const QString path = usersFolder() + QStringLiteral("info.plist");
    ensureDirectoryExists(usersFolder());
    RaUtil::ensurePathExistAt(path, false);
    return path;
}

QString recordPath(qint64 userId) {
    return Session::folderOfUser(userId) + QStringLiteral("user.plist");
}

// Homes share the keychain, and each has a token of its own.
QString keychainAccount(qint64 userId) {
    return QString::number(userId) + u'@' + Home::path();
}

} // namespace

qint64 Session::userId() {
    return state().userId;
}

int Session::number() {
    return state().number;
}

QString Session::folderOfUser(qint64 userId) {
    const QString folder = usersFolder() + QString::number(userId) + u'/';
    ensureDirectoryExists(folder);
    return folder;
}

void Session::setUserId(qint64 userId) {
    state().userId = userId;
}

void Session::renumber() {
    ++state().number;
}

void Session::save(qint64 userId, QVariantMap record) {
    const QString token = record.take(TokenKey).toString();
    if (std::exchange(state().keptToken, token) != token)
        state().keychain.async(
            [account = keychainAccount(userId), token] { Keychain::write(KeychainService, account, token); });
    const bool isRecordKept = PropertyList::write(recordPath(userId), record);
    const QVariantMap info = {{UserKey, userId}, {LastUserKey, record.value("user_name")}};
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
    const qint64 userId = Values::integer(PropertyList::readDictionary(infoPath()).value(UserKey));
    QVariantMap record = userId != 0 ? PropertyList::readDictionary(recordPath(userId)) : QVariantMap();
    if (record.isEmpty())
        return {};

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
