#pragma once

#include "platform/core/NotificationCenter.h"

#include <concepts>
#include <variant>

// A notification's name with the type of what it carries. Each is declared once, beside its poster:
//     namespace Notices {
//     inline constexpr Notice<MediaItemPtr> PlayItemChanged{u"PlayItemChanged"};
//     }
//     observations_.push_back(Notices::PlayItemChanged.observe([this](const MediaItemPtr &item) { ... }));
// Several values travel as a struct. See NotificationCenter for the ways of posting.
template <class Content = std::monostate>
class Notice {
public:
    constexpr explicit Notice(QStringView name) : name_(name) {}

    [[nodiscard]] QString name() const { return QString::fromRawData(name_.data(), name_.size()); }

    // The handler takes the content, or nothing.
    template <class Handler>
    [[nodiscard]] Observation observe(Handler handler) const {
        return center().observe(name(), [handler = std::move(handler)](const Notification &notification) {
            if constexpr (std::invocable<const Handler &, const Content &>)
                handler(std::any_cast<const Content &>(notification.content));
            else
                handler();
        });
    }

    void post(Content content = {}) const { center().post({name(), std::move(content)}); }
    void postOnMain(Content content = {}) const { center().postOnMain({name(), std::move(content)}); }
    void postSoon(Content content = {}, const void *subject = nullptr) const {
        center().postSoon({name(), std::move(content), subject});
    }
    void postWhenIdle(Content content = {}) const { center().postWhenIdle({name(), std::move(content)}); }

private:
    static NotificationCenter &center() { return NotificationCenter::defaultCenter(); }

    QStringView name_;
};
