#pragma once

#include "platform/net/HttpRequest.h"

// What holds for every request, whoever makes it. Set once, when the application starts.
struct HttpRules {
    // Asked on any thread before anything is sent. A text refuses the request and tells why.
    std::function<QString(const HttpRequest &)> refusal;
    // Told of each request that finishes, on the main thread, before its own callbacks.
    std::function<void(const HttpRequest &, double seconds, qint64 bytes)> finished;
};

[[nodiscard]] HttpRules &httpRules();
