#include "support/AllocationWatch.h"

#include <atomic>
#include <cstdlib>
#include <new>

namespace {

thread_local bool watched = false;
std::atomic<int> counted = 0;

} // namespace

AllocationWatch::AllocationWatch() {
    watched = true;
}
AllocationWatch::~AllocationWatch() {
    watched = false;
}
int AllocationWatch::allocations() {
    return counted;
}

void *operator new(std::size_t size) {
    if (watched)
        ++counted;
    if (void *memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
// The sanitizer has its own otherwise, whose memory must not go to free.
void *operator new(std::size_t size, const std::nothrow_t & /*tag*/) noexcept {
    if (watched)
        ++counted;
    return std::malloc(size);
}
void operator delete(void *memory) noexcept {
    std::free(memory);
}
void operator delete(void *memory, std::size_t /*size*/) noexcept {
    std::free(memory);
}
