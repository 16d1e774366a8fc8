/*
 * Reads and writes the look of a shape, or of the text in it, through one small value type, so
 * that callers need not tell the two apart. Fill, outline and effects choose among three routes:
 * the font of a text range, the inner look that the shape's graphic data may offer, and the shape
 * itself. The 3-D values know just two, text frame and shape. Lists of such items are gathered
 * from an object or from the application's selection, and a change to a list runs as one step.
 * Items hold plain shape pointers, so they must not outlive the shapes.
 */
#include "core/app/taskpane/format_items.h"

#include "core/app/application/application.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/effect_format_imp.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/inner_look.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/text_face.h"
#include "core/edit/drawing_session.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/application.h"
#include "core/layer/change_hints.h"
#include "core/layer/format_guard.h"
#include "core/layer/view.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_ids.h"
#include "core/text/text_range.h"

using namespace drawing;

namespace {

// Null stands for every failure on the way: no shape, no text frame, a call that fails or one that
// fills in nothing. Callers need to test the range alone.
zbase::tv_stdptr<IKTextRange> textOf(AbstractShape *shape)
{
    zbase::tv_stdptr<IKTextFrame> frame;
    zbase::tv_stdptr<IKTextRange> range;
    if (shape && shape->hasTextFrame() && SUCCEEDED(shape->GetTextFrame(frame.put())) && frame)
        frame->GetTextRange(range.put());
    return range;
}

/// An element of a chart stands for the chart that it is selected in.
IInnerLook *innerLook(const AbstractShape *shape)
{
    // The cast gives null for missing graphic data as well as for data of another kind; callers
    // then go on to the shape itself.
    return shape ? dynamic_cast<IInnerLook *>(shape->getGraphicData()) : nullptr;
}

}

// The header knows IKTextRange by a forward declaration alone, so the members that copy or release
// m_part stand here, after the includes of the text types.
KFormatItem::KFormatItem() = default;
KFormatItem::~KFormatItem() = default;
KFormatItem::KFormatItem(const KFormatItem &) = default;
KFormatItem &KFormatItem::operator=(const KFormatItem &) = default;

KFormatItem::KFormatItem(AbstractShape *shape, bool text)
    : m_shape(shape)
    , m_text(text)
{
}

// The shape may be null here, as ofSelection() passes it when the edited text can't be tied to
// exactly one shape.
KFormatItem::KFormatItem(AbstractShape *shape, zbase::tv_stdptr<IKTextRange> part)
    : m_shape(shape)
    , m_text(true)
    , m_part(std::move(part))
{
}

zbase::tv_stdptr<IKTextRange> KFormatItem::text() const
{
    // A given part wins over the shape, so font changes to selected characters don't spread to the
    // whole text.
    return m_part ? m_part : textOf(m_shape);
}

zbase::tv_stdptr<IKTextFont> KFormatItem::font() const
{
    zbase::tv_stdptr<IKTextFont> font;
    if (const auto range = text())
        range->GetTextFont(font.put(), 0);
    return font;
}

// Fetches the font of the range, lets the caller alter that object and writes it back to the
// range. Without a range or a font the callback isn't run at all.
void KFormatItem::setFont(const std::function<void(IKTextFont *)> &change) const
{
    const auto range = text();
    const auto font = this->font();
    if (!range || !font)
        return;
    change(font.get());
    range->SetTextFont(font.get(), 0, 0, 0);
}

Fill KFormatItem::fill() const
{
    if (m_text) {
        const auto font = this->font();
        const Fill fill = font ? font->GetTextFill() : Fill();
        // A font that names no fill reads as the theme's Text1 colour instead of a null fill.
        return fill.isNull() ? Fill(Color(Color::Text1)) : fill;
    }
    if (const IInnerLook *inner = innerLook(m_shape))
        return inner->innerFill();
    // Showing the slide's background is a flag beside the fill, so it is asked first and reported
    // as a fill type. From here on m_shape must not be null; the text route above copes with that.
    return m_shape->isBackgroundFillUsed() ? Fill(FillBackground) : Imp_Helper::GetFillFormatImp(m_shape)->_getFill(m_shape);
}

void KFormatItem::setFill(const Fill &fill) const
{
    if (m_text)
        return setFont([&](IKTextFont *font) { font->SetTextFill(fill); });
    if (IInnerLook *inner = innerLook(m_shape))
        return inner->setInnerFill(fill);
    // The flag is written just when it differs: going from background to solid clears it, solid to
    // solid leaves it alone. The fill itself is stored either way.
    if (m_shape->isBackgroundFillUsed() != (fill.type() == FillBackground))
        m_shape->setBackgroundFillUsed(fill.type() == FillBackground);
    m_shape->setFill(fill);
    m_shape->notifyModelChanged(ChangeHint::Fill);
}

void KFormatItem::setHighlight(const Fill &fill) const
{
    // m_text isn't asked, so an item that stands for a shape highlights the text in its frame. The
    // fill travels as a pointer to a counted holder, and our reference is dropped after the call
    // that takes it.
    setFont([&](IKTextFont *font) {
        auto *holder = DlFill::NewInstance(fill);
        font->SetPropA(Chp::Highlight, reinterpret_cast<ZVALUE>(holder), 0);
        holder->Release();
    });
}

Outline KFormatItem::line() const
{
    if (m_text) {
        const auto font = this->font();
        // Unlike fill(), a missing font gives an empty outline with no theme colour put in its
        // place.
        return font ? font->GetTextOutline() : Outline();
    }
    if (const IInnerLook *inner = innerLook(m_shape))
        return inner->innerLine();
    return Imp_Helper::GetLineFormatImp(m_shape)->_getLine(m_shape);
}

void KFormatItem::setLine(const Outline &line) const
{
    if (m_text)
        return setFont([&](IKTextFont *font) { font->SetTextOutline(line); });
    if (IInnerLook *inner = innerLook(m_shape))
        return inner->setInnerLine(line);
    m_shape->setOutline(line);
    m_shape->notifyModelChanged(ChangeHint::Outline);
}

EffectList KFormatItem::effects() const
{
    if (m_text) {
        const auto font = this->font();
        return font ? font->GetTextEffects() : EffectList();
    }
    if (const IInnerLook *inner = innerLook(m_shape))
        return inner->innerEffects();
    return getShapeEffectListImp(m_shape)->_getEffects(m_shape);
}

void KFormatItem::setEffects(const EffectList &effects) const
{
    if (m_text)
        return setFont([&](IKTextFont *font) { font->SetTextEffects(effects); });
    if (IInnerLook *inner = innerLook(m_shape))
        return inner->setInnerEffects(effects);
    m_shape->setEffects(effects);
    m_shape->notifyModelChanged(ChangeHint::Effects);
}

Shape3D KFormatItem::shape3D() const
{
    // These values belong to the text frame, not to the font: an item for a few characters still
    // reads those of the whole frame, and one without a shape gets the defaults.
    if (m_text) {
        const AbstractTextFrameProperty *frame = m_shape ? m_shape->textFrameProperty() : nullptr;
        return frame ? frame->shape3DProperties() : Shape3D();
    }
    return getThreeDFormatImp(m_shape)->_getShape3D(m_shape);
}

void KFormatItem::setShape3D(const Shape3D &shape) const
{
    if (!m_shape)
        return;
    // Reading uses textFrameProperty(), writing makeTextFrameProperty(). When even that gives null
    // nothing is stored, yet the notice below still goes out.
    if (!m_text)
        m_shape->setShape3D(shape);
    else if (AbstractTextFrameProperty *frame = m_shape->makeTextFrameProperty())
        frame->setShape3DProperties(shape);
    m_shape->notifyModelChanged(ChangeHint::ThreeD);
}

Scene3D KFormatItem::scene3D() const
{
    if (m_text) {
        const AbstractTextFrameProperty *frame = m_shape ? m_shape->textFrameProperty() : nullptr;
        return frame ? frame->getTextFrameScene3D() : Scene3D();
    }
    return getThreeDFormatImp(m_shape)->_getScene3D(m_shape);
}

void KFormatItem::setScene3D(const Scene3D &scene) const
{
    if (!m_shape)
        return;
    if (!m_text)
        m_shape->setScene3D(scene);
    else if (AbstractTextFrameProperty *frame = m_shape->makeTextFrameProperty())
        frame->setTextFrameScene3D(scene);
    // The same hint as in setShape3D(), so listeners can't tell from it which of the two changed.
    m_shape->notifyModelChanged(ChangeHint::ThreeD);
}

KFormatItems KFormatItems::of(IUnknown *object, bool text, bool members)
{
    KFormatItems items;
    zbase::tv_stdptr<IKShapeRange> range;
    zbase::tv_stdptr<IKShape> single;
    QList<AbstractShape *> shapes;
    // A range is tried before a single shape, and an object that is neither, or null, gives an
    // empty list. members matters to ranges: a group that comes as a lone IKShape isn't opened.
    if (object && SUCCEEDED(object->QueryInterface(iidOf<IKShapeRange>(), reinterpret_cast<void **>(range.put()))) && range)
        _gatherShapes(range.get(), members ? GatherLeaves : GatherAsSelected, shapes);
    else if (object && SUCCEEDED(object->QueryInterface(iidOf<IKShape>(), reinterpret_cast<void **>(single.put()))) && single)
        shapes.append(single->coreShape());
    for (AbstractShape *shape : qAsConst(shapes)) {
        // Files have no place for the formats of such a frame.
        const bool keepsNone = members && shape->isForeignFrame() && !shape->isOleObjectShape();
        // When text is asked for, shapes without a text frame drop out, so the count may be lower
        // than that of the selected shapes.
        if (!keepsNone && (!text || shape->hasTextFrame()))
            items.m_items.append({ shape, text });
    }
    return items;
}

namespace {
zbase::tv_stdptr<IKSelection> selectionOf(IKApplication *application)
{
    zbase::tv_stdptr<IKSelection> selection;
    if (IKCoreObject *active = application ? application->activeSelection() : nullptr)
        active->QueryInterface(iidOf<IKSelection>(), reinterpret_cast<void **>(selection.put()));
    return selection;
}
}

/// The innermost control of a kind on the chain of active ones, from the active view inwards.
template <class Control>
static Control *activeControl(IKApplication *application)
{
    IKView *view = application ? application->activeView() : nullptr;
    Control *found = nullptr;
    // The walk doesn't end at the first match; a later one overwrites it, which leaves the
    // innermost.
    for (AbstractLayerControl *control = view ? view->GetDocumentControl() : nullptr; control; control = control->getActiveSubLayerCtrl()) {
        if (auto *fitting = dynamic_cast<Control *>(control))
            found = fitting;
    }
    return found;
}

/// The innermost drawing with selected shapes, else the page's.
static ShapeTreeControl *activeDrawing(IKApplication *application)
{
    auto *drawing = activeControl<ShapeTreeControl>(application);
    // Goes outwards until the current drawing has selected shapes. The condition asks drawing
    // rather than above, since controls in between that are no drawings are merely passed. If none
    // has a selection, the outermost drawing remains.
    for (AbstractLayerControl *above = drawing; above && drawing->selectedShapes().isEmpty(); above = above->getSupLayerControl()) {
        if (auto *outer = dynamic_cast<ShapeTreeControl *>(above))
            drawing = outer;
    }
    return drawing;
}

zbase::tv_stdptr<IKShapeRange> KFormatItems::selectedRange(IKApplication *application)
{
    // An active drawing has the last word: with nothing selected in it the answer is null, and the
    // application's selection below isn't consulted.
    if (ShapeTreeControl *drawing = activeDrawing(application)) {
        ShapeTreeSelection *selection = drawing->shapeSelection();
        return selection && selection->getSelectedShapeCount() ? zbase::tv_stdptr<IKShapeRange>(selection->getShapeSelection()) : nullptr;
    }
    zbase::tv_stdptr<IKCoreObject> shapes;
    if (const auto selection = selectionOf(application))
        selection->GetSelectedShapes(shapes.put());
    // Without selected shapes to ask, the active selection itself may still answer as a shape
    // range.
    IUnknown *object = shapes ? shapes.get() : application ? application->activeSelection() : nullptr;
    zbase::tv_stdptr<IKShapeRange> range;
    if (object)
        object->QueryInterface(iidOf<IKShapeRange>(), reinterpret_cast<void **>(range.put()));
    return range;
}

zbase::tv_stdptr<IKTextRange> KFormatItems::editedText(IKApplication *application)
{
    const auto *text = activeControl<TextFrameControl>(application);
    return text ? text->getTextRange() : nullptr;
}

KFormatItems KFormatItems::ofSelection(IKApplication *application, bool text)
{
    KFormatItems items = of(selectedRange(application).get(), text);
    if (const auto edited = text ? editedText(application) : nullptr) {
        int end = 0;
        const int start = edited->GetPos(&end);
        // With exactly one shape the item keeps it, which lets the 3-D getters and setters reach
        // its text frame.
        AbstractShape *shape = items.count() == 1 ? items.first().shape() : nullptr;
        items.m_items.clear();
        // Positions 3 and 7 give one item; 5 and 5 are a caret and leave the list empty, so that
        // formatting doesn't fall back to the whole text.
        if (start != end)
            items.m_items.append(KFormatItem(shape, edited));
    }
    return items;
}

QList<AbstractShape *> KFormatItems::shapes() const
{
    QList<AbstractShape *> shapes;
    // Entries can be null, for an edited text whose shape isn't known.
    for (const KFormatItem &item : m_items)
        shapes.append(item.shape());
    return shapes;
}

QVariant KFormatItems::common(const std::function<QVariant(const KFormatItem &)> &getter) const
{
    QVariant value;
    for (int i = 0; i < m_items.size(); ++i) {
        const QVariant own = getter(m_items[i]);
        // Compares with the value before, which i spares the first item: 2, 2, 3 ends at the third
        // with an invalid result. The result is also invalid if the getter answers so for all
        // items.
        if (i && own != value)
            return {};
        value = own;
    }
    return value;
}

void KFormatItems::change(const QString &step, const std::function<void(const KFormatItem &)> &change) const
{
    // Returning here keeps an empty list from opening a step with nothing in it.
    if (m_items.isEmpty())
        return;
    changeInStep(KxApplication::coreApplication(), step, [&] {
        for (const KFormatItem &item : m_items)
            change(item);
    });
}
