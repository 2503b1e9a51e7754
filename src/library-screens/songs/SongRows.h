#pragma once

#include "library-screens/rows/SongTableViewCell.h"
#include "library/lists/ListTypeNormal.h"
#include "library/records/MediaItem.h"

class UITableView;

// Makes the rows for the songs of a list, and answers the taps on their marks. Each acts on the song that the
// row showed at that moment.
class SongRows : public std::enable_shared_from_this<SongRows> {
public:
    enum class Style { Local, Online };
    SongRows(ListPtr list, Style style, std::weak_ptr<UIView> canvas)
        : list_(std::move(list)), style_(style), canvas_(std::move(canvas)) {}

    std::shared_ptr<SongTableViewCell> cellFor(UITableView &table, const MediaItemPtr &song, int number);

    struct Titles {
        QString mainTitle;
        QString subTitle;
    };
    [[nodiscard]] static Titles titlesOf(const MediaItem &song, const ListTypeNormal &list);

private:
    void showOnlineMarks(OnlineSongContentView_iPad &row, const MediaItem &song);
    void inverseCollected(SongContentView &row);
    void showHeart(SongContentView &row, bool collected);

    ListPtr list_;
    Style style_;
    std::weak_ptr<UIView> canvas_;
};
