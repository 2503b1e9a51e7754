// With ORVAN_PICTURES="FOLDER" each stop leaves its picture there, and what a screen reader finds.
#include "shell/tour/Tour.h"
#include "support/MusicFolderWatch.h"

namespace {

class Screens : public testing::TestWithParam<Surroundings> {};

// Runs once for each set of surroundings. The six visits share one Tour object, so each begins
// with whatever the visit before it has left behind.
TEST_P(Screens, AreWholeAtEveryStop) {
    Tour tour(GetParam());
    // Made once the tour's constructor is done and destroyed before the tour, so it exists
    // throughout the six visits.
    const MusicFolderWatch watch;
    tour.visitRoots();
    tour.visitLibrary();
    tour.visitSettings();
    tour.visitOnlineLists();
    tour.visitPlayer();
    tour.visitAccount();
    // Asked after the last visit, so one list covers all six; it has to be empty.
    EXPECT_EQ(watch.looks(), QStringList());
}

// Each two of these properties meet.
INSTANTIATE_TEST_SUITE_P(
    , Screens,
    testing::Values(Surroundings{"PadDay", Idiom::Pad, {1024, 768}, "Day", "zh-Hans", true},
                    Surroundings{"PadNight", Idiom::Pad, {768, 1024}, "Night", "zh-Hant", false},
                    Surroundings{"WidePadNight", Idiom::Pad, {1920, 1080}, "Night", "zh-Hans", true},
                    Surroundings{"PhoneDay", Idiom::Phone, {320, 568}, "Day", "zh-Hant", true},
                    Surroundings{"PhoneNight", Idiom::Phone, {320, 568}, "Night", "zh-Hans", false},
                    Surroundings{"LyingPhoneDay", Idiom::Phone, {568, 320}, "Day", "zh-Hans", true}),
    testing::PrintToStringParamName());

} // namespace
