#include "platform/net/HttpNetwork.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QThread>
#include <deque>
#include <memory>
#include <mutex>

namespace {

using Work = std::function<void(QNetworkAccessManager &)>;

std::mutex lock; // guards the two below
std::deque<Work> waiting;

class Network : public QObject {
public:
    Network() {
        thread_.setObjectName(QStringLiteral("network"));
        manager_->moveToThread(&thread_);
        moveToThread(&thread_);
        connect(&thread_, &QThread::finished, manager_, &QObject::deleteLater);
        thread_.start();
    }
    ~Network() override {
        thread_.quit();
        thread_.wait();
    }

protected:
    bool event(QEvent *event) override {
        if (event->type() != QEvent::User)
            return QObject::event(event);
        Work work;
        {
            const std::lock_guard guard(lock);
            if (waiting.empty())
                return true; // the application is ending
            work = std::move(waiting.front());
            waiting.pop_front();
        }
        work(*manager_);
        return true;
    }

private:
    QThread thread_;
    QNetworkAccessManager *const manager_ = new QNetworkAccessManager;
};

std::unique_ptr<Network> network;

void end() {
    std::unique_ptr<Network> last;
    std::deque<Work> left;
    const std::lock_guard guard(lock);
    last = std::move(network);
    left.swap(waiting);
}

} // namespace

void HttpNetwork::run(Work work) {
    const std::lock_guard guard(lock);
    if (!QCoreApplication::instance())
        return; // the application has ended
    if (!network) {
        network = std::make_unique<Network>();
        qAddPostRoutine(end);
    }
    waiting.push_back(std::move(work));
    QCoreApplication::postEvent(network.get(), new QEvent(QEvent::User));
}
