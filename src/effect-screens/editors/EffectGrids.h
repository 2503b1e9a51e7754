#pragma once

#include "screen-framework/BasegridController.h"

// A picture with its title below, and a flag in its corner while it is the choice.
class AudioEffectCell : public GridViewCell {
public:
    void init() override;
    void setMarked(bool marked);

protected:
    QMarginsF imageEdgeInsets() const override { return {0, 12, 0, 37}; }
    QMarginsF titleEdgeInsets() const override { return {5, 85, 5, 5}; }
    QMarginsF flagEdgeInsets() const override {
        return {bounds().width() - 30, 12, 0, bounds().height() - 42};
    }
};

// Pictures of which one is chosen, and heard at once. The flag follows the effect in force.
class EffectGridController : public BasegridController {
public:
    void viewDidLoad() override;

    int numberOfColumns(GridView &grid) override {
        return std::clamp(static_cast<int>(grid.bounds().width() / 160), 2, 4);
    }
    int numberOfCells(GridView &, int) override { return static_cast<int>(choices_.size()); }
    double widthOfCell() override { return 142; }
    double heightOfCellInSection(int) override { return 120; }
    GridCellPtr gridCellAt(GridViewCellIndex place) override;
    void didCellSelected(GridView &, GridViewCellIndex place) override;

protected:
    struct Choice {
        QString titleKey;
        QString picture;
        QString usageLabel;
    };
    EffectGridController(QList<Choice> choices, QString usageEvent)
        : choices_(std::move(choices)), usageEvent_(std::move(usageEvent)) {}

    virtual int currentChoice() const = 0; // may be none of the grid's
    virtual void choose(int index) = 0;

private:
    int indexOf(GridViewCellIndex place) { return place.row * numberOfColumns(*gridView()) + place.column; }
    void markChoice();

    const QList<Choice> choices_;
    const QString usageEvent_;
    Observation effectChanged_;
};

// The eight most wanted presets of the equalizer.
class EqualizerEffectController : public EffectGridController {
public:
    EqualizerEffectController() : EffectGridController(topPresets(), QStringLiteral("sound_effect")) {}
    NavigationItemPtr navigationBarDescription() override;

private:
    static QList<Choice> topPresets();
    int currentChoice() const override;
    void choose(int index) override;
};

// The reverb's environments.
class ReverbEffectController : public EffectGridController {
public:
    ReverbEffectController() : EffectGridController(environments(), QStringLiteral("env_effect")) {}
    NavigationItemPtr navigationBarDescription() override;

private:
    static QList<Choice> environments();
    int currentChoice() const override;
    void choose(int index) override;
};
