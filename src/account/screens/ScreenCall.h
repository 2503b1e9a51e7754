#pragma once

#include "account/RaUserAPI.h"

// The one account call that a screen has running. Another takes its place, and it ends with the screen; a
// call that has been cancelled either way tells nothing, and no longer counts as running.
class ScreenCall {
public:
    ScreenCall() = default;
    ScreenCall(ScreenCall &&) = delete;
    ~ScreenCall() { cancel(); }

    // The result may come before this returns.
    void run(UserAPI api, const RaUserDicBase &parameters, const std::weak_ptr<RaUserAPIDelegate> &screen) {
        cancel();
        call_ = RaUserAPI::create(api);
        call_->setDelegate(screen);
        call_->runAPIWithParam(parameters);
    }
    [[nodiscard]] bool isRunning() const { return call_ && call_->isRunning(); }
    [[nodiscard]] bool isRunning(UserAPI api) const { return isRunning() && call_->api() == api; }

private:
    void cancel() {
        if (call_)
            call_->cancel();
    }

    std::shared_ptr<RaUserAPI> call_;
};
