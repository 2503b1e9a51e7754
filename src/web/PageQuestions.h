#pragma once

#include "web/PageView.h"

#include <map>

// What a page asks the user, and this program the player.
class PageQuestions {
public:
    using Answer = std::function<void(const Words &)>;
    explicit PageQuestions(const PageView &view) : view_(view) {}

    void ask(const std::string &question, Words words, Answer answer);
    void answered(const Words &words); // the question's number first
    void forget() { questions_.clear(), dialogs_ = 0; }
    void userTouched() { dialogs_ = 0; } // and wants to hear more

    bool askFor(WebKitScriptDialog *dialog);
    bool offer(WebKitOptionMenu *menu);
    void askForDay(GtkPopover *popover);
    void complain(const std::string &site, const std::string &text); // a form lacks something

private:
    // In the name of the site with that address. Who has none asks nothing.
    void askAs(const std::string &address, const std::string &question, Words words, Answer answer);

    const PageView &view_;
    std::map<std::string, Answer> questions_;
    int count_ = 0;
    int dialogs_ = 0; // since the last touch
};
