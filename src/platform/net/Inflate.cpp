/*
 * Unpacks gzip, zlib or headerless deflate data block by block, and gives nothing at all when it
 * is damaged, cut off or larger than mostBytes.
 */
#include "platform/net/Inflate.h"

#include <QScopeGuard>
#include <array>
#include <zlib.h>

namespace {

constexpr char GzipMark[] = "\x1f\x8b";
constexpr char ZlibMark = '\x78';

} // namespace

std::optional<QByteArray> inflated(const QByteArray &packed, qint64 mostBytes) {
    // What servers call "deflate" has a header or none.
    const bool hasHeader = packed.startsWith(GzipMark) || packed.startsWith(ZlibMark);
    // The added 32 lets zlib tell gzip from zlib by the header; the negative count below means
    // that there is none.
    constexpr int ByHeader = 32 + MAX_WBITS;
    z_stream stream{};
    if (inflateInit2(&stream, hasHeader ? ByHeader : -MAX_WBITS) != Z_OK)
        return std::nullopt;
    const auto ending = qScopeGuard([&] { inflateEnd(&stream); });
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(packed.data()));
    stream.avail_in = static_cast<uInt>(packed.size());

    QByteArray whole;
    std::array<char, 65536> block;
    while (true) {
        stream.next_out = reinterpret_cast<Bytef *>(block.data());
        stream.avail_out = block.size();
        const int state = inflate(&stream, Z_NO_FLUSH);
        whole.append(block.data(), static_cast<qsizetype>(block.size() - stream.avail_out));
        // Input that ends too soon comes out here as Z_BUF_ERROR, so the loop can't turn forever.
        if ((state != Z_OK && state != Z_STREAM_END) || whole.size() > mostBytes)
            return std::nullopt;
        if (state == Z_OK)
            continue;
        // Another may follow, as when packed files were joined.
        if (!packed.last(stream.avail_in).startsWith(GzipMark))
            return whole;
        // Keeps next_in and avail_in, so the next part is read from where this one ended.
        inflateReset(&stream);
    }
}
