#pragma once

#include <QFile>

class QNetworkReply;
class QNetworkRequest;

// The file of a download: it grows in a temporary one and is moved to its place at the end.
class HttpDownload {
public:
    // Without a temporary path it has a file of its own, which goes with it.
    HttpDownload(const QString &destination, const QString &temporaryFile);
    ~HttpDownload();
    HttpDownload(const HttpDownload &) = delete;
    HttpDownload &operator=(const HttpDownload &) = delete;

    // Asks for what the temporary file doesn't hold yet.
    void ask(QNetworkRequest &question);
    qint64 partialSize() const { return partialSize_; }

    // By the answer's headers: whether it brings the file, or has to be asked again for the whole.
    enum class Answer { File, NoFile, AskAgain, Failed };
    Answer begin(const QNetworkReply &reply);
    bool write(const QByteArray &bytes);
    void pause() { file_.close(); }
    bool finish();

    QString errorText() const { return file_.errorString(); }

private:
    Answer open(QFile::OpenMode mode);

    const QString destination_;
    const bool ownsTemporaryFile_;
    QFile file_;
    qint64 partialSize_ = 0;
    QByteArray validator_; // tells the server which version the file begins with
    bool complete_ = false;
};
