#pragma once

#include "shell/random/PretendedDesktop.h"
#include "stand-in/StandInService.h"
#include "support/WholeApplication.h"

// All that happens to the application while somebody uses it: songs end, files come and go, the network and
// the service have their moods.
class RandomWorld {
public:
    // Before the application is launched.
    RandomWorld(WholeApplication &application, Dice &dice, bool hasService);
    ~RandomWorld();

    QString change();                       // says what happened
    void calmDown();                        // Wi-Fi, and a service that answers
    static void logIn(const QString &name); // one of the stand-in's users; the answer comes later

private:
    QString logInOrOut();
    QString endSong();
    QString changeFiles();
    QString changeNetwork();
    QString changeService();
    QString pressMediaKey();
    QString openAddress();
    QString openScreen();
    QString changeDate();
    QString changeSkin();
    QString runShortOfMemory();
    QString addSong();

    WholeApplication &application_;
    Dice &dice_;
    const PretendedDesktop desktop_{dice_};
    std::optional<StandInService> service_;
};
