#pragma once
#include <QList>

namespace drawing {

class AbstractShape;

/// Draws a vector picture with shapes. Its colours and lines are those that show now.
class SvgToShapeConverter {
public:
    explicit SvgToShapeConverter(AbstractShape *picture);

    /// False for other shapes, and for drawings with photographs in them, which no form can take up.
    bool convertCheck() const;
    /// On top of the page, where the picture shows them; borrowed. In the caller's step.
    QList<AbstractShape *> convert() const;

private:
    AbstractShape *m_picture;
};

}
