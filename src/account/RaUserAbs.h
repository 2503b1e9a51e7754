#pragma once

#include "online/models/RaModel.h"

// A nick name, or a picture's address, that the service's censor may have objected to.
class RaCensoredContent : public RaModel {
public:
    enum class State { NotJudged = 0, Passed = 1, Censored = 2 };

    State state = State::NotJudged;
    QString message; // the censor's
    QString content;
    QString maskStr;

    [[nodiscard]] QString display() const { return state == State::Censored ? maskStr : content; }
    void setDisplay(const QString &text) { content = text; }

    void reset() override;
    // Also takes a text, as its content.
    void updateWithDictionary(const QVariant &value, const KeySet &limitKeySet = {},
                              bool needReset = false) override;
    [[nodiscard]] QVariantMap toDictionary() const override;

protected:
    Fields fields() override { return {{"message", message}, {"content", content}}; }
};

// A user of the service, as the screens know of them.
class RaUserAbs : public RaModel {
public:
    // What stands in for censored content; the first two are names of the program's own pictures.
    static constexpr char defaultAvatar[] = "musiccircle_userinfo_avatar_default.png";
    static constexpr char defaultCover[] = "mc_cover_def.png";
    static QString defaultNickName();

    RaCensoredContent nick_name;
    RaCensoredContent pic;
    RaCensoredContent cover_url;
    int v = 0; // the account is verified
    int followers_count = 0;
    int followings_count = 0;

    [[nodiscard]] qint64 ruid() const { return ruid_; }
    virtual void setRuid(qint64 userId) { ruid_ = userId; }
    [[nodiscard]] virtual bool isSelf() const { return false; }
    QString ensureUserFolder() const; // its path, with a "/" at the end

    // User ids. Each change sets the count too.
    [[nodiscard]] const QList<qint64> &followers() const { return followers_; }
    [[nodiscard]] const QList<qint64> &followings() const { return followings_; }
    void setFollowers(const QVariant &list); // what is no list changes nothing
    void setFollowings(const QVariant &list);
    void addFollowings(const QList<qint64> &userIds);
    void removeFollowings(const QList<qint64> &userIds); // never the service's reserved user
    [[nodiscard]] bool inFollowings(qint64 userId) const { return followings_.contains(userId); }

    void reset() override;
    void updateWithDictionary(const QVariant &dictionary, const KeySet &limitKeySet = {},
                              bool needReset = false) override;
    [[nodiscard]] QVariantMap toDictionary() const override;

protected:
    Fields fields() override;
    [[nodiscard]] virtual bool isCurrentUser() const { return false; }

private:
    qint64 ruid_ = 0;
    QList<qint64> followers_;
    QList<qint64> followings_;
};
