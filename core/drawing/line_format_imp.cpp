/*
 * Reads and sets the outlines of shapes, and translates the automation's numbers for dashes and
 * compound lines both ways. What a shape shows is its own outline merged with the one that its
 * style takes from the theme; changes go into its own alone and end in changed(). Hiding a line
 * puts the merged outline aside in the shape, for when it is shown again.
 */
#include "core/drawing/format_imp.h"

#include "core/drawing/gradients.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"

using namespace drawing;

namespace {

HRESULT changed(AbstractShape *shape)
{
    shape->notifyModelChanged(ChangeHint::Outline);
    return S_OK;
}

/// The automation's dash numbers. The second row of a dash type differs by its caps: round and square dots.
constexpr struct {
    int zav;
    LineDashType dash;
    int cap; ///< -1 = any
} kDashes[] = {
    { 1, DashSolid, -1 },
    { 2, DashDot, CapSquare },
    { 3, DashDot, CapRound },
    { 4, DashDash, -1 },
    { 5, DashDashDot, -1 },
    { 6, DashSysDashDotDot, -1 },
    { 7, DashLgDash, -1 },
    { 8, DashLgDashDot, -1 },
    { 9, DashLgDashDotDot, -1 },
    { 10, DashSysDash, -1 },
    { 11, DashSysDot, -1 },
    { 12, DashSysDashDot, -1 },
};

}

int _DgDash2ZavDash(LineDashType dash, LineCap cap)
{
    // The first row that fits wins. DashDot with a cap that is neither square nor round fits none,
    // and gets 2 below.
    for (const auto &d : kDashes) {
        if (d.dash == dash && (d.cap < 0 || d.cap == cap))
            return d.zav;
    }
    return dash == DashDot ? 2 : 1;
}

LineDashType _ZavDash2DgDash(int zav)
{
    // 2 and 3 both give DashDot: the cap that tells them apart is lost here.
    for (const auto &d : kDashes) {
        if (d.zav == zav)
            return d.dash;
    }
    return DashSolid;
}

int _DgCompound2ZavLineStyle(CompoundLine line)
{
    constexpr int styles[] = { 1, 2, 4, 3, 5 };
    return line >= CompoundSingle && line <= CompoundTriple ? styles[line] : 1;
}

CompoundLine _ZavLineStyle2DgCompound(int style)
{
    // Styles count from 1, so the first entry only fills place 0.
    constexpr CompoundLine lines[] = { CompoundSingle, CompoundSingle, CompoundDouble, CompoundThinThick,
        CompoundThickThin, CompoundTriple };
    return style >= 1 && style <= 5 ? lines[style] : CompoundSingle;
}

Outline KLineFormat_Imp::_lineSelf(Shape *shape)
{
    return shape ? shape->outline() : Outline();
}

Outline KLineFormat_Imp::_lineStyle(Shape *shape)
{
    const auto index = shape ? shape->style().lineIndex() : std::nullopt;
    if (!index)
        return {};
    IThemeAgent *theme = shape->themeAgent();
    Outline line = *index && theme ? theme->lineAt(int(*index)) : Outline();
    // An index without a line in the theme states that there is none, while a missing index above
    // states nothing at all.
    if (line.isNull()) {
        line.setFill(Fill::No);
    } else if (line.hasFill()) {
        Fill fill = line.fill();
        Imp_Helper::_replaceFillPhColor(fill, shape->style().lineRefColor());
        line.setFill(fill);
    }
    return line;
}

Outline KLineFormat_Imp::_getLine(Shape *shape)
{
    return mergeOutLine(_lineSelf(shape), _lineStyle(shape));
}

HRESULT KLineFormat_Imp::_setLine(Shape *shape, const Outline &line)
{
    shape->setOutline(line);
    return changed(shape);
}

HRESULT KLineFormat_Imp::_put_Visible(Shape *shape, bool visible)
{
    const bool isVisible = _getLine(shape).fill().type() != FillNone;
    if (isVisible == visible)
        return S_OK;
    if (isVisible) {
        // Must come before the fill is replaced: after that, _getLine would give the hidden line.
        shape->setHiddenOutline(_getLine(shape));
        shape->mutableOutline().setFill(hiddenFill(_getLine(shape).fill()));
        return changed(shape);
    }
    const Fill styled = _lineStyle(shape).fill();
    const Fill before = revealedFill(_getLine(shape).fill(), styled.type() != FillNone ? styled : Fill(Color(Color::Text1)));
    // Another line may have been shown and hidden since.
    if (const Outline hidden = shape->hiddenOutline(); !hidden.isNull() && hidden.fill() == before)
        shape->setOutline(hidden);
    else
        shape->mutableOutline().setFill(before);
    // Used up: what is put aside belongs to a hidden line only.
    shape->setHiddenOutline({});
    return changed(shape);
}
