/*
 * Hands out a number for each element it stores and finds, walks or stops elements later through
 * the map from numbers to shared pointers. Lookups by element compare with isEqualToElement and
 * take the lowest number that matches.
 */
#include "foundation/base/RaCollector.h"

#include <algorithm>
#include <atomic>

namespace {

// Shared by all collectors, and atomic because collectors may live on different threads. Counting
// starts at 0, so 0 is a valid number and None stands for failure.
std::atomic<RaCollector::Uid> nextUid = 0;

} // namespace

RaCollector::Uid RaCollector::insertElement(const Element &element) {
    if (!element)
        return None;
    const auto uid = nextUid++;
    collector_.emplace(uid, element);
    return uid;
}

RaCollector::Uid RaCollector::findElement(const RaElement &element) const {
    const auto found = std::find_if(collector_.begin(), collector_.end(), [&](const auto &entry) {
        return entry.second->isEqualToElement(element);
    });
    return found == collector_.end() ? None : found->first;
}

RaCollector::Element RaCollector::elementForUid(Uid uid) const {
    const auto found = collector_.find(uid);
    return found == collector_.end() ? nullptr : found->second;
}

bool RaCollector::removeElementWithUid(Uid uid) {
    // Out of the collection first: a task that is stopped may look itself up here.
    const auto entry = collector_.extract(uid);
    if (entry.empty())
        return false;
    // The extracted entry still holds its shared pointer, so the element lives at least until
    // destroy returns.
    entry.mapped()->destroy();
    return true;
}

void RaCollector::traversalWithBlock(
    const std::function<void(Uid uid, const Element &element)> &block) const {
    for (const auto &[uid, element] : collector_)
        block(uid, element);
}
