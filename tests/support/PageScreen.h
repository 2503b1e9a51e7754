#pragma once

#include "support/VirtualScreen.h"

// For tests that show web pages: the program that draws them needs a screen, and a sandbox for the pages.
class PageScreen : public VirtualScreen {
public:
    PageScreen() { qputenv("DISPLAY", name().toLatin1()); }

    // Not in a container that allows no namespaces. There the player leaves pages to the browser.
    static bool hasSandbox() {
        return QProcess::execute("bwrap", {"--ro-bind", "/", "/", "--proc", "/proc", "--dev", "/dev",
                                           "--unshare-all", "true"}) == 0;
    }
};
