#pragma once

#include "web/PageFields.h"
#include "web/PageNavigation.h"
#include "web/PagePicture.h"

// One web page, drawn where nobody sees it. The player shows the picture, has the hand and the keyboard, and
// decides where the page may go. Here its orders and the engine's news reach the part that they are for.
class Page {
public:
    Page(std::string number, PageEngine &engine);
    ~Page();
    Page(const Page &) = delete;
    Page &operator=(const Page &) = delete;

    void obey(const std::string &order, const Words &words);
    void look(); // whether it still answers, as it was asked the last time
    // A closed page lives on until what was tapped in it has been answered, unless it keeps the machine busy.
    [[nodiscard]] bool isOver() const {
        return isClosed_ && (watch_.isStopped() || !(hand_.isWaiting() || navigation_.isAwaited()));
    }

    [[nodiscard]] bool shows(gconstpointer view) const {
        return view == view_.web() || navigation_.hasWindow(view);
    }
    PageHand &hand() { return hand_; }
    PageNavigation &navigation() { return navigation_; }
    PageFields &fields() { return fields_; }
    PageQuestions &questions() { return questions_; }

private:
    void connect();
    void hearScript(const std::string &news, const std::string &text);
    void arrived(); // another page, in place of the former one
    void ended();

    PageView view_;
    PageQuestions questions_{view_};
    PageWatch watch_;
    PagePicture picture_{view_};
    PageHand hand_{view_, questions_};
    PageFields fields_{view_, hand_};
    PageNavigation navigation_{view_, hand_, watch_};
    std::string reason_; // for which it was ended
    bool isClosed_ = false;
    bool isAsked_ = false; // for a sign of life
};
