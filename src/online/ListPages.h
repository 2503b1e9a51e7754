#pragma once

#include <optional>

// How far a list has been loaded that the service gives page by page. Pages count from 1.
class ListPages {
public:
    [[nodiscard]] int next() const { return current_ + 1; }
    [[nodiscard]] bool hasMore() const { return current_ < all_; }

    // An empty page is the last one, and so is one that doesn't say how many there are.
    void take(int page, bool isEmpty, std::optional<int> all) {
        current_ = page;
        all_ = isEmpty ? page : all.value_or(page);
    }

private:
    int current_ = 0;
    int all_ = 0;
};
