/*
 * Adds up finished requests in two accounts: account_ is what the getters show, unsaved_ the part
 * that the file lacks. Each request is added to both. Loading takes the file's account and lays
 * unsaved_ on top; saving loads first, writes the sum and empties unsaved_. Where both mutexes are
 * needed, file_ is taken before lock_; the other order could deadlock. Adding a request takes
 * lock_ alone, so it needn't wait for the disk.
 */
#include "foundation/network/RaNetWorkBenchmark.h"

#include "foundation/application/RaCrantab.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/PropertyList.h"
#include "platform/core/Values.h"

#include <QFile>
#include <QUrl>
#include <algorithm>

namespace {

// The totals are of all; the requests themselves are for looking up what happened lately.
constexpr qsizetype MostRequests = 1000;

const QString RequestsKey = QStringLiteral("network");
const QString CountKey = QStringLiteral("total request count");
const QString SizeKey = QStringLiteral("total network flow");
const QString TimeKey = QStringLiteral("total network connect time");

// Worked out anew at each call, because the folder depends on the present user.
QString accountFile() {
    return userFolderPath() + QStringLiteral("/network.plist");
}

// Without what may tell of the user or the device.
QString plainAddress(const QString &url) {
    return QUrl(url).adjusted(QUrl::RemoveQuery | QUrl::RemoveFragment | QUrl::RemoveUserInfo).toString();
}

} // namespace

// The later requests go to the end and the oldest are cut from the front: 999 and 3 make 1002, so
// the first 2 go. The count isn't cut and still grows by 3.
RaNetWorkBenchmark::Account &RaNetWorkBenchmark::Account::operator+=(const Account &later) {
    requests += later.requests;
    requests.remove(0, std::max<qsizetype>(requests.size() - MostRequests, 0));
    count += later.count;
    kilobytes += later.kilobytes;
    seconds += later.seconds;
    return *this;
}

void RaNetWorkBenchmark::enableLog(bool enabled) {
    auto &scheduler = RaCrantab::shared();
    // The old jobs are cancelled even when enabling, so that a second call doesn't leave two saves
    // and two loads behind.
    scheduler.cancelCrantab(std::exchange(crantabSave_, -1));
    scheduler.cancelCrantab(std::exchange(crantabLoad_, -1));
    if (!enabled)
        return;
    crantabSave_ =
        scheduler.setCrantab([this](const QString &) { save(); }, "", RaCrantab::DidEnterBackground);
    crantabLoad_ = scheduler.setCrantab([this](const QString &) { load(); }, "", RaCrantab::DidResumeActive);
}

void RaNetWorkBenchmark::onRequestFinished(const QString &url, double seconds, double bytes) {
    QVariantMap request;
    // Without an address the entry in the list stays empty, but the request still counts in the
    // totals.
    if (!url.isNull())
        request = {{QStringLiteral("RaNetWorkBenchmarkURL"), plainAddress(url)},
                   {QStringLiteral("RaNetWorkBenchmarkTime"), seconds},
                   {QStringLiteral("RaNetWorkBenchmarkFlow"), bytes}};
    const Account one{{QVariant(request)}, 1, bytes / 1024, seconds};
    const std::lock_guard guard(lock_);
    account_ += one;
    unsaved_ += one;
}

void RaNetWorkBenchmark::reset() {
    // Held to the end, so that no save can write the old account back between the removal of the
    // file and the clearing of the totals.
    const std::lock_guard writing(file_);
    QFile::remove(accountFile());
    const std::lock_guard guard(lock_);
    account_ = {};
    unsaved_ = {};
}

RaNetWorkBenchmark::Account RaNetWorkBenchmark::stored() {
    const auto fields = PropertyList::readDictionary(accountFile());
    const auto requests = fields.value(RequestsKey).toList();
    // A file without a count is taken to hold as many requests as it lists.
    return {requests, Values::integer(fields.value(CountKey, requests.size())),
            Values::real(fields.value(SizeKey)), Values::real(fields.value(TimeKey))};
}

void RaNetWorkBenchmark::load() {
    const std::lock_guard reading(file_);
    const auto earlier = stored();
    const std::lock_guard guard(lock_);
    // Replaced, not added to, because account_ already contains what was loaded before. With 10
    // requests in the file and 3 unsaved, each load gives 13, however often it runs.
    account_ = earlier;
    account_ += unsaved_;
}

void RaNetWorkBenchmark::save() {
    load(); // another user's account, or that of an earlier run
    // Taken only after load() has returned, as load() locks the same mutex, which isn't recursive.
    const std::lock_guard writing(file_);
    Account whole;
    Account added;
    {
        const std::lock_guard guard(lock_);
        whole = account_;
        // Emptied under the same lock as the copy is made. A request that ends during the writing
        // gathers in the new unsaved_, and so is neither lost nor counted twice.
        added = std::exchange(unsaved_, {});
    }
    if (PropertyList::write(accountFile(), QVariantMap{{RequestsKey, whole.requests},
                                                       {CountKey, whole.count},
                                                       {SizeKey, whole.kilobytes},
                                                       {TimeKey, whole.seconds}}))
        return;
    const std::lock_guard guard(lock_);
    // The write failed, so the part goes back for the next save. It is older than what has come in
    // meanwhile and must stand first, or the trimming would drop the wrong requests.
    added += unsaved_;
    unsaved_ = added;
}

qint64 RaNetWorkBenchmark::requestCount() const {
    const std::lock_guard guard(lock_);
    return account_.count;
}

double RaNetWorkBenchmark::totalSize() const {
    const std::lock_guard guard(lock_);
    return account_.kilobytes;
}

double RaNetWorkBenchmark::totalTime() const {
    const std::lock_guard guard(lock_);
    return account_.seconds;
}

QString RaNetWorkBenchmark::benchmark() const {
    const std::lock_guard guard(lock_);
    // Binds by position, as the braces in stored() and onRequestFinished() do. Swapping Account's
    // two doubles would mix up size and time without an error.
    const auto &[requests, count, kilobytes, seconds] = account_;
    return QString::asprintf("\n|-----------------network-benchmark------------------\n"
                             "total url requst count [%lld], cost [%fs] and [%fk], average speed [%fk/s]\n"
                             "----------------------------------------------------|",
                             count, seconds, kilobytes, seconds > 0 ? kilobytes / seconds : 0);
}
