/*
 * Lists past searches and, below them, the words that the service suggests for the typed text. The
 * setters and the observer change one of the two lists and call reload, which also takes the
 * current colours and decides on the footer. Choices, deletions and drags go to the delegate,
 * which is held weakly: once it is gone they do nothing.
 */
#include "online-screens/search/OMDropDownListController.h"

#include "online/OnlineMusicManager.h"
#include "online/ServiceAddress.h"
#include "platform/core/Bundle.h"
#include "platform/ui/controls/UIButton.h"
#include "themes/SkinColors.h"

void OMDropDownListController::viewDidLoad() {
    UIViewController::viewDidLoad();
    tableView_ = view()->add<UITableView>(view()->bounds());
    tableView_->setAutoresizing(Flexible::Width | Flexible::Height);
    tableView_->setDelegate(weak(this));
    tableView_->setRowHeight(40);
    tableView_->setSeparatorInset({});
    // Has to be done before the first reload, which colours the button.
    makeClearAllFooter();
    suggestions_ = Notices::MMGetAssociativeWord.observe([this](const QStringList &words) {
        // An answer can still arrive after the field was emptied, and its words would then belong
        // to no text.
        if (searchText_.isEmpty())
            return;
        resultList_ = words;
        reload();
    });
}

void OMDropDownListController::setSearchText(const QString &text) {
    // Loads the view, so that the observer is there before any words are asked for.
    view();
    auto &service = OnlineMusicManager::getInstance();
    // Stores the new text and looks at the old one: going from "ab" to "abc" cancels the request
    // for "ab", while going from an empty text has nothing to cancel.
    if (!std::exchange(searchText_, text).isEmpty())
        service.cancelOneRequestByType(RequestType::Suggestions);
    // The old words go at once rather than stand under a new text until the answer comes. Without
    // a service address only the history is left.
    resultList_.clear();
    if (!text.isEmpty() && ServiceAddress::isSet(Service::Search))
        service.requestSearchAssociativeWords(text);
    reload();
}

void OMDropDownListController::setSearchedHistroy(const QStringList &history) {
    searchedHistroy_ = history;
    reload();
}

void OMDropDownListController::reload() {
    // The history may be set before the view was ever loaded; this makes the table and the button
    // used below.
    view();
    const auto colors = SkinColors::current();
    tableView_->setBackground(colors.ground);
    tableView_->setSeparatorColor(colors.separator);
    clearAllButton_->setBackground(colors.accent);
    clearAllButton_->setTitleColor(colors.onAccent);
    // The button to clear all is offered only while the history stands alone.
    tableView_->setFooterView(resultList_.isEmpty() && !searchedHistroy_.isEmpty() ? footer_ : nullptr);
    tableView_->reloadData();
}

void OMDropDownListController::makeClearAllFooter() {
    const double width = tableView_->bounds().width();
    footer_ = make<UIView>({0, 0, width, 82});
    // Centred, with 22 above and below it in the footer's 82; the flexible margins keep it in the
    // middle when the width changes.
    clearAllButton_ = footer_->add<UIButton>({(width - 200) / 2, 22, 200, 38});
    clearAllButton_->setAutoresizing(Flexible::LeftMargin | Flexible::RightMargin);
    clearAllButton_->setCornerRadius(19);
    clearAllButton_->setTitle(Bundle::text("online search clear all history"));
    clearAllButton_->titleLabel().setFont(systemFont(15));
    clearAllButton_->addTarget(weak(this), [this](UIControl &) {
        if (const auto frame = delegate_.lock())
            frame->removeAllSearchHistory();
    });
}

int OMDropDownListController::numberOfRows(UITableView &, int) {
    return static_cast<int>(searchedHistroy_.size() + resultList_.size());
}

QString OMDropDownListController::textOfRow(int row) const {
    const auto known = searchedHistroy_.size();
    // The history is read from its end. With three entries, row 0 is entry 2, row 2 is entry 0,
    // and row 3 is the first suggestion. A row past the end gives an empty text.
    return row < known ? searchedHistroy_[known - 1 - row] : resultList_.value(row - known);
}

CellPtr OMDropDownListController::cellForRow(UITableView &table, IndexPath path) {
    const auto colors = SkinColors::current();
    const bool isHistory = path.row < searchedHistroy_.size();
    const QString text = textOfRow(path.row);
    const auto cell = table.dequeue<UITableViewCell>();
    cell->setBackground({});
    cell->setSelectedBackgroundView(make<UIView>({}));
    cell->selectedBackgroundView()->setBackground(colors.selectedGround);
    cell->textLabel().setFont(systemFont(15));
    cell->textLabel().setTextColor(colors.text);
    cell->textLabel().setText(text);
    cell->imageView().setImage(
        UIImage::named(isHistory ? "onlinemusic_search_history.png" : "onlinemusic_search_associate.png"));

    const auto button = isHistory ? make<UIButton>({0, 0, 55, 40}) : nullptr;
    if (button) {
        button->setImage(UIImage::named("onlinemusic_search_history_delete.png"));
        // Captures the text, not the row, since the rows shift when an entry is deleted.
        button->addTarget(weak(this), [this, text](UIControl &) {
            if (const auto frame = delegate_.lock())
                frame->removeOneSearchHistory(text);
        });
    }
    // A null view also takes the delete button off a reused cell that now shows a suggestion.
    cell->setAccessoryView(button);
    return cell;
}

void OMDropDownListController::didSelect(UITableView &table, IndexPath path) {
    table.deselectRow(path, false);
    // The typed text is passed as a copy, so it stays whole if the delegate calls setSearchText
    // during the call.
    if (const auto frame = delegate_.lock())
        frame->passValue(textOfRow(path.row), QString(searchText_));
}

// Tells the delegate only of a drag that is not by wheel, and only if there are rows.
void OMDropDownListController::willBeginDragging(UIScrollView &table) {
    // Who turns the wheel goes on typing.
    if (const auto frame = delegate_.lock(); frame && !table.isWheeled() && numberOfRows(*tableView_, 0) > 0)
        frame->drowDownListDidScroll();
}
