/*
 * Writes three recognised songs to the history on disk, opens the history screen on them, then
 * removes songs by a long press on a cell and by a static call. The list in memory is looked at
 * after the first removal, a freshly made screen after the second.
 */
#include "foundation/network/GeneralParameter.h"
#include "foundation/storage/StorageRoots.h"
#include "library/lists/ListManager.h"
#include "online/models/ModelArchive.h"
#include "platform/core/Bundle.h"
#include "platform/core/KeyedArchive.h"
#include "recognition/RecognizeHistoryViewController.h"
#include "screen-framework/JoinScreenFramework.h"
#include "support/Stage.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

TEST(RecognizeHistory, ASongsMenuRemovesEachOfItsEntriesForGood) {
    Stage stage;
    setupStorageDirectories();
    GeneralParameter::sharedParameter();
    ListManager::sharedListManager().ensureDBExecutable();
    joinScreenFramework();
    QList<OnlineMusicInfoModel> heard;
    // Song 7 stands twice, so one removal has to take two of the three entries and leave only
    // heard[1], song 8.
    for (const int id : {7, 8, 7}) {
        heard.append(OnlineMusicInfoModel::withSongId(id));
        heard.last().song_name = QString("Song %1").arg(id);
    }
    ASSERT_TRUE(
        KeyedArchive::write(RecognizeHistoryViewController::historyPath(), ModelArchive::records(heard)));

    const auto history = make<RecognizeHistoryViewController>();
    stage.show(make<NRaBaseViewController>());
    stage.push(history);
    ASSERT_THAT(history->songs(), SizeIs(3));
    stage.hand.press(Hand::middleOf(*history->tableView()->cellAt({0, 0})));
    stage.hand.wait(600);
    stage.hand.lift();
    stage.settle();
    stage.hand.save("recognition");
    stage.hand.tap("删除识别历史");
    stage.settle();
    EXPECT_THAT(history->songs(), ElementsAre(heard[1]));

    RecognizeHistoryViewController::removeRecognizeResultWithMusicInfo(heard[1]);
    // A new screen has to load the history anew, so its empty text shows that the removal reached
    // the file.
    stage.push(make<RecognizeHistoryViewController>());
    EXPECT_TRUE(stage.hand.sees(Bundle::text("Recognize History Empty")));
}

} // namespace
