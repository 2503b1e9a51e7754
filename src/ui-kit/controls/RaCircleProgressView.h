#pragma once

#include "platform/ui/views/UIView.h"

// Two shares of one whole, the second over the first: what is buffered and what is played. 40 x 40 points
// and white unless it is told otherwise.
class RaCircleProgressView : public UIView {
public:
    enum class Type { Line = 0, Ring = 2 }; // from the left edge, or clockwise from the top

    void init() override;
    void setType(Type type) { change(type_, type); }

    double progress() const { return progress_; }
    void setProgress(double progress) { change(progress_, progress); }
    double progress2() const { return progress2_; }
    void setProgress2(double progress) { change(progress2_, progress); }
    void setIgnoreProgress(bool ignore) { change(ignoreProgress_, ignore); } // a line shows only the second
    void setProgressTintColor(const QColor &color) { change(tint_, color); }
    void setProgress2TintColor(const QColor &color) { change(tint2_, color); } // of a line

protected:
    void paintContent(QPainter &painter) override;

private:
    static constexpr QColor Blue{51, 153, 255};

    template <class T>
    void change(T &value, const T &to) {
        if (std::exchange(value, to) != to)
            contentChanged();
    }
    void paintLines(QPainter &painter) const;
    void paintRing(QPainter &painter) const;

    Type type_ = Type::Line;
    double progress_ = 0;
    double progress2_ = 0;
    bool ignoreProgress_ = false;
    QColor tint_ = Qt::white;
    QColor tint2_ = Blue;
};
