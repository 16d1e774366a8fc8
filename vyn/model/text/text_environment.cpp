/*
 * Answers what text needs to know of its surroundings. Fonts, bullets, line break characters and
 * the default language come from the document, the autofit choices from the settings, and scheme
 * colours and neighbouring texts from the slide. The slide may be absent: colours then fail, and
 * the neighbour queries give null or an empty string, while the other answers don't depend on it.
 */
#include "vyn/model/text/text_environment.h"

#include "core/base/ptr.h"
#include "core/runtime/dirs.h"
#include "core/runtime/settings.h"
#include "core/text/font_table.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/text/find_text.h"

// T is deduced from the out pointer, so the type of the caller's parameter decides as what the
// property is fetched.
template <class T>
HRESULT KTextEnv::give(int property, T **out) const
{
    return handOut(m_document->objectProperty<T>(property), out);
}

HRESULT KTextEnv::GetFontTable(IKFontTable **out)
{
    return give(DKDocument::FontTable, out);
}

HRESULT KTextEnv::GetPicBulletMgr(IKPicBulletMgr **out)
{
    return give(DKDocument::PictureBullets, out);
}

const WCHAR *KTextEnv::GetDocumentText13()
{
    return m_document->textProperty(DKDocument::NoBreakBefore);
}

const WCHAR *KTextEnv::GetDocumentText14()
{
    return m_document->textProperty(DKDocument::NoBreakAfter);
}

HRESULT KTextEnv::GetEventHost(IUnknown **out)
{
    return give(DKDocument::EventHost, out);
}

HRESULT KTextEnv::GetTextResource(IUnknown **out)
{
    return give(DKDocument::Part16, out);
}

HRESULT KTextEnv::GetTextResource2(IUnknown **out, int flag)
{
    // Any flag but zero selects Part20.
    return give(flag ? DKDocument::Part20 : DKDocument::Part18, out);
}

static int isWanted(const WCHAR *fitting)
{
    return _zav_RegQueryValueI(RootVyn, u"Application Settings", fitting, 1);
}

int KTextEnv::GetAutoFitTitle()
{
    return isWanted(u"AutoFitTitleText");
}

int KTextEnv::GetAutoFitBody()
{
    return isWanted(u"AutoFitBodyText");
}

HRESULT KTextEnv::GetRights(int *first, int *second)
{
    *first = m_document->rights.first;
    *second = m_document->rights.second;
    return S_OK;
}

int KTextEnv::GetUiLanguage()
{
    return _zav_GetCurrentLanguage();
}

int KTextEnv::GetDefaultLanguage()
{
    return m_document->intProperty(DKDocument::DefaultLanguage);
}

HRESULT KTextEnv::GetSchemeColor(uint32_t color, uint32_t *out)
{
    // Compared with the upper 16 bits; the lowest three bits are the index. 0x00080002 is thus a
    // scheme colour with index 2.
    constexpr uint32_t SchemeColor = 0x0008;
    if (!m_slide)
        return E_FAIL;
    if (color >> 16 != SchemeColor)
        return S_OK;
    zbase::tv_stdptr<IColorSchemeData> scheme;
    // Goes from the slide to the one it follows and onward, and stops at the first that yields a
    // scheme, so a slide's own scheme wins over those further up.
    for (ISlideBase *slide = m_slide; slide && !scheme; slide = slide->getFollowedSlide())
        slide->getColorSchemeData(scheme.put());
    // The top byte is filled in at the end: 0x00336699 is handed out as 0xFF336699.
    uint32_t value = 0;
    if (!scheme || FAILED(scheme->getColor(static_cast<int>(color & 7), &value)))
        return E_FAIL;
    *out = value | 0xFF000000;
    return S_OK;
}

AbstractTextStream *KTextEnv::textBefore(const AbstractTextStream *begun) const
{
    // The leading :: is needed, as the plain name would find this one-parameter member instead of
    // the free function.
    return m_slide ? ::textBefore(m_slide, begun) : nullptr;
}

QString KTextEnv::asianLettersAround(const AbstractTextStream *text) const
{
    return m_slide ? ::asianLettersAround(m_slide, text) : QString();
}
