/*
 * Lets callers read and change tab stops and the margins of outline levels through automation
 * objects. The objects hold a text target and at most a place or a level, not the values, so a
 * call reads the paragraphs as they are then. Reads merge what the paragraphs answer into one
 * value, with a special one where they differ. Changes to tab stops go through changeTabs, which
 * copies the block of each paragraph, edits the copy and stores it whole; those of margins set the
 * two indents. Both run in changeText under the step name of the ruler. Two small families of
 * types let one pair of templates serve both sets of interfaces.
 */
#include "vyn/automation/text/tab_stops.h"

#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/runtime/texts.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/automation/text/common_values.h"
#include "vyn/automation/text/paragraph_formats.h"

#include <limits>

using namespace oldapi;

static const NamedText kRulerStep { "Ruler" };

// ---- Tab stops ----

static TxTabStops tabsOf(KTextParaBase *para)
{
    TxTabStops tabs;
    const ZVALUE block = para->GetPropA(Pap::TabStops, nullptr, nullptr);
    // Only a block of exactly this size can be read as the structure. Without one, the paragraph
    // counts as having what a newly made TxTabStops holds.
    if (block && KSharedBlock::size(block) == sizeof tabs)
        tabs = *reinterpret_cast<const TxTabStops *>(block);
    // The count comes from stored data and bounds the loops and copies below, so it is brought
    // into 0 to Max first: a stored -3 reads as no stops.
    tabs.count = int16_t(qBound(0, int(tabs.count), int(TxTabStops::Max)));
    return tabs;
}

/// change: HRESULT (TxTabStops &)
template <class Change, class... Arguments>
static HRESULT changeTabs(const TextTarget &text, IKCoreObject *self, ApiMember member, Change &&change, const Arguments &...arguments)
{
    // Runs once for each paragraph on a copy of its own, so paragraphs may have different stops
    // before and after the change.
    const auto changePara = [&](KTextParaBase *para, const TextPiece &) -> HRESULT {
        TxTabStops tabs = tabsOf(para);
        const HRESULT hr = change(tabs);
        // Nothing is stored unless the change answers S_OK. S_FALSE thus means "leave this
        // paragraph as it is", and a failure is handed on in the same way.
        if (hr != S_OK)
            return hr;
        // This reference is ours and is given back whether or not the property took the block; the
        // result waits in a variable until then.
        const ZVALUE block = KSharedBlock::fromBytes(&tabs, sizeof tabs);
        const HRESULT stored = para->SetPropA(Pap::TabStops, block, 1);
        KSharedBlock::unref(block);
        return stored;
    };
    // A name that is set here keeps changeText from deriving one from the method, so that these
    // members share one step name.
    member.step = kRulerStep.text();
    return changeText(text, self, member, [&] { return text.changeParas(changePara); }, arguments...);
}

namespace {

// Names the interfaces of the list and of its stop, so that the templates below are written once
// and made for either pair.
struct SlideTabs {
    using Stops = vynoldapi::TabStops;
    using Stop = vynoldapi::TabStop;
};
struct SharedTabs {
    using Stops = ZavTabStops2;
    using Stop = ZavTabStop2;
};

/// A place in the list: after an earlier stop was cleared, it is that of the next one.
template <class Family> class KVTabStop : public KCoreObject<typename Family::Stop> {
    using Stop = typename Family::Stop;
    Z_MAP_BEGIN(KVTabStop)
    Z_ITEM(Stop)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const TextTarget &text)
    {
        m_text = text;
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    // Counts from 0. Before it is called the index is -1, for which reads and changes answer
    // E_FAIL.
    void setIndex(int index) { m_index = index; }

    HRESULT get_Type(int32_t *result) override
    {
        // Kinds are stored one lower than callers see them: a stored 2 is answered as 3.
        return read(result, MixedCode, [](const TxTabStops &tabs, int i) { return tabs.stops[i].kind + 1; });
    }
    HRESULT put_Type(int32_t value) override
    {
        // As callers count one higher, Left itself is already too small and Decimal + 1 is the
        // last valid value.
        if (value <= TxTabStops::Left || value > TxTabStops::Decimal + 1)
            return E_INVALIDARG;
        return change("put_Type", [=](TxTabStops &tabs) { tabs.stops[m_index].kind = value - 1; }, value);
    }
    HRESULT get_Position(float *result) override
    {
        // Stored in twips, 20 to the point: 730 is answered as 36.5. Where paragraphs differ the
        // answer is -1, which put_Position would never accept as a place.
        return read(result, -1, [](const TxTabStops &tabs, int i) { return tabs.positions[i] / TwipsPerPoint; });
    }
    HRESULT put_Position(float value) override
    {
        constexpr float Most = 4032;
        // Written as a negation so that a NaN, for which both comparisons are false, is refused as
        // well.
        if (!(value >= 0 && value <= Most))
            return E_INVALIDARG;
        // The stop keeps its index whatever its new position, as nothing here sorts the list.
        return change("put_Position", [=](TxTabStops &tabs) { tabs.positions[m_index] = qRound(value * TwipsPerPoint); }, value);
    }
    HRESULT Clear() override
    {
        // A stop that was already cleared answers S_OK, so clearing twice is no error.
        const HRESULT hr = m_index < 0 ? S_OK : change("Clear", [=](TxTabStops &tabs) {
            // Position and kind belong together by index, so both arrays close the gap alike. Of
            // positions 10, 20, 30, clearing index 1 leaves 10, 30 and a count of 2.
            std::copy(tabs.positions + m_index + 1, tabs.positions + tabs.count, tabs.positions + m_index);
            std::copy(tabs.stops + m_index + 1, tabs.stops + tabs.count, tabs.stops + m_index);
            --tabs.count;
        });
        // Comes after the change, whose lambda reads the index through this object. From here on
        // the object stands for no stop.
        m_index = -1;
        return hr;
    }

private:
    template <class T, class Get> HRESULT read(T *result, int mixed, Get &&get)
    {
        // One visited paragraph with too few stops is enough to turn this false, and then E_FAIL
        // replaces whatever the comparison of the values answered.
        bool isThere = m_index >= 0;
        const HRESULT hr = commonOfParas(m_text, result, [&](KTextParaBase *para) {
            const TxTabStops tabs = tabsOf(para);
            isThere = isThere && m_index < tabs.count;
            // The empty value is never used as an answer; it only keeps get from reading behind
            // the last stop.
            return isThere ? T(get(tabs, m_index)) : T();
        }, T(mixed));
        return isThere ? hr : E_FAIL;
    }
    template <class Change, class... Arguments> HRESULT change(const char *method, Change &&change, const Arguments &...arguments)
    {
        // Paragraphs without such a stop are skipped with S_FALSE. It is an error only if none has
        // it, which the result of the step alone would not tell.
        bool found = false;
        const auto changeOwn = [&](TxTabStops &tabs) {
            if (m_index < 0 || m_index >= tabs.count)
                return S_FALSE;
            found = true;
            change(tabs);
            return S_OK;
        };
        const HRESULT hr = changeTabs(m_text, this, { "KApiTextTabStop", method }, changeOwn, arguments...);
        return SUCCEEDED(hr) && !found ? E_FAIL : hr;
    }

    TextTarget m_text;
    int m_index = -1;
};

// Callers count the stops from 1, the objects made here from 0. A stop has this list as its
// parent.
template <class Family> class KVTabStops : public KMadeItems<typename Family::Stops> {
    static constexpr const char *ApiName = "KApiTextTabStops";
    using Stops = typename Family::Stops;
    using Stop = typename Family::Stop;
    Z_MAP_BEGIN(KVTabStops)
    Z_ITEM(Stops)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const TextTarget &text)
    {
        m_text = text;
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }

    HRESULT get_Count(int32_t *result) override
    {
        // Paragraphs with different counts answer 0, and Item then refuses any index.
        return commonOfParas(
            m_text, result, [](KTextParaBase *para) { return tabsOf(para).count; }, 0);
    }
    HRESULT get_DefaultSpacing(float *result) override
    {
        // Also the answer where paragraphs differ, so 72 points do not prove that all have this
        // distance.
        constexpr float Usual = 72;
        return commonOfParas(
            m_text, result, [](KTextParaBase *para) { return tabsOf(para).defaultDistance / TwipsPerPoint; }, Usual);
    }
    HRESULT put_DefaultSpacing(float value) override
    {
        constexpr float Most = 4032;
        // Unlike a position, a distance of zero is refused. NaN fails the test, too.
        if (!(value > 0 && value <= Most))
            return E_INVALIDARG;
        // The comma makes the lambda answer S_OK and not the number that was assigned.
        const auto change = [=](TxTabStops &tabs) { return tabs.defaultDistance = qRound(value * TwipsPerPoint), S_OK; };
        return changeTabs(m_text, this, { ApiName, "put_DefaultSpacing" }, change, value);
    }
    HRESULT Add(int32_t type, float position, Stop **result) override
    {
        constexpr int Most = 32, Farthest = 4032; // as files hold it
        if (type <= TxTabStops::Left || type > TxTabStops::Decimal + 1 || !(position >= 0 && position <= Farthest))
            return E_INVALIDARG;
        int place = Most; // that all paragraphs have, so that the answered stop stands for the new one of each
        // With paragraphs of 2 and 4 stops the place is 2: the first gets the new stop at its end,
        // while in the second the stops 2 and 3 move to 3 and 4.
        m_text.readParas([&](KTextParaBase *para, const TextPiece &) { return place = qMin(place, int(tabsOf(para).count)), S_OK; });
        const auto add = [&](TxTabStops &tabs) -> HRESULT {
            if (tabs.count >= Most)
                return E_FAIL;
            // Copies from the back, as source and target overlap and the stops move up; from the
            // front, the first one would overwrite the others.
            std::copy_backward(tabs.positions + place, tabs.positions + tabs.count, tabs.positions + tabs.count + 1);
            std::copy_backward(tabs.stops + place, tabs.stops + tabs.count, tabs.stops + tabs.count + 1);
            ++tabs.count;
            tabs.positions[place] = qRound(position * TwipsPerPoint);
            // The slot may still hold the stop that moved up, so it is emptied before the kind is
            // set.
            tabs.stops[place] = {};
            tabs.stops[place].kind = type - 1;
            return S_OK;
        };
        const HRESULT hr = changeTabs(m_text, this, { ApiName, "Add" }, add, type, position);
        // Callers that need no object may pass null; the stop is added all the same.
        return FAILED(hr) || !result ? hr : make(place, result);
    }
    // One of both overrides the family's member.
    HRESULT Item(int32_t index, Stop **result)
    {
        int32_t count = 0;
        // A null result is refused before the paragraphs are read.
        const HRESULT hr = result ? get_Count(&count) : E_INVALIDARG;
        return FAILED(hr) ? hr : index < 1 || index > count ? E_INVALIDARG : make(index - 1, result);
    }
    HRESULT Item(VARIANT index, Stop **result) { return Item(int32_t(VariantArg(index).toLong()), result); }

private:
    HRESULT make(int index, Stop **result)
    {
        auto *stop = zbase::KComObject<KVTabStop<Family>>::create();
        stop->init(this, m_text);
        stop->setIndex(index);
        *result = stop;
        return S_OK;
    }
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        // make writes a Stop pointer, which is then converted to the base interface; the address
        // of out could not be passed in its place.
        Stop *stop = nullptr;
        const HRESULT hr = make(index, &stop);
        *out = stop;
        return hr;
    }

    TextTarget m_text;
};

// ---- The levels of a ruler ----

/// Stands for all paragraphs of one outline level.
class KVRulerLevel : public KCoreObject<vynoldapi::RulerLevel> {
    Z_MAP_BEGIN(KVRulerLevel)
    Z_ITEM(vynoldapi::RulerLevel)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const TextTarget &text)
    {
        m_text = text;
        _Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    // Counts from 0, as the level property of paragraphs does.
    void setLevel(int level) { m_level = level; }

    HRESULT get_FirstMargin(float *result) override
    {
        return read(result, firstOf);
    }
    HRESULT put_FirstMargin(float value) override
    {
        // The margin includes the left indent, while the stored indent of the first line counts
        // from it: with a left indent of 36, a margin of 18 is stored as -18.
        return change("put_FirstMargin", value, -Most, [=](KTextParaBase *para) {
            return set(para, Pap::FirstIndent, value - leftOf(para));
        });
    }
    HRESULT get_LeftMargin(float *result) override { return read(result, leftOf); }
    /// The first line stays where it is.
    HRESULT put_LeftMargin(float value) override
    {
        return change("put_LeftMargin", value, 0, [=](KTextParaBase *para) {
            // Must be read before the left indent changes, as it is the sum of both. From left 36
            // and first line -18 it is 18; a new left margin of 54 then needs a first line of -36.
            const float first = firstOf(para);
            const HRESULT hr = set(para, Pap::LeftIndent, value);
            return SUCCEEDED(hr) ? set(para, Pap::FirstIndent, first - value) : hr;
        });
    }

private:
    static constexpr float Most = 4032;

    static float leftOf(KTextParaBase *para) { return indentOf(para, Pap::LeftIndent); }
    static float firstOf(KTextParaBase *para) { return leftOf(para) + indentOf(para, Pap::FirstIndent); }
    static HRESULT set(KTextParaBase *para, uint32_t property, float points)
    {
        return para->SetPropA(property, TxIndent::twips(qRound(points * TwipsPerPoint)), 1);
    }
    template <class Get> HRESULT read(float *result, Get &&get)
    {
        // Set beforehand, as the texts may have no paragraph of this level, and then no value is
        // ever visited.
        if (result)
            *result = 0;
        // A first margin may be as low as -4032, so the usual -2 for "differs" could be a real
        // one. The lowest int is out of reach.
        constexpr auto Differs = float(std::numeric_limits<int>::min());
        return commonTextValue(result, Differs, [&](auto &&visit) {
            return m_text.readParas([&](KTextParaBase *para, const TextPiece &) {
                // Other levels answer S_OK without a visit, so they take no part in the comparison
                // and do not end the reading.
                return paraProperty(para, Pap::Level) == m_level ? visit(get(para)) : S_OK;
            });
        });
    }
    template <class Change> HRESULT change(const char *method, float value, float least, Change &&change)
    {
        // The lower bound is the caller's: 0 for the left margin, -4032 for that of the first
        // line, which may hang out to the left.
        if (!(value >= least && value <= Most))
            return E_INVALIDARG;
        const auto changeOwn = [&](KTextParaBase *para, const TextPiece &) {
            return paraProperty(para, Pap::Level) == m_level ? change(para) : S_FALSE;
        };
        return changeText(
            m_text, this, { "KApiTextRulerLevel", method, kRulerStep.text() }, [&] { return m_text.changeParas(changeOwn); }, value);
    }

    TextTarget m_text;
    int m_level = 0;
};

class KVRulerLevels : public KNumberedItems<vynoldapi::RulerLevels> {
    Z_MAP_BEGIN(KVRulerLevels)
    Z_ITEM(vynoldapi::RulerLevels)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const TextTarget &text)
    {
        m_text = text;
        _Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    HRESULT get_Count(int32_t *result) override
    {
        // The same for any text: one entry per possible level, whether or not a paragraph uses it.
        // Levels start at 0, hence the 1.
        if (!result)
            return E_INVALIDARG;
        *result = TxMaxLevel + 1;
        return S_OK;
    }
    HRESULT Item(int32_t index, vynoldapi::RulerLevel **result) override
    {
        if (!result || index < 1 || index > TxMaxLevel + 1)
            return E_INVALIDARG;
        auto *level = zbase::KComObject<KVRulerLevel>::create();
        // A level gets the parent of this list as its own, not the list, unlike a tab stop.
        level->init(GetParent(), m_text);
        level->setLevel(index - 1);
        *result = level;
        return S_OK;
    }

private:
    TextTarget m_text;
};

}

void KVRuler::init(IKCoreObject *parent, const TextTarget &text)
{
    m_text = text;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVRuler::get_TabStops(vynoldapi::TabStops **result)
{
    return CreateTabStops(this, m_text, result);
}

HRESULT KVRuler::get_Levels(vynoldapi::RulerLevels **result)
{
    return createTextObject<KVRulerLevels>(this, m_text, result);
}

// The type of out chooses the family. A null out answers E_INVALIDARG and a text that is gone
// E_FAIL, both from createTextObject.
HRESULT CreateTabStops(IKCoreObject *parent, const TextTarget &text, vynoldapi::TabStops **out)
{
    return createTextObject<KVTabStops<SlideTabs>>(parent, text, out);
}

HRESULT CreateTabStops(IKCoreObject *parent, const TextTarget &text, ZavTabStops2 **out)
{
    return createTextObject<KVTabStops<SharedTabs>>(parent, text, out);
}
