/*
 * Follows folders with inotify on a detached thread and passes their paths to the handler on a
 * queue. add() and remove() keep the map from watch descriptors to paths, in which the thread
 * looks up each event. A path stays in waiting from its first event until its call begins, which
 * merges the events between. The watcher, the thread and the queued calls share the State, so it
 * lasts until the last of them lets go.
 */
#include "platform/core/FolderWatcher.h"

#include <QFile>
#include <QHash>
#include <QSet>
#include <array>
#include <cerrno>
#include <fcntl.h>
#include <mutex>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <thread>
#include <unistd.h>

struct FolderWatcher::State : std::enable_shared_from_this<State> {
    State(Handler handler, const DispatchQueue &q)
        : changed(std::move(handler)),
          queue(q),
          events(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)),
          mounts(open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC)),
          end(eventfd(0, EFD_CLOEXEC)) {}
    State(const State &) = delete;
    State &operator=(const State &) = delete;
    // Runs only when the thread has let go, too, so it never polls a descriptor that is closed.
    ~State() {
        close(events);
        close(mounts);
        close(end);
    }

    const Handler changed;
    const DispatchQueue queue;
    const int events;
    const int mounts; // in an error state after each change
    const int end;    // readable when the watcher is gone

    std::mutex lock;                 // guards what follows
    QHash<int, QStringList> folders; // several paths may lead to one folder
    QSet<QString> waiting;           // to be told
    bool live = true;

    void follow() {
        std::array<pollfd, 3> sources{{{events, POLLIN, 0}, {end, POLLIN, 0}, {mounts, POLLPRI, 0}}};
        while (poll(sources.data(), sources.size(), -1) >= 0 || errno == EINTR) {
            // Looked at first, so that nothing more is read once the watcher is gone.
            if (sources[1].revents != 0)
                return;
            if (sources[0].revents != 0)
                readEvents();
            if (sources[2].revents != 0) {
                const std::lock_guard guard(lock);
                tell({QString()});
            }
        }
    }

    void readEvents() {
        alignas(inotify_event) std::array<char, 16384> buffer;
        // The descriptor doesn't block: read() fails when no events are left, and that ends the
        // loop.
        for (ssize_t size = 0; (size = read(events, buffer.data(), buffer.size())) > 0;) {
            const std::lock_guard guard(lock);
            for (ssize_t at = 0; at < size;) {
                const auto &event = *reinterpret_cast<const inotify_event *>(buffer.data() + at);
                // Events lie one behind the other, each followed by a name of len bytes.
                at += static_cast<ssize_t>(sizeof(inotify_event) + event.len);
                if ((event.mask & IN_Q_OVERFLOW) != 0) // some were lost: any folder may have changed
                    for (const auto &paths : std::as_const(folders))
                        tell(paths);
                else if ((event.mask & IN_IGNORED) != 0)
                    folders.remove(event.wd);
                else
                    tell(folders.value(event.wd));
            }
        }
    }

    // The caller holds the lock.
    void tell(const QStringList &paths) {
        for (const auto &path : paths) {
            if (waiting.contains(path))
                continue;
            waiting.insert(path);
            queue.async([self = shared_from_this(), path] {
                {
                    const std::lock_guard guard(self->lock);
                    // Taken out before the handler runs: a change during the call then queues
                    // another one and isn't lost.
                    self->waiting.remove(path);
                    if (!self->live)
                        return;
                }
                // Without the lock, so that the handler can call add() and remove().
                self->changed(path);
            });
        }
    }
};

FolderWatcher::FolderWatcher(Handler changed, const DispatchQueue &queue)
    : state_(std::make_shared<State>(std::move(changed), queue)) {
    std::thread([state = state_] { state->follow(); }).detach();
}

FolderWatcher::~FolderWatcher() {
    {
        // Calls that are queued already find live false and return; the write below then wakes the
        // thread from poll() to end it.
        const std::lock_guard guard(state_->lock);
        state_->live = false;
    }
    eventfd_write(state_->end, 1);
}

bool FolderWatcher::add(const QString &folder) {
    constexpr std::uint32_t Kinds = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_MODIFY |
                                    IN_CLOSE_WRITE | IN_ATTRIB | IN_DELETE_SELF | IN_MOVE_SELF | IN_ONLYDIR;
    const std::lock_guard guard(state_->lock);
    const int watch = inotify_add_watch(state_->events, QFile::encodeName(folder).constData(), Kinds);
    if (watch < 0)
        return false;
    // A folder that is reached by two paths, one of them through a link, gets the same descriptor
    // twice. Both paths are kept, and both are told.
    auto &paths = state_->folders[watch];
    if (!paths.contains(folder))
        paths.append(folder);
    return true;
}

void FolderWatcher::remove(const QString &folder) {
    const std::lock_guard guard(state_->lock);
    for (auto entry = state_->folders.begin(); entry != state_->folders.end();) {
        // The watch ends only with the last path that leads to it.
        if (entry->removeAll(folder) > 0 && entry->isEmpty()) {
            inotify_rm_watch(state_->events, entry.key());
            entry = state_->folders.erase(entry);
        } else {
            ++entry;
        }
    }
}
