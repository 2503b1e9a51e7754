#include "platform/core/Keychain.h"

#include "platform/core/EventThread.h"
#include "platform/core/PropertyList.h"
#include "platform/core/WholeFile.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDir>
#include <QStandardPaths>
#include <future>
#include <mutex>
#include <qt6keychain/keychain.h>

namespace {

std::mutex lock;    // guards the file and its path
QString chosenFile; // when set, the secret service is left alone

// Without one, a request for it would only come back as some failure.
bool hasService() {
    const auto *bus = QDBusConnection::sessionBus().interface();
    if (!bus)
        return false;
    const QStringList names = bus->registeredServiceNames().value() + bus->activatableServiceNames().value();
    return std::any_of(names.begin(), names.end(), [](const QString &name) {
        return name == u"org.freedesktop.secrets" || name.startsWith(u"org.kde.kwalletd");
    });
}

bool usesService(Keychain::Kind kind) {
    if (kind == Keychain::Kind::NoSecret)
        return false;
    {
        const std::lock_guard guard(lock);
        if (!chosenFile.isEmpty() || !QCoreApplication::instance())
            return false;
    }
    return hasService();
}

struct ServiceAnswer {
    QKeychain::Error error = QKeychain::OtherError;
    QString text = {};
};

// The secret service answers through an event loop, and the caller's may not turn in the middle of a call.
// All jobs wait in one line, which belongs to the thread of the first.
EventThread &serviceThread() {
    static auto *thread = new EventThread(QStringLiteral("keychain"));
    return *thread;
}

template <typename Job>
ServiceAnswer ask(const QString &service, const QString &account, const QString &text = {}) {
    using namespace std::chrono_literals;
    const auto promise = std::make_shared<std::promise<ServiceAnswer>>();
    auto answer = promise->get_future();
    serviceThread().run([=] {
        auto *job = new Job(service); // deletes itself at its end
        job->setKey(account);
        if constexpr (std::is_same_v<Job, QKeychain::WritePasswordJob>)
            job->setTextData(text);
        QObject::connect(job, &QKeychain::Job::finished, job, [=] {
            ServiceAnswer result{job->error()};
            if constexpr (std::is_same_v<Job, QKeychain::ReadPasswordJob>)
                result.text = job->textData();
            promise->set_value(result);
        });
        job->start();
    });
    try {
        if (answer.wait_for(60s) == std::future_status::ready)
            return answer.get();
    } catch (const std::future_error &) {
        // The application has ended, and the job with it.
    }
    return {};
}

// A dictionary of services, each one of accounts. The lock is held.
class SecretFile {
public:
    SecretFile() : path_(chosenFile) {
        if (path_.isEmpty()) {
            const auto folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
                                QStringLiteral("/orvan");
            QDir().mkpath(folder);
            path_ = folder + QStringLiteral("/keychain.plist");
        }
        services_ = PropertyList::readDictionary(path_);
    }

    Keychain::Answer read(const QString &service, const QString &account) const {
        const auto text = services_.value(service).toMap().value(account);
        if (text.isValid())
            return {Keychain::Status::Found, text.toString()};
        return {isLeftAlone(path_) ? Keychain::Status::Failed : Keychain::Status::NotFound};
    }

    bool write(const QString &service, const QString &account, const QVariant &text) {
        auto accounts = services_.value(service).toMap();
        if (accounts.value(account) == text)
            return !isLeftAlone(path_);
        accounts.insert(account, text); // an invalid one doesn't reach the file
        services_.insert(service, accounts);
        return PropertyList::write(path_, services_);
    }

private:
    QString path_;
    QVariantMap services_;
};

} // namespace

Keychain::Answer Keychain::read(const QString &service, const QString &account, Kind kind) {
    auto error = QKeychain::NoBackendAvailable;
    if (usesService(kind)) {
        const auto answer = ask<QKeychain::ReadPasswordJob>(service, account);
        error = answer.error;
        if (error == QKeychain::NoError)
            return {Status::Found, answer.text};
    }
    // What was written while there was no service lies in the file.
    const std::lock_guard guard(lock);
    const auto answer = SecretFile().read(service, account);
    const bool asked = error == QKeychain::EntryNotFound || error == QKeychain::NoBackendAvailable;
    return answer.status == Status::NotFound && !asked ? Answer{Status::Failed} : answer;
}

bool Keychain::write(const QString &service, const QString &account, const QString &text, Kind kind) {
    const bool kept = usesService(kind) &&
                      ask<QKeychain::WritePasswordJob>(service, account, text).error == QKeychain::NoError;
    const std::lock_guard guard(lock);
    return SecretFile().write(service, account, kept ? QVariant() : text) || kept;
}

bool Keychain::remove(const QString &service, const QString &account) {
    auto error = QKeychain::NoBackendAvailable;
    if (usesService(Kind::Secret))
        error = ask<QKeychain::DeletePasswordJob>(service, account).error;
    const std::lock_guard guard(lock);
    return SecretFile().write(service, account, {}) &&
           (error == QKeychain::NoError || error == QKeychain::EntryNotFound ||
            error == QKeychain::NoBackendAvailable);
}

void Keychain::useFile(const QString &path) {
    const std::lock_guard guard(lock);
    chosenFile = path;
}
