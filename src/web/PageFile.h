#pragma once

#include "web/Words.h"

#include <filesystem>
#include <webkit2/webkit2.h>

// A file that a page has asked for, on its way to the player, who names its place. It outlives its page; who
// ends it earlier gives it up.
class PageFile {
public:
    PageFile(std::string number, const std::string &folder); // for what the engine needs meanwhile
    ~PageFile();
    PageFile(const PageFile &) = delete;
    PageFile &operator=(const PageFile &) = delete;

    void begin(WebKitDownload *download); // the engine has asked for it
    void arrive();                        // there is an answer
    void writeTo(const std::string &path);
    void look();                   // how far it has come
    void lose() { end("broken"); } // with the engine's network

private:
    void write();
    void end(const char *news);
    void tell(const char *news);

    const std::string number_;
    const std::filesystem::path link_, growingLink_;
    std::string path_;
    WebKitDownload *download_ = nullptr;
    bool hasArrived_ = false, hasEnded_ = false;
    guint64 told_ = 0; // bytes
};
