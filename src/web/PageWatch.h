#pragma once

#include <map>
#include <string>
#include <sys/types.h>

// Ends the process of a page that works on and on without an answer, or takes too much memory. Only the time
// counts in which it has really worked: nobody is ended because others keep the machine busy.
class PageWatch {
public:
    enum class Pages { AllAnswer, OneIsSilent, OneIsInTheWay }; // of another that the user wants to see
    void look(Pages pages);

    [[nodiscard]] std::string takeReason(); // why the last process was ended; empty when it wasn't

private:
    std::map<pid_t, double> workBefore_; // when all pages last answered, in seconds
    std::string reason_;
};
