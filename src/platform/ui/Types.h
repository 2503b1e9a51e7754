/*
 * Gives the views' headers a common vocabulary without pulling in their classes: these are only
 * declared, and shared pointers to them get short names. Enums whose values are single bits get a
 * QFlags type, so that they combine with |. A set of orientations is a class of its own, because
 * Orientation counts 1, 2, 3, 4 and must first be turned into bits.
 */
#pragma once

#include "platform/core/Deferred.h"

#include <QFlags>
#include <QPointF>
#include <compare>
#include <initializer_list>
#include <memory>

// The enums and small types that all views share. Their numbers are stored in skins and layouts.

class UIView;
class UIViewController;
class UITableViewCell;
class UICollectionReusableView;
class UIGestureRecognizer;

using ViewPtr = std::shared_ptr<UIView>;
using ControllerPtr = std::shared_ptr<UIViewController>;
using CellPtr = std::shared_ptr<UITableViewCell>;
using ItemPtr = std::shared_ptr<UICollectionReusableView>;
using GesturePtr = std::shared_ptr<UIGestureRecognizer>;

// One bit each, so that sizes and margins combine: Width | Height is 2 + 16 = 18.
enum class Flexible {
    LeftMargin = 1,
    Width = 2,
    RightMargin = 4,
    TopMargin = 8,
    Height = 16,
    BottomMargin = 32
};
Q_DECLARE_FLAGS(Flexibles, Flexible)
Q_DECLARE_OPERATORS_FOR_FLAGS(Flexibles)

enum class Arrow { Up = 1, Down = 2, Left = 4, Right = 8 };
Q_DECLARE_FLAGS(Arrows, Arrow)
Q_DECLARE_OPERATORS_FOR_FLAGS(Arrows)

enum class ControlState { Normal = 0, Highlighted = 1, Disabled = 2, Selected = 4 };
Q_DECLARE_FLAGS(ControlStates, ControlState)
Q_DECLARE_OPERATORS_FOR_FLAGS(ControlStates)

enum class Orientation { Portrait = 1, UpsideDown = 2, LandscapeRight = 3, LandscapeLeft = 4 };

// A bit mask of orientations, as screens report it.
class Orientations {
public:
    constexpr Orientations(std::initializer_list<Orientation> list) {
        for (const auto one : list)
            mask_ |= bit(one);
    }
    static constexpr Orientations all() {
        return {Orientation::Portrait, Orientation::UpsideDown, Orientation::LandscapeRight,
                Orientation::LandscapeLeft};
    }
    [[nodiscard]] constexpr bool contains(Orientation one) const { return mask_ & bit(one); }

private:
    // Portrait is 1 and sets bit 1, so bit 0 stays unused; all() gives 2 + 4 + 8 + 16 = 30.
    static constexpr unsigned bit(Orientation one) { return 1u << static_cast<unsigned>(one); }
    unsigned mask_ = 0;
};

constexpr bool isLandscape(Orientation one) {
    return one == Orientation::LandscapeLeft || one == Orientation::LandscapeRight;
}

// Left follows Bottom and so is 7; a value put between them would move it.
enum class ContentMode { Stretch = 0, Fit = 1, Fill = 2, Top = 5, Bottom = 6, Left };
enum class Alignment { Left = 0, Center = 1, Right = 2 };
enum class LineBreak { Word, Character, Clip, Tail, Middle };
enum class Curve { EaseInOut, EaseIn, EaseOut, Linear };
enum class ControlEvent { TouchDown, TouchUpInside, TouchUpOutside, ValueChanged, EditingChanged };
enum class GestureState { Possible = 0, Began = 1, Changed = 2, Ended = 3, Cancelled = 4, Failed };
enum class ScrollPosition { None, Top, Middle, Bottom };

// Ordered by section and then by row, as the fields are declared: {0, 9} comes before {1, 0}.
// Swapping the fields would change that order.
struct IndexPath {
    int section = 0;
    int row = 0;
    auto operator<=>(const IndexPath &) const = default;
};
