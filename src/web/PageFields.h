#pragma once

#include "web/PageHand.h"
#include "web/PageInput.h"

#include <array>
#include <optional>

// The text fields of a page: what is typed, composed, copied and pasted, and where the cursor stands.
class PageFields : PageInput::Listener {
public:
    PageFields(PageView &view, PageHand &hand);
    ~PageFields() override;
    PageFields(const PageFields &) = delete;
    PageFields &operator=(const PageFields &) = delete;

    void press(unsigned key, unsigned modifiers);
    void compose(const PageInput::Text &text);
    void edit(const std::string &command, const std::string &text); // "Copy", "InsertText" with the text
    // By the user or for a touch: the engine lets a page copy nothing by itself.
    void copied(const std::string &text);
    void copyArrived(int number) { knownCopies_ = number; } // the player pastes it from now on
    void frameMoved(const std::string &place);              // the one whose text is edited

private:
    void cursorMoved(const GdkRectangle &place, bool isSecret) override;
    void editingEnded() override;

    PageView &view_;
    PageHand &hand_;
    const Owned<WebKitInputMethodContext> input_{PageInput::create(*this)};
    std::string copied_; // the last time
    int copies_ = 0, knownCopies_ = 0;
    std::optional<GdkRectangle> cursor_; // in the text of the frame
    bool isSecret_ = false;
    std::array<double, 2> frame_{}; // where that text begins, in the picture
};
