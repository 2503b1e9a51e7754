#pragma once

#include "library/lists/ListTypeNormal.h"
#include "library/records/OnlineMusicInfoModel.h"
#include "platform/core/Deferred.h"

#include <QDateTime>
#include <QSet>

class RaUserFavourites;

// Brings a user's favourites in the library in line with the service's, once. Only online songs take part,
// and it never tells the service anything. The library is changed in the background; the merge ends with its
// handle. Main thread.
class FavouritesMerge {
public:
    FavouritesMerge(const ListTypeNormal &list, RaUserFavourites &service);
    ~FavouritesMerge();

    struct Outcome {
        bool isComplete; // the library has all that the service could give
        bool hasChanged; // it had other songs before
    };
    Deferred<const QList<int> &> foundNewIds; // their songs are being fetched now
    Deferred<Outcome> ended;
    QSet<int> unknownIds; // that the catalogue lacks: these aren't asked for, and more may join them

    // What the service hasn't heard of yet holds over what it says.
    void start(const QList<int> &pendingAdds, const QList<int> &pendingRemoves);
    // So does what the user changes meanwhile. To be called before the change.
    void leaveAlone(int songId);

private:
    struct Library;

    void fetch(const QList<int> &newIds);
    void requestSongInfos();
    void insert(const QList<int> &asked, const QList<OnlineMusicInfoModel> &songs);
    void end(bool isComplete);

    const std::shared_ptr<Library> library_;
    RaUserFavourites &service_; // of the same session
    QList<int> newIds_;         // the oldest first
    qsizetype fetched_ = 0;
    QDateTime first_; // the date of the oldest
    Lifetime lifetime_;
};
