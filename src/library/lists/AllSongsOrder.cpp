/*
 * Reads and writes the order of the list of all songs as two settings, a number for the sorting
 * and a flag for the direction.
 */
#include "library/lists/AllSongsOrder.h"

#include "foundation/storage/SettingsDictionary.h"
#include "platform/core/Values.h"

namespace {

constexpr char SortKey[] = "SortIdOfListAllSongs";
constexpr char DescendingKey[] = "SortAscDesc";

} // namespace

AllSongsOrder AllSongsOrder::stored() {
    const auto settings = sharedSettingsDictionary();
    AllSongsOrder order;
    // Title isn't tried, as it is the default and also stands in for a missing or unknown number.
    for (const auto sort : {AllSongsSort::Artist, AllSongsSort::Album, AllSongsSort::TimeAdded})
        if (Values::integer(settings->value(SortKey)) == static_cast<int>(sort))
            order.by = sort;
    order.descending = Values::boolean(settings->value(DescendingKey));
    return order;
}

void AllSongsOrder::store() const {
    changeSetting(SortKey, static_cast<int>(by));
    changeSetting(DescendingKey, descending);
}
