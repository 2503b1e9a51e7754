#pragma once

class QString;
class UILabel;
class UITableViewCell;
struct StatusColors;

void setTextColors(UILabel &label, const StatusColors &colors);

// Gives a row with a subtitle its texts, and the letters and grounds of the current skin's lists.
void dressListCell(UITableViewCell &cell, const QString &title, const QString &subtitle);
