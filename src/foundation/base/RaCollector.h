#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>

// A running task that can be looked up and cancelled.
class RaElement {
public:
    virtual ~RaElement() = default;
    virtual void destroy() = 0; // stops the work
    virtual bool isEqualToElement(const RaElement &other) const { return this == &other; }
};

// Keeps running work under numbers, so that whoever asked for it can stop it by its number. No two collectors
// give the same number. For one thread.
class RaCollector {
public:
    using Uid = std::uint32_t;
    using Element = std::shared_ptr<RaElement>;
    static constexpr Uid None = UINT32_MAX;

    Uid insertElement(const Element &element); // none for null
    Uid findElement(const RaElement &element) const;
    Element elementForUid(Uid uid) const;

    // These stop the work too. False when there is none.
    bool removeElementWithUid(Uid uid);
    bool removeElement(const RaElement &element) { return removeElementWithUid(findElement(element)); }

    // In the order of their numbers; the block adds and removes nothing.
    void traversalWithBlock(const std::function<void(Uid uid, const Element &element)> &block) const;

private:
    std::map<Uid, Element> collector_;
};
