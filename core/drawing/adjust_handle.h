#pragma once
// The yellow handles of a shape for scripts and tools: each drives one or two adjust values.
#include "core/base/unknown.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/rubber.h"

#include <QPoint>

struct IKShape;

/// One handle of a shape. Places are the shape's own coordinates in twips, before its turn.
struct IKAdjustHandle : IUnknown {
    /// What a direction of the handle drives: nothing, or the adjust value at that position (from 0).
    struct Target {
        enum Kind { None = 0, AdjustValue = 3 };
        int kind = None;
        int position = -1;
    };
    virtual HRESULT GetPosition(const QSizeF &size, QPointF *out) = 0;
    /// The values that bring the handle nearest to a point: one for each direction.
    virtual HRESULT GetValues(const QPointF &point, const QSizeF &size, int out[2]) = 0;
    virtual HRESULT GetTargets(Target out[2]) = 0;
    virtual HRESULT IsPolar(BOOL *out) = 0;
    /// Least and greatest value of a direction (0 or 1). Fails when it drives nothing.
    virtual HRESULT GetRange(const QSizeF &size, int direction, double *least, double *greatest) = 0;
};
Z_NAMED_IID(IKAdjustHandle)

struct IKAdjustHandles : IUnknown {
    virtual HRESULT GetCount(int *out) = 0;
    virtual HRESULT GetHandle(int index, IKAdjustHandle **out) = 0;
};
Z_NAMED_IID(IKAdjustHandles)

/// Answered by every shape.
struct IKAdjustHandleSource : IUnknown {
    /// As the shape is now; ask again after it changed.
    virtual HRESULT GetHandles(IKAdjustHandles **out) = 0;
};
Z_IID(IKAdjustHandleSource, "06BBAE34-B6A9-4EAE-A1FD-EFED61A4C3B4")

/// A new source for the shape, which it keeps alive; out with a reference.
HRESULT createAdjustHandleSource(IKShape *shape, void **out);

/// A handle together with its shape, as scripts hold it.
struct IZavAdjustHandle : IUnknown {
    virtual HRESULT GetHandlePos(QPoint *out) = 0;
    virtual HRESULT GetOrgAdjustHandlePos(QPoint *out) = 0;
    /// First and second direction change their places.
    virtual HRESULT IsHandleSwitch(BOOL *out) = 0;
    virtual HRESULT GetPolor(BOOL *out) = 0;
    virtual HRESULT IsLinearHandle(BOOL *out) = 0;
    virtual HRESULT GetLinearXRange(int *least, int *greatest) = 0;
    virtual HRESULT GetLinearYRange(int *least, int *greatest) = 0;
    virtual HRESULT GetRadiusRange(int *least, int *greatest) = 0;
    virtual HRESULT GetHandleToken(int *first, int *second) = 0;
    virtual HRESULT GetAdjustHandlePos(int *first, int *second) = 0;
    virtual HRESULT SetAdjustHandlePos(int first, int second) = 0;
};
Z_IID(IZavAdjustHandle, "C9B71310-20F6-40B4-84DE-68800E6DDD9B")

/// Made counted by KComObject; useless before Init.
class KAdjustment : public IZavAdjustHandle {
    Z_MAP_BEGIN(KAdjustment)
    Z_ITEM(IZavAdjustHandle)
    Z_MAP_END
public:
    void zimpFinalConstruct() { }
    void zimpFinalRelease() { Term(); }
    virtual ~KAdjustment() = default;

    /// Holds references on both until Term.
    HRESULT Init(IKShape *shape, IKAdjustHandle *handle);
    void Term();

    HRESULT GetHandlePos(QPoint *out) override;
    HRESULT GetOrgAdjustHandlePos(QPoint *out) override;
    HRESULT IsHandleSwitch(BOOL *out) override;
    HRESULT GetPolor(BOOL *out) override;
    HRESULT IsLinearHandle(BOOL *out) override;
    HRESULT GetLinearXRange(int *least, int *greatest) override;
    HRESULT GetLinearYRange(int *least, int *greatest) override;
    HRESULT GetRadiusRange(int *least, int *greatest) override;
    HRESULT GetHandleToken(int *first, int *second) override;
    HRESULT GetAdjustHandlePos(int *first, int *second) override;
    /// Changes the shape. The caller's transaction takes it up.
    HRESULT SetAdjustHandlePos(int first, int second) override;

private:
    HRESULT range(int direction, int *least, int *greatest);
    QSizeF size() const;

    IKShape *m_shape = nullptr;
    IKAdjustHandle *m_handle = nullptr;
    QPoint m_original;
};
