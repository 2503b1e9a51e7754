#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>
#include <webkit2/webkit2.h>

// Where the documents of a page go for the user's taps. None of them takes a file by itself: a tap is good
// for one, and for the document that has heard it. The player counts them.
class PageWays {
public:
    struct Way {
        std::string document = {}; // without one the player itself has asked
        std::string address = {};
        bool isLink = false;    // that the user has hit
        bool isForPage = false; // a file in a part of it wasn't asked for
        bool canRepeat = true;
        int number = 0;          // in the order in which they were asked for
        bool isUnderWay = false; // the engine has gone there
        int tries = 0;
        unsigned looks = 0; // in vain
        bool look();        // now and then: whether to remind the engine of it, ever more seldom
    };

    // The user does what a document may answer with a file. It hears of that a moment later, and gets a name.
    void tap();
    std::optional<std::string> heardBy(const std::string &site);
    // There is another site's document in the page. From now on one that doesn't name its site may be
    // anybody's, and so may one of this site.
    void meetGuest(const std::string &site) { distrusted_.insert({"", site}); }

    std::optional<Way> wayOf(WebKitNavigationAction *action);
    // The same tap has hit a link, too.
    [[nodiscard]] bool isBesideLink(const Way &way) const { return hasHitLink_ && way.number > beforeTap_; }

    void begin(Way way);
    void interrupt(const std::string &address) { interrupted_.insert(address); } // before it may go there
    void goes(const std::string &address);                                       // the engine
    std::optional<Way> end(const std::string &address);                          // there is something
    // The engine forgets where it may go when it has turned elsewhere before it heard so, and tells nobody.
    // These are the addresses that it should have gone for by now, or that it has left behind.
    std::vector<std::string> forgotten(bool isLeaving);
    bool look(); // the same for those that are under way
    void stop() { ways_.clear(); }

    // A download that its server sends elsewhere goes on as if the page went there: whether that will be
    // known.
    void beginDownload(const std::string &document) { loading_.insert(document); }
    bool goesOn(const std::string &document, WebKitURIRequest *request) const;
    void leave(); // to another page

private:
    std::string documentOf(const std::string &site) const;

    std::vector<Way> ways_;
    std::map<std::string, gint64> heard_; // by which document, and when the last time
    std::string lastDocument_;
    std::set<std::string> loading_, distrusted_, interrupted_;
    int pages_ = 0;
    int count_ = 0, beforeTap_ = 0;              // of ways
    bool isTapped_ = false, hasHitLink_ = false; // by the last tap
};
