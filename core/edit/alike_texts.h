#pragma once
#include <QList>

namespace drawing {

class AbstractShape;

/// Buttons show what selected texts have in common: of thousands that look alike, one tells them all.
class AlikeTexts {
public:
    /// Without shapes whose text looks as that of another one. Sought once, until the selection or the document changes.
    const QList<AbstractShape *> &oneOfEach(const QList<AbstractShape *> &shapes);

private:
    QList<AbstractShape *> m_all, m_kept;
    unsigned m_changeNumber = 0;
};

}
