/*
 * Compares the minor Latin theme font of each slide before and after a change, and lays diagrams
 * out again on slides where it differs. The constructor must run before the change and follow()
 * after it, while the remembered slides still exist, as only their pointers and font names are
 * kept.
 */
#include "vyn/application/designs/diagram_fonts.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/smartart/diagram.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

using drawing::GroupShape;

static QString fontOf(ISlide *slide)
{
    const drawing::ThemeFontScheme *fonts = slide->getThemeAgent() ? slide->getThemeAgent()->fontScheme() : nullptr;
    return fonts ? fonts->minorFont().latinFont().typeface : QString();
}

static void layOutDiagrams(GroupShape *shapes, const QString &oldFont, const QString &font)
{
    // Other programs measure letters a little otherwise. What they found stays as long as it would do here, too.
    constexpr double Alike = 0.1;
    for (int i = 0; i < shapes->childCount(); ++i) {
        auto *group = dynamic_cast<GroupShape *>(shapes->childAt(i));
        if (!group)
            continue;
        if (!group->hasSmartArt()) {
            layOutDiagrams(group, oldFont, font);
            continue;
        }
        drawing::smartart::Diagram diagram(group);
        // Letters that suit the old font are out of date. Others stay if they suit the new font
        // within Alike.
        if (diagram.isUnderstood() && (diagram.hasLettersFor(oldFont) || !diagram.hasLettersFor(font, Alike)))
            diagram.apply();
    }
}

DiagramFonts::DiagramFonts(IPresentation *presentation)
{
    // Ends at the first null item, so without a presentation nothing is remembered and follow()
    // does nothing.
    for (int i = 0; ISlide *slide = presentation ? presentation->slides()->item(i) : nullptr; ++i)
        m_before.emplace_back(slide, fontOf(slide));
}

void DiagramFonts::follow() const
{
    for (const auto &[slide, font] : m_before) {
        if (const QString now = fontOf(slide); now != font)
            layOutDiagrams(slide->getShapeTree(), font, now);
    }
}
