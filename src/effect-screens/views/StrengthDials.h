#pragma once

#include "platform/ui/views/UIView.h"

class TVCircularProgressView;
class UILabel;
struct TAEqualizerModel;

// Three rings side by side, for bass, treble and surround.
class StrengthDials : public UIView {
public:
    enum class Style {
        Lettered, // small, with "B", "T" and "S" inside
        Captioned // with the per cent inside and a word below
    };
    explicit StrengthDials(Style style) : style_(style) {}
    void init() override;

    void setStrengths(const TAEqualizerModel &model);
    void setOnBlue(bool onBlue); // else its ground is white

    QString readableText() const override;
    void layoutSubviews() override;

private:
    struct Dial {
        std::shared_ptr<TVCircularProgressView> ring;
        std::shared_ptr<UILabel> inside;
        std::shared_ptr<UILabel> caption;
    };

    Style style_;
    std::vector<Dial> dials_;
};
