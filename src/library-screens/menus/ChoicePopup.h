#pragma once

#include "ui-kit/menus/RaPopup.h"

// A list popup that closes with the choice of a row, and then reports its number.
class ChoicePopup : public RaPopup {
public:
    explicit ChoicePopup(Deferred<int> chosen) : chosen_(std::move(chosen)) {}

protected:
    void choose(int index) override {
        const auto self = shared_from_this();
        dismiss(true);
        std::exchange(chosen_, {})(index);
    }

private:
    Deferred<int> chosen_;
};
