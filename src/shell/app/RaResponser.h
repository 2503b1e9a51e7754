#pragma once

#include <QUrl>

// The addresses with which other programs open this one: the callbacks of the share networks, and its own
//     orvan://open?target=post&id=N    orvan://open?target=user&id=N    orvan://play?target=song&id=N
// Anybody may send one, so an id that is no positive number opens nothing.
namespace RaResponser {

// What the program was started for: such addresses, or songs by their files, which play in their order.
void open(const QList<QUrl> &addresses);

// True only for a callback that was taken, and for the return from a shared music card.
bool openURL(const QUrl &url);

// Of the program's URL types; null when none has the scheme.
[[nodiscard]] QString getURLNameWithScheme(const QString &scheme);

void openPost(const QString &postId);

} // namespace RaResponser
