#include "web/Page.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <gdk/gdkx.h>
#include <sys/prctl.h>
#include <unistd.h>
#include <utility>

// Runs and draws web pages for the player: orvan-web FOLDER, where the pages keep their own data. It ends
// with its input.

namespace {

std::map<std::string, std::unique_ptr<Page>> pages;

constexpr char Copied[] = "ORVAN_COPIED";

template <class Function>
Function *next(const char *name, Function *) {
    return reinterpret_cast<Function *>(dlsym(RTLD_NEXT, name));
}

// What the engine writes there comes to us: not every desktop keeps a clipboard under a name of ours.
std::string copied;
auto *const CopyPlace = reinterpret_cast<GtkSelectionData *>(&copied);

void tellCopied() {
    const auto page =
        std::ranges::max_element(pages, {}, [](const auto &one) { return one.second->hand().touched(); });
    if (!copied.empty() && page != pages.end())
        page->second->fields().copied(std::exchange(copied, {}));
}

// The engine would go on without its sandbox where that can't start.
bool sandboxWorks() {
    const char *trial[] = {"bwrap", "--ro-bind",     "/",    "/",    "--proc", "/proc", "--dev",
                           "/dev",  "--unshare-all", "true", nullptr};
    int status = -1;
    return g_spawn_sync(nullptr, const_cast<char **>(trial), nullptr,
                        static_cast<GSpawnFlags>(G_SPAWN_SEARCH_PATH | G_SPAWN_STDERR_TO_DEV_NULL), nullptr,
                        nullptr, nullptr, nullptr, &status, nullptr) &&
           status == 0;
}

Page *pageOf(gpointer view) {
    const auto page = std::ranges::find_if(pages, [&](const auto &one) { return one.second->shows(view); });
    return page == pages.end() ? nullptr : page->second.get();
}

// Whatever a page brings up, no window of the desktop opens: the player shows what the user should see.
void showNoWindows() {
    g_type_class_ref(GTK_TYPE_OFFSCREEN_WINDOW); // the pages' own go on
    for (const auto type : {GTK_TYPE_WINDOW, GTK_TYPE_POPOVER})
        GTK_WIDGET_CLASS(g_type_class_ref(type))->show = [](GtkWidget *) {};
}

// Not before its server has answered: then 2.52 may lose all else that is on its way.
gboolean refuseFile(WebKitDownload *download, const char *, gpointer) {
    webkit_download_cancel(download);
    return TRUE;
}

void loseDownload(WebKitDownload *download, const GError *error, gpointer) {
    if (auto *page = pageOf(webkit_download_get_web_view(download)))
        page->navigation().lose(download, error);
}

void followDownload(WebKitWebContext *, WebKitDownload *download, gpointer) {
    auto *page = pageOf(webkit_download_get_web_view(download));
    if (page && page->navigation().take(download))
        g_signal_connect(download, "failed", G_CALLBACK(loseDownload), nullptr);
    else
        g_signal_connect(download, "decide-destination", G_CALLBACK(refuseFile), nullptr);
}

// What pages keep on the disk. When it becomes too much, the engine forgets the sites that were there longest
// ago.
WebKitWebsiteDataManager *makeStorage(const std::string &localStorage, const std::string &folder) {
    constexpr double MostStored = 200e6; // bytes
    constexpr int Shares = 4;            // of it, one for each site
    g_mkdir_with_parents(folder.c_str(), 0700);
    std::error_code unknown;
    const auto disk = static_cast<double>(std::filesystem::space(folder, unknown).capacity);
    const double share = std::min(MostStored / disk, 1.0);
    auto *data = webkit_website_data_manager_new(
        "local-storage-directory", localStorage.c_str(), "base-data-directory", folder.c_str(),
        "base-cache-directory", folder.c_str(), "total-storage-ratio", share, "origin-storage-ratio",
        share / Shares, nullptr);
    webkit_website_data_manager_set_persistent_credential_storage_enabled(data, FALSE); // the user's keyring
    webkit_cookie_manager_set_persistent_storage(webkit_website_data_manager_get_cookie_manager(data),
                                                 (folder + "/cookies").c_str(),
                                                 WEBKIT_COOKIE_PERSISTENT_STORAGE_SQLITE);
    return data;
}

WebKitWebContext *makeContext(WebKitWebsiteDataManager *storage) {
    auto *context = webkit_web_context_new_with_website_data_manager(storage);
    webkit_web_context_set_sandbox_enabled(context, TRUE);
    webkit_web_context_set_cache_model(context, WEBKIT_CACHE_MODEL_DOCUMENT_BROWSER);
    g_signal_connect(context, "download-started", G_CALLBACK(followDownload), nullptr);
    return context;
}

// For when nothing may be loaded. It is ready before the first page asks for anything.
WebKitUserContentFilter *makeFilter(const std::string &folder) {
    struct Result {
        bool isThere = false;
        WebKitUserContentFilter *filter = nullptr;
    } result;
    constexpr char Rules[] = R"([{"trigger": {"url-filter": ".*"}, "action": {"type": "block"}}])";
    auto *store = webkit_user_content_filter_store_new(folder.c_str());
    auto *rules = g_bytes_new_static(Rules, sizeof Rules - 1);
    webkit_user_content_filter_store_save(
        store, "no-network", rules, nullptr,
        [](GObject *object, GAsyncResult *saved, gpointer data) {
            *static_cast<Result *>(data) = {
                true, webkit_user_content_filter_store_save_finish(WEBKIT_USER_CONTENT_FILTER_STORE(object),
                                                                   saved, nullptr)};
        },
        &result);
    while (!result.isThere)
        g_main_context_iteration(nullptr, TRUE);
    g_bytes_unref(rules);
    g_object_unref(store);
    return result.filter;
}

void obey(const std::string &line, PageEngine &engine) {
    auto words = wordsOf(line);
    if (words.size() < 2)
        return;
    const auto order = words[0], number = words[1];
    words.erase(words.begin(), words.begin() + 2);
    if (order == "write") {
        const auto file = engine.files.find(number);
        return file == engine.files.end() ? tellPlayer({"broken", number})
                                          : file->second->writeTo(words.at(0));
    }
    if (order == "close" && !pages.contains(number)) {
        engine.files.erase(number);
        return tellPlayer({"closed", number});
    }
    auto &page = pages[number];
    if (!page)
        page = std::make_unique<Page>(number, engine);
    page->obey(order, words);
}

gboolean read(GIOChannel *input, GIOCondition, gpointer engine) {
    char *line = nullptr;
    gsize end = 0;
    const auto status = g_io_channel_read_line(input, &line, nullptr, &end, nullptr);
    if (status == G_IO_STATUS_NORMAL)
        obey({line, end}, *static_cast<PageEngine *>(engine));
    g_free(line);
    if (status == G_IO_STATUS_NORMAL || status == G_IO_STATUS_AGAIN)
        return G_SOURCE_CONTINUE;
    gtk_main_quit();
    return G_SOURCE_REMOVE;
}

gboolean watchPages(gpointer data) {
    auto &engine = *static_cast<PageEngine *>(data);
    std::erase_if(engine.files, [](const auto &one) { return one.second->isForgotten(); });
    for (const auto &[number, file] : engine.files)
        file->look();
    for (const auto &[number, page] : pages)
        page->look();
    std::erase_if(pages, [](const auto &one) {
        const bool isOver = one.second->isOver();
        if (isOver)
            tellPlayer({"closed", one.first});
        return isOver;
    });
    return G_SOURCE_CONTINUE;
}

// The input ends with the player too. Should this program hang just then, it still goes. However it ends, the
// system wakes a page that rests, so that it goes too: it does so for a group that loses its last parent
// outside.
void endWithPlayer() {
    constexpr unsigned LongestEnd = 5; // seconds
    setpgid(0, 0);
    std::signal(SIGHUP, [](int) { alarm(LongestEnd); });
    prctl(PR_SET_PDEATHSIG, SIGHUP);
}

} // namespace

// The engine's name for the desktop's clipboards. It gets one that nobody else knows: what a page selects or
// copies by itself takes the place of nothing, and the player copies what the user wants to.
extern "C" GtkClipboard *gtk_clipboard_get_for_display(GdkDisplay *display, GdkAtom selection) {
    const bool isCopied = selection == GDK_SELECTION_CLIPBOARD;
    return next("gtk_clipboard_get_for_display", gtk_clipboard_get_for_display)(
        display, gdk_atom_intern_static_string(isCopied ? Copied : "ORVAN_SELECTED"));
}

// However a page copies, it ends here.
extern "C" gboolean gtk_clipboard_set_with_data(GtkClipboard *clipboard, const GtkTargetEntry *types,
                                                guint count, GtkClipboardGetFunc get,
                                                GtkClipboardClearFunc clear, gpointer data) {
    const bool isCopied = gtk_clipboard_get_selection(clipboard) == gdk_atom_intern_static_string(Copied);
    const auto *const end = types + count;
    const auto *const text = std::find_if(types, end, [](const GtkTargetEntry &type) {
        return std::string_view(type.target) == "UTF8_STRING";
    });
    if (isCopied && text != end) {
        get(clipboard, CopyPlace, text->info, data);
        tellCopied();
    }
    return next("gtk_clipboard_set_with_data", gtk_clipboard_set_with_data)(clipboard, types, count, get,
                                                                            clear, data);
}

extern "C" gboolean gtk_selection_data_set_text(GtkSelectionData *place, const char *text, int length) {
    if (place != CopyPlace)
        return next("gtk_selection_data_set_text", gtk_selection_data_set_text)(place, text, length);
    copied = length < 0 ? text : std::string(text, static_cast<std::size_t>(length));
    return TRUE;
}

// Under a field for a date the engine opens a calendar. The player has its own.
extern "C" void gtk_popover_popup(GtkPopover *popover) {
    auto *page = pageOf(gtk_popover_get_relative_to(popover));
    if (page && GTK_IS_CALENDAR(gtk_bin_get_child(GTK_BIN(popover))))
        page->questions().askForDay(popover);
}

int main(int argc, char **argv) {
    constexpr unsigned WatchInterval = 500; // ms
    endWithPlayer();
    std::ofstream("/proc/self/oom_score_adj") << 1000; // if memory runs out, pages go first
    g_unsetenv("WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS");
    g_setenv("GDK_SCALE", "1", TRUE); // the player says how large everything is
    g_setenv("GDK_DPI_SCALE", "1", TRUE);
    g_setenv("NO_AT_BRIDGE", "1", TRUE); // screen readers have the page from the player
    if (argc != 2 || !gtk_init_check(nullptr, nullptr) || !sandboxWorks())
        return 1;
    if (auto *display = gdk_display_get_default(); GDK_IS_X11_DISPLAY(display))
        gdk_x11_display_error_trap_push(display); // an error there is no reason to end

    showNoWindows();
    // In the folder itself the engine names the files of their local storage for the sites.
    const std::string caches = argv[1], folder = caches + "/WebPages";
    PageEngine engine{makeContext(makeStorage(caches, folder)), makeFilter(folder), folder};
    g_io_add_watch(g_io_channel_unix_new(STDIN_FILENO), static_cast<GIOCondition>(G_IO_IN | G_IO_HUP), read,
                   &engine);
    g_timeout_add(WatchInterval, watchPages, &engine);
    gtk_main();
    std::raise(SIGHUP); // and no longer
    pages.clear();
    g_object_unref(engine.context); // what the pages have stored is written
    return 0;
}
