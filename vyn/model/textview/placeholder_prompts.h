#pragma once
// What an empty placeholder says and offers.
#include "vyn/model/shapes/placeholder.h"

#include <QRectF>
#include <QTransform>
#include <QVector>

class QPainter;

/// "Click to add title". The short form, "chart", is that of placeholders on layouts.
QString placeholderPromptText(PlaceholderType type, bool shortForm);

/// Icons that insert a picture, chart, table or the like into an empty placeholder: up to four in a grid.
class KVynObjectPlaceholderPictViewer {
public:
    /// Hit codes of the icons.
    enum Icon { NoIcon = 0, Chart = 13, Table = 14, Picture = 15, Media = 16, SmartArt = 17 };

    explicit KVynObjectPlaceholderPictViewer(PlaceholderType type);

    bool hasIcon() const { return !m_icons.isEmpty(); }
    /// In the middle of the area, upright and of one size on the screen; at a small zoom they shrink with the slide.
    void draw(QPainter *painter, const QRectF &area, double zoom);
    /// In the coordinates of the area last drawn. The icon that is hit is drawn highlighted from then on.
    Icon hitTest(const QPointF &point);

private:
    QVector<Icon> m_icons;
    QVector<QRectF> m_places; ///< device pixels
    QTransform m_toDevice;
    Icon m_hovered = NoIcon;
};
