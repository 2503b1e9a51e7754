/*
 * Shows a knob for each scalar effect and a button for the limiter, and scales them to the free
 * area. A knob reads its effect through showSavedValue; while it is turned just its reading
 * changes, and letGo writes the new value. Knobs and button archive the current effect as the
 * default after a change. The notice of a changed effect runs setNewTransform, which brings all
 * the controls up to date.
 */
#include "effect-screens/editors/StrengthEffectController.h"

#include "effect-screens/EffectLook.h"
#include "effect-settings/AudioEffectManager.h"
#include "effect-settings/cloud/TAEffectManager.h"
#include "foundation/statistics/UsageAnalytics.h"
#include "foundation/text/Format.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/controls/UIButton.h"
#include "platform/ui/views/UILabel.h"
#include "ui-kit/controls/TVCircularProgressView.h"
#include "ui-kit/controls/TVKnobView.h"

// Describes one knob. The key finds the effect, a null usage label means that turning isn't
// counted, and a balance has a scale with its zero in the middle.
struct EffectKnobKind {
    QStringView effect;
    int tag;
    const char *titleKey;
    const char *usageLabel;
    bool isBalance = false;
};

namespace {

// The order here is the order on the screen, row by row. The knobs keep references to these
// entries, so the table has to outlive them.
constexpr EffectKnobKind KnobKinds[] = {
    {BassBoostAudioEffect::Key, 1000, "Bass Boost", "bassBoost"},
    {TrebleBoostAudioEffect::Key, 1002, "Treble Boost", nullptr},
    {VirtualizerAudioEffect::Key, 1001, "Surround Sound", "surroundSound"},
    {ChannelBalanceAudioEffect::Key, 1004, "Channel Balance", "leftRightChannelBalance", true},
};
constexpr double KnobSide = 160;
constexpr double KnobTitleHeight = 18;
constexpr int BalanceDetent = 25; // no hand finds the very middle without one

} // namespace

// The knob of one effect, with its title below and its value in its middle.
class EffectKnob : public TVKnobView {
public:
    explicit EffectKnob(const EffectKnobKind &kind) : kind_(kind) {}

    void init() override {
        TVKnobView::init();
        setTag(kind_.tag);
        setKnobImage(UIImage::named("effect_boost_indicator2"));
        setBackgroundImage(
            UIImage::named(kind_.isBalance ? "leftaAndRightChannelBalance" : "effect_boost_normal2"));
        setRotationBeganAngle(168);
        setRotationEndAngle(12);
        // letGo writes, counts and archives at every ValueChanged, so the event must not come with
        // each small movement.
        setContinuous(false);
        setShouldUpdateProgress(!kind_.isBalance);
        backgroundImageView().setCircleWidth(3);
        backgroundImageView().setRadius(72.5);
        backgroundImageView().setBeginColor(EffectLook::Accent);
        backgroundImageView().setEndColor(EffectLook::Sky);
        reading_ = add<UILabel>(bounds(), systemFont(kind_.isBalance ? 13 : 16), EffectLook::Text,
                                Alignment::Center);
        add<UILabel>({0, 140, KnobSide, KnobTitleHeight}, systemFont(14), EffectLook::Text, Alignment::Center,
                     Bundle::text(kind_.titleKey));
        addTarget(
            weak(this), [this](UIControl &) { letGo(); }, ControlEvent::ValueChanged);
    }

    void showSavedValue() {
        // A notice that arrives during a turn must not pull the knob away from the finger.
        if (isHeld_)
            return;
        const double saved = effect() ? effect()->getAudioEffect() : 0;
        // Effects store whole thousandths, the knob works from 0 to 1. A strength of 300 becomes
        // 0.3; a balance of -500 becomes 0.25 and a balance of 0 becomes 0.5.
        setValue(kind_.isBalance ? (saved + 1000) / 2000 : saved / 1000);
        showReading();
    }

    bool beginTracking(const UITouch &touch) override {
        // Taken before the base class handles the touch, which may already move the knob. letGo
        // compares with it.
        before_ = value();
        return isHeld_ = TVKnobView::beginTracking(touch);
    }
    bool continueTracking(const UITouch &touch) override {
        TVKnobView::continueTracking(touch);
        // The text follows the finger, while the effect keeps its old value until letGo.
        showReading();
        return true;
    }
    void cancelTracking() override {
        TVKnobView::cancelTracking();
        isHeld_ = false;
    }
    AccessibleElement accessibleElement() override {
        auto element = TVKnobView::accessibleElement();
        // Wraps the base class's setter, copied here before it is replaced below. The old value is
        // noted first, as in beginTracking, so that a ValueChanged from this turn is compared with
        // the right one.
        const auto turnTo = [this, turn = element.scale->set](double value) {
            before_ = this->value();
            turn(value);
            showReading();
        };
        element.name = Bundle::text(kind_.titleKey);
        element.value = reading_->text();
        element.scale->set = {weak(this), turnTo};
        // Comes after the new setter is in place, so that the converted scale is built on it.
        // Readers then see -100 to 100 or 0 to 100 instead of the knob's 0 to 1.
        element.scale = element.scale->from(kind_.isBalance ? -100 : 0, 100, 10);
        return element;
    }
    void touchesCancelled(const UITouch &touch) override {
        TVKnobView::touchesCancelled(touch);
        showSavedValue();
    }

private:
    ScalarAudioEffect *effect() const {
        // May be null, and the callers check for that. The cast holds as long as every key in the
        // table belongs to a scalar effect.
        return static_cast<ScalarAudioEffect *>(AudioEffectManager::createAudioEffect(kind_.effect));
    }

    int effectValue() const {
        if (!kind_.isBalance)
            return qRound(value() * 1000);
        // At 0.25 the balance is 500 - 1000 = -500. At 0.51 it would be 20, which is within the
        // detent and becomes 0, while 0.52 gives 40 and stays.
        const int balance = qRound(value() * 2000) - 1000;
        return std::abs(balance) <= BalanceDetent ? 0 : balance;
    }

    void showReading() {
        // Uses the value that would be stored, so the detent shows as the centre while turning. A
        // balance of -500 reads as 50 on the left.
        const int turnedTo = effectValue();
        const QString percent = QString::number(qRound(std::abs(turnedTo) / 10.0));
        const char *side = turnedTo < 0 ? "BalanceLeft" : turnedTo > 0 ? "BalanceRight" : "BalanceCenter";
        reading_->setText(kind_.isBalance ? stringWithFormat(Bundle::text(side), {percent}) : percent);
    }

    void letGo() {
        // A mere touch doesn't make a song's own effect the default.
        if (value() == before_ || !effect())
            return showSavedValue();
        effect()->setAudioEffect(effectValue());
        effect()->setAudioEffectWithLastValue();
        if (kind_.usageLabel)
            usageAnalytics().count("strenghthen_effect", kind_.usageLabel, 1);
        TAEffectManager::sharedInstance().archiveCurrentEffectAsDefaultEffect();
    }

    const EffectKnobKind &kind_;
    std::shared_ptr<UILabel> reading_;
    // The knob's value at the start of the present turn, from 0 to 1.
    double before_ = 0;
    bool isHeld_ = false;
};

// The limiter is on or off. The text below its picture says what it is.
class LimiterButton : public UIButton {
public:
    AccessibleElement accessibleElement() override {
        return {
            .role = QAccessible::CheckBox, .isPressable = true, .isEnabled = enabled(), .isOn = selected()};
    }
};

void StrengthEffectController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    contentView()->setBackground(EffectLook::Ground);
    for (const EffectKnobKind &kind : KnobKinds)
        knobs_.push_back(contentView()->add<EffectKnob>({0, 0, KnobSide, KnobSide}, kind));

    const UIImage off = UIImage::named("effect_boom_close");
    voltageLimiterLabel_ = contentView()->add<UILabel>({}, systemFont(14), EffectLook::Text,
                                                       Alignment::Center, Bundle::text("Voltage Limiter"));
    // Takes its size from the picture for the off state, and the layout keeps that size without
    // scaling it.
    voltageLimiterButton_ = contentView()->add<LimiterButton>({{}, off.size()});
    voltageLimiterButton_->setTag(1003);
    voltageLimiterButton_->setImage(off);
    voltageLimiterButton_->setImage(UIImage::named("effect_boom_open"), ControlState::Selected);
    voltageLimiterButton_->addTarget(weak(this), [this](UIControl &) { voltageLimiterButtonWasTapped(); });

    // Called again by hand because a layout without the button does nothing. The values are filled
    // in before the observer exists, so the first display doesn't depend on a notice.
    setNeedSetContentInset();
    setNewTransform();
    effectChanged_ = Notices::TACurrentEffectDidChangeNotification.observe([this] { setNewTransform(); });
}

NavigationItemPtr StrengthEffectController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("Boost Mode"));
}

void StrengthEffectController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    if (!voltageLimiterButton_)
        return;
    const QRectF area = freeArea();
    const QSizeF button = voltageLimiterButton_->frame().size();
    // The space kept free below the knobs for the button and its label.
    const double foot = button.height() + KnobTitleHeight;
    const int count = static_cast<int>(knobs_.size());
    // Rounds up: four knobs in three rows need two columns.
    const auto columnsIn = [count](int rows) { return (count + rows - 1) / rows; };
    // The largest side that fits both ways, at most the 160 the knobs are built for.
    const auto sideIn = [&](int rows) {
        return std::min({KnobSide, area.width() / columnsIn(rows), (area.height() - foot) / rows});
    };
    // Two rows, unless the knobs are larger in another number of them, as on a phone on its side.
    int rows = 2;
    // With a foot of 78, an area of 320 by 500 gives 160 in two rows and stays there. An area of
    // 640 by 250 gives 86 in two rows but 160 in one, so one row wins. Equal sizes change nothing.
    for (int other = 1; other <= count; ++other)
        rows = sideIn(other) > sideIn(rows) ? other : rows;
    const int columns = columnsIn(rows);
    const double side = sideIn(rows);
    // Shares the height left over, never below 0 so that rows don't overlap. In the area of 320 by
    // 500, 102 are left, and a quarter of that rounds down to 25.
    const double gap = std::clamp(std::floor((area.height() - rows * side - foot) / (rows + 2)), 0.0, 32.0);
    const double space = std::round((area.width() - columns * side) / (columns + 1));
    for (int i = 0; i < count; ++i) {
        const int row = i / columns;
        // Five knobs in rows of three would leave one place empty in the second row, which would
        // then start at column 0.5.
        const int missing = std::max((row + 1) * columns - count, 0); // the last row is in the middle
        const double column = i % columns + missing / 2.0;
        // Scaled as a whole, because the title and the ring inside have fixed measures for the
        // full side. The place is therefore set by the centre.
        knobs_[i]->setTransform(QTransform::fromScale(side / KnobSide, side / KnobSide));
        knobs_[i]->setCenter(
            {space + side / 2 + column * (side + space), area.top() + gap + side / 2 + row * (side + gap)});
    }
    const double top = std::round(area.top() + rows * (side + gap) + gap / 2);
    voltageLimiterButton_->setFrame({QPointF(std::round((area.width() - button.width()) / 2), top), button});
    voltageLimiterLabel_->setFrame({0, top + button.height() - 2, area.width(), KnobTitleHeight});
}

void StrengthEffectController::setNewTransform() {
    // A knob being turned skips this by itself.
    for (const auto &knob : knobs_)
        knob->showSavedValue();
    voltageLimiterButton_->setSelected(TAEqualizerModel::inForce().islimit);
}

void StrengthEffectController::voltageLimiterButtonWasTapped() {
    if (auto *limiter = AudioEffectManager::createPreventingSonicBoomAudioEffect())
        limiter->setAudioEffect(voltageLimiterButton_->selected() ? 0 : 1);
    TAEffectManager::sharedInstance().archiveCurrentEffectAsDefaultEffect();
}
