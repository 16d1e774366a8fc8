#pragma once
#include "core/api/font2.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/text.h"
#include "core/text/text_formats.h"

/// A switch among the properties of characters.
struct TextFlag {
    enum Meaning { NotZero, Exactly, SameSign };
    uint32_t property;
    int on = 1;
    Meaning meaning = NotZero;

    bool isOn(int value) const
    {
        return meaning == Exactly ? value == on : meaning == SameSign ? (on > 0 ? value > 0 : value < 0) : value != 0;
    }
};

/// The look of the characters of texts. Getters answer what all have in common, -2 or no name where they differ.
template <class I> class KApiTextFont : public KCoreObject<I> {
public:
    using TriState = oldapi::ZavTriState;
    void init(IKCoreObject *parent, const TextTarget &text);

    Z_PROPERTY(TriState, Bold)
    Z_PROPERTY(TriState, Italic)
    Z_PROPERTY(TriState, Shadow)
    Z_PROPERTY(TriState, Underline)
    Z_PROPERTY(TriState, Subscript)
    Z_PROPERTY(TriState, Superscript)
    /// A part of the size; negative below the line.
    Z_PROPERTY(float, BaselineOffset)
    Z_PROPERTY(float, Size)
    /// The font of the script that the text is written in.
    Z_PROPERTY(BSTR, Name)
    Z_PROPERTY(BSTR, NameFarEast)
    Z_PROPERTY(BSTR, NameAscii)
    Z_PROPERTY(BSTR, NameOther)
    Z_PROPERTY(BSTR, NameComplexScript)

protected:
    HRESULT getFlag(TriState *result, const TextFlag &flag) const;
    HRESULT putFlag(const char *method, TriState value, const TextFlag &flag);
    HRESULT getNumber(float *result, uint32_t property, float unit) const;
    HRESULT getName(BSTR *result, int slot) const;
    HRESULT putName(const char *method, BSTR value, int slot);
    /// Sets one property of all characters.
    HRESULT put(const char *method, uint32_t property, int stored, float value);

    TextTarget m_text;
    QString m_step; ///< what steps are called; empty: each as its member
};

class KVFont : public KApiTextFont<vynoldapi::Font> {
    Z_MAP_BEGIN(KVFont)
    Z_ITEM(vynoldapi::Font)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(vynoldapi::ColorFormat *, Color)
    Z_PROPERTY(TriState, Emboss)
    Z_PROPERTY(TriState, AutoRotateNumbers)
};

class KVFont2 : public KApiTextFont<oldapi::ZavFont2> {
    Z_MAP_BEGIN(KVFont2)
    Z_ITEM(oldapi::ZavFont2)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    /// 0 none, 1 single, 2 double.
    Z_PROPERTY(int32_t, Strike)
    Z_PROPERTY(TriState, StrikeThrough)
    Z_PROPERTY(TriState, DoubleStrikeThrough)
    /// 0 none, 1 small, 2 all.
    Z_PROPERTY(int32_t, Caps)
    Z_PROPERTY(TriState, Allcaps)
    Z_PROPERTY(TriState, Smallcaps)
    Z_PROPERTY(TriState, AutorotateNumbers)
    /// All letters are as high as the highest.
    Z_PROPERTY(TriState, Equalize)
    Z_PROPERTY(float, Kerning)
    Z_PROPERTY(float, Spacing)
    Z_PROPERTY(int32_t, UnderlineStyle)
    Z_GETTER(oldapi::ZavFillFormat *, Fill)
    Z_GETTER(oldapi::ZavLineFormat *, Line)
    Z_GETTER(oldapi::ZavGlowFormat *, Glow)
    Z_GETTER(oldapi::ZavReflectionFormat *, Reflection)
    Z_GETTER(oldapi::ZavShadowFormat *, ShadowFormat)
    Z_GETTER(oldapi::ZavColorFormat *, Highlight)
    Z_GETTER(oldapi::ZavColorFormat *, UnderlineColor)
    /// 0 to 6.
    Z_PROPERTY(int32_t, SoftEdgeFormat)
    /// A ready-made look of decorative text, by the number of its preset.
    Z_PROPERTY(int32_t, WordArtformat)
};

// Ready-made looks, which also concern the frames as bodies in space.
HRESULT wordArtOf(const TextTarget &text, int32_t *preset);
/// Within the caller's step.
HRESULT setWordArt(const TextTarget &text, int32_t preset);

HRESULT createTextFont(IKCoreObject *parent, const TextTarget &text, vynoldapi::Font **out);
HRESULT createTextFont(IKCoreObject *parent, const TextTarget &text, oldapi::ZavFont2 **out);
