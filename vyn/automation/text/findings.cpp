/*
 * Searches the texts of a presentation for a wording or for misspelt words and hands the places to
 * scripts as a collection. The two functions at the end walk through the text frames and add each
 * range to a KVFindings, which keeps them in the order found. Item copies a place into a new
 * KVFinding, and that one reads, replaces or selects its text through a TextRange. Texts can
 * vanish while a script holds on to a finding, so its members ask isAlive first.
 */
#include "vyn/automation/text/findings.h"

#include "core/text/spelling/spell_checker.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/text_place.h"
#include "vyn/automation/services/value_list.h"
#include "vyn/automation/text/text_range.h"
#include "vyn/model/text/find_text.h"

using zbase::tv_stdptr;

namespace {

// The collection keeps these by value, and a finding gets a copy, so it doesn't point into the
// vector.
struct Place {
    TextPiece text;
    int language; ///< of a misspelt word; else 0
};

class KVFinding : public KCoreObject<vynoldapi::Finding> {
    Z_MAP_BEGIN(KVFinding)
    Z_ITEM(vynoldapi::Finding)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    // Has to follow creation at once: isAlive looks into m_place without asking whether it is
    // there. Unlike the fonts, a finding needs a parent.
    void init(IKCoreObject *parent, const Place &place)
    {
        m_place = std::make_unique<Place>(place);
        _Create(parent->GetApplication(), parent);
    }
    HRESULT get_Text(BSTR *result) override
    {
        if (!result || !isAlive())
            return result ? E_FAIL : E_INVALIDARG;
        *result = bstrFrom(m_place->text.text());
        return S_OK;
    }
    HRESULT get_TextRange(vynoldapi::TextRange **result) override
    {
        // The range is made for this one piece, with the finding as its parent.
        return isAlive() ? CreateTextRange(this, TextTarget({ m_place->text }), result) : E_FAIL;
    }
    HRESULT get_Suggestions(VARIANT *result) override
    {
        if (!isAlive())
            return E_FAIL;
        // Places from findTexts have language 0 and get an empty list; the spell checker is asked
        // only about misspelt words.
        return listOf(m_place->language ? SpellChecker::instance()->suggestions(m_place->text.text(), m_place->language) : QStringList(), result);
    }
    HRESULT Replace(BSTR text) override
    {
        tv_stdptr<vynoldapi::TextRange> range;
        const HRESULT hr = get_TextRange(range.put());
        // Writes through the text range, so a replacement works like a script that sets the
        // range's text itself. A vanished text fails earlier, in get_TextRange.
        return SUCCEEDED(hr) ? range->put_Text(text) : hr;
    }
    HRESULT Select() override
    {
        tv_stdptr<vynoldapi::TextRange> range;
        const HRESULT hr = get_TextRange(range.put());
        if (FAILED(hr))
            return hr;
        // The window is brought to the frame first and the text selected after that. Without a
        // document, or with a window of another class, the cast gives null and only the selection
        // is tried.
        IKDocument *document = documentOf(m_place->text.frame());
        if (auto *window = dynamic_cast<KVDocumentWindow *>(document ? document->GetActiveDocumentWindow() : nullptr))
            showTextPlace(window, m_place->text.frame());
        return range->Select();
    }

private:
    bool isAlive() const { return m_place->text.isAlive(); }

    std::unique_ptr<Place> m_place;
};

class KVFindings : public KNumberedItems<vynoldapi::Findings> {
    Z_MAP_BEGIN(KVFindings)
    Z_ITEM(vynoldapi::Findings)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void add(drawing::AbstractTextFrame *frame, const TxBeanGCPRange &range, int language = 0)
    {
        tv_stdptr<IKTextRange> place;
        // A range that can't be created is left out silently, so Count may be lower than the
        // number of matches.
        if (SUCCEEDED(_TxCreateTextRange(frame->textstream(), range, place.put())))
            m_places.push_back({ TextPiece(place.get()), language });
    }
    HRESULT get_Count(int32_t *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = int32_t(m_places.size());
        return S_OK;
    }
    HRESULT Item(int32_t index, vynoldapi::Finding **result) override
    {
        // Scripts count from 1: of three places, 1 is the first in the vector, while 0 and 4 are
        // bad indexes.
        if (!result || index < 1 || index > int32_t(m_places.size()))
            return result ? DISP_E_BADINDEX : E_INVALIDARG;
        auto *finding = zbase::KComObject<KVFinding>::create();
        // A new finding is made at each call, so two calls with the same index give two objects.
        finding->init(this, m_places[size_t(index - 1)]);
        *result = finding;
        return S_OK;
    }
    HRESULT ReplaceAll(BSTR text, int32_t *result) override
    {
        // The first place stands for all, since they come from one presentation. Without places
        // there is no document, and the answer is 0 with S_FALSE.
        IKDocument *document = m_places.empty() ? nullptr : documentOf(m_places.front().text.frame());
        if (!result)
            return E_INVALIDARG;
        *result = 0;
        if (!document)
            return S_FALSE;
        const auto replace = [&] {
            for (int32_t i = 1; i <= int32_t(m_places.size()); ++i) {
                // Only replacements that succeed are counted, and one that fails doesn't stop the
                // rest: five places with one vanished give 4. The places stay in the collection
                // afterwards.
                tv_stdptr<vynoldapi::Finding> finding;
                *result += SUCCEEDED(Item(i, finding.put())) && SUCCEEDED(finding->Replace(text));
            }
            return S_OK;
        };
        // The whole loop runs within one call and one editAndFit, whose target is empty because
        // the places lie in many frames.
        return apiCall(this, document, { "Findings", "ReplaceAll" }, [&] { return TextTarget().editAndFit(replace); }, text);
    }

private:
    std::vector<Place> m_places;
};

tv_stdptr<KVFindings> makeFindings(IKCoreObject *parent)
{
    tv_stdptr<KVFindings> findings;
    // Takes over the reference that comes with the new object and adds none. The functions below
    // pass it on to the caller with detach.
    findings.attach(zbase::KComObject<KVFindings>::create());
    findings->_Create(parent->GetApplication(), parent);
    return findings;
}

}

HRESULT findTexts(IKCoreObject *parent, IPresentation *presentation, const KFindTextMatcher &what, vynoldapi::Findings **out)
{
    // An empty wording is refused. One that occurs nowhere is no error but gives an empty
    // collection.
    if (!out || what.text.isEmpty())
        return E_INVALIDARG;
    tv_stdptr<KVFindings> findings = makeFindings(parent);
    for (drawing::AbstractTextFrame *frame : textsOf(presentation)) {
        for (const TxBeanGCPRange &range : what.matchesIn(frame))
            findings->add(frame, range);
    }
    *out = findings.detach();
    return S_OK;
}

HRESULT findMistakes(IKCoreObject *parent, IPresentation *presentation, vynoldapi::Findings **out)
{
    if (!out)
        return E_INVALIDARG;
    tv_stdptr<KVFindings> findings = makeFindings(parent);
    for (drawing::AbstractTextFrame *frame : textsOf(presentation)) {
        for (const SpellChecker::Mistake &mistake : SpellChecker::instance()->mistakesIn(frame->textstream(), SpellChecker::Wait))
            findings->add(frame, mistake.range, mistake.language);
    }
    *out = findings.detach();
    return S_OK;
}
