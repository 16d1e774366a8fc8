#include "vyn/ui/usage/animation_usage.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/runtime/services.h"
#include "core/store/property_bag.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/shapes/individual_shape.h"

#include <set>

/// Events with variants tell them by "type", others say "state=1".
static constexpr struct {
    const char *name;
    int variants;
} Events[] = {
    { "ribbon_duration", 0 }, { "ribbon_delay", 0 }, { "tab_delete", 0 }, { "tab_start", 3 }, { "tab_direction", 0 }, { "tab_speed", 0 },
    { "tab_path", 0 }, { "tabmenu_start", 3 }, { "tabmenu_effect", 0 }, { "tabmenu_delete", 0 }, { "tabmenu_timing", 0 }, { "tab_autoplay", 0 },
    { "tab_selectpane", 0 }, { "popup_show", 3 }, { "popup_sound", 0 }, { "popup_path", 0 }, { "popup_direction", 0 }, { "popup_smooth", 3 },
    { "popup_animationtext", 2 }, { "popup_start", 3 }, { "popup_delay", 0 }, { "popup_speed", 0 }, { "popup_repeat", 0 }, { "popup_trigger", 0 },
    { "popup_triggeroption", 2 }, { "popup_textgroup", 0 },
};

void postAnimationUsageEvent(int usage)
{
    int first = 0;
    for (const auto &event : Events) {
        const int next = first + (event.variants ? event.variants : 1);
        if (usage < next) {
            const bool isShow = QLatin1String(event.name) == QLatin1String("popup_show");
            const QString name = QStringLiteral("pcvyn_animation_") + QLatin1String(event.name) + QLatin1String(isShow ? "" : "_click");
            ZDcInfoC::instance()->postGeneralEvent(name, { { event.variants ? "type" : "state", QString::number(usage - first + 1) } });
            return;
        }
        first = next;
    }
}

using Prop = AnimationObjectProp;

static Prop::TextType textTypeOf(const drawing::AbstractShape *shape)
{
    const drawing::AbstractTextFrame *frame = shape->textFrame();
    AbstractTextStream *text = frame && frame->hasText() ? frame->textstream() : nullptr;
    zbase::tv_stdptr<IKTxReadIterator> paragraph;
    if (!text || FAILED(text->CreateReadIterator(paragraph.put())) || !paragraph)
        return Prop::NoText;
    std::set<ZVALUE> levels;
    int count = 0;
    for (HRESULT hr = paragraph->MoveFirst(IKTxReadIterator::Paragraph); SUCCEEDED(hr); hr = paragraph->MoveNext(IKTxReadIterator::Paragraph)) {
        zav::KPropertyBagRef formats;
        TxBeanGCPRange range;
        if (FAILED(paragraph->GetPapx(formats.put(), &range)))
            break;
        ++count;
        levels.insert(getPropBagValue(formats.get(), Pap::Level));
    }
    return count <= 1 ? Prop::OneParagraph : levels.size() > 1 ? Prop::SeveralLevels : Prop::OneLevel;
}

static Prop::ObjdectType typeOfPlaceholder(int type)
{
    switch (type) {
    case PlaceholderTitle:
    case PlaceholderCenterTitle:
    case PlaceholderSubtitle: return Prop::Title;
    case PlaceholderDate:
    case PlaceholderSlideNumber:
    case PlaceholderFooter:
    case PlaceholderHeader: return Prop::Other;
    default: return Prop::Content;
    }
}

static Prop::ObjdectType objectTypeOf(const drawing::AbstractShape *shape)
{
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    const drawing::AbstractTextFrame *text = shape->textFrame();
    return shape->isGroupShape()                        ? Prop::Group
        : shape->isMath()                               ? Prop::Formula
        : shape->isOleObjectShape()                     ? Prop::OleObject
        : shape->isControlShape()                       ? Prop::Control
        : own && own->isPlaceholder()                   ? typeOfPlaceholder(own->placeholderType())
        : shape->isTextBox()                            ? text && text->fromWordArt() ? Prop::WordArt : Prop::TextBox
        : shape->hasTable()                             ? Prop::Table
        : shape->hasMedia()                             ? shape->media()->mediaKind() == MediaVideo ? Prop::Video : Prop::Sound
        : shape->hasSmartArt()                          ? Prop::SmartArt
        : shape->isInk()                                ? Prop::Ink
        : shape->hasChart()                             ? Prop::Chart
        : shape->isPicture()                            ? Prop::Picture
        : shape->geometryType() != drawing::ShapeCustom ? Prop::AutoShape
                                                        : Prop::Other;
}

AnimationObjectProp animationObjectProp(const drawing::AbstractShape *shape)
{
    return { objectTypeOf(shape), textTypeOf(shape) };
}

void postAnimationChosen(int effect, const QList<drawing::AbstractShape *> &shapes)
{
    for (const drawing::AbstractShape *shape : shapes) {
        const AnimationObjectProp prop = animationObjectProp(shape);
        ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tob_vyn_animation_click"),
            { { QStringLiteral("element_name"), QStringLiteral("animationtype") }, { QStringLiteral("animation_type"), transAnimationTypeToStr(effect) },
                { QStringLiteral("object"), QString::number(prop.objectType) }, { QStringLiteral("object_sub"), QString::number(prop.textType) } });
    }
}
