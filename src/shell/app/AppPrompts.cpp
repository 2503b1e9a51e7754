/*
 * Asks and tells the user things that come up during a run: network trouble, log-in, rescued or
 * missing songs, the headset and a rating. Two alerts have a flag that is set when they open and
 * cleared by the answer, so that repeated events don't pile up copies. What must outlast a run,
 * the songs already told of and the date of the last rating answer, goes into the stored settings.
 */
#include "shell/app/AppPrompts.h"

#include "foundation/settings/GuideFlags.h"
#include "foundation/storage/ServiceConfiguration.h"
#include "foundation/storage/SettingsDictionary.h"
#include "foundation/text/Format.h"
#include "library/lists/ListManager.h"
#include "platform/core/Bundle.h"
#include "platform/core/UserDefaults.h"
#include "platform/net/WebAddress.h"
#include "platform/ui/window/Application.h"
#include "screen-framework/ControllerUtility.h"
#include "ui-kit/alerts/Questions.h"
#include "ui-kit/alerts/RaAlertImageView.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"

#include <numeric>

namespace {

const QString RatingDateKey = QStringLiteral("RecentRatingDate");
constexpr std::chrono::seconds RatingDelay(180);

} // namespace

void AppPrompts::showInvalidNetworkAlert() {
    if (!std::exchange(showsNetworkAlert_, true))
        showAlert({}, Bundle::text("Net UnReachable"), Bundle::text("Sure"), {},
                  {lifetime_, [this](int) { showsNetworkAlert_ = false; }});
}

void AppPrompts::alertToLogin(const QString &message) {
    askToConfirm(Bundle::text("注意"), message, {lifetime_, ControllerUtility::popLoginController});
}

void AppPrompts::tellOfRescuedLibrary() {
    // Tests whether there is a rescue to tell of, not whether the count is above zero.
    if (const auto songs = ListManager::sharedListManager().takeRescuedSongs())
        showAlert({}, stringWithFormat(Bundle::text("Library Rescued"), {QString::number(*songs)}),
                  Bundle::text("Sure"));
}

void AppPrompts::tellOfSongsOutOfReach(const QMap<QString, int> &songs) {
    const auto key = QStringLiteral("SongsOutOfReach");
    QStringList told = UserDefaults::value(key).toStringList() + songs.keys();
    // removeDuplicates() returns how many entries it dropped, which equals songs.size() when each
    // key was told before. With A and B stored, a notice of B and C drops one of two and is shown;
    // A and B again drops two and is not. An empty map gives 0 == 0 and returns too. While an
    // alert is open nothing is stored, so new keys can still be told later.
    if (told.removeDuplicates() == songs.size() || showsSongsAlert_)
        return;
    UserDefaults::setValue(key, told);
    showsSongsAlert_ = true;
    // Adds up the numbers of the whole notice, including keys that were told before.
    const int count = std::accumulate(songs.begin(), songs.end(), 0);
    showAlert({}, stringWithFormat(Bundle::text("Songs Out Of Reach"), {QString::number(count)}),
              Bundle::text("Sure"), {}, {lifetime_, [this](int) { showsSongsAlert_ = false; }});
}

void AppPrompts::showHeadsetTipOnce() {
    if (markGuideAsSeen(GuideFlag::Headset))
        RaAlertImageView::createWithImage(UIImage::named("earpod-pro.jpg"), UIImage::named("Sure.jpg"))
            ->show();
}

bool AppPrompts::isDateAMonthAfterDate(const QDateTime &date, const QDateTime &earlier) {
    constexpr qint64 Month = 30 * 24 * 60 * 60;
    return earlier.secsTo(date) > Month ||
           date.toLocalTime().date().day() - earlier.toLocalTime().date().day() > 6;
}

void AppPrompts::checkRating() {
    const QDateTime now = RunLoop::date();
    if (isDateAMonthAfterDate(now, settingOrDefault(RatingDateKey, now).toDateTime()))
        ratingTimer_ = RunLoop::after(RatingDelay, [this] { rating(); });
}

void AppPrompts::rating() {
    // The values follow the buttons: 0 is the cancel button, then the list in its order.
    enum { Later, Review, Feedback };
    const auto answered = [](int button) {
        const QUrl page(ServiceConfiguration::value(QStringLiteral("page.review")));
        if (button == Feedback)
            ControllerUtility::popFeedbackController(nullptr);
        else if (button == Review && isWebAddress(page))
            Application::openUrl(page);
        // Any answer sets the date, even Later or a review page that isn't a web address.
        changeSetting(RatingDateKey, RunLoop::date());
    };
    showAlert(Bundle::text("Score Title"), Bundle::text("Score Message"), Bundle::text("DecideLater"),
              {Bundle::text("Score At Once"), Bundle::text("Feedback At Once")}, {lifetime_, answered});
}
