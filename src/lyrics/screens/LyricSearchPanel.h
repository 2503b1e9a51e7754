#pragma once

#include "lyrics/LyricCloudItem.h"
#include "lyrics/screens/SearchPanel.h"

// Offers no lyric at all in row 0; below it the results of a search, and the song's own file at the end.
class LyricSearchPanel : public SearchPanel {
public:
    LyricSearchPanel(const QList<LyricCloudItem> &results, const QString &localFile, int selected,
                     const QString &defaultText);
};
