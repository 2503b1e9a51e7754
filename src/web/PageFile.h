#pragma once

#include "web/Words.h"

#include <filesystem>
#include <webkit2/webkit2.h>

// A file that a page has asked for, on its way to the player, who names its place. It outlives its page; who
// ends it earlier gives it up.
class PageFile {
public:
    PageFile(std::string page, std::string number, const std::string &folder, WebKitDownload *download);
    ~PageFile();
    PageFile(const PageFile &) = delete;
    PageFile &operator=(const PageFile &) = delete;

    // To the player; else once there is an answer.
    void offer(const std::string &address, const char *name = "", const std::string &type = {});
    [[nodiscard]] bool isAwaitedBy(const std::string &page) const { return !isOffered_ && page == page_; }
    [[nodiscard]] bool isForgotten() const { return !isOffered_ && hasEnded_; }
    void writeTo(const std::string &path);
    void look(); // how far it has come

private:
    [[nodiscard]] bool isLost() const;
    void arrive(const char *name);
    void write();
    void end(const char *news);
    void tell(const char *news);

    const std::string page_, number_;
    const std::filesystem::path link_, growingLink_; // for what the engine needs meanwhile
    std::string path_;
    WebKitDownload *const download_;
    const pid_t network_; // that brings it
    bool isOffered_ = false, hasEnded_ = false;
    guint64 told_ = 0; // bytes
};
