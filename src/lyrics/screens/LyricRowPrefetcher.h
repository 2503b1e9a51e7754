#pragma once

#include "lyrics/screens/LyricRowImages.h"
#include "platform/core/DispatchQueue.h"

#include <vector>

// Draws in the background the rows that are about to come into sight or to change their look, so that the
// frame in which they do has only to copy them. Main thread.
class LyricRowPrefetcher {
public:
    // These are needed next; all others are forgotten.
    void expect(const std::vector<LyricRowLook> &looks, double scale);
    [[nodiscard]] LyricRowImages images(const LyricRowLook &look) const; // not drawn unless they are ready

private:
    struct Row {
        LyricRowLook look;
        double scale;
        std::shared_ptr<LyricRowImages> images;
    };

    std::vector<Row> rows_;
    DispatchQueue queue_ = DispatchQueue::serial("lyric rows");
    Lifetime lifetime_;
};
