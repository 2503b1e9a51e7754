/*
 * Keeps a picture set for each row expected soon, filled in by a serial queue. expect() drops what
 * is no longer wanted and queues what is new; images() hands out whatever is finished by then.
 */
#include "lyrics/screens/LyricRowPrefetcher.h"

#include <algorithm>

void LyricRowPrefetcher::expect(const std::vector<LyricRowLook> &looks, double scale) {
    std::erase_if(rows_, [&](const Row &row) {
        return row.scale != scale || std::ranges::find(looks, row.look) == looks.end();
    });
    for (const auto &look : looks) {
        if (look.text.isEmpty() || std::ranges::find(rows_, look, &Row::look) != rows_.end())
            continue;
        rows_.push_back({look, scale, std::make_shared<LyricRowImages>()});
        // The job holds its row weakly: once expect() has forgotten the row, the job skips the
        // drawing and its result is dropped.
        const std::weak_ptr place = rows_.back().images;
        const auto keep = [place](const LyricRowImages &drawn) {
            if (const auto images = place.lock())
                *images = drawn;
        };
        // A drag passes rows faster than they are drawn.
        queue_.async(
            [look, scale, place] {
                return place.expired() ? LyricRowImages() : LyricRowImages::draw(look, scale);
            },
            {lifetime_, keep});
    }
}

LyricRowImages LyricRowPrefetcher::images(const LyricRowLook &look) const {
    const auto row = std::ranges::find(rows_, look, &Row::look);
    // A row still in the queue yields images of scale 0, just as an unknown one does.
    return row == rows_.end() ? LyricRowImages() : *row->images;
}
