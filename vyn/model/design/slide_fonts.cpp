#include "vyn/model/design/slide_fonts.h"

#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/theme.h"
#include "core/layer/visuals_for_now.h"
#include "core/smartart/diagram.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::GroupShape;

QString bodyFont(ISlideBase *page)
{
    const drawing::ThemeFontScheme *fonts = page->getThemeAgent() ? page->getThemeAgent()->fontScheme() : nullptr;
    return fonts ? fonts->minorFont().latinFont().typeface : QString();
}

void followFont(drawing::AbstractShape *shape, const QString &before, const QString &now)
{
    // Other programs measure letters a little otherwise. What they found stays as long as it would do here, too.
    constexpr double Alike = 0.1;
    auto *group = dynamic_cast<GroupShape *>(shape);
    if (before == now)
        return;
    if (!group)
        return fitText(shape);
    if (!group->hasSmartArt()) {
        for (int i = 0; i < group->childCount(); ++i)
            followFont(group->childAt(i), before, now);
        return;
    }
    drawing::smartart::Diagram diagram(group);
    if (diagram.isUnderstood() && (diagram.hasLettersFor(before) || !diagram.hasLettersFor(now, Alike)))
        diagram.apply();
}

void fitPlaceholderTexts(ISlideBase *slide)
{
    const VisualsForNow measured(slide->getSlideLayer());
    for (VynIndividualShape *shape : slidePlaceholders(slide))
        fitText(shape);
}

static void followFont(ISlideBase *slide, const QString &before)
{
    const VisualsForNow measured(slide->getSlideLayer());
    followFont(slide->getShapeTree(), before, bodyFont(slide));
}

void followDesign(ISlideBase *slide, const QString &fontBefore)
{
    if (bodyFont(slide) != fontBefore)
        followFont(slide, fontBefore);
    else
        fitPlaceholderTexts(slide);
}

static QColor groundOf(ISlideBase *page)
{
    const VynBackground *ground = page->getEffectiveBackground();
    const drawing::SchemeColorInterpreter colors = page->getShapeTree()->colorScheme();
    if (!ground || !ground->fill().isNull())
        return ground ? drawing::FillFetcher(colors, ground->fill()).fillColor() : QColor();
    return ground->hasStyle() ? ground->style().fillRefColor().toRgb(colors) : QColor();
}

constexpr double Seen = 1.5; // contrast

bool isSeenOn(ISlideBase *page, const QColor &ink)
{
    const QColor ground = groundOf(page);
    return !ground.isValid() || drawing::contrast(ink, ground) >= Seen;
}

void keepWordsSeen(ISlideBase *source, ISlideBase *slide)
{
    const QColor before = groundOf(source), now = groundOf(slide);
    const drawing::SchemeColorInterpreter colorsBefore = source->getShapeTree()->colorScheme(), colorsNow = slide->getShapeTree()->colorScheme();
    const auto isGone = [&](const drawing::Fill &ink) {
        return ink.type() == drawing::FillSolid && drawing::contrast(drawing::FillFetcher(colorsNow, ink).fillColor(), now) < Seen
            && drawing::contrast(drawing::FillFetcher(colorsBefore, ink).fillColor(), before) >= Seen;
    };
    const auto covers = [](const drawing::AbstractShape *shape) {
        const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
        return !single || single->isPicture() || single->hasGraphicData() || single->fillFetcher().isVisible();
    };
    zav::KPropertyBagRef color(getDefaultTextPropTable());
    const auto usual = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color(drawing::Color::Text1))));
    color.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(usual.get())));
    std::vector<QRectF> below;
    for (int i = 0; before.isValid() && now.isValid() && i < slide->getShapeTree()->childCount(); ++i) {
        drawing::AbstractShape *shape = slide->getShapeTree()->childAt(i);
        const QRectF place(shape->offset(), shape->extents());
        if (covers(shape))
            below.push_back(place);
        auto *text = shape->textFrame() && shape->textFrame()->hasText() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
        if (!text || std::any_of(below.begin(), below.end(), [&](const QRectF &other) { return other.contains(place.center()); }))
            continue;
        TxBeanGCPRange run;
        for (int at = 0; at < text->GetLength(); at = run.end()) {
            zbase::tv_stdptr<KTextFontBase> font;
            if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
                break;
            // Text boxes may have brought the old colour along as their usual one.
            if (isGone(drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))))
                text->SetTextProp(run, color.get(), shape->isPlaceholder() ? TxRemoveIds : TxMerge, 0, 0, nullptr);
        }
    }
}

SlideFonts::SlideFonts(IPresentation *presentation)
{
    for (int i = 0; ISlide *slide = presentation ? presentation->slides()->item(i) : nullptr; ++i)
        m_before.emplace_back(slide, bodyFont(slide));
}

void SlideFonts::follow() const
{
    for (const auto &[slide, font] : m_before)
        followFont(slide, font);
}
