#pragma once

#include <condition_variable>
#include <mutex>

class CRaActiveScheduler;

// A piece of work that gets its turns from the scheduler of one thread. SetActive, from any thread, asks for
// one turn; Run is that turn.
class CRaActive {
public:
    explicit CRaActive(int runPriority = 0) : priority(runPriority) {}
    CRaActive(const CRaActive &) = delete;
    CRaActive &operator=(const CRaActive &) = delete;

    void SetActive();
    [[nodiscard]] bool IsActive() const;
    void Cancel(); // the turn asked for won't come
    [[nodiscard]] int Priority() const { return priority; }

protected:
    virtual ~CRaActive();
    virtual void Run() = 0;
    virtual void DoCancel() {}

private:
    friend class CRaActiveScheduler;
    const int priority;
    CRaActiveScheduler *scheduler = nullptr;
    bool active = false;              // guarded by the scheduler's lock, like the links
    CRaActive *nextWaiting = nullptr; // among those that wait for a turn
    CRaActive *nextMember = nullptr;  // among all of the scheduler
};

// Gives turns to the active objects of one thread: the highest priority first, equal ones in the order in
// which they asked. Create it, Install it on its thread, Add the objects, Start.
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
    void Stop();  // from within a turn: the objects leave, and the loop ends after this turn

private:
    friend class CRaActive;
    void remove(CRaActive &object);
    void takeFromWaiting(CRaActive &object); // with the lock held

    std::mutex lock; // guards the lists, the links and flags of the objects in them, and stopped
    std::condition_variable somethingToDo;
    CRaActive *waiting = nullptr;
    CRaActive *members = nullptr;
    bool stopped = false;
};
