#pragma once

#include <QSet>
#include <QString>

namespace stand_in {

// The state of the music circle. An album's id is that of the message that presents it.
struct Circle {
    QSet<QString> tokens = {"circle-token"}; // those that it accepts
    QSet<QString> favouriteMessages;
};

} // namespace stand_in
