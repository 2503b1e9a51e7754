/*
 * Carries typing, composing and editing from the player to the engine, and tells the player of the
 * cursor and of copied text. Keys and commands go through hand_.add() as steps, so what they need
 * is captured when they are ordered. cursor_ links both ways: it also decides whether the space
 * bar counts as a tap.
 */
#include "web/PageFields.h"

#include "web/Texts.h"

#include <algorithm>

namespace {

constexpr int LongestCopy = 1000000; // letters

} // namespace

PageFields::PageFields(PageView &view, PageHand &hand) : view_(view), hand_(hand) {
    webkit_web_view_set_input_method_context(view.web(), input_.get());
}

PageFields::~PageFields() {
    // The view could otherwise keep an input method whose listener is gone.
    webkit_web_view_set_input_method_context(view_.web(), nullptr);
}

void PageFields::press(unsigned key, unsigned modifiers) {
    constexpr guint Taps[] = {GDK_KEY_Return, GDK_KEY_KP_Enter, GDK_KEY_space};
    for (const auto type : {GDK_KEY_PRESS, GDK_KEY_RELEASE})
        hand_.add([=, this] {
            if (type == GDK_KEY_PRESS) {
                hand_.touch();
                // These keys can set off a button as a tap does, but while a cursor stands in a
                // text the space bar just types.
                if (std::ranges::count(Taps, key) && !(cursor_ && key == GDK_KEY_space))
                    hand_.addTap();
            }
            auto *display = gdk_display_get_default();
            GdkKeymapKey *keys = nullptr;
            int count = 0;
            gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(display), key, &keys, &count);
            auto *event = gdk_event_new(type);
            event->key.time = static_cast<guint32>(g_get_monotonic_time() / 1000);
            event->key.keyval = key;
            event->key.state = modifiers;
            event->key.hardware_keycode = count ? static_cast<guint16>(keys[0].keycode) : 0;
            g_free(keys);
            hand_.send(event, gdk_seat_get_keyboard(gdk_display_get_default_seat(display)));
        });
}

void PageFields::compose(const PageInput::Text &text) {
    hand_.add([this, text] { PageInput::prepare(input_.get(), text); });
    // The text must lie ready before the key comes, for at a key press the engine turns to its
    // input method.
    press(PageInput::Key, 0);
}

void PageFields::edit(const std::string &command, const std::string &text) {
    hand_.add([this, command, text, known = knownCopies_] {
        hand_.touch();
        // If a paste is ordered with known at 2 and a copy still under way then raises copies_ to
        // 3, the player's text is out of date and copied_ is inserted instead.
        const bool isNewer = command == "InsertText" && known < copies_;
        webkit_web_view_execute_editing_command_with_argument(view_.web(), command.c_str(),
                                                              (isNewer ? copied_ : text).c_str());
    });
}

void PageFields::copied(const std::string &text) {
    copied_ = beginningOf(text.c_str(), LongestCopy);
    view_.say("copied", {copied_, std::to_string(++copies_)});
}

// The engine counts from where the frame's text begins, however far it is scrolled.
void PageFields::cursorMoved(const GdkRectangle &place, bool isSecret) {
    // Kept without the frame's offset, so that frameMoved() can report the same place with a new
    // one.
    cursor_ = place;
    view_.say("cursor",
              {wordOf(place.x + frame_[0]), wordOf(place.y + frame_[1]), std::to_string(place.width),
               std::to_string(place.height), isSecret ? "secret" : ""});
    isSecret_ = isSecret;
}

void PageFields::editingEnded() {
    cursor_.reset();
    view_.say("cursor");
}

void PageFields::frameMoved(const std::string &place) {
    const auto points = numbersOf(place); // the same in the picture and in the text
    if (points.size() != 4)
        return;
    // With a picture point of 100, a text point of 300 and zoom 2 the text begins at -500, so a
    // cursor at 620 is reported at 120.
    frame_ = {points[0] - points[2] * view_.zoom(), points[1] - points[3] * view_.zoom()};
    if (cursor_)
        cursorMoved(GdkRectangle(*cursor_), isSecret_);
}
