#include "web/PageStorage.h"

#include <algorithm>
#include <filesystem>
#include <glib/gstdio.h>
#include <utility>

namespace {

constexpr double MostStored = 200e6; // bytes
constexpr int Shares = 4;            // of it, one for each site

// What a site can do without goes first, and of that what is new: no site fills the place of others. Logins
// stand in cookies, which stay, and in local storage.
constexpr auto Databases = static_cast<WebKitWebsiteDataTypes>(
    WEBKIT_WEBSITE_DATA_INDEXEDDB_DATABASES | WEBKIT_WEBSITE_DATA_DOM_CACHE | WEBKIT_WEBSITE_DATA_DISK_CACHE |
    WEBKIT_WEBSITE_DATA_SERVICE_WORKER_REGISTRATIONS);
constexpr struct {
    WebKitWebsiteDataTypes types;
    GTimeSpan since; // 0: ever
} Steps[] = {{WEBKIT_WEBSITE_DATA_DISK_CACHE, 0},
             {Databases, G_TIME_SPAN_HOUR},
             {Databases, 0},
             {WEBKIT_WEBSITE_DATA_LOCAL_STORAGE, G_TIME_SPAN_HOUR},
             {WEBKIT_WEBSITE_DATA_LOCAL_STORAGE, 0}};

WebKitWebsiteDataManager *makeData(const std::string &folder, const std::string &others) {
    g_mkdir_with_parents(others.c_str(), 0700);
    std::error_code unknown;
    const auto disk = static_cast<double>(std::filesystem::space(others, unknown).capacity);
    const double share = std::min(MostStored / disk, 1.0);
    auto *data = webkit_website_data_manager_new(
        "local-storage-directory", folder.c_str(), "base-data-directory", others.c_str(),
        "base-cache-directory", others.c_str(), "origin-storage-ratio", share / Shares, nullptr);
    webkit_website_data_manager_set_persistent_credential_storage_enabled(data, FALSE); // the user's keyring
    webkit_cookie_manager_set_persistent_storage(webkit_website_data_manager_get_cookie_manager(data),
                                                 (others + "/cookies").c_str(),
                                                 WEBKIT_COOKIE_PERSISTENT_STORAGE_SQLITE);
    return data;
}

// Files may go meanwhile.
template <class Files>
double sizeOf(const std::string &folder, const char *part) {
    double size = 0;
    std::error_code gone;
    for (Files file(folder, gone); file != Files(); file.increment(gone))
        if (file->path().filename().native().find(part) != std::string::npos)
            if (const auto bytes = file->file_size(gone); !gone)
                size += static_cast<double>(bytes);
    return size;
}

} // namespace

// In the folder itself the engine names the files of their local storage for the sites.
PageStorage::PageStorage(std::string folder)
    : folder_(std::move(folder)), others_(folder_ + "/WebPages"), data_(makeData(folder_, others_)) {}

double PageStorage::size() const {
    return sizeOf<std::filesystem::recursive_directory_iterator>(others_, "") +
           sizeOf<std::filesystem::directory_iterator>(folder_, ".localstorage");
}

void PageStorage::look() {
    if (isClearing_)
        return;
    if (size() <= MostStored)
        cleared_ = 0;
    else if (cleared_ < std::size(Steps)) {
        const auto &[types, since] = Steps[cleared_++];
        isClearing_ = true;
        webkit_website_data_manager_clear(
            data_, types, since, nullptr,
            [](GObject *, GAsyncResult *, gpointer self) {
                static_cast<PageStorage *>(self)->isClearing_ = false;
            },
            this);
    }
}
