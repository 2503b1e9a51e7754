#pragma once

#include "web/PageView.h"

#include <array>

// What a page looks like, drawn into two pictures in the player's memory by turns.
class PagePicture {
public:
    explicit PagePicture(PageView &view) : view_(view) {}

    void fit(int width, int height, double scale, const std::string &memory);
    void shown(); // the last one, by the player
    [[nodiscard]] bool isUnseen() const { return unseenLooks_ > 1; }
    void drawAgain() { gtk_widget_queue_draw_area(view_.widget(), 0, 0, 1, 1); }
    void look();                  // whether anybody still sees it
    void outdate(cairo_t *cairo); // the engine has something new there
    void showAgain();             // and everything that it had forgotten

private:
    struct Picture {
        Owned<cairo_surface_t> surface;
        Owned<cairo_region_t> outdated;
    };

    void setSeen(bool isSeen);
    void draw();

    PageView &view_;
    std::shared_ptr<void> memory_;    // of the pictures
    std::array<Picture, 2> pictures_; // the player shows one while the other is drawn
    std::size_t next_ = 0;
    bool isShown_ = true;  // the last one
    bool isBlank_ = false; // the engine has nothing of it
    int unseenLooks_ = 0;  // at the pages, while one waits to be shown
};
