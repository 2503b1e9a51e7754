#pragma once

// The quality of a download for which the user chooses none. A missing setting is stored with its default.
namespace DownloadQuality {

// Of a download by one tap, in kbit/s: the one chosen last.
[[nodiscard]] int getDownloadBitrate();
void setDownloadBitrate(int bitrate);

// Of offline copies, as a quality type. The settings keep its row: from 0, compressed, to 4, lossless.
[[nodiscard]] int getAutoDownType();
[[nodiscard]] int autoDownRow();
void setAutoDownRow(int row);

} // namespace DownloadQuality
