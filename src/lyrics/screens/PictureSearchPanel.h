#pragma once

#include "lyrics/screens/SearchPanel.h"
#include "pictures/PictureInfoOfSong.h"

// Offers the entries of a song's picture record; the one in use is marked.
class PictureSearchPanel : public SearchPanel {
public:
    PictureSearchPanel(const PictureInfoOfSong &record, const QString &defaultText)
        : SearchPanel(rowsOf(record), record.selectedIndex(), defaultText) {}

private:
    static QList<Row> rowsOf(const PictureInfoOfSong &record) {
        QList<Row> rows;
        for (const auto &item : record.pictureInfoCacheItems)
            rows.append({item.description()});
        return rows;
    }
};
