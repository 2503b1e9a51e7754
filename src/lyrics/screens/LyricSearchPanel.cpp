/*
 * Turns search results and the song's own file into the rows of a SearchPanel.
 */
#include "lyrics/screens/LyricSearchPanel.h"

#include "foundation/text/Text.h"
#include "platform/core/Bundle.h"

namespace {

QList<SearchPanel::Row> rowsOf(const QList<LyricCloudItem> &results, const QString &localFile) {
    QList<SearchPanel::Row> rows{{Bundle::text("do not display lyric"), false}};
    for (const auto &result : results)
        rows.append({result.description(), result.trc, result.trc});
    // An empty name adds no row. Otherwise the file follows the results, so after three of them it
    // is row 4. The ending is compared with regard to case.
    if (const bool trc = localFile.endsWith(u".trc"); !localFile.isEmpty())
        rows.append({fileNameWithNoExtension(localFile), trc, trc});
    return rows;
}

} // namespace

LyricSearchPanel::LyricSearchPanel(const QList<LyricCloudItem> &results, const QString &localFile,
                                   int selected, const QString &defaultText)
    : SearchPanel(rowsOf(results, localFile), selected, defaultText) {}
