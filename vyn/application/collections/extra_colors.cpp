/*
 * Offers a kept list of colours to scripts, and turns Qt's colour values into theirs and back.
 */
#include "vyn/application/collections/extra_colors.h"

#include <QColor>

void KVExtraColors::init(IKApplication *application, IKCoreObject *parent, IKMruColors *colors)
{
    m_colors = colors;
    _Create(application, parent);
}

HRESULT KVExtraColors::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = int32_t(GetCount());
    return S_OK;
}

HRESULT KVExtraColors::Item(int32_t index, int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    // Without a list GetCount gives 0, so each index ends here and m_colors isn't touched below.
    if (index < 1 || uint32_t(index) > GetCount())
        return DISP_E_BADINDEX;
    const QColor color = QColor::fromRgba(m_colors->colorAt(index - 1));
    *result = color.red() | color.green() << 8 | color.blue() << 16;
    return S_OK;
}

HRESULT KVExtraColors::Add(int32_t color)
{
    if (!m_colors)
        return E_FAIL;
    // 0x0000FF is pure red for scripts: its low byte becomes the first argument of qRgb.
    m_colors->add(qRgb(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF));
    return S_OK;
}
