/*
 * Reads and writes the user's record under one set of keys, so that a reply of the service and an
 * archived copy go through the same reader.
 */
#include "effect-settings/cloud/TAUserModel.h"

#include "foundation/network/ReplyEntry.h"
#include "platform/core/KeyedArchive.h"
#include "platform/core/Values.h"

namespace {
const bool UserModelIsArchived = KeyedArchive::addRecord<TAUserModel>("TAUserModel");
} // namespace

// Wrapping the map gives the total the same integer reading as a field of a reply.
int totalExpPoints(const QVariantMap &record) {
    return ReplyEntry(record).integer("total");
}

TAUserModel TAUserModel::withDictionary(const ReplyEntry &entry) {
    return {.userId = Values::integer(entry.value("_id")),
            .userExpPoints = entry.entry("exp").values(),
            .allowShareEffect = entry.has("allow_add")
                                    ? std::optional(Values::boolean(entry.value("allow_add")))
                                    : std::nullopt,
            .nickname = entry.text("nick_name"),
            .pic = entry.webAddress("pic")};
}

// The picture, the sharing permission and the check date don't count. Two records with a total of
// 120 are equal even if the rest of their points differs.
bool TAUserModel::operator==(const TAUserModel &other) const {
    return userId == other.userId && nickname == other.nickname &&
           totalExpPoints(userExpPoints) == totalExpPoints(other.userExpPoints);
}

QVariantMap TAUserModel::archiveFields() const {
    QVariantMap fields{{"_id", userId}, {"exp", userExpPoints}, {"nick_name", nickname}, {"pic", pic}};
    // An unknown permission is left out, so that it is still unknown when read back.
    if (allowShareEffect)
        fields.insert("allow_add", *allowShareEffect);
    return fields;
}

std::shared_ptr<TAUserModel> TAUserModel::fromArchive(const QVariantMap &fields) {
    return std::make_shared<TAUserModel>(withDictionary(fields));
}
