/*
 * Reads and writes two settings, a bitrate and a menu row, and turns the row into a quality type
 * when asked.
 */
#include "downloads/DownloadQuality.h"

#include "foundation/storage/SettingsDictionary.h"
#include "library/records/OnlineMusicUrlInfoModel.h"

namespace {

constexpr char BitrateKey[] = "DownloadBitrate";
constexpr int UsualBitrate = 128;
constexpr int LeastBitrate = 64;

constexpr char AutoDownKey[] = "AutoDownQuality";
constexpr int UsualRow = 2;
constexpr int LastRow = 4;

} // namespace

int DownloadQuality::getDownloadBitrate() {
    const int stored = settingOrDefault(BitrateKey, UsualBitrate).toInt();
    // A stored 48, or text that is no number and reads as 0, gives 128, while 64 is kept.
    return stored < LeastBitrate ? UsualBitrate : stored;
}

void DownloadQuality::setDownloadBitrate(int bitrate) {
    changeSetting(BitrateKey, bitrate);
}

// The quality menu has the same rows the other way round.
int DownloadQuality::getAutoDownType() {
    // Row 4 becomes index 0 and row 0 index 4. Negative rows all count as -1 and give index 5.
    return OnlineMusicUrlInfoModel::downloadQualityTypeForButtonIndex(LastRow - std::max(autoDownRow(), -1));
}

int DownloadQuality::autoDownRow() {
    return settingOrDefault(AutoDownKey, UsualRow).toInt();
}

void DownloadQuality::setAutoDownRow(int row) {
    changeSetting(AutoDownKey, row);
}
