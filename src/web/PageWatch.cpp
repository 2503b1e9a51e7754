#include "web/PageWatch.h"

#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

constexpr double MostWork = 3; // seconds
constexpr double MostWorkInTheWay = 1;
constexpr std::size_t MostMemory = std::size_t{1} << 30;

std::filesystem::path entryOf(pid_t process) {
    return std::filesystem::path("/proc") / std::to_string(process);
}

// The processes of pages, however many others the engine has put between them and us.
void collect(pid_t parent, std::vector<pid_t> &found) {
    std::error_code gone;
    for (const auto &thread : std::filesystem::directory_iterator(entryOf(parent) / "task", gone)) {
        std::ifstream children(thread.path() / "children");
        for (pid_t child = 0; children >> child;) {
            std::ifstream file(entryOf(child) / "comm");
            std::string name;
            std::getline(file, name);
            if (name.starts_with("WebKitWebProc"))
                found.push_back(child);
            else
                collect(child, found);
        }
    }
}

// Of the thread that runs the scripts and lays the page out.
double workOf(pid_t process) {
    std::ifstream file(entryOf(process) / "task" / std::to_string(process) / "stat");
    std::string stat;
    std::getline(file, stat);
    unsigned long user = 0, system = 0;
    const auto name = stat.rfind(')'); // which may hold anything
    if (name != std::string::npos)
        std::sscanf(stat.c_str() + name + 1, " %*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %lu %lu", &user,
                    &system);
    return static_cast<double>(user + system) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

std::size_t memoryOf(pid_t process) {
    std::size_t all = 0, resident = 0;
    std::ifstream(entryOf(process) / "statm") >> all >> resident;
    return resident * static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
}

} // namespace

void PageWatch::look(Pages pages) {
    std::vector<pid_t> processes;
    collect(getpid(), processes);
    std::map<pid_t, double> before;
    for (const auto process : processes) {
        const double work = workOf(process);
        const auto known = workBefore_.find(process);
        before[process] = pages == Pages::AllAnswer || known == workBefore_.end() ? work : known->second;
        const bool isSilent =
            work - before[process] > (pages == Pages::OneIsInTheWay ? MostWorkInTheWay : MostWork);
        if (!isSilent && memoryOf(process) <= MostMemory)
            continue;
        reason_ = isSilent ? "silent" : "greedy";
        kill(process, SIGKILL);
    }
    workBefore_ = std::move(before);
}

std::string PageWatch::takeReason() {
    return std::exchange(reason_, "");
}
