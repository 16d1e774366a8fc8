#include "vyn/model/layouts/header_footer_placeholders.h"

#include "core/drawing/lent_color.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/layouts/slide_reset.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>

using drawing::AbstractShape;

bool isHeaderFooterPlaceholder(const AbstractShape *shape)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    return placeholder && isHeaderFooterType(placeholder->placeholderType());
}

static std::vector<VynIndividualShape *> headerFooterPlaceholders(ISlideBase *slide)
{
    std::vector<VynIndividualShape *> found;
    for (AbstractShape *shape : collectSlideShapes(slide, isHeaderFooterPlaceholder))
        found.push_back(static_cast<VynIndividualShape *>(shape));
    return found;
}

std::vector<VynIndividualShape *> GetHeadersFooters(IMasterBase *master)
{
    auto shapes = headerFooterPlaceholders(master);
    zbase::tv_stdptr<IHeaderFooter> settings;
    if (FAILED(master->getHeadersFooters(settings.put())))
        return {};
    const bool isLayout = master->canFollowMasterBackground();
    shapes.erase(std::remove_if(shapes.begin(), shapes.end(),
                     [&](const VynIndividualShape *shape) {
                         return isLayout ? !isShown(settings.get(), shape->placeholderType()) : !shape->hasTextFrame();
                     }),
        shapes.end());
    return shapes;
}

bool copyPlaceholderText(const VynIndividualShape *source, VynIndividualShape *target)
{
    const drawing::AbstractTextFrame *frame = source->textFrame();
    auto *from = dynamic_cast<KTextStreamBase *>(frame ? frame->textstream() : nullptr);
    if (!from)
        return false;
    auto *to = dynamic_cast<KTextStreamBase *>(target->makeTextFrame()->ensureTextStream());
    if (!to)
        return false;
    // The formats of its levels are its own, or inherited.
    zbase::tv_stdptr<IKTextStyles> levels;
    to->GetTextBoxStyles(levels.put());
    const HRESULT hr = from->CopyDataTo(to);
    to->SetTextBoxStyles(levels.get());
    return SUCCEEDED(hr);
}

bool copyPlaceholderWords(const VynIndividualShape *source, VynIndividualShape *target)
{
    const auto textOf = [target] { return dynamic_cast<KTextStreamBase *>(target->makeTextFrame()->ensureTextStream()); };
    zav::KPropertyBagRef look;
    if (KTextStreamBase *text = textOf())
        text->GetCurChpx(0, look.put(), nullptr);
    if (!copyPlaceholderText(source, target))
        return false;

    struct Run {
        TxBeanGCPRange range;
        zav::KPropertyBagRef format;
    };
    std::vector<Run> runs;
    KTextStreamBase *text = textOf();
    for (Run run; SUCCEEDED(text->GetCurChpx(int(runs.size()), run.format.put(), &run.range)); run = {})
        runs.push_back(run);
    for (Run &run : runs) {
        zav::KPropertyBagRef format = look ? look : zav::KPropertyBagRef(getDefaultTextPropTable());
        for (const uint32_t id : { Chp::FieldId, Chp::FieldType, Chp::FieldFormat, Chp::Language, Chp::AltLanguage }) {
            format.remove(id);
            if (run.format.has(id))
                format.set(id, run.format.value(id));
        }
        text->SetTextProp(run.range, format.get(), TxReplace, 0, 0, nullptr);
    }
    return true;
}

void copyPlaceholderWithIndex(const VynIndividualShape *source, VynIndividualShape *target, uint32_t index)
{
    Placeholder value;
    value.copyFrom(&source->placeholderValue());
    value.setIndex(index);
    target->setPlaceholderValue(value);
    copyPlaceholderText(source, target);
}

static void addCopies(ISlideBase *page, const std::vector<VynIndividualShape *> &sources, int nextIndex)
{
    for (const VynIndividualShape *source : sources) {
        if (GetPlaceholderShape(page, source->placeholderType()))
            continue;
        VynIndividualShape *copy = page->getShapeTree()->createShapeForPlaceholder(0, -1);
        copyPlaceholderWithIndex(source, copy, nextIndex < 0 ? source->placeholderValue().index() : static_cast<uint32_t>(nextIndex++));
        if (page->getCategory() != CategoryNotesPage)
            keepNewWordsSeen(page, copy);
    }
}

void AddHeadersFooters(ISlideBase *page, const std::vector<VynIndividualShape *> &sources)
{
    addCopies(page, sources, -1);
}

void copyHeaderFooterDataToLayout(ISlideBase *layout, const std::vector<VynIndividualShape *> &sources)
{
    for (VynIndividualShape *shape : headerFooterPlaceholders(layout)) {
        const auto source = std::find_if(sources.begin(), sources.end(),
            [shape](const VynIndividualShape *other) { return other->placeholderType() == shape->placeholderType(); });
        if (source != sources.end())
            copyPlaceholderText(*source, shape);
        else
            shape->getParent()->removeChild(shape);
    }
}

void followHeadersFooters(ISlideBase *layout)
{
    for (VynIndividualShape *shape : headerFooterPlaceholders(layout)) {
        const VynIndividualShape *source = GetPlaceholderShape(layout->getFollowedSlide(), shape->placeholderType());
        if (!source)
            continue;
        const uint32_t index = shape->placeholderValue().index();
        layout->getShapeTree()->removeChild(shape);
        VynIndividualShape *copy = layout->getShapeTree()->createShapeForPlaceholder(0, -1);
        copyPlaceholderWithIndex(source, copy, index);
        keepNewWordsSeen(layout, copy);
    }
}

static zav::KPropertyBagRef without(const QList<uint32_t> &contents, const zav::KPropertyBagRef &formats)
{
    zav::KPropertyBagRef looks(formats->schema());
    formats->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE value) {
        if (state == zav::PropertyState::Present && !contents.contains(id))
            looks.set(id, value);
    });
    return looks;
}

static KTextStreamBase *textOf(const VynIndividualShape *shape)
{
    const drawing::AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
    return dynamic_cast<KTextStreamBase *>(frame ? frame->textstream() : nullptr);
}

/// What people see at once of a text, and change by hand.
static auto lookOf(KTextStreamBase *text, int run)
{
    zbase::tv_stdptr<KTextFontBase> font;
    zbase::tv_stdptr<KTextParaBase> para;
    int size = 0, alignment = 0;
    drawing::Color ink;
    std::vector<ZVALUE> letters;
    if (SUCCEEDED(text->GetCurTextFont(run, font.put(), nullptr)) && SUCCEEDED(text->GetCurTextPara(0, para.put(), nullptr))) {
        font->GetSize(&size);
        para->GetAlignment(&alignment);
        ink = font->GetTextFill().color();
        for (const uint32_t id : { Chp::Bold, Chp::Italic, Chp::Underline, Chp::FontLatin })
            letters.push_back(font->GetPropA(id, nullptr));
    }
    return std::make_tuple(size, alignment, drawing::isLent(ink) ? drawing::ownOf(ink) : ink, letters);
}

std::vector<VynIndividualShape *> footersAsDesigned(ISlideBase *slide)
{
    std::vector<VynIndividualShape *> all = headerFooterPlaceholders(slide);
    const auto isChanged = [](const VynIndividualShape *shape) {
        KTextStreamBase *text = textOf(shape), *source = textOf(shape->follow());
        return text && source && lookOf(text, 0) != lookOf(source, 0);
    };
    all.erase(std::remove_if(all.begin(), all.end(), isChanged), all.end());
    return all;
}

void followFooterLook(ISlideBase *slide, const std::vector<VynIndividualShape *> &footers)
{
    for (VynIndividualShape *shape : headerFooterPlaceholders(slide)) {
        KTextStreamBase *text = textOf(shape), *source = textOf(shape->follow());
        if (!text || !source || std::find(footers.begin(), footers.end(), shape) == footers.end()) // a design without one says nothing
            continue;
        resetLetters(shape);
        zav::KPropertyBagRef letters, lines;
        if (SUCCEEDED(source->GetCurChpx(0, letters.put(), nullptr)) && SUCCEEDED(source->GetCurPapx(0, lines.put(), nullptr, 0))) {
            letters = without({ Chp::FieldId, Chp::FieldType, Chp::FieldFormat, Chp::Language, Chp::AltLanguage, Chp::Actions }, letters);
            lines = without({ Pap::RightToLeft }, lines);
            text->SetTextProp({ 0, text->GetLength() }, letters.get(), TxMerge, 0, 0, nullptr);
            text->SetParaProp({ 0, text->GetLength() }, lines.get(), TxMerge, 0, 0);
        }
        keepNewWordsSeen(slide, shape);
    }
}

void followSlideNumber(ISlideBase *former, ISlideBase *slide, bool isFromElsewhere)
{
    const auto numberOn = [](ISlideBase *page) { return page ? GetPlaceholderShape(page, PlaceholderSlideNumber) : nullptr; };
    VynIndividualShape *before = numberOn(former), *now = numberOn(slide->getFollowedSlide());
    VynIndividualShape *number = numberOn(slide);
    if (!number || !before || !now || shapeText(number) != shapeText(before) || shapeText(now) == shapeText(before))
        return;
    if (!isFromElsewhere && shapeText(before).contains(shapeText(now)))
        return;
    copyPlaceholderText(now, number);
    keepNewWordsSeen(slide, number);
}
