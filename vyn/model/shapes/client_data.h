#pragma once
#include "core/store/atom.h"

class KPresentation;
struct IKActionSettingsImpl;
struct IKShape;
namespace drawing {
class AbstractShape;
}

/// What a presentation keeps with each shape beside the drawing: its actions, and the placeholder as scripts see it.
struct IKPresClientData : IUnknown {
    /// "No placeholder", or "several kinds".
    static constexpr int NoPlaceholder = -2;

    /// For the copy of a shape: the actions are copied, too.
    virtual HRESULT copy(IKPresClientData **out) = 0;
    /// By the automation's list.
    virtual int getPlaceholderType() = 0;
    virtual HRESULT setPlaceholderType(int type) = 0;
    virtual int getPlaceholderIndex() = 0;
    virtual HRESULT setPlaceholderIndex(int index) = 0;
    virtual int getPlaceholderSize() = 0;
    virtual HRESULT setPlaceholderSize(int size) = 0;
    /// E_FAIL when the shape has none.
    virtual HRESULT getActionSettings(IKActionSettingsImpl **out) = 0;
    /// attach: the shape keeps them. out may be null.
    virtual HRESULT createActionSettings(IKActionSettingsImpl **out, int attach) = 0;
    virtual HRESULT setActionSettings(IKActionSettingsImpl *settings) = 0;
    virtual int getValue() = 0;
    virtual HRESULT setValue(int value) = 0;
    /// The shape that owns these; a copy has none at first.
    virtual void bind(drawing::AbstractShape *shape) = 0;
};
Z_IID(IKPresClientData, "F554C724-F751-4406-B659-C3EFF7965AFB")

class DKPresClientData : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public IKPresClientData {
    Z_MAP_BEGIN(DKPresClientData)
    Z_ITEM(IKAtomData)
    Z_ITEM(IKPresClientData)
    Z_MAP_END
public:
    /// The shape owns its client data.
    explicit DKPresClientData(drawing::AbstractShape *shape);

    HRESULT copy(IKPresClientData **out) override;
    int getPlaceholderType() override;
    HRESULT setPlaceholderType(int type) override;
    int getPlaceholderIndex() override;
    HRESULT setPlaceholderIndex(int index) override;
    int getPlaceholderSize() override;
    HRESULT setPlaceholderSize(int size) override;
    HRESULT getActionSettings(IKActionSettingsImpl **out) override;
    HRESULT createActionSettings(IKActionSettingsImpl **out, int attach) override;
    HRESULT setActionSettings(IKActionSettingsImpl *settings) override;
    int getValue() override { return intProperty(Value); }
    HRESULT setValue(int value) override { return setIntProperty(Value, value); }
    void bind(drawing::AbstractShape *shape) override { m_shape = shape; }

private:
    enum Property { Kept0, Kept1, Kept2, Actions, Kept4, Kept5, Kept6, Kept7, Value };

    drawing::AbstractShape *m_shape;
};

/// Makes and attaches them when the shape has none. Null when that fails; without a presentation none are made.
IKPresClientData *presClientData(KPresentation *presentation, IKShape *shape);
