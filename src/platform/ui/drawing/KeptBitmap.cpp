#include "platform/ui/drawing/KeptBitmap.h"

#include "platform/core/RunLoop.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace {

constexpr qsizetype LargeBytes = 1024 * 1024;
constexpr int ScreensOfRoom = 3;         // the largest bitmap stands for a screen
constexpr Milliseconds StillInUse{1000}; // these stay in any case, or each frame might make them anew

std::mutex slotsLock; // guards every slot, and the list of the large ones

} // namespace

struct KeptBitmap::Slot {
    QImage pixels;
    Milliseconds lastUse;
};

KeptBitmap::KeptBitmap(const QImage &pixels) : slot_(std::make_shared<Slot>(Slot{pixels, RunLoop::now()})) {
    if (pixels.sizeInBytes() < LargeBytes)
        return;
    const std::lock_guard guard(slotsLock);
    static std::vector<std::weak_ptr<Slot>> large;
    std::vector latestFirst{slot_};
    qsizetype largest = pixels.sizeInBytes();
    for (const auto &known : std::exchange(large, {}))
        if (const auto slot = known.lock()) {
            latestFirst.push_back(slot);
            largest = std::max(largest, slot->pixels.sizeInBytes());
        }
    std::ranges::stable_sort(latestFirst, std::greater(), [](const auto &slot) { return slot->lastUse; });

    qsizetype room = ScreensOfRoom * largest;
    for (const auto &slot : latestFirst) {
        room -= slot->pixels.sizeInBytes();
        if (room >= 0 || slot_->lastUse - slot->lastUse < StillInUse)
            large.push_back(slot);
        else
            slot->pixels = {};
    }
}

QImage KeptBitmap::pixels() const {
    if (!slot_)
        return {};
    const auto now = RunLoop::now();
    const std::lock_guard guard(slotsLock);
    slot_->lastUse = now;
    return slot_->pixels;
}
