#include "platform/net/Inflate.h"

#include <QScopeGuard>
#include <array>
#include <zlib.h>

std::optional<QByteArray> inflated(const QByteArray &gzip, qint64 mostBytes) {
    constexpr int OfGzip = 16 + MAX_WBITS;
    z_stream stream{};
    if (inflateInit2(&stream, OfGzip) != Z_OK)
        return std::nullopt;
    const auto ending = qScopeGuard([&] { inflateEnd(&stream); });
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(gzip.data()));
    stream.avail_in = static_cast<uInt>(gzip.size());

    QByteArray whole;
    std::array<char, 65536> block;
    int state = Z_OK;
    while (state == Z_OK && whole.size() <= mostBytes) {
        stream.next_out = reinterpret_cast<Bytef *>(block.data());
        stream.avail_out = block.size();
        state = inflate(&stream, Z_NO_FLUSH);
        whole.append(block.data(), static_cast<qsizetype>(block.size() - stream.avail_out));
    }
    return state == Z_STREAM_END && whole.size() <= mostBytes ? std::optional(whole) : std::nullopt;
}
