#pragma once

#include "platform/core/Deferred.h"
#include "themes/service/ThemeLists.h"

class HttpRequest;

// Brings a cached list of the skin service up to date: it asks for the list's stamp, and for the list itself
// when that is new. A check that fails changes nothing and says nothing.
// It ends with this object. Main thread.
class ThemeRequest {
public:
    ~ThemeRequest() { cancel(); }

    // At start-up, from any thread: the recommended skins, then the backgrounds.
    static void checkUpdate();

    // Tells of its end, whatever came of it, and never inside this call.
    void check(ThemeList list, Deferred<> done);
    void cancel();

private:
    // Hands on the "data" of a reply that reports success.
    void ask(const QString &document, std::function<void(const QVariant &)> read);
    void readStamp(const QVariant &data);
    void readList(const QVariant &data, const QString &stamp);
    void finish();

    ThemeList list_ = ThemeList::RecommendedSkins;
    Deferred<> done_;
    std::shared_ptr<HttpRequest> request_;
    Lifetime lifetime_;
};
