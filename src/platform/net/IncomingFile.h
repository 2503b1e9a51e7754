#pragma once

#include "platform/net/HttpRequest.h"

// A file that somebody else has asked for, and goes on receiving. Whoever lets go of it gives it up. Main
// thread.
class IncomingFile {
public:
    virtual ~IncomingFile() = default;
    // Once. What has come of the answer is told again and again; with the last, the file's size.
    virtual void writeTo(const QString &path, Deferred<const HttpRequest::Answer &> heard) = 0;
};

// The request doesn't ask itself: this comes into its temporary file.
void receive(const std::shared_ptr<HttpRequest> &request, const std::shared_ptr<IncomingFile> &file);
