/*
 * Turns a caret rectangle in document units into device points and hands it to the view's core
 * caret. m_rect keeps the last valid rectangle in twips, so that updatePosition can place the
 * caret anew when the scale has changed. init comes first, as it supplies both caret and viewport.
 */
#include "vyn/application/windows/panes/carets.h"

void KVynCaret::init(IKView *view)
{
    m_viewport = view->GetViewportService();
    m_caret = view->GetCoreCaret();
}

HRESULT KVynCaret::SetRect(const QRect &twips)
{
    if (!twips.isValid() || !m_caret)
        return S_FALSE;
    // Kept before the conversion, so that a later refresh can try again if LPtoDP fails.
    m_rect = twips;
    POINT corners[] = { { twips.left(), twips.top() }, { twips.left() + twips.width(), twips.top() + twips.height() } };
    if (FAILED(m_viewport->LPtoDP(corners, 2)))
        return S_FALSE;
    m_caret->put_Left(corners[0].x);
    m_caret->put_Top(corners[0].y);
    // However small the zoom, the caret stays at least one device point wide.
    m_caret->put_Width(qMax(1, corners[1].x - corners[0].x));
    m_caret->put_Height(qMax(1, corners[1].y - corners[0].y));
    return S_OK;
}

HRESULT KVynCaret::GetRect(QRect *twips)
{
    *twips = m_rect;
    return m_rect.isValid() ? S_OK : S_FALSE;
}

HRESULT KVynCaret::SetVisible(int visible, int atOnce)
{
    m_visible = visible;
    return atOnce && m_caret ? m_caret->put_Visible(visible) : S_OK;
}

HRESULT KVynCaret::GetVisible(int *out)
{
    if (m_caret)
        m_caret->get_Visible(&m_visible);
    *out = m_visible;
    return S_OK;
}

void KVynCaret::refresh()
{
    int shown = 0;
    if (!m_caret || FAILED(m_caret->get_Visible(&shown)))
        return;
    if (!shown != !m_visible)
        m_caret->put_Visible(m_visible);
    if (m_visible)
        SetRect(m_rect);
}

void KVynCaret::updatePosition()
{
    int shown = 0;
    GetVisible(&shown);
    if (shown)
        SetRect(m_rect);
}
