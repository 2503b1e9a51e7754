#pragma once

// Counts how often memory is taken or given back on a thread that mustn't, since it may never have to wait.
class AllocationWatch {
public:
    // From here to the end of the watch, on the thread that made it.
    AllocationWatch();
    ~AllocationWatch();
    AllocationWatch(const AllocationWatch &) = delete;
    AllocationWatch &operator=(const AllocationWatch &) = delete;

    // In all watches so far.
    static int allocations();
};
