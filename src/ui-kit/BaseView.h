#pragma once

#include "platform/ui/views/UIView.h"

// What a skin says of each control of the player's pages: how they lie over each other...
class ZOrder {
public:
    int zOrder() const { return zOrder_; }
    void setZOrder(int order) { zOrder_ = order; } // the higher lies in front

private:
    int zOrder_ = 0;
};

// ... and where it stands either way up. The page applies them.
class ViewRotationFrame {
public:
    QRectF portraitFrame() const { return portraitFrame_; }
    void setPortraitFrame(const QRectF &frame) { portraitFrame_ = frame; }
    QRectF landscapeFrame() const { return landscapeFrame_; }
    void setLandscapeFrame(const QRectF &frame) { landscapeFrame_ = frame; }

private:
    QRectF portraitFrame_;
    QRectF landscapeFrame_;
};

// The base of those controls that are neither buttons nor pictures.
class BaseView : public UIView, public ZOrder {};
