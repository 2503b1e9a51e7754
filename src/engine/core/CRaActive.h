#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <optional>

class CRaActiveScheduler;

// A piece of work that gets its turns from the scheduler of one thread. SetActive, from any thread, asks for
// one turn; Run is that turn.
class CRaActive {
public:
    explicit CRaActive(int runPriority = 0) : priority_(runPriority) {}
    CRaActive(const CRaActive &) = delete;
    CRaActive &operator=(const CRaActive &) = delete;

    void SetActive();
    void SetActiveAfter(std::chrono::milliseconds delay); // on the scheduler's thread
    [[nodiscard]] bool IsActive() const;
    void Cancel(); // the turn asked for won't come
    [[nodiscard]] int Priority() const { return priority_; }

protected:
    virtual ~CRaActive();
    virtual void Run() = 0;
    void Leave(); // the scheduler, for good

private:
    friend class CRaActiveScheduler;
    const int priority_;
    CRaActiveScheduler *scheduler_ = nullptr;
    // Guarded by the scheduler's lock:
    bool active_ = false;
    std::optional<std::chrono::steady_clock::time_point> due_;
    CRaActive *nextWaiting_ = nullptr; // among those that wait for a turn
    CRaActive *nextMember_ = nullptr;  // among all of the scheduler
};

// Gives turns to the active objects of one thread: the highest priority first, equal ones in the order in
// which they asked. Create it, Install it on its thread, Add the objects, Start. It outlives its objects.
class CRaActiveScheduler {
public:
    CRaActiveScheduler() = default;
    ~CRaActiveScheduler();
    CRaActiveScheduler(const CRaActiveScheduler &) = delete;
    CRaActiveScheduler &operator=(const CRaActiveScheduler &) = delete;

    void Install();
    static CRaActiveScheduler *Current(); // of the running thread, or null
    // To the running thread's scheduler; false when it has none or the object already belongs to one.
    static bool Add(CRaActive &object);

    void Start(); // runs until Stop
    void Stop();  // the loop ends after the present turn

private:
    friend class CRaActive;
    // With the lock held:
    void putIntoWaiting(CRaActive &object);
    void takeFromWaiting(CRaActive &object);
    void waitForWork(std::unique_lock<std::mutex> &guard);

    std::mutex lock_; // guards the lists, what the objects in them note about them, and stopped
    std::condition_variable somethingToDo_;
    CRaActive *waiting_ = nullptr;
    CRaActive *members_ = nullptr;
    bool stopped_ = false;
};
