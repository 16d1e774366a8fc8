// Text and lines grow and shrink with their page: all lengths that they state themselves, and those of list styles.
#include "core/chart/chart_layer.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/scaled_look.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "core/layer/visuals_for_now.h"
#include "core/store/block.h"
#include "core/text/math_face.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/text/placeholder_text_frame.h"
#include "vyn/model/text/table_cell_text.h"

#include <cmath>
#include <cstring>

using drawing::AbstractTextFrame;
using zav::KPropertyBag;
using zav::KPropertyBagRef;

namespace {

int scaled(int value, double factor)
{
    return int(std::floor(value * factor + 0.5));
}

int scaledFontSize(int size, double factor)
{
    return qMax(TxMinFontSize, scaled(size, factor));
}

/// Counted in lines it follows the font.
int scaledLength(uint32_t id, int value, double factor)
{
    switch (id) {
    case Pap::LeftIndent:
    case Pap::FirstIndent:
        return TxIndent::twips(scaled(TxIndent::amount(value), factor));
    case Pap::LineSpacing:
        return TxLineSpacing::isTwips(value) ? TxLineSpacing::twips(scaled(TxLineSpacing::amount(value), factor))
                                             : value;
    default:
        return TxParaSpace::isTwips(value) ? TxParaSpace::twips(scaled(TxParaSpace::amount(value), factor)) : value;
    }
}

/// What changes in a paragraph or a level of a list style; null when it states no length. Lengths follow the letters, but
/// prices at a tab stop stand at the edge of a frame: across is how much wider that became.
KPropertyBagRef scaledLengths(const KPropertyBag *bag, double factor, double across)
{
    KPropertyBagRef changes;
    const auto change = [&changes](uint32_t id, ZVALUE value) {
        if (!changes)
            changes = KPropertyBagRef(getDefaultParaPropTable());
        changes.set(id, value);
    };
    for (const uint32_t id :
        { Pap::LeftIndent, Pap::FirstIndent, Pap::LineSpacing, Pap::SpaceBefore, Pap::SpaceAfter }) {
        const ZVALUE *own = bag->ownValue(id);
        const int value = own ? int(*own) : 0;
        if (own && scaledLength(id, value, factor) != value)
            change(id, scaledLength(id, value, factor));
    }
    const ZVALUE *tabs = bag->ownValue(Pap::TabStops);
    if (tabs && KSharedBlock::size(*tabs) == sizeof(TxTabStops)) {
        TxTabStops stops;
        std::memcpy(&stops, reinterpret_cast<const void *>(*tabs), sizeof stops);
        stops.defaultDistance = scaled(stops.defaultDistance, factor);
        const ZVALUE *own = bag->ownValue(Pap::LeftIndent);
        const int indent = own ? TxIndent::amount(int(*own)) : 0;
        for (int i = 0; i < qMin<int>(stops.count, TxTabStops::Max); ++i)
            stops.positions[i] = scaled(stops.positions[i], stops.positions[i] <= indent ? factor : across);
        const ZVALUE block = KSharedBlock::fromBytes(&stops, sizeof stops);
        change(Pap::TabStops, block);
        KSharedBlock::unref(block);
    }
    return changes;
}

void scaleStyles(IKTextStyles *styles, int type, double factor, double across)
{
    zav::KStyleSheet *sheet = nullptr;
    if (!styles || FAILED(styles->GetStyleSheet(type, &sheet)) || !sheet)
        return;
    for (int level = 0; level <= TxMaxLevel; ++level) {
        zav::KStyle *run = sheet->level(level, false), *para = sheet->level(level, true);
        if (const ZVALUE *size = run ? run->bag()->ownValue(Chp::FontSize) : nullptr)
            run->setProperty(Chp::FontSize, scaledFontSize(int(*size), factor));
        for (const uint32_t id : { Chp::Spacing, Chp::Kerning }) {
            if (const ZVALUE *length = run ? run->bag()->ownValue(id) : nullptr)
                run->setProperty(id, scaled(int(*length), factor));
        }
        const KPropertyBagRef changes = para ? scaledLengths(para->bag(), factor, across) : KPropertyBagRef();
        if (!changes)
            continue;
        KPropertyBagRef bag(para->bag());
        KPropertyBag::detach(bag.ref());
        mergePropertyBags(changes.get(), bag.get());
        para->SetPropertyBag(bag.get());
    }
}

/// The outline of letters or their shadows, where they state one; null otherwise.
template <class Holder> zbase::tv_stdptr<Holder> scaledOwnLook(KTextFontBase *font, uint32_t id, double factor)
{
    const auto *own = reinterpret_cast<const Holder *>(font->GetPropSelf(id));
    return own && own->hasInner() ? zbase::adoptPtr(Holder::NewInstance(drawing::scaled(own->inner(), factor))) : nullptr;
}

/// isInheritedScaled: others change the sizes that it takes from them.
void scaleText(AbstractTextFrame *frame, double factor, double across, bool isInheritedScaled)
{
    // Rows are as high as the letters that empty cells wait for, also in files that say nothing of these.
    const bool isCell = dynamic_cast<VynObjTableTextFrame *>(frame);
    auto *text = dynamic_cast<KTextStreamBase *>(isCell ? frame->ensureTextStream() : frame->textstream());
    if (!text)
        return;
    text->OnBeforeDataChange(0, text->GetLength(), 2);
    const ExactRuns exact(frame->mathFace());
    TxBeanGCPRange run;
    for (int pos = 0; pos < text->GetLength(); pos = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(pos), font.put(), &run)) || run.length <= 0)
            break;
        KPropertyBagRef changes;
        const auto change = [&changes](uint32_t id, ZVALUE value) {
            if (!changes)
                changes = KPropertyBagRef(getDefaultTextPropTable());
            changes.set(id, value);
        };
        int isInherited = 0;
        const int size = int(font->GetPropA(Chp::FontSize, &isInherited));
        if (!isInherited || !isInheritedScaled)
            change(Chp::FontSize, scaledFontSize(size ? size : TxDefaultFontSize, factor));
        if (const int spacing = int(font->GetPropA(Chp::Spacing, &isInherited)); spacing && !isInherited)
            change(Chp::Spacing, scaled(spacing, factor));
        // Or letters that were kerned no longer are, and need more room.
        if (const int kerning = int(font->GetPropA(Chp::Kerning, &isInherited)); kerning > 0 && (!isInherited || !isInheritedScaled))
            change(Chp::Kerning, scaled(kerning, factor));
        if (const auto line = scaledOwnLook<drawing::DlOutline>(font.get(), Chp::Outline, factor))
            change(Chp::Outline, reinterpret_cast<ZVALUE>(line.get()));
        if (const auto effects = scaledOwnLook<drawing::DlEffectList>(font.get(), Chp::Effects, factor))
            change(Chp::Effects, reinterpret_cast<ZVALUE>(effects.get()));
        if (!changes)
            continue;
        text->SetTextProp(run, changes.get(), TxMerge, 0, 0, nullptr);
    }
    for (int i = 0; i < text->GetParaCount(); ++i) {
        KPropertyBagRef bag;
        if (FAILED(text->GetCurPapx(i, bag.put(), &run, 0)))
            break;
        if (const KPropertyBagRef changes = scaledLengths(bag.get(), factor, across))
            text->SetParaProp(run, changes.get(), TxMerge, 0, 0);
    }
    // Last: the words above took their sizes from these.
    scaleStyles(static_cast<AbstractTextStream *>(text)->GetTextBoxStyles(), TextTypeOther, factor, across);
    text->OnAfterDataChange(0, text->GetLength(), 2, 0, nullptr);
}

/// Dates, footers and numbers whose size nobody states have that of all text, which doesn't change with the page.
void stateSize(AbstractTextFrame *frame)
{
    const auto *placeholder = dynamic_cast<VynPlaceholderTextFrame *>(frame);
    auto *text = dynamic_cast<KTextStreamBase *>(frame->textstream());
    if (!placeholder || !text || placeholder->follow() || !isHeaderFooterType(placeholder->placeholderType()))
        return;
    const zav::KStyleSheet *own = frame->getTextFrameStyleSheet();
    zbase::tv_stdptr<KTextFontBase> font;
    TxBeanGCPRange run;
    if ((own && own->level(0, false) && own->level(0, false)->bag()->ownValue(Chp::FontSize))
        || FAILED(text->GetCurTextFont(text->LocateSpanGCP(0), font.put(), &run)) || FAILED(text->CreateTextBoxStyles(_zav_GetDataLayer(text), 0)))
        return;
    const int size = int(font->GetPropA(Chp::FontSize, nullptr));
    static_cast<KTextInShapeStyles *>(text->GetTextBoxStyles())->ensureSheet(TextTypeOther)->ensureLevel(0, false)->setProperty(Chp::FontSize, size ? size : TxDefaultFontSize);
}

bool changesNothing(double factor)
{
    return std::abs(factor - 1) <= 0.00001;
}

void changeTextBoxPad(AbstractTextFrame *frame, double x, double y)
{
    // What placeholders take from others changes there. Nobody else changes what every shape starts with.
    const auto *placeholder = dynamic_cast<VynPlaceholderTextFrame *>(frame);
    const bool inherits = placeholder && placeholder->follow();
    const QMargins inset = frame->textInset();
    if (!changesNothing(y) && (frame->testTextInsetTop() || !inherits))
        frame->setTextInsetTop(scaled(inset.top(), y));
    if (!changesNothing(x) && (frame->testTextInsetLeft() || !inherits))
        frame->setTextInsetLeft(scaled(inset.left(), x));
    if (!changesNothing(y) && (frame->testTextInsetBottom() || !inherits))
        frame->setTextInsetBottom(scaled(inset.bottom(), y));
    if (!changesNothing(x) && (frame->testTextInsetRight() || !inherits))
        frame->setTextInsetRight(scaled(inset.right(), x));
    if (!changesNothing(x) && frame->testColumnSpacing())
        frame->setColumnSpacing(scaled(frame->columnSpacing(), x));
}

}

/// Placeholders take their looks from masters, which change with the page.
static void scaleLook(VynIndividualShape *shape, double factor)
{
    const drawing::OutlineFetcher shown = shape->outlineFetcher();
    drawing::Outline line = shape->outline();
    if (!line.hasWidth() && shown.isVisible() && !shape->follow())
        line.setWidth(shown.getLine().width());
    if (line.hasWidth())
        shape->setOutline(drawing::scaled(line, factor));
    if (shape->hasEffectsProp())
        shape->setEffects(drawing::scaled(shape->effects(), factor));
    if (shape->hasShape3D())
        shape->setShape3D(drawing::scaled(shape->shape3D(), factor));
    if (auto *lined = dynamic_cast<ILinedContent *>(shape->getGraphicData()))
        lined->scaleLines(factor);
}

/// Rows grow with the height of the page, and their text with them.
void KSlideScale::changeTableTextFont(AbstractModel *model) const
{
    auto *cell = dynamic_cast<AbstractTextFrame *>(model);
    if (!cell) {
        for (AbstractModel *child : model->children())
            changeTableTextFont(child);
        return;
    }
    if (!changesNothing(getHeightRatio()))
        scaleText(cell, getHeightRatio(), getWidthRatio(), false);
    changeTextBoxPad(cell, getWidthRatio(), getHeightRatio());
}

void KSlideScale::changeShapeTextFont(AbstractModel *model, bool isStretched) const
{
    if (auto *chart = dynamic_cast<chart::KCTChartLayer *>(model)) {
        if (!changesNothing(getShapeScalingRatio()))
            chart->scaleContent(getShapeScalingRatio());
        if (drawing::ShapeTree *drawn = chart->userShapeTree())
            changeShapeTextFont(drawn, isStretched);
        return;
    }
    auto *shape = dynamic_cast<VynIndividualShape *>(model);
    const LaterLayout later(shape ? dynamic_cast<ILinedContent *>(shape->getGraphicData()) : nullptr);
    const double growth = isStretched ? getPlaceholderScalingRatio() : getShapeScalingRatio();
    if (shape && !changesNothing(growth))
        scaleLook(shape, growth);
    if (isStretched && shape && shape->hasTable()) {
        changeTableTextFont(model);
        return;
    }
    // Members of groups, cells of tables
    auto *frame = dynamic_cast<AbstractTextFrame *>(model);
    if (!frame) {
        for (AbstractModel *child : model->children())
            changeShapeTextFont(child, isStretched);
        return;
    }
    auto *text = dynamic_cast<KVynTextStream *>(frame->textstream());
    const drawing::AbstractShape *host = frame->hostShape();
    // What was made larger than the words around it, which take their size from the master, stays so.
    const bool followsMaster = isStretched || (text && text->isMasterText()) || (frame->isPlaceHolder() && host && !host->hasExtents());
    const double factor = followsMaster ? getPlaceholderScalingRatio() : getShapeScalingRatio();
    // Cells take their sizes from masters, too, which may change more than the table.
    const bool isLeftBehind = dynamic_cast<VynObjTableTextFrame *>(frame) && !changesNothing(getPlaceholderScalingRatio());
    // Placeholders take their sizes from masters, which change with the page. Nobody changes those of other text. But words
    // that grow with the master would run out of a frame of their own that doesn't.
    const bool isTooSmall = factor <= 1 && getPlaceholderScalingRatio() > 1 && !changesNothing(getPlaceholderScalingRatio())
        && frame->isPlaceHolder() && host && host->hasExtents();
    const bool isOtherSize = !changesNothing(factor) || isLeftBehind || isTooSmall;
    const double across = isStretched || (host && !host->hasExtents()) ? getWidthRatio() : getShapeScalingRatio();
    if (!isOtherSize && changesNothing(across))
        return;
    if (isStretched && isOtherSize)
        stateSize(frame);
    scaleText(frame, factor, across, !isOtherSize || (frame->isPlaceHolder() && !isTooSmall));
    changeTextBoxPad(frame, factor, factor);
}

void KSlideScale::fitTexts(ISlideBase *slide) const
{
    if (changesNothing(getShapeScalingRatio()))
        return fitPlaceholders(slide);
    const VisualsForNow measured(slide->getSlideLayer());
    ::fitTexts(collectSlideShapes(slide, [](drawing::AbstractShape *) { return true; }));
}

void KSlideScale::changeMasterStyleTextFont(IMaster *master) const
{
    const double factor = getPlaceholderScalingRatio(), across = getWidthRatio();
    if (changesNothing(factor) && changesNothing(across))
        return;
    for (const int type : { TextTypeTitle, TextTypeBody })
        scaleStyles(master->getMasterDataLink(), type, factor, across);
    // Tables lie in no place of the master: their letters are as large on a narrow page as on a wide one of the same height.
    const bool isOtherSize = !changesNothing(across) && !changesNothing(getHeightRatio()) && (across > 1) == (getHeightRatio() > 1);
    scaleStyles(master->getMasterDataLink(), TextTypeOther, isOtherSize ? factor : 1, across);
}
