#pragma once
// Ready-made looks of decorative text.
#include "core/base/com_object.h"
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/preset_shape_type.h"
#include "core/drawing/scene_3d.h"

#include <QSizeF>
#include <QString>
#include <QVector>

namespace drawing {
class AbstractShape;
}

namespace PresetStyles {

/// Each part may be null: it stays as it was.
struct ItemPara {
    drawing::Fill fill;
    drawing::Outline outline;
    drawing::EffectList effects;
    drawing::Scene3D scene;
    drawing::Shape3D shape;

    friend bool operator==(const ItemPara &a, const ItemPara &b)
    {
        return a.fill == b.fill && a.outline == b.outline && a.effects == b.effects && a.scene == b.scene
            && a.shape == b.shape;
    }
};

/// The gallery's 20 styles: presets 30 to 49.
const QVector<ItemPara> &getTextStyleDatas();
/// The 30 styles that older programs know by number: presets 0 to 29.
const QVector<ItemPara> &getTextStyleDatas4api();
constexpr int Count = 50;
/// Null for a number that doesn't exist.
const ItemPara *style(int preset);

}

/// Twips.
struct KWordArtFont {
    QString name;
    int size = 720;
    bool bold = false, italic = false;
};

struct IKTextStyleHelper : IUnknown {
    virtual HRESULT GetStyle(int preset, PresetStyles::ItemPara *out) = 0;
    /// -1 when no preset has these parts.
    virtual int FindStyle(const PresetStyles::ItemPara &look) = 0;
};
Z_NAMED_IID(IKTextStyleHelper)
HRESULT _TxCreateTextStyleHelper(IKTextStyleHelper **out);

/// Makes a shape of decorative text.
class KTextEffectBuild : public IUnknown {
    Z_MAP_BEGIN(KTextEffectBuild)
    Z_ITEM(IUnknown)
    Z_MAP_END
public:
    void zimpFinalConstruct() { }
    void zimpFinalRelease() { }

    HRESULT InitTextEffectBuild(
        int preset, const WCHAR *text, const WCHAR *fontName, float points, bool bold, bool italic);
    /// How the preset bends its text.
    static drawing::PresetShapeType GetTextEffectShapeType(int preset);
    /// What the text needs, in twips.
    int GetTextEffectShapeWidth() const { return int(m_size.width()); }
    int GetTextEffectShapeHeight() const { return int(m_size.height()); }
    /// Gives the shape the text with its look. Inside the caller's transaction.
    HRESULT SetTextEffectProp(drawing::AbstractShape *shape) const;
    HRESULT ChangeTextEffectType(drawing::AbstractShape *shape, int preset);

protected:
    virtual ~KTextEffectBuild() = default;

private:
    int m_preset = 0;
    QString m_text;
    KWordArtFont m_font;
    QSizeF m_size;
};

// Warps as scripts number them, 1 to 36; 0 stands for none.
drawing::PresetShapeType warpFormatToPresetTextWarp(int warp);
int presetTextWarpToWarpFormat(int preset); ///< -2 for what is no warp
