#pragma once

#include <concepts>
#include <functional>
#include <memory>
#include <optional>

// Whom a piece of work is done for: weak(this) of a view, a screen or another shared object, else a Lifetime.
using Owner = std::weak_ptr<void>;

// The owner for an object that no shared pointer holds. As a member it ends with the object; assigning a new
// one calls off all that waits under the old.
class Lifetime {
public:
    Lifetime() = default;
    Lifetime(Lifetime &&) noexcept = default;
    Lifetime &operator=(Lifetime &&) noexcept = default;

    operator Owner() const { return token_; }

private:
    std::shared_ptr<void> token_ = std::make_shared<char>();
};

// In place of an owner, for work that holds by value all that it touches.
inline constexpr struct UnownedTag {
} Unowned;

[[noreturn]] void failWithoutSharedOwner();

// The object as an owner or a delegate. In a constructor no shared pointer holds it yet, and the call aborts.
template <class Object>
[[nodiscard]] std::weak_ptr<Object> weak(Object *object) {
    const auto self = object->weak_from_this();
    if (const Owner nobody; !self.owner_before(nobody) && !nobody.owner_before(self))
        failWithoutSharedOwner();
    const auto held = self.lock();
    return held ? std::shared_ptr<Object>(held, object) : nullptr;
}

// Work for a later turn of the main thread. It names its owner, who is kept alive while it runs; once the
// owner is gone it does nothing. Only work that captures nothing needs none:
//     RunLoop::onMain({weak(this), [this] { reload(); }});
//     request->finished = {lifetime_, [this](HttpRequest &answered) { read(answered); }};
template <class... Arguments>
class Deferred {
public:
    using Work = std::function<void(Arguments...)>;

    Deferred() = default;
    Deferred(std::nullptr_t) {}
    Deferred(Owner owner, Work work) : owner_(std::move(owner)), work_(std::move(work)) {}
    Deferred(UnownedTag, Work work) : work_(std::move(work)) {}
    template <std::convertible_to<void (*)(Arguments...)> Function>
    Deferred(Function function) : work_(function) {}

    // There is work, and its owner is still there.
    explicit operator bool() const noexcept { return work_ && !(owner_ && owner_->expired()); }

    void operator()(Arguments... arguments) const {
        const auto kept = owner_ ? owner_->lock() : nullptr;
        if (*this)
            Work{work_}(std::forward<Arguments>(arguments)...); // a copy: the work may replace itself
    }

private:
    std::optional<Owner> owner_;
    Work work_;
};
