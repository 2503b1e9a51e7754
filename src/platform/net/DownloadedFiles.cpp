/*
 * Moves, copies and removes downloaded files on the network's thread, so that each step follows
 * the writes queued before it; results go back to the main thread. A move keeps the older file
 * under a second name until its receiver has been told.
 */
#include "platform/net/DownloadedFiles.h"

#include "platform/core/AtomicFile.h"
#include "platform/core/RunLoop.h"
#include "platform/net/HttpNetwork.h"

#include <QFile>
#include <unistd.h>

namespace {

QString olderFileOf(const QString &place) {
    return QString(place).append(DownloadedFiles::OlderEnding);
}

// Settles a move that was cut short: if the place is filled, the older file is superfluous, else
// it returns there.
void endMove(const QString &place) {
    if (const QString older = olderFileOf(place); QFile::exists(place))
        QFile::remove(older);
    else
        renameOver(older, place);
}

void tell(const Deferred<const QString &> &moved, bool isMoved, const QString &place) {
    RunLoop::onMain({Unowned, [=] { moved(isMoved ? place : QString()); }});
}

} // namespace

void DownloadedFiles::remove(const QString &path) {
    HttpNetwork::run([path](HttpConnections &) { QFile::remove(path); });
}

void DownloadedFiles::detach(const QString &path) {
    HttpNetwork::run([path](HttpConnections &) {
        constexpr qint64 Piece = 1 << 20;
        QFile old(path), fresh(path);
        // The file is opened before its name is removed, so its content stays readable while
        // another program's late writes go to the nameless one. A file of 2.5 MiB is copied in
        // three pieces.
        if (old.open(QFile::ReadOnly) && QFile::remove(path) && fresh.open(QFile::WriteOnly))
            for (QByteArray bytes; !(bytes = old.read(Piece)).isEmpty() && fresh.write(bytes) > 0;)
                ;
    });
}

void DownloadedFiles::move(const QString &from, const QString &to, Deferred<const QString &> moved) {
    HttpNetwork::run([=](HttpConnections &) {
        const QString older = olderFileOf(to);
        // Also frees the second name, which link() wouldn't overwrite.
        endMove(to); // a former one
        // With a link the place is never empty, even if the program is killed before the next
        // step.
        if (link(QFile::encodeName(to).constData(), QFile::encodeName(older).constData()) != 0)
            renameOver(to, older); // FAT has no links
        const bool isMoved = renameOver(from, to);
        if (!isMoved)
            renameOver(older, to);
        tell(moved, isMoved, to);
        // Queued behind the answer, so a takeBack() called from within that comes before this
        // removal. Called later, it would find no older file and remove the new one.
        RunLoop::onMain({Unowned, [older] { remove(older); }});
    });
}

void DownloadedFiles::takeBack(const QString &place) {
    HttpNetwork::run([=](HttpConnections &) {
        if (const QString older = olderFileOf(place); QFile::exists(older))
            renameOver(older, place);
        else
            QFile::remove(place);
    });
}

void DownloadedFiles::endMoveOfKilledProgram(const QString &place) {
    HttpNetwork::run([=](HttpConnections &) { endMove(place); });
}

void DownloadedFiles::moveToFreePlace(const QString &from, const QString &to,
                                      std::function<QString(int number)> otherPlace,
                                      Deferred<const QString &> moved) {
    HttpNetwork::run([=](HttpConnections &) {
        QString place = to;
        // Ends only if the function comes to a free name at some point.
        for (int number = 2; QFile::exists(place); ++number)
            place = otherPlace(number);
        // QFile::rename doesn't overwrite, so a file that appears there meanwhile makes the move
        // fail.
        tell(moved, QFile::rename(from, place), place);
    });
}
