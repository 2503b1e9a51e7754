/*
 * Gives the engine an input method context that passes on text composed elsewhere. A text is first
 * laid ready with prepare, and the next press of the agreed key makes takeKey turn it into the
 * context's signals. The other way, the engine's news of focus and cursor goes to the listener.
 * Both ways share one State for each context.
 */
#include "web/PageInput.h"

#include <memory>
#include <utility>

namespace {

struct State {
    // Not owned: it has to outlive the context, which calls it on focus and cursor changes.
    PageInput::Listener &listener;
    std::unique_ptr<PageInput::Text> prepared = {};
    std::string composed = {};
    unsigned cursor = 0;
    GdkRectangle place{}; // of it, in the page
};

// GObject needs the parent first, and runs no C++ constructors on its memory, so the State is held
// by pointer: create makes it, finalize deletes it.
struct Input {
    WebKitInputMethodContext base;
    State *state;
};
struct InputClass {
    WebKitInputMethodContextClass base;
};
G_DEFINE_TYPE(Input, input, WEBKIT_TYPE_INPUT_METHOD_CONTEXT)

State &stateOf(void *context) {
    return *static_cast<Input *>(context)->state;
}

// Counted in letters, not bytes: "né" gives 0 to 2, though it has three bytes. An empty text gives
// null, which is an empty GList.
GList *underlined(const std::string &text) {
    const auto length = static_cast<unsigned>(g_utf8_strlen(text.c_str(), -1));
    return length ? g_list_append(nullptr, webkit_input_method_underline_new(0, length)) : nullptr;
}

// Whether the key has only brought what was prepared.
gboolean takeKey(WebKitInputMethodContext *context, GdkEventKey *key) {
    auto &state = stateOf(context);
    // Moved out, so each text is taken once; a second press finds null and is left to the engine.
    const auto text = key->keyval == PageInput::Key ? std::move(state.prepared) : nullptr;
    if (!text)
        return FALSE;
    const bool wasComposing = !state.composed.empty(), isComposing = !text->composed.empty();
    // Set before the signals, as the engine answers "preedit-changed" by calling get_preedit.
    state.composed = text->composed;
    state.cursor = text->cursor;
    if (!text->committed.empty())
        g_signal_emit_by_name(context, "committed", text->committed.c_str());
    if (!wasComposing && isComposing)
        g_signal_emit_by_name(context, "preedit-started");
    if (wasComposing || isComposing)
        g_signal_emit_by_name(context, "preedit-changed");
    if (wasComposing && !isComposing)
        g_signal_emit_by_name(context, "preedit-finished");
    return TRUE;
}

void tellOfCursor(WebKitInputMethodContext *context) {
    const bool isSecret =
        webkit_input_method_context_get_input_purpose(context) == WEBKIT_INPUT_PURPOSE_PASSWORD;
    const auto &state = stateOf(context);
    state.listener.cursorMoved(state.place, isSecret);
}

void input_init(Input *) {}

void input_class_init(InputClass *type) {
    G_OBJECT_CLASS(type)->finalize = [](GObject *object) {
        delete &stateOf(object);
        G_OBJECT_CLASS(input_parent_class)->finalize(object);
    };
    auto &methods = type->base;
    methods.filter_key_event = takeKey;
    methods.get_preedit = [](WebKitInputMethodContext *context, char **text, GList **underlines,
                             guint *cursor) {
        const auto &state = stateOf(context);
        if (text)
            *text = g_strdup(state.composed.c_str());
        if (underlines)
            *underlines = underlined(state.composed);
        if (cursor)
            *cursor = state.cursor;
    };
    methods.notify_focus_in = tellOfCursor; // later the engine tells only of one that is elsewhere
    methods.notify_focus_out = [](WebKitInputMethodContext *context) {
        stateOf(context).listener.editingEnded();
    };
    methods.notify_cursor_area = [](WebKitInputMethodContext *context, int x, int y, int width, int height) {
        stateOf(context).place = {x, y, width, height};
        tellOfCursor(context);
    };
    // Without signals; the next composed text then counts as a new start.
    methods.reset = [](WebKitInputMethodContext *context) { stateOf(context).composed.clear(); };
}

} // namespace

WebKitInputMethodContext *PageInput::create(Listener &listener) {
    auto *input = static_cast<Input *>(g_object_new(input_get_type(), nullptr));
    input->state = new State{listener};
    return &input->base;
}

// Replaces a text that no key has fetched yet.
void PageInput::prepare(WebKitInputMethodContext *input, Text text) {
    stateOf(input).prepared = std::make_unique<Text>(std::move(text));
}
