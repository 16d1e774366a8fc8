#pragma once
#include <QList>

namespace drawing {

class AbstractShape;

/// Takes a vector picture apart into shapes that people can change one by one.
class SvgToShapeConverter {
public:
    explicit SvgToShapeConverter(AbstractShape *picture)
        : m_picture(picture)
    {
    }
    bool convertCheck() const;
    /// They lie on the page where the picture shows them, just above it; the picture stays. One group when there are
    /// several. Null when nothing of it can be a shape. The caller's transaction takes it up.
    AbstractShape *convert() const;

private:
    AbstractShape *m_picture;
};

}
