/*
 * Carries out the arranging, copying, styling and format painting of shapes for automation.
 * Placement goes through the operators of the drawing that shows the first shape, while copies,
 * deletions and styles change the shape tree directly. Direct changes announce themselves to the
 * model where the called functions don't, and styles reach the leaves of groups rather than the
 * groups. Format painting takes two calls that share one record of the application: a shape has to
 * be picked up before its look can be applied.
 */
#include "vyn/automation/shapes/arrange.h"

#include "core/drawing/connector.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_style_gallery.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/theme.h"
#include "core/edit/grouping.h"
#include "core/edit/shape_op.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/application.h"
#include "core/layer/change_hints.h"
#include "core/layer/share_info.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "vyn/automation/shapes/formats/format_object.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/shapes/shape_copy.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QHash>
#include <QRegularExpression>

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

// ---- Places ----

/// Runs one operator of the drawing that shows the shapes.
template <class Op, class Run>
static HRESULT withOperator(const ShapeList &shapes, HRESULT (IKShapeOp::*get)(Op **), Run &&run)
{
    // The first shape's drawing serves the whole list, so all shapes must belong to that drawing.
    // An empty list fails here, before rangeOf is called.
    ShapeTreeControl *drawing = shapes.isEmpty() ? nullptr : drawingOf(shapes.first());
    tv_stdptr<Op> op;
    if (!drawing || FAILED((drawing->getShapeOp()->*get)(op.put())))
        return E_FAIL;
    return run(op.get(), rangeOf(shapes).get());
}

HRESULT alignShapes(const ShapeList &shapes, ZavAlignCmd command, bool toPage)
{
    return withOperator(shapes, &IKShapeOp::GetAlignOp,
        [=](IKShapeAlignOp *op, IKShapeRange *range) { return op->Align(range, command, toPage, {}); });
}

HRESULT distributeShapes(const ShapeList &shapes, ZavDistributeCmd command, bool toPage)
{
    if (command != zavDistributeHorizontally && command != zavDistributeVertically)
        return E_INVALIDARG;
    return withOperator(shapes, &IKShapeOp::GetDistributeOp,
        [=](IKShapeDistributeOp *op, IKShapeRange *range) { return op->Distribute(range, command, toPage, {}); });
}

HRESULT reorderShapes(const ShapeList &shapes, ZavZOrderCmd command)
{
    // The command itself is the index, so this order must follow the values of ZavZOrderCmd, and
    // the range check below must stay ahead of the lookup.
    HRESULT (IKShapeZOrderOp::*const moves[])(IKShapeRange *) = { &IKShapeZOrderOp::BringToFront,
        &IKShapeZOrderOp::SendToBack, &IKShapeZOrderOp::BringForward, &IKShapeZOrderOp::SendBackward };
    if (command < zavBringToFront || command > zavSendBackward)
        return E_INVALIDARG;
    return withOperator(shapes, &IKShapeOp::GetZOrderOp,
        [&](IKShapeZOrderOp *op, IKShapeRange *range) { return (op->*moves[command])(range); });
}

// ---- Groups, copies, deleting ----

AbstractShape *groupOf(const ShapeList &shapes)
{
    return shapes.isEmpty() ? nullptr : groupShapes(shapes.first()->shapeTree(), shapes);
}

ShapeList ungroupShapes(const ShapeList &shapes)
{
    ShapeList members;
    for (AbstractShape *shape : shapes) {
        // Shapes that aren't groups add nothing, so the result is empty when the list has no
        // group.
        if (auto *group = dynamic_cast<GroupShape *>(shape))
            members += ungroupShape(group);
    }
    return members;
}

HRESULT deleteShape(AbstractShape *shape)
{
    AbstractModel *parent = shape->getParent();
    if (!parent || shape->isBackground())
        return E_FAIL;
    // Read before the removal, because the shape may be gone afterwards, while tidyGroup still
    // needs the group that lost a member.
    GroupShape *group = shape->parentGroup();
    for (GroupShape *above = group; above; above = above->parentGroup())
        above->notifyModelChanging(ChangeHint::Structure); // its effects lie around all members
    parent->removeChild(shape);
    tidyGroup(group);
    return S_OK;
}

AbstractShape *duplicateShape(AbstractShape *shape, double offset)
{
    auto *tree = dynamic_cast<VynShapeTree *>(shape->shapeTree());
    if (!tree)
        return nullptr;
    GroupShape *group = shape->parentGroup();
    ISlideBase *page = tree->getSlide(); // shapes on charts have none
    // Top-level shapes on a page are copied by copyShapeTo, which also places them. Group members
    // and shapes without a page are just cloned, and the block below has to place them.
    AbstractShape *copy = page && !group ? copyShapeTo(page, shape) : shape->cloneShape();
    if (copy && (group || !page)) {
        if (page)
            LayoutCreator::CreateClientData(copy, page);
        // The copy goes behind the last child of the same group or tree, so the indexes of its
        // siblings stay valid.
        AbstractModel *place = group ? static_cast<AbstractModel *>(group) : tree;
        place->insertChild(place->getChildCount(), copy);
        completeCopy(shape, copy);
        // The parent holds the copy from the insert on, so the reference that came with the clone
        // is given up here and not earlier.
        copy->decRef();
    }
    if (copy && offset != 0)
        setPageRect(copy, pageRectOf(copy).translated(offset, offset));
    return copy;
}

// Gives copies free numbers. With an original and a copy both called "Box 2", the search starts at
// 2, finds it taken and names the copy "Box 3". A further copy goes on from 3 and becomes "Box 4".
void numberCopies(const ShapeList &copies)
{
    QHash<QString, int> names, latest; ///< how often each is there; the last number by the words before it
    // Counts the names of the whole tree, so the copies must already be in it; otherwise their
    // names would look unique and stay.
    visitShapes(copies.isEmpty() ? nullptr : copies.first()->shapeTree(), [&names](AbstractShape *shape) { ++names[shape->getOriginalName()]; });
    const auto rename = [&](AbstractShape *shape) {
        const QString old = shape->getOriginalName();
        // Names need a space before the number. Eight digits at most keep toInt within the range
        // of int.
        static const QRegularExpression form(QStringLiteral("^(.+ )(\\d{1,8})$"));
        const QRegularExpressionMatch parts = form.match(old);
        if (names.value(old) < 2 || !parts.hasMatch())
            return;
        int &number = latest[parts.captured(1)];
        number = std::max(number, parts.captured(2).toInt());
        while (names.contains(parts.captured(1) + QString::number(number)))
            ++number;
        // The entry stays even at a count of 0, so contains() still finds it and a name given up
        // isn't handed out again. The lower count lets the last holder of a name keep it.
        --names[old];
        shape->setNameValue(parts.captured(1) + QString::number(number));
        ++names[shape->nameValue()];
    };
    for (AbstractShape *shape : copies) {
        rename(shape);
        visitShapes(dynamic_cast<GroupShape *>(shape), rename);
    }
}

// ---- Looks ----

/// Lines, arcs, brackets and open outlines have nothing to fill.
static bool isOpen(const AbstractShape *shape)
{
    // Custom shapes go by their path: one that isn't closed counts as open.
    const int form = shape->geometryType();
    constexpr int FirstOpen = 88, LastOpen = 103;
    return form == ShapeLine || (form >= FirstOpen && form <= LastOpen)
        || (form == ShapeCustom && !shape->isCloseCustomPath());
}

static ShapeList styledShapes(const ShapeList &shapes)
{
    ShapeList leaves;
    _gatherShapes(rangeOf(shapes).get(), GatherLeaves, leaves);
    return leaves;
}

HRESULT setShapeStyle(const ShapeList &shapes, int number)
{
    // Styles from this number on pass over open shapes: a line takes style 35 but is left
    // unchanged by 36.
    constexpr int FirstForAreas = 36;
    tv_stdptr<IKShapeStyleHelper> gallery;
    ShapeStyle style;
    HRESULT hr = _TxCreateShapeStyleHelper(gallery.put());
    hr = FAILED(hr) ? hr : gallery->GetStyle(number, &style);
    if (FAILED(hr))
        return hr;
    for (AbstractShape *shape : styledShapes(shapes)) {
        // A chart passes the style on to its selected content, and the shape around it keeps its
        // own.
        if (auto *content = shape->hasChart() ? dynamic_cast<IFormattedContent *>(shape->getGraphicData()) : nullptr) {
            changeAll(*content->formats(FormatsFor::Scripts), FormatReach::AsSelected, [&](FormatItem &item) { return item.setStyle(style); });
            continue;
        }
        if (shape->isCanvas() || shape->hasGraphicData() || shape->isControlShape() || shape->isMath()
            || (number >= FirstForAreas && isOpen(shape)))
            continue;
        // The same hints must go out before and after the change, so that both notices cover the
        // same parts.
        constexpr unsigned hints = ChangeHint::Fill | ChangeHint::Outline | ChangeHint::Effects | ChangeHint::ThreeD;
        shape->notifyModelChanging(hints);
        // SVG shapes get the new style too, but keep the fill, outline and effects they state
        // themselves.
        if (!shape->hasSvg()) {
            // What the shape says itself would hide the style; only its arrow heads stay.
            const Outline ends = arrowHeadsOf(shape->outlineProp());
            shape->removeFill();
            shape->removeOutline();
            shape->removeEffects();
            shape->removeScene3D();
            shape->removeShape3D();
            if (!ends.isNull())
                shape->setOutline(ends);
        }
        // Texts of masters keep their own letters, which slides follow.
        ISlideBase *page = shape->isPlaceholder() ? getSlideBase(shape) : nullptr;
        // A copy for this shape, because dropping the font for a master's placeholder must not
        // carry over to the shapes that follow.
        ShapeStyle own = style;
        if (page && page->isMasterKind())
            own.setFontReference(FontReference());
        shape->setStyle(own);
        shape->notifyModelChanged(hints);
        // Comes after setStyle, since the text has to be checked against the new look.
        if (auto *text = shape->textFrame() && shape->textFrame()->hasText() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr)
            keepMarkedSeen(text, { 0, text->GetLength() });
    }
    return S_OK;
}

int shapeStyleOf(const ShapeList &shapes)
{
    tv_stdptr<IKShapeStyleHelper> gallery;
    _TxCreateShapeStyleHelper(gallery.put());
    // -1 means that no shape has counted yet. Numbers 12 and 12 give 12, while 12 and 15 give the
    // mixed value; if nothing counts, the result is 0.
    int number = -1;
    for (const AbstractShape *shape : styledShapes(shapes)) {
        if (shape->isOleObjectShape() || shape->hasChart())
            continue;
        const int own = gallery->GetNumber(shape->style());
        if (number >= 0 && own != number)
            return mixedValue<int>();
        number = own;
    }
    return std::max(number, 0);
}

/// For all words of new shapes: the text's own styles, and above them what its first letters and lines look like.
static tv_stdptr<IUnknown> textStylesOf(AbstractShape *shape)
{
    // Just these properties are taken from the first letters and lines. Others set directly on the
    // text don't reach the default.
    constexpr uint32_t letters[] = { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FontSize, Chp::TextColor, Chp::Bold, Chp::Italic,
        Chp::Underline, Chp::UnderlineFill, Chp::Strike, Chp::Capitals, Chp::Spacing, Chp::Kerning, Chp::Outline, Chp::Effects };
    constexpr uint32_t lines[] = { Pap::Alignment, Pap::LineSpacing, Pap::SpaceBefore, Pap::SpaceAfter };
    AbstractTextFrame *frame = shape->textFrame();
    if (!frame)
        return {};
    const auto *text = dynamic_cast<const KTextStreamBase *>(frame->textstream());
    const zav::KStyleSheet *own = frame->getTextFrameStyleSheet();
    const auto styles = zbase::adoptPtr<KTextInShapeStyles>(zbase::KComObject<KTextInShapeStyles>::create());
    // One counter covers levels and kinds: even values are letters, odd ones paragraphs, so 5 is
    // the paragraph style of level 2. The last value is the paragraph style of TxMaxLevel.
    for (int i = 0; i <= 2 * TxMaxLevel + 1; ++i) {
        const bool isPara = i % 2;
        zav::KStyle *style = styles->ensureSheet(TextTypeOther)->ensureLevel(i / 2, isPara);
        const zav::KStyle *known = own ? own->level(i / 2, isPara) : nullptr;
        if (known && known->list())
            style->setList(*known->list());
        if (known) {
            known->bag()->forEach([&](uint32_t id, zav::PropertyState state, ZVALUE value) {
                if (state == zav::PropertyState::Present)
                    style->setProperty(id, value);
            });
        }
        const auto take = [style](const zav::KPropertyBag *bag, const auto &ids) {
            for (const uint32_t id : ids) {
                if (const ZVALUE *value = bag ? bag->ownValue(id) : nullptr)
                    style->setProperty(id, *value);
            }
        };
        // Done after the sheet's values, so that what the text says itself overrides them. Every
        // level gets the same values, whatever level the first paragraph has.
        if (text && frame->hasText())
            isPara ? take(text->data().paras.first().pap.get(), lines) : take(text->data().spans.first().chp.get(), letters);
    }
    return tv_stdptr<IUnknown>(styles.get());
}

HRESULT makeDefault(AbstractShape *shape)
{
    if (auto *group = dynamic_cast<GroupShape *>(shape)) {
        // A group takes the first member that can be a default, searching nested groups as well.
        // Starting with E_FAIL makes an empty group fail.
        HRESULT hr = E_FAIL;
        for (int i = 0; i < group->childCount() && FAILED(hr); ++i)
            hr = makeDefault(group->childAt(i));
        return hr;
    }
    IThemeAgent *theme = shape->themeAgent();
    if (!theme || !canBeDefault(shape))
        return E_FAIL;
    ThemeDefObject look;
    if (shape->hasStyle())
        look.setStyle(shape->style());
    look.setFill(shape->fillProp());
    look.setOutline(shape->outlineProp());
    look.setEffects(shape->effectsProp());
    look.setScene3D(shape->scene3D());
    look.setShape3D(shape->shape3D());
    // The default gets its own copy of the text properties, so later changes to the shape don't
    // reach it.
    if (const AbstractTextFrameProperty *text = shape->textFrameProperty())
        look.setTextBoxProperty(std::make_shared<TextFrameProperty>(*text));
    look.setLstStyle(textStylesOf(shape).get());
    // Text boxes are tested first, so they stay text boxes whatever their outline. Connectors
    // count as lines even when their form isn't an open one.
    theme->setThemePart(shape->isTextBox()             ? ThemeDefObject::TextBox
            : isOpen(shape) || shape->isConnector() ? ThemeDefObject::Line
                                                    : ThemeDefObject::Shape,
        &look);
    return S_OK;
}

static FmtPainterShareInfo *painterOf(IKApplication *application)
{
    const GlobalFilterMgr *manager = application ? application->getGlobalFilterMgr() : nullptr;
    return manager ? dynamic_cast<FmtPainterShareInfo *>(manager->getShareInfo(ShareFormatPainter)) : nullptr;
}

HRESULT pickUpFormat(IKApplication *application, AbstractShape *shape)
{
    FmtPainterShareInfo *painter = painterOf(application);
    const tv_stdptr<IKShape> copy = painter ? copyForPainter(shape) : nullptr;
    // Stores a copy, so the picked look outlives changes to the shape or its deletion. When
    // copying fails, the earlier pick stays.
    if (copy)
        painter->shape = tv_stdptr<IUnknown>(copy.get());
    return copy ? S_OK : E_FAIL;
}

HRESULT applyFormat(IKApplication *application, const ShapeList &shapes)
{
    const FmtPainterShareInfo *painter = painterOf(application);
    ShapeTreeControl *drawing = shapes.isEmpty() ? nullptr : drawingOf(shapes.first());
    if (!painter || !drawing || !painter->shape)
        return E_FAIL;
    // The brush gives the look of the shape that it saw last.
    const tv_stdptr<IKShapeFormatBrush> brush(drawing->getShapeFormatBrush());
    // The cast relies on pickUpFormat having stored an IKShape. The brush comes from the target's
    // drawing and the picked shape from the application, so the brush must be loaded again before
    // each Apply.
    brush->PickUpShape(static_cast<IKShape *>(painter->shape.get()));
    return brush->Apply(rangeOf(shapes).get());
}
