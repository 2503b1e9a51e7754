#pragma once

#include "online/models/OnlineListInfoModel.h"

// The online models as a KeyedArchive holds them, and back. Model is OnlineMusicInfoModel,
// OnlineMusicUrlInfoModel, MVItemModel, OnlineHotwordsModel, SplashItemModel or OnlineListPtr:
//     KeyedArchive::write(path, ModelArchive::records(songs));
//     songs = ModelArchive::models<OnlineMusicInfoModel>(KeyedArchive::read(path));
namespace ModelArchive {

template <class Model>
[[nodiscard]] QVariant record(const Model &model);
template <class Model>
[[nodiscard]] std::optional<Model> model(const QVariant &record); // nothing for any other value

template <class Model>
[[nodiscard]] QVariantList records(const QList<Model> &models) {
    QVariantList result;
    for (const Model &one : models)
        result.append(record(one));
    return result;
}

template <class Model>
[[nodiscard]] QList<Model> models(const QVariant &records) {
    QList<Model> result;
    for (const QVariant &one : records.toList())
        if (auto restored = model<Model>(one))
            result.append(std::move(*restored));
    return result;
}

} // namespace ModelArchive
