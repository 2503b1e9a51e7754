/*
 * Adds up the seconds spent on each page and counts them in the usage analytics as whole minutes,
 * while the remainder waits in memory for the next stay.
 */
#include "foundation/statistics/StayTimeHelper.h"

#include "foundation/statistics/UsageAnalytics.h"

#include <array>
#include <mutex>

namespace {

// Indexed by the number of the Page, so the order must match that enum.
constexpr std::array Labels = {
    "Background",
    "BackgroundPlay",
    "ListMain",
    "ListAllSongs",
    "ListArtist",
    "ListArtistSongs",
    "ListAlbum",
    "ListAlbumSongs",
    "ListFavoriteSongs",
    "ListFolderSongs",
    "ListUserCreatedSongs",
    "PortraitPlayMain",
    "PortraitPlayLyric",
    "LandscapePlayMainPicture",
    "LandscapePlayMainVisualEffect",
    "LandscapePlayLyricPicture",
    "LandscapePlayLyricVisualEffect",
    "Skin",
    "EQ",
    "EQAdvanced",
    "Recommend",
};

std::mutex lock; // guards stayed
std::array<unsigned, Labels.size()> stayed{};

} // namespace

void StayTimeHelper::accumulateStayTime(unsigned seconds, Page page) {
    const auto index = static_cast<std::size_t>(page);
    unsigned minutes = 0;
    {
        const std::lock_guard guard(lock);
        auto &total = stayed.at(index);
        total += seconds;
        // With 50 seconds left from before, a stay of 80 makes 130: 2 minutes are counted and 10
        // seconds remain.
        minutes = total / 60;
        total %= 60;
    }
    // Outside the lock, so that other threads needn't wait for the analytics.
    if (minutes > 0)
        usageAnalytics().count(QStringLiteral("stay_time"), QString::fromLatin1(Labels.at(index)),
                               static_cast<int>(minutes));
}
