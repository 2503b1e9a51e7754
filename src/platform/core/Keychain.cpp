#include "platform/core/Keychain.h"

#include "platform/core/AtomicFile.h"
#include "platform/core/PropertyList.h"

#include <QCoreApplication>
#include <QDir>
#include <QEventLoop>
#include <QFileInfo>
#include <QStandardPaths>
#include <QThread>
#include <QTimer>
#include <functional>
#include <memory>
#include <mutex>
#include <qt6keychain/keychain.h>

namespace {

std::mutex lock;    // guards the file and its path
QString chosenFile; // when set, the secret service is left alone

bool usesService() {
    const std::lock_guard guard(lock);
    return chosenFile.isEmpty() && QCoreApplication::instance();
}

// The secret service answers through an event loop: it gets one of its own, since the caller's may not turn
// in the middle of a call. The user may be asked to unlock it first, hence the long wait.
template <typename Job>
QKeychain::Error ask(
    const QString &service, const QString &account, const std::function<void(Job &)> &prepare = [](Job &) {},
    const std::function<void(Job &)> &take = [](Job &) {}) {
    auto error = QKeychain::OtherError;
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        QEventLoop loop;
        auto job = std::make_unique<Job>(service);
        job->setAutoDelete(false);
        job->setKey(account);
        prepare(*job);
        bool answered = false;
        QObject::connect(job.get(), &QKeychain::Job::finished, &loop, [&] {
            answered = true;
            loop.quit();
        });
        QTimer::singleShot(std::chrono::seconds(60), &loop, &QEventLoop::quit);
        job->start();
        if (!answered)
            loop.exec();
        if (answered) {
            error = job->error();
            take(*job);
        } else {
            static_cast<void>(job.release()); // the service may still write its answer there
        }
    }));
    thread->start();
    thread->wait();
    return error;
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
        const auto stored = PropertyList::read(path_);
        readable_ = stored.isValid() || !QFileInfo::exists(path_);
        services_ = stored.toMap();
    }

    Keychain::Answer read(const QString &service, const QString &account) const {
        const auto text = services_.value(service).toMap().value(account);
        if (text.isValid())
            return {Keychain::Status::Found, text.toString()};
        return {readable_ ? Keychain::Status::NotFound : Keychain::Status::Failed};
    }

    bool write(const QString &service, const QString &account, const QVariant &text) {
        auto accounts = services_.value(service).toMap();
        if (accounts.value(account) == text)
            return true;
        accounts.insert(account, text); // an invalid one doesn't reach the file
        services_.insert(service, accounts);
        if (!readable_)
            QFile::rename(path_, path_ + QStringLiteral(".damaged"));
        return writeAtomically(path_, PropertyList::toBytes(services_), QFile::ReadOwner | QFile::WriteOwner);
    }

private:
    QString path_;
    bool readable_ = true;
    QVariantMap services_;
};

} // namespace

Keychain::Answer Keychain::read(const QString &service, const QString &account) {
    auto error = QKeychain::NoBackendAvailable;
    if (usesService()) {
        QString text;
        error = ask<QKeychain::ReadPasswordJob>(
            service, account, [](auto &) {}, [&](auto &job) { text = job.textData(); });
        if (error == QKeychain::NoError)
            return {Status::Found, text};
    }
    // What was written while there was no service lies in the file.
    const std::lock_guard guard(lock);
    const auto answer = SecretFile().read(service, account);
    const bool asked = error == QKeychain::EntryNotFound || error == QKeychain::NoBackendAvailable;
    return answer.status == Status::NotFound && !asked ? Answer{Status::Failed} : answer;
}

bool Keychain::write(const QString &service, const QString &account, const QString &text) {
    const bool kept = usesService() && ask<QKeychain::WritePasswordJob>(service, account, [&](auto &job) {
                                           job.setTextData(text);
                                       }) == QKeychain::NoError;
    const std::lock_guard guard(lock);
    return SecretFile().write(service, account, kept ? QVariant() : text) || kept;
}

bool Keychain::remove(const QString &service, const QString &account) {
    auto error = QKeychain::NoBackendAvailable;
    if (usesService())
        error = ask<QKeychain::DeletePasswordJob>(service, account);
    const std::lock_guard guard(lock);
    return SecretFile().write(service, account, {}) &&
           (error == QKeychain::NoError || error == QKeychain::EntryNotFound ||
            error == QKeychain::NoBackendAvailable);
}

void Keychain::useFile(const QString &path) {
    const std::lock_guard guard(lock);
    chosenFile = path;
}
