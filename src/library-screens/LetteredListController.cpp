/*
 * Shows the library's entries in lettered sections, with headers that stay below the sliding bars
 * and an index that jumps to a letter. New data replaces the old in show, which then keeps the
 * table at the rows that the user was looking at. Headers and index both place themselves by
 * topOf, so it has to agree with the heights that the table is given.
 */
#include "library-screens/LetteredListController.h"

namespace {

constexpr double LetterHeaderHeight = 20;

// One flat list, section after section, so that a row's place in it counts the rows of all
// sections before.
QList<int> idsOf(const ListData &data) {
    QList<int> ids;
    for (const auto &section : data.data())
        for (const auto &entry : section)
            ids += entry.song ? entry.song->songId() : entry.list->listid;
    return ids;
}

} // namespace

QString letterOfSection(int section) {
    return section < ListData::SectionCount - 1 ? QChar(u'A' + section) : QChar(u'#');
}

// The table would stick it where the bars end at rest; it follows them as they slide away.
class LetteredListController::Header : public UIView {
public:
    // The reference is weak, so a header doesn't keep its screen alive.
    Header(std::weak_ptr<LetteredListController> screen, int section)
        : screen_(std::move(screen)), section_(section) {}

    void setFrame(const QRectF &frame) override {
        auto placed = frame;
        if (const auto screen = screen_.lock()) {
            const double edge = screen->tableView()->contentOffset().y() + screen->coveredTop();
            // The header sits at the edge of the bars, but not above its section nor over the next
            // header. With sections from 100 and 300, an edge of 50 puts it at 100, one of 150 at
            // 150, and one of 290 at 280.
            placed.moveTop(std::max(screen->topOf(section_),
                                    std::min(edge, screen->topOf(section_ + 1) - LetterHeaderHeight)));
        }
        UIView::setFrame(placed);
    }

private:
    std::weak_ptr<LetteredListController> screen_;
    int section_;
};

void LetteredListController::viewDidLoad() {
    LibraryListController::viewDidLoad();
    colorIndex();
}

void LetteredListController::reloadViewWhenThemeChanged() {
    LibraryListController::reloadViewWhenThemeChanged();
    colorIndex();
}

void LetteredListController::colorIndex() {
    tableView()->setIndexColors(colors().accent, Qt::transparent, colors().selectedGround);
}

void LetteredListController::show(const ListDataPtr &data) {
    // The new data must be in place before reloadData, since the table asks for its rows and
    // headers there. The old ids are taken in the same step, as followRows needs them to find the
    // former rows again.
    const auto former = idsOf(*std::exchange(data_, data));
    const auto present = idsOf(*data);
    tableView()->reloadData();
    tableView()->followRows([&](int before, int now) { return former[before] == present[now]; },
                            coveredTop() + LetterHeaderHeight);
}

double LetteredListController::topOf(int section) const {
    double top = 0;
    // A section without rows has no header and adds nothing. With rows of 50, three under A and
    // none under B, C begins at 170. The section after the last gives the end of the list, which
    // the last header needs.
    for (int before = 0; before < section; ++before)
        if (const int rows = rowsOf(before); rows > 0)
            top += LetterHeaderHeight + rows * tableView()->rowHeight();
    return top;
}

double LetteredListController::heightForHeader(UITableView &, int section) {
    return rowsOf(section) > 0 ? LetterHeaderHeight : 0;
}

ViewPtr LetteredListController::viewForHeader(UITableView &table, int section) {
    const auto header = make<Header>({0, 0, table.bounds().width(), LetterHeaderHeight}, weak(this), section);
    header->setBackground(colors().selectedGround);
    header->add<UILabel>({12, 0, 40, LetterHeaderHeight}, systemFont(13, true), colors().accent,
                         Alignment::Left, letterOfSection(section));
    return header;
}

QStringList LetteredListController::indexTitles(UITableView &) {
    QStringList titles;
    // An empty list has no index. Otherwise empty letters are listed too, so that a title's index
    // is its section's number.
    for (int section = 0; entryCount() > 0 && section < ListData::SectionCount; ++section)
        titles.append(letterOfSection(section));
    return titles;
}

// Scrolls by itself, since the table doesn't know of the sliding bars.
int LetteredListController::sectionForIndexTitle(UITableView &, int index) {
    // A letter without rows has the same top as the next one that has some, so it leads there.
    scrollToTop(topOf(index));
    return -1;
}
