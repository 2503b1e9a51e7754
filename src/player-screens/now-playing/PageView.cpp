/*
 * Turns one page of a skin's description into live controls and connects them to the responder.
 * init() makes the controls through addControl(), which collects them in controls_ and by ID in
 * named_, then sorts them by depth and only then adds them as subviews. setLayout() afterwards
 * places them for a given screen, always from the frames and fonts of the skin. A drag on the
 * gauge or the lyric is announced through touchBegan() and touchEnd(), which pass it to whoever
 * was named at construction.
 */
#include "player-screens/now-playing/PageView.h"

#include "foundation/text/Dates.h"
#include "lyrics/screens/LyricView.h"
#include "platform/core/Bundle.h"
#include "platform/ui/accessibility/Unheard.h"
#include "playback/player/AuMusicPlayer.h"
#include "player-screens/now-playing/SkinControls.h"
#include "player-screens/now-playing/SkinLayout.h"
#include "ui-kit/controls/AlbumCover.h"
#include "ui-kit/helpers/ViewRotation.h"

namespace {

// Ties the ID of a button in the skin to a call on the responder.
struct ButtonAction {
    QStringView id;
    void (*send)(PlayerEventResponder &to, UIControl &sender);
};

// A button whose ID is not listed here is still drawn but does nothing. The sender is handed on
// only where the responder's method takes one.
constexpr ButtonAction ButtonActions[] = {
    {u"PrevSongButton", [](auto &to, auto &) { to.playPrevSong(); }},
    {u"NextSongButton", [](auto &to, auto &) { to.playNextSong(); }},
    {u"PlayPauseButton", [](auto &to, auto &) { to.playPause(); }},
    {u"ListButton", [](auto &to, auto &) { to.returnList(); }},
    {u"LoveButton", [](auto &to, auto &) { to.collectOnlineSong(); }},
    {u"DownloadButton", [](auto &to, auto &sender) { to.downloadSong(sender); }},
    {u"PlayingListButton", [](auto &to, auto &sender) { to.showPlayingList(sender); }},
    {u"ShareButton", [](auto &to, auto &sender) { to.shareSong(sender); }},
    {u"EQButton", [](auto &to, auto &sender) { to.equalizerAdjust(sender); }},
    {u"SleepButton", [](auto &to, auto &sender) { to.sleepAdjust(sender); }},
    {u"RepeatButton", [](auto &to, auto &) { to.repeatChanged(); }},
};

// Only the text colour has a substitute; the shadow and glow colours are passed on even when they
// are invalid.
LyricView::Style lyricStyleOf(const SkinLettering &lettering, const QColor &otherwise) {
    return {lettering.font, lettering.color.isValid() ? lettering.color : otherwise, lettering.shadowColor,
            lettering.glowColor};
}

// A skin gives the frame of a control before it is turned, and before its anchor shifts it.
void setUnturnedFrame(UIView &control, const QRectF &frame) {
    // The frame is set with no turn and a central anchor, then both are put back. Setting it on
    // the turned control would take the skin's numbers for the frame after the turn.
    const auto anchor = control.anchorPoint();
    const auto transform = control.transform();
    control.setTransform({});
    control.setAnchorPoint({0.5, 0.5});
    control.setFrame(frame);
    control.setAnchorPoint(anchor);
    control.setTransform(transform);
}

// The playing song's: it says the time.
class SongGauge : public Slider {
public:
    // The gauge's own value is a share of the duration: 0.25 of a song of 200 seconds is spoken as
    // the time for 50. The upper end is at least 1, so the scale keeps a length while the duration
    // is 0.
    AccessibleElement accessibleElement() override {
        auto element = Slider::accessibleElement();
        const double duration = AuMusicPlayer::shared().duration();
        element.scale = element.scale->from(0, std::max(1.0, std::round(duration)), 5);
        element.scale->value = std::round(value() * duration);
        element.value = FormatOutputTime::formatDisplayString(element.scale->value);
        return element;
    }
};

} // namespace

// Makes a control and records it, but does not add it as a subview, which init() does after
// sorting. Both frames are stored on the control for setLayout(). named_ holds plain pointers,
// valid because controls_ keeps the controls alive; a repeated ID replaces the earlier entry
// there, while controls_ keeps both.
template <class Control, class... Arguments>
std::shared_ptr<Control> PageView::addControl(const QString &id, const SkinControl &place,
                                              Arguments &&...arguments) {
    const auto control = make<Control>(place.portraitFrame, std::forward<Arguments>(arguments)...);
    control->setZOrder(place.zOrder);
    control->setPortraitFrame(place.portraitFrame);
    control->setLandscapeFrame(place.landscapeFrame);
    if (place.transform) {
        control->setAnchorPoint(place.transform->anchor);
        control->setTransform(QTransform().rotate(place.transform->degrees));
    }
    // Comes after the transform, so the anchor of the animation wins where a control has both. The
    // duration is that of a full turn: 18 degrees give 20.
    if (place.animation) {
        control->setAnchorPoint(place.animation->anchor);
        setRotationDuration(*control, 360 / place.animation->degrees);
        enableRotation(*control);
    }
    controls_.push_back(control);
    named_.insert(id, control.get());
    return control;
}

// The order in which the kinds are made matters only between controls of equal depth, where the
// earlier one lies further back. Icons come first and so end up behind the rest of their depth.
void PageView::init() {
    UIView::init();
    setZOrder(skin_.zOrder);
    for (const auto &icon : skin_.icons)
        addControl<skin::Icon>({}, icon, icon.image);
    // Texts under any other ID in the skin are not made.
    for (const auto *id : {"Title", "Artist", "Album", "Played", "Duration"})
        if (const auto text = skin_.texts.find(id); text != skin_.texts.end()) {
            if (skin_.gauge && text.key() == u"Played") // which says it, and not in every second
                addControl<Unheard<skin::Text>>(id, *text, *text);
            else
                addControl<skin::Text>(id, *text, *text);
        }
    for (const auto &[id, button] : skin_.buttons.asKeyValueRange())
        addButton(id, button);
    if (skin_.gauge)
        addGauge(*skin_.gauge);
    if (skin_.lyric)
        addLyric(*skin_.lyric);
    for (const auto &[id, cover] : skin_.covers.asKeyValueRange()) {
        const auto view = addControl<AlbumCover>(id, cover);
        view->setDefaultImage(cover.defaultImage);
        view->setImage({});
    }
    // The sort must be stable to keep the order of making within one depth. The cast to a
    // reference throws if a control has no ZOrder.
    std::ranges::stable_sort(controls_, {},
                             [](const ViewPtr &one) { return dynamic_cast<const ZOrder &>(*one).zOrder(); });
    for (const auto &one : controls_)
        addSubview(one);
}

void PageView::addButton(const QString &id, const SkinButton &look) {
    std::shared_ptr<skin::Button> button;
    if (look.kind == SkinButton::Kind::RepeatButton)
        button = addControl<skin::RepeatButton>(id, look, look);
    else if (look.kind == SkinButton::Kind::State2Button)
        button = addControl<skin::State2Button>(id, look, look);
    else
        button = addControl<skin::Button>(id, look, look);
    button->setHidden(id == u"CollectButton"); // of older skins: the heart has taken its place

    // The closure keeps a pointer into the table, which lives as long as the program.
    const auto *action = std::ranges::find(ButtonActions, QStringView(id), &ButtonAction::id);
    if (action != std::end(ButtonActions))
        button->addTarget(responder_, [responder = responder_, action](UIControl &sender) {
            action->send(*responder.lock(), sender);
        });
}

// Changes of value go straight to the responder, while touches go to this page, which passes them
// on so that the paging can be held still.
void PageView::addGauge(const SkinSlider &look) {
    const auto gauge = addControl<SongGauge>("Guage", look);
    gauge->setStyle(look.isVertical ? Slider::Style::Vertical : Slider::Style::Horizontal);
    gauge->setTrackImage(look.track);
    gauge->setTrackStreamImage(look.played);
    gauge->setTrackStreamImage2(look.buffered);
    gauge->setThumbImage(look.thumb);
    gauge->setThumbImage(look.highlightedThumb, ControlState::Highlighted);
    gauge->setDelegate(responder_);
    gauge->setTouchDelegate(weak(this));
}

// The highlighted colour falls back on the normal one, and that on white: a skin with only a red
// normal colour gets red for both.
void PageView::addLyric(const SkinLyric &look) {
    const auto lyric = addControl<LyricView>("LyricShow", look);
    const auto normal = lyricStyleOf(look.normal, Qt::white);
    lyric->setStyles(normal, lyricStyleOf(look.highlighted, normal.color));
    lyric->setAlignment(look.alignment.value_or(Alignment::Center));
    if (look.showsTwoLines)
        lyric->setLyricDisplayMode(LyricDisplayMode::Mtv);
    lyric->guageValueChangedByDragLyric = {responder_, [responder = responder_](int time) {
                                               responder.lock()->guageValueChangedByDragLyric(time);
                                           }};
}

// Null when the skin describes no lyric for this page.
LyricView *PageView::lyricShow() const {
    return control<LyricView>("LyricShow");
}

// Starts from the stored frames rather than the current ones, so repeated layouts do not add up.
// Icons are marked out to place(), which is told of them separately.
void PageView::setLayout(const SkinLayout &layout) {
    for (const auto &one : controls_) {
        const auto &frames = dynamic_cast<const ViewRotationFrame &>(*one);
        const auto frame = layout.isLandscape() ? frames.landscapeFrame() : frames.portraitFrame();
        setUnturnedFrame(*one, layout.place(frame, dynamic_cast<const skin::Icon *>(one.get()) != nullptr));
    }
    // Stores the new scale and compares the old one with it. As fontScale_ begins at 1, a first
    // layout at scale 1 leaves the fonts as they were made.
    if (std::exchange(fontScale_, layout.scale()) == layout.scale())
        return;
    // Scales the skin's own size, never one already scaled: 15 pixels at 1.5 become 23. The lower
    // limit is there because Qt accepts only pixel sizes above zero.
    const auto scaled = [this](QFont font) {
        font.setPixelSize(std::max(1, qRound(font.pixelSize() * fontScale_)));
        return font;
    };
    for (const auto &[id, look] : skin_.texts.asKeyValueRange())
        if (auto *text = control<skin::Text>(id))
            text->setFont(scaled(look.lettering.font));
    if (skin_.lyric)
        lyricShow()->setFontSize(scaled(skin_.lyric->normal.font).pixelSize(),
                                 scaled(skin_.lyric->highlighted.font).pixelSize());
}

// A tap anywhere beside the controls opens the tools for lyric and pictures.
AccessibleElement PageView::accessibleElement() {
    return {.marks = {{Bundle::text("Spoken Lyric Tools"), bounds()}}};
}

// The recognizer is made on the first call and afterwards only switched on or off. Without a lyric
// the call has no effect.
void PageView::setDragLyric(bool drags) {
    if (!lyricPan_ && lyricShow()) {
        lyricPan_ = make<UIGestureRecognizer>(UIGestureRecognizer::Pan, weak(this),
                                              [this](UIGestureRecognizer &pan) { lyricPanned(pan); });
        lyricPan_->setDelegate(weak(this));
        addGestureRecognizer(lyricPan_);
    }
    if (lyricPan_)
        lyricPan_->setEnabled(drags);
}

// Any other drag is left to the paging.
bool PageView::shouldBegin(UIGestureRecognizer &pan) {
    const auto way = pan.translationIn(*this);
    // The drag must go at least four times as far up or down as sideways: 5 across and 20 down
    // begins, 6 across and 20 down does not.
    return std::abs(way.y()) >= 4 * std::abs(way.x());
}

// Every state other than the first two ends the drag, a cancelled one included. touchEnd() must
// run in each of these cases, or the paging would stay locked; the lyric is told whether the drag
// ended properly.
void PageView::lyricPanned(UIGestureRecognizer &pan) {
    const auto point = pan.locationIn(*this);
    if (pan.state() == GestureState::Began) {
        touchBegan();
        lyricShow()->onTouchEventDragBegin(point);
    } else if (pan.state() == GestureState::Changed) {
        lyricShow()->onTouchEventDraging(point);
    } else {
        touchEnd();
        lyricShow()->onTouchEventDragEnd(pan.state() == GestureState::Ended);
    }
}

// Does nothing when the page was made without a listener, as the landscape view makes its pages.
void PageView::touchBegan() {
    if (const auto notified = pageNotify_.lock())
        notified->touchBegan();
}

void PageView::touchEnd() {
    if (const auto notified = pageNotify_.lock())
        notified->touchEnd();
}

void PageView::pauseSubViewsRotation() {
    for (const auto &one : controls_)
        pauseRotation(*one);
}

void PageView::resumeSubViewsRotation() {
    for (const auto &one : controls_)
        resumeRotation(*one);
}

// Switching the rotation off and on again puts it back to its start. It stays paused there until
// resumeSubViewsRotation() is called.
void PageView::resetSubViewsRotation() {
    for (const auto &one : controls_) {
        disableRotation(*one);
        enableRotation(*one);
    }
}
