/*
 * Serves fixed answers for the update check, suggestions, recommended apps and clicks on them, and
 * enters the matching pages and contacts in the configuration. Handlers read their parameters but
 * store nothing, so requests don't affect each other.
 */
#include "stand-in/Pictures.h"
#include "stand-in/StandInService.h"

// What the about screens talk to: there is no update, and every suggestion is welcome.
namespace stand_in {
namespace {

// The reply is the same for every language and locale; both values are read and dropped.
Answer clientUpdate(Call &call) {
    call.text("locale");
    call.text("lang");
    call.expectCommonParameters();
    return bytes("<orvan_update needupdate='0'/>", "text/xml");
}

Answer suggestion(Call &call) {
    call.text("proposalContent");
    call.expectCommonParameters();
    return bytes("ok", "text/plain");
}

Answer recommendedApps(Call &call) {
    // Makes one entry, with the numbers derived from the id: app 2 has adid 102. The link leads to
    // the page served under "/maker" below.
    const auto app = [&](int id, const char *title, const char *description) {
        return QVariantMap{{"id", id},
                           {"adid", 100 + id},
                           {"title", title},
                           {"description", description},
                           {"logo", call.url(coverPath(id, {114, 114}))},
                           {"url", call.url("/maker")}};
    };
    return success(
        QVariantList{app(1, "节拍 & 调音", "练琴时的好帮手，节拍器和调音器合二为一，还能记下每天练了多久。"),
                     app(2, "雨声", "伴你入睡的自然声音")});
}

Answer appClick(Call &call) {
    call.text("type");
    call.expect("project", "ios_tj_v1");
    call.expectCommonParameters();
    // A click is answered with an empty body, once its project has been compared with the fixed
    // name.
    return bytes("", "text/plain");
}

const bool AreMakerPathsAdded = StandInService::addPaths([](StandInService &service) {
    service.serve("/u", clientUpdate);
    service.serve("/m.do", suggestion);
    service.serve("/market-api/ios/recommend", recommendedApps);
    service.serve("/iostj/index.html", appClick);
    // Given as a finished answer instead of a handler, as nothing in it depends on the call.
    service.serve("/maker",
                  bytes("<h3>Orvan</h3><p>把歌曲拷进音乐文件夹即可。</p>", "text/html; charset=utf-8"));
    // All three settings lead to the same page. Its address comes from the service, so it needn't
    // be known beforehand.
    for (const auto *page : {"page.maker", "page.microblog", "page.upload-help"})
        service.configure(page, service.url("/maker"));
    service.configure("contact.wechat", "orvan_music");
    // The mail addresses lie in the reserved .example domain, where nothing can be delivered.
    service.configure("contact.support", "help@orvan.example");
    service.configure("contact.business", "business@orvan.example");
    service.configure("contact.circle", "circle@orvan.example");
});

} // namespace
} // namespace stand_in
