#pragma once
// What scripts find on every page: slides, notes pages, masters and layouts.
#include "core/base/answer.h"
#include "core/base/core_object.h"
#include "core/layer/model.h"
#include "vyn/animation/presets/animation_schemes.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/followed_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/model/slides/slide_base.h"

#include <vector>

namespace vynoldapi {
struct ColorScheme;
struct HeadersFooters;
struct Hyperlinks;
struct ShapeRange;
struct Shapes;
struct SlideShowTransition;
struct TimeLine;
}

/// The page behind an automation object. It is gone while it is in no open document; undoing can bring it back.
class PageRef {
public:
    PageRef() = default;
    explicit PageRef(ISlideBase *page);

    ISlideBase *get() const;
    template <class I> I *as() const { return dynamic_cast<I *>(get()); }
    AbstractModel *model() const { return m_model.get(); }
    /// The presentation's automation object; null when the page is gone.
    IKDocument *document() const { return m_model ? documentOf(m_model.get()) : nullptr; }

private:
    ObjectRef<AbstractModel> m_model;
};
using PageRefs = std::vector<PageRef>;

// Objects over one page or several at once. Out-parameters come with a reference.

HRESULT createHeadersFootersObject(IKCoreObject *parent, const PageRefs &pages, vynoldapi::HeadersFooters **out);
/// Title slides and section headers, which may go without dates, numbers and footers.
bool isTitleSlide(ISlideBase *page);
HRESULT createColorScheme(IKCoreObject *parent, const PageRefs &pages, vynoldapi::ColorScheme **out);
/// The pages show the colours of the scheme, which may be one of another presentation. S_FALSE when they do already.
HRESULT applyColorScheme(const PageRefs &pages, vynoldapi::ColorScheme *scheme);
/// What the pages are painted on: their own backgrounds, or those that they follow.
HRESULT createBackgroundRange(IKCoreObject *parent, const PageRefs &pages, vynoldapi::ShapeRange **out);
HRESULT createHyperlinks(IKCoreObject *parent, const PageRef &page, vynoldapi::Hyperlinks **out);
HRESULT createTransition(IKCoreObject *parent, const PageRefs &pages, vynoldapi::SlideShowTransition **out);
/// E_NOTIMPL until animations have their automation objects.
HRESULT createTimeLine(IKCoreObject *parent, const PageRefs &pages, vynoldapi::TimeLine **out);

HRESULT getPageShapes(IKCoreObject *parent, const PageRef &page, vynoldapi::Shapes **out);
HRESULT getPageName(const PageRef &page, BSTR *result);
/// In the window that people work in. They are of one kind; notes pages stand for their slides. E_FAIL when nobody sees
/// the document, or slides where masters or layouts are wanted.
HRESULT selectPages(const std::vector<ISlideBase *> &pages);
/// For masters or layouts: that window turns to them first.
HRESULT showMasters(const std::vector<ISlideBase *> &pages);
/// What that window shows and has selected of the pages.
ItemState stateOfPages(IKDocument *document, const std::vector<ISlideBase *> &pages);
/// Of the page whose format was picked up last; E_FAIL without one.
HRESULT applyPickedUpFormat(const PageRefs &pages);
/// To the clipboard; all of one kind.
HRESULT copyPages(const std::vector<ISlideBase *> &pages);

/// The members that all kinds of pages share. Interface: _Slide, _Master or CustomLayout.
template <class Interface> class KPageObject : public KCoreObject<Interface> {
public:
    void init(IKCoreObject *parent, ISlideBase *page)
    {
        m_page = PageRef(page);
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    const PageRef &page() const { return m_page; }
    BOOL IsObjectValid() override { return m_page.document() != nullptr; }

    HRESULT get_Shapes(vynoldapi::Shapes **result) override { return getPageShapes(this, m_page, result); }
    HRESULT get_HeadersFooters(vynoldapi::HeadersFooters **result) override
    {
        return createHeadersFootersObject(this, { m_page }, result);
    }
    HRESULT get_Background(vynoldapi::ShapeRange **result) override
    {
        return createBackgroundRange(this, { m_page }, result);
    }
    HRESULT get_Hyperlinks(vynoldapi::Hyperlinks **result) override { return createHyperlinks(this, m_page, result); }
    HRESULT get_TimeLine(vynoldapi::TimeLine **result) override { return createTimeLine(this, { m_page }, result); }
    HRESULT get_SlideShowTransition(vynoldapi::SlideShowTransition **result) override
    {
        return createTransition(this, { m_page }, result);
    }
    HRESULT get_AnimationScheme(int32_t *result) override
    {
        return m_page.get() ? answer(result, recognizeAnimationScheme(m_page.get())) : E_FAIL;
    }
    HRESULT put_AnimationScheme(int32_t value) override
    {
        return change(
            "put_AnimationScheme",
            [&](ISlideBase *own) {
                return recognizeAnimationScheme(own) == value ? S_FALSE : applyAnimationScheme(own, value);
            },
            value);
    }
    HRESULT get_Name(BSTR *result) override { return getPageName(m_page, result); }
    HRESULT put_Name(BSTR value) override
    {
        return change(
            "put_Name", [&](ISlideBase *own) { return own->setName(value ? value : u""); }, value);
    }

protected:
    /// Undo steps and macros call it so.
    virtual const char *apiName() const = 0;

    /// One undo step. change: HRESULT (Page *), Page being what the member needs.
    template <class Page = ISlideBase, class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments)
    {
        Page *own = m_page.as<Page>();
        return own ? apiCall(
                   this, m_page.document(), { apiName(), method }, [&] { return change(own); }, arguments...)
                   : E_FAIL;
    }

    template <class T> HRESULT getDisplayMasterShapes(T *result) const
    {
        ISlideBase *own = m_page.get();
        return own ? answer(result, own->displayMasterShapes() ? -1 : 0) : E_FAIL;
    }
    template <class T> HRESULT getFollowMasterBackground(T *result) const
    {
        ISlideBase *own = m_page.get();
        return own ? answer(result, own->getFollowMasterBackground() ? -1 : 0) : E_FAIL;
    }
    HRESULT setDisplayMasterShapes(int32_t value)
    {
        return change(
            "put_DisplayMasterShapes",
            [&](ISlideBase *own) {
                return own->setDisplayMasterShapes(wantedState(value, own->displayMasterShapes()));
            },
            value);
    }
    HRESULT setFollowMasterBackground(int32_t value)
    {
        return change(
            "put_FollowMasterBackground",
            [&](ISlideBase *own) {
                return own->setFollowMasterBackground(wantedState(value, own->getFollowMasterBackground()));
            },
            value);
    }
    /// Lets others find the model with QueryInterface.
    template <class I> HRESULT queryPage(void **out) const
    {
        I *own = m_page.as<I>();
        *out = own;
        if (!own)
            return E_NOINTERFACE;
        own->AddRef();
        return S_OK;
    }

private:
    PageRef m_page;
};
