#pragma once

#include <csignal>
#include <sys/resource.h>

// While it lives, no file of this process can be written beyond that size, as on a full disk.
class FullDisk {
public:
    explicit FullDisk(rlim_t largestFile = 0) {
        std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &usual_);
        const rlimit small = {largestFile, usual_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() { setrlimit(RLIMIT_FSIZE, &usual_); }
    FullDisk(const FullDisk &) = delete;
    FullDisk &operator=(const FullDisk &) = delete;

private:
    rlimit usual_ = {};
};
