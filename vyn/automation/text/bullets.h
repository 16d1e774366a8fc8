#pragma once
#include "vyn/automation/text/fonts.h"

#include "core/api/paragraph_format2.h"
#include "vyn/api/framework/property.h"

/// Bullets and numbers before paragraphs. Getters answer what all have in common, -2 where they differ.
template <class I> class KApiTextBulletFormat : public KCoreObject<I> {
public:
    using TriState = oldapi::ZavTriState;
    void init(IKCoreObject *parent, const TextTarget &text);

    /// Whether any paragraph has one. Switching changes the indents, too.
    Z_PROPERTY(TriState, Visible)
    /// UTF-16; 0 where they differ.
    Z_PROPERTY(int32_t, Character)
    /// 1 is the size of the text.
    Z_PROPERTY(float, RelativeSize)
    Z_PROPERTY(TriState, UseTextColor)
    Z_PROPERTY(TriState, UseTextFont)
    /// 0 none, 1 character, 2 number, 3 picture.
    Z_PROPERTY(int32_t, Type)
    /// How numbers are written. Setting it numbers the paragraphs.
    Z_PROPERTY(int32_t, Style)
    Z_PROPERTY(int32_t, StartValue)
    /// What the first paragraph shows; 0 without a number.
    Z_GETTER(int32_t, Number)
    HRESULT Picture(BSTR fileName) override;

protected:
    template <class Value, class Edit> HRESULT edit(const char *method, const Value &value, Edit &&edit);

    TextTarget m_text;
};

class KVBulletFormat : public KApiTextBulletFormat<vynoldapi::BulletFormat> {
    Z_MAP_BEGIN(KVBulletFormat)
    Z_ITEM(vynoldapi::BulletFormat)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(vynoldapi::Font *, Font)
};

class KVBulletFormat2 : public KApiTextBulletFormat<oldapi::ZavBulletFormat2> {
    Z_MAP_BEGIN(KVBulletFormat2)
    Z_ITEM(oldapi::ZavBulletFormat2)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(oldapi::ZavFont2 *, Font)
};

HRESULT CreateBulletFormat(IKCoreObject *parent, const TextTarget &text, vynoldapi::BulletFormat **out);
HRESULT CreateBulletFormat(IKCoreObject *parent, const TextTarget &text, oldapi::ZavBulletFormat2 **out);
