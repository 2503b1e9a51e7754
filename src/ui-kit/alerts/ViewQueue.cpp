/*
 * Shares ownership of alerts in the order they were added; each removal, even of an alert that
 * isn't queued, shows the front one again.
 */
#include "ui-kit/alerts/ViewQueue.h"

#include "platform/ui/views/UIAlertView.h"

void ViewQueue::addAlertView(const std::shared_ptr<UIAlertView> &alert) {
    alerts_.push_back(alert);
    if (showAlertOnceAdd)
        alert->show();
}

void ViewQueue::removeAlertView(const UIAlertView &alert) {
    std::erase_if(alerts_, [&](const auto &one) { return one.get() == &alert; });
    showAlertviews();
}

void ViewQueue::showAlertviews() {
    if (!alerts_.empty())
        alerts_.front()->show();
}
