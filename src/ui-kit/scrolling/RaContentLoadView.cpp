/*
 * Decides which load state an overlay is in and shows it over its siblings. setState may delay a
 * request, drop it or turn it into the no-WiFi warning; what remains goes into state_, and
 * present() turns that into picture, texts, button and alerts. show() and layoutSubviews read
 * state_, so it has to be set before them. States that replace the page hide the siblings and
 * remember them in hiddenBrothers_ until they are restored. A retry goes back to Loading and then
 * tells the delegate, which does the actual loading.
 */
#include "ui-kit/scrolling/RaContentLoadView.h"

#include "foundation/network/RaNetworkSwitcher.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/Unheard.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/input/UIGestureRecognizer.h"
#include "platform/ui/views/UIAlertView.h"
#include "ui-kit/helpers/TextDrawing.h"
#include "ui-kit/helpers/ViewRotation.h"

#include <algorithm>

namespace {

constexpr std::pair<LoadState, const char *> DefaultTips[] = {
    {LoadState::Loading, "content loading"},
    {LoadState::NetworkDisabled, "oh load failed"},
    {LoadState::EmptyPage, "nothing loaded"},
    {LoadState::NoWiFi, "offline mode start"},
    {LoadState::NeedLogin, "login to add favorite song in cloud"},
    {LoadState::NoService, "no service set up"},
};

struct PicturePlace {
    QSizeF size;
    double rise; // of its middle above the view's, which makes room for what stands under it
};

constexpr PicturePlace placeOfPicture(LoadState state) {
    switch (state) {
    case LoadState::Loading:
        return {{38, 38}, 15};
    case LoadState::NoWiFi:
        return {{50, 50}, 60};
    case LoadState::NeedLogin:
        return {{230, 160}, 60};
    default:
        return {{230, 160}, 15};
    }
}

constexpr double TipsOnlyHeight = 75; // an overlay this low has no room for pictures
constexpr double TipHeight = 14;
constexpr double TipMargin = 10;
constexpr int MostTipLines = 3;
constexpr double BoxSide = 120;
constexpr QSizeF ButtonSize(121, 42);

// While something is loading, it is no text to read but part of the picture: a screen reader waits for what
// comes after it.
struct Tip : UILabel {
    using UILabel::UILabel;
    bool isLoading = false;
    AccessibleElement accessibleElement() override {
        return isLoading ? AccessibleElement{.role = QAccessible::Graphic, .name = text()}
                         : UILabel::accessibleElement();
    }
};

// Shrinks in proportion but never enlarges. Room that came out negative counts as 0.
QSizeF fitted(QSizeF size, QSizeF room) {
    room = room.expandedTo({0, 0});
    return size.boundedTo(room) == size ? size : size.scaled(room, Qt::KeepAspectRatio);
}

} // namespace

void RaContentLoadView::init() {
    UIView::init();
    // Defaults, which setTip can replace state by state.
    for (const auto &[state, key] : DefaultTips)
        tips_[state] = Bundle::text(key);
    noWiFiExtraTip_ = Bundle::text("orvan can not download or browse");

    loadingBack_ = add<UIView>({});
    loadingBack_->setCornerRadius(10);
    picture_ = add<Unheard<UIImageView>>({}); // a tap on it does no more than one on the tip
    const auto offline = UIImage::named("network-disabled.png");
    picture_->setFrames({offline, UIImage::named("network-disabled-small.png"), offline}, 0.2, 1);
    tip_ = add<Tip>({}, systemFont(14), Qt::white, Alignment::Center);
    extraTip_ = add<UILabel>({}, systemFont(14), Qt::white, Alignment::Center);
    for (const auto &label : {tip_, extraTip_})
        label->setNumberOfLines(MostTipLines);
    // The tip asks for a tap, and may be all there is to tap.
    for (UIView *view : std::initializer_list<UIView *>{picture_.get(), tip_.get()})
        view->addGestureRecognizer(std::make_shared<UIGestureRecognizer>(
            UIGestureRecognizer::Tap, weak(this), [this](UIGestureRecognizer &) { tryAgain(); }));
    button_ = add<UIButton>({});
    button_->titleLabel().setFont(systemFont(12));
    button_->addTarget(
        weak(this), [this](UIControl &) { didTapButton(); });
    // When the network stops being a reason to warn, an overlay that shows a failure or the
    // warning tries again without a tap.
    network_ = Notices::NetworkUseChanged.observe([this] {
        if (!RaNetworkSwitcher::shared().warnning() &&
            (state_ == LoadState::NetworkDisabled || state_ == LoadState::NoWiFi))
            tryAgain();
    });
    // Both calls need the views made above.
    setColors(colors_);
    present();
}

void RaContentLoadView::setColors(const SkinColors &colors) {
    colors_ = colors;
    loadingBack_->setBackground(colors.controlGround);
    button_->setTitleColor(colors.accent);
    button_->setBackgroundImage(UIImage::named("contentloadstate-button_normal.png").tinted(colors.accent));
    button_->setBackgroundImage(UIImage::named("contentloadstate-button_pressed.png").tinted(colors.accent),
                                ControlState::Highlighted);
    extraTip_->setTextColor(colors.secondaryText);
    // The colours that depend on the state as well as on the skin are set there.
    colorState();
}

void RaContentLoadView::colorState() {
    tip_->setTextColor(state_ == LoadState::NoService ? colors_.secondaryText : colors_.text);
    if (state_ == LoadState::Loading)
        picture_->setImage(UIImage::named("load-ing.png").tinted(colors_.secondaryText));
}

void RaContentLoadView::setTip(const QString &tip, LoadState state) {
    tips_[state] = tip;
    // The second line goes with the default text and would not suit another one.
    if (state == LoadState::NoWiFi)
        noWiFiExtraTip_.clear();
}

void RaContentLoadView::setState(LoadState state) {
    // The latest request wins over one that is still waiting.
    nextState_ = {};
    const auto elapsed = RunLoop::now() - timestamp_;
    // A state that came too soon after the last waits for the full time, counted from now: if the
    // shortest time is 500 ms and the last state is 200 ms old, the new one shows after 500 ms
    // more. Requests at the very same moment pass at once.
    if (elapsed > Milliseconds(0) && elapsed < shortestLoadingTime_) {
        nextState_ = RunLoop::after(shortestLoadingTime_, [this, state] { setState(state); });
        return;
    }
    // Taken before the returns below, so a request that they drop also counts for the delay.
    timestamp_ = RunLoop::now();
    if (!frameFixed_ && superview())
        setFrame({{}, superview()->bounds().size()});
    // A page that has its content isn't covered by the warning when the warning itself is asked
    // for.
    if (state_ == LoadState::Loaded && state == LoadState::NoWiFi)
        return;

    // Loaded and NoService are shown as asked, whatever the network is.
    const bool needsNetwork = state != LoadState::Loaded && state != LoadState::NoService;
    // RemindType::Never holds back the warning, except in place of a failed load, where it gives
    // the reason for the failure.
    const bool warns = needsNetwork && RaNetworkSwitcher::shared().warnning() &&
                       (remindType_ != RemindType::Never || state == LoadState::NetworkDisabled);
    // The warning is already up; presenting it again could raise its alert once more.
    if (warns && state_ == LoadState::NoWiFi)
        return;
    state_ = warns ? LoadState::NoWiFi : state;
    present();
}

void RaContentLoadView::forceStateLoaded() {
    // Skips the shortest loading time and drops a waiting state, which would otherwise cover the
    // page again later.
    nextState_ = {};
    state_ = LoadState::Loaded;
    present();
}

// What the states show

void RaContentLoadView::present() {
    // Movement left from the previous state has to end before the picture is replaced.
    picture_->stopAnimating();
    rotateEnd(*picture_);
    // Picture and tip take taps in this one state, where a tap means another attempt.
    for (UIView *view : std::initializer_list<UIView *>{picture_.get(), tip_.get()})
        view->setUserInteractionEnabled(state_ == LoadState::NetworkDisabled);

    switch (state_) {
    case LoadState::Loading:
        // The subscription outlives the Loading state, until it is replaced, cellular is allowed
        // or the overlay leaves its superview; hence the check of the state. After Loaded,
        // setState ignores the request.
        refusals_ = Notices::NotificationWillTriggerNoWIFIWarning.observe([this] {
            if (state_ != LoadState::NoWiFi && state_ != LoadState::NoService)
                setState(LoadState::NoWiFi);
        });
        show("load-ing.png", tips_[state_]);
        rotateStart(*picture_);
        break;
    case LoadState::NetworkDisabled:
        // Unlike Loading and EmptyPage, a failure takes the place of the page's content.
        hideBrotherViews();
        show("network-disabled.png", tips_[state_]);
        break;
    case LoadState::EmptyPage:
        show("content-empty.png", tips_[state_]);
        break;
    case LoadState::NoWiFi:
        presentWarning();
        break;
    case LoadState::NeedLogin:
        presentLogin();
        break;
    case LoadState::NoService:
        hideBrotherViews();
        show(nullptr, tips_[state_]);
        break;
    case LoadState::Loaded:
    // Both uncover the page; the overlay stays in its superview, hidden, for the next state.
    case LoadState::NoOverlay:
        restoreHiddenBrotherviews();
        removeCover();
        break;
    }
}

void RaContentLoadView::presentWarning() {
    hideBrotherViews();
    // Shared by all overlays, so that the alert comes up for one of them and not for each.
    auto &warned = RaNetworkSwitcher::shared().warned;
    const bool offers = !warned && remindType_ == RemindType::InPlace;
    show("wifi-off.png", tips_[state_], noWiFiExtraTip_, offers ? "allow connect" : nullptr);
    // The order matters: the flag is set by overlays that raise alerts, so one that warns in place
    // doesn't use up the alert.
    if (remindType_ != RemindType::Alert || warned.exchange(1))
        return;
    const auto alert =
        make<UIAlertView>({}, Bundle::text("only wifi mode"), Bundle::text("only wifi mode note"),
                          Bundle::text("Cancel"), QStringList{Bundle::text("continue")});
    alert->onButton(weak(this), [this](int button) {
        // The state may have changed while the alert was open; its answer is then out of date.
        if (state_ != LoadState::NoWiFi)
            return;
        // Button 0 is Cancel. Cellular is allowed before the delegate hears of the choice, so that
        // it can load at once.
        if (button != 0)
            allowCellular();
        if (const auto screen = delegate())
            screen->didChoseContinueIgnoreWIFIWarning(*this, button != 0);
    });
    alert->show();
}

void RaContentLoadView::presentLogin() {
    if (remindType_ != RemindType::Alert)
        return show("need-login.png", tips_[state_], {}, "login immediately");
    // The alert does the asking, so the overlay gets out of the way and the page stays visible.
    restoreHiddenBrotherviews();
    removeCover();
    // Keeps a second alert from opening over one that hasn't been answered.
    if (std::exchange(loginAlertShown_, true))
        return;
    const auto alert = make<UIAlertView>({}, Bundle::text("Alert"), tips_[state_], Bundle::text("Cancel"),
                                         QStringList{Bundle::text("login immediately")});
    alert->onButton(weak(this), [this](int button) {
        // Reset on either answer, so that a later request can ask again after a Cancel.
        loginAlertShown_ = false;
        if (const auto screen = delegate(); screen && button == 1 && state_ == LoadState::NeedLogin)
            screen->shouldLogin();
    });
    alert->show();
}

// Fills the views for the current state and puts the overlay in front. A null picture clears the
// image, and a null button leaves an empty title, which layoutSubviews takes for no button.
void RaContentLoadView::show(const char *picture, const QString &tip, const QString &extraTip,
                             const char *button) {
    picture_->setImage(picture ? UIImage::named(picture) : UIImage());
    tip_->setText(tip);
    // The cast holds because init creates tip_ as a Tip.
    static_cast<Tip &>(*tip_).isLoading = state_ == LoadState::Loading;
    extraTip_->setText(extraTip);
    button_->setTitle(button ? Bundle::text(button) : QString());
    // Has to follow setImage, since it replaces the plain loading picture with the tinted one.
    colorState();
    setCover();
    // Called directly because positions depend on the texts and the state, even where the bounds
    // stay the same.
    layoutSubviews();
}

void RaContentLoadView::layoutSubviews() {
    const auto size = bounds().size();
    const auto middle = bounds().center();
    const auto place = [&](UIView &view, QSizeF extent, double middleY) {
        view.setFrame({QPointF(middle.x() - extent.width() / 2, middleY - extent.height() / 2), extent});
    };
    // A long text grows downwards from its first line. Answers where the last one ends.
    const auto placeText = [&](UILabel &label, double middleY) {
        const auto text =
            calcLabelSize(label.text(), label.font(), MostTipLines, size.width() - 2 * TipMargin);
        // With a line height of 17 and three lines of 51 in all, more is 34: the label's middle
        // moves down by 17, and the first line stays where a single one would be.
        const double more = std::max(0.0, text.height() - lineHeight(label.font()));
        place(label, text, middleY + more / 2);
        return middleY + more + TipHeight / 2;
    };

    // Login keeps its picture and button even in a low overlay, since the button is the way to go
    // on.
    const bool tipsOnly =
        state_ == LoadState::NoService || (size.height() <= TipsOnlyHeight && state_ != LoadState::NeedLogin);
    const bool hasButton = !button_->title().isEmpty();
    picture_->setHidden(tipsOnly);
    button_->setHidden(tipsOnly || !hasButton);
    loadingBack_->setHidden(tipsOnly || state_ != LoadState::Loading);

    const auto [pictureSize, rise] = placeOfPicture(state_);
    // The room keeps the raised picture inside the top edge: for login in a height of 200 it is
    // 200 - 120 = 80, so 230 x 160 shrinks to 115 x 80 and spans 0 to 80.
    place(*picture_, fitted(pictureSize, size - QSizeF(0, 2 * rise)), middle.y() - rise);
    const bool warning = state_ == LoadState::NoWiFi;
    const double underPicture = picture_->frame().bottom() + (warning && hasButton ? 15 : 20);
    // Without a picture the tip is centred, or 10 higher if a second text follows. Otherwise it
    // stands under the picture, but not so high that its first line is cut off.
    double bottom = placeText(*tip_, tipsOnly ? middle.y() - (extraTip_->text().isEmpty() ? 0 : 10)
                                              : std::max(underPicture, TipHeight));
    if (!extraTip_->text().isEmpty())
        bottom = placeText(*extraTip_, bottom + 15);
    // Under the texts, but kept inside the bottom edge: in a height of 300 the button's middle is
    // at most 300 - 21 = 279.
    place(*button_, fitted(ButtonSize, size),
          std::min(bottom + (warning ? 32 : 40), size.height() - ButtonSize.height() / 2));

    const auto tip = textSize(tip_->text(), tip_->font(), tip_->bounds().size());
    const double more = std::max(0.0, tip.height() - lineHeight(tip_->font()));
    // The box grows with the tip: a text 150 wide makes it 170 wide. Moving the middle by half the
    // extra height keeps its top 60 above the view's middle.
    place(*loadingBack_, {std::max(BoxSide, tip.width() + 2 * TipMargin), BoxSide + more},
          middle.y() + more / 2);
}

// The overlay among its siblings

void RaContentLoadView::setCover() {
    setHidden(false);
    if (superview())
        superview()->bringSubviewToFront(*this);
}

void RaContentLoadView::removeCover() {
    setHidden(true);
    if (superview())
        superview()->sendSubviewToBack(*this);
}

void RaContentLoadView::hideBrotherViews() {
    if (!superview())
        return;
    // Records just those visible now, so what the page had hidden itself stays hidden afterwards.
    // A repeated call finds the siblings hidden and adds none twice.
    for (const auto &view : superview()->subviews())
        if (view.get() != this && !view->hidden()) {
            view->setHidden(true);
            hiddenBrothers_.push_back(view);
        }
}

void RaContentLoadView::restoreHiddenBrotherviews() {
    // The list is emptied first, so another call does nothing. The references are weak, and
    // siblings that are gone are passed over.
    for (const auto &brother : std::exchange(hiddenBrothers_, {}))
        if (const auto view = brother.lock())
            view->setHidden(false);
}

void RaContentLoadView::willMoveToSuperview(UIView *parent) {
    // The rest is for leaving a superview: a waiting state or a notice must not act on a removed
    // overlay, and hidden siblings need showing while they are still known.
    if (parent)
        return;
    nextState_ = {};
    refusals_ = {};
    restoreHiddenBrotherviews();
}

// Another attempt

void RaContentLoadView::tryAgain() {
    // A state is already waiting; another attempt would replace it and ask the delegate again.
    if (nextState_.isActive())
        return;
    picture_->startAnimating();
    // Comes before the delegate's call: a delegate that answers at once sets its state after
    // Loading and isn't overwritten by it.
    setState(LoadState::Loading);
    if (const auto screen = delegate())
        screen->didTapToRefresh(*this);
}

void RaContentLoadView::didTapButton() {
    const auto screen = delegate();
    if (state_ == LoadState::NoWiFi) {
        // Has to come first: while the warning holds, setState would not let Loading through.
        allowCellular();
        setState(LoadState::Loading);
        if (screen)
            screen->didChoseContinueIgnoreWIFIWarning(*this, true);
    } else if (state_ == LoadState::NeedLogin && screen) {
        screen->shouldLogin();
    }
}

void RaContentLoadView::allowCellular() {
    if (RaNetworkSwitcher::networkState() == RaNetworkSwitcher::NetworkState::WiFi)
        return;
    // Dropped so that a late refusal doesn't bring the warning back. The mode is changed last,
    // when state_ no longer makes the observer from init try again.
    refusals_ = {};
    state_ = LoadState::Loading; // the other overlays try again by themselves, this one's screen is asked
    RaNetworkSwitcher::shared().setOnlyWifiMode(false);
}
