/*
 * Turns a priority or a queue type into a dispatch queue and wraps it. The static functions that
 * take a block also submit it through add, then return the wrapper, so that the caller can add
 * more blocks or suspend the queue.
 */
#include "foundation/base/RaMultiTaskQueue.h"

#include <stdexcept>

RaMultiTaskQueue RaMultiTaskQueue::createSystemConcurrentQueuePriority(ConcurrentQueuePriority priority) {
    switch (priority) {
    case ConcurrentQueuePriority::High:
        return RaMultiTaskQueue(DispatchQueue::global(QueuePriority::High));
    case ConcurrentQueuePriority::Default:
        return RaMultiTaskQueue(DispatchQueue::global(QueuePriority::Default));
    case ConcurrentQueuePriority::Low:
        return RaMultiTaskQueue(DispatchQueue::global(QueuePriority::Low));
    case ConcurrentQueuePriority::Background:
        return RaMultiTaskQueue(DispatchQueue::global(QueuePriority::Background));
    }
    // Each enumerator returns above, so only a number cast to the enum from outside its table gets
    // here.
    throw std::invalid_argument("Input Invalid ConcurrentQueuePriority Value");
}

RaMultiTaskQueue RaMultiTaskQueue::createCustomQueueWithType(MultiTaskQueueType type, const QString &name) {
    switch (type) {
    case MultiTaskQueueType::Serial:
        return RaMultiTaskQueue(DispatchQueue::serial(name));
    case MultiTaskQueueType::Concurrent:
        return RaMultiTaskQueue(DispatchQueue::concurrent(name));
    }
    throw std::invalid_argument("Input Invalid MultiTaskQueueType Value");
}

RaMultiTaskQueue RaMultiTaskQueue::createMainSerialQueue() {
    return RaMultiTaskQueue(DispatchQueue::main());
}

// The queue is chosen before the block is submitted, so an invalid priority throws and the block
// never runs. With isAsyn false the call returns after the block has finished.
RaMultiTaskQueue RaMultiTaskQueue::addOperationBlock(Block block, ConcurrentQueuePriority priority,
                                                     bool isAsyn) {
    return createSystemConcurrentQueuePriority(priority).add(std::move(block), isAsyn);
}

RaMultiTaskQueue RaMultiTaskQueue::addOperationBlock(Block block, MultiTaskQueueType type,
                                                     const QString &name, bool isAsyn) {
    return createCustomQueueWithType(type, name).add(std::move(block), isAsyn);
}

RaMultiTaskQueue RaMultiTaskQueue::addOperationBlockToMainQueue(Block block, bool isAsyn) {
    return createMainSerialQueue().add(std::move(block), isAsyn);
}

// The static functions call this on a temporary. They return by value, so the wrapper is copied
// out of this reference before the temporary goes; keeping the reference itself would leave it
// dangling.
const RaMultiTaskQueue &RaMultiTaskQueue::add(Block block, bool isAsyn) const {
    if (isAsyn)
        addAsynOperationBlock(std::move(block));
    else
        addSynOperaionBlock(std::move(block));
    return *this;
}
