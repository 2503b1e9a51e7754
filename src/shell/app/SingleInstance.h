#pragma once

#include <QUrl>
#include <functional>
#include <memory>

class QLocalServer;

// One player runs for a home. It holds a lock there, which ends with the process however that ends, and
// listens on a socket beside it that only its user can reach.
class SingleInstance {
public:
    enum class Claim { Ours, HandedOver, NoAnswer };

    explicit SingleInstance(const QString &home);
    ~SingleInstance();
    SingleInstance(const SingleInstance &) = delete;
    SingleInstance &operator=(const SingleInstance &) = delete;

    // Takes the home, or hands the addresses, if there are any, to the player that has it. It waits for one
    // that is just starting or ending.
    [[nodiscard]] Claim claim(const QList<QUrl> &addresses);

    // For the player that has the home: later starts arrive here, from the main loop.
    std::function<void(const QList<QUrl> &addresses)> startedAgain;
    void stopListening(); // before it ends: a start meanwhile waits for the lock

private:
    void listen();
    bool handOver(const QList<QUrl> &addresses) const;
    QString socketPath() const;

    const int home_;
    const int lock_;
    std::unique_ptr<QLocalServer> server_;
};
