/*
 * Serves page sizes, numbering and rights from data the owner holds. Lengths and numbers are
 * integer properties of one page setup record, reached through get and set, which check for the
 * record and, on guarded writes, for leave to edit. Changes of the notes page go through
 * setNotesLength, which also aligns the printed page. The orientation is worked out from the
 * printed page and changed by swapping the notes lengths.
 */
#include "vyn/model/document/presentation_page_setup.h"

#include "vyn/model/document/presentation.h"

#include <algorithm>

using Setup = DKPageSetup;

template <class T>
HRESULT KPageSetupPart::get(int property, T *out) const
{
    const DKPageSetup *record = m_owner->pageSetupRecord();
    // A missing record is reported ahead of a null out, and out stays untouched on either failure.
    if (!record)
        return E_FAIL;
    if (!out)
        return E_INVALIDARG;
    *out = static_cast<T>(record->intProperty(property));
    return S_OK;
}

HRESULT KPageSetupPart::set(int property, int value, bool guarded)
{
    DKPageSetup *record = m_owner->pageSetupRecord();
    if (!record)
        return E_FAIL;
    // Rights are asked before the write, so a refused call leaves the record as it was.
    return guarded && !m_owner->canEdit() ? E_ACCESSDENIED : record->setIntProperty(property, value);
}

HRESULT KPageSetupPart::setNotesLength(int property, int value)
{
    const HRESULT hr = set(property, value);
    // A refused write must not move the printed page. After a success the record is known to
    // exist.
    if (SUCCEEDED(hr))
        m_owner->pageSetupRecord()->alignPrintedPage();
    return hr;
}

HRESULT KPageSetupPart::getSlideSizeKind(int *out)
{
    return get(Setup::SlideSizeKind, out);
}
HRESULT KPageSetupPart::setSlideSizeKind(int kind)
{
    // Unguarded, so the kind can be stored even while editing is denied.
    return set(Setup::SlideSizeKind, kind, false);
}
HRESULT KPageSetupPart::getSlideHeight(float *out)
{
    return get(Setup::SlideHeight, out);
}
HRESULT KPageSetupPart::setSlideHeight(float height)
{
    return set(Setup::SlideHeight, static_cast<int>(height));
}
HRESULT KPageSetupPart::getSlideWidth(float *out)
{
    return get(Setup::SlideWidth, out);
}
HRESULT KPageSetupPart::setSlideWidth(float width)
{
    return set(Setup::SlideWidth, static_cast<int>(width));
}
HRESULT KPageSetupPart::getFirstSlideNumber(int *out)
{
    return get(Setup::FirstSlideNumber, out);
}
HRESULT KPageSetupPart::setFirstSlideNumber(int number)
{
    // Files may begin where no further number comes.
    constexpr int Farthest = 1000000;
    // Numbers beyond the bounds are not refused: 2000000 is stored as 1000000.
    return set(Setup::FirstSlideNumber, std::clamp(number, -Farthest, Farthest));
}
HRESULT KPageSetupPart::getNotesWidth(float *out)
{
    return get(Setup::NotesWidth, out);
}
HRESULT KPageSetupPart::setNotesWidth(float width)
{
    return setNotesLength(Setup::NotesWidth, static_cast<int>(width));
}
HRESULT KPageSetupPart::getNotesHeight(float *out)
{
    return get(Setup::NotesHeight, out);
}
HRESULT KPageSetupPart::setNotesHeight(float height)
{
    return setNotesLength(Setup::NotesHeight, static_cast<int>(height));
}
HRESULT KPageSetupPart::getSetupValue6(int *out)
{
    return get(Setup::Value6, out);
}
HRESULT KPageSetupPart::setSetupValue6(int value)
{
    return set(Setup::Value6, value);
}
HRESULT KPageSetupPart::getPageWidth(float *out)
{
    return get(Setup::PageWidth, out);
}
HRESULT KPageSetupPart::setPageWidth(float width)
{
    return set(Setup::PageWidth, static_cast<int>(width));
}
HRESULT KPageSetupPart::getPageHeight(float *out)
{
    return get(Setup::PageHeight, out);
}
HRESULT KPageSetupPart::setPageHeight(float height)
{
    return set(Setup::PageHeight, static_cast<int>(height));
}

HRESULT KPageSetupPart::getNotesOrientation(int *out)
{
    int width = 0, height = 0;
    HRESULT hr = get(Setup::PageWidth, &width);
    if (SUCCEEDED(hr))
        hr = get(Setup::PageHeight, &height);
    if (SUCCEEDED(hr))
        hr = out ? S_OK : E_INVALIDARG;
    // A page of 11906 by 16838 is Portrait; a square one counts as Landscape.
    if (SUCCEEDED(hr))
        *out = width < height ? Portrait : Landscape;
    return hr;
}

HRESULT KPageSetupPart::setNotesOrientation(int orientation)
{
    int current = 0, width = 0, height = 0;
    const HRESULT hr = getNotesOrientation(&current);
    if (FAILED(hr) || !m_owner->canEdit())
        return FAILED(hr) ? hr : E_ACCESSDENIED;
    if (orientation == current)
        return S_OK;
    get(Setup::NotesWidth, &width);
    get(Setup::NotesHeight, &height);
    // Both lengths were read beforehand, because this write replaces the width: 11188 by 16118
    // passes through 16118 by 16118 to 16118 by 11188.
    setNotesLength(Setup::NotesWidth, height);
    return setNotesLength(Setup::NotesHeight, width);
}

// --- Rights

HRESULT KRightInfoPart::getRightInfo(RightsPair *out)
{
    *out = m_owner->m_rights;
    return S_OK;
}

HRESULT KRightInfoPart::setRightInfo(const RightsPair *rights)
{
    // getRightInfo reads the owner's copy alone, so it must change together with the document's.
    m_owner->m_rights = m_owner->document()->rights = *rights;
    return S_OK;
}
