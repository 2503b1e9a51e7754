#pragma once

#include "stand-in/StandInService.h"
#include "support/Reader.h"
#include "support/WholeApplication.h"

class UIControl;
class UIScrollView;

// What the program may look like.
struct Surroundings {
    const char *name;
    Idiom idiom;
    QSize window;
    const char *skin;
    const char *language;
    bool hasService;

    friend void PrintTo(const Surroundings &surroundings, std::ostream *out) { *out << surroundings.name; }
};

// A walk through every screen of the whole application, by the buttons that lead there. At each stop it takes
// a picture, looks for what is wrong with any screen, and drags the lists.
class Tour : public WholeApplication {
public:
    explicit Tour(const Surroundings &surroundings);
    ~Tour();

    void visitRoots();
    void visitLibrary();
    void visitSettings();
    void visitOnlineLists();
    void visitPlayer();
    void visitAccount();

private:
    // What is tapped on the way from the first screen, by the keys of the texts. Menu is the button of the
    // side bar, or the gear that has its rows on the pad.
    using Way = std::vector<const char *>;
    static constexpr const char *Menu = "";

    void visit(const QString &stop, const Way &way, const std::function<void()> &stayThere = {});
    void visitTabs(const QString &stop);
    void look(const QString &stop);
    void arrive(); // answers and pictures have come, and nothing moves any more

    // By hand
    void tap(const char *textKey);
    ViewPtr seek(const QString &text); // drags the lists until it is in reach
    ViewPtr inReach(const QString &text);
    bool dragOn(bool towardsEnd);
    static double roomIn(const UIScrollView &list, bool towardsEnd);
    void openMenu();
    void openAccount();
    void openSongs();
    void tapHeart(const QString &song);
    static UIControl *playerControl(const QString &id);
    void goBack();
    void goHome();
    bool isHome();
    void closeMenu();

    // What is wrong with any screen
    void checkTexts(const QString &stop);
    void checkButtons(const QString &stop);
    void checkHearts(const QString &stop);
    void checkNames(const QString &stop);
    void dragLists(const QString &stop);

    bool isPhone() const { return surroundings_.idiom == Idiom::Phone; }

    const Surroundings surroundings_;
    const QSet<QString> ownTexts_;
    std::optional<StandInService> service_;
    std::optional<Reader> reader_; // listens all the way
    int stops_ = 0;
};
