#pragma once

#include <QVariantMap>

// The parameters of one account call. A null text takes its key away.
class RaUserDicBase {
public:
    virtual ~RaUserDicBase() = default;

    // For whoever runs the call; the account leaves them alone.
    QString notification;
    QString ruid;
    quint32 elementUid = UINT32_MAX;
    QVariant originalInputData;

    void addParam(const QVariant &value, const QString &key, bool isRequired = false);
    [[nodiscard]] QVariant getParamForKey(const QString &key) const; // the text "null" when it is absent
    [[nodiscard]] const QVariantMap &paramDic() const { return paramDic_; }

    [[nodiscard]] bool validate() const { return errInfo().isEmpty(); }
    [[nodiscard]] QVariantMap errInfo() const; // the required keys that have no value
    [[nodiscard]] QString description() const; // without passwords

protected:
    explicit RaUserDicBase(const QStringList &required = {}) : requiredParamKeySet_(required) {}

private:
    QVariantMap paramDic_;
    QStringList requiredParamKeySet_;
};

struct RaUserDicRegister : RaUserDicBase {
    RaUserDicRegister() : RaUserDicBase({"user_name", "password"}) {}
    void setParam_user_name(const QString &name) { addParam(name, "user_name"); }
    void setParam_password(const QString &password) { addParam(password, "password"); }
    void setParam_nick_name(const QString &name) { addParam(name, "nick_name"); }
    void setParam_sex(int sex) { addParam(sex, "sex"); }
};

struct RaUserDicLogin : RaUserDicBase {
    RaUserDicLogin() : RaUserDicBase({"user_name", "password"}) {}
    void setParam_user_name(const QString &name) { addParam(name, "user_name"); }
    void setParam_password(const QString &password) { addParam(password, "password"); }
};

struct RaUserDicInfo : RaUserDicBase {
    RaUserDicInfo() : RaUserDicBase({"ruid"}) {}
    void setParam_ruid(qint64 userId) { addParam(userId, "ruid"); }
};

struct RaUserDicSearch : RaUserDicBase {
    RaUserDicSearch() : RaUserDicBase({"nick_name"}) {}
    void setParam_nick_name(const QString &name) { addParam(name, "nick_name"); }
};

// Whether a name is taken.
struct RaUserDicCheckDump : RaUserDicBase {
    RaUserDicCheckDump() {}
    void setParam_user_name(const QString &name) { addParam(name, "user_name"); }
    void setParam_nick_name(const QString &name) { addParam(name, "nick_name"); }
};

struct RaUserDicAlter : RaUserDicBase {
    RaUserDicAlter() {}
    void setParam_user_name(const QString &name) { addParam(name, "user_name"); }
    void setParam_nick_name(const QString &name) { addParam(name, "nick_name"); }
    void setParam_sex(int sex) { addParam(sex, "sex"); }
    void setParam_birthday(qint64 secondsSince1970) { addParam(secondsSince1970, "birthday"); }
};

struct RaUserDicAvatar : RaUserDicBase {
    RaUserDicAvatar() : RaUserDicBase({"pic"}) {}
    void setParam_avatar(const QString &path) { addParam(path, "pic"); }
};

struct RaUserDicCover : RaUserDicBase {
    RaUserDicCover() : RaUserDicBase({"cover_url"}) {}
    void setParam_cover(const QString &path) { addParam(path, "cover_url"); }
};

struct RaUserDicAltPwd : RaUserDicBase {
    RaUserDicAltPwd() : RaUserDicBase({"old_password", "password"}) {}
    void setParam_old_password(const QString &password) { addParam(password, "old_password"); }
    void setParam_new_password(const QString &password) { addParam(password, "password"); }
};

struct RaUserDicFindPwd : RaUserDicBase {
    RaUserDicFindPwd() : RaUserDicBase({"user_name"}) {}
    void setParam_user_name(const QString &name) { addParam(name, "user_name"); }
};

// The music circle's calls.
struct RaUserDicGraphStarList : RaUserDicBase {
    RaUserDicGraphStarList() {}
};
struct RaUserDicGraph : RaUserDicBase {
    RaUserDicGraph() {}
};
