#pragma once

#include "online/models/RaModel.h"

// The core of one call to a service: all of it that is plain data.
struct RaApiKernel : RaModel {
    enum class ConstructType { Query = 0, PathPattern = 1, JsonBody = 2, FormBody = 3 };
    enum class OutputType { Block = 0, Proceed = 1, Notification = 2 };
    static constexpr int SnapshotCache = 0;
    static constexpr auto TokenKey = "access_token";

    QString url; // or a pattern with ":name" segments
    QVariantMap input;
    QVariantMap userInfo; // the caller's own
    QString notification;
    ConstructType constructType = ConstructType::Query;
    int cacheType = SnapshotCache;
    OutputType outputType = OutputType::Block;

    [[nodiscard]] QVariantMap toDictionary() const override {
        QVariantMap dictionary{{"url", url}, {"input", input}};
        if (timestamp != 0)
            dictionary.insert(RaModel::toDictionary());
        return dictionary;
    }

protected:
    Fields fields() override { return {{"url", url}, {"input", input}}; }
};

// What the notification of a call carries. The caller chooses its name with a Notice<RaApiAnswer>.
struct RaApiAnswer {
    QVariant object;    // the reply, or a dictionary with the "code" and "msg" of the failure
    RaApiKernel kernel; // without the access token: anybody may observe
    QVariantMap userInfo = {};
};
