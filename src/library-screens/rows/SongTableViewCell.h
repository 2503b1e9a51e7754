#pragma once

#include "library-screens/rows/SongContentView.h"
#include "platform/ui/scrolling/UITableViewCell.h"

class IndicatorView;
class SongListItemPanel;

// The row of every song list: the skin's ground and its mark for the selected row, under one content view.
class SongTableViewCell : public UITableViewCell {
public:
    [[nodiscard]] static double usualHeight(); // one line on the pad, two on the phone

    SongContentView &songContentView() const { return *songContentView_; }

    int index() const { return songContentView_->index(); }
    void setIndex(int index) { songContentView_->setIndex(index); } // in the whole list, from 1
    void configWithTheme(const SongListItemPanel &panel);           // after that: the grounds take turns

    void setEditing(bool editing) override;
    AccessibleElement accessibleElement() override;

protected:
    void setSongContentView(std::shared_ptr<SongContentView> view);

private:
    std::shared_ptr<SongContentView> songContentView_;
    std::shared_ptr<IndicatorView> indicatorView_;
};

// The style of a row is the class of its content:
//     const auto cell = table.dequeue<SongTableViewCell_iPad<OnlineSongContentView_iPad>>();
//     cell->content().setPickCount(song.pick_count);
template <class Content>
class SongTableViewCell_iPad : public SongTableViewCell {
public:
    void init() override {
        SongTableViewCell::init();
        setSongContentView(make<Content>({}));
    }
    Content &content() const { return static_cast<Content &>(songContentView()); }
};
