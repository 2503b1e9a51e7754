#pragma once

#include "platform/core/Deferred.h"

// What the caches take up, and their cleaning. The work is done in the background; its result is kept as the
// device description's appCacheUsage. Main thread.
namespace CacheUsage {

enum class Cache { Lyrics, Pictures, Audition, AutoDownloads };

void measure(Deferred<> done);
void clean(Cache cache, Deferred<bool> done); // false: the library refused, and nothing was removed

// As last measured.
[[nodiscard]] qint64 bytesOf(Cache cache);
[[nodiscard]] qint64 totalBytes();

[[nodiscard]] QString megabytesText(qint64 bytes); // "3.5M"

} // namespace CacheUsage
