#include "web/PagePicture.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// The player's memory, and not what may have come in its place meanwhile: a file of the user has no seals.
void *mapMemory(const std::string &path, std::size_t size) {
    const int file = open(path.c_str(), O_RDWR | O_CLOEXEC);
    const int seals = fcntl(file, F_GET_SEALS);
    struct stat memory {};
    const bool isRight = seals >= 0 && (seals & F_SEAL_SHRINK) && fstat(file, &memory) == 0 &&
                         static_cast<std::size_t>(memory.st_size) == size;
    void *const pixels =
        isRight ? mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0) : MAP_FAILED;
    close(file);
    return pixels;
}

} // namespace

void PagePicture::fit(int width, int height, double scale, const std::string &memory) {
    pictures_ = {};
    const std::size_t size =
        std::size_t{4} * static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    void *const pixels = mapMemory(memory, 2 * size);
    if (pixels == MAP_FAILED)
        return;
    memory_ = {pixels, [size](void *mapped) { munmap(mapped, 2 * size); }};
    const cairo_rectangle_int_t whole{0, 0, width, height};
    auto *bytes = static_cast<unsigned char *>(pixels);
    for (auto &picture : pictures_) {
        picture.surface.reset(
            cairo_image_surface_create_for_data(bytes, CAIRO_FORMAT_RGB24, width, height, 4 * width));
        picture.outdated.reset(cairo_region_create_rectangle(&whole));
        bytes += size;
    }
    next_ = 0;
    isShown_ = true;
    webkit_web_view_set_zoom_level(view_.web(), scale);
    gtk_window_set_default_size(GTK_WINDOW(view_.window()), width, height);
    gtk_window_resize(GTK_WINDOW(view_.window()), width, height);
    gtk_widget_show(view_.window());
    gtk_widget_queue_draw(view_.window());
}

void PagePicture::shown() {
    isShown_ = true;
    unseenLooks_ = 0;
    setSeen(true);
    draw();
}

void PagePicture::look() {
    if (!isShown_ && ++unseenLooks_ > 1)
        setSeen(false);
}

// What nobody sees doesn't move, and its scripts run but once a second. The engine forgets what it has drawn
// of it: until it has that again, the player goes on with the last picture.
void PagePicture::setSeen(bool isSeen) {
    if (!memory_ || isSeen == static_cast<bool>(gtk_widget_get_visible(view_.window())))
        return;
    gtk_widget_set_visible(view_.window(), isSeen);
    isBlank_ = view_.isThere;
    if (isSeen)
        view_.run("requestAnimationFrame(() => requestAnimationFrame(() => tell('drawn', '')))");
}

void PagePicture::showAgain() {
    isBlank_ = false;
    draw();
}

void PagePicture::outdate(cairo_t *cairo) {
    GdkRectangle area;
    if (!gdk_cairo_get_clip_rectangle(cairo, &area))
        return;
    for (const auto &picture : pictures_)
        if (picture.outdated)
            cairo_region_union_rectangle(picture.outdated.get(), &area);
    draw();
}

// Only when the last picture is shown: a slow player slows the page, and not itself.
void PagePicture::draw() {
    const auto &[surface, outdated] = pictures_.at(next_);
    if (isBlank_ || !isShown_ || !surface || cairo_region_is_empty(outdated.get()))
        return;
    auto *cairo = cairo_create(surface.get());
    gdk_cairo_region(cairo, outdated.get());
    cairo_clip(cairo);
    cairo_set_source_rgb(cairo, 1, 1, 1); // where the engine has nothing yet
    cairo_paint(cairo);
    GTK_WIDGET_GET_CLASS(view_.web())->draw(view_.widget(), cairo);
    cairo_destroy(cairo);
    cairo_surface_flush(surface.get());
    cairo_region_subtract(outdated.get(), outdated.get());
    isShown_ = false;
    view_.say("picture", {std::to_string(next_), std::to_string(cairo_image_surface_get_width(surface.get())),
                          std::to_string(cairo_image_surface_get_height(surface.get()))});
    next_ = 1 - next_;
}
