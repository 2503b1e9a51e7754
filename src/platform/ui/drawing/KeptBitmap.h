#pragma once

#include <QImage>
#include <memory>

// A bitmap that can be made again. The large ones share the room of a few screens, and the smaller ones have
// a room too: a new one takes the place of those that haven't been painted for longest. Any thread.
class KeptBitmap {
public:
    KeptBitmap() = default;
    explicit KeptBitmap(const QImage &pixels);

    [[nodiscard]] QImage pixels() const; // null when it has had to go

private:
    struct Slot;
    std::shared_ptr<Slot> slot_;
};
