#pragma once

#include "foundation/base/RaBaseSingleton.h"
#include "platform/core/Deferred.h"
#include "platform/core/Timer.h"

#include <QDateTime>
#include <QMap>

// The alerts of the application itself, which belong to no screen.
class AppPrompts : public RaBaseSingleton<AppPrompts> {
public:
    void showInvalidNetworkAlert(); // one at a time
    void alertToLogin(const QString &message);
    // Once for each damaged name: a disk that has been away brings no news.
    void tellOfSongsOutOfReach(const QMap<QString, int> &songs);
    static void tellOfRescuedLibrary(); // when its file was damaged
    static void showHeadsetTipOnce();

    // Asks for a review three minutes from now, when the last time is long enough ago.
    void checkRating();
    [[nodiscard]] static bool isDateAMonthAfterDate(const QDateTime &date, const QDateTime &earlier);

private:
    void rating();

    bool showsNetworkAlert_ = false;
    bool showsSongsAlert_ = false;
    Timer ratingTimer_;
    Lifetime lifetime_;
};
