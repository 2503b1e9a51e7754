#include "library/lists/ListTypeNormal.h"

#include "platform/core/Bundle.h"

#include <algorithm>
#include <array>

namespace {

struct KindName {
    ListKind kind;
    const char *name;
    const char *textKey = ""; // of the system's own lists
    const char *countKey = "Number Of Song";
};

constexpr std::array Kinds = {
    KindName{ListKind::Normal, "ListTypeNormal"},
    KindName{ListKind::AllSong, "ListTypeAllSong", "Total Song"},
    KindName{ListKind::AllArtist, "ListTypeAllArtist", "Artist", "Number Of Artist"},
    KindName{ListKind::AllAlbum, "ListTypeAllAlbum", "Album", "Number Of Album"},
    KindName{ListKind::AllGenre, "ListTypeAllGenre", "ListTypeGenre"},
    KindName{ListKind::Favorite, "ListTypeFavorite", "ListTypeFavorite"},
    KindName{ListKind::DocumentsFolder, "ListTypeDocumentsFolder", "ListTypeFolder"},
    KindName{ListKind::WebMusic, "ListTypeWebMusic", "ListTypeWebMusic"},
    KindName{ListKind::RecentAdd, "ListTypeRecentAdd", "ListTypeRecentAdd"},
    KindName{ListKind::RecentPlay, "ListTypeRecentPlay", "ListTypeRecentPlay"},
    KindName{ListKind::UserCreatedFolder, "ListTypeUserCreatedFolder", "ListTypeUserCreatedFolder",
             "Number Of Folder"},
    KindName{ListKind::Artist, "ListTypeArtist"},
    KindName{ListKind::Album, "ListTypeAlbum"},
    KindName{ListKind::Genre, "ListTypeGenre"},
    KindName{ListKind::Folder, "ListTypeFolder"},
    KindName{ListKind::UserCollected, "ListTypeUserCollected"},
    KindName{ListKind::UserOfflined, "ListTypeUserOfflined"},
    KindName{ListKind::OnlineMusic, "ListTypeOnlineMusic"},
    KindName{ListKind::AudioEffect, "ListTypeAudioEffect"},
};

const KindName &of(ListKind kind) {
    return *std::find_if(
        Kinds.begin(), Kinds.end(), [=](const KindName &entry) { return entry.kind == kind; });
}

} // namespace

QString listKindName(ListKind kind) {
    return QString::fromLatin1(of(kind).name);
}

std::optional<ListKind> listKindByName(const QString &name) {
    for (const KindName &entry : Kinds)
        if (name == QLatin1String(entry.name))
            return entry.kind;
    return std::nullopt;
}

bool isSystemKind(ListKind kind) {
    return *of(kind).textKey != '\0';
}

bool isListOfFavorites(const ListTypeNormal &list) {
    return list.kind == ListKind::Favorite || list.kind == ListKind::UserCollected;
}

ListTypeNormal::ListTypeNormal(int id, const QString &name, int count, int order, ListKind listKind)
    : kind(listKind),
      listid(id),
      listOrder(order),
      itemCount(count),
      listName(name),
      hasOnlyLocal(listKind == ListKind::AllSong || listKind == ListKind::Artist) {}

ListTypeNormal::ListTypeNormal(ListKind systemKind, int id, int count, int order)
    : ListTypeNormal(id, Bundle::text(of(systemKind).textKey), count, order, systemKind) {}

QString ListTypeNormal::description() const {
    return QString::asprintf(qUtf8Printable(Bundle::text(of(kind).countKey)), itemCount);
}
