#pragma once

#include "web/PageFile.h"
#include "web/PageScript.h"
#include "web/Words.h"

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <webkit2/webkit2.h>

struct Freed {
    void operator()(gpointer object) const { g_object_unref(object); }
    void operator()(cairo_surface_t *surface) const { cairo_surface_destroy(surface); }
    void operator()(cairo_region_t *region) const { cairo_region_destroy(region); }
};
template <class Object>
using Owned = std::unique_ptr<Object, Freed>;

// Calls the function with what the signal brings, and its owner last.
template <class Owner, class Function>
void on(gpointer object, const char *signal, Owner *owner, Function function) {
    g_signal_connect(object, signal, G_CALLBACK(+function), owner);
}

struct PageEngine {
    WebKitWebContext *context;
    WebKitUserContentFilter *noNetwork; // lets nothing be loaded
    std::string folder;
    std::map<std::string, std::unique_ptr<PageFile>> files{}; // by the player's numbers
    int lastFile = 0;                                         // pages have those above
};

// The engine's view of one page, in a window that nobody sees. All that belongs to the page reaches its
// script and the player through it.
class PageView {
public:
    PageView(std::string number, PageEngine &engine);
    ~PageView();
    PageView(const PageView &) = delete;
    PageView &operator=(const PageView &) = delete;

    [[nodiscard]] WebKitWebView *web() const { return web_; }
    [[nodiscard]] GtkWidget *widget() const { return GTK_WIDGET(web_); }
    [[nodiscard]] GtkWidget *window() const { return window_; }
    [[nodiscard]] WebKitUserContentManager *content() const { return content_.get(); }
    [[nodiscard]] double zoom() const {
        return webkit_web_view_get_zoom_level(web_);
    } // pixels a unit of scripts

    [[nodiscard]] const std::string &number() const { return number_; } // by which the player knows it
    void say(const std::string &news, Words words = {}) const;          // to the player
    void setMayUseNetwork(bool may);
    [[nodiscard]] bool mayUseNetwork() const { return mayUseNetwork_; }
    // To each page; without a world, among the page's own.
    void addScript(const char *text, WebKitUserContentInjectedFrames frames, const char *world = PageWorld);
    // Waits for what it promises, too. The former page doesn't answer any more.
    void run(
        const std::string &script, std::function<void(const std::string &answer)> then = [](auto &) {});
    void whenTaken(std::function<void()> then); // all that was sent to the page
    void forgetAnswers();

    static void refuseWindows(gpointer view); // that the engine would open on the desktop

    PageEngine &engine() const { return engine_; }
    bool isThere = false; // a page, since its process has started
    std::string address;  // of that page

private:
    const std::string number_;
    PageEngine &engine_;
    GtkWidget *const window_ = gtk_offscreen_window_new();
    const Owned<WebKitUserContentManager> content_{webkit_user_content_manager_new()};
    Owned<GCancellable> life_{g_cancellable_new()}; // of the page
    WebKitWebView *web_ = nullptr;
    bool mayUseNetwork_ = true;
};
