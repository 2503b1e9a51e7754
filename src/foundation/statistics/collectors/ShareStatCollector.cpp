#include "foundation/statistics/collectors/ShareStatCollector.h"

#include <QStringList>

void ShareStatCollector::shareWithMusicCircle(bool first, bool second, bool third) {
    QStringList told;
    if (first)
        told.append("1");
    if (second)
        told.append("2");
    if (third)
        told.append("3");
    SingleStatCollector::collect("share", "share", "music_circle",
                                 {.optValue = told.isEmpty() ? -1 : 1, .message = told.join(u'_')});
}
