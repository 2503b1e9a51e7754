#pragma once

#include <QDateTime>
#include <QVariantMap>

class ReplyEntry;

// The points of an experience record, a user's or an author's.
[[nodiscard]] int totalExpPoints(const QVariantMap &record);

// The user's standing with the cloud-effect service.
struct TAUserModel {
    qint64 userId = 0;
    QVariantMap userExpPoints = {};
    std::optional<bool> allowShareEffect = {}; // absent when the service hasn't said
    QString nickname = {};
    QString pic = {};
    QDateTime lastCheckedDate = {}; // not archived

    [[nodiscard]] static TAUserModel withDictionary(const ReplyEntry &entry);

    // The same user under the same name, with as many points.
    bool operator==(const TAUserModel &other) const;

    [[nodiscard]] QVariantMap archiveFields() const;
    static std::shared_ptr<TAUserModel> fromArchive(const QVariantMap &fields);
};
