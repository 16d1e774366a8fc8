/*
 * Switches shared tool states on and off and finds them by type or by class, which is type >> 16.
 * Switching one on runs from setActive() through the manager's deActive() to clear() of the rival
 * states, and from there to Reset() of their handlers. The manager holds the states; they keep a
 * bare pointer back to it, which its destructor empties.
 */
#include "core/layer/share_info.h"

void DefaultFilterShareInfo::clear()
{
    m_active = m_captured = false;
    // A copy: handlers unregister themselves when they are told.
    const QVector<IKSharedMsgHandler *> handlers = m_handlers;
    for (IKSharedMsgHandler *handler : handlers) {
        // Reset() of one handler may unregister another, whose bare pointer in the copy must then
        // not be used.
        if (m_handlers.contains(handler))
            handler->Reset();
    }
}

void DefaultFilterShareInfo::registerFilter(IKSharedMsgHandler *handler)
{
    if (handler && !m_handlers.contains(handler))
        m_handlers.append(handler);
}

void DefaultFilterShareInfo::unregisterFilter(IKSharedMsgHandler *handler)
{
    m_handlers.removeOne(handler);
}

void DefaultFilterShareInfo::setActive()
{
    // ShareCreateLine, 0x40004, gives 4, so painters (2) and drawing tools (4) end;
    // ShareSelectTool gives 5 and ends nothing.
    const uint32_t own = type() >> 16;
    // Switched on anew it keeps what the command has just set.
    m_active = false;
    if (m_manager && (own == SharePainters || own == ShareDrawingTools)) {
        m_manager->deActive(SharePainters);
        m_manager->deActive(ShareDrawingTools);
    }
    m_active = true;
}

GlobalFilterMgr::~GlobalFilterMgr()
{
    for (const auto &info : qAsConst(m_infos))
        info->setFilterMgr(nullptr);
}

HRESULT GlobalFilterMgr::insertFilterShareInfo(uint32_t type, IFilterShareInfo *info)
{
    if (!info)
        return E_INVALIDARG;
    // The key must equal info->type(): deActive() goes by the key, activeShareInfo() by type().
    m_infos.insert(type, info);
    info->setFilterMgr(this);
    return S_OK;
}

IFilterShareInfo *GlobalFilterMgr::getShareInfo(uint32_t type) const
{
    return m_infos.value(type).get();
}

IFilterShareInfo *GlobalFilterMgr::activeShareInfo(uint32_t shareClass) const
{
    for (const auto &info : m_infos) {
        if (info->type() >> 16 == shareClass && info->isActive())
            return info.get();
    }
    return nullptr;
}

PainterShareInfo *GlobalFilterMgr::formatPainter() const
{
    return dynamic_cast<PainterShareInfo *>(activeShareInfo(SharePainters));
}

bool GlobalFilterMgr::clickFormatPainter(bool untilCancelled)
{
    PainterShareInfo *painter = formatPainter();
    if (painter && untilCancelled)
        painter->initialize(true);
    else if (painter)
        painter->clear();
    return painter;
}

void GlobalFilterMgr::deActive(uint32_t shareClass)
{
    // The copy keeps the states alive and the iterators valid while clear() calls handlers.
    const auto infos = m_infos;
    for (auto it = infos.cbegin(); it != infos.cend(); ++it) {
        if (it.key() >> 16 == shareClass && it.value()->isActive())
            it.value()->clear();
    }
}

IKGlobalSingletonMsgHandler *GlobalFilterMgr::getGlobalSingletonMsgHandler(uint32_t id) const
{
    return m_handlers.value(id).get();
}
