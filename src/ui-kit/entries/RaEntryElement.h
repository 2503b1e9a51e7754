#pragma once

#include <QString>
#include <memory>

struct RaEntryElement;

class RaEntryElementDelegate {
public:
    virtual ~RaEntryElementDelegate() = default;
    virtual void RaEntryDidBeginEditingElement(RaEntryElement &) {}
    virtual bool RaEntryShouldChangeCharactersInRange(int start, int length, RaEntryElement &) {
        Q_UNUSED(start)
        Q_UNUSED(length)
        return true;
    }
    virtual void RaEntryEditingChangedForElement(RaEntryElement &) {} // by the user; it has the text already
    virtual void RaEntryAutoCompleted(RaEntryElement &) {}
    virtual void RaEntryDidEndEditingElement(RaEntryElement &) {}   // after the text was checked
    virtual void RaEntryShouldReturnForElement(RaEntryElement &) {} // after the focus has moved on
    // True when it shows the element's errMsg itself; the entry then shows nothing.
    virtual bool RaEntryShowErrorMessage(RaEntryElement &) { return false; }
};

// Decides on the icon, and on the rule that the text must keep.
enum class EntryType { Plain = 0, Email = 1, Password = 2, Nickname = 3, Search = 4 };
enum class ReturnKey { Default = 0, Next = 4, Search = 6, Done = 9 };

// What a line of a form holds. An RaEntryView shows it and keeps it up to date.
struct RaEntryElement {
    QString textValue = {};
    QString placeholder = {};
    EntryType entryType = EntryType::Plain;
    ReturnKey returnKeyType = ReturnKey::Default;
    bool secureTextEntry = false;
    bool isFirstResponder = false; // takes the focus as soon as it is shown
    std::weak_ptr<RaEntryElementDelegate> delegate = {};

    int tag = 0;         // its view's, from the first editing on
    bool isValid = true; // until a check fails
    QString errMsg = {};
};

using EntryElementPtr = std::shared_ptr<RaEntryElement>;
