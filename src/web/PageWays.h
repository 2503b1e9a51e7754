#pragma once

#include "web/PageView.h"

#include <optional>
#include <set>
#include <vector>

// Where the documents of a page go for the user's taps. None of them takes a file by itself: a tap is good
// for one, and for the document that has heard it.
//
// The engine, also in 2.52, ends all that a page still asks for as soon as the page goes anywhere, though it
// be to a song. So the next tap waits for the answer, but not for long, and a tap whose song the page has yet
// to ask for keeps the page from going: the engine looks beside it then, where nobody sees it. Only
// forms can't be sent there: one that posts still ends what scripts ask for.
class PageWays {
public:
    struct Way {
        std::string document = {}; // without one the player itself has asked
        std::string address = {}, referrer = {};
        bool isLink = false;    // that the user has hit
        bool isForPage = false; // a file in a part of it wasn't asked for
        bool canRepeat = true;
        bool isAsked = false;                // its server, by the engine
        gint64 begun = 0;                    // if it hasn't gone on elsewhere
        int tries = 0;                       // after a fault of the engine
        std::string file = {};               // its number, once the player knows of it
        gconstpointer beside = nullptr;      // the page: the engine's download, or a window that nobody sees
        std::function<void()> showPage = {}; // in case there is one
    };

    // The user does what a document may answer with a file. It hears of that a moment later, and gets a name.
    void tap();
    void heardBy(const std::string &site);
    // There is another site's document in the page. From now on one that doesn't name its site may be
    // anybody's, and so may one of this site.
    void meetGuest(const std::string &site) { distrusted_.insert({"", site}); }

    std::optional<Way> nextWay(WebKitNavigationAction *action);
    [[nodiscard]] bool takeFile(const Way &way);                  // for a tap that none has come of
    [[nodiscard]] bool hasHitLink() const { return hasHitLink_; } // the last tap

    void begin(Way way);
    [[nodiscard]] const Way *find(gconstpointer beside) const;
    // There is something, or nothing more to wait for.
    std::optional<Way> end(const std::string &address, bool isFile = false);
    std::optional<Way> end(gconstpointer beside);
    std::vector<Way> end(const std::function<bool(const Way &)> &isMeant);
    void leave(); // for another page
    // The page itself goes somewhere. What else it asks for meanwhile doesn't come.
    [[nodiscard]] bool isUnderWay() const;
    void stop() { ways_.clear(); }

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
    bool isTapped_ = false, hasHitLink_ = false; // by the last tap
};
