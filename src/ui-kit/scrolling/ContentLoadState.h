#pragma once

#include "ui-kit/scrolling/RaContentLoadView.h"

// The one load overlay that any view can have over what it holds:
//     setContentLoadState(*contentView(), LoadState::Loading);
// Whatever sets something makes the overlay if there is none, and a new one shows the empty page.

RaContentLoadView &singleContentLoadView(UIView &view);
RaContentLoadView *subviewKindOfContentLoadView(const UIView &view); // null when there is none

void setContentLoadState(UIView &view, LoadState state);
[[nodiscard]] LoadState contentLoadState(const UIView &view);
void setContentLoadDelegate(UIView &view, std::weak_ptr<RaContentNetworkStateDelegate> delegate);
void setRemindType(UIView &view, RemindType type);

void setContentTip(UIView &view, const QString &tip, LoadState state);
void setContentStateTip(UIView &view, const QString &tip); // in place of the one that is shown now
[[nodiscard]] QString contentStateTip(const UIView &view);
void setContentBackgroundColor(UIView &view, const QColor &color); // of an overlay that is there

void bringStateToFront(UIView &view);
// From then on the overlay no longer covers the whole view. With the last, it doesn't resize with it either.
void setLoadStateViewFrame(UIView &view, const QRectF &frame);
void setLoadStateViewOrigin(UIView &view, QPointF origin);
void adjustLoadStateFrame(UIView &view, const QRectF &frame);

// The skin's colours for the overlay and, of a scroll view, for its pull strips.
void loadThemeElementsForLoadStateView(UIView &view);
// For a view that stays white whatever the skin is, and for all that lies in it.
void setLoadStateThemeInsensitive(UIView &view, bool insensitive);
[[nodiscard]] SkinColors loadStateColors(UIView &view);

// Removes the overlay and shows what it hid; of a scroll view, removes the pull strips instead.
void clearStateView(UIView &view);
