#pragma once

#include "platform/ui/scrolling/UICollectionReusableView.h"

#include <QUrl>

class RaProgressView;
class UIImageView;
class UILabel;

// A skin or a background in a grid: its preview with what can be done with it, and a skin's name below.
class ThemeCollectCell : public UICollectionReusableView {
public:
    struct Content {
        QString name = {};
        QString previewFile = {}; // when there is none, the preview comes from the address
        QUrl previewUrl = {};
        std::optional<QString> offer = {};   // it can be downloaded: the words on its badge
        std::optional<double> progress = {}; // it is being downloaded
        bool isInUse = false;
        bool isDeletable = false;
    };

    static constexpr double ChangeSeconds = 0.3;

    void init() override;
    void show(const Content &content, bool isEditing, const QColor &nameColor, bool keepsPreview);
    void zoomIn();     // it is new
    void shrinkAway(); // and stays out of sight until it shows another item
    const Content &content() const { return content_; }

private:
    void showPreview();

    Content content_;
    std::shared_ptr<UIImageView> skinPreview_;
    std::shared_ptr<UILabel> skinName_;
    ViewPtr badge_;
    std::shared_ptr<UILabel> badgeText_;
    ViewPtr progressGround_;
    std::shared_ptr<RaProgressView> progress_;
    ViewPtr selectMark_;
    ViewPtr deleteMark_;
};
