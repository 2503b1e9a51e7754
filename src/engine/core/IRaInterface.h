#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <utility>

// Root of the objects that several parts of the engine share. A new object has one reference, its creator's;
// Ref keeps count, nobody calls AddRef or Release by hand.
class IRaInterface {
public:
    IRaInterface() = default;
    IRaInterface(const IRaInterface &) = delete;
    IRaInterface &operator=(const IRaInterface &) = delete;

    std::int32_t AddRef() noexcept { return references_.fetch_add(1, std::memory_order_relaxed) + 1; }
    std::int32_t Release() noexcept {
        const std::int32_t left = references_.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0)
            delete this;
        return left;
    }

protected:
    virtual ~IRaInterface() = default;

private:
    std::atomic<std::int32_t> references_{1};
};

// Holds one reference to a counted object: whatever has AddRef and Release.
template <class T>
class Ref {
public:
    Ref() noexcept = default;
    Ref(std::nullptr_t) noexcept {}
    explicit Ref(T *shared) noexcept : object_(shared) {
        if (object_)
            object_->AddRef();
    }
    Ref(const Ref &other) noexcept : Ref(other.object_) {}
    Ref(Ref &&other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class U>
    Ref(Ref<U> other) noexcept : object_(other.detach()) {}
    ~Ref() { reset(); }

    Ref &operator=(Ref other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }

    // Takes over the reference that a new object is born with.
    [[nodiscard]] static Ref adopt(T *created) noexcept {
        Ref ref;
        ref.object_ = created;
        return ref;
    }
    [[nodiscard]] T *detach() noexcept { return std::exchange(object_, nullptr); }
    void reset() noexcept {
        if (T *old = std::exchange(object_, nullptr))
            old->Release();
    }

    [[nodiscard]] T *get() const noexcept { return object_; }
    T *operator->() const noexcept { return object_; }
    T &operator*() const noexcept { return *object_; }
    explicit operator bool() const noexcept { return object_ != nullptr; }

private:
    T *object_ = nullptr;
};

template <class T, class... Arguments>
[[nodiscard]] Ref<T> makeRef(Arguments &&...arguments) {
    return Ref<T>::adopt(new T(std::forward<Arguments>(arguments)...));
}
