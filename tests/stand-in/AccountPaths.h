#pragma once

#include "stand-in/Call.h"

namespace stand_in {

struct Account {
    QString password;
    QVariantMap profile;        // with "ruid" and "user_name"
    QList<int> favourites = {}; // the latest first, like the next
    QVariantList lists = {};
    QMap<QString, QByteArray> pictures = {}; // "avatar" and "cover", as they were uploaded
};

// What the account service remembers: service.state<Accounts>(). It begins with Anna and Ben, who follow each
// other and whose password is "secret-" and their name.
struct Accounts {
    static constexpr qint64 Anna = 42; // anna@example.org; also whom the outside networks vouch for
    static constexpr qint64 Ben = 43;  // ben@example.org

    Accounts();
    Account &add(const QString &userName, const QString &password, const QString &nickName);
    QVariantMap logIn(qint64 userId); // the profile with a new token
    [[nodiscard]] Account *withToken(const QString &token);

    QMap<qint64, Account> users;
    QMap<QString, qint64> tokens; // without his, a user is logged out by the service
    int tokensGiven = 0;
    QSet<int> lostSongs;       // no change of favourites may name one of them
    bool losesAnswers = false; // a change of favourites or lists is made, but its answer is an error
};

// The codes of its refusals.
constexpr int UnknownUser = 30301;
constexpr int WrongPassword = 30302;
constexpr int TokenRefused = 30305;
constexpr int NickNameTaken = 30307;
constexpr int NameTaken = 30308;

} // namespace stand_in
