/*
 * Talks to the desktop's notification service over the session bus; showing and closing don't wait
 * for an answer. Showing a text enters its key in a shared table, and the answer later fills in
 * the desktop's number, by which the notice can be replaced or closed. Withdrawing takes the key
 * out, so an answer that comes afterwards finds no entry and closes its own notice. The table has
 * no lock, which is why the calls belong on one thread.
 */
#include "platform/desktop/LocalNotice.h"

#include "platform/core/Bundle.h"

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QHash>

namespace {

constexpr char NoticeService[] = "org.freedesktop.Notifications";
const auto ProgramIcon = QStringLiteral("orvan");

QHash<QString, quint32> shown; // the desktop's number by key; 0 until it has answered

QDBusPendingCall call(const char *method, const QVariantList &arguments) {
    auto message =
        QDBusMessage::createMethodCall(NoticeService, QStringLiteral("/org/freedesktop/Notifications"),
                                       NoticeService, QString::fromLatin1(method));
    message.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(message);
}

// With 0 there is nothing to close yet: the key is unknown, or its answer is still due.
void close(quint32 number) {
    if (number != 0)
        call("CloseNotification", {number});
}

} // namespace

bool LocalNotice::isAvailable() {
    const auto *bus = QDBusConnection::sessionBus().interface();
    // A service that isn't running counts, too, when the bus can start it.
    return bus && (bus->isServiceRegistered(NoticeService) ||
                   bus->activatableServiceNames().value().contains(NoticeService));
}

void LocalNotice::show(const QString &text, const QString &key) {
    constexpr int UsualTime = -1;
    const auto application = Bundle::information().value(QStringLiteral("CFBundleDisplayName")).toString();
    // The text is the summary: what follows it may be taken for markup.
    const QVariantMap hints{{QStringLiteral("desktop-entry"), QGuiApplication::desktopFileName()}};
    // The second argument is the notice to replace: 7 if the key was last shown as number 7, 0 for
    // a new one.
    const QDBusPendingCall asked = call("Notify", {application, shown.value(key), ProgramIcon, text,
                                                   QString(), QStringList(), hints, UsualTime});
    if (asked.isError())
        return; // without a bus the watcher would wait for ever
    auto *answer = new QDBusPendingCallWatcher(asked);
    // Keeps a known number and else stores 0, which marks the key as waiting for the handler
    // below.
    shown.insert(key, shown.value(key));
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, key] {
        answer->deleteLater();
        const QDBusPendingReply<quint32> number = *answer;
        if (!number.isValid())
            return;
        if (const auto entry = shown.find(key); entry != shown.end())
            *entry = number.value();
        else
            close(number.value()); // withdrawn meanwhile
    });
}

void LocalNotice::withdraw(const QString &key) {
    close(shown.take(key));
}

void LocalNotice::withdrawAll() {
    // The table is empty before the first call goes out.
    for (const auto number : std::exchange(shown, {}))
        close(number);
}
