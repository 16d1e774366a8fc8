#pragma once
// Line callouts while they are dragged: a text box, and a line of one to three pieces from it to what it points at.
#include "core/drawing/rubber.h"

#include <QPoint>
#include <QRect>

struct IKShape;

/// A callout as it was when the drag began. All in the coordinates of the drag.
struct CalloutArgument {
    /// 0 no line callout; 2, 3, 4 for a line of one, two and three pieces (1 is a straight one).
    int type = 0;
    QRect rect;
    QPoint points[4]; ///< from the text box to the tip
};

/// The text box, and the points of the line that are in use.
struct CalloutResult {
    QRect rect;
    QPoint points[4];
    int count = 0;
};

class CalloutArrangerImplBase {
public:
    /// The text box takes this place; the line keeps its tip.
    void Arrange(const QRect &rect);
    /// One point of the line moves. The text box stays at its end of the line.
    void Arrange(int index, const QPoint &point);
    const CalloutResult &result() const { return m_result; }

private:
    friend class CalloutArranger;
    void placeBox();

    CalloutResult m_result;
};

class CalloutArranger {
public:
    void SetArguments(const CalloutArgument &argument);
    CalloutArrangerImplBase *impl() { return &m_impl; }

private:
    CalloutArrangerImplBase m_impl;
};

int _GetCalloutType(IKShape *shape);
/// Type and properties, without the places.
HRESULT _ExtractCalloutProps(IKShape *shape, CalloutArgument *out);
/// All of it, as the shape stands: twips of its parent.
HRESULT _ExtractCalloutArgument(IKShape *shape, CalloutArgument *out);
/// The adjust values that give the shape this form.
HRESULT _FillRubberStruct(IKShape *shape, const CalloutResult &result, ZavRubberStruct *out);
