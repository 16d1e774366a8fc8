#pragma once
// Scrolling of panes whose contents are one large area.
#include "vyn/view/panes/pane.h"

struct IKScrollBar;

/// Keeps the two scroll bars of the view and the offset of the pane in line with the contents. Sizes and positions are
/// twips of the pane.
class KScrollHandler : public KPaneBase {
public:
    HRESULT UpdateScrollBars(
        const QSize &client, KCoordService *coord, int message, int request, int position) override;
    HRESULT RequestEnsureVisible() override;
    HRESULT ScrollToRect(const QSize &client, KCoordService *coord, const QRect &twips) override;
    HRESULT SetScrollPosition(const QSize &client, KCoordService *coord, const QPoint &twips) override;

protected:
    enum BarPolicy { NeverShown, ShownWhenNeeded, AlwaysShown };

    virtual QSizeF GetContentExtent() const = 0;
    /// Where to scroll to so that the current item is seen. E_FAIL: stay.
    virtual HRESULT GetEnsurePosition(const QRectF &visible, QPointF *position) const { return E_FAIL; }
    /// The position near the given one at which a whole row begins.
    virtual double SnapVertical(double position) const { return position; }
    virtual void GetVerticalSteps(const QRectF &visible, int *line, int *page) const;
    virtual BarPolicy GetHorizontalBarPolicy() const { return ShownWhenNeeded; }
    virtual BarPolicy GetVerticalBarPolicy() const { return ShownWhenNeeded; }
    /// Whether everything would be seen if the view were that many pixels wider. Panes whose zoom follows their width
    /// need a bar sometimes only because there is one.
    virtual bool FitsWithoutVerticalBar(const QSize &client, const KCoordService *coord, int thickness) const
    {
        return false;
    }

private:
    void moveTo(QPointF position, const QSize &client, KCoordService *coord);

    QPointF m_position; ///< what lies in the view's upper left corner
    double m_zoom = 0; ///< of the last update
    double m_contentHeight = 0;
    bool m_ensureVisible = false;
};

/// The position that shows the range from a to b with the least movement.
double scrolledToRange(double position, double visible, double a, double b);
void ConfigureScrollBar(IKScrollBar *bar, double extent, double visible, double position, int line, int page);
