#pragma once
// A drawing tool that lies over the page while its button is on, and shows what would come into being.
#include "core/edit/uil_base.h"
#include "core/layer/layer_control.h"
#include "core/layer/msg_handler.h"
#include "core/layer/rubber_band.h"
#include "core/layer/share_info.h"

/// `Info` tells the tool's state to all panes.
template <class Info>
class RubberTool : public KMsgHandler<IKSharedMsgHandler>, public KUilBase, public IRubberDrawer {
public:
    ~RubberTool() override { listenTo(nullptr); }

    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (id != iidOf<IRubberDrawer>())
            return KMsgHandler<IKSharedMsgHandler>::QueryInterface(id, out);
        *out = static_cast<IRubberDrawer *>(this);
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override = 0;
    uint32_t Release() override = 0;

    bool HitCoverTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF) override { return tool(); }
    void OnLeaveUIL() override { abandon(); }
    void Reset() override
    {
        abandon();
        listenTo(nullptr);
        ResetMouseCursor(0);
    }

protected:
    /// Null while the tool is off, or nothing may be drawn here.
    virtual Info *tool() = 0;
    /// Forgets what has been drawn so far.
    virtual void abandon() = 0;

    /// The tool, when it is on and may draw here.
    Info *ready(Info *info)
    {
        if (!info || !info->isActive() || !m_layerControl->canEdit())
            return nullptr;
        if (!m_drawing)
            InitShapeTreeCtrl(m_layerControl);
        listenTo(info);
        return m_drawing ? info : nullptr;
    }
    void listenTo(Info *tool)
    {
        if (tool == m_tool)
            return;
        if (m_tool)
            m_tool->unregisterFilter(this);
        m_tool = tool;
        if (m_tool)
            m_tool->registerFilter(this);
    }

    Info *m_tool = nullptr; ///< that this is registered with
};
