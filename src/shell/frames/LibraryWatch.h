#pragma once

#include "platform/core/Deferred.h"
#include "platform/core/Observation.h"
#include "platform/core/Timer.h"

#include <QString>
#include <vector>

// Follows whether the library has songs, and what it is busy with.
class LibraryWatch {
public:
    struct State {
        bool hasSongs = false;
        bool isSettled = false; // the folder has been looked through
        int read = 0;
        int toRead = 0;
        bool isBeingRescued = false;

        [[nodiscard]] bool hasNoSongs() const { return isSettled && !hasSongs && !isBeingRescued; }
        [[nodiscard]] bool isReading() const { return read < toRead && !isBeingRescued; }
        [[nodiscard]] QString work() const; // null when it rests
        bool operator==(const State &) const = default;
    };

    // Tells of each change, on the main thread; first when that is idle.
    explicit LibraryWatch(std::function<void(const State &)> changed);

private:
    void look();
    void change(const State &state);

    std::function<void(const State &)> changed_;
    State state_;
    std::vector<Observation> observations_;
    Timer nextLook_;
    Lifetime asking_;
    Lifetime lifetime_;
};
