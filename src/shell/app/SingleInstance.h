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

    // Takes the home, or hands the address, which may be empty, to the player that has it. It waits for one
    // that is just starting or ending.
    [[nodiscard]] Claim claim(const QUrl &address);

    // For the player that has the home: later starts arrive here, from the main loop.
    std::function<void(const QUrl &address)> startedAgain;
    void stopListening(); // before it ends: a start meanwhile waits for the lock

private:
    void listen();
    bool handOver(const QUrl &address) const;
    QString socketPath() const;

    const int home_;
    const int lock_;
    std::unique_ptr<QLocalServer> server_;
};
