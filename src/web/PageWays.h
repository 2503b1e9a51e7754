#pragma once

#include "web/PageView.h"

#include <optional>
#include <set>
#include <vector>

// Where the documents of a page go for the user's taps. None of them takes a file by itself: a tap is good
// for one, and for the document that has heard it.
class PageWays {
public:
    struct Way {
        std::string document = {}; // without one the player itself has asked
        std::string address = {}, referrer = {};
        bool isLink = false;    // that the user has hit
        bool isForPage = false; // a file in a part of it wasn't asked for
        bool canRepeat = true;
        int number = 0;                      // in the order in which they were asked for
        int tries = 0;                       // after a fault of the engine
        std::string file = {};               // its number, once the player knows of it
        gconstpointer beside = nullptr;      // the page: the engine's download, or a window that nobody sees
        std::function<void()> showPage = {}; // in case there is one
        bool isAsked = false;                // its server, by the engine
        int looks = 0;                       // since it was begun
        bool isPassed = false;               // by the engine, for something else
    };

    // The user does what a document may answer with a file. It hears of that a moment later, and gets a name.
    void tap();
    void heardBy(const std::string &site);
    // There is another site's document in the page. From now on one that doesn't name its site may be
    // anybody's, and so may one of this site.
    void meetGuest(const std::string &site) { distrusted_.insert({"", site}); }

    std::optional<Way> nextWay(WebKitNavigationAction *action);
    [[nodiscard]] bool takeFile(const Way &way); // for a tap that none has come of
    // The same tap has hit a link, too.
    [[nodiscard]] bool isBesideLink(const Way &way) const { return hasHitLink_ && way.number > beforeTap_; }

    void begin(Way way);
    [[nodiscard]] const Way *find(gconstpointer beside) const;
    // There is something, or nothing more to wait for.
    std::optional<Way> end(const std::string &address, bool isFile = false);
    std::optional<Way> end(gconstpointer beside);
    void pass(const std::string &address);           // without an answer
    std::vector<Way> passed(bool isLeaving = false); // and still wanted
    std::vector<Way> lost();                         // beside the page
    std::vector<Way> leave();                        // the same, for another page
    // It can't be asked for again, so the next tap waits for the answer, but not for long.
    [[nodiscard]] bool isSending() const;
    void stop() { ways_.clear(); }
    void hearAgain(const std::string &document); // of the same tap

    void asks(WebKitWebResource *resource); // the page
    // It does so for one tap, and goes somewhere for another.
    [[nodiscard]] bool asksForOthers(const Way &way) const;
    [[nodiscard]] bool isAwaited() const; // something may still come of a tap

private:
    struct Tap {
        std::string document;
        gint64 time;
    };
    [[nodiscard]] std::string documentOf(const std::string &site) const;
    std::optional<Way> take(std::vector<Way>::iterator found);
    [[nodiscard]] bool isOpen(const Tap &tap) const;

    std::vector<Way> ways_;
    std::vector<Tap> taps_;                       // that no file has come of
    std::vector<Owned<WebKitWebResource>> asked_; // since the first of them
    std::ptrdiff_t askedBefore_ = 0;              // the last
    std::string lastDocument_;
    std::set<std::string> distrusted_;
    int pages_ = 0;
    int count_ = 0, beforeTap_ = 0;              // of ways
    bool isTapped_ = false, hasHitLink_ = false; // by the last tap
};
