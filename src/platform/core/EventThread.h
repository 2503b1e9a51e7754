#pragma once

#include <QString>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

// A thread that runs a Qt event loop, for objects that need one. It begins with its first work and ends
// with the application; work that is left then is dropped. An object of static lifetime.
class EventThread {
public:
    using Work = std::function<void()>;

    explicit EventThread(const QString &name);
    ~EventThread();
    void run(Work work); // in order, without waiting

private:
    class Loop;
    static void endAll();
    void end();

    const QString name_;
    std::mutex lock_; // guards what follows
    std::deque<Work> waiting_;
    std::unique_ptr<Loop> loop_;
};
