#pragma once

#include "platform/net/HttpAnswerReader.h"
#include "platform/net/HttpRoute.h"

#include <QMap>

class HttpConnections;
class HttpDialer;
class QTcpSocket;

struct HttpQuestion {
    QUrl url;
    QByteArray method = "GET";
    QMap<QByteArray, QByteArray> headers = {};
    QByteArray body = {};
    bool mayGoOnInTheClear = false; // where a server sends us from https to http
};

// A question to a server and its answer, over redirects. It belongs to the network's thread, which no server
// can hold up: each event takes in what has come by then, and goes on.
class HttpExchange : public QObject {
public:
    class Listener {
    public:
        virtual void bodyMoves() = 0;                          // some more of the question's has left
        virtual void answerComes(const QByteArray &body) = 0;  // its head is there; this of the body is new
        virtual void exchangeEnds(const QString &problem) = 0; // null: the answer is complete

    protected:
        ~Listener() = default;
    };

    HttpExchange(HttpConnections &connections, HttpQuestion question, Listener &listener);

    void begin();
    void giveUp(); // the listener hears nothing more, and the exchange deletes itself

    [[nodiscard]] const HttpAnswerReader &answer() const { return *answer_; }
    [[nodiscard]] const QUrl &url() const { return question_.url; } // that answers
    // The proxy doesn't let us through to the server, without a password.
    [[nodiscard]] bool isHeldByProxy() const { return isHeldByProxy_; }

private:
    void connectToServer();
    void use(QTcpSocket *socket);
    void leaveSocket();
    void send();
    void receive();
    void keepCookies();
    [[nodiscard]] bool followsRedirect();
    void connectionEnds();
    [[nodiscard]] bool wasClosedInOrder() const;
    void end(const QString &problem);

    HttpConnections &connections_;
    HttpQuestion question_;
    Listener *listener_;
    std::optional<HttpAnswerReader> answer_;
    int redirects_ = 0;

    std::optional<HttpRoute> route_;
    HttpDialer *dialer_ = nullptr; // until there is a socket
    QTcpSocket *socket_ = nullptr;
    bool isHeldByProxy_ = false;
    bool isKept_ = false;         // from an earlier question, and nothing has come since
    bool hasCloseNotice_ = false; // by TLS
    int descriptor_ = -1;         // the socket's own closes with the connection
};
