#pragma once

#include "platform/core/Observation.h"

#include <QHash>
#include <QString>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

// Who wants to be told of what, by name, in the order of registration. Handlers run without the lock: they
// may observe, end observations (their own too) and tell again. One that has been ended is not called any
// more, one that is added during a round waits for the next.
template <typename Message>
class ObserverTable {
public:
    using Handler = std::function<void(const Message &)>;

    [[nodiscard]] Observation add(const QString &name, Handler handler) {
        auto entry = std::make_shared<Entry>(std::move(handler));
        {
            const std::lock_guard guard(state_->lock);
            state_->entries[name].push_back(entry);
        }
        return Observation([state = std::weak_ptr(state_), entry = std::move(entry), name] {
            entry->live = false;
            if (const auto table = state.lock()) {
                const std::lock_guard guard(table->lock);
                const auto found = table->entries.find(name);
                std::erase(*found, entry);
                if (found->empty())
                    table->entries.erase(found);
            }
        });
    }

    void tell(const QString &name, const Message &message) const {
        std::vector<std::shared_ptr<Entry>> round;
        {
            const std::lock_guard guard(state_->lock);
            round = state_->entries.value(name);
        }
        for (const auto &entry : round)
            if (entry->live)
                entry->handler(message);
    }

private:
    struct Entry {
        explicit Entry(Handler h) : handler(std::move(h)) {}
        const Handler handler;
        std::atomic<bool> live = true;
    };
    struct State {
        std::mutex lock; // guards the entries
        QHash<QString, std::vector<std::shared_ptr<Entry>>> entries;
    };
    std::shared_ptr<State> state_ = std::make_shared<State>();
};
