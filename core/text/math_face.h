#pragma once
// Equations as the text engine sees them. The mathematics library implements both faces.
#include "core/base/unknown.h"

#include <QRectF>
#include <QVector>

class QPainter;
class QString;
struct ITextStream;
struct TxBeanGCPRange;
namespace zav {
class KPropertyBagRef;
}

/// One line of a laid-out equation, in twips.
struct MathBox {
    qreal width = 0, ascent = 0, descent = 0;
};

struct MathPaintContext {
    uint32_t color = 0xFF000000; ///< 0xAARRGGBB
    double scale = 1; ///< of the sizes in the text
    bool hints = true; ///< boxes of empty places and "Type equation here.", for whoever edits
};

enum class MoveDirection { Left, Right, Up, Down };

/// The layout of one equation for one width. Owned by its manager, valid until the text changes.
/// Positions count in the text. Points and rectangles are twips from where the baseline of their line begins.
class IMathLayout {
public:
    virtual ~IMathLayout() = default;
    /// More than one only for broken display equations.
    virtual int lineCount() const = 0;
    /// Those of display equations are as wide as the text; the equation has its place in them.
    virtual MathBox box(int line) const = 0;
    virtual int lineAt(int position) const = 0;
    virtual void paint(QPainter *painter, QPointF baseline, int line, const MathPaintContext &context) const = 0;
    virtual int positionAt(QPointF point, int line, bool *after) const = 0;
    virtual QRectF caretRect(int position) const = 0;
    /// -1 leaves the equation.
    virtual int nextPosition(int position, MoveDirection direction) const = 0;
    virtual QVector<QRectF> selectionRects(int start, int end, int line) const = 0;
};

/// The equations of one text frame. What the text engine calls; the mathematics library adds the rest of the interface.
/// Everything here returns after one test when the text has no equation.
struct IKOMathTextFace : IUnknown {
    virtual bool hasMath() const = 0;
    /// The top-level equation at the position (start <= position < end); false when there is none.
    virtual bool mathRangeAt(int position, TxBeanGCPRange *range) const = 0;
    /// width 0: as wide as it is. shown: the stream whose formats are seen, where a pane has a look of its own; null:
    /// those of the text.
    virtual IMathLayout *layout(const TxBeanGCPRange &math, double width, double scale, ITextStream *shown) = 0;

    virtual void ensureMathValidOnTextInsert(int position, int n) = 0;
    /// Widens the range so that no function loses a single mark.
    virtual void ensureMathValidOnTextDelete(TxBeanGCPRange *range, bool byUser) = 0;
    virtual void enusureMathPropChangeIntegrity(TxBeanGCPRange *range) = 0;
    virtual void makeRangeIntegral(TxBeanGCPRange *range) const = 0;
    virtual bool IsEditingMath() const = 0;
    /// Whether the letter there is a name by itself: "ax" is a times x, "sin" is a word.
    virtual bool isVariable(int) const { return false; }
    /// While locked, text and formats are stored exactly as they are given. Counts.
    virtual void LockMathEdit(bool) { }
    /// Gives new text the format of the equation it comes to, or takes that of its neighbour away.
    /// A null bag stands for the format of the character before.
    virtual void fitInserted(int, QString &, zav::KPropertyBagRef &) { }
    /// Moves those that stand on lines of their own, as paragraphs are aligned (TxAlign).
    virtual void align(const TxBeanGCPRange &, int) { }
    /// The caret or selection of the user.
    virtual void selectionMoved(const TxBeanGCPRange &) { }
};
Z_NAMED_IID(IKOMathTextFace)

/// Takes away what only letters of equations have: their lean and font, too.
void leaveMath(zav::KPropertyBagRef *look);

/// While it lives, text and formats go in exactly as they are given. Whoever changes a text run by run needs it: what is
/// meant for one run of an equation would else go to the whole function around it.
class ExactRuns {
public:
    /// Null where the text has no equations.
    explicit ExactRuns(IKOMathTextFace *math)
        : m_math(math)
    {
        if (m_math)
            m_math->LockMathEdit(true);
    }
    ~ExactRuns()
    {
        if (m_math)
            m_math->LockMathEdit(false);
    }
    ExactRuns(const ExactRuns &) = delete;
    ExactRuns &operator=(const ExactRuns &) = delete;

private:
    IKOMathTextFace *m_math;
};
