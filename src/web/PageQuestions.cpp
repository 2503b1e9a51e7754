#include "web/PageQuestions.h"

#include "web/Texts.h"

#include <algorithm>
#include <utility>

namespace {

// Until the user touches the page again. One that asks on and on gets no more answers, and is ended at last.
constexpr int MostDialogs = 5, EndlessDialogs = 100;

// The player has to show it.
constexpr int LongestText = 2000, LongestName = 200, MostOptions = 2000; // letters

} // namespace

void PageQuestions::ask(const std::string &question, Words words, Answer answer) {
    const auto number = std::to_string(++count_);
    questions_[number] = std::move(answer);
    words.insert(words.begin(), number);
    view_.say(question, std::move(words));
}

void PageQuestions::answered(const Words &words) {
    if (const auto question = questions_.extract(words.at(0)))
        question.mapped()({words.begin() + 1, words.end()});
}

// The engine would say so in a window of its own.
void PageQuestions::complain(const std::string &text) {
    if (++dialogs_ <= MostDialogs)
        ask(
            "alert", {beginningOf(text.c_str(), LongestText), ""}, [](const Words &) {});
}

bool PageQuestions::askFor(WebKitScriptDialog *dialog) {
    const auto type = webkit_script_dialog_get_dialog_type(dialog);
    if (type == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM)
        webkit_script_dialog_confirm_set_confirmed(dialog, TRUE);
    if (type == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM || ++dialogs_ > MostDialogs) {
        if (dialogs_ == EndlessDialogs)
            webkit_web_view_terminate_web_process(view_.web());
        return true;
    }
    const bool isPrompt = type == WEBKIT_SCRIPT_DIALOG_PROMPT;
    const std::shared_ptr<WebKitScriptDialog> kept(webkit_script_dialog_ref(dialog),
                                                   webkit_script_dialog_unref);
    ask(isPrompt                               ? "prompt"
        : type == WEBKIT_SCRIPT_DIALOG_CONFIRM ? "confirm"
                                               : "alert",
        {beginningOf(webkit_script_dialog_get_message(dialog), LongestText),
         isPrompt ? beginningOf(webkit_script_dialog_prompt_get_default_text(dialog), LongestText) : ""},
        [kept, type](const Words &answer) {
            const bool isYes = answer.at(0) == "yes";
            if (type == WEBKIT_SCRIPT_DIALOG_CONFIRM)
                webkit_script_dialog_confirm_set_confirmed(kept.get(), isYes);
            else if (type == WEBKIT_SCRIPT_DIALOG_PROMPT && isYes)
                webkit_script_dialog_prompt_set_text(kept.get(), answer.at(1).c_str());
            webkit_script_dialog_close(kept.get());
        });
    return true;
}

bool PageQuestions::offer(WebKitOptionMenu *menu) {
    Words options;
    for (guint index = 0; index < std::min<guint>(webkit_option_menu_get_n_items(menu), MostOptions);
         ++index) {
        auto *item = webkit_option_menu_get_item(menu, index);
        const bool canBeChosen =
            webkit_option_menu_item_is_enabled(item) && !webkit_option_menu_item_is_group_label(item);
        auto &option = options.emplace_back(1, !canBeChosen                                ? '-'
                                               : webkit_option_menu_item_is_selected(item) ? '*'
                                                                                           : '+');
        option += beginningOf(webkit_option_menu_item_get_label(item), LongestName);
    }
    const std::shared_ptr<WebKitOptionMenu> kept(WEBKIT_OPTION_MENU(g_object_ref(menu)), g_object_unref);
    ask("choose", std::move(options), [kept](const Words &answer) {
        if (answer.at(0) == "yes")
            webkit_option_menu_activate_item(kept.get(), static_cast<guint>(std::stoi(answer.at(1))));
        webkit_option_menu_close(kept.get());
    });
    return true;
}
