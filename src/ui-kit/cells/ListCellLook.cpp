/*
 * Dresses a table row in the song list colours of the current theme, each label and ground getting
 * a normal and a highlighted one. Every call sets all of them again, so a reused row takes on a
 * changed theme.
 */
#include "ui-kit/cells/ListCellLook.h"

#include "platform/ui/scrolling/UITableViewCell.h"
#include "platform/ui/views/UILabel.h"
#include "themes/ThemeManage.h"

void setTextColors(UILabel &label, const StatusColors &colors) {
    label.setTextColor(colors.normalColor);
    label.setHighlightedTextColor(colors.highlightColor);
}

void dressListCell(UITableViewCell &cell, const QString &title, const QString &subtitle) {
    const auto theme = currentTheme();
    const auto &panel = theme->songListItemPanel();
    const auto dress = [](UILabel &label, const QString &text, double size, const StatusColors &colors) {
        label.setText(text);
        label.setFont(systemFont(size));
        setTextColors(label, colors);
    };
    dress(cell.textLabel(), title, 16, panel.titleTextColor());
    dress(cell.detailTextLabel(), subtitle, 12, panel.subTitleTextColor());
    // The two grounds are made together, so the test of one answers for both. A row that comes
    // back keeps its views and only has them recoloured below.
    if (!cell.backgroundView()) {
        cell.setBackgroundView(make<UIView>({}));
        cell.setSelectedBackgroundView(make<UIView>({}));
    }
    cell.backgroundView()->setBackground(panel.backgroundColor().normalColor);
    cell.selectedBackgroundView()->setBackground(panel.backgroundColor().highlightColor);
}
