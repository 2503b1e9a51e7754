/*
 * Shows two tables one below the other, centred in a scroll view. viewDidLoad() fills them from
 * TALevelUpGuide cell by cell, and each table stretches its own frame as rows begin. The layout
 * step then reads those sizes to place the tables, so they have to be filled before it runs.
 */
#include "effect-screens/cloud/TAGuideViewController.h"

#include "effect-screens/EffectLook.h"
#include "effect-screens/cloud/TALevelUpGuide.h"
#include "platform/core/Bundle.h"
#include "platform/ui/scrolling/UIScrollView.h"
#include "platform/ui/views/UIImageView.h"
#include "platform/ui/views/UILabel.h"

#include <QLocale>

namespace {

constexpr QSizeF SheetCellSize(100, 32);
constexpr double SheetMargin = 12;

// Three columns under their heads, on a card that grows by the row.
class LevelSpreadsheet : public UIView {
public:
    explicit LevelSpreadsheet(QStringList headKeys) : headKeys_(std::move(headKeys)) {}

    // The heads take the first cells of the same running count as the contents. There must be
    // three of them, or each later text lands in the wrong column.
    void init() override {
        UIView::init();
        setBackground(Qt::white);
        setCornerRadius(10);
        setBorder(1, EffectLook::Line);
        for (const QString &key : std::as_const(headKeys_))
            addLabel(Bundle::text(key), systemFont(13, true), EffectLook::Accent);
    }
    void addText(const QString &text) { addLabel(text, systemFont(12), EffectLook::Text); }
    // Centres a 24 by 24 picture in the next cell. In row 1, column 1 the middle is (150, 48), so
    // the picture starts at (138, 36).
    void addPicture(const QString &name) {
        const QPointF middle = nextCell().center();
        add<UIImageView>({middle.x() - 12, middle.y() - 12, 24, 24}, UIImage::named(name))
            ->setContentMode(ContentMode::Fit);
    }

private:
    void addLabel(const QString &text, const QFont &font, const QColor &color) {
        add<UILabel>(nextCell(), font, color, Alignment::Center, text)->setMinimumFontSize(9);
    }
    // Hands out the next cell and moves the count on, so a call uses up a cell even if nothing is
    // put there. Cell 7 gives row 2, column 1, at (100, 64).
    QRectF nextCell() {
        const auto [row, column] = std::div(cellCount_++, 3);
        const QRectF cell({column * SheetCellSize.width(), row * SheetCellSize.height()}, SheetCellSize);
        // The first cell of a row makes room for the whole row: row 2 sets the frame to 300 by 96.
        // The frame goes back to the origin here, so rows added after the layout step need another
        // one to put the table back in place.
        if (column == 0) {
            setFrame({0, 0, 3 * cell.width(), cell.bottom()});
            if (row > 0)
                add<UIView>({8, cell.top(), 3 * cell.width() - 16, 0.5})->setBackground(EffectLook::Line);
        }
        return cell;
    }

    const QStringList headKeys_;
    int cellCount_ = 0;
};

} // namespace

void TAGuideViewController::viewDidLoad() {
    NBaseFrameController::viewDidLoad();
    contentView()->setBackground(EffectLook::Ground);
    scrollView_ = contentView()->add<UIScrollView>({});
    const auto &guide = TALevelUpGuide::sharedInstance();
    const auto number = [](int value) { return QLocale().toString(value); };

    const auto levels = scrollView_->add<LevelSpreadsheet>({}, QStringList{"称号", "图标", "积分"});
    for (const auto &level : guide.levelInfoArray()) {
        // Compares addresses, not values. This holds because levelInfoArray() returns a reference
        // to one list; looping over copies would never find the last level.
        const bool isLast = &level == &guide.levelInfoArray().last();
        levels->addText(Bundle::text(level.titleKey));
        levels->addPicture(level.medalName);
        // The last level is open at the top, as in levelOfPoints(). Levels of 0 to 99 and from 500
        // would read "0-99" and "500+".
        levels->addText(number(level.entryPoints) + (isLast ? QString("+") : u'-' + number(level.maxPoints)));
    }
    const auto helps =
        scrollView_->add<LevelSpreadsheet>({}, QStringList{"积分获取方式", "奖励分值", "备注"});
    for (const auto &help : guide.helpInfoArray()) {
        helps->addText(Bundle::text(help.howToKey));
        helps->addText(u'+' + number(help.pointsEarned));
        helps->addText(Bundle::text(help.notesKey));
    }
    spreadsheets_ = {levels, helps};
    // Comes after the tables are filled and listed, because their heights decide where the second
    // one starts.
    setNeedSetContentInset();
}

NavigationItemPtr TAGuideViewController::navigationBarDescription() {
    return defaultNavigationDescription(Bundle::text("LevelUpGuide"));
}

void TAGuideViewController::setNeedSetContentInset() {
    NBaseFrameController::setNeedSetContentInset();
    // Before viewDidLoad() has made the scroll view there is nothing to place.
    if (!scrollView_)
        return;
    scrollView_->setFrame(freeArea());
    double y = SheetMargin;
    for (const ViewPtr &sheet : spreadsheets_) {
        const QSizeF size = sheet->frame().size();
        // Rounding keeps the left edge on a whole coordinate: 375 wide leaves 37.5 beside a table
        // of 300, which becomes 38. A first table 224 high puts the second at 12 + 224 + 12 = 248.
        sheet->setFrame({QPointF(std::round((freeArea().width() - size.width()) / 2), y), size});
        y += size.height() + SheetMargin;
    }
    scrollView_->setContentSize({freeArea().width(), y});
}
