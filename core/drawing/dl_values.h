/*
 * Wraps fills, outlines, effects and text settings in reference-counted objects, which a bag can
 * keep as a ZVALUE and compare by content. A maker gets a holder from NewInstance with one
 * reference and gives that back with Release; the last Release deletes it. innerOf reads a value
 * out again and turns both a null pointer and an empty holder into a default value. The small text
 * classes keep "not set", "as the text" and "own value" apart.
 */
#pragma once
// Counted holders around one drawing value, so that a property bag can keep it. Their values never change once they
// are stored: make a new holder for a new value.
#include "core/base/unknown.h"
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/store/property_compare.h"

#include <atomic>

namespace drawing {

template <class T>
class DlValue final : public IKPropertyCompare {
public:
    /// One reference for the caller.
    static DlValue *NewInstance() { return new DlValue; }
    static DlValue *NewInstance(const T &value)
    {
        auto *holder = new DlValue;
        holder->setInner(value);
        return holder;
    }

    bool hasInner() const { return m_has; }
    const T &inner() const { return m_value; }
    void setInner(const T &value)
    {
        m_value = value;
        m_has = true;
    }

    // The address of the DlValue itself is stored whichever of the three ids is asked for, and
    // IsEqual relies on that when it casts back. An unknown id leaves null in out and the count
    // unchanged.
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        if (!out)
            return E_POINTER;
        *out = id == iidOf<DlValue>() || id == iidOf<IKPropertyCompare>() || id == iidOf<IUnknown>() ? this : nullptr;
        if (!*out)
            return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override { return ++m_count; }
    uint32_t Release() override
    {
        // The count is kept in a local because the member is gone after the delete.
        const uint32_t left = --m_count;
        if (!left)
            delete this;
        return left;
    }

    int IsEqual(IUnknown *other) override
    {
        void *same = nullptr;
        // A holder of another value type does not answer to this id, so a fill compared with an
        // outline ends here with 0, before the cast.
        if (!other || FAILED(other->QueryInterface(iidOf<DlValue>(), &same)))
            return 0;
        auto *value = static_cast<DlValue *>(same);
        const bool equal = *this == *value;
        // Gives back the reference that QueryInterface added.
        value->Release();
        return equal;
    }

    // Two empty holders are equal, but an empty one differs from one that was given a default
    // value, since m_has differs.
    friend bool operator==(const DlValue &a, const DlValue &b) { return a.m_has == b.m_has && a.m_value == b.m_value; }
    friend bool operator!=(const DlValue &a, const DlValue &b) { return !(a == b); }

private:
    DlValue() = default;
    // Private like the constructor: a holder lives on the heap and ends through Release, not on
    // the stack.
    ~DlValue() = default;

    std::atomic<uint32_t> m_count { 1 };
    bool m_has = false;
    T m_value {};
};

/// What an underline is drawn with.
struct TextUnderlineFill {
    Fill fill;
    bool useTextFill = false;

    friend bool operator==(const TextUnderlineFill &a, const TextUnderlineFill &b)
    {
        // The fill counts even while useTextFill is set, so two such values with different fills
        // are unequal.
        return a.useTextFill == b.useTextFill && a.fill == b.fill;
    }
};

class TextBulletColor {
public:
    enum Kind : int { None, FollowText, Own };

    TextBulletColor() = default;
    explicit TextBulletColor(const Color &color)
        : m_kind(Own)
        , m_color(color)
    {
    }
    static TextBulletColor followText()
    {
        // The colour keeps its default here, so two values made this way compare equal.
        TextBulletColor c;
        c.m_kind = FollowText;
        return c;
    }
    Kind kind() const { return m_kind; }
    bool hasBuClr() const { return m_kind == Own; }
    bool hasBuClrTx() const { return m_kind == FollowText; }
    Color color() const { return m_color; }

    friend bool operator==(const TextBulletColor &a, const TextBulletColor &b)
    {
        return a.m_kind == b.m_kind && a.m_color == b.m_color;
    }

private:
    Kind m_kind = None;
    Color m_color;
};

class TextBulletFont {
public:
    enum Kind : int { None, FollowText, Own };

    TextBulletFont() = default;
    explicit TextBulletFont(int fontID)
        : m_kind(Own)
        , m_fontID(fontID)
    {
    }
    static TextBulletFont followText()
    {
        TextBulletFont f;
        f.m_kind = FollowText;
        return f;
    }
    Kind kind() const { return m_kind; }
    // Tells whether a choice was made at all, and useTextFont which one. An own font gives true
    // here and false there; None gives false for both.
    bool hasUseTextFont() const { return m_kind != None; }
    bool useTextFont() const { return m_kind == FollowText; }
    /// Index in the document's font table, -1 without one.
    int fontID() const { return m_fontID; }

    friend bool operator==(const TextBulletFont &a, const TextBulletFont &b)
    {
        return a.m_kind == b.m_kind && a.m_fontID == b.m_fontID;
    }

private:
    Kind m_kind = None;
    int m_fontID = -1;
};

using DlFill = DlValue<Fill>;
using DlOutline = DlValue<Outline>;
using DlEffectList = DlValue<EffectList>;
using DlEffectDag = DlValue<EffectDag>;
using DlTextUnderlineFill = DlValue<TextUnderlineFill>;
using DlTextBulletColor = DlValue<TextBulletColor>;
using DlTextBulletFont = DlValue<TextBulletFont>;

/// What a property of a bag holds: innerOf<DlFill>(value). Null when it says nothing.
template <class Holder> auto innerOf(ZVALUE value)
{
    // The cast is unchecked: Holder must be the very type that was stored under this property.
    const auto *holder = reinterpret_cast<const Holder *>(value);
    using Value = std::decay_t<decltype(holder->inner())>;
    // Returns a copy, so the result stays valid after the bag lets go of the holder.
    return holder && holder->hasInner() ? holder->inner() : Value();
}

}

Z_NAMED_IID(drawing::DlFill)
Z_NAMED_IID(drawing::DlOutline)
Z_NAMED_IID(drawing::DlEffectList)
Z_NAMED_IID(drawing::DlEffectDag)
Z_NAMED_IID(drawing::DlTextUnderlineFill)
Z_NAMED_IID(drawing::DlTextBulletColor)
Z_NAMED_IID(drawing::DlTextBulletFont)
