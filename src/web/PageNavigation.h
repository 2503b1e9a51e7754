#pragma once

#include "web/PageHand.h"
#include "web/PageWatch.h"

#include <algorithm>
#include <deque>
#include <map>
#include <set>

// Where a page goes, and what it takes on its way: the player has said what it may, and gets the files. As in
// any browser, what hasn't been answered yet gives way to what comes next.
//
// Each tap is good for one file, and spent when that begins to come. The engine says what the user has just
// touched. Of what scripts ask for later the referrer tells whether that is for the page itself, or for a
// guest in one of its frames.
class PageNavigation {
public:
    PageNavigation(PageView &view, PageHand &hand, PageWatch &watch)
        : view_(view), hand_(hand), watch_(watch) {}

    void go(const std::string &address, const std::string &number); // as the player asks, who counts that
    void stop();
    // The page, of where the player goes. One that only starts isn't, however slow the computer is.
    [[nodiscard]] bool isInTheWay() const { return view_.isThere && !wanted_.empty(); }
    [[nodiscard]] bool isAwaited() const; // a file may still come for a tap
    void setRules(const Words &rules);    // whether links lead anywhere, and the endings of songs

    void heardBy(const std::string &document); // the last tap
    // A guest has brought the site's own page along. From now on nobody knows which of them asks.
    void beDoubled() { isDoubled_ = true; }

    // What the engine says
    void loadChanged(WebKitLoadEvent event);
    void fail();
    void ended(const std::string &reason); // the page, which may have been in the way
    bool decide(WebKitPolicyDecision *decision, WebKitPolicyDecisionType type, bool isInWindow = false);
    GtkWidget *makeWindow();
    [[nodiscard]] bool hasWindow(gconstpointer view) const {
        return std::ranges::count(windows_, view, &Owned<GtkWidget>::get) > 0;
    }
    bool take(WebKitDownload *download); // false: nobody has asked for it
    void lose(WebKitDownload *download, const GError *error);

private:
    void load(WebKitURIRequest *request);
    void openHere(WebKitURIRequest *request); // what is meant for another window
    void openLater(WebKitURIRequest *request);
    [[nodiscard]] bool isByTapped(WebKitNavigationAction *action) const;
    [[nodiscard]] bool staysInPage(WebKitURIRequest *request) const;
    [[nodiscard]] bool isNamedSong(const std::string &address) const;
    // Else the player hears of it.
    bool mayTake(const std::string &song);
    bool mayGo(const std::string &next, bool isTapped, bool isLink);
    bool decideOnAnswer(WebKitPolicyDecision *decision);

    PageView &view_;
    PageHand &hand_;
    PageWatch &watch_;
    bool followsLinks_ = true;
    std::set<std::string> songs_; // the endings of their names
    std::string load_;            // the player's number for its last one
    std::string heardBy_;
    std::map<std::string, gint64> asked_; // addresses, for a tap, until they are answered; and since when
    bool isDoubled_ = false;
    std::string wanted_;                   // by the player itself, until there is an answer
    gint64 leavesSince_ = 0;               // the page, for another; 0: it stays
    gint64 ledAt_ = 0;                     // when the last thing was asked for that has come of a tap
    std::deque<Owned<GtkWidget>> windows_; // that the page has opened, and nobody sees
    std::map<gint64, std::shared_ptr<WebKitURIRequest>> opened_; // by a script on another site, for each tap
};
