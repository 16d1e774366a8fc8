#pragma once
// Connectors: lines whose ends stay docked to other shapes.
#include "core/drawing/shape.h"

#include <QPoint>
#include <QRect>

#include <vector>

/// Where a line leaves.
enum KOPLDirection : int { DirectionRight = 0, DirectionDown = 1, DirectionLeft = 2, DirectionUp = 3 };
enum KOPLConnectorType : int { ConnectorStraight = 1, ConnectorElbow = 2, ConnectorCurved = 3 };

/// Its shapes take it along.
bool isDockedConnector(const drawing::AbstractShape *shape);
/// Both its ends follow shapes, so that it has no size of its own.
bool hangsBetweenShapes(const drawing::AbstractShape *shape);
/// Where connectors can hold on to the shape, as it is seen.
QVector<QPointF> sitesOnPage(const drawing::AbstractShape &shape);

/// Programs number the sites of many forms differently, and not all say where these are: the one at which the line ends, if it ends at
/// the shape. Freeforms may get a new one. told: its number in the file.
int siteWhereLineEnds(const drawing::AbstractShape &connector, bool isStart, drawing::AbstractShape &shape, int told);

/// LibreOffice writes some lines turned around, so that their arrows would lead back, and all elbows and curves with a single bend,
/// so that they would run through their shapes.
void turnToItsShapes(drawing::AbstractShape &connector);

/// Both ends of one connector, for changing them.
class ConnectionData {
public:
    explicit ConnectionData(drawing::AbstractShape *connector)
        : m_connector(connector)
    {
    }
    IKShape *connector() const { return m_connector.get(); }
    /// Docked to that shape at one of its first siteCount sites.
    bool hasConnection(unsigned shapeId, int siteCount) const;
    bool isStartConnectedTo(unsigned shapeId) const;
    int startSite() const;
    /// -1 undocks.
    void setStartSite(int site);
    bool isEndConnectedTo(unsigned shapeId) const;
    int endSite() const;
    void setEndSite(int site);

private:
    ObjectRef<drawing::AbstractShape> m_connector;
};

/// Lives while a shape gets another form: afterwards what is docked to it stays docked, each end where it was, if the outline still
/// runs there, else at the nearest site that is new.
class KConnectionSiteKeeper {
public:
    explicit KConnectionSiteKeeper(drawing::AbstractShape *shape);
    ~KConnectionSiteKeeper();
    KConnectionSiteKeeper(const KConnectionSiteKeeper &) = delete;
    KConnectionSiteKeeper &operator=(const KConnectionSiteKeeper &) = delete;

private:
    QVector<QPointF> sites() const;
    int siteFor(const QPointF &end) const;
    drawing::AbstractShape *const m_shape;
    const QVector<QPointF> m_before;
    std::vector<ConnectionData> m_kept;
};

class KConnectHelper2 {
public:
    /// Lays out anew what is docked to the shape or to shapes inside it, and the shape itself when it is a connector.
    static HRESULT UpdateAllConnections(IKShape *shape);
    /// The same for many of one page.
    static HRESULT UpdateAllConnections(const std::vector<drawing::AbstractShape *> &shapes);
    /// The shape at the start (0) or end (1), with a reference. Negative for a free end.
    static HRESULT GetConnectee(IKShape *connector, int end, IKShape **shape, int *site);
    static KOPLDirection AngleToDir(drawing::Angle angle);
};

KOPLConnectorType _getCxnStyleFrom(const drawing::AbstractShape *connector);

/// Finds the way of a connector between two docking points around the shapes there. Twips.
class KConnectRouter2 {
public:
    void SetConnectType(KOPLConnectorType type) { m_type = type; }
    /// The rectangles are those of the docked shapes; null ones for free ends.
    void SetParameter(const QPoint &begin, const QPoint &end, KOPLDirection beginDirection, KOPLDirection endDirection,
        const QRect &beginRect, const QRect &endRect);
    HRESULT Arrange();
    HRESULT GetPoints(std::vector<QPoint> *points) const;
    /// Gives the connector the place, turn and form of the way. keepType: only when it is of that kind already.
    /// keepAdjusts: bends that the user moved stay where they are, if they can.
    HRESULT ConvertToShape(IKShape *connector, bool keepType, bool keepAdjusts) const;

    /// Docks the connector to these sites and lays it out. Null shapes leave an end as it is.
    static HRESULT RerouteConnector(IKShape *connector, IKShape *begin, int beginSite, IKShape *end, int endSite);

private:
    KOPLConnectorType m_type = ConnectorStraight;
    QPoint m_begin, m_end;
    KOPLDirection m_beginDirection = DirectionRight, m_endDirection = DirectionLeft;
    QRect m_beginRect, m_endRect;
    std::vector<QPoint> m_points;
};
