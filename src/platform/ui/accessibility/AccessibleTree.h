#pragma once

#include "platform/ui/accessibility/AccessibleElement.h"
#include "platform/ui/accessibility/AccessibleRows.h"

#include <map>

class UIWindow;

// All there is to hear in a window, in the order in which one reads it. Views that only hold others or adorn
// them are left out, and so is what can't be reached, because it is hidden or lies under an alert, a menu or
// another screen. What a list or a page would scroll to is there, though of a very long list only the rows
// near the screen.
class AccessibleTree {
public:
    static constexpr int Whole = -1;
    static constexpr int NextList = -2; // and below: the rows after a heading

    // What a thing is known by, although its view may go on to serve another row.
    struct Place {
        const UIView *view = nullptr; // of a row and what is in it: the list
        int mark = Whole;             // or a part of it, from 0
        const UIView *list = nullptr;
        int row = -1;        // that it is or lies in
        bool isText = false; // only what the thing says, beside those in it
        auto operator<=>(const Place &) const = default;
        [[nodiscard]] Place ofRow() const { return list ? Place{list, Whole, list, row} : *this; }
    };
    struct Node {
        Place place;
        AccessibleElement element = {}; // with the name that was found for it
        QRectF frame = {};              // in the window
        QMarginsF inset = {};           // of a list that lies under bars
        int parent = None;
        std::vector<int> children = {};   // nodes, and rows without a view
        int rows = 0;                     // of a whole list, with those far from the screen
        bool isLong = false;              // there are such
        std::weak_ptr<UIView> owner = {}; // the place's view
        std::weak_ptr<UIView> touched = {};
        QRectF touchedArea = {}; // in that view
        bool isGround = false;   // what other things leave of the view
    };
    static constexpr int None = -1;
    static constexpr int childOfRow(int row) { return -2 - row; }
    static constexpr int rowOfChild(int child) { return -2 - child; }

    AccessibleTree() = default;
    explicit AccessibleTree(UIWindow &window);

    [[nodiscard]] const std::vector<Node> &nodes() const { return nodes_; }
    [[nodiscard]] const std::vector<int> &top() const { return top_; }
    [[nodiscard]] const Node &at(int node) const { return nodes_[static_cast<std::size_t>(node)]; }
    [[nodiscard]] const Node *find(const Place &place) const; // null: it isn't there any more
    [[nodiscard]] const Node *nodeOf(const UIView &touched) const;
    // That has this row, which may lie beyond its children.
    [[nodiscard]] const Node *listOf(const Place &row) const;
    [[nodiscard]] int numberOf(const Node &node) const { return static_cast<int>(&node - nodes_.data()); }
    [[nodiscard]] Place placeOf(const Node &parent, int child) const;
    [[nodiscard]] bool liesIn(const Node &node, int parent) const;  // at any depth
    [[nodiscard]] std::vector<const Node *> inReadingOrder() const; // each before what lies in it
    // The deepest that lies there, among these and all in them.
    [[nodiscard]] const Node *nodeIn(QPointF point, const std::vector<int> &among) const;

    static bool holdsThings(QAccessible::Role role);
    // One that is part of another thing only adds to what that is called.
    static bool isText(const AccessibleElement &element);
    // The same of one row, which may be in no window.
    static AccessibleElement elementOf(UIView &row);

private:
    class Walk;
    friend class AccessibleNames;
    Node &edit(int node) { return nodes_[static_cast<std::size_t>(node)]; }
    std::vector<int> &childrenOf(int parent) { return parent == None ? top_ : edit(parent).children; }
    int add(Node node);
    void drop(const Node &node);

    std::vector<Node> nodes_;
    std::vector<int> top_;
    std::map<Place, int> places_;
};
