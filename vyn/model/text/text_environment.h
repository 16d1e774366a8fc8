/*
 * Answers what the texts of one slide ask about their surroundings: fonts, picture bullets,
 * autofit settings, languages, scheme colours and the text that comes before a given stream. It
 * works from two plain pointers, document and slide, that it neither counts nor frees.
 */
#pragma once
#include "core/text/text_frame.h"
#include "core/text/text_services.h"

class DKDocument;
struct ISlideBase;

/// What the texts of one slide ask their document for. The slide owns it.
class KTextEnv : public IKTextEnv, public ITextsBefore {
    Z_MAP_BEGIN(KTextEnv)
    Z_ITEM(IKTextEnv)
    Z_MAP_END
public:
    KTextEnv(DKDocument *document, ISlideBase *slide)
        : m_document(document)
        , m_slide(slide)
    {
    }

    HRESULT GetFontTable(IKFontTable **out) override;
    HRESULT GetPicBulletMgr(IKPicBulletMgr **out) override;
    HRESULT Reserved3() override { return E_NOTIMPL; }
    HRESULT Reserved4() override { return E_NOTIMPL; }
    const WCHAR *GetDocumentText13() override;
    const WCHAR *GetDocumentText14() override;
    HRESULT GetEventHost(IUnknown **out) override;
    HRESULT GetTextResource(IUnknown **out) override;
    int GetAutoFitTitle() override;
    int GetAutoFitBody() override;
    HRESULT GetTextResource2(IUnknown **out, int flag) override;
    HRESULT GetRights(int *first, int *second) override;
    int GetUiLanguage() override;
    int GetDefaultLanguage() override;
    HRESULT GetSchemeColor(uint32_t color, uint32_t *out) override;

    AbstractTextStream *textBefore(const AbstractTextStream *begun) const override;
    QString asianLettersAround(const AbstractTextStream *text) const override;

protected:
    // Protected, so outside code can't delete one through this class; a derived class has to end
    // it.
    ~KTextEnv() = default;

private:
    template <class T>
    HRESULT give(int property, T **out) const;

    // Borrowed, as is the slide: the constructor takes no reference, so both have to outlive this
    // object.
    DKDocument *m_document;
    ISlideBase *m_slide;
};
