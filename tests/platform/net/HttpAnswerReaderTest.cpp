/*
 * Feeds written-out HTTP answers to HttpAnswerReader and compares status, body and manner of
 * ending with one line of text. The same answer is read in one piece and byte by byte, so the
 * result must not depend on where the network splits it.
 */
#include "platform/net/HttpAnswerReader.h"

#include <gtest/gtest.h>

namespace {

// What an answer says, and how it ends.
std::string read(const QByteArray &method, const QByteArray &answer, qsizetype pieceSize) {
    HttpAnswerReader reader(method);
    QByteArray body;
    // The last piece may be shorter than the others, hence the min().
    for (qsizetype at = 0; at < answer.size(); at += pieceSize)
        body += reader.read(QByteArrayView(answer).sliced(at).first(std::min(pieceSize, answer.size() - at)));
    // The order of the questions matters: damage outranks all else, and whether the connection is
    // kept is asked last, once the answer is known to be complete.
    return std::to_string(reader.status()) + " " + body.toStdString() +
           (reader.isDamaged()            ? " damaged"
            : reader.endsWithConnection() ? " until the connection ends"
            : !reader.isComplete()        ? " and more"
            : reader.keepsConnection()    ? ""
                                          : " closed");
}

} // namespace

TEST(HttpAnswerReader, takesApartWhatServersSay) {
    // The odd capital checks that the coding's name is read without regard to case.
    const QByteArray chunked = "HTTP/1.1 200 OK\r\ntransfer-encoding: Chunked\r\n\r\n";
    // Chunk sizes are hexadecimal, so "A" announces ten bytes. A surplus byte, as in "abcd" with a
    // length of 3, is left out of the body and the connection is not kept.
    const struct {
        QByteArray answer;
        const char *meaning;
        // Rows that name no method are answers to GET; the HEAD row announces three bytes and is
        // complete without them.
        QByteArray method = "GET";
    } cases[] = {
        {"HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nabc", "200 abc"},
        {"HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nab", "200 ab and more"},
        {"HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nabcd", "200 abc closed"},
        {"HTTP/1.1 200 OK\r\nContent-Length: 3\r\nConnection: close\r\n\r\nabc", "200 abc closed"},
        {"HTTP/1.0 200 OK\r\nContent-Length: 3\r\n\r\nabc", "200 abc closed"},
        {"HTTP/1.1 200\nContent-Length:3\n\nabc", "200 abc"},
        {"HTTP/1.1 200 OK\r\nContent-Length:\r\n 3\r\n\r\nabc", "200 abc"},
        {"HTTP/1.1 200 OK\r\n\r\nabc", "200 abc until the connection ends"},
        {"HTTP/1.1 200 OK\r\nContent-Length: -3\r\n\r\nabc", "200 abc until the connection ends"},
        {"HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\n", "200 ", "HEAD"},
        {"HTTP/1.1 304 Same\r\nContent-Length: 3\r\n\r\n", "304 "},
        {"HTTP/1.1 100 Continue\r\n\r\nHTTP/1.1 404 No\r\nContent-Length: 0\r\n\r\n", "404 "},
        {chunked + "2;a=b\r\nab\r\nA\r\n0123456789\r\n0\r\nX: y\r\n\r\n", "200 ab0123456789"},
        {chunked + "2\r\nab\r\n", "200 ab and more"},
        {chunked + "2\r\nabc\r\n0\r\n\r\n", "200 ab damaged"},
        {chunked + "x\r\n", "200  damaged"},
        {chunked + "-2\r\n", "200  damaged"},
        {"HTTP/1.1 101 Other\r\n\r\n", "101  damaged"},
        {"<html>\r\n", "0  damaged"},
    };
    for (const auto &[answer, meaning, method] : cases)
        for (const qsizetype pieceSize : {answer.size(), qsizetype(1)})
            EXPECT_EQ(read(method, answer, pieceSize), meaning) << answer.constData();
}
