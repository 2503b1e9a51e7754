#include "support/AllocationWatch.h"

#include <atomic>
#include <cstdlib>
#include <new>

namespace {

// Not a bool: where a program's thread-local data is a single byte, some linkers write one that can't start.
thread_local long watches = 0;
std::atomic<int> counted = 0;

void count() {
    if (watches > 0)
        ++counted;
}

} // namespace

AllocationWatch::AllocationWatch() {
    ++watches;
}
AllocationWatch::~AllocationWatch() {
    --watches;
}
int AllocationWatch::allocations() {
    return counted;
}

void *operator new(std::size_t size) {
    count();
    if (void *memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
// The sanitizer has its own otherwise, whose memory must not go to free.
void *operator new(std::size_t size, const std::nothrow_t & /*tag*/) noexcept {
    count();
    return std::malloc(size);
}
void operator delete(void *memory) noexcept {
    count();
    std::free(memory);
}
void operator delete(void *memory, std::size_t /*size*/) noexcept {
    operator delete(memory);
}
