#pragma once
// Slide numbers, dates, headers and footers inside texts. What they say is found when it is shown, so they follow
// renumbering, the time and the slide's settings without being touched.
#include "core/markup/slide_count.h"
#include "core/text/field.h"
#include "core/text/text_stream_face.h"
#include "vyn/model/text/slide_text_filter.h"

#include "core/base/ptr.h"

/// The number of the slide that is shown, or "<#>" on masters and layouts.
class KSlideNumFilter : public KPlaceholderFilter {
public:
    KSlideNumFilter(int slideId, IKTextFilter *filter)
        : m_slideId(slideId)
        , m_filter(filter)
    {
    }
    int fieldKind() const override { return FieldSlideNumber; }
    HRESULT clone(KPlaceholderFilter **out) override;
    HRESULT getText(BSTR *out) override;

protected:
    ~KSlideNumFilter() override = default;

private:
    int m_slideId;
    zbase::tv_stdptr<IKTextFilter> m_filter;
};

/// Of the presentation that the page belongs to.
int slideCountOf(ISlideBase *page);

/// How many slides there are where the text is.
class KSlideCountFilter : public KPlaceholderFilter {
public:
    int fieldKind() const override { return FieldSlideCount; }
    HRESULT clone(KPlaceholderFilter **out) override;
    HRESULT getText(BSTR *out) override;

protected:
    ~KSlideCountFilter() override = default;
};

/// What the slide that is shown says as date, header or footer; its name on masters and layouts.
class KHeaderFooterFilter : public KPlaceholderFilter {
public:
    KHeaderFooterFilter(int kind, IKTextFilter *filter)
        : m_kind(kind)
        , m_filter(filter)
    {
    }
    int fieldKind() const override { return m_kind; }
    HRESULT clone(KPlaceholderFilter **out) override;
    HRESULT getText(BSTR *out) override;

protected:
    ~KHeaderFooterFilter() override = default;

private:
    int m_kind; ///< TxFieldKind
    zbase::tv_stdptr<IKTextFilter> m_filter;
};

/// The id of a normal slide makes the field show that slide's number wherever it stands; any other that of the slide
/// that is shown.
HRESULT _TxCreateSlideNum(int slideId, IKTextFilter *filter, KPlaceholderFilter **out);
HRESULT createHeaderFooterFilter(int kind, IKTextFilter *filter, KPlaceholderFilter **out);

/// Whether fonts tell what their letters look like.
enum class SymbolLetters { AsSeen, AsStored };
/// What the stretch of a text says: fields as what they show, equations as people write them in a line, without prompts.
QString shownText(AbstractTextStream *text, const TxBeanGCPRange &range, SymbolLetters symbols = SymbolLetters::AsSeen);
