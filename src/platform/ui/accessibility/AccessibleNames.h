#pragma once

#include "platform/ui/accessibility/AccessibleTree.h"

// What things are called. A view may say it itself; else it is what the texts in it say, or those in its row
// or beside it.
class AccessibleNames {
public:
    struct Text {
        QString text;
        QRectF frame;
    };
    static QString joined(std::vector<Text> texts);

    explicit AccessibleNames(AccessibleTree &tree) : tree_(tree) {}
    void nameAll();
    // After that, in a whole window
    void dropSecondWaysOut();
    void addOwnTexts();

private:
    using Node = AccessibleTree::Node;
    bool becameItsOnlyThing(Node &row);
    bool isFiller(Node &row);
    void dissolve(Node &ground);
    [[nodiscard]] QString joinedNamesIn(const Node &thing) const;
    [[nodiscard]] QString titleIn(const Node &dialog) const;
    [[nodiscard]] const Node *textBeside(const Node &thing) const;
    [[nodiscard]] QString ownTextOf(const Node &thing) const;
    [[nodiscard]] QRectF groundOf(const Node &thing) const;

    AccessibleTree &tree_;
};
