#pragma once
// Scrolling of panes whose contents are one large area.
#include "vyn/view/panes/pane.h"

#include <optional>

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

    /// Windows try several sizes when they come to the front. Until people see one of them, each begins where they left the
    /// pane, and the old size brings that back. client: that size. showsCurrent: others show the current item, too.
    void leavePlace(const QSize &client, bool showsCurrent);
    void placeSeen() { m_left.reset(); }

private:
    void moveTo(QPointF position, const QSize &client, KCoordService *coord);

    struct Place {
        QPointF position {}; ///< what lies in the view's upper left corner
        double zoom = 0; ///< of the last update
        double contentHeight = 0;
    };
    struct LeftPlace {
        Place place;
        QSize client;
        bool showsCurrent;
    };
    Place m_place;
    std::optional<LeftPlace> m_left;
    bool m_ensureVisible = false;
};

/// The position that shows the range from a to b with the least movement.
double scrolledToRange(double position, double visible, double a, double b);
void ConfigureScrollBar(IKScrollBar *bar, double extent, double visible, double position, int line, int page);
