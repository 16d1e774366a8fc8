/*
 * Turns the choice of an animation into entries for the usage log. postEffectChosen() takes the
 * effect number and the selected shapes, sorts each shape by its kind and by the structure of its
 * text, and sends one event per shape with the name of the effect. Texts are only counted in
 * paragraphs and levels, and their words don't go out. The enum values from the header are sent as
 * plain numbers, so reordering them would change the meaning of what is logged.
 */
#include "vyn/ui/usage/animated_objects.h"

#include "core/runtime/services.h"
#include "core/runtime/usage_reports.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/titles.h"

#include <set>

// The index is the effect number: 1 is Appear, 2 is Fly and 153 is the last. Inserting or removing
// a name would shift all that follow. The empty first entry keeps the index in step, as 0 is no
// effect.
static constexpr const char *kEffectNames[] = {
    "", "Appear", "Fly", "Blinds", "Box", "Checkerboard", "Circle", "Crawl", "Diamond", "Dissolve", "Fade", "FlashOnce", "Peek", "Plus",
    "RandomBars", "Spiral", "Split", "Stretch", "Strips", "Swivel", "Wedge", "Wheel", "Wipe", "Zoom", "RandomEffects", "Boomerang", "Bounce",
    "ColorReveal", "Credits", "EaseIn", "Float", "GrowAndTurn", "LightSpeed", "Pinwheel", "RiseUp", "Swish", "ThinLine", "Unfold", "Whip",
    "Ascend", "CenterRevolve", "FadedSwivel", "Descend", "Sling", "Spinner", "Stretchy", "Zip", "ArcUp", "FadedZoom", "Glide", "Expand",
    "Flip", "Shimmer", "Fold", "ChangeFillColor", "ChangeFont", "ChangeFontColor", "ChangeFontSize", "ChangeFontStyle", "GrowShrink",
    "ChangeLineColor", "Spin", "Transparency", "BoldFlash", "Blast", "BoldReveal", "BrushOnColor", "BrushOnUnderline", "ColorBlend",
    "ColorWave", "ComplementaryColor", "ComplementaryColor2", "ContrastingColor", "Darken", "Desaturate", "FlashBulb", "Flicker",
    "GrowWithColor", "Lighten", "StyleEmphasis", "Teeter", "VerticalGrow", "Wave", "MediaPlay", "MediaPause", "MediaStop", "PathCircle",
    "PathRightTriangle", "PathDiamond", "PathHexagon", "Path5PointStar", "PathCrescentMoon", "PathSquare", "PathTrapezoid", "PathHeart",
    "PathOctagon", "Path6PointStar", "PathFootball", "PathEqualTriangle", "PathParallelogram", "PathPentagon", "Path4PointStar",
    "Path8PointStar", "PathTeardrop", "PathPointyStar", "PathCurvedSquare", "PathCurvedX", "PathVerticalFigure8", "PathCurvyStar",
    "PathLoopdeLoop", "PathBuzzsaw", "PathHorizontalFigure8", "PathPeanut", "PathFigure8Four", "PathNeutron", "PathSwoosh", "PathBean",
    "PathPlus", "PathInvertedTriangle", "PathInvertedSquare", "PathLeft", "PathTurnRight", "PathArcDown", "PathZigzag", "PathSCurve2",
    "PathSineWave", "PathBounceLeft", "PathDown", "PathTurnUp", "PathArcUp", "PathHeartbeat", "PathSpiralRight", "PathWave", "PathCurvyLeft",
    "PathDiagonalDownRight", "PathTurnDown", "PathArcLeft", "PathFunnel", "PathSpring", "PathBounceRight", "PathSpiralLeft",
    "PathDiagonalUpRight", "PathTurnUpRight", "PathArcRight", "PathSCurve1", "PathDecayingWave", "PathCurvyRight", "PathStairsDown",
    "PathUp", "PathRight", "Wink", "Flash", "PathCustom", "Dynamic Digital",
};
// Drawn paths are numbered far above the table, from 65520 to 65524, and so have a list of their
// own.
static constexpr int FirstDrawnPath = 65520;
static constexpr const char *kDrawnPaths[]
    = { "MotionPathConvert2Path", "MotionPathLine", "MotionPathCurve", "MotionPathFreeform", "MotionPathScribble" };

QString transAnimationTypeToStr(int effect)
{
    // 65522 gives index 2, which is MotionPathCurve. 65525 lies past the five names, fails the
    // check below as well and ends as an empty string.
    if (effect >= FirstDrawnPath && effect < FirstDrawnPath + int(std::size(kDrawnPaths)))
        return QLatin1String(kDrawnPaths[effect - FirstDrawnPath]);
    return effect > 0 && effect < int(std::size(kEffectNames)) ? QLatin1String(kEffectNames[effect]) : QLatin1String();
}

// Counts the paragraphs and collects their distinct levels in a set. Two paragraphs on level 0
// give OneLevel, two on levels 0 and 1 give SeveralLevels; a single paragraph is settled before
// levels matter.
static AnimationObjectProp::TextType textTypeOf(const drawing::AbstractShape *shape)
{
    const drawing::AbstractTextFrame *frame = shape->textFrame();
    // A frame without text is treated like a missing one: it has zero paragraphs and gives NoText.
    AbstractTextStream *text = frame && frame->hasText() ? frame->textstream() : nullptr;
    const int paragraphs = text ? text->GetParaCount() : 0;
    std::set<int> levels;
    for (int i = 0; i < paragraphs; ++i) {
        zav::KPropertyBagRef paragraph;
        // A paragraph whose properties can't be read adds no level, so the set may stay empty; the
        // check below counts that as one level.
        if (SUCCEEDED(text->GetCurPapx(i, paragraph.put(), nullptr, 0)))
            levels.insert(int(paragraph.value(Pap::Level)));
    }
    return paragraphs < 1    ? AnimationObjectProp::NoText
        : paragraphs == 1    ? AnimationObjectProp::OneParagraph
        : levels.size() <= 1 ? AnimationObjectProp::OneLevel
                             : AnimationObjectProp::SeveralLevels;
}

// All conditions are worked out while the array is built, before the loop looks at the first, so
// each row has to guard its own pointers. The order decides which match counts: a picture in a
// content placeholder is Content, because placeholders come before pictures. A group with SmartArt
// is kept out of the first row so that it can still reach Diagram.
static AnimationObjectProp::ObjectType objectTypeOf(const drawing::AbstractShape *shape)
{
    using Prop = AnimationObjectProp;
    constexpr int LastPlainForm = 185; // letters and drawn forms come behind it
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    // The date type is a filler for shapes that bring no placeholder type of their own. The rows
    // that read it ask isPlaceholder() first, so it doesn't affect ordinary shapes.
    const PlaceholderType type = own && own->isPlaceholder() ? own->placeholderType() : PlaceholderDate;
    const drawing::AbstractTextFrame *text = shape->textFrame();
    // The first that fits.
    const struct {
        bool fits;
        Prop::ObjectType type;
    } kinds[] = {
        { shape->isGroupShape() && !shape->hasSmartArt(), Prop::Group },
        { shape->isMath(), Prop::Equation },
        { shape->isOleObjectShape(), Prop::OleObject },
        { shape->isControlShape(), Prop::Control },
        { shape->isPlaceholder() && isHeaderFooterType(type), Prop::Other },
        { shape->isPlaceholder() && (isTitleType(type) || type == PlaceholderSubtitle), Prop::Title },
        { shape->isPlaceholder(), Prop::Content },
        { shape->isTextBox() && text && text->fromWordArt(), Prop::WordArt },
        { shape->isTextBox(), Prop::TextBox },
        { shape->hasTable(), Prop::Table },
        { own && own->isVideoShape(), Prop::Video },
        { own && own->isSoundShape(), Prop::Sound },
        { shape->hasSmartArt(), Prop::Diagram },
        { shape->isInk(), Prop::Ink },
        { shape->hasChart(), Prop::Chart },
        { shape->isPicture(), Prop::Picture },
        { !shape->isVml() && shape->geometryType() <= LastPlainForm, Prop::AutoShape },
    };
    for (const auto &kind : kinds) {
        if (kind.fits)
            return kind.type;
    }
    // Reached, for example, by a form numbered above 185 that fits no earlier row.
    return Prop::Other;
}

AnimationObjectProp objectPropOf(const drawing::AbstractShape *shape)
{
    return { objectTypeOf(shape), textTypeOf(shape) };
}

// The result keeps the order of targets.shapes, with one entry for each element.
std::vector<AnimationObjectProp> getSelectObjectProp(const AnimationTargets &targets)
{
    std::vector<AnimationObjectProp> objects;
    for (const drawing::AbstractShape *shape : targets.shapes)
        objects.push_back(objectPropOf(shape));
    return objects;
}

// Takes the fields by value, so the ones common to all these events can be added without touching
// the caller's set.
static void postAnimationTabUsageEvent(ZDcInfoC::Fields fields)
{
    fields.insert(QStringLiteral("page_name"), QStringLiteral("animation_tab"));
    fields.insert(QStringLiteral("element_name"), QStringLiteral("animationtype"));
    fields.insert(QStringLiteral("func_entry"), QStringLiteral("tab"));
    fields.insert(QStringLiteral("rir"), QStringLiteral("animation.animation_tab.0.0"));
    fields.insert(QStringLiteral("workboard"), QStringLiteral("vyn"));
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tob_vyn_animation_click"), fields, UsageShare::OfRuns);
}

void postEffectChosen(int effect, const AnimationTargets &targets, bool recently)
{
    // A choice among the recent effects is logged as one click, however many shapes are selected,
    // and names neither the effect nor the shapes.
    if (recently) {
        postAnimationTabUsageEvent({ { "click_location", "recent" } });
        return;
    }
    // Without shapes nothing is sent. Fly on a text box with one paragraph gives animation_type
    // Fly, object 3 and object_sub 1.
    for (const AnimationObjectProp &prop : getSelectObjectProp(targets)) {
        postAnimationTabUsageEvent({ { "animation_type", transAnimationTypeToStr(effect) }, { "object", QString::number(prop.object) },
            { "object_sub", QString::number(prop.text) } });
    }
}
