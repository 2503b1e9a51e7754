/*
 * Puts a page's questions to the player and carries each reply back to what waits for it in the
 * engine. Dialogs, option menus, calendars and complaints about forms go through askAs, which
 * counts them and adds the site's name, then through ask, which numbers the question and keeps its
 * callback in questions_. The reply comes in by answered, which finds the callback by that number.
 * The callbacks hold references to the engine's objects, so these outlive the signal that brought
 * them. dialogs_ grows until userTouched or forget sets it back to 0.
 */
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

// The callback is stored before anything is said, so a reply finds it however soon it comes. With
// what say puts in front, the player gets the question's name, the page's number, this question's
// number and then the words.
void PageQuestions::ask(const std::string &question, Words words, Answer answer) {
    const auto number = std::to_string(++count_);
    questions_[number] = std::move(answer);
    words.insert(words.begin(), number);
    view_.say(question, std::move(words));
}

// Needs at least the question's number in words. The callback is taken out of the map before it
// runs: it runs once at most, a second reply with the same number does nothing, and it may itself
// ask or forget without destroying the function that is running.
void PageQuestions::answered(const Words &words) {
    if (const auto question = questions_.extract(words.at(0)))
        question.mapped()({words.begin() + 1, words.end()});
}

void PageQuestions::askAs(const std::string &address, const std::string &question, Words words,
                          Answer answer) {
    // Counted before anything is refused, so questions without an answer bring the end nearer,
    // too. With 5 and 100 as limits, the sixth since the last touch is dropped, and the hundredth
    // ends the web process.
    if (++dialogs_ == EndlessDialogs)
        webkit_web_view_terminate_web_process(view_.web());
    // Returning here destroys the callback, and with it the reference it holds. A script dialog
    // whose last reference goes is closed by WebKit, so the page's script doesn't wait for ever.
    const auto site = siteNameOf(address);
    if (dialogs_ > MostDialogs || site.empty())
        return;
    words.insert(words.begin(), site);
    ask(question, std::move(words), std::move(answer));
}

// The engine would say so in a window of its own.
void PageQuestions::complain(const std::string &site, const std::string &text) {
    // The empty second word gives this the same form as an alert from askFor, which has a message
    // and a default text. Nothing in the engine waits for the reply, so the callback does nothing.
    askAs(
        site, "alert", {beginningOf(text.c_str(), LongestText), ""}, [](const Words &) {});
}

// What is chosen in the engine's calendar goes into the field.
void PageQuestions::askForDay(GtkPopover *popover) {
    guint year = 0, month = 0, day = 0;
    // GTK counts months from 0, the player from 1: March comes as 2, goes out as "3" and is turned
    // into 2 again in the reply.
    gtk_calendar_get_date(GTK_CALENDAR(gtk_bin_get_child(GTK_BIN(popover))), &year, &month, &day);
    const std::shared_ptr<GtkPopover> kept(GTK_POPOVER(g_object_ref(popover)), g_object_unref);
    askAs(view_.address, "day", {std::to_string(year), std::to_string(month + 1), std::to_string(day)},
          [kept](const Words &answer) {
              auto *calendar = gtk_bin_get_child(GTK_BIN(kept.get())); // none when the field is gone
              // The date is read only after a "yes", so a refusal may come without one. It has the
              // order in which it was sent: year, month, day.
              if (calendar && answer.at(0) == "yes") {
                  const auto date = numbersOf(answer.at(1));
                  // Month and year come first, because the day is chosen within the month that the
                  // calendar shows.
                  gtk_calendar_select_month(GTK_CALENDAR(calendar), static_cast<guint>(date.at(1)) - 1,
                                            static_cast<guint>(date.at(0)));
                  gtk_calendar_select_day(GTK_CALENDAR(calendar), static_cast<guint>(date.at(2)));
              }
              // Sent after a refusal as well, so that whoever waits for the popover's end hears of
              // it either way.
              g_signal_emit_by_name(kept.get(), "closed");
          });
}

bool PageQuestions::askFor(WebKitScriptDialog *dialog) {
    const auto type = webkit_script_dialog_get_dialog_type(dialog);
    // Leaving a page is agreed to at once, without a question to the player, and isn't counted
    // among the dialogs.
    if (type == WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM) {
        webkit_script_dialog_confirm_set_confirmed(dialog, TRUE);
        return true;
    }
    const bool isPrompt = type == WEBKIT_SCRIPT_DIALOG_PROMPT;
    // The engine lends the dialog for the length of its signal only. With a reference of its own
    // the callback can answer later, while the page's script stands still.
    const std::shared_ptr<WebKitScriptDialog> kept(webkit_script_dialog_ref(dialog),
                                                   webkit_script_dialog_unref);
    askAs(view_.address,
          isPrompt                               ? "prompt"
          : type == WEBKIT_SCRIPT_DIALOG_CONFIRM ? "confirm"
                                                 : "alert",
          {beginningOf(webkit_script_dialog_get_message(dialog), LongestText),
           isPrompt ? beginningOf(webkit_script_dialog_prompt_get_default_text(dialog), LongestText) : ""},
          [kept, type](const Words &answer) {
              const bool isYes = answer.at(0) == "yes";
              // A confirm gets its yes or no in both cases, a prompt its text only after "yes":
              // without one the page's script receives null, as from a cancelled prompt. An alert
              // has no result to set.
              if (type == WEBKIT_SCRIPT_DIALOG_CONFIRM)
                  webkit_script_dialog_confirm_set_confirmed(kept.get(), isYes);
              else if (type == WEBKIT_SCRIPT_DIALOG_PROMPT && isYes)
                  webkit_script_dialog_prompt_set_text(kept.get(), answer.at(1).c_str());
              // Closing lets the page's script go on with the result, so that has to be set
              // before.
              webkit_script_dialog_close(kept.get());
          });
    // TRUE tells the engine that the dialog is taken care of, and it shows none itself.
    return true;
}

// Sends the menu as one word for each item, with a mark in front of its label: "-Colours" for a
// heading or a disabled item, "*Red" for the selected one, "+Blue" for another.
bool PageQuestions::offer(WebKitOptionMenu *menu) {
    Words options;
    // Items that can't be chosen are sent as well. So a place in the list is also the item's index
    // in the menu, and the reply's number can be used as it is.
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
    // The index is read only after "yes", but the menu is closed in any case, since the engine
    // holds it open until then.
    askAs(view_.address, "choose", std::move(options), [kept](const Words &answer) {
        if (answer.at(0) == "yes")
            webkit_option_menu_activate_item(kept.get(), static_cast<guint>(std::stoi(answer.at(1))));
        webkit_option_menu_close(kept.get());
    });
    return true;
}
