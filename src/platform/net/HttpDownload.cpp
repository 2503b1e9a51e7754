/*
 * Continues a download where its temporary file stops. ask() notes the file's size and requests
 * the rest, and begin() compares the answer with that size, so ask() has to come first. After that
 * write() adds bytes, and finish() moves the file to its destination.
 */
#include "platform/net/HttpDownload.h"

#include "platform/core/AtomicFile.h"
#include "platform/net/HttpExchange.h"

#include <QDir>
#include <QFileInfo>

void HttpDownload::ask(HttpQuestion &question) {
    // The range counts bytes of the file itself, not of a compressed form.
    question.headers["Accept-Encoding"] = "identity";
    partialSize_ = QFileInfo(file_).size();
    if (partialSize_ > 0)
        question.headers["Range"] = "bytes=" + QByteArray::number(partialSize_) + '-';
}

HttpDownload::Answer HttpDownload::begin(const HttpAnswerReader &answer) {
    const int status = answer.status();
    if (status != 200 && status != 206 && status != 416)
        return Answer::NoFile;

    if (status == 200) {
        partialSize_ = 0;
        return open(QFile::WriteOnly | QFile::Truncate);
    }

    // "bytes 500-999/1000", or "bytes */1000" when nothing is left.
    const auto range = headerIn(answer.headers(), "Content-Range");
    const auto from = range.mid(range.indexOf(' ') + 1).split('-')[0];
    complete_ = status == 416 && from == "*/" + QByteArray::number(partialSize_);
    if (complete_ || (status == 206 && (range.isEmpty() || from == QByteArray::number(partialSize_))))
        return open(QFile::WriteOnly | QFile::Append);
    // Without the file the next ask() names no range, so this can't repeat endlessly.
    return partialSize_ > 0 && file_.remove() ? Answer::AskAgain : Answer::NoFile;
}

HttpDownload::Answer HttpDownload::open(QFile::OpenMode mode) {
    const bool isOpen = file_.open(mode) ||
                        (QDir().mkpath(QFileInfo(file_).path()) && file_.open(mode)); // the first one there
    return isOpen ? Answer::File : Answer::Failed;
}

bool HttpDownload::write(const QByteArray &bytes) {
    // The body of a 416 is no part of the file.
    return complete_ || file_.write(bytes) == bytes.size();
}

void HttpDownload::discardIfEmpty() {
    file_.close();
    if (file_.size() == 0)
        file_.remove();
}

bool HttpDownload::finish() {
    // close() returns no failure, and a file cut short must not reach the destination.
    if (!file_.flush())
        return false;
    file_.close();
    return renameOver(file_.fileName(), destination_);
}
