/*
 * Runs CRaHttpClient and HttpRequest against TLS servers on the loopback address, with
 * certificates made on the spot by the openssl tool. Server works in a thread of its own, so it
 * can answer while the test's thread waits inside the client. Whom the client trusts is
 * process-wide state, the default SSL configuration, so trust() has to come before the request,
 * and the fixture undoes it after the test.
 */
#include "platform/streams/ServerConnection.h"

#include "engine/http/CRaHttpClient.h"
#include "platform/net/HttpRequest.h"
#include "support/LocalServer.h"

#include <QFile>
#include <QSslConfiguration>
#include <QSslKey>
#include <QSslServer>
#include <QTemporaryDir>
#include <QThread>
#include <cstdlib>
#include <gtest/gtest.h>
#include <sys/socket.h>

using namespace std::chrono_literals;

namespace {

struct Certificate {
    QSslCertificate certificate;
    QSslKey key;
};

// host is a typed subjectAltName entry such as IP:127.0.0.1. The certificate is self-signed, so
// adding it as an authority makes it acceptable for that name. Both files vanish with the folder,
// after their contents have been read.
Certificate certificateFor(const QString &host) {
    const QTemporaryDir folder;
    const QString certificate = folder.filePath(QStringLiteral("certificate"));
    const QString key = folder.filePath(QStringLiteral("key"));
    const QString command = "openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes "
                            "-subj /CN=test -addext subjectAltName=%1 -out '%2' -keyout '%3' 2>/dev/null";
    EXPECT_EQ(std::system(qPrintable(command.arg(host, certificate, key))), 0);
    QFile keyFile(key);
    EXPECT_TRUE(keyFile.open(QFile::ReadOnly));
    return {QSslCertificate::fromPath(certificate).value(0), QSslKey(&keyFile, QSsl::Ec)};
}

// Answers every request with the same text, and ends the connection in order or cuts it.
class Server {
public:
    Server(const Certificate &own, const QByteArray &answer, bool endsInOrder = true) {
        auto *const server = new QSslServer;
        QSslConfiguration configuration;
        configuration.setLocalCertificate(own.certificate);
        configuration.setPrivateKey(own.key);
        server->setSslConfiguration(configuration);
        // The server is the context object, so this runs in thread_ once the server has moved
        // there. The captures are copies, as the constructor's arguments may be gone by then.
        QObject::connect(server, &QSslServer::pendingConnectionAvailable, server, [=] {
            auto *const client = server->nextPendingConnection();
            QObject::connect(client, &QIODevice::readyRead, client, [=] {
                // peek() leaves the bytes in place, so a request head that arrives in pieces is
                // looked at from its start again until the blank line is there.
                if (client->peek(10000).contains("\r\n\r\n")) {
                    client->readAll();
                    client->write(answer);
                    // disconnectFromHost() sends the answer and then TLS's closing notice. The
                    // other way flushes the answer and ends the stream underneath TLS, so the
                    // client sees it stop without that notice.
                    if (endsInOrder)
                        return client->disconnectFromHost();
                    client->flush();
                    ::shutdown(static_cast<int>(client->socketDescriptor()), SHUT_WR);
                }
            });
        });
        EXPECT_TRUE(server->listen(QHostAddress::LocalHost));
        url = "https://127.0.0.1:" + std::to_string(server->serverPort()) + "/";
        // An object can be moved only from the thread it lives in, and the port is read before
        // that. Deletion through finished lets the server die in its own thread.
        server->moveToThread(&thread_);
        QObject::connect(&thread_, &QThread::finished, server, &QObject::deleteLater);
        thread_.start();
    }
    ~Server() {
        thread_.quit();
        thread_.wait();
    }

    std::string url;

private:
    QThread thread_;
};

class ServerConnection : public testing::Test {
protected:
    ServerConnection() { engine::Connections.set(createServerConnection); }
    ~ServerConnection() override {
        engine::Connections.set({});
        QSslConfiguration::setDefaultConfiguration(usual);
    }
    // Starts from the usual configuration, not the current one, so a second call replaces the
    // first issuer.
    void trust(const Certificate &issuer) {
        auto configuration = usual;
        configuration.addCaCertificate(issuer.certificate);
        QSslConfiguration::setDefaultConfiguration(configuration);
    }

    const QSslConfiguration usual = QSslConfiguration::defaultConfiguration();
    CRaHttpClient client;
};

} // namespace

TEST_F(ServerConnection, bringsASongFromAServerThatProvesItsName) {
    const auto certificate = certificateFor(QStringLiteral("IP:127.0.0.1"));
    const QByteArray song(300'000, 's');
    const Server server(certificate, "HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(song.size()) +
                                         "\r\n\r\n" + song);
    trust(certificate);
    ASSERT_EQ(client.Connect(server.url, 0, [](auto) {}), RaKErrNone) << client.NetworkErrorDetail();
    QByteArray received;
    // A third of the song, so it takes several reads to get it all.
    std::vector<std::uint8_t> block(100'000);
    while (received.size() < client.ContentLength()) {
        const auto count = client.ReadBlock(block);
        ASSERT_GT(count, 0);
        received.append(reinterpret_cast<const char *>(block.data()), count);
    }
    EXPECT_TRUE(received == song);
    client.Disconnect();
}

// First the right name from an issuer that isn't trusted, then a trusted issuer with the wrong
// name. The first case needs the configuration as it is before trust(). The answers are empty
// because neither connection should get as far as a request.
TEST_F(ServerConnection, refusesWhoeverDoesNot) {
    const auto refused = [this](const Server &server) {
        EXPECT_EQ(client.Connect(server.url, 0, [](auto) {}), RaKErrNetwork);
        EXPECT_EQ(client.NetworkErrorDetail(), NotSecure);
    };
    refused(Server(certificateFor(QStringLiteral("IP:127.0.0.1")), {})); // vouches only for itself
    const auto other = certificateFor(QStringLiteral("DNS:elsewhere.example"));
    trust(other);
    refused(Server(other, {}));
}

TEST_F(ServerConnection, takesASilentServerForNoImpostor) {
    // The system completes the TCP connection for a listening socket, but nobody answers the TLS
    // greeting. That has to count as a timeout and not as NotSecure.
    QTcpServer mute;
    ASSERT_TRUE(mute.listen(QHostAddress::LocalHost));
    // httpPatience outlives the test, so it is reset below; the checks in between are EXPECTs,
    // which don't return early.
    httpPatience.connection = 100ms;
    EXPECT_EQ(client.Connect("https://127.0.0.1:" + std::to_string(mute.serverPort()), 0, [](auto) {}),
              RaKErrNetwork);
    EXPECT_EQ(client.NetworkErrorDetail(), ConnectTimedOut);
    httpPatience = {};
}

TEST_F(ServerConnection, canBeGivenUpWhileTheServerSaysNothing) {
    QTcpServer mute;
    ASSERT_TRUE(mute.listen(QHostAddress::LocalHost));
    std::thread impatient([this] {
        std::this_thread::sleep_for(50ms);
        client.Interrupt();
    });
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(client.Connect("https://127.0.0.1:" + std::to_string(mute.serverPort()), 0, [](auto) {}),
              RaKErrCancelled);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    impatient.join();
}

// Without a Content-Length the body ends where the connection does, so TLS's closing notice is
// what tells a whole answer from a cut one. The text received is kept either way.
TEST_F(ServerConnection, tellsAWholeAnswerFromOneThatWasCutOff) {
    const auto certificate = certificateFor(QStringLiteral("IP:127.0.0.1"));
    trust(certificate);
    for (const bool isWhole : {true, false}) {
        const Server server(certificate, "HTTP/1.1 200 OK\r\n\r\nsong", isWhole);
        const auto request = HttpRequest::create(QUrl(QString::fromStdString(server.url)));
        EXPECT_EQ(request->startSynchronous(), isWhole) << request->answer().errorText.toStdString();
        EXPECT_EQ(request->answer().body, "song");
    }
}

// The redirect leads from https to plain http. A request with a destination file follows it, one
// without fails, and the single entry in plain.requests() shows that the failed one never got
// there.
TEST_F(ServerConnection, onlyADownloadIsSentOnInTheClear) {
    LocalServer plain;
    plain.answer("/song", {.body = "song"});
    const auto certificate = certificateFor(QStringLiteral("IP:127.0.0.1"));
    trust(certificate);
    const Server server(certificate, "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " +
                                         QByteArray::fromStdString(plain.url("/song")) + "\r\n\r\n");
    const QTemporaryDir folder;
    for (const bool isDownload : {false, true}) {
        const auto request = HttpRequest::create(QUrl(QString::fromStdString(server.url)));
        if (isDownload) {
            request->destination = folder.filePath(QStringLiteral("song"));
            request->temporaryFile = folder.filePath(QStringLiteral("songtmp"));
        }
        EXPECT_EQ(request->startSynchronous(), isDownload);
    }
    EXPECT_EQ(plain.requests().size(), 1);
}
