#pragma once
// Samples that look as the borders of tables do.
#include "core/app/gallery/gallery_model.h"
#include "vyn/commands/tables/table_borders.h"

/// One straight line. slanted: dots stay round on diagonals.
void drawLineStyleSample(QPainter *painter, const QPoint &from, const QPoint &to, drawing::LineDashType dash, double points,
    const QColor &color, bool slanted = false);

/// A row of a gallery: the width's name, if any, and the line.
class BorderSampleItem : public KGalleryModelAbstractItem {
public:
    BorderSampleItem(KGalleryAbstractModel *model, drawing::LineDashType dash, double points, const QString &text = {});
    /// Null: the colour of texts.
    void setColor(const QColor &color) { m_color = color; }
    void setDash(drawing::LineDashType dash) { m_dash = dash; }
    QSize sizeHint(ViewType type) const override;
    void drawContent(QPainter *painter, const QRect &rect, ViewType type) override;

private:
    drawing::LineDashType m_dash;
    double m_points;
    QColor m_color;
};

/// One for each of kBorderPoints.
QVector<BorderSampleItem *> addBorderWidths(KGalleryAbstractModel *model);
/// One for each of kBorderDashes.
QVector<BorderSampleItem *> addBorderDashes(KGalleryAbstractModel *model);
