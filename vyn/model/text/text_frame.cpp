/*
 * Ties the text frame to the slide and the shape it belongs to. Streams, selections and the sheet
 * for plain text come from the slide's side, found anew through getSlideBase() at each call, so a
 * frame without a slide gets null where it asks for a sheet or math settings. The type of a text
 * box lives in the shape's tags and not in the frame. Depth and scene of the letters are worked
 * out from the shape, its groups and the frame's own values.
 */
#include "vyn/model/text/text_frame.h"

#include "core/drawing/data_mgr.h"
#include "core/maths/math_settings.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_stream.h"
#include "vyn/model/textedit/text_selection.h"

using drawing::Scene3D;
using drawing::Shape3D;
using zbase::tv_stdptr;

// Counts the frames that are alive; atomic, so that frames may be made and deleted on several
// threads.
std::atomic<int> VynTextFrame::s_class_type_counter { 0 };


// The key under which shapes keep the type. Under another name, types that are already stored
// would no longer be found.
static const QString kTextBoxType = QStringLiteral("TEXTBOXTYPE");

drawing::TextBoxType VynTextFrame::textBoxType() const
{
    drawing::AbstractShape *shape = hostShape();
    tv_stdptr<IKTags> tags;
    const QString type = shape && shape->GetTags(tags.put(), 0) == S_OK && tags ? tags->value(kTextBoxType) : QString();
    // A missing tag becomes -1, and that, a negative number or one above Body gives None. So a tag
    // can't bring in a value outside the enum.
    const int number = type.isEmpty() ? -1 : type.toInt();
    return number >= 0 && number <= int(drawing::TextBoxType::Body) ? drawing::TextBoxType(number) : drawing::TextBoxType::None;
}

void VynTextFrame::setTextBoxType(drawing::TextBoxType type)
{
    drawing::AbstractShape *shape = hostShape();
    tv_stdptr<IKTags> tags;
    // The flag is true only when there is a type to store. For None, a shape without tags is done
    // here.
    if (!shape || FAILED(shape->GetTags(tags.put(), type != drawing::TextBoxType::None)) || !tags)
        return;
    // None is kept as no tag at all, which textBoxType() reads as None again.
    if (type == drawing::TextBoxType::None)
        tags->remove(kTextBoxType);
    else
        tags->setValue(kTextBoxType, QString::number(int(type)));
}

ISlideBase *VynTextFrame::getSlideBase() const
{
    return ::getSlideBase(this);
}

AbstractSelection *VynTextFrame::createSelection(int id)
{
    return new VynTextSelection(id);
}

// -------------------------------------------------------------------------------------------------------------- text

KTextStreamBase *VynTextFrame::createTextStream(IKDataLayer *layer)
{
    KVynTextStream *stream = nullptr;
    zav::createAtom(layer, &stream);
    return stream;
}

QList<zav::KStyleSheet *> VynTextFrame::getTextStyleSheets()
{
    QList<zav::KStyleSheet *> sheets = AbstractTextFrame::getTextStyleSheets();
    // Appended last, so the sheets of the base class keep their places in the list.
    if (zav::KStyleSheet *plain = getDefaultTextStyleSheet())
        sheets.append(plain);
    return sheets;
}

IKOMathSettings *VynTextFrame::getOMathSettings()
{
    ISlideBase *slide = getSlideBase();
    IPresentation *presentation = slide ? slide->getPresentation() : nullptr;
    tv_stdptr<IUnknown> kept;
    if (!presentation || FAILED(presentation->getMathSettings(kept.put())))
        return nullptr;
    return kept.query<IKOMathSettings>().get(); // the presentation holds them
}

zav::KStyleSheet *VynTextFrame::getDefaultTextStyleSheet() const
{
    ISlideBase *slide = getSlideBase();
    IPresentation *presentation = slide ? slide->getPresentation() : nullptr;
    tv_stdptr<IKTextInShapeStyles> styles;
    // Stays null without a slide, presentation or styles; getTextStyleSheets() then adds nothing.
    zav::KStyleSheet *sheet = nullptr;
    if (presentation && SUCCEEDED(presentation->getDefaultTextStyles(styles.put())))
        styles->GetStyleSheet(TextTypeOther, &sheet);
    return sheet;
}

// ---------------------------------------------------------------------------------------------------------------- 3-D

static const VynIndividualShape *shapeOf(const VynTextFrame *frame)
{
    // Null when the parent is another kind of model; the callers then go by the frame's own
    // values.
    return dynamic_cast<const VynIndividualShape *>(frame->getParent());
}

bool VynTextFrame::is3DFollowParent() const
{
    const VynIndividualShape *shape = shapeOf(this);
    return shape && !shape->Scene3DFetcher().isNull();
}

Shape3D VynTextFrame::getTextFrameShape3D()
{
    const Shape3D own = shape3DProperties();
    const VynIndividualShape *owner = shapeOf(this);
    const Shape3D shape = owner ? owner->Shape3DFetcher() : Shape3D();
    // Neither the text nor the shape has anything to say, so the letters stay flat.
    if (own.isNull() && !shape.hasShapeDepth())
        return Shape3D();

    Shape3D result = Shape3D::defaultShape3D();
    if (!own.isNull()) {
        result = own;
        // The depth of the text itself doesn't count. With 5 of its own and 3 on the shape the
        // result is 3; on a shape without depth it is 0.
        result.setShapeDepth(0);
    }
    // Letters stand as far above the ground as the shape they are on.
    if (shape.hasShapeDepth())
        result.setShapeDepth(shape.shapeDepth());
    return result;
}

Scene3D VynTextFrame::getTextFrameScene3D() const
{
    const VynIndividualShape *owner = shapeOf(this);
    // The scene of a group holds for all that is in it.
    for (const drawing::AbstractShape *shape = owner; shape; shape = shape->parentGroup()) {
        // From the inside out: the shape's own scene wins over that of its group, and an inner
        // group over an outer one.
        if (!shape->scene3D().isNull())
            return shape->scene3D();
    }
    // Asked only when neither shape nor groups have a scene of their own; the frame's comes last.
    const Scene3D inherited = owner ? owner->Scene3DFetcher() : Scene3D();
    return inherited.isNull() ? textFrameScene3D() : inherited;
}
