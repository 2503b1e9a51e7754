#pragma once

#include "web/PageHand.h"
#include "web/PageWatch.h"

#include <deque>
#include <optional>

// Where a page goes, and what it takes on its way: the player says whether it may, and gets the files.
class PageNavigation {
public:
    PageNavigation(PageView &view, PageQuestions &questions, PageHand &hand, PageWays &ways, PageWatch &watch)
        : view_(view), questions_(questions), hand_(hand), ways_(ways), watch_(watch) {}

    void go(const std::string &address, const std::string &number); // as the player asks, who counts that
    void stop();
    [[nodiscard]] bool isInTheWay() const { return view_.isThere && !wanted_.empty(); } // of the next page

    // What the engine says
    void loadChanged(WebKitLoadEvent event);
    void ended(const std::string &reason); // for which the page was ended
    bool decide(WebKitPolicyDecision *decision, WebKitPolicyDecisionType type);
    GtkWidget *create(WebKitNavigationAction *action); // a window
    void heardBy(const std::string &site);
    void passedBy(const std::string &address);
    void lookForForgotten(bool isLeaving = false); // whenever the page has answered
    void lookForLost();                            // now and then
    bool repeat(const std::string &address);       // after a fault of the engine. False: no more
    void downloadBegan(WebKitDownload *download);
    void downloadArrived(WebKitDownload *download, const char *name);
    void downloadFailed(WebKitDownload *download, const GError *error);

private:
    using Way = PageWays::Way;
    struct Download {
        Owned<WebKitDownload> engines;
        Way way;
        bool mayBePage = false; // then it isn't taken
        [[nodiscard]] WebKitDownload *get() const { return engines.get(); }
    };

    void load(Way way, const std::string &referrer = {});
    bool decideOnAnswer(WebKitResponsePolicyDecision *decision);
    void openWindow(WebKitNavigationAction *action);
    GtkWidget *makeWindow();
    bool staysInPage(WebKitNavigationAction *action) const;
    void askWhetherItMay(const std::string &address, const std::optional<Way> &way, std::function<void()> go);
    void lookBeside(Way way, bool mayBePage = true);
    std::optional<Download> end(WebKitDownload *download);
    void reachedFile(const std::string &document, WebKitURIResponse *response, const char *name);

    PageView &view_;
    PageQuestions &questions_;
    PageHand &hand_;
    PageWays &ways_;
    PageWatch &watch_;
    std::string wanted_;   // an address that the player has asked for, until the engine goes there
    std::string lastLoad_; // the player's number for it
    std::string load_;     // the last one that the engine has gone for
    std::deque<Owned<GtkWidget>> windows_; // that wait for their addresses
    std::vector<Download> downloads_;      // without an answer
};
