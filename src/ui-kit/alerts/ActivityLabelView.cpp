/*
 * Keeps a text for each state and shows the current state's text, with the spinner running only in
 * Loading.
 */
#include "ui-kit/alerts/ActivityLabelView.h"

#include "themes/SkinColors.h"

void ActivityLabelView::init() {
    UIView::init();
    const auto colors = SkinColors::current();
    activity_ = add<UIActivityIndicatorView>({}, colors.isDark ? UIActivityIndicatorView::White
                                                               : UIActivityIndicatorView::Gray);
    tipsView_ = add<UILabel>({}, systemFont(14), colors.secondaryText, Alignment::Center);
}

void ActivityLabelView::setText(const QString &text, int state) {
    texts_[state] = text;
    // Applies the current state again, so that a text set for it shows at once.
    setState(state_);
}

void ActivityLabelView::setState(int state) {
    state_ = state;
    if (state == Loading)
        activity_->startAnimating();
    else
        activity_->stopAnimating();
    // A state without a text gets an empty one here.
    tipsView_->setText(texts_[state]);
}

void ActivityLabelView::layoutSubviews() {
    UIView::layoutSubviews();
    tipsView_->setFrame(bounds());
    activity_->setCenter({bounds().width() / 4, bounds().height() / 2});
}
