/*
 * Declares the script objects for page headers and footers: KVHeadersFooters holds a list of
 * pages, while KVHeaderFooter joins such a list with one HeaderFooterElement, whose member
 * pointers say which IHeaderFooter calls serve it.
 */
#pragma once
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/slides/page_object.h"

struct IHeaderFooter;

/// Date, number, header and footer of one or several pages.
class KVHeadersFooters : public KCoreObject<vynoldapi::HeadersFooters> {
    Z_MAP_BEGIN(KVHeadersFooters)
    Z_ITEM(vynoldapi::HeadersFooters)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRefs &pages);

    MEMBERS_OF_HeadersFooters

private:
    PageRefs m_pages;
};

/// What one of the four can do; null where it can't.
struct HeaderFooterElement {
    const char *name; ///< in undo steps
    // These are member pointers, to be called on an IHeaderFooter object, so an entry that may be
    // null has to be tested before the call.
    BOOL (IHeaderFooter::*isShown)();
    HRESULT (IHeaderFooter::*show)(BOOL);
    HRESULT (IHeaderFooter::*text)(BSTR *);
    HRESULT (IHeaderFooter::*setText)(const WCHAR *);
};

class KVHeaderFooter : public KCoreObject<vynoldapi::HeaderFooter> {
    Z_MAP_BEGIN(KVHeaderFooter)
    Z_ITEM(vynoldapi::HeaderFooter)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const PageRefs &pages, const HeaderFooterElement &element);

    MEMBERS_OF_HeaderFooter

private:
    bool isDate() const;
    template <class Change, class T> HRESULT changeEach(const char *method, Change &&change, const T &value);
    template <class T, class Read> HRESULT common(T *result, Read &&read) const;

    PageRefs m_pages;
    // Not owned: the element must outlive this object. It is null before init.
    const HeaderFooterElement *m_element = nullptr;
};
