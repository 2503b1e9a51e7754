#pragma once

#include "platform/core/DispatchQueue.h"

enum class ConcurrentQueuePriority : unsigned { High, Default, Low, Background };
enum class MultiTaskQueueType : unsigned { Serial, Concurrent };

// A dispatch queue whose kind and priority are given as numbers.
// Numbers outside the two tables throw std::invalid_argument.
class RaMultiTaskQueue {
public:
    using Block = DispatchQueue::Work;

    static RaMultiTaskQueue createSystemConcurrentQueuePriority(ConcurrentQueuePriority priority);
    static RaMultiTaskQueue createCustomQueueWithType(MultiTaskQueueType type, const QString &name);
    static RaMultiTaskQueue createMainSerialQueue();

    void addAsynOperationBlock(Block block) const { queue_.async(std::move(block)); }
    void addSynOperaionBlock(Block block) const { queue_.sync(std::move(block)); } // waits for it
    void suspend() const { queue_.suspend(); }
    void resume() const { queue_.resume(); }

    // A queue and its first block in one step.
    static RaMultiTaskQueue addOperationBlock(Block block, ConcurrentQueuePriority priority, bool isAsyn);
    static RaMultiTaskQueue addOperationBlock(Block block, MultiTaskQueueType type, const QString &name,
                                              bool isAsyn);
    static RaMultiTaskQueue addOperationBlockToMainQueue(Block block, bool isAsyn);

private:
    explicit RaMultiTaskQueue(DispatchQueue queue) : queue_(std::move(queue)) {}
    const RaMultiTaskQueue &add(Block block, bool isAsyn) const;

    DispatchQueue queue_;
};
