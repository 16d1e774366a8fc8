#pragma once
// Labels that stay in one line while the plan they belong to becomes smaller.
#include <QList>
#include <vector>

class AbstractVisual;

namespace drawing {
class AbstractTextframeVisual;
}

/// Letters keep their size when several shapes are made smaller at once; a price would stand digit under digit.
class KeptLines {
public:
    /// All texts in the shapes, before these change.
    explicit KeptLines(const QList<AbstractVisual *> &shapes);
    /// To be called after the change, in the same transaction.
    void restore() const;

private:
    struct Label {
        drawing::AbstractTextframeVisual *text;
        bool isShort; ///< a text box with a price or a measure; its second line would lie on the next one
    };

    std::vector<Label> m_labels; ///< their lines end only where somebody ended them
};
