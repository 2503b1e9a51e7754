#include "platform/desktop/ReaderStatus.h"

#include <QAccessible>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QSet>
#include <memory>

namespace {

bool hasReader = false;

// What is left out of its name stands for all.
bool isAboutNames(const QString &events) {
    const auto parts = events.split(u':', Qt::SkipEmptyParts).join(u':');
    return QStringLiteral("Object:PropertyChange:AccessibleName").startsWith(parts, Qt::CaseInsensitive);
}

// Whoever wants to hear what happens in windows is in the desktop's registry, and each restart of a reader
// shows there. The desktop's own switch is on for others, too: with a keyboard on the screen, for one.
class Watcher : public QObject, QAccessible::ActivationObserver {
    Q_OBJECT

public:
    explicit Watcher(std::function<void(bool)> changed) : changed_{std::move(changed)} {
        QAccessible::installActivationObserver(this);
        accessibilityActiveChanged(QAccessible::isActive());
    }
    ~Watcher() override {
        QAccessible::removeActivationObserver(this);
        QDBusConnection::disconnectFromBus(busName_);
    }

private slots:
    void askForListeners() {
        const auto question = QDBusMessage::createMethodCall(registry_, registryPath_, registry_,
                                                             QStringLiteral("GetRegisteredEvents"));
        ask(QDBusConnection(busName_), question, [this](const QVariant &listeners) {
            QSet<QString> readers;
            hasReader = false;
            for (const auto &[reader, events] : qdbus_cast<QList<std::pair<QString, QString>>>(listeners)) {
                readers << reader;
                hasReader |= isAboutNames(events);
            }
            heed(readers);
        });
    }

private:
    // From then on Qt can tell readers something. They have a bus of their own.
    void accessibilityActiveChanged(bool isActive) override {
        if (!isActive)
            return;
        const auto question =
            QDBusMessage::createMethodCall(QStringLiteral("org.a11y.Bus"), QStringLiteral("/org/a11y/bus"),
                                           QStringLiteral("org.a11y.Bus"), QStringLiteral("GetAddress"));
        ask(QDBusConnection::sessionBus(), question, [this](const QVariant &address) {
            auto bus = QDBusConnection::connectToBus(address.toString(), busName_);
            for (const char *change : {"EventListenerRegistered", "EventListenerDeregistered"})
                bus.connect({}, registryPath_, registry_, change, this, SLOT(askForListeners()));
            askForListeners();
        });
    }
    void ask(const QDBusConnection &bus, QDBusMessage question, std::function<void(const QVariant &)> use) {
        question.setAutoStartService(false);
        auto *answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [answer, use = std::move(use)] {
            answer->deleteLater();
            if (!answer->isError())
                use(answer->reply().arguments().value(0));
        });
    }
    void heed(const QSet<QString> &readers) {
        const auto former = std::exchange(readers_, readers);
        const bool hasNewOne = !former.contains(readers);
        if (hasNewOne || readers.isEmpty() != former.isEmpty())
            changed_(!readers.isEmpty());
    }

    const QString registry_ = QStringLiteral("org.a11y.atspi.Registry");
    const QString registryPath_ = QStringLiteral("/org/a11y/atspi/registry");
    const QString busName_ = QStringLiteral("readers of %1").arg(quintptr(this));
    const std::function<void(bool)> changed_;
    QSet<QString> readers_;
};

} // namespace

// Else Qt only asks for readers when the program starts.
void ReaderStatus::welcomeLateOnes() {
    qputenv("QT_LINUX_ACCESSIBILITY_ALWAYS_ON", "1");
}

bool ReaderStatus::isReaderOn() {
    return hasReader;
}

Observation ReaderStatus::watch(std::function<void(bool)> changed) {
    return Observation(
        [watcher = std::make_shared<Watcher>(std::move(changed))]() mutable { watcher.reset(); });
}

#include "ReaderStatus.moc"
