#pragma once

#include <functional>
#include <string>
#include <sys/types.h>
#include <vector>

// Knows the process of one page, and when that has to end: it works on and on without an answer, or takes too
// much memory. Only the time counts in which it has really worked: nobody is ended because others keep the
// machine busy.
class PageWatch {
public:
    [[nodiscard]] static pid_t network(); // the process that loads for all pages

    void start(const std::function<void()> &page); // with that the engine may start the page's process
    // Empty for a page that may go on. It may be in the way of another that the user wants to see.
    [[nodiscard]] std::string faultOf(bool isSilent, bool isInTheWay);

    void seen() { isSeen_ = true; }

    bool noteWork(); // true: with all its workers it does more than what nobody sees may do
    void stop();
    [[nodiscard]] bool isStopped() const { return stopped_; }
    void goOn();

private:
    std::vector<pid_t> started_;
    double workBefore_ = 0; // when the page last answered, in seconds
    bool isSeen_ = true;    // since the last look
    double seenAt_ = 0, workWhenSeen_ = 0;
    pid_t stopped_ = 0;
};
