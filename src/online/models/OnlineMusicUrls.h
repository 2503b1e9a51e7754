#pragma once

#include "foundation/network/ReplyEntry.h"

// The service's tables of addresses, from its configuration.
struct OnlineMusicUrls {
    QVariantMap searchUrls;
    QVariantMap favoriteUrls;
    QVariantMap rausUrls;
    QVariantMap ayycUrls;
    QVariantMap fmUrls;

    // Each table has its place in the array; those beyond its end are empty.
    void parseFromData(const QVariantList &data) {
        if (data.isEmpty())
            return;
        const auto table = [&](int place, const char *key) {
            return ReplyEntry(data.value(place).toMap()).entry(key).values();
        };
        searchUrls = table(0, "search");
        favoriteUrls = table(1, "favorite");
        rausUrls = table(2, "raus");
        ayycUrls = table(3, "ayyc");
        fmUrls = table(4, "fm");
    }
};
