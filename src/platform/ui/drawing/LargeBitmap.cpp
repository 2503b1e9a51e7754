/*
 * Gives QImage memory aligned to huge pages, with std::free as the cleanup for when its last copy
 * goes.
 */
#include "platform/ui/drawing/LargeBitmap.h"

#include <cstdlib>
#include <sys/mman.h>

QImage largeBitmap(QSize size, QImage::Format format) {
    constexpr std::size_t HugePage = 2 * 1024 * 1024;
    const auto line = 4 * static_cast<std::size_t>(size.width());
    // Rounded up: 1000 x 1000 pixels are 4,000,000 bytes, so 2 pages. A single page isn't worth it
    // and gets QImage's own memory.
    const auto pages = (line * static_cast<std::size_t>(size.height()) + HugePage - 1) / HugePage;
    void *memory = pages > 1 ? std::aligned_alloc(HugePage, pages * HugePage) : nullptr;
    if (!memory)
        return {size, format};
    madvise(memory, pages * HugePage, MADV_HUGEPAGE);
    return {static_cast<uchar *>(memory),
            size.width(),
            size.height(),
            static_cast<qsizetype>(line),
            format,
            std::free,
            memory};
}
