#pragma once

#include <QStringList>
#include <atomic>
#include <future>
#include <thread>

// The part of an X desktop that ends its programs at a log-out and starts them again at the next log-in. It
// serves one program at a time.
class SessionManager {
public:
    SessionManager();
    ~SessionManager();
    SessionManager(const SessionManager &) = delete;
    SessionManager &operator=(const SessionManager &) = delete;

    QString address() const { return address_; }   // what SESSION_MANAGER names
    QStringList logOut();                          // how the program that has come wants to be started again
    bool hasCameBack() const { return cameBack_; } // whether it came under the name that it had before

private:
    struct Calls;
    void serve();

    QString address_;
    std::atomic<bool> cameBack_ = false;
    std::atomic<bool> shallLogOut_ = false;
    std::atomic<bool> ends_ = false;
    std::promise<QStringList> told_;
    std::thread thread_;

    // Of that thread:
    bool isAtRest_ = false; // nothing is being saved
    bool logsOut_ = false;
    QStringList command_;
};
