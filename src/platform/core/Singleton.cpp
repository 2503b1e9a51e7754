/*
 * Keeps the release functions of living singletons in the order they were added, and calls the
 * last one until none is left.
 */
#include "platform/core/Singleton.h"

#include <vector>

namespace {

std::mutex lock; // guards living()

std::vector<Singletons::Release> &living() {
    static auto *releases = new std::vector<Singletons::Release>; // some are made while the program ends
    return *releases;
}

Singletons::Release newest() {
    const std::lock_guard guard(lock);
    return living().empty() ? nullptr : living().back();
}

} // namespace

void Singletons::releaseAll() {
    // Each release has to take itself off the list, or this loop would not end. The lock is free
    // while it runs, since remove() needs it.
    while (const auto release = newest())
        release();
}

void Singletons::add(Release release) {
    const std::lock_guard guard(lock);
    living().push_back(release);
}

void Singletons::remove(Release release) {
    const std::lock_guard guard(lock);
    std::erase(living(), release);
}
