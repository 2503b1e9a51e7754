#pragma once

#include <QFile>

class HttpAnswerReader;
struct HttpQuestion;

// The file of a download: it grows in a temporary one and is moved to its place at the end.
class HttpDownload {
public:
    HttpDownload(const QString &destination, const QString &temporaryFile)
        : destination_(destination), file_(temporaryFile) {}

    // Asks for what the temporary file doesn't hold yet.
    void ask(HttpQuestion &question);
    qint64 partialSize() const { return partialSize_; }

    // By the answer's head: whether it brings the file, or has to be asked again for the whole.
    enum class Answer { File, NoFile, AskAgain, Failed };
    Answer begin(const HttpAnswerReader &answer);
    bool write(const QByteArray &bytes);
    void pause() { file_.close(); }
    void discard() { file_.remove(); }
    void discardIfEmpty();
    bool finish();

    // What the temporary file holds.
    qint64 size() const { return file_.size(); }

    QString errorText() const { return file_.errorString(); }

private:
    Answer open(QFile::OpenMode mode);

    const QString destination_;
    QFile file_;
    qint64 partialSize_ = 0;
    bool complete_ = false;
};
