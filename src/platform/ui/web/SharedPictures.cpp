/*
 * Makes a sealed file in memory, maps it for reading and wraps each half as a QImage without
 * copying, while another program reaches the same memory by its path.
 */
#include "platform/ui/web/SharedPictures.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

struct SharedPictures::Memory {
    // The size must be set before the seals forbid it. If a step fails, pixels stays MAP_FAILED
    // and picture returns a null image.
    explicit Memory(qsizetype bytes) : size(static_cast<std::size_t>(bytes)) {
        // Nobody can take any of it away again while we read.
        if (ftruncate(file, bytes) == 0 && fcntl(file, F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW) == 0)
            pixels = mmap(nullptr, size, PROT_READ, MAP_SHARED, file, 0);
    }
    ~Memory() {
        if (pixels != MAP_FAILED)
            munmap(pixels, size);
        close(file);
    }
    Memory(const Memory &) = delete;
    Memory &operator=(const Memory &) = delete;

    const int file = memfd_create("web page", MFD_CLOEXEC | MFD_ALLOW_SEALING);
    const std::size_t size;
    void *pixels = MAP_FAILED;
};

SharedPictures::SharedPictures(QSize size)
    : size_(size), memory_(std::make_shared<Memory>(qsizetype{8} * size.width() * size.height())) {}

QString SharedPictures::path() const {
    return QStringLiteral("/proc/%1/fd/%2").arg(getpid()).arg(memory_->file);
}

// Each image holds its own shared pointer, so the mapping outlives this object if it must. At 100
// by 50 pixels, picture 1 begins at byte 20000 of 40000.
QImage SharedPictures::picture(int number) const {
    if (memory_->pixels == MAP_FAILED)
        return {};
    const qsizetype line = qsizetype{4} * size_.width();
    return {static_cast<const uchar *>(memory_->pixels) + (number == 1 ? line * size_.height() : 0),
            size_.width(),
            size_.height(),
            line,
            QImage::Format_RGB32,
            [](void *memory) { delete static_cast<std::shared_ptr<Memory> *>(memory); },
            new std::shared_ptr<Memory>(memory_)};
}
