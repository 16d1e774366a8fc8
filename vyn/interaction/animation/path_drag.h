#pragma once
#include "core/layer/input.h"
#include "vyn/animation/model/motion_path.h"

/// The handles around motion paths, and what dragging one of them does to all that are selected. Points are twips of the
/// slide, pixel is an unscaled one in twips.
class KEzuObjectUilHelper {
public:
    enum Grip { None, Outline, Turn, TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left, LineStart, LineEnd };
    static QPointF placeOf(const TurnedPath &path, Grip grip, double pixel);
    static Grip gripAt(const TurnedPath &path, const QPointF &point, double pixel);
    /// Without its turn; what turnOf() answers leads from there to the slide.
    static QRectF frameOf(const TurnedPath &path);
    static QTransform turnOf(const TurnedPath &path);

    KEzuObjectUilHelper() = default;
    /// path: the one whose handle it is.
    KEzuObjectUilHelper(Grip grip, const TurnedPath &path, const QPointF &from)
        : m_grip(grip)
        , m_path(path)
        , m_from(from)
        , m_to(from)
    {
    }
    Grip grip() const { return m_grip; }
    const TurnedPath &path() const { return m_path; }
    QPointF way() const { return m_to - m_from; }
    void moveTo(const QPointF &to) { m_to = to; }
    void setKeys(ZAV_ShiftState keys) { m_keys = keys; }

    /// isOwn: the path whose handle it is.
    TurnedPath changed(const TurnedPath &path, bool isOwn) const;

private:
    TurnedPath moved(const TurnedPath &path) const;
    TurnedPath turned(const TurnedPath &path) const;
    TurnedPath resized(const TurnedPath &path) const;
    TurnedPath pulled(const TurnedPath &line) const;
    /// What a path is turned about.
    QPointF pivotOf(const TurnedPath &path) const;

    Grip m_grip = None;
    TurnedPath m_path;
    QPointF m_from, m_to;
    ZAV_ShiftState m_keys = 0;
};
