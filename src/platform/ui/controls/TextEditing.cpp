/*
 * Lays a Qt editor over the field being edited and keeps it there. With each frame, follow() fits
 * it to the field's place, zoom and visible part, and hides it while the field moves or is
 * covered. What an input method has not finished is committed before the focus leaves, and the
 * changes that this makes wait in untold until the field is uncovered or gone and the touch is
 * over. The same state, active above all, serves the static methods through which keys, touches
 * and other fields come in.
 */
#include "platform/ui/controls/TextEditing.h"

#include "platform/core/RunLoop.h"
#include "platform/ui/accessibility/ScreenReader.h"
#include "platform/ui/controls/EditorTouch.h"
#include "platform/ui/controls/UITextField.h"
#include "platform/ui/controls/UITextView.h"
#include "platform/ui/drawing/Tint.h"
#include "platform/ui/window/UIWindow.h"

#include <QGuiApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <algorithm>

// Tab leads to the next field instead of the next widget. Return is the field's alone, or it would also
// answer the question that it has just led to.
class TextEditing::Filter : public QObject {
public:
    // As a child of the editor, the filter goes when the editor does. The view must be in a window
    // by now.
    Filter(UIView &view, QObject *editor) : QObject(editor), window_(*view.window()), view_(weak(&view)) {}

    QString composed;          // what an input method has not finished
    bool hasCommitted = false; // it has finished some since this was last set

    bool eventFilter(QObject *editor, QEvent *event) override {
        if (event->type() == QEvent::InputMethod) {
            const auto &input = static_cast<QInputMethodEvent &>(*event);
            composed = input.preeditString();
            hasCommitted |= !input.commitString().isEmpty();
            if (const auto view = view_.lock())
                view->setNeedsLayout(); // a hint makes room
            // The event is only watched; the editor still has to get it.
            return false;
        }
        if (event->type() != QEvent::KeyPress)
            return false;
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter) {
            // Called directly, as sendEvent() would lead back into this filter. Accepted and
            // filtered, the key does not go on to the parent widgets.
            editor->event(event);
            event->accept();
            return true;
        }
        if (key != Qt::Key_Tab && key != Qt::Key_Backtab)
            return false;
        TextEditing::moveOn(window_, key == Qt::Key_Backtab);
        return true;
    }

private:
    UIWindow &window_;
    const std::weak_ptr<UIView> view_; // the editor is deleted later
};

namespace {

constexpr int ClearIcon = 16;

TextEditing *active = nullptr;

// What others have not heard of a field's text. It may outlast the editing.
struct Untold {
    std::weak_ptr<UIView> field;
    Deferred<> change;
};
// At most one entry for each living field, since tellOfChange() drops the older one first.
std::vector<Untold> untold;
std::weak_ptr<void> touch; // since something was composed

// The sign that clears a field is as small in a tall one.
class EditorStyle : public QProxyStyle {
public:
    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override {
        return metric == PM_LineEditIconSize     ? ClearIcon
               : metric == PM_LineEditIconMargin ? ClearIcon / 4
                                                 : QProxyStyle::pixelMetric(metric, option, widget);
    }
};

// What the views around leave to be seen of it, in the window.
QRectF visiblePart(const UIView &view) {
    // Only the views around it cut the field; its own clipping doesn't matter here.
    auto part = view.convertRect(view.bounds(), nullptr);
    for (const auto *one = view.superview(); one; one = one->superview())
        if (one->clipsToBounds())
            part &= one->convertRect(one->bounds(), nullptr);
    return part;
}

bool isCovered(const UIView &view, UIWindow &window) {
    const auto center = view.convertPoint(view.bounds().center(), nullptr);
    const auto *hit = window.hitTest(center);
    // The field's centre stands for all of it. A hit on something inside the field or on a view
    // that holds it leaves it uncovered; a hit on anything else, or none, covers it.
    return !hit || (!hit->isDescendantOf(view) && !view.isDescendantOf(*hit));
}

void collectFields(UIView &view, UIWindow &window, std::vector<UIView *> &fields) {
    if (view.hidden())
        return;
    const auto *field = dynamic_cast<UITextField *>(&view);
    const auto *text = dynamic_cast<UITextView *>(&view);
    if (((field && field->enabled()) || (text && text->editable())) && !isCovered(view, window))
        fields.push_back(&view);
    // Depth first, in the order of the subviews: this is the order in which Tab goes through the
    // fields.
    for (const auto &child : view.subviews())
        collectFields(*child, window, fields);
}

} // namespace

TextEditing::TextEditing(UIView &view, QWidget *editor, std::function<void()> changed)
    : view_(view),
      window_(*view.window()),
      editor_(editor),
      filter_(new Filter(view, editor)),
      zoom_(window_.zoom()),
      changed_(std::move(changed)) {
    editor_->setParent(&window_.surface());
    editor_->installEventFilter(filter_);
    active = this;
    window_.setTextEditing(this);
    // Comes last, as it may show the editor and call changed_, for which all else must be in
    // place.
    follow();
}

TextEditing::~TextEditing() {
    // While this is still active, or the change from text committed now would not be held for its
    // field.
    leaveFocus();
    tellIfUncovered();
    // Another editing may have taken over already; then that one stays with the window.
    if (active == this)
        active = nullptr;
    window_.setTextEditing(active);
    editor_->hide();
    editor_->blockSignals(true); // what a finger on it still does is none of the field's
    editor_->deleteLater();      // it may be the one that is calling
}

bool TextEditing::isIn(const UIView &view) {
    return active && active->view_.isDescendantOf(view);
}

QWidget *TextEditing::shownEditor() {
    return active && active->isShown() ? active->editor_ : nullptr;
}

ViewPtr TextEditing::field() {
    return active ? weak(&active->view_).lock() : nullptr;
}

void TextEditing::endCurrent() {
    if (active)
        active->view_.resignFirstResponder();
}

void TextEditing::dress(QWidget &editor, const QFont &font, const QColor &color, double zoom) {
    static EditorStyle style;
    editor.setStyle(&style);
    auto colors = editor.palette();
    colors.setColor(QPalette::Base, Qt::transparent);
    colors.setColor(QPalette::Text, color);
    colors.setColor(QPalette::PlaceholderText, QColor(170, 170, 175));
    colors.setColor(QPalette::Highlight, DefaultTint);
    colors.setColor(QPalette::HighlightedText, Qt::white);
    editor.setPalette(colors);
    auto zoomed = font;
    // The font must be sized in pixels, since one sized in points reports -1. 17 pixels at a zoom
    // of 1.5 become 26.
    zoomed.setPixelSize(qRound(font.pixelSize() * zoom));
    editor.setFont(zoomed);
}

bool TextEditing::takeKey(QKeyEvent &press) {
    if (!isTravelling())
        return false;
    // event() is protected in QWidget but public in QObject, hence the cast. The filter is passed
    // by, so Tab and Return reach the editor as well.
    static_cast<QObject *>(editor_)->event(&press); // not sent, or what it leaves alone would come back
    return true;
}

bool TextEditing::isComposing() const {
    return !filter_->composed.isEmpty();
}

std::shared_ptr<void> TextEditing::endComposing() {
    if (!active || !active->isComposing())
        return nullptr;
    active->takeComposed();
    // A shared_ptr calls its deleter even for a null pointer, so letting go of the last copy tells
    // the changes. By then touch has expired, and tellIfUncovered() goes ahead. The caller must
    // keep the answer, but can't test it: it compares equal to null.
    const std::shared_ptr<void> answer(nullptr, [](void *) { tellIfUncovered(); });
    touch = answer;
    return answer;
}

// An older change still waiting for this field is dropped, or it would be told after the newer
// one.
void TextEditing::tellOfChange(const Deferred<> &change) {
    if (active)
        forgetChange(active->view_);
    if (active && active->isHushed_)
        untold.push_back({weak(&active->view_), change});
    else
        change();
}

void TextEditing::forgetChange(const UIView &field) {
    std::erase_if(
        untold, [&](const Untold &one) { return one.field.lock().get() == &field; });
}

// What a question is about stays as it is behind it.
void TextEditing::tellIfUncovered() {
    if (!touch.expired())
        return;
    // The list is emptied first, because a change may itself add to it or remove from it. Those
    // whose field is still covered are put back; one whose field is gone or out of its window is
    // told.
    for (const auto &one : std::exchange(untold, {})) {
        const auto field = one.field.lock();
        if (field && field->window() && isCovered(*field, *field->window()))
            untold.push_back(one);
        else
            one.change();
    }
}

void TextEditing::frameMade() {
    if (active)
        active->follow();
    // Tried again with each frame, as what covered a field may have gone.
    if (!untold.empty())
        RunLoop::onMain(&tellIfUncovered);
}

// Some input methods heed the one request, some the other, and some leave it to their application.
void TextEditing::takeComposed() {
    if (!isComposing())
        return;
    isHushed_ = true;
    QInputMethodEvent end;
    // Copied before the requests below, since an answer to them passes the filter and overwrites
    // composed.
    end.setCommitString(filter_->composed);
    filter_->hasCommitted = false;
    QGuiApplication::inputMethod()->commit();
    // hasCommitted was cleared just before, so it tells whether this request worked. reset() is
    // tried next, and last the text is sent as if the input method had committed it, which also
    // empties composed.
    if (!filter_->hasCommitted)
        QGuiApplication::inputMethod()->reset();
    if (!filter_->hasCommitted)
        QCoreApplication::sendEvent(editor_, &end);
    isHushed_ = false;
}

// Qt leaves it to a hidden editor. That is right for one that only moves; but over a covered one, an input
// method would go on writing there what is meant for something else.
void TextEditing::leaveFocus() {
    // First, while the editor still has the focus: the input method's commit() goes to the focus
    // object.
    takeComposed();
    if (window_.surface().focusWidget() == editor_)
        window_.surface().setFocus();
}

bool TextEditing::isTravelling() const {
    for (const UIView *one = &view_; one; one = one->superview())
        if (one->isTravelling())
            return true;
    return false;
}

bool TextEditing::isFree() const {
    // Each alpha counts by itself, not their product. The hit test comes after these cheaper
    // checks.
    for (const UIView *one = &view_; one; one = one->superview())
        if (one->hidden() || one->alpha() < 0.01)
            return false;
    return !isTravelling() && !isCovered(view_, window_);
}

void TextEditing::follow() {
    // exchange() hands back the old zoom and stores the new one, so changed_ already finds the new
    // one.
    if (std::exchange(zoom_, window_.zoom()) != window_.zoom())
        changed_();
    const auto toSurface = QTransform::fromScale(zoom_, zoom_);
    // Rounded outwards to whole pixels: from 10.4 to 20.2 becomes 10 to 21.
    const auto place = toSurface.mapRect(view_.convertRect(view_.bounds(), nullptr)).toAlignedRect();
    if (editor_->geometry() != place)
        editor_->setGeometry(place);
    const auto visible = toSurface.mapRect(visiblePart(view_)).toAlignedRect();
    // A mask is in the editor's own coordinates. For an editor at 100, 40 high and seen from 120
    // on, it covers 20 to 40.
    if (visible != place)
        editor_->setMask(visible.translated(-place.topLeft()));
    else if (!editor_->mask().isEmpty())
        editor_->clearMask();
    const bool free = isFree();
    // A moving field keeps the focus and its unfinished text, to go on once it rests.
    if (!free && !isTravelling())
        leaveFocus();
    // Focus and changed_ follow only when the editor appears or vanishes, not with every frame.
    if (free == isShown())
        return;
    editor_->setVisible(free);
    if (free)
        editor_->setFocus();
    changed_();
}

QPointF TextEditing::inEditor(QPointF inWindow) const {
    // At a zoom of 2, with the editor at (20, 40) on the surface, the window's (30, 30) becomes
    // (60, 60) there and (40, 20) in the editor.
    return editor_->mapFrom(&window_.surface(), inWindow * zoom_);
}

void TextEditing::putCursorAt(QPointF inWindow) {
    if (ScreenReader::isOn())
        return;
    const auto place = inEditor(inWindow).toPoint();
    if (auto *line = qobject_cast<QLineEdit *>(editor_))
        line->setCursorPosition(line->cursorPositionAt(place));
    else if (auto *lines = qobject_cast<QPlainTextEdit *>(editor_))
        lines->setTextCursor(lines->cursorForPosition(place));
}

void TextEditing::moveOn(UIWindow &window, bool backwards) {
    std::vector<UIView *> fields;
    collectFields(window, window, fields);
    const auto isEdited = [](const UIView *field) { return active && field == &active->view_; };
    auto next = std::find_if(fields.begin(), fields.end(), isEdited);
    // Backwards, next stands one past the goal, so the first field wraps to end() and leads to the
    // last. Of three fields, Tab goes from the third to the first. When none is edited, Tab starts
    // at the first and Backtab at the last.
    if (backwards)
        next = next == fields.begin() ? fields.end() : next;
    else
        next = next == fields.end() || next + 1 == fields.end() ? fields.begin() : next + 1;
    if (!fields.empty())
        (*(backwards ? next - 1 : next))->becomeFirstResponder();
}

GesturePtr TextEditing::beginOnPress(UIView &view) {
    const auto pressed = [&view](UIGestureRecognizer &press) {
        // The order of the checks matters: active is used only after becomeFirstResponder() has
        // succeeded, as there may be no editing before. An editor that isn't shown gets neither
        // cursor nor menu.
        const auto *control = dynamic_cast<UIControl *>(&view);
        if (press.state() != GestureState::Began || (control && !control->enabled()) ||
            !view.becomeFirstResponder() || !active->isShown())
            return;
        const auto place = view.convertPoint(press.locationIn(view), nullptr);
        active->putCursorAt(place);
        EditorTouch::openMenu(*active->editor_, active->inEditor(place));
    };
    auto press = make<UIGestureRecognizer>(UIGestureRecognizer::LongPress, weak(&view), pressed);
    view.addGestureRecognizer(press);
    return press;
}
