#pragma once

#include "platform/core/Deferred.h"
#include "platform/core/Observation.h"
#include "platform/core/Timer.h"

#include <QString>
#include <vector>

// Follows whether the library has songs, and how far the reading of the music folder has come.
class LibraryWatch {
public:
    struct State {
        bool hasSongs = false;
        bool isSettled = false; // the folder has been looked through
        int read = 0;
        int toRead = 0;

        [[nodiscard]] bool hasNoSongs() const { return isSettled && !hasSongs; }
        [[nodiscard]] bool isReading() const { return read < toRead; }
        [[nodiscard]] QString readingText() const;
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
