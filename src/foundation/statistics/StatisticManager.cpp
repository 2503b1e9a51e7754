/*
 * Gathers events, merges equal ones and uploads the complete ones in batches. addEvent puts an
 * event into pending_ and may commit, which moves the complete events to posting_; the serial
 * queue then archives the rest and uploads the batch. On failure uploadEnded takes the batch back
 * into pending_, and either way it ends the commit so that another may start. lock_ guards the
 * lists and file_ the writing; where both are needed, file_ is taken first.
 */
#include "foundation/statistics/StatisticManager.h"

#include "foundation/statistics/StatisticUploader.h"
#include "foundation/storage/StorageRoots.h"
#include "platform/core/ApplicationNotices.h"
#include "platform/core/AtomicFile.h"
#include "platform/core/KeyedArchive.h"

#include <algorithm>

namespace {

constexpr std::size_t MostPending = 500;

QString archivePath() {
    return dataFolderPath() + QStringLiteral("/stat");
}

} // namespace

StatisticManager::StatisticManager() {
    loadEventCollectionFromFile();
    for (const auto &notice : {Notices::DidEnterBackground, Notices::WillTerminate})
        notices_.push_back(notice.observe([this] { archiveEvents(); }));
}

void StatisticManager::loadEventCollectionFromFile() {
    for (const auto &event : KeyedArchive::read(archivePath()).toList())
        if (const auto known = event.value<StatisticEventPtr>())
            pending_.push_back(known);
}

void StatisticManager::addEvent(const StatisticEventPtr &event) {
    if (!event)
        return;
    const std::lock_guard guard(lock_);
    keep(event);
    // A full list overrides the wait between uploads, but not an upload that is running.
    const bool isFull = pending_.size() > MostPending;
    // Cutting the list to 500 drops the newest. The minimum matters, as a plain resize would fill
    // a shorter list with null pointers.
    if (!StatisticUploader::hasService())
        pending_.resize(std::min(pending_.size(), MostPending));
    else if (commitPolicy_.canCommit() || (isFull && !commitPolicy_.commitRunning()))
        commit();
}

void StatisticManager::keep(const StatisticEventPtr &event) {
    needArchive_ = true;
    const auto equal = std::find_if(pending_.begin(), pending_.end(),
                                    [&](const StatisticEventPtr &one) { return event->isEqual(*one); });
    if (equal == pending_.end())
        pending_.push_back(event);
    else
        (*equal)->combine(*event);
}

void StatisticManager::commit() {
    commitPolicy_.startCommit();
    needArchive_ = true;
    const auto complete =
        std::stable_partition(pending_.begin(), pending_.end(),
                              [](const StatisticEventPtr &event) { return !event->isComplete(); });
    // Newest first: of an open A and complete B and C, A stays pending and C, B are posted.
    // uploadEnded goes through them backwards, so that B and C return in their old order.
    posting_.assign(std::make_reverse_iterator(pending_.end()), std::make_reverse_iterator(complete));
    pending_.erase(complete, pending_.end());
    // The caller holds lock_, which archiveEvents takes too, so this has to run on the queue.
    queue_.async([this, events = posting_] {
        archiveEvents(); // first: after a crash nobody knows whether they have arrived
        StatisticUploader::postStatistEvents(
            events, Deferred<bool>(lifetime_, [this](bool success) { uploadEnded(success); }));
    });
}

void StatisticManager::uploadEnded(bool success) {
    const std::lock_guard guard(lock_);
    if (!success) {
        std::for_each(posting_.rbegin(), posting_.rend(), [this](const auto &event) { keep(event); });
        pending_.resize(std::min(pending_.size(), MostPending));
    }
    posting_.clear();
    commitPolicy_.endCommit();
    queue_.async([this] { archiveEvents(); });
}

void StatisticManager::archiveEvents() {
    const std::lock_guard writing(file_);
    QByteArray archive;
    {
        const std::lock_guard guard(lock_);
        if (!std::exchange(needArchive_, false))
            return;
        QVariantList events;
        for (const auto &event : pending_)
            events.append(QVariant::fromValue(event));
        // Still under the lock, because combine may change the events; the file is written without
        // it, so that addEvent needn't wait.
        archive = KeyedArchive::toBytes(events);
    }
    if (!ensureDirectoryExists(dataFolderPath()) || !writeAtomically(archivePath(), archive)) {
        const std::lock_guard guard(lock_);
        // Makes the next call try again.
        needArchive_ = true;
    }
}

bool StatisticManager::commitRunning() const {
    const std::lock_guard guard(lock_);
    return commitPolicy_.commitRunning();
}
