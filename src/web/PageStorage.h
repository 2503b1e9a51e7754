#pragma once

#include <string>
#include <webkit2/webkit2.h>

// What pages keep on the disk. The engine limits each site, and this all of them together.
class PageStorage {
public:
    explicit PageStorage(std::string folder);

    [[nodiscard]] const std::string &folder() const { return others_; } // for all but their local storage
    [[nodiscard]] WebKitWebsiteDataManager *data() const { return data_; }
    void look(); // whether it has become too much

private:
    [[nodiscard]] double size() const;

    const std::string folder_, others_;
    WebKitWebsiteDataManager *const data_;
    std::size_t cleared_ = 0; // steps, since it was too much
    bool isClearing_ = false;
};
