// Ready-made frames and forms for pictures.
#include "core/app/command/command_factory.h"
#include "core/app/gallery/shape_galleries.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/window/main_window.h"
#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"

#include <QCoreApplication>

using namespace drawing;

namespace {

// One row of the table below. The outline and the effects are built from it on demand, so the
// gallery sample and the changed picture come from the same values. A row may stop early and leave
// the rest to these defaults: "No Frame" gives only a name and so means a rectangle, width 0 and
// no effect.
struct PictureLook {
    const char *name;
    PresetShapeType form = ShapeRect;
    double frame = 0; ///< points
    Color::SchemeColor color = Color::Background1;
    KEffectKind kind = ShadowEffects;
    int effect = -1; ///< of that kind, in the order in which people are offered them
    CompoundLine compound = CompoundSingle;

    // A frame of 0 gives an outline with an explicit empty fill, so applying it takes away a line
    // the picture had. Widths are kept in points and become EMU here: 1.5 points at 12700 EMU each
    // make 19050.
    Outline line() const
    {
        Outline line;
        line.setWidth(frame * EmuPerPoint);
        line.setFill(frame > 0 ? Fill(Color(color)) : Fill(Fill::No));
        line.setJoinType(JoinMiter);
        line.setCompoundLine(compound);
        return line;
    }
    EffectList effects() const
    {
        EffectList effects;
        // Counts down over the presets that can be applied; those without an apply function don't
        // use up a number. With effect 1 the first such preset sees 1, the second sees 0 and is
        // applied. With -1 the count never meets 0, so the list stays empty.
        int left = effect;
        for (const KEffectPreset &preset : effectPresets(kind)) {
            if (preset.apply && left-- == 0)
                preset.apply(effects);
        }
        return effects;
    }
};

// Entry 0 of each kind of effects takes them away.
const PictureLook kLooks[] = {
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "No Frame") },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "White Frame"), ShapeRect, 7, Color::Background1, ShadowEffects, 5 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Thin Dark Frame"), ShapeRect, 1.5, Color::Text1 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Thick Dark Frame"), ShapeRect, 9, Color::Text1, ShadowEffects, 1 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Double Frame"), ShapeRect, 6, Color::Text1, ShadowEffects, -1, CompoundDouble },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Colored Frame"), ShapeRect, 4.5, Color::Accent1 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Shadow"), ShapeRect, 0, Color::Text1, ShadowEffects, 1 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Soft Edges"), ShapeRect, 0, Color::Text1, SoftEdgeEffects, 4 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Reflected"), ShapeRect, 0, Color::Text1, ReflectionEffects, 1 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Rounded"), ShapeRoundRect, 0, Color::Text1, ReflectionEffects, 1 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Snipped Corners"), ShapeSnip2DiagRect, 5, Color::Background1, ShadowEffects, 5 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Oval"), ShapeEllipse, 0, Color::Text1, ShadowEffects, 1 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Soft Oval"), ShapeEllipse, 0, Color::Text1, SoftEdgeEffects, 4 },
    { QT_TRANSLATE_NOOP("KxPictureStylesCommand", "Framed Oval"), ShapeEllipse, 5, Color::Text1 },
};

/// A sky over a meadow stands for the picture.
Fill samplePicture()
{
    const auto color = [](unsigned rgb) { return Color::fromRgb(rgb); };
    Fill fill(FillGradient);
    // The stops at 0.6 and 0.62 almost touch, which makes a sharp horizon instead of a slow change
    // from blue to green. At 90 degrees the first stop lies at the top.
    fill.setStops({ { color(0x5B9BD5), 0 }, { color(0xCFE3F5), 0.6 }, { color(0x8DB255), 0.62 }, { color(0x4E7D34), 1 } });
    fill.setLinearAngle(PositiveFixedAngle::fromDegree(90));
    return fill;
}

class KxPictureStylesCommand final : public KFormatGalleryCommand {
public:
    KxPictureStylesCommand(QObject *host, QObject *parent)
        : KFormatGalleryCommand(host, parent, false)
    {
        auto *model = new KGalleryAbstractModel(nullptr, this);
        model->setColumns(7);
        // Samples are added in the order of kLooks, because applyTo takes the clicked index as a
        // place in that table.
        for (const PictureLook &look : kLooks) {
            KShapeSample sample;
            sample.shape = look.form;
            sample.fill = samplePicture();
            sample.line = look.line();
            // Only the sample gets half the width, so that a frame doesn't swallow the small
            // picture: 9 points are drawn as 4.5. It has to follow the copy of the whole line,
            // which brings the full width.
            sample.line.setWidth(look.frame * EmuPerPoint / 2);
            sample.effects = look.effects();
            // The table holds untranslated names that are only marked for translation, so the
            // context given here must be the same as in the marks.
            model->addElement(createSampleItem(model, sample, QCoreApplication::translate("KxPictureStylesCommand", look.name), true));
        }
        setModel(model);
    }

private:
    // Replaces form, line and effects and leaves the fill, which is the picture, alone. Shapes
    // that aren't pictures and indexes outside the table are passed over without a change.
    void applyTo(FormatItem &item, int index) override
    {
        AbstractShape *shape = item.shape();
        if (!shape || !shape->isPicture() || index < 0 || index >= int(std::size(kLooks)))
            return;
        const PictureLook &look = kLooks[index];
        // A picture that already has the form keeps its geometry, and with it whatever was
        // adjusted there, such as the rounding of its corners.
        if (shape->geometryType() != look.form) {
            // Has to be made before the geometry changes. It goes at the end of this block, after
            // the change has been announced.
            const KConnectionSiteKeeper keeper(shape);
            shape->notifyModelChanging(ChangeHint::Geometry);
            shape->setGeometry2D(Geometry2D(look.form));
            shape->notifyModelChanged(ChangeHint::Geometry);
        }
        // Line and effects are set even when the form stays, so a look without effects clears
        // those of the look before it.
        item.setLine(look.line());
        item.setEffects(look.effects());
    }
    QString stepName() const override { return QCoreApplication::translate("KxPictureStylesCommand", "Picture Style"); }
};

const KCommandRegistration<KxPictureStylesCommand, KxMainWindow> styles(u"KxPictureStylesCommand");

}
