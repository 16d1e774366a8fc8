#pragma once
// What can be formatted, and the one way to read and change it, for scripts, panes, galleries and painters alike.
#include "core/drawing/effect.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"

#include <cmath>
#include <functional>
#include <memory>

class AbstractModel;
struct IKShapeRange;
namespace drawing {
class AbstractShape;
class AbstractTextFrameProperty;
class SchemeColorInterpreter;
class ShapeStyle;
}

/// Its arrow heads alone, which belong to a drawing and not to its look; null without any.
drawing::Outline arrowHeadsOf(const drawing::Outline &line);

/// One thing that can be formatted: a shape, a run of text, a cell of a table, a part of a chart. Lives during one visit.
/// Getters answer what shows: its own look, else what it inherits. A null value takes the own one away. Setters announce
/// their change, belong into the caller's step, and answer false where the thing has no such format or can't take the value.
class FormatItem {
public:
    virtual drawing::Fill fill() { return {}; }
    /// Whether what a table's style fills it with shows, and nothing of its own.
    virtual bool hasStyleFill() { return false; }
    virtual bool setFill(const drawing::Fill &) { return false; }
    /// Off and on again brings back what was there, or what the style says.
    virtual bool showFill(bool show) { return false; }
    virtual drawing::Outline line() { return {}; }
    /// Without what it inherits.
    virtual drawing::Outline ownLine() { return line(); }
    virtual bool setLine(const drawing::Outline &) { return false; }
    virtual bool showLine(bool show) { return false; }
    /// Between the dashes of a pattern. Without one it is white and stays so.
    virtual bool hasLineBack() const { return true; }
    virtual drawing::EffectList effects() { return {}; }
    virtual bool setEffects(const drawing::EffectList &) { return false; }
    virtual drawing::Shape3D shape3D() { return {}; }
    virtual bool setShape3D(const drawing::Shape3D &) { return false; }
    virtual drawing::Scene3D scene() { return {}; }
    virtual bool setScene(const drawing::Scene3D &) { return false; }
    /// Underlines and highlights, by their ApiColorKind; only text has them.
    virtual drawing::Color textColor(int kind) { return {}; }
    virtual bool setTextColor(int kind, const drawing::Color &color) { return false; }
    /// Margins, anchor and wrapping of its text; null for what has none. make: gives it a text when it has none yet.
    virtual drawing::AbstractTextFrameProperty *textBox(bool make) { return nullptr; }
    /// One of the ready-made looks, in place of all own formats.
    virtual bool setStyle(const drawing::ShapeStyle &) { return false; }
    /// A run of text.
    virtual bool isLetters() const { return false; }
    /// Null for text.
    virtual drawing::AbstractShape *shape() { return nullptr; }
    /// The size of what its fill covers, EMU; empty where that is not known.
    virtual QSizeF room() { return {}; }
    /// The shape itself, or the one that holds the text: its page has the theme and the document's pictures.
    virtual drawing::AbstractShape *host() = 0;
    drawing::SchemeColorInterpreter colors();

protected:
    ~FormatItem() = default;
};

/// Who in a group is meant.
enum class FormatReach {
    AsSelected, ///< the group as a whole: a new fill lies over all of it
    Members, ///< for lines and bodies
    Owners ///< who has the fill now: to read it, and to change a part of it, such as its transparency
};

/// All that is formatted together. May outlive its objects. Mostly read by eachOf, anyOf, firstOf and commonOf, and changed by
/// changeAll.
class FormatTarget {
public:
    /// False ends the visit: it has seen enough.
    using Visit = std::function<bool(FormatItem &)>;

    virtual ~FormatTarget() = default;
    // Both answer false when there is nothing to visit, such as when everything was deleted meanwhile.
    virtual bool read(FormatReach reach, const Visit &visit) = 0;
    virtual bool change(FormatReach reach, const Visit &visit) { return read(reach, visit); }
    /// Something of the document that it belongs to; null when everything was deleted meanwhile.
    virtual AbstractModel *owner() = 0;
    /// Borrowed; null for text.
    virtual IKShapeRange *shapes() { return nullptr; }
};
using FormatTargetPtr = std::shared_ptr<FormatTarget>;

/// People mean what they selected inside of a table or chart, scripts the whole of it.
enum class FormatsFor { Scripts, User };

/// What lies in a frame and has looks of its own, such as the cells of a table. Found by dynamic_cast of the content.
class IFormattedContent {
public:
    /// Null: nothing that could be changed.
    virtual FormatTargetPtr formats(FormatsFor who) = 0;

protected:
    ~IFormattedContent() = default;
};

/// Holds the range. A diagram stands for its boxes, and a table alone for its cells; among other shapes it is passed over.
FormatTargetPtr formatTargetOf(IKShapeRange *range, FormatsFor who = FormatsFor::Scripts);

/// With what it takes from its style, its group or its page.
drawing::Fill shownFill(drawing::AbstractShape *shape);

/// The frames themselves: of tables and charts, too. For place, size and names.
FormatTargetPtr formatTargetOfFrames(IKShapeRange *range);

/// Changes all items, also when some refuse. change: bool (FormatItem &), or void where nothing can go wrong. False when all
/// refuse, or when there is none.
template <class Change> bool changeAll(FormatTarget &target, FormatReach reach, Change &&change)
{
    bool isDone = false, isRefused = false;
    const bool isThere = target.change(reach, [&](FormatItem &item) {
        if constexpr (std::is_void_v<std::invoke_result_t<Change &, FormatItem &>>)
            change(item);
        else
            (change(item) ? isDone : isRefused) = true;
        return true;
    });
    return isThere && (isDone || !isRefused);
}

/// look: void (FormatItem &). False when there is nothing to see.
template <class Look> bool eachOf(FormatTarget &target, FormatReach reach, Look &&look)
{
    return target.read(reach, [&](FormatItem &item) { return look(item), true; });
}

/// test: bool (FormatItem &). False without a target, too.
template <class Test> bool anyOf(FormatTarget *target, FormatReach reach, Test &&test)
{
    bool found = false;
    if (target)
        target->read(reach, [&](FormatItem &item) { return !(found = test(item)); });
    return found;
}

/// Equal as far as anybody sees.
template <class T> bool sameFormat(const T &a, const T &b)
{
    if constexpr (std::is_floating_point_v<T>)
        return std::abs(a - b) < T(0.0001);
    else
        return a == b;
}

/// What several items have in common.
template <class T> struct Common {
    T value {}; ///< the first one's
    int count = 0; ///< of the items that were asked
    bool mixed = false;
};

/// get: T (FormatItem &). False when there is nothing to see.
template <class T, class Get> bool commonOf(FormatTarget &target, FormatReach reach, Common<T> *out, Get &&get)
{
    return target.read(reach, [&](FormatItem &item) {
        const T own = get(item);
        if (out->count++ == 0)
            out->value = own;
        else
            out->mixed = !sameFormat(own, out->value);
        return !out->mixed;
    });
}

/// get: T (FormatItem &), of the first item; else a default T.
template <class Get> auto firstOf(FormatTarget *target, FormatReach reach, Get &&get)
{
    std::decay_t<decltype(get(std::declval<FormatItem &>()))> value {};
    if (target) {
        target->read(reach, [&](FormatItem &item) {
            value = get(item);
            return false;
        });
    }
    return value;
}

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
inline bool setPart(FormatItem &item, const drawing::Fill &value) { return item.setFill(value); }
inline bool setPart(FormatItem &item, const drawing::Outline &value) { return item.setLine(value); }
inline bool setPart(FormatItem &item, const drawing::EffectList &value) { return item.setEffects(value); }
inline bool setPart(FormatItem &item, const drawing::Shape3D &value) { return item.setShape3D(value); }
inline bool setPart(FormatItem &item, const drawing::Scene3D &value) { return item.setScene(value); }
