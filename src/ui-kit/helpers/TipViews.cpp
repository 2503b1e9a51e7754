/*
 * Builds a brief text plate and a full page with an icon and two messages, both placed by
 * arithmetic from the size they are given. The plate starts transparent and shows up through
 * fadeOutTipView.
 */
#include "ui-kit/helpers/TipViews.h"

#include "platform/core/Bundle.h"
#include "platform/ui/views/UIImageView.h"

std::shared_ptr<UILabel> makeTipTextField(const QRectF &container, QSizeF size) {
    const auto margin = (container.size() - size) / 2;
    // In a container of 320 by 480, a tip of 200 by 40 lands at (60, 190). The container's origin
    // is not added, so the position counts from its corner.
    const auto tip = make<UILabel>({QPointF(margin.width(), margin.height() - 30), size}, systemFont(17),
                                   Qt::white, Alignment::Center);
    tip->setCornerRadius(6);
    tip->setBackground(QColor(0, 0, 0, 179));
    tip->setAlpha(0);
    return tip;
}

void fadeOutTipView(UIView &tip, double seconds) {
    // Set outside the animation, so that the fade has full strength to start from.
    tip.setAlpha(1);
    UIView::animate(
        seconds, [&] { tip.setAlpha(0); }, {}, Curve::EaseIn);
}

ViewPtr makeNetworklessView(const QRectF &frame) {
    const auto page = make<UIView>(frame);
    page->setBackground(QColor(238, 241, 244));
    const auto centred = [&](double top, double width, double height) {
        return QRectF((frame.width() - width) / 2, top, width, height);
    };
    page->add<UIImageView>(centred(35, 99, 99), UIImage::named("ol_networkless.png"));
    page->add<UILabel>(centred(145, 160, 40), systemFont(20), Qt::black, Alignment::Center,
                       Bundle::text("Invalid IP"));
    page->add<UILabel>(centred(195, 240, 60), systemFont(14), Qt::black, Alignment::Center,
                       Bundle::text("sorry for invalid IP"))
        ->setNumberOfLines(0);
    // Margins that flex equally on both sides keep the parts centred when the page changes its
    // width.
    for (const auto &part : page->subviews())
        part->setAutoresizing(Flexible::LeftMargin | Flexible::RightMargin);
    return page;
}
