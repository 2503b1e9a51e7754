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
    if (const auto sort = Values::integer(settings->value(SortKey)))
        order.by = static_cast<AllSongsSort>(sort);
    order.descending = Values::boolean(settings->value(DescendingKey));
    return order;
}

void AllSongsOrder::store() const {
    changeSetting(SortKey, static_cast<int>(by));
    changeSetting(DescendingKey, descending);
}
