#pragma once

#include "support/Hand.h"
#include "support/VirtualScreen.h"

#include <QElapsedTimer>

// For tests that show web pages: the program that draws them needs a screen, and a sandbox for the pages.
class PageScreen : public VirtualScreen {
public:
    PageScreen() { qputenv("DISPLAY", name().toLatin1()); }

    // Not in a container that allows no namespaces. There the player leaves pages to the browser.
    static bool hasSandbox() {
        return QProcess::execute("bwrap", {"--ro-bind", "/", "/", "--proc", "/proc", "--dev", "/dev",
                                           "--unshare-all", "true"}) == 0;
    }

    // The pages' program has the machine's time, so the player's keeps step: else it would lose its patience.
    static bool until(Hand &hand, UIWindow &window, const std::function<bool()> &condition) {
        QElapsedTimer frame;
        frame.start();
        return RunLoop::runUntil([&] {
            hand.wait(static_cast<int>(frame.restart()));
            window.composer().makeFrame();
            return condition();
        });
    }
};
