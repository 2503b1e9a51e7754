#pragma once

#include "platform/core/RunLoop.h"
#include "platform/core/Timer.h"

#include <QString>
#include <functional>

enum class QueuePriority { High = 2, Default = 0, Low = -2, Background = -32768 };

// Work for other threads, which debuggers show by the queue's label. A copy is the same queue; what was
// submitted is done even when every handle is gone.
class DispatchQueue {
public:
    using Work = std::function<void()>;

    static DispatchQueue main();                                                  // one after another
    static DispatchQueue global(QueuePriority priority = QueuePriority::Default); // many at once
    static DispatchQueue serial(const QString &label);     // one after another, on a thread of its own
    static DispatchQueue concurrent(const QString &label); // many at once

    void async(Work work) const;
    // Computes here, from what it holds by value, and hands the result to its owner on the main thread.
    template <class Compute, class Result = std::invoke_result_t<Compute>>
    void async(Compute compute, Deferred<std::type_identity_t<Result>> deliver) const {
        async([compute = std::move(compute), deliver = std::move(deliver)]() mutable {
            RunLoop::onMain(
                {Unowned, [result = compute(), deliver = std::move(deliver)] { deliver(result); }});
        });
    }
    // Waits for it. Work that submits to its own serial queue this way runs it directly.
    void sync(Work work) const;
    // Submits after the delay; a call that may be called off is RunLoop::after.
    void after(Milliseconds delay, Work work) const;

    // A suspended queue begins nothing new; as many resumes as suspends let it go on. The main and the global
    // queues are never suspended.
    void suspend() const;
    void resume() const;

    // Nothing runs and nothing waits in any queue, the suspended ones left aside.
    static bool allIdle();

private:
    struct State;
    explicit DispatchQueue(std::shared_ptr<State> state) : state_(std::move(state)) {}
    std::shared_ptr<State> state_;
};
