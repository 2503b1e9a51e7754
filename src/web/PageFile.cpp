#include "web/PageFile.h"

#include "web/PageView.h"
#include "web/PageWatch.h"
#include "web/Texts.h"

#include <fstream>
#include <utility>

PageFile::PageFile(std::string page, std::string number, const std::string &folder, WebKitDownload *download)
    : page_(std::move(page)),
      number_(std::move(number)),
      link_(folder + "/file" + number_),
      growingLink_(link_.string() + ".wkdownload"),
      download_(WEBKIT_DOWNLOAD(g_object_ref(download))),
      network_(PageWatch::network()) {
    on(download, "decide-destination", this, [](WebKitDownload *, char *name, PageFile *file) -> gboolean {
        file->arrive(name);
        return TRUE;
    });
    on(
        download, "failed", this,
        [](WebKitDownload *, GError *error, PageFile *file) {
            const bool isDisk =
                g_error_matches(error, WEBKIT_DOWNLOAD_ERROR, WEBKIT_DOWNLOAD_ERROR_DESTINATION);
            file->end(isDisk ? "unwritten" : "broken");
        });
    on(download, "finished", this, [](WebKitDownload *, PageFile *file) { file->end("whole"); });
}

PageFile::~PageFile() {
    g_signal_handlers_disconnect_by_data(download_, this);
    if (!hasEnded_ && !isLost()) // one that has ended brings the engine down
        webkit_download_cancel(download_);
    g_object_unref(download_);
    for (const auto &left : {link_, growingLink_, std::filesystem::path(growingLink_.string() + '~')}) {
        std::error_code isGone;
        std::filesystem::remove(left, isGone);
    }
}

void PageFile::offer(const std::string &address, const char *name, const std::string &type) {
    constexpr int LongestName = 200;                   // letters
    const bool isWhole = address.starts_with("data:"); // the file itself
    char *unique = g_uuid_string_random();
    tellPlayer({"file", page_, number_, isWhole ? "data:," + std::string(unique) : address,
                beginningOf(name, LongestName), type});
    g_free(unique);
    isOffered_ = true;
}

void PageFile::arrive(const char *name) {
    auto *response = webkit_download_get_response(download_);
    if (!isOffered_)
        offer(textOf(webkit_uri_response_get_uri(response)), name,
              textOf(webkit_uri_response_get_mime_type(response)));
    write();
}

void PageFile::writeTo(const std::string &path) {
    path_ = path;
    write();
}

// The engine would give the growing file another name, and take it away when the line breaks. So it gets a
// link to the player's.
void PageFile::write() {
    if (!webkit_download_get_response(download_) || path_.empty())
        return;
    std::error_code failed; // then the engine tells
    std::filesystem::create_directories(std::filesystem::path(path_).parent_path(), failed);
    if (!std::ofstream(path_))
        return tell("unwritten");                  // the engine wouldn't
    std::filesystem::remove(growingLink_, failed); // after a power cut it still leads to another song
    std::filesystem::create_symlink(path_, growingLink_, failed);
    char *address = g_filename_to_uri(link_.c_str(), nullptr, nullptr);
    webkit_download_set_allow_overwrite(download_, TRUE);
    webkit_download_set_destination(download_, address);
    g_free(address);
    tell("comes");
}

// The engine may lose all that is on its way, as 2.52 does now and then when a page gives up a request.
bool PageFile::isLost() const {
    return PageWatch::network() != network_;
}

void PageFile::look() {
    if (!hasEnded_ && isLost())
        return end("broken");
    if (webkit_download_get_received_data_length(download_) != told_)
        tell("comes");
}

void PageFile::end(const char *news) {
    if (hasEnded_)
        return; // one that is broken finishes, too
    std::error_code failed;
    if (!std::filesystem::is_symlink(link_, failed)) // the engine makes what stands in an address at once
        std::filesystem::copy_file(link_, path_, std::filesystem::copy_options::overwrite_existing, failed);
    hasEnded_ = true;
    tell(news);
}

void PageFile::tell(const char *news) {
    auto *response = webkit_download_get_response(download_);
    if (!response)
        return tellPlayer({news, number_});
    auto *headers = webkit_uri_response_get_http_headers(response);
    told_ = webkit_download_get_received_data_length(download_);
    const bool isPacked = !textOf(headers, "Content-Encoding").empty(); // only for the way
    tellPlayer({news, number_, std::to_string(webkit_uri_response_get_status_code(response)),
                std::to_string(told_),
                std::to_string(isPacked ? 0 : webkit_uri_response_get_content_length(response)),
                isPacked ? "" : textOf(headers, "ETag"), isPacked ? "" : textOf(headers, "Last-Modified")});
}
