/*
 * Slides a picker up over a dimmed view and reports the answer once. init() builds the ground, the
 * bar and the control that the style asks for, and showInView() opens it. The buttons, a tap on
 * the dimmed ground and Escape end in finish(), which closes, stores a confirmed count-down and
 * then tells the delegate; closeView() on its own tells nobody. open_ ties these together: it is
 * set on showing and cleared by the first close.
 */
#include "ui-kit/alerts/ListPickerView.h"

#include "foundation/settings/RaSetting.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/ui/controls/PickerWheel.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/controls/UIDatePicker.h"
#include "platform/ui/views/UILabel.h"
#include "themes/SkinColors.h"
#include "ui-kit/UiKitServices.h"

#include <QTimeZone>

namespace {

constexpr double Width = 320;
constexpr double ToolbarHeight = 44;
constexpr double PickerHeight = 216;
constexpr double ButtonWidth = 70;
constexpr double SlideSeconds = 0.3;
constexpr double DimAlpha = 0.3;
// 54750 days or 4,730,400,000 seconds, too many for 32 bits, hence the LL.
constexpr qint64 LongestLife = 150LL * 365 * 24 * 60 * 60; // seconds
constexpr QColor PickerGround(239, 239, 244);

} // namespace

void ListPickerView::init() {
    UIView::init();
    setFrame({0, 0, Width, 480});
    setAutoresizing(Flexible::Width | Flexible::Height);
    setClipsToBounds(true);
    backView_ = add<UIView>(bounds());
    backView_->setAutoresizing(Flexible::Width | Flexible::Height);
    backView_->setBackground(QColor(Qt::black));
    backView_->setAlpha(0);
    backView_->addGestureRecognizer(
        make<UIGestureRecognizer>(UIGestureRecognizer::Tap, weak(this), [this](UIGestureRecognizer &) {
            if (!contentView_->isTravelling()) // else it is the second half of a double tap
                finish(false);
        }));
    contentView_ = add<UIView>({0, bounds().height(), Width, ToolbarHeight + PickerHeight});
    contentView_->setAutoresizing(Flexible::LeftMargin | Flexible::RightMargin | Flexible::TopMargin);
    contentView_->setBackground(PickerGround);
    addToolbar();
    contentView_->addSubview(makeControl());
}

void ListPickerView::addToolbar() {
    const auto toolbar = contentView_->add<UIView>({0, 0, Width, ToolbarHeight});
    toolbar->setBackground(QColor(Qt::white));
    title_ = toolbar->add<UILabel>(QRectF(ButtonWidth, 0, Width - 2 * ButtonWidth, ToolbarHeight),
                                   systemFont(13), QColor(Qt::black), Alignment::Center);
    for (const bool confirms : {false, true}) {
        const auto button =
            toolbar->add<UIButton>({confirms ? Width - ButtonWidth : 0, 0, ButtonWidth, ToolbarHeight});
        button->setTitle(Bundle::text(confirms ? "Sure" : "Cancel"));
        button->setTitleColor(SkinColors::light().accent);
        button->titleLabel().setFont(systemFont(17, confirms));
        button->addTarget(weak(this), [this, confirms](UIControl &) { finish(confirms); });
    }
}

void ListPickerView::setTitle(const QString &title) {
    title_->setText(title);
}

// Of list_ and datePicker_ only one is set, and the other's getter gives null. The band is added
// here and the control by init() afterwards, so the wheel lies over its white middle row.
ViewPtr ListPickerView::makeControl() {
    const QRectF place(0, ToolbarHeight, Width, PickerHeight);
    if (style_ == Style::List) {
        const auto band = contentView_->add<UIView>({0, 0, Width, PickerWheel::RowHeight});
        band->setBackground(QColor(Qt::white));
        band->setCenter(place.center());
        return list_ = make<PickerWheel>(place);
    }
    if (style_ == Style::CountDown) {
        datePicker_ = make<UIDatePicker>(place, UIDatePicker::CountDown);
        datePicker_->setCountDown(RaSetting::currentSettings().customSleepDuration);
    } else {
        datePicker_ = make<UIDatePicker>(place, UIDatePicker::Date);
        datePicker_->setRange(RunLoop::date().addSecs(-LongestLife), RunLoop::date());
        // Read in UTC, so that the day doesn't shift with the local time zone; 0 gives 1 January
        // 1970.
        datePicker_->setDate(QDateTime::fromSecsSinceEpoch(uiKitServices().birthday(), QTimeZone::utc()));
    }
    return datePicker_;
}

void ListPickerView::showInView(UIView &view) {
    open_ = true;
    setFrame(view.bounds());
    view.addSubview(weak(this).lock());
    const auto size = contentView_->frame().size();
    // In a view of 400 by 800 the panel starts at x 40, y 800 and, being 260 high, slides up to y
    // 540.
    const QRectF below(QPointF((bounds().width() - Width) / 2, bounds().height()), size);
    // Set outside the animation, so that each showing starts from the bottom edge, even if the
    // panel was still sliding out.
    contentView_->setFrame(below);
    animate(SlideSeconds, [&] {
        contentView_->setFrame(below.translated(0, -size.height()));
        backView_->setAlpha(DimAlpha);
    });
}

void ListPickerView::closeView() {
    if (!std::exchange(open_, false))
        return;
    const auto slideOut = [this] {
        contentView_->setFrame(
            {QPointF(contentView_->frame().x(), bounds().height()), contentView_->frame().size()});
        backView_->setAlpha(0);
    };
    const auto leave = [this](bool) {
        if (!open_) // else it has been shown again
            removeFromSuperview();
    };
    animate(SlideSeconds, slideOut, {weak(this), leave}, Curve::EaseOut);
}

bool ListPickerView::escapePressed() {
    finish(false);
    return true;
}

void ListPickerView::finish(bool confirmed) {
    if (!open_)
        return;
    // Clears open_, so that a second answer during the slide does nothing, and the delegate may
    // show the picker again from its call.
    closeView();
    // Stored before the delegate is told, so that it finds the new duration in the settings, and
    // stored even if the delegate is gone.
    if (confirmed && style_ == Style::CountDown)
        RaSetting::currentSettings().customSleepDuration = datePicker_->countDown();
    const auto delegate = delegate_.lock();
    if (!delegate)
        return;
    if (confirmed && style_ == Style::Date)
        delegate->datePickerValueChanged(*datePicker_);
    delegate->handleListPickerEvent(confirmed);
}
