/*
 * Reads from /proc how much processor time and memory the process of a page has used, and halts or
 * wakes it by signals. start keeps the children that its callback adds to this program, and later
 * calls search below them anew for the page's process. faultOf measures the main thread since the
 * last answer, noteWork the whole process since the page was last seen, so their starting points
 * are separate.
 */
#include "web/PageWatch.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <glib.h>
#include <unistd.h>
#include <utility>

namespace {

constexpr double MostWork = 10; // seconds. Some megabytes of text take half of that until they stand
constexpr double MostWorkInTheWay = 1;
constexpr double UnseenWork = 5;     // to end what it was at
constexpr double UnseenShare = 0.05; // of one core, from then on
constexpr std::size_t MostMemory = std::size_t{1} << 30;

std::filesystem::path entryOf(pid_t process) {
    return std::filesystem::path("/proc") / std::to_string(process);
}

// The kernel lists children by the thread that started them, so the list of every thread is read.
// A process that has ended gives none.
std::vector<pid_t> childrenOf(pid_t parent) {
    std::vector<pid_t> found;
    std::error_code gone;
    for (const auto &thread : std::filesystem::directory_iterator(entryOf(parent) / "task", gone)) {
        std::ifstream children(thread.path() / "children");
        for (pid_t child = 0; children >> child;)
            found.push_back(child);
    }
    return found;
}

// However many others the engine has put between it and us.
pid_t find(std::string_view name, const std::vector<pid_t> &among) {
    for (const auto process : among) {
        std::ifstream file(entryOf(process) / "comm");
        std::string found;
        std::getline(file, found);
        // The kernel cuts this name to 15 characters: WebKitWebProcess shows up as
        // WebKitWebProces, and the whole name would never match.
        if (found.starts_with(name))
            return process;
        if (const auto below = find(name, childrenOf(process)))
            return below;
    }
    return 0;
}

pid_t findPage(const std::vector<pid_t> &among) {
    return find("WebKitWebProc", among);
}

// Of a process with all its threads, or of one of them.
double workOf(const std::filesystem::path &entry) {
    std::ifstream file(entry / "stat");
    std::string stat;
    std::getline(file, stat);
    unsigned long user = 0, system = 0;
    const auto name = stat.rfind(')'); // which may hold anything
    if (name != std::string::npos)
        std::sscanf(stat.c_str() + name + 1, " %*c %*d %*d %*d %*d %*d %*u %*u %*u %*u %*u %lu %lu", &user,
                    &system);
    // Clock ticks become seconds: 250 ticks at 100 a second are 2.5. An entry that can't be read
    // counts as 0.
    return static_cast<double>(user + system) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

std::size_t memoryOf(pid_t process) {
    std::size_t all = 0, resident = 0;
    std::ifstream(entryOf(process) / "statm") >> all >> resident;
    return resident * static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
}

} // namespace

void PageWatch::start(const std::function<void()> &page) {
    const auto before = childrenOf(getpid());
    page();
    auto started = childrenOf(getpid());
    std::erase_if(started, [&](pid_t child) { return std::ranges::count(before, child) > 0; });
    // Without a new child the former processes stay, and so does their starting point.
    if (!started.empty()) {
        started_ = std::move(started);
        workBefore_ = 0;
    }
}

std::string PageWatch::faultOf(bool isSilent, bool isInTheWay) {
    const auto process = findPage(started_);
    if (!process)
        return "";
    // The thread that runs the scripts and lays the page out.
    const double work = workOf(entryOf(process) / "task" / std::to_string(process));
    if (!isSilent)
        workBefore_ = work;
    // After an answer the difference is 0. If the last one came at 3 seconds of work, a silent
    // page fails above 13, or above 4 when in the way.
    if (work - workBefore_ > (isInTheWay ? MostWorkInTheWay : MostWork))
        return "silent";
    return memoryOf(process) > MostMemory ? "greedy" : "";
}

pid_t PageWatch::network() {
    return find("WebKitNetwork", childrenOf(getpid()));
}

bool PageWatch::noteWork() {
    const auto process = findPage(started_);
    const double work = workOf(entryOf(process)), now = static_cast<double>(g_get_monotonic_time()) / 1e6;
    if (std::exchange(isSeen_, false))
        seenAt_ = now, workWhenSeen_ = work;
    // Seen last at 20 seconds of work and unseen for 100, a page may reach 20 + 5 + 5 = 30.
    return process && work - workWhenSeen_ > UnseenWork + (now - seenAt_) * UnseenShare;
}

void PageWatch::stop() {
    // Only a process that took the signal is noted, so goOn wakes that one, and once.
    if (const auto process = findPage(started_); process && kill(process, SIGSTOP) == 0)
        stopped_ = process;
}

void PageWatch::goOn() {
    if (const auto process = std::exchange(stopped_, 0))
        kill(process, SIGCONT);
}
