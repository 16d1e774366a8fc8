#pragma once
// How the outline shows titles and texts, whatever they look like on their slides.
#include "vyn/model/text/text_fonts.h"
#include "vyn/model/text/text_stream_proxy.h"

constexpr int OutlineFontSize = 600; ///< twips, at a zoom of 100 %

class KVynOutLineRenderTextFont : public KPaneTextFont {
public:
    void setTitle(bool isTitle) { m_isTitle = isTitle; }
    HRESULT Clone(KTextFontBase **out) override;

protected:
    bool fixedProp(uint32_t id, ZVALUE &value) override;

private:
    bool m_isTitle = false;
};

class KVynOutLineRenderTextPara : public KTextParaBase {
public:
    void setTitle(bool isTitle) { m_isTitle = isTitle; }
    ZVALUE GetPropA(uint32_t id, int *inherited, int *isDefault) override;

private:
    bool m_isTitle = false;
};

/// The outline's text in that look.
class OutlineTextStreamProxy : public KTextStreamProxy {
protected:
    KTextFontBase *createFont(int position) const override;
    KTextParaBase *createPara(int position) const override;

private:
    bool isTitleAt(int position) const;
};
