#pragma once

#include <chrono>
#include <concepts>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <thread>
#include <vector>

// A web server on this machine, for tests:
//     LocalServer server;
//     server.answer("/song.mp3", {.body = bytes, .cutAfter = 5000});
//     player.play(server.url("/song.mp3"));
// Connections stay open between requests, and a CONNECT that is answered with 200 becomes a tunnel to the
// server itself.
class LocalServer {
public:
    struct Request {
        std::string method;
        std::string path;                                // with the query
        std::map<std::string, std::string> headers = {}; // names in lower case
        std::string body = {};
    };
    struct Answer {
        int status = 200; // 0: no answer, the connection ends
        std::string body = {};
        std::vector<std::pair<std::string, std::string>> headers = {};
        bool ranges = true;     // "Range" gets the part, else the whole
        bool length = true;     // else only the end of the connection tells the end of the body
        bool lowerCase = false; // header names
        bool head = true;       // else the body is all that is sent
        std::optional<std::size_t> cutAfter = {};  // bytes of the body, then the connection ends
        std::optional<std::size_t> holdAfter = {}; // bytes of the body, the rest comes with release
        std::chrono::milliseconds drips{};         // the time between two bytes of the body
        bool silent = false;                       // nothing at all before release
        bool reset = false;                        // the connection breaks in place of ending
        std::string endless = {};                  // follows again and again, until nobody takes any more
    };
    using Handler = std::function<Answer(const Request &)>;

    explicit LocalServer(int port = 0); // 0: any free one
    ~LocalServer();
    LocalServer(const LocalServer &) = delete;
    LocalServer &operator=(const LocalServer &) = delete;

    std::string url(const std::string &path) const;
    int port() const { return port_; }
    static std::string refusingUrl(); // where nobody listens

    // For every request to the path, whatever its query, until another answer is set; other paths are 404.
    void answer(const std::string &path, Answer answer);
    // On a thread of the server. A template, since clang 14 fails on trying {.body = ...} as a std::function.
    template <std::convertible_to<Handler> Function>
    void answer(const std::string &path, Function handler) {
        setHandler(path, std::move(handler));
    }
    void answerOthers(Handler handler); // in place of 404

    void release(); // all that is held, and what will be

    // Ends all connections and refuses new ones, until it comes back at the same port.
    void stop();
    void start();

    std::vector<Request> requests() const;
    // Waits until there were so many. False when that took too long.
    bool waitForRequests(std::size_t count) const;

private:
    void setHandler(const std::string &path, Handler handler);
    void accept();
    void serve(int socket);
    std::optional<Request> read(int socket, std::string &buffer) const;
    bool send(int socket, const Request &request, const Answer &answer);
    bool waitForRelease();

    int listener_ = -1;
    int port_ = 0;

    mutable std::mutex lock_; // guards what follows
    mutable std::condition_variable changed_;
    std::map<std::string, Handler> handlers_;
    Handler others_ = [](const Request &) { return Answer{.status = 404, .body = "no such page"}; };
    std::vector<Request> requests_;
    std::set<int> sockets_;
    std::vector<std::thread> connections_;
    bool released_ = false;
    bool ended_ = false;

    std::thread accepting_;
};
