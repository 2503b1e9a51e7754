#pragma once

#include "web/PageHand.h"
#include "web/PageWatch.h"

#include <deque>
#include <optional>
#include <set>

// Where a page goes, and what it takes on its way: the player has said what it may, and gets the files.
class PageNavigation {
public:
    PageNavigation(PageView &view, PageHand &hand, PageWays &ways, PageWatch &watch)
        : view_(view), hand_(hand), ways_(ways), watch_(watch) {}

    void go(const std::string &address, const std::string &number); // as the player asks, who counts that
    void stop();
    [[nodiscard]] bool isInTheWay() const { return view_.isThere && !wanted_.empty(); } // of the next page
    // Whether links lead anywhere, and the endings of songs.
    void setRules(const Words &rules);

    // What the engine says
    void loadChanged(WebKitLoadEvent event);
    void ended(const std::string &reason); // for which the page was ended
    bool decide(WebKitPolicyDecision *decision, WebKitPolicyDecisionType type);
    GtkWidget *create(WebKitNavigationAction *action); // a window
    void look();                                       // now and then
    void loadFailed(const std::string &address, const GError *error);
    void loseNetwork(); // with all that was on its way beside the page
    [[nodiscard]] bool hasWindow(gconstpointer view) const;
    bool downloadBegan(WebKitDownload *download);                     // false: it isn't the player's yet
    bool downloadArrived(WebKitDownload *download, const char *name); // false: nobody wants it
    void downloadFailed(WebKitDownload *download, const GError *error);

private:
    using Way = PageWays::Way;

    void load(Way way);
    void askAgain(Way way);
    bool staysInPage(WebKitNavigationAction *action) const;
    bool allow(const std::string &address, std::optional<Way> &way); // else the player hears of it
    [[nodiscard]] bool isNamedSong(const std::string &address) const;
    bool decideOnAnswer(WebKitResponsePolicyDecision *decision, gconstpointer window = nullptr);
    void openWindow(WebKitNavigationAction *action, bool isLate = false);
    GtkWidget *makeWindow();
    bool decideInWindow(WebKitWebView *window, WebKitPolicyDecision *decision, WebKitPolicyDecisionType type);
    void lookBeside(Way way); // whether it is a song
    // To the player, who then knows it by that number.
    std::string offer(const std::string &address, const char *name = "", const std::string &type = {});

    PageView &view_;
    PageHand &hand_;
    PageWays &ways_;
    PageWatch &watch_;
    bool followsLinks_ = true;
    std::set<std::string> songs_; // the endings of their names
    std::string wanted_;          // an address that the player has asked for, until the engine goes there
    std::string lastLoad_;        // the player's number for it
    std::string load_;            // the last one that the engine has gone for
    std::deque<Owned<GtkWidget>> windows_;
};
