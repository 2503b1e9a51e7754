#pragma once

#include <QColor>
#include <QFont>
#include <QRectF>
#include <QStringList>

class QPainter;

// The letters of an index beside a list, one below the other. Where they don't all fit, every nth stands for
// its neighbours.
struct IndexLetters {
    const QStringList &titles;
    QRectF first; // the place of the first one
    double step;  // from one to the next
    QFont font;
    QColor color;
    int chosen = -1;
    QColor chosenColor = {};

    void draw(QPainter &painter) const;
};
