#pragma once

#include "foundation/base/RaBaseSingleton.h"

#include <memory>
#include <vector>

class UIAlertView;

// Alerts that wait for their turn. Whoever adds one removes it when it has been answered.
class ViewQueue : public RaBaseSingleton<ViewQueue> {
public:
    static ViewQueue &sharedViewQueue() { return shared(); }

    void addAlertView(const std::shared_ptr<UIAlertView> &alert);
    void removeAlertView(const UIAlertView &alert); // and shows the oldest that is left
    void showAlertviews();

    bool showAlertOnceAdd = true; // nothing waits: each is shown as it is added

private:
    friend RaBaseSingleton;
    ViewQueue() = default;

    std::vector<std::shared_ptr<UIAlertView>> alerts_;
};
