#pragma once
// What format objects change: shapes, and everything else that looks like one.
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"

#include <functional>
#include <memory>

struct IKDocument;
struct IKShapeRange;
struct IKTextRange;
namespace drawing {
class AbstractShape;
class AbstractTextFrameProperty;
class SchemeColorInterpreter;
}

/// One thing that can be formatted: a shape, a run of text, a cell of a table.
/// Getters answer what shows: its own look, else what it inherits. A null value takes the own one away.
class FormatItem {
public:
    virtual drawing::Fill fill() { return {}; }
    virtual HRESULT setFill(const drawing::Fill &) { return E_NOTIMPL; }
    /// Off and on again brings back what was there, or what the style says.
    virtual HRESULT showFill(bool show) = 0;
    virtual drawing::Outline line() { return {}; }
    /// Without what it inherits.
    virtual drawing::Outline ownLine() { return line(); }
    virtual HRESULT setLine(const drawing::Outline &) { return E_NOTIMPL; }
    virtual HRESULT showLine(bool show) = 0;
    virtual drawing::EffectList effects() { return {}; }
    virtual HRESULT setEffects(const drawing::EffectList &) { return E_NOTIMPL; }
    virtual drawing::Shape3D shape3D() { return {}; }
    virtual HRESULT setShape3D(const drawing::Shape3D &) { return E_NOTIMPL; }
    virtual drawing::Scene3D scene() { return {}; }
    virtual HRESULT setScene(const drawing::Scene3D &) { return E_NOTIMPL; }
    /// Underlines and highlights, by their ApiColorKind; only text has them.
    virtual drawing::Color textColor(int kind) { return {}; }
    virtual HRESULT setTextColor(int kind, const drawing::Color &color) { return E_NOTIMPL; }
    /// Null for text.
    virtual drawing::AbstractShape *shape() { return nullptr; }
    /// The shape itself, or the one that holds the text: its page has the theme and the document's pictures.
    virtual drawing::AbstractShape *host() = 0;
    drawing::SchemeColorInterpreter colors();

protected:
    ~FormatItem() = default;
};

/// Whether a group is formatted as a whole, or its members are.
enum class FormatReach { AsSelected, Members };

/// All that one format object stands for. Charts, diagrams and tables bring their own.
class FormatTarget {
public:
    using Visit = std::function<HRESULT(FormatItem &)>;

    virtual ~FormatTarget() = default;
    // Both stop at the first answer but S_OK, and answer E_FAIL when everything was deleted meanwhile.
    virtual HRESULT read(FormatReach reach, const Visit &visit) = 0;
    virtual HRESULT change(FormatReach reach, const Visit &visit) { return read(reach, visit); }
    /// Null when everything was deleted meanwhile.
    virtual IKDocument *document() = 0;
    /// Borrowed; null for text.
    virtual IKShapeRange *shapes() { return nullptr; }
};
using FormatTargetPtr = std::shared_ptr<FormatTarget>;

/// Holds the range. Tables, charts and diagrams in it are passed over, since they have looks of their own.
FormatTargetPtr formatTargetOf(IKShapeRange *range);
/// The runs of these texts, whose shapes are given for their themes.
FormatTargetPtr formatTargetOf(const std::vector<IKTextRange *> &texts, drawing::AbstractShape *host);
/// The texts of the shapes as bodies in space: only their 3-D look can be changed.
FormatTargetPtr formatTargetOfTextBodies(IKShapeRange *range);

// The parts of an item by their type, for code that works with any.
inline drawing::Fill partOf(FormatItem &item, const drawing::Fill *) { return item.fill(); }
inline drawing::Outline partOf(FormatItem &item, const drawing::Outline *) { return item.line(); }
inline drawing::EffectList partOf(FormatItem &item, const drawing::EffectList *) { return item.effects(); }
inline drawing::Shape3D partOf(FormatItem &item, const drawing::Shape3D *) { return item.shape3D(); }
inline drawing::Scene3D partOf(FormatItem &item, const drawing::Scene3D *) { return item.scene(); }
/// What a change starts from: of a line only what is changed becomes the item's own, all other parts replace inherited
/// ones as a whole.
template <class Part>
Part startOf(FormatItem &item, const Part *type)
{
    if constexpr (std::is_same_v<Part, drawing::Outline>)
        return item.ownLine();
    else
        return partOf(item, type);
}
inline HRESULT setPart(FormatItem &item, const drawing::Fill &value) { return item.setFill(value); }
inline HRESULT setPart(FormatItem &item, const drawing::Outline &value) { return item.setLine(value); }
inline HRESULT setPart(FormatItem &item, const drawing::EffectList &value) { return item.setEffects(value); }
inline HRESULT setPart(FormatItem &item, const drawing::Shape3D &value) { return item.setShape3D(value); }
inline HRESULT setPart(FormatItem &item, const drawing::Scene3D &value) { return item.setScene(value); }
