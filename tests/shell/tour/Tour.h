#pragma once

#include "screen-framework/NRaBaseViewController.h"
#include "stand-in/Catalogue.h"
#include "stand-in/StandInService.h"
#include "support/WholeApplication.h"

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

// A walk through every screen of the whole application. At each stop it takes a picture, and looks for what
// is wrong with any screen.
class Tour : public WholeApplication {
public:
    explicit Tour(const Surroundings &surroundings);
    ~Tour();

    void visitRoots();
    void visitLibrary();
    void visitSettings();
    void visitOnlineLists();
    void visitPlayer();

private:
    void look(const QString &stop);
    void arrive(); // answers and pictures have come, and nothing moves any more
    void tap(const char *textKey);
    void closeMenu(); // by a tap beside it
    void visit(const QString &stop, const ScreenPtr &screen, const std::function<void()> &stayThere = {});
    void visitTabs(const QString &stop, const ScreenPtr &screen);

    const Surroundings surroundings_;
    const QSet<QString> ownTexts_;
    std::optional<StandInService> service_;
    int stops_ = 0;
};
