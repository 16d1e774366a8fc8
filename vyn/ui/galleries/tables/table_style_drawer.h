#pragma once
#include "vyn/tables/styles/table_style.h"

class QPainter;
class QRectF;
namespace drawing {
class IThemeAgent;
}

/// A small table of five rows and columns in a style, with a dash in each cell for its text.
class KTableStyleDrawer {
public:
    /// Options: objtable::KTableStyleOptions, the parts that stand out.
    KTableStyleDrawer(drawing::IThemeAgent *theme, unsigned options)
        : m_theme(theme)
        , m_options(options)
    {
    }
    /// Not coloured: in greys.
    void DrawStyle(QPainter *painter, const QRectF &rect, const objtable::TableStylePtr &style, bool colored = true) const;

private:
    drawing::IThemeAgent *m_theme;
    unsigned m_options;
};
