#pragma once

#include "platform/net/IncomingFile.h"
#include "platform/ui/web/WebPage.h"

// A file that a page has asked for, with all that its server wants to see. It comes also when the page has
// gone.
class PageFile : public IncomingFile {
public:
    explicit PageFile(int number); // by which the pages' program offers it
    ~PageFile() override;
    PageFile(const PageFile &) = delete;
    PageFile &operator=(const PageFile &) = delete;

    void writeTo(const QString &path, Deferred<const HttpRequest::Answer &> heard) override;

private:
    void hear(const QStringList &words);

    QString path_;
    Deferred<const HttpRequest::Answer &> heard_;
    HttpRequest::Answer answer_;
    Lifetime lifetime_;
    WebPage program_;
};
