#pragma once

#include "foundation/device/DeviceFacts.h"
#include "foundation/settings/GuideFlags.h"
#include "screen-framework/ControllerUtility.h"
#include "screen-framework/NBaseNavigationController.h"
#include "screen-framework/PageGuideController.h"
#include "support/OffscreenApplication.h"
#include "support/WholeApplication.h"

// For benchmarks: the whole application at so many pixels a point, as it is after the first day's guides.
template <int Scale = 2>
class MeasuredApplication : OnOffscreenApplication<Scale>, public WholeApplication {
public:
    void open(Idiom idiom = Idiom::Pad) {
        deviceFacts().isPad = idiom == Idiom::Pad; // each has its own guides
        markGuideAsSeen(GuideFlag::SideBar);
        std::ignore = PageGuideController::unseenGuide(PageGuideController::Guide::FirstRun);
        launch(idiom);
        window().surface().resize(idiom == Idiom::Pad ? QSize(1024, 768) : QSize(320, 568));
        readSongs();
        rest();
    }
    void nextFrame(int milliseconds = 16) {
        hand->wait(milliseconds);
        QCoreApplication::processEvents();
    }
    // As settle(), and the window is painted meanwhile.
    void rest() {
        for (int round = 0; round < 5; ++round) {
            RunLoop::settle();
            nextFrame(200);
        }
    }
    static NBaseNavigationController &stack() {
        return *ControllerUtility::currentActiveNavigationController();
    }
};
