#pragma once
#include "core/api/paragraph_format2.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/text/text_calls.h"

/// How paragraphs are arranged. Getters answer what all have in common, -2 where they differ.
template <class I> class KApiTextParagraphFormat : public KCoreObject<I> {
public:
    using TriState = oldapi::ZavTriState;
    void init(IKCoreObject *parent, const TextTarget &text);

    /// 1 left, 2 centred, 3 right, 4 justified, 5 distributed, 10 by the Thai rules.
    Z_PROPERTY(int32_t, Alignment)
    // Distances count lines where their rule is true, else points. Changing the rule of one begins anew at zero; that
    // between lines is converted.
    Z_PROPERTY(TriState, LineRuleBefore)
    Z_PROPERTY(TriState, LineRuleAfter)
    Z_PROPERTY(TriState, LineRuleWithin)
    Z_PROPERTY(float, SpaceBefore)
    Z_PROPERTY(float, SpaceAfter)
    Z_PROPERTY(float, SpaceWithin)
    Z_PROPERTY(TriState, WordWrap)
    Z_PROPERTY(TriState, HangingPunctuation)
    /// 1 left to right, 2 right to left. Left and right alignment change with it.
    Z_PROPERTY(int32_t, TextDirection)

protected:
    HRESULT getFlag(TriState *result, uint32_t property) const;
    HRESULT putFlag(const char *method, TriState value, uint32_t property);
    HRESULT getBaseline(int32_t *result) const;
    HRESULT putBaseline(const char *method, int32_t value);
    template <class Edit, class... Arguments>
    HRESULT edit(const char *method, Edit &&edit, const Arguments &...arguments);

    TextTarget m_text;

private:
    struct Space;
    HRESULT getRule(TriState *result, const Space &space) const;
    HRESULT putRule(const char *method, TriState value, const Space &space);
    HRESULT getAmount(float *result, const Space &space) const;
    HRESULT putAmount(const char *method, float value, const Space &space);
};

class KVParagraphFormat : public KApiTextParagraphFormat<vynoldapi::ParagraphFormat> {
    Z_MAP_BEGIN(KVParagraphFormat)
    Z_ITEM(vynoldapi::ParagraphFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(vynoldapi::BulletFormat *, Bullet)
    /// 1 roman, 2 top, 3 centred, 4 bottom, 5 automatic.
    Z_PROPERTY(int32_t, BaseLineAlignment)
    Z_PROPERTY(TriState, FarEastLineBreakControl)
};

class KVParagraphFormat2 : public KApiTextParagraphFormat<oldapi::ZavParagraphFormat2> {
    Z_MAP_BEGIN(KVParagraphFormat2)
    Z_ITEM(oldapi::ZavParagraphFormat2)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(oldapi::ZavBulletFormat2 *, Bullet)
    Z_GETTER(oldapi::ZavTabStops2 *, TabStops)
    Z_PROPERTY(int32_t, BaselineAlignment)
    Z_PROPERTY(TriState, FarEastLineBreakLevel)
    // Points. That of the first line counts from the left indent.
    Z_PROPERTY(float, LeftIndent)
    Z_PROPERTY(float, FirstLineIndent)
    Z_PROPERTY(float, RightIndent)
    // The same in hundredths of a character, which is as wide as its font is high.
    Z_PROPERTY(float, LeftIndentChars)
    Z_PROPERTY(float, FirstLineIndentChars)
    /// 1 to 9.
    Z_PROPERTY(int32_t, IndentLevel)
};

/// In points.
float indentOf(KTextParaBase *para, uint32_t property);
HRESULT indentLevelOf(const TextTarget &text, int32_t *level);
/// Within the caller's step.
HRESULT setIndentLevel(const TextTarget &text, int level);

HRESULT CreateParagraphFormat(IKCoreObject *parent, const TextTarget &text, vynoldapi::ParagraphFormat **out);
HRESULT CreateParagraphFormat(IKCoreObject *parent, const TextTarget &text, oldapi::ZavParagraphFormat2 **out);
