#include "ui-kit/entries/RaAutoEntryView.h"

namespace {

constexpr QStringView Domains[] = {u"163.com",  u"126.com",   u"qq.com",
                                   u"sina.com", u"gmail.com", u"hotmail.com"};
constexpr double RowHeight = 30;
constexpr double ListHeight = 90;

// In the pattern, ? stands for any character and * for any run of them.
bool beginsLike(QStringView text, QStringView pattern) {
    qsizetype from = 0;
    bool floats = false; // after a *, a piece may lie anywhere further on
    for (const auto piece : pattern.split(u'*')) {
        const auto rest = text.sliced(from);
        const auto *found =
            std::search(rest.begin(), rest.end(), piece.begin(), piece.end(),
                        [](QChar own, QChar wanted) { return wanted == u'?' || wanted == own; });
        if (rest.end() - found < piece.size() || (!floats && found != rest.begin()))
            return false;
        from += found - rest.begin() + piece.size();
        floats = true;
    }
    return true;
}

QStringList suggestionsFor(const QString &text) {
    QStringList suggestions;
    const auto typedDomain = text.section(u'@', 1, 1).remove(u'\'');
    for (const auto domain : Domains)
        if (!text.isEmpty() && beginsLike(domain, typedDomain))
            suggestions.append(text.section(u'@', 0, 0) + u'@' + domain.toString());
    return suggestions;
}

} // namespace

void RaAutoEntryView::init() {
    RaEntryView::init();
    list_ = make<UITableView>({});
    list_->setDelegate(weak(this));
    list_->setRowHeight(RowHeight);
    list_->setBackground(QColor(Qt::white));
    list_->setBorder(1, list_->separatorColor());
    list_->setCornerRadius(6);
}

void RaAutoEntryView::textFieldEditingChanged() {
    suggestions_ = suggestionsFor(textField().text());
    list_->reloadData();
    if (suggestions_.isEmpty() || listHidden_ || !textField().isFirstResponder() || !superview()) {
        closeAutoCompleteTableView();
    } else {
        list_->setFrame(
            {frame().x(), frame().y() + textField().frame().height(), frame().width(), ListHeight});
        list_->setContentOffset({});
        superview()->addSubview(list_);
    }
    RaEntryView::textFieldEditingChanged();
}

void RaAutoEntryView::didEndEditing(UITextField &field) {
    closeAutoCompleteTableView();
    RaEntryView::didEndEditing(field);
}

CellPtr RaAutoEntryView::cellForRow(UITableView &table, IndexPath path) {
    const auto cell = table.dequeue<UITableViewCell>();
    cell->textLabel().setFont(systemFont(12));
    cell->textLabel().setText(suggestions_.value(path.row));
    return cell;
}

void RaAutoEntryView::didSelect(UITableView &, IndexPath path) {
    closeAutoCompleteTableView();
    textField().setText(suggestions_.value(path.row));
    element().textValue = textField().text();
    tell(&RaEntryElementDelegate::RaEntryAutoCompleted);
    resignFirstResponder();
}
