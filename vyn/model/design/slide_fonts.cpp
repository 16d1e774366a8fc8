#include "vyn/model/design/slide_fonts.h"

#include "core/drawing/contrast.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "core/layer/visuals_for_now.h"
#include "core/paint/variant_image.h"
#include "core/smartart/diagram.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/all_pages.h"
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

/// The colour of a part of a shape; clear where one sees through a picture, invalid unless it is the same under both schemes.
static QColor colorAt(const drawing::AbstractShape *shape, const QRectF &place, const QRectF &part,
    const drawing::SchemeColorInterpreter &before, const drawing::SchemeColorInterpreter &now)
{
    if (IKBlipAtom *picture = shape->picID()) {
        constexpr QSize Sample(64, 64);
        const QImage image = picture->image().toImage(Sample);
        const QTransform pixels = QTransform::fromScale(image.width() / place.width(), image.height() / place.height());
        const QRect seen = pixels.mapRect(part.translated(-place.topLeft())).toAlignedRect() & image.rect();
        return seen.isEmpty() ? QColor() : QColor::fromRgba(image.copy(seen).scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixel(0, 0));
    }
    const drawing::Fill fill = shape->fill();
    const QColor color = drawing::FillFetcher(now, fill).fillColor();
    return fill.type() == drawing::FillSolid && color == drawing::FillFetcher(before, fill).fillColor() ? color : QColor();
}

void keepWordsSeen(ISlideBase *source, ISlideBase *slide)
{
    const QColor before = groundOf(source), now = groundOf(slide);
    const drawing::SchemeColorInterpreter colorsBefore = source->getShapeTree()->colorScheme(), colorsNow = slide->getShapeTree()->colorScheme();
    const auto covers = [](const drawing::AbstractShape *shape) {
        const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
        return single && (single->isPicture() || single->hasGraphicData() || single->fillFetcher().isVisible());
    };
    std::vector<std::pair<const drawing::AbstractShape *, QRectF>> below;
    const auto keepSeen = [&](drawing::AbstractShape *shape) {
        const QRectF place = drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape));
        if (covers(shape))
            below.emplace_back(shape, place);
        auto *text = shape->textFrame() && shape->textFrame()->hasText() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
        if (!text)
            return;
        QColor own(Qt::transparent);
        for (auto other = below.rbegin(); other != below.rend() && own.isValid() && own.alpha() < 128; ++other) {
            if (other->second.contains(place.center()))
                own = colorAt(other->first, other->second, place, colorsBefore, colorsNow);
        }
        const bool isOnPage = own.isValid() && own.alpha() < 128;
        const QColor groundBefore = isOnPage ? before : own, groundNow = isOnPage ? now : own;
        TxBeanGCPRange run;
        for (int at = 0; groundBefore.isValid() && groundNow.isValid() && at < text->GetLength(); at = run.end()) {
            zbase::tv_stdptr<KTextFontBase> font;
            if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
                break;
            const drawing::Fill ink = drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr));
            const QColor inkBefore = drawing::FillFetcher(colorsBefore, ink).fillColor();
            if (ink.type() != drawing::FillSolid || drawing::contrast(drawing::FillFetcher(colorsNow, ink).fillColor(), groundNow) >= Seen
                || drawing::contrast(inkBefore, groundBefore) < Seen)
                continue;
            const drawing::Color seen = isOnPage ? drawing::Color(drawing::Color::Text1) : drawing::Color::fromQColor(inkBefore);
            const auto fill = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(seen)));
            zav::KPropertyBagRef color(getDefaultTextPropTable());
            color.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fill.get())));
            // Text boxes may have brought the old colour along as their usual one.
            text->SetTextProp(run, color.get(), isOnPage && shape->isPlaceholder() ? TxRemoveIds : TxMerge, 0, 0, nullptr);
        }
    };
    visitShapes(slide->getShapeTree(), keepSeen);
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
