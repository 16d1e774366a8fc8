#pragma once
// Tools that span panes: a command switches a shared state on, and the handlers of all panes look at it.
#include "core/base/ptr.h"
#include "core/layer/msg_handler.h"

#include <QHash>
#include <QMap>
#include <QVector>

#include <functional>

class GlobalFilterMgr;
namespace drawing {
class AbstractShape;
}

/// Type of a shared state: class in the high 16 bits, tool in the low ones.
enum ZAVShareFilterType : uint32_t {
    ShareFormatPainter = 0x20000,
    ShareTextFormatPainter = 0x20001,
    ShareSlideFormatPainter = 0x20002,
    ShareAnimationPainter = 0x20003,
    ShareTextBoxSample = 0x20004,
    ShareCreateShape = 0x40000,
    ShareCreateConnector = 0x40001,
    ShareCreateCurve = 0x40002,
    ShareCreateFreeCurve = 0x40003,
    ShareCreateLine = 0x40004,
    ShareCreateCallout = 0x40005,
    ShareCreatePolygon = 0x40006,
    ShareCreateTextBox = 0x40007,
    ShareAddSignature = 0x40008,
    ShareCreatePlaceholder = 0x4000A,
    ShareDrawTable = 0x4000B,
    ShareDrawInk = 0x4000C,
    ShareSelectTool = 0x50000,
    ShareOffScreen = 0xB0000,
};
/// Painters, drawing tools …; at most one of the painters and drawing tools is active at a time.
enum ZAVShareFilterClass : uint32_t { SharePainters = 2, ShareDrawingTools = 4, ShareSelectTools = 5 };
/// The process-wide handler that edits animations.
constexpr uint32_t AnimationEditHandler = 0x70000;

struct IFilterShareInfo : IUnknown {
    virtual uint32_t type() const = 0;
    virtual bool isActive() const = 0;
    /// Ends the tool everywhere: resets the state, then tells every registered handler.
    virtual void clear() = 0;
    /// Not counted: handlers unregister themselves.
    virtual void registerFilter(IKSharedMsgHandler *handler) = 0;
    virtual void unregisterFilter(IKSharedMsgHandler *handler) = 0;
    virtual bool hasEnterCaptureState() const = 0;
    virtual void setFilterMgr(GlobalFilterMgr *manager) = 0;
};
Z_IID(IFilterShareInfo, "AA0F81D8-28DA-4DD6-9426-52AE02858890")

class DefaultFilterShareInfo : public IFilterShareInfo {
    Z_MAP_BEGIN(DefaultFilterShareInfo)
    Z_ITEM(IFilterShareInfo)
    Z_MAP_END
public:
    virtual ~DefaultFilterShareInfo() = default;

    bool isActive() const override { return m_active; }
    void clear() override;
    void registerFilter(IKSharedMsgHandler *handler) override;
    void unregisterFilter(IKSharedMsgHandler *handler) override;
    bool hasEnterCaptureState() const override { return m_captured; }
    void setFilterMgr(GlobalFilterMgr *manager) override { m_manager = manager; }

    /// Ends the other tools of its class first.
    void setActive();
    void setCaptureState(bool on) { m_captured = on; }

protected:
    GlobalFilterMgr *m_manager = nullptr;

private:
    QVector<IKSharedMsgHandler *> m_handlers;
    bool m_active = false, m_captured = false;
};

template <uint32_t Type> class FilterShareInfo : public DefaultFilterShareInfo {
public:
    uint32_t type() const override { return Type; }
};

class SelecttoolShareInfo : public FilterShareInfo<ShareSelectTool> { };
/// Stays on until cancelled, or is good for one use.
class PainterShareInfo : public DefaultFilterShareInfo {
public:
    bool continuous = false;
    void initialize(bool lock) { continuous = lock; }
    bool isLocked() const { return continuous; }
    void clear() override
    {
        continuous = false;
        DefaultFilterShareInfo::clear();
    }
};
template <uint32_t Type> class SimplePainterShareInfo : public PainterShareInfo {
public:
    uint32_t type() const override { return Type; }
};
class FmtPainterShareInfo : public SimplePainterShareInfo<ShareFormatPainter> {
public:
    zbase::tv_stdptr<IUnknown> shape; ///< a copy of the one whose look is painted
    void clear() override
    {
        shape = {};
        PainterShareInfo::clear();
    }
};
class TextFmtPainterShareInfo : public SimplePainterShareInfo<ShareTextFormatPainter> { };
class VynSlideFormatPainterShareInfo : public SimplePainterShareInfo<ShareSlideFormatPainter> { };

/// What a drawing tool makes next.
class ShapeCreateShareInfo : public DefaultFilterShareInfo {
public:
    int shapeType = 0; ///< preset geometry
    int arrowHeads = 0; ///< of a line: at none, one or both of its ends
    ULONG command = 0; ///< the command that switched it on
    bool continuous = false;
    void clear() override
    {
        shapeType = arrowHeads = 0;
        command = 0;
        continuous = false;
        DefaultFilterShareInfo::clear();
    }
};
template <uint32_t Type> class CreateShareInfo : public ShapeCreateShareInfo {
public:
    uint32_t type() const override { return Type; }
};
/// The command that switches it on says what is made; clicked: it keeps its size.
class PlaceholderCreateShareInfo : public CreateShareInfo<ShareCreatePlaceholder> {
public:
    std::function<drawing::AbstractShape *(bool clicked)> make;
    void clear() override
    {
        make = nullptr;
        CreateShareInfo::clear();
    }
};
class CommonCreateShareInfo : public CreateShareInfo<ShareCreateShape> { };
class ConnectorCreateShareInfo : public CreateShareInfo<ShareCreateConnector> { };
class CurveCreateShareInfo : public CreateShareInfo<ShareCreateCurve> { };
class FreeCurveCreateShareInfo : public CreateShareInfo<ShareCreateFreeCurve> { };
class LineCreateShareInfo : public CreateShareInfo<ShareCreateLine> { };
class CalloutCreateShareInfo : public CreateShareInfo<ShareCreateCallout> { };
class PolygonCreateShareInfo : public CreateShareInfo<ShareCreatePolygon> { };
class TextBoxCreateShareInfo : public CreateShareInfo<ShareCreateTextBox> {
public:
    bool vertical = false;
    void clear() override
    {
        vertical = false;
        CreateShareInfo::clear();
    }
};
/// Draws tables and their lines.
class DrawTableShareInfo : public FilterShareInfo<ShareDrawTable> {
public:
    bool erases = false; ///< takes lines away instead
};
/// Draws and erases lines by hand. What the pen is like lasts until the program ends.
class DrawInkShareInfo : public FilterShareInfo<ShareDrawInk> {
public:
    enum Pen { Ballpoint, Felt, Highlighter };
    bool erases = false;
    Pen pen = Ballpoint;
    uint32_t color = 0xFFFF0000; ///< 0xAARRGGBB
    double width = 0; ///< points; 0: the usual one of the pen
};
class SignatureAddShareInfo : public CreateShareInfo<ShareAddSignature> { };
class OsrShareInfo : public FilterShareInfo<ShareOffScreen> { };

/// One for the application.
class GlobalFilterMgr {
public:
    ~GlobalFilterMgr();

    HRESULT insertFilterShareInfo(uint32_t type, IFilterShareInfo *info);
    IFilterShareInfo *getShareInfo(uint32_t type) const;
    /// The tool of a class that is on; null when there is none.
    IFilterShareInfo *activeShareInfo(uint32_t shareClass) const;
    /// One that draws or paints: the next press on the slide is for it.
    bool hasTool() const { return activeShareInfo(ShareDrawingTools) || activeShareInfo(SharePainters); }
    /// One button paints the looks of shapes, texts and slides, whichever pane people are in.
    bool isFormatPainterOn() const { return formatPainter(); }
    /// Another click on that button ends it, a double-click lets it stay on. False while it is off.
    bool clickFormatPainter(bool untilCancelled);
    /// Clears every state of a class.
    void deActive(uint32_t shareClass);

    IKGlobalSingletonMsgHandler *getGlobalSingletonMsgHandler(uint32_t id) const;
    bool exist(uint32_t id) const { return m_handlers.contains(id); }

private:
    /// The one that is on.
    PainterShareInfo *formatPainter() const;

    QMap<uint32_t, zbase::tv_stdptr<IFilterShareInfo>> m_infos;
    QHash<uint32_t, zbase::tv_stdptr<IKGlobalSingletonMsgHandler>> m_handlers;
};
