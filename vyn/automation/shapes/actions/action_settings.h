#pragma once
#include "core/drawing/dl_values.h"
#include "core/drawing/shape.h"
#include "vyn/api/framework/numbered_items.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/automation/text/text_calls.h"

struct IKActionSettingImpl;
struct IKActionSettingsImpl;
struct IKDocument;
struct IKHyperlink;
struct IPresentation;

/// One of the two actions of a shape or a piece of text, which gets its record when something is written.
class ShapeAction {
public:
    ShapeAction() = default;
    ShapeAction(drawing::AbstractShape *shape, int kind)
        : m_shape(shape)
        , m_kind(kind)
    {
    }
    ShapeAction(const TextTarget &text, int kind)
        : m_text(text)
        , m_kind(kind)
    {
    }
    ShapeAction ofKind(int kind) const
    {
        ShapeAction other(*this);
        other.m_kind = kind;
        return other;
    }
    bool isOfText() const { return !m_text.isEmpty(); }
    const TextTarget &text() const { return m_text; }
    /// Null for texts.
    drawing::AbstractShape *shape() const { return m_shape.get(); }
    IPresentation *presentation() const;
    /// Null when it was deleted.
    IKDocument *document() const;
    /// Null when it has none, or can't have any.
    zbase::tv_stdptr<IKActionSettingImpl> record(bool make = false) const;
    zbase::tv_stdptr<IKHyperlink> link(bool make = false) const;
    zbase::tv_stdptr<IKHyperlink> linkOf(IKActionSettingImpl *record, bool make) const;
    /// One of the jumps between slides, or a custom show, as files write them.
    HRESULT setJumpHyperlink(int action) const;
    /// Text no longer looks like a link. Shapes keep an empty record.
    HRESULT clearText() const;

private:
    zbase::tv_stdptr<IKActionSettingsImpl> shapeActions(bool make) const;
    zbase::tv_stdptr<IKActionSettingsImpl> textActions(bool make) const;

    ObjectRef<drawing::AbstractShape> m_shape;
    TextTarget m_text;
    int m_kind = 1;
};

class KVynActionSettings : public KNumberedItems<vynoldapi::ActionSettings> {
    Z_MAP_BEGIN(KVynActionSettings)
    Z_ITEM(vynoldapi::ActionSettings)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const ShapeAction &owner);
    MEMBERS_OF_ActionSettings

private:
    ShapeAction m_owner;
};

class KVynActionSetting : public KCoreObject<vynoldapi::ActionSetting> {
    Z_MAP_BEGIN(KVynActionSetting)
    Z_ITEM(vynoldapi::ActionSetting)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, ShapeAction action);
    MEMBERS_OF_ActionSetting

private:
    template <class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments);
    ShapeAction m_action;
};

class KVShapeHyperlink : public KCoreObject<vynoldapi::Hyperlink> {
    Z_MAP_BEGIN(KVShapeHyperlink)
    Z_ITEM(vynoldapi::Hyperlink)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, ShapeAction action);
    MEMBERS_OF_Hyperlink

private:
    HRESULT text(BSTR *result, const WCHAR *(IKHyperlink::*get)()) const;
    /// change: HRESULT (IKHyperlink *, IKActionSettingImpl *).
    template <class Change, class... Arguments>
    HRESULT change(const char *method, Change &&change, const Arguments &...arguments);
    HRESULT color(int32_t *result, drawing::DlFill *(IKHyperlink::*get)()) const;
    HRESULT setColor(const char *method, int32_t value, drawing::DlFill *(IKHyperlink::*get)(),
        HRESULT (IKHyperlink::*set)(drawing::DlFill *));
    bool says(const WCHAR *(IKHyperlink::*get)(), BSTR value) const;
    ShapeAction m_action;
};

class KVSoundEffect1 : public KCoreObject<vynoldapi::SoundEffect> {
    Z_MAP_BEGIN(KVSoundEffect1)
    Z_ITEM(vynoldapi::SoundEffect)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, ShapeAction action);
    MEMBERS_OF_SoundEffect

private:
    /// use: HRESULT (IKSoundEffect *)
    template <class Use> HRESULT withSound(bool make, Use &&use) const;
    ShapeAction m_action;
};

HRESULT createActionSettings(IKCoreObject *parent, drawing::AbstractShape *shape, vynoldapi::ActionSettings **out);
HRESULT createActionSettings(IKCoreObject *parent, const TextTarget &text, vynoldapi::ActionSettings **out);
/// What a click on a fresh action button does, by its form. S_FALSE for other shapes.
HRESULT applyActionButtonDefaults(drawing::AbstractShape *shape);
