#include "platform/ui/drawing/LargeBitmap.h"

#include "platform/core/RunLoop.h"

#include <QCoreApplication>
#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <sys/mman.h>
#include <vector>

namespace {

constexpr std::size_t HugePage = 2 * 1024 * 1024;
constexpr std::size_t MostSpares = 2; // for a screen that goes and one that comes
constexpr Milliseconds SpareTime{10'000};

struct Block {
    void *memory;
    std::size_t pages;
};

// Screens often slide soon after one another, and even a huge page takes its time to map.
struct Spares {
    std::mutex lock; // guards what follows
    std::vector<Block> blocks;
    Timer end;

    void dropAll() {
        for (const auto &block : std::exchange(blocks, {}))
            std::free(block.memory);
    }
};

Spares &spares() {
    static auto &all = *new Spares; // bitmaps may outlive what is static
    return all;
}

void release(void *info) {
    const std::unique_ptr<Block> block(static_cast<Block *>(info));
    auto &all = spares();
    const std::lock_guard guard(all.lock);
    if (!QCoreApplication::instance() || all.blocks.size() >= MostSpares)
        return std::free(block->memory);
    all.blocks.push_back(*block);
    all.end = RunLoop::after(SpareTime, [&all] {
        const std::lock_guard late(all.lock);
        all.dropAll();
    });
}

Block blockOf(std::size_t pages) {
    auto &all = spares();
    const std::lock_guard guard(all.lock);
    const auto known = std::ranges::find(all.blocks, pages, &Block::pages);
    if (known != all.blocks.end()) {
        const auto block = *known;
        all.blocks.erase(known);
        return block;
    }
    all.dropAll(); // the window has another size now
    void *memory = std::aligned_alloc(HugePage, pages * HugePage);
    if (memory)
        madvise(memory, pages * HugePage, MADV_HUGEPAGE);
    return {memory, pages};
}

} // namespace

QImage largeBitmap(QSize size, QImage::Format format) {
    const auto line = 4 * static_cast<std::size_t>(size.width());
    const auto pages = (line * static_cast<std::size_t>(size.height()) + HugePage - 1) / HugePage;
    const auto block = pages > 1 ? blockOf(pages) : Block{};
    if (!block.memory)
        return {size, format};
    return {static_cast<uchar *>(block.memory),
            size.width(),
            size.height(),
            static_cast<qsizetype>(line),
            format,
            release,
            new Block(block)};
}
