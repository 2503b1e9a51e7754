#pragma once

#include <QByteArray>
#include <QList>
#include <optional>

using HttpHeaders = QList<std::pair<QByteArray, QByteArray>>;

// In any case; null when missing.
[[nodiscard]] QByteArray headerIn(const HttpHeaders &headers, const QByteArray &name);

// Takes a server's answer apart while it comes in. Only a body may be of any length: an answer is damaged
// when what stands around it has no end.
class HttpAnswerReader {
public:
    explicit HttpAnswerReader(const QByteArray &method = "GET"); // that was asked with

    QByteArray read(QByteArrayView bytes); // what they bring of the body

    [[nodiscard]] bool hasHead() const { return hasHead_; } // the next three are known by then
    [[nodiscard]] int status() const { return status_; }
    [[nodiscard]] const HttpHeaders &headers() const { return headers_; }
    [[nodiscard]] std::optional<qint64> length() const { return length_; } // as the server names it

    [[nodiscard]] bool isComplete() const { return place_ == Place::End; }
    [[nodiscard]] bool isDamaged() const { return place_ == Place::Damage; }
    [[nodiscard]] bool endsWithConnection() const { return place_ == Place::EndlessBody; }
    [[nodiscard]] bool keepsConnection() const { return keepsConnection_; } // for the next question

private:
    enum class Place { Status, Headers, Body, EndlessBody, ChunkSize, Chunk, ChunkEnd, Trailer, End, Damage };

    Place afterLine(const QByteArray &whole);
    Place afterStatus(const QByteArray &line);
    Place afterHead();

    const bool hasBody_;
    Place place_ = Place::Status;
    QByteArray line_;
    qsizetype aroundBody_ = 0; // bytes since the last ones of the body
    qint64 left_ = 0;          // of the body or the chunk

    bool hasHead_ = false;
    int status_ = 0;
    HttpHeaders headers_;
    std::optional<qint64> length_;
    bool keepsConnection_ = false;
};
