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
    enum class Page { Answers, IsSilent, IsInTheWay }; // of another that the user wants to see

    void start(const std::function<void()> &page); // with that the engine may start the page's process
    [[nodiscard]] std::string faultOf(Page page);  // empty for one that may go on

private:
    std::vector<pid_t> started_;
    double workBefore_ = 0; // when the page last answered, in seconds
};
