/*
 * Fetches a small XML answer from the update service and decides whether to offer a new version.
 * Automatic checks pass a gate of occasion and date first, while manual ones skip it and replace a
 * request that is still running. A readable answer is parsed, the check's date and version are
 * stored, and a prompt may follow. The stored dates and version, the single running request and
 * the single open prompt are what keep the user from being asked repeatedly.
 */
#include "shell/settings/ClientUpdate.h"

#include "foundation/network/GeneralParameter.h"
#include "foundation/statistics/collectors/UpdateStatCollector.h"
#include "foundation/storage/SettingsDictionary.h"
#include "foundation/text/Format.h"
#include "lyrics/LyricUtils.h"
#include "online/ServiceAddress.h"
#include "pictures/PictureUtil.h"
#include "platform/core/Bundle.h"
#include "platform/core/RunLoop.h"
#include "platform/core/UserDefaults.h"
#include "platform/net/HttpRequest.h"
#include "platform/ui/window/Application.h"
#include "ui-kit/alerts/RaUIAlertViewController.h"
#include "ui-kit/alerts/ViewQueue.h"

#include <QXmlStreamReader>

namespace {

constexpr char LastUpdateCheckKey[] = "LastCheckUpdateDate";
constexpr char LastUpdateVersionKey[] = "LastUpdatePromptVersion";
constexpr char LastUpdatePromptKey[] = "LastPromptUpdateDate";

// A date in the future counts like one in the past: the clock may have been set back.
bool storedDateIsOlderThan(const char *key, std::chrono::seconds span) {
    // A missing or unreadable date counts as old, so the very first check goes ahead. With a span
    // of one day, 86400 seconds, a date 90000 seconds away in either direction is old and one
    // 80000 seconds away is not.
    const auto date = sharedSettingsDictionary()->value(key).toDateTime();
    return !date.isValid() || std::abs(date.secsTo(RunLoop::date())) > span.count();
}

// Reached only with an answer that could be parsed. A failed request leaves the old date in place,
// so the next automatic check is not held back by it.
void doSaveUpdateInfo(const QString &version) {
    changeSetting(LastUpdateCheckKey, RunLoop::date());
    changeSetting(LastUpdateVersionKey, version);
}

} // namespace

// Reads the elements in one pass. The reader also reports its end on malformed input, so the loop
// stops there and the error check at the bottom discards what was gathered until then.
std::optional<ClientUpdateInfo> ClientUpdateInfo::parse(const QByteArray &xml) {
    ClientUpdateInfo info;
    bool isAnswer = false; // else it is some page of a proxy's, for instance
    bool isInVersion = false;
    QXmlStreamReader reader(xml);
    // Names are then compared as they are written, and a prefix without a declaration is no error.
    reader.setNamespaceProcessing(false);
    while (!reader.atEnd()) {
        reader.readNext();
        const auto name = reader.qualifiedName();
        // Text can arrive in several pieces, so it is appended. Text of elements nested inside the
        // version element is taken as well.
        if (reader.isCharacters() && isInVersion) {
            info.updateDescription += reader.text();
        } else if (reader.isEndElement() && name == u"raupdateinfo") {
            isInVersion = false;
        } else if (!reader.isStartElement()) {
            continue;
        } else if (name == u"orvan_update") {
            isAnswer = true;
            info.needUpdate = reader.attributes().value("needupdate") == u"1";
        } else if (name == u"updateurl") {
            info.url = reader.attributes().value("url").toString();
        } else if (name == u"raupdateinfo") {
            // If the element occurs more than once, the last one counts: its version replaces the
            // earlier one and the description starts empty again.
            isInVersion = true;
            info.newestVersion = reader.attributes().value("ver").toString();
            info.updateDescription.clear();
        }
    }
    // A well-formed document without the expected element gives nothing, just as a broken one
    // does.
    return isAnswer && !reader.hasError() ? std::optional(info) : std::nullopt;
}

ClientUpdate::~ClientUpdate() {
    if (httpRequest_)
        httpRequest_->cancel();
}

// A request that is already running is left alone, even if the date would allow another.
void ClientUpdate::checkClientUpdate(Occasion occasion) {
    if (!httpRequest_ && doCheckNeedClientUpdate(occasion))
        doGetUpdateInfoFromRaServer(false);
}

// The running request may be an automatic one, which would end silently; a new one is started so
// that its outcome is shown.
void ClientUpdate::manualCheckClientUpdate() {
    if (httpRequest_)
        httpRequest_->cancel();
    doGetUpdateInfoFromRaServer(true);
}

bool ClientUpdate::doCheckNeedClientUpdate(Occasion occasion) {
    // At start-up the check is left out when lyrics and pictures are both set not to download by
    // themselves. A lyric search goes by the date alone.
    if (occasion == Occasion::StartUp && LyricUtils::AutoDownload.mode() == DownloadMode::Off &&
        PictureUtil::AutoDownload.mode() == DownloadMode::Off)
        return false;
    return storedDateIsOlderThan(LastUpdateCheckKey, std::chrono::days(1));
}

void ClientUpdate::doGetUpdateInfoFromRaServer(bool isManual) {
    if (!ServiceAddress::isSet(Service::Update))
        return;
    httpRequest_ = HttpRequest::create(
        ServiceAddress::url(Service::Update, "/u",
                            Query()
                                .add("locale", UserDefaults::value("AppleLocale").toString())
                                .add("lang", UserDefaults::value("AppleLanguages").toStringList().value(0))
                                .addCommonParameters()));
    const auto finish = [this, isManual](HttpRequest &request) {
        // The member is emptied first, so a new check can begin from here on, and the local
        // pointer keeps the request alive while its answer is read.
        const auto kept = std::exchange(httpRequest_, nullptr);
        const auto info =
            request.answer().status == 200 ? ClientUpdateInfo::parse(request.answer().body) : std::nullopt;
        if (info)
            doParseUpdateInfo(*info, isManual);
        else if (isManual)
            showAlert({}, Bundle::text("Update Check Failed"), Bundle::text("Ok"));
    };
    // Success and failure share one handler, which tells them apart by the status and by whether
    // the body can be parsed.
    httpRequest_->finished = httpRequest_->failed = {lifetime_, finish};
    // The handler empties the member, so a local copy holds the request meanwhile. If it cannot be
    // started, the handler is called by hand; otherwise the member would stay set and block later
    // automatic checks.
    if (const auto request = httpRequest_; !request->start())
        finish(*request);
}

void ClientUpdate::doParseUpdateInfo(const ClientUpdateInfo &info, bool isManual) {
    if (info.needUpdate) {
        // Must be read before the next line, which overwrites the stored version with this one.
        const bool isNew = sharedSettingsDictionary()->value(LastUpdateVersionKey) != info.newestVersion;
        doSaveUpdateInfo(info.newestVersion);
        // A version already stored is offered again only when more than a week has passed since
        // the last prompt; a different version or a manual check does not wait.
        if (isManual || isNew || storedDateIsOlderThan(LastUpdatePromptKey, std::chrono::weeks(1)))
            doTellUserResult(info);
        return;
    }
    // With nothing newer to offer, the client's own build number is stored, so a later offer of
    // another version counts as new.
    doSaveUpdateInfo(GeneralParameter::sharedParameter().orvanBuildNumber());
    if (isManual) {
        UpdateStatCollector::updateDialgShown();
        showAlert({}, Bundle::text("No_Update"), Bundle::text("Ok"));
    }
}

// Only one prompt exists at a time. The early return comes before the statistics and the prompt
// date, so an offer that was not shown does not postpone the next one.
void ClientUpdate::doTellUserResult(const ClientUpdateInfo &info) {
    if (!prompt_.expired())
        return;
    UpdateStatCollector::updateDialgShown();
    changeSetting(LastUpdatePromptKey, RunLoop::date());
    const auto alert = make<RaUIAlertViewController>(
        {}, stringWithFormat(Bundle::text("UpdateToWhichVersion"), {info.newestVersion}),
        info.updateDescription.trimmed(), Bundle::text("DecideLater"), QStringList{Bundle::text("Update")});
    alert->setMessageAlignment(Alignment::Left);
    alert->onButton(lifetime_, [this, link = ServiceAddress::fromReply(info.url)](int button) {
        // Whichever button was pressed, the prompt is forgotten first, so that a later offer is
        // not taken for a second one.
        if (const auto answered = std::exchange(prompt_, {}).lock())
            ViewQueue::sharedViewQueue().removeAlertView(*answered);
        // Button 1 is the one entry of the list of other buttons, "Update"; anything else counts
        // as putting it off.
        if (button != 1)
            return UpdateStatCollector::cancelButtonClicked();
        UpdateStatCollector::updateButtonClicked();
        Application::openUrl(link);
    });
    prompt_ = alert;
    ViewQueue::sharedViewQueue().addAlertView(alert);
}
