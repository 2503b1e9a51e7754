#include "platform/ui/web/PageFile.h"

#include "platform/net/DownloadedFiles.h"

PageFile::PageFile(int number)
    : program_({lifetime_, [this](const QStringList &words) { hear(words); }}, number) {}

// The engine may still write for a moment.
PageFile::~PageFile() {
    if (answer_.fileSize < 0 && !path_.isNull())
        DownloadedFiles::detach(path_);
}

void PageFile::writeTo(const QString &path, Deferred<const HttpRequest::Answer &> heard) {
    path_ = path;
    heard_ = std::move(heard);
    program_.tell({QStringLiteral("write"), path});
}

// What comes, the status, the bytes, how many there will be, and by which words their version is known.
void PageFile::hear(const QStringList &words) {
    constexpr int Refusing = 400; // and above
    const auto &news = words.first();
    if (words.size() > 1) // else the engine has gone
        answer_ = {.status = words[1].toInt(),
                   .headers = {{"ETag", words.value(4).toUtf8()}, {"Last-Modified", words.value(5).toUtf8()}},
                   .contentLength = words.value(3).toLongLong(),
                   .bytesRead = words.value(2).toLongLong()};
    if (news != u"comes")
        answer_.fileSize = answer_.bytesRead;
    if (answer_.status >= Refusing)
        answer_.error = HttpError::NotDownloaded;
    else if (news == u"unwritten")
        answer_.error = HttpError::File;
    else if (news != u"comes" && news != u"whole")
        answer_.error = HttpError::Connection;
    heard_(answer_);
}
