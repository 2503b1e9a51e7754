#include "platform/ui/drawing/KeptBitmap.h"

#include "platform/core/RunLoop.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace {

constexpr qsizetype SmallBytes = 64 * 1024; // so small ones don't count
constexpr qsizetype LargeBytes = 1024 * 1024;
constexpr int ScreensOfRoom = 3; // for the large ones; the largest stands for a screen
constexpr qsizetype RoomForOthers = 16 * 1024 * 1024;
constexpr Milliseconds StillInUse{1000}; // these stay in any case, or each frame might make them anew

std::mutex slotsLock; // guards every slot, and the lists of them

} // namespace

struct KeptBitmap::Slot {
    QImage pixels;
    Milliseconds lastUse;
};

KeptBitmap::KeptBitmap(const QImage &pixels) : slot_(std::make_shared<Slot>(Slot{pixels, RunLoop::now()})) {
    if (pixels.sizeInBytes() < SmallBytes)
        return;
    const bool isLarge = pixels.sizeInBytes() >= LargeBytes;
    const std::lock_guard guard(slotsLock);
    static std::vector<std::weak_ptr<Slot>> large, others;
    auto &kept = isLarge ? large : others;
    std::vector latestFirst{slot_};
    qsizetype largest = pixels.sizeInBytes();
    for (const auto &known : std::exchange(kept, {}))
        if (const auto slot = known.lock()) {
            latestFirst.push_back(slot);
            largest = std::max(largest, slot->pixels.sizeInBytes());
        }
    std::ranges::stable_sort(latestFirst, std::greater(), [](const auto &slot) { return slot->lastUse; });

    qsizetype room = isLarge ? ScreensOfRoom * largest : RoomForOthers;
    for (const auto &slot : latestFirst) {
        room -= slot->pixels.sizeInBytes();
        if (room >= 0 || slot_->lastUse - slot->lastUse < StillInUse)
            kept.push_back(slot);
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
