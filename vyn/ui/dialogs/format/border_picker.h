#pragma once
#include "core/drawing/outline.h"

#include <QWidget>

#include <array>

enum ParaBordersIndex { DownBorder, UpBorder, LeftBorder, TopBorder, BottomBorder, RightBorder, InnerVertical, InnerHorizontal, BorderCount };

/// A sample of the selected cells, two by two at most. Clicks put the current pen on a border, or take the border away when
/// it has that pen already.
class KParaBorderPickCtrl : public QWidget {
    Q_OBJECT
public:
    struct Border {
        drawing::Outline pen;
        bool isPicked = false, isMixed = false;
    };

    explicit KParaBorderPickCtrl(QWidget *parent = nullptr);

    /// Which inner lines the cells have.
    void setInner(bool vertical, bool horizontal);
    void setPen(const drawing::Outline &pen) { m_pen = pen; }
    const drawing::Outline &pen() const { return m_pen; }
    const Border &border(ParaBordersIndex index) const { return m_borders[size_t(index)]; }
    /// Without a signal.
    void setBorder(ParaBordersIndex index, const Border &border);
    bool isBorderPicked(ParaBordersIndex index) const { return border(index).isPicked; }

public Q_SLOTS:
    void setBorderPicked(ParaBordersIndex index, bool picked);
    void toggleBorderPicked(ParaBordersIndex index);

Q_SIGNALS:
    void borderPickedChanged(ParaBordersIndex index, bool picked);
    /// People touched it.
    void borderStateChanged(ParaBordersIndex index);

protected:
    void mouseReleaseEvent(QMouseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    bool exists(ParaBordersIndex index) const;
    QRect frame() const;
    std::vector<QRect> cells(const QRect &all) const;
    ParaBordersIndex borderAt(const QPoint &point) const;

    std::array<Border, BorderCount> m_borders;
    drawing::Outline m_pen;
    bool m_vertical = false, m_horizontal = false;
};
