/*
 * Declares the objects through which a caller reads and changes the format of a text: one for
 * characters, one for paragraphs and one for the bullets of paragraphs. Each holds a target and no
 * format values, so a getter asks the text anew and a setter writes to it at once. They are
 * created empty and become usable through init; the bullet object is reached from the paragraph
 * object. Members that answer E_NOTIMPL leave their output untouched.
 */
#pragma once
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/api/text/text_target.h"
#include "core/api/enums.h"

/// The look of the characters of a text. Getters answer what all have in common, -2 or 9999999 where they differ.
class KVFont : public KCoreObject<vynoldapi::Font> {
    Z_MAP_BEGIN(KVFont)
    Z_ITEM(vynoldapi::Font)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using TriState = oldapi::ZavTriState;
    // Has to be called before the other members, which work on the target stored here. `parent`
    // may be null.
    void init(IKCoreObject *parent, const TextTarget &target);

    // A getter only: it answers an object of its own, tied to this range.
    Z_GETTER(vynoldapi::ColorFormat *, Color)
    Z_PROPERTY(TriState, Bold)
    Z_PROPERTY(TriState, Italic)
    Z_PROPERTY(TriState, Shadow)
    Z_PROPERTY(TriState, Emboss)
    Z_PROPERTY(TriState, Underline)
    Z_PROPERTY(TriState, Subscript)
    Z_PROPERTY(TriState, Superscript)
    /// A part of the size; negative below the line.
    Z_PROPERTY(float, BaselineOffset)
    Z_PROPERTY(float, Size)
    Z_PROPERTY(BSTR, Name)
    Z_PROPERTY(BSTR, NameFarEast)
    Z_PROPERTY(BSTR, NameAscii)
    Z_PROPERTY(BSTR, NameOther)
    Z_PROPERTY(BSTR, NameComplexScript)
    HRESULT get_AutoRotateNumbers(TriState *) override { return E_NOTIMPL; }
    HRESULT put_AutoRotateNumbers(TriState) override { return E_NOTIMPL; }

private:
    // Calls `read` with the font of the range, or answers E_FAIL if there is none.
    template <class Read>
    HRESULT read(Read &&read) const;
    // Calls `edit` with an emptied font and then lays that over the range. `method` and `argument`
    // are handed to the target's change.
    template <class Edit, class T>
    HRESULT edit(const char *method, const T &argument, Edit &&edit);
    HRESULT readSwitch(TriState *result, HRESULT (IKTextFont::*get)(int *)) const;
    // Takes the setter as a member pointer; each value but 0 means on.
    HRESULT editSwitch(const char *method, TriState value, HRESULT (IKTextFont::*set)(int));
    // `slot` is one of the name slots of IKTextFont, such as Latin or Asian.
    HRESULT readName(BSTR *result, int slot) const;

    // The characters concerned; the only state of this object.
    TextTarget m_target;
};

/// How paragraphs are arranged.
class KVParagraphFormat : public KCoreObject<vynoldapi::ParagraphFormat> {
    Z_MAP_BEGIN(KVParagraphFormat)
    Z_ITEM(vynoldapi::ParagraphFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using TriState = oldapi::ZavTriState;
    // Gives the target whose paragraphs are meant; a range within one paragraph still stands for
    // the whole of it.
    void init(IKCoreObject *parent, const TextTarget &target);

    Z_PROPERTY(int32_t, Alignment)
    Z_GETTER(vynoldapi::BulletFormat *, Bullet)
    Z_PROPERTY(TriState, LineRuleBefore)
    Z_PROPERTY(TriState, LineRuleAfter)
    Z_PROPERTY(TriState, LineRuleWithin)
    Z_PROPERTY(float, SpaceBefore)
    Z_PROPERTY(float, SpaceAfter)
    Z_PROPERTY(float, SpaceWithin)
    Z_PROPERTY(int32_t, BaseLineAlignment)
    Z_PROPERTY(TriState, FarEastLineBreakControl)
    Z_PROPERTY(TriState, WordWrap)
    Z_PROPERTY(TriState, HangingPunctuation)
    HRESULT get_TextDirection(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_TextDirection(int32_t) override { return E_NOTIMPL; }

private:
    // Also handed to the bullet object made by get_Bullet.
    TextTarget m_target;
};

// The bullets of the paragraphs that a target touches. It reads and writes the same paragraph
// objects as KVParagraphFormat, so a change reaches each paragraph in turn. RelativeSize is a
// fraction of the text size and takes 0.25 to 4.
class KVBulletFormat : public KCoreObject<vynoldapi::BulletFormat> {
    Z_MAP_BEGIN(KVBulletFormat)
    Z_ITEM(vynoldapi::BulletFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    using TriState = oldapi::ZavTriState;
    // Called by KVParagraphFormat::get_Bullet, with that object as the parent.
    void init(IKCoreObject *parent, const TextTarget &target);

    Z_PROPERTY(TriState, Visible)
    Z_PROPERTY(int32_t, Character)
    Z_PROPERTY(float, RelativeSize)
    Z_PROPERTY(int32_t, Type)
    HRESULT get_UseTextColor(TriState *) override { return E_NOTIMPL; }
    HRESULT put_UseTextColor(TriState) override { return E_NOTIMPL; }
    HRESULT get_UseTextFont(TriState *) override { return E_NOTIMPL; }
    HRESULT put_UseTextFont(TriState) override { return E_NOTIMPL; }
    HRESULT get_Font(vynoldapi::Font **) override { return E_NOTIMPL; }
    HRESULT get_Style(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_Style(int32_t) override { return E_NOTIMPL; }
    HRESULT get_StartValue(int32_t *) override { return E_NOTIMPL; }
    HRESULT put_StartValue(int32_t) override { return E_NOTIMPL; }
    HRESULT Picture(BSTR) override { return E_NOTIMPL; }
    HRESULT get_Number(int32_t *) override { return E_NOTIMPL; }

private:
    TextTarget m_target;
};
