/*
 * Checks that HttpDialer gets past addresses that stay silent or refuse, and reports nobody when
 * none is left. The loopback network supplies all three kinds of address on one port, and the
 * result comes through a callback while the main loop runs.
 */
#include "platform/net/HttpDialer.h"

#include "platform/core/RunLoop.h"
#include "support/LocalServer.h"

#include <QTcpSocket>
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

// An address at which nobody answers, nor refuses: its queue is full.
class SilentAddress {
public:
    explicit SilentAddress(int port) {
        sockaddr_in at{};
        at.sin_family = AF_INET;
        at.sin_port = htons(static_cast<std::uint16_t>(port));
        inet_pton(AF_INET, address, &at.sin_addr);
        for (auto &one : sockets_)
            one = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        EXPECT_EQ(::bind(sockets_[0], reinterpret_cast<sockaddr *>(&at), sizeof at), 0);
        // With a backlog of 0 the queue holds next to nothing, and as nobody accepts, the three
        // callers below fill it. A further connection then gets no reply.
        EXPECT_EQ(::listen(sockets_[0], 0), 0);
        // The sockets do not block, so connect() returns at once, and its result says nothing
        // useful yet.
        for (std::size_t caller = 1; caller < sockets_.size(); ++caller)
            std::ignore = ::connect(sockets_[caller], reinterpret_cast<sockaddr *>(&at), sizeof at);
    }
    ~SilentAddress() {
        for (const int one : sockets_)
            ::close(one);
    }

    static constexpr auto address = "127.0.0.9";

private:
    std::array<int, 4> sockets_{};
};

TEST(HttpDialer, TakesTheAddressThatAnswers) {
    LocalServer server;
    // The port must be the server's, because the dialer tries each address with the one port of
    // its route.
    const SilentAddress silent(server.port());
    const struct {
        QStringList addresses;
        QString taken;
    } cases[] = {{{silent.address, "127.0.0.1"}, "127.0.0.1"},
                 {{"127.0.0.8", "127.0.0.1"}, "127.0.0.1"}, // refuses
                 {{"127.0.0.8", "127.0.0.7"}, "nobody"},
                 {{}, "nobody"}};
    for (const auto &[addresses, taken] : cases) {
        // The text starts out null, which marks that done has not been called; "nobody" is an
        // answer too.
        QString told;
        const auto done = [&](QTcpSocket *socket, const HttpDialer::Problem &) {
            told = socket ? socket->peerAddress().toString() : QStringLiteral("nobody");
            if (socket)
                socket->deleteLater();
        };
        auto *dialer =
            new HttpDialer(HttpRoute(QUrl(QString::fromStdString(server.url("/")))), done, nullptr);
        dialer->tryAddresses(addresses);
        EXPECT_TRUE(RunLoop::runUntil([&] { return !told.isNull(); }));
        EXPECT_EQ(told, taken);
        dialer->giveUp();
    }
}

} // namespace
