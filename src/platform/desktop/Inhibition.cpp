/*
 * Asks desktop services over D-Bus to inhibit something, and takes that back when it is no longer
 * wanted. want() notes the goal and starts to ask; ask() tries the services in order until one
 * agrees, and its answer leads back to want(), as the goal may have changed meanwhile. isAsking_
 * keeps a second round from starting while an answer is due; keeper_ and wish_ hold who agreed and
 * what it answered.
 */
#include "platform/desktop/Inhibition.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>

namespace {

QDBusPendingCall call(const Inhibition::Service &service, const char *method, const QVariantList &arguments) {
    auto message =
        QDBusMessage::createMethodCall(QString::fromLatin1(service.name), QString::fromLatin1(service.path),
                                       QString::fromLatin1(service.interface), QString::fromLatin1(method));
    message.setArguments(arguments);
    // Having a method to end the wish also decides the bus: services with one are called on the
    // session bus, the others on the system bus.
    const auto bus = service.end != nullptr ? QDBusConnection::sessionBus() : QDBusConnection::systemBus();
    return bus.asyncCall(message);
}

} // namespace

void Inhibition::want(bool isWanted) {
    isWanted_ = isWanted;
    if (isWanted && !keeper_ && !isAsking_) {
        isAsking_ = true;
        ask(0);
    } else if (!isWanted && keeper_) {
        // Without such a method, clearing wish_ below is all that is done to let go.
        if (keeper_->end != nullptr)
            call(*keeper_, keeper_->end, {wish_});
        keeper_ = nullptr;
        wish_.clear();
    }
}

// The answer comes later, when nobody may want it any more.
void Inhibition::ask(qsizetype place) {
    const Service &service = services_[place];
    // As a child of this object the watcher goes with it, so no answer reaches an Inhibition that
    // is gone.
    auto *answer = new QDBusPendingCallWatcher(call(service, "Inhibit", service.arguments), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer, place] {
        answer->deleteLater();
        // isAsking_ stays true from one service to the next. After the last refusal it is cleared,
        // and a later want(true) begins again with the first service.
        if (answer->isError() && isWanted_ && place + 1 < services_.size())
            return ask(place + 1);
        isAsking_ = false;
        if (answer->isError())
            return;
        wish_ = answer->reply().arguments().value(0);
        keeper_ = &services_[place];
        // If it is still wanted, keeper_ is set and nothing happens; if not, the wish just granted
        // is ended at once.
        want(isWanted_);
    });
}
