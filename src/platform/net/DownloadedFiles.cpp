#include "platform/net/DownloadedFiles.h"

#include "platform/core/RunLoop.h"
#include "platform/net/HttpNetwork.h"

#include <QFile>
#include <cstdio>

namespace {

void tell(const Deferred<const QString &> &moved, bool isMoved, const QString &place) {
    RunLoop::onMain({Unowned, [=] { moved(isMoved ? place : QString()); }});
}

} // namespace

void DownloadedFiles::remove(const QString &path) {
    HttpNetwork::run([path](HttpConnections &) { QFile::remove(path); });
}

void DownloadedFiles::move(const QString &from, const QString &to, Deferred<const QString &> moved) {
    HttpNetwork::run([=](HttpConnections &) {
        // Unlike QFile::rename, this takes the place of an older file.
        tell(moved, std::rename(QFile::encodeName(from).constData(), QFile::encodeName(to).constData()) == 0,
             to);
    });
}

void DownloadedFiles::moveToFreePlace(const QString &from, const QString &to,
                                      std::function<QString(int number)> otherPlace,
                                      Deferred<const QString &> moved) {
    HttpNetwork::run([=](HttpConnections &) {
        QString place = to;
        for (int number = 2; QFile::exists(place); ++number)
            place = otherPlace(number);
        tell(moved, QFile::rename(from, place), place);
    });
}
