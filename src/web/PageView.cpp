#include "web/PageView.h"

#include "web/PageScript.h"
#include "web/Texts.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

constexpr const char *Unwanted[] = {
    // Here the engine would reach into the desktop by itself: for its pointer, its loudspeaker and its
    // devices, and with windows of its own. For the last one it would leave the process that is watched.
    "FullScreen", "Gamepads", "InteractiveFormValidation", "MediaDevices", "PointerLock", "ScreenCapture",
    "ScreenWakeLockAPI", "SpeechSynthesisAPI", "CrossOriginOpenerPolicy",
    // Several pages would share these, which rest with the one that runs them.
    "ServiceWorkers", "SharedWorker",
    // Fields that take neither a finger nor an input method. Without them the page has plain text there.
    "InputTypeColor", "InputTypeDateTimeLocal", "InputTypeMonth", "InputTypeTime", "InputTypeWeek"};

WebKitSettings *makeSettings() {
    auto *settings = webkit_settings_new();
    g_object_set(settings, "enable-media", FALSE, "enable-webaudio", FALSE, "enable-webgl", FALSE,
                 "hardware-acceleration-policy", WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER, nullptr);
    auto *features = webkit_settings_get_all_features();
    for (gsize index = 0; index < webkit_feature_list_get_length(features); ++index) {
        auto *feature = webkit_feature_list_get(features, index);
        if (std::ranges::find(Unwanted, std::string_view(webkit_feature_get_identifier(feature))) !=
            std::end(Unwanted))
            webkit_settings_set_feature_enabled(settings, feature, FALSE);
    }
    webkit_feature_list_unref(features);
    return settings;
}

} // namespace

PageView::PageView(std::string number, PageEngine &engine) : number_(std::move(number)), engine_(engine) {
    webkit_user_content_manager_register_script_message_handler_in_world(content_.get(), "player", PageWorld);
    addScript(PageScript, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES);
    addScript(SilentPlayer, WEBKIT_USER_CONTENT_INJECT_ALL_FRAMES, nullptr);
    const Owned<WebKitSettings> settings(makeSettings());
    web_ = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", engine.context,
                                        "user-content-manager", content_.get(), "settings", settings.get(),
                                        nullptr));
    gtk_container_add(GTK_CONTAINER(window_), widget());
    gtk_widget_show(widget());
}

PageView::~PageView() {
    g_cancellable_cancel(life_.get());
    webkit_web_view_terminate_web_process(web_); // one that is busy doesn't end by itself
    gtk_widget_destroy(window_);
}

void PageView::say(const std::string &news, Words words) const {
    words.insert(words.begin(), {news, number_});
    tellPlayer(words);
}

void PageView::setMayUseNetwork(bool may) {
    mayUseNetwork_ = may;
    webkit_user_content_manager_remove_all_filters(content_.get());
    if (!may && engine_.noNetwork)
        webkit_user_content_manager_add_filter(content_.get(), engine_.noNetwork);
}

void PageView::addScript(const char *text, WebKitUserContentInjectedFrames frames, const char *world) {
    constexpr auto Start = WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START;
    auto *script = world ? webkit_user_script_new_for_world(text, frames, Start, world, nullptr, nullptr)
                         : webkit_user_script_new(text, frames, Start, nullptr, nullptr);
    webkit_user_content_manager_add_script(content_.get(), script);
    webkit_user_script_unref(script);
}

void PageView::run(const std::string &script, std::function<void(const std::string &answer)> then) {
    using Then = decltype(then);
    webkit_web_view_call_async_javascript_function(
        web_, ("return " + script).c_str(), -1, nullptr, PageWorld, nullptr, life_.get(),
        [](GObject *view, GAsyncResult *result, gpointer data) {
            const std::unique_ptr<Then> next(static_cast<Then *>(data));
            GError *error = nullptr;
            const Owned<JSCValue> value(
                webkit_web_view_call_async_javascript_function_finish(WEBKIT_WEB_VIEW(view), result, &error));
            const bool isOver = g_error_matches(error, G_IO_ERROR, G_IO_ERROR_CANCELLED); // the page is gone
            g_clear_error(&error);
            char *answer = value ? jsc_value_to_string(value.get()) : nullptr;
            if (!isOver)
                (*next)(textOf(answer));
            g_free(answer);
        },
        new Then(std::move(then)));
}

// A script would do, but the engine forgets with each that the user has just pressed something, and then a
// click of the mouse may copy nothing. So it is asked for a command that it doesn't have.
void PageView::whenTaken(std::function<void()> then) {
    using Then = decltype(then);
    webkit_web_view_can_execute_editing_command(
        web_, "None", life_.get(),
        [](GObject *view, GAsyncResult *result, gpointer data) {
            const std::unique_ptr<Then> next(static_cast<Then *>(data));
            GError *error = nullptr;
            webkit_web_view_can_execute_editing_command_finish(WEBKIT_WEB_VIEW(view), result, &error);
            if (!error)
                (*next)();
            g_clear_error(&error);
        },
        new Then(std::move(then)));
}

void PageView::forgetAnswers() {
    g_cancellable_cancel(life_.get());
    life_.reset(g_cancellable_new());
}

void PageView::refuseWindows(gpointer view) {
    for (const auto *signal :
         {"permission-request", "print", "run-file-chooser", "show-notification", "script-dialog"})
        g_signal_connect(view, signal,
                         G_CALLBACK(
                             +[]() -> gboolean { return TRUE; }),
                         nullptr);
}
