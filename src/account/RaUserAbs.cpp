#include "account/RaUserAbs.h"

#include "account/Session.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/core/Values.h"

namespace {

using State = RaCensoredContent::State;

// Each censorable field with its keys: its own, and how those of the censor's verdict begin.
constexpr struct {
    RaCensoredContent RaUserAbs::*field;
    const char *key;
    QStringView verdict;
} Censorable[] = {
    {&RaUserAbs::nick_name, "nick_name", u"nick_name"},
    {&RaUserAbs::pic, "pic", u"avatar"},
    {&RaUserAbs::cover_url, "cover_url", u"cover"},
};

void takeIds(const QVariant &list, QList<qint64> &ids, int &count) {
    if (list.typeId() != QMetaType::QVariantList)
        return;
    ids.clear();
    for (const QVariant &id : list.toList())
        ids.append(Values::integer(id));
    count = static_cast<int>(ids.size());
}

} // namespace

void RaCensoredContent::reset() {
    RaModel::reset();
    state = State::NotJudged;
    maskStr.clear();
}

void RaCensoredContent::updateWithDictionary(const QVariant &value, const KeySet &limitKeySet,
                                             bool needReset) {
    RaModel::updateWithDictionary(value, limitKeySet, needReset);
    if (value.typeId() == QMetaType::QString)
        content = value.toString();
}

QVariantMap RaCensoredContent::toDictionary() const {
    QVariantMap dictionary = RaModel::toDictionary();
    dictionary.insert(
        {{"state", static_cast<int>(state)}, {"message", message}, {"content", content}, {"mask", maskStr}});
    return dictionary;
}

QString RaUserAbs::ensureUserFolder() const {
    return Session::folderOfUser(ruid_);
}

void RaUserAbs::setFollowers(const QVariant &list) {
    takeIds(list, followers_, followers_count);
}

void RaUserAbs::setFollowings(const QVariant &list) {
    takeIds(list, followings_, followings_count);
}

void RaUserAbs::addFollowings(const QList<qint64> &userIds) {
    for (const qint64 id : userIds)
        if (!inFollowings(id))
            followings_.append(id);
    followings_count = static_cast<int>(followings_.size());
}

void RaUserAbs::removeFollowings(const QList<qint64> &userIds) {
    const qint64 reserved = ServiceAddress::value(ServiceValue::ReservedUserId).toLongLong();
    followings_.removeIf([&](qint64 id) { return id != reserved && userIds.contains(id); });
    followings_count = static_cast<int>(followings_.size());
}

RaModel::Fields RaUserAbs::fields() {
    Fields all = {
        {"ruid", [this](const QVariant &value) { setRuid(Values::integer(value)); }},
        {"v", v},
        {"followers_count", followers_count},
        {"followings_count", followings_count},
        {"followers", [this](const QVariant &list) { setFollowers(list); }},
        {"followings", [this](const QVariant &list) { setFollowings(list); }},
    };
    for (const auto &censorable : Censorable)
        all.emplace_back(censorable.key, [&content = this->*censorable.field](const QVariant &value) {
            content.updateWithDictionary(value, {}, !value.isValid());
        });
    return all;
}

void RaUserAbs::reset() {
    RaModel::reset();
    followers_.clear();
    followings_.clear();
}

QString RaUserAbs::defaultNickName() {
    return Bundle::text("Orvan用户");
}

void RaUserAbs::updateWithDictionary(const QVariant &dictionary, const KeySet &limitKeySet, bool needReset) {
    RaModel::updateWithDictionary(dictionary, limitKeySet, needReset);
    if (dictionary.typeId() != QMetaType::QVariantMap)
        return;
    const QVariantMap values = dictionary.toMap();
    for (const auto &censorable : Censorable) {
        RaCensoredContent &content = this->*censorable.field;
        const QString prefix = censorable.verdict.toString();
        if (const QVariant flag = values.value(prefix + "_censored"); flag.typeId() != QMetaType::Nullptr)
            content.state = !flag.isValid() || Values::integer(flag) == 1 ? State::Passed : State::Censored;
        if (const QString message = Values::text(values.value(prefix + "_censor_msg")); !message.isNull())
            content.message = message;
    }
    nick_name.maskStr = isCurrentUser() ? nick_name.content : defaultNickName();
    pic.maskStr = defaultAvatar;
    cover_url.maskStr = defaultCover;
}

QVariantMap RaUserAbs::toDictionary() const {
    QVariantMap dictionary = RaModel::toDictionary();
    dictionary.insert({{"ruid", ruid_},
                       {"v", v},
                       {"followers_count", followers_count},
                       {"followings_count", followings_count},
                       {"followers", QVariantList(followers_.begin(), followers_.end())},
                       {"followings", QVariantList(followings_.begin(), followings_.end())}});
    for (const auto &censorable : Censorable) {
        const RaCensoredContent &content = this->*censorable.field;
        dictionary.insert(censorable.key, content.toDictionary());
        // Anything but "passed" is read back as censored.
        dictionary.insert(censorable.verdict.toString() + "_censored",
                          static_cast<int>(std::max(content.state, State::Passed)));
    }
    return dictionary;
}
