/*
 * Runs functions one after the other on a thread that has a Qt event loop. run() puts a function
 * in waiting_ and posts one User event to the Loop, which lives on that thread; each such event
 * takes one function from the front. The first run() makes the Loop and lists its owner in
 * running, whose members a post routine of the application ends.
 */
#include "platform/core/EventThread.h"

#include <QCoreApplication>
#include <QEvent>
#include <QThread>
#include <vector>

class EventThread::Loop : public QObject {
public:
    explicit Loop(EventThread &owner) : owner_(owner) {
        thread_.setObjectName(owner.name_);
        moveToThread(&thread_);
        thread_.start();
    }
    ~Loop() override {
        thread_.quit();
        thread_.wait();
    }

protected:
    bool event(QEvent *event) override {
        if (event->type() != QEvent::User)
            return QObject::event(event);
        // It is called after the lock is released, so that it can itself call run().
        Work work;
        {
            const std::lock_guard guard(owner_.lock_);
            if (owner_.waiting_.empty())
                return true; // the application is ending
            work = std::move(owner_.waiting_.front());
            owner_.waiting_.pop_front();
        }
        work();
        return true;
    }

private:
    EventThread &owner_;
    QThread thread_;
};

namespace {

std::mutex lock; // guards running
std::vector<EventThread *> running;

} // namespace

EventThread::EventThread(const QString &name) : name_(name) {}

EventThread::~EventThread() = default;

void EventThread::run(Work work) {
    const std::lock_guard guard(lock_);
    if (!QCoreApplication::instance())
        return;
    if (!loop_) {
        loop_ = std::make_unique<Loop>(*this);
        const std::lock_guard list(lock);
        if (running.empty())
            qAddPostRoutine(endAll);
        running.push_back(this);
    }
    waiting_.push_back(std::move(work));
    QCoreApplication::postEvent(loop_.get(), new QEvent(QEvent::User));
}

void EventThread::endAll() {
    std::vector<EventThread *> all;
    {
        const std::lock_guard guard(lock);
        // Taken out first: run() holds lock_ when it takes lock, so calling end() with lock held
        // could deadlock.
        all.swap(running);
    }
    for (auto *thread : all)
        thread->end();
}

void EventThread::end() {
    std::deque<Work> left; // it may hold objects that the thread still uses, and goes after it
    std::unique_ptr<Loop> last;
    // Locals go in reverse order: lock_ is free again before last waits for its thread, whose
    // event() may need it.
    const std::lock_guard guard(lock_);
    last = std::move(loop_);
    left.swap(waiting_);
}
