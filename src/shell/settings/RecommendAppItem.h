#pragma once

#include <QUrl>
#include <QVariantMap>
#include <memory>

// Another application that the service recommends.
struct RecommendAppItem {
    int itemId = 0;
    int adid = 0;
    QString appName;
    QString appIntro;
    QUrl iconURL;
    QUrl appURL;
    QString source;

    // None of a reply that doesn't report success.
    [[nodiscard]] static QList<RecommendAppItem> fromReply(const QByteArray &json);

    [[nodiscard]] QVariantMap archiveFields() const;
    [[nodiscard]] static std::shared_ptr<RecommendAppItem> fromArchive(const QVariantMap &fields);
};

// The list as it was last fetched.
struct RecommendCache {
    QString version;
    QList<RecommendAppItem> items;

    [[nodiscard]] static RecommendCache read();
    void write() const;
};
