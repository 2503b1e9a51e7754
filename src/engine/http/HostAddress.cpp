/*
 * Turns a host name into an IPv4 address without letting a slow resolver hold up the caller. A
 * host of digits and dots is converted on the spot; a name is looked for among the kept answers,
 * then asked of the system on another thread. The lock covers the map but not the wait, so two
 * threads may ask for the same name at once, and the later answer stays.
 */
#include "engine/http/HostAddress.h"

#include "engine/http/CRaHttpClient.h"

#include <arpa/inet.h>
#include <chrono>
#include <future>
#include <map>
#include <mutex>
#include <netdb.h>
#include <thread>

using namespace std::chrono_literals;

namespace engine {
namespace {

constexpr auto LongestWait = 30s;

struct Known {
    in_addr address;
    std::chrono::steady_clock::time_point since;
};
std::mutex lock; // guards the answers
std::map<std::string, Known> DnsCache;

HostAnswer askSystem(const std::string &host) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo *found = nullptr;
    HostAnswer answer{.fromNetwork = true};
    if (const int error = ::getaddrinfo(host.c_str(), nullptr, &wanted, &found); error != 0) {
        answer.error = HostErrorOfSystem + error;
    } else {
        // The hints ask for IPv4 alone, so the cast holds. The first address is copied before the
        // list is freed.
        answer.address = reinterpret_cast<const sockaddr_in *>(found->ai_addr)->sin_addr;
        ::freeaddrinfo(found);
    }
    return answer;
}

} // namespace

HostAnswer ResolveHostAddress(const std::string &host, const std::function<bool()> &givesUp) {
    // A host like 1.2.3, or an empty one, ends here with HostNotNumeric and never reaches the
    // resolver.
    if (host.find_first_not_of("0123456789.") == std::string::npos) {
        HostAnswer answer;
        answer.error = ::inet_pton(AF_INET, host.c_str(), &answer.address) == 1 ? 0 : HostNotNumeric;
        return answer;
    }
    {
        const std::lock_guard guard(lock);
        const auto known = DnsCache.find(host);
        if (known != DnsCache.end() &&
            std::chrono::steady_clock::now() - known->second.since < httpPatience.address)
            return {.address = known->second.address};
    }

    // The resolver can't be interrupted, so it runs on a thread that nobody has to wait for.
    std::packaged_task<HostAnswer()> question([host] { return askSystem(host); });
    auto coming = question.get_future();
    std::thread(std::move(question)).detach();
    const auto deadline = std::chrono::steady_clock::now() + LongestWait;
    // Giving up leaves the thread running with its own copy of the host; its late answer is
    // dropped, not kept.
    while (coming.wait_for(20ms) != std::future_status::ready)
        if (givesUp() || std::chrono::steady_clock::now() > deadline)
            return {.error = HostNotAnswered};
    const auto answer = coming.get();
    // Failures aren't kept, so the next call asks again.
    if (answer.error == 0) {
        const std::lock_guard guard(lock);
        DnsCache[host] = {answer.address, std::chrono::steady_clock::now()};
    }
    return answer;
}

void forgetHostAddress(const std::string &host) {
    const std::lock_guard guard(lock);
    DnsCache.erase(host);
}

} // namespace engine
