#pragma once

#include <QColor>

// A colour of a skin in its two states. Either may be missing, and is then invalid.
struct StatusColors {
    QColor normalColor;
    QColor highlightColor; // selected or pressed

    bool operator==(const StatusColors &) const = default;
};
