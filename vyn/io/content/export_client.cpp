/*
 * Turns one page and its shapes into nested elements and attribute lists for old file formats: the
 * background first, then the shapes with their place, looks, text, media and embedded objects.
 * writeDrawing opens the outer elements and queues a step for each shape; a last step closes them,
 * so the output is whole once the queue has run. writeShape chooses between group, table, picture,
 * letter art and drawn form. An element's attributes are gathered in a list and handed over before
 * its text or children follow. Lists inside lists come from the writer and are passed by pointer.
 * Group depth and the cached line ends live on between steps.
 */
#include "vyn/io/content/export_client.h"

#include "core/base/stream.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/flushers.h"
#include "core/drawing/geometry_program.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/svg.h"
#include "core/drawing/vml_geometry.h"
#include "core/layer/visual.h"
#include "core/markup/media_apart.h"
#include "core/markup/shape_markup.h"
#include "core/paint/hatch.h"
#include "core/paint/variant_image.h"
#include "core/text/font_table.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "vyn/io/clipboard/keep_look.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/interactions.h"
#include "vyn/io/content/old_sound.h"
#include "vyn/io/content/page_source.h"
#include "vyn/io/content/table_picture.h"
#include "vyn/io/content/telling_steps.h"
#include "vyn/io/content/text_room.h"
#include "vyn/io/content/told_form.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/io/objects/control_object.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/tables/model/cell_model.h"
#include "vyn/tables/model/cell_text.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/tables/styles/table_properties.h"
#include "vyn/tables/styles/table_style.h"

#include <QPainter>
#include <QUrl>

#include <cmath>

using namespace drawing;
using zbase::tv_stdptr;

// The steps queued by this object hold its pointer, so it has to outlive the run of the queue.
// Colors::OfCurrentSlide has two effects later on: fills, lines and effects are read with the
// colours of the environment, and the kept markup of shapes and background is left out.
KExportClient::KExportClient(KVynExportEnv &env, KContentWriter &out, TellingSteps &steps, ISlideBase *page, Colors colors)
    : m_env(env)
    , m_out(out)
    , m_steps(steps)
    , m_page(page)
    , m_isRecolored(colors == Colors::OfCurrentSlide)
{
}

// ---- Pages ----

void KExportClient::writeDrawing()
{
    VynShapeTree *tree = m_page->getShapeTree();
    std::vector<AbstractShape *> shapes;
    for (int i = 0; i < tree->childCount(); ++i)
        shapes.push_back(tree->childAt(i));
    // For a layout the plain list of children is dropped, and shapesOfLayout also fixes the order
    // in which its shapes are written.
    if (m_page->getCategory() == CategoryLayout)
        shapes = shapesOfLayout();
    m_out.start(content::Drawing);
    writeBackground();
    m_out.start(content::ShapeList);
    // The step copies the shape's pointer, not a place in the vector, which is gone by the time
    // the step runs. The shapes themselves have to stay alive until then.
    for (AbstractShape *shape : shapes)
        m_steps.add([=] { writeShape(shape); });
    // Ends the shape list first and then the drawing. Calling end directly here would close both
    // before a single shape was written.
    m_steps.add([this] {
        m_out.end();
        m_out.end();
    });
}

/// Old formats know no layouts: a master of their own has the drawing of both, and the master's title and body instead of the
/// layout's placeholders, which their texts follow.
std::vector<AbstractShape *> KExportClient::shapesOfLayout() const
{
    std::vector<AbstractShape *> all;
    // Adds the matching children of one page in the order of its tree. It looks at the top level
    // alone: a group comes along as one shape, and its members are not asked.
    const auto collect = [&all](ISlideBase *page, auto &&wants) {
        VynShapeTree *tree = page->getShapeTree();
        for (int i = 0; i < tree->childCount(); ++i) {
            if (wants(tree->childAt(i)))
                all.push_back(tree->childAt(i));
        }
    };
    ISlideBase *master = m_page->getFollowedSlide();
    const auto isDrawn = [](AbstractShape *shape) { return !shape->isPlaceholder(); };
    // Shapes of the master come first so that they lie beneath those of the layout, and they are
    // left out where the layout hides them.
    if (master && m_page->displayMasterShapes())
        collect(master, isDrawn);
    // Two rounds, first the title and then the body, subtitle or object. Each round adds one shape
    // at most.
    for (const bool titles : { true, false }) {
        const auto fits = [titles](AbstractShape *shape) {
            const VynIndividualShape *placeholder = asPlaceholder(shape);
            if (!placeholder)
                return false;
            const PlaceholderType type = placeholder->placeholderType();
            return titles ? isTitleType(type)
                          : type == PlaceholderBody || type == PlaceholderSubtitle || type == PlaceholderObject;
        };
        const size_t before = all.size();
        collect(m_page, fits);
        // The master's placeholder steps in when the layout has none of this kind.
        if (all.size() == before && master)
            collect(master, fits);
        // Cuts a round down to its first find. With 3 shapes before and two bodies found, the size
        // goes from 5 to 4; with none found, min(3, 4) leaves the 3 that were there.
        all.resize(std::min(all.size(), before + 1));
    }
    // Last come the layout's own shapes and its date, number, header and footer. The order of the
    // test matters: asPlaceholder is dereferenced, so shapes that aren't placeholders have to be
    // accepted before it is reached.
    collect(m_page, [&isDrawn](AbstractShape *shape) {
        return isDrawn(shape) || isHeaderFooterType(asPlaceholder(shape)->placeholderType());
    });
    return all;
}

/// EMU.
static QSizeF pageSizeOf(ISlideBase *page)
{
    // The page setup counts in twips, while places of shapes count in EMU. The factor brings both
    // to the same unit, which the picture fill of a background needs for its scale.
    float width = 0, height = 0;
    page->getPresentation()->pageSetup()->getSlideWidth(&width);
    page->getPresentation()->pageSetup()->getSlideHeight(&height);
    return QSizeF(width, height) * EmuPerTwip;
}

// Writes the fill of the page as an element of its own, before the shape list is opened. A slide
// without its own background writes nothing; a master, layout or notes page falls back on the
// effective one.
void KExportClient::writeBackground()
{
    VynBackground *background = m_page->getBackground(0);
    if (!background && m_page->getCategory() == CategorySlide)
        return; // that of the master
    background = background ? background : m_page->getEffectiveBackground();
    if (!background)
        return;
    KAttributes list;
    KAttributes *formats = m_out.appendNewAttributes();
    const StyleMatrixReference reference = background->style().fillReference();
    // A background without a fill of its own can name one of the theme's by number. The colour in
    // that reference then takes the place of the theme fill's placeholder colour, so both have to
    // come from the same reference.
    const bool isOfTheme = !background->hasFillProp() && background->hasStyle() && m_env.theme();
    const SchemeColorInterpreter colors = m_env.colors();
    const FillFetcher fill(isOfTheme ? colors.withPhColor(reference.color()) : colors,
        isOfTheme ? m_env.theme()->fillAt(int(reference.index())) : background->fill());
    // Line and effects are empty here. addFormats still writes that there is no line, because it
    // tells this flag in either case.
    addFormats(m_env, m_out, fill, {}, {}, *formats, pageSizeOf(m_page));
    list.addPointer(content::Formats, formats);
    // The kept piece goes along when the background is the page's own and shows in its own
    // colours. An inherited one belongs to another page, and a recoloured one would no longer
    // match the formats written above.
    const bool isKept = m_page->getBackground(0) && m_page->getCategory() != CategoryLayout && !m_isRecolored;
    if (const QByteArray kept = isKept ? pieceOf(m_page, PresentationPiece::Background) : QByteArray(); !kept.isEmpty())
        list.addBytes(content::KeptShape, kept);
    m_out.element(content::Background, list);
}

// ---- Shapes ----

/// Bent, with equations, or with lines that run in a way of today.
static bool isTextShownAsPicture(const AbstractTextFrame *frame)
{
    // Letter art with a bent form is let through here, since writeShape can write it as art; bent
    // text of other origin cannot be told that way. Equations and unsupported vertical types count
    // whatever their origin.
    return frame && frame->hasText()
        && (frame->isMath() || (frame->textShapeType() != TextNoShape && !frame->fromWordArt()) || !isVerticalTypeSupport(frame->verticalType()));
}

/// Other programs show these by themselves, below their slide, and as plain words. They would find none in a picture.
static bool areWordsOfNotes(const AbstractShape *shape)
{
    return textTypeOf(shape) == TextTypeNotes && shape->textFrame() && shape->textFrame()->hasText();
}

// The first rule that fits decides, so the order counts: groups and the words of notes are let off
// before anything else can claim them. A yes costs the shape its editable text and form in old
// files, which is why several rules make exceptions for words, media and placeholders.
bool isShownAsPicture(const AbstractShape *shape)
{
    if (shape->isGroupShape() || areWordsOfNotes(shape))
        return false;
    const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
    // Shapes of other classes get an empty effect list and so pass the two effect rules.
    const EffectList effects = single ? single->effectsFetcher().effects() : EffectList();
    if (!shape->hasTable() && !effects.isNull() && (effects.hasInnerShadow() || effects.hasSoftEdges() || effects.hasFillOverlay()))
        return true;
    // What lies around members of groups has no room there. Words, films and places for them are worth more than a glow.
    const bool hasWords = shape->textFrame() && shape->textFrame()->hasText();
    // A picture in a placeholder still counts as plain, but an empty text placeholder does not. A
    // member of a group is never plain, so a glow alone won't turn it into a picture.
    const bool isPlain = !shape->parentGroup() && !shape->hasTable() && !shape->hasMedia() && (shape->isPicture() || !shape->isPlaceholder()) && !hasWords;
    if (isPlain && !effects.isNull() && (effects.hasGlow() || effects.hasReflection()))
        return true;
    if (!shape->hasTable() && (isTextShownAsPicture(shape->textFrame()) || (dml::hasPhotoLetters(shape) && !shape->textFrame()->fromWordArt())))
        return true;
    if (shape->isPicture() && !shape->picture().blip().effects().isEmpty())
        return true;
    if (single && single->fillFetcher().getFill().type() == FillPicture && isTextTurned(single, single->textFrame()))
        return true; // which would turn with the letters
    // Shapes that are excepted here keep their form, and writeFormats gives them an upright copy
    // of the photo as their fill.
    if (turnsItsPhoto(shape) && !shape->isPlaceholder() && !shape->hasMedia() && !hasWords)
        return true;
    // What is left has no counterpart that could be written as a form: charts, diagrams, ink,
    // vector pictures, foreign frames without a picture, and depth or lines that aren't supported.
    // An unsupported line gives way to words: a shape that has text stays a shape.
    return shape->hasChart() || shape->hasSmartArt() || shape->hasInk() || shape->hasSvg()
        || (shape->isForeignFrame() && !shape->picID()) || shape->isWebExtensionHostShape()
        || (!shape->hasTable() && (hasUnSupportScene3D(shape->scene3D()) || hasUnSupportShape3D(shape->shape3D())))
        || (hasUnSupportLine(shape->outline()) && !hasWords);
}

/// Other programs show nothing of pictures that end within their frame, cut drawings roughly, and lack the fonts of old formula editors.
static bool isDrawnBadly(const AbstractShape *shape)
{
    IKBlipAtom *const atom = shape->isPicture() && !shape->hasMedia() ? shape->picID() : nullptr;
    if (!atom)
        return false;
    // The sides are parts of the picture's size. A cut of -0.1 on the left leaves a tenth of that
    // width empty within the frame, and one such side is enough.
    const RelativeRectangle cut = shape->picture().sourceRectangle();
    if (std::min({ cut.left, cut.top, cut.right, cut.bottom }) < 0)
        return true;
    // From here on only metafiles matter. Cut pixel pictures go on to writePicture, which tells
    // the cut as four properties.
    if (atom->type() != BlipWmf && atom->type() != BlipEmf)
        return false;
    // Reads the whole drawing to look for the font names in its bytes. Without a source the bytes
    // are empty, and the cut alone decides.
    const QByteArray drawing = atom->source() ? atom->source()->read() : QByteArray();
    return cut != RelativeRectangle() || drawing.contains("MT Extra") || drawing.contains("Fences");
}

/// A picture that isn't shown as a rectangle. Old formats have only forms that are filled with pictures.
static bool isCutToForm(const VynIndividualShape *shape)
{
    // Anything but a picture with data gets a null geometry and so a no. The answer is used twice
    // and has to be the same both times: writeShape sends such a picture to writeGeometry, and
    // writeFormats takes its fill from the picture.
    const Geometry2D form = shape->isPicture() && shape->picID() ? shape->geometryFetcher() : Geometry2D();
    return !form.isNull() && form.type() != ShapeRect;
}

/// Other programs put a box over lines that have a text, even an empty one.
static AbstractTextFrame *toldText(VynIndividualShape *shape)
{
    // Gives null for a line without words, but the empty frame of any other shape. The form, the
    // text properties and the text itself all ask here, so that they agree on whether there is a
    // text.
    const Geometry2D form = shape->geometryFetcher();
    const bool isLine = shape->isConnector() || (!form.isNull() && form.type() == ShapeLine);
    AbstractTextFrame *frame = shape->textFrame();
    return frame && (frame->hasText() || !isLine) ? frame : nullptr;
}

/// Letters that are stretched to a form, where old files have that form. Null for others.
static AbstractTextFrame *artText(AbstractShape *shape)
{
    // Art whose form has no old number gets null and is then written as ordinary text in its
    // shape, unless something else has made a picture of it.
    AbstractTextFrame *frame = shape->textFrame();
    const bool isArt = frame && frame->hasText() && frame->fromWordArt() && frame->textShapeType() != TextNoShape && !areWordsOfNotes(shape);
    return isArt && oldShapeType(frame->textShapeType()) >= OldWordArtFirst ? frame : nullptr;
}

/// The shape's own markup as a small file, for readers that understand it.
static QByteArray keptShape(AbstractShape *shape)
{
    // The result is empty when either the stream or the export fails; the shape is then written
    // without usable markup of its own, and the rest of it still goes out.
    tv_stdptr<IStream> stream;
    QByteArray bytes;
    if (SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && SUCCEEDED(exportMetroBlob(stream.get(), shape)))
        bytes = readWholeStream(stream.get());
    return bytes;
}

// For a member of a group these numbers count in the inner space of that group, not in lengths on
// the page. stretchOnPage has the factor between the two.
static QRectF placeOf(const AbstractShape *shape)
{
    return { shape->offset(), shape->extents() };
}

/// How much longer the sides of a shape are on the page than where it lies, when it is turned this far: groups count in lengths
/// of their own and stretch what is in them, but not the margins of texts or the heads of arrows.
static QSizeF stretchOnPage(const AbstractShape *shape, double degrees)
{
    // Walks from the nearest group outward and multiplies their factors. A group 200 wide whose
    // inner space is 100 wide doubles what lies in it across; a side of zero in either counts as
    // 1, so nothing is divided by zero.
    constexpr double Half = 180, Quarter = 90;
    QSizeF stretch(1, 1);
    for (const GroupShape *group = shape->parentGroup(); group; group = group->parentGroup()) {
        const QSizeF size = placeOf(group).size(), space = group->childExtents();
        QSizeF step(size.width() > 0 && space.width() > 0 ? size.width() / space.width() : 1,
            size.height() > 0 && space.height() > 0 ? size.height() / space.height() : 1);
        // A group stretches along its own axes. When the shape lies nearer to a quarter turn, its
        // width runs along the group's height, so the factors change places. At 100 degrees the
        // distance from 90 is 10, below 45, and they swap; at 200 the rest is 20, the distance 70,
        // and they stay.
        if (std::abs(std::fmod(std::abs(degrees), Half) - Quarter) < Quarter / 2)
            step.transpose();
        stretch = { stretch.width() * step.width(), stretch.height() * step.height() };
        // The next group outward sees the shape turned by this group as well, so its turn has to
        // be added after this step was judged.
        degrees += group->rotation().degree();
    }
    return stretch;
}

// The size in lengths of the page, for all that must not shrink or grow with the group: the scale
// of picture fills, adjustments and outlines.
static QSizeF shownSize(const AbstractShape *shape)
{
    const QSizeF size = placeOf(shape).size(), stretch = stretchOnPage(shape, shape->rotation().degree());
    return { size.width() * stretch.width(), size.height() * stretch.height() };
}

/// Other programs shrink lists that reach beyond their placeholder. Where nobody sees its edge, that reaches further.
static QRectF roomOfList(const VynIndividualShape *shape, QRectF place)
{
    const AbstractTextFrame *text = shape->textFrame();
    const auto isSeen = [](const Fill &fill) { return !fill.isNull() && fill.type() != FillNone; };
    const int type = textTypeOf(shape);
    const bool isList = type == TextTypeBody || type == TextTypeHalfBody || type == TextTypeQuarterBody;
    // The place stays as it is unless nothing would give the larger box away: fill and outline
    // must be unseen, and the shape neither turned nor in a group. Shapes that grow with their
    // text need no help.
    if (!isList || !text || !text->hasText() || text->autoFit() == TextAutoFit::ShapeToText
        || shape->rotation().degree() != 0 || shape->parentGroup() || isSeen(shape->fillFetcher().getFill()) || isSeen(shape->outlineFetcher().fill().getFill()))
        return place;
    // The text has the place without its insets to fill, so these come off before the missing
    // space is measured.
    const QSizeF more = missingSpace(text, (QRectF({}, place.size()) - QMarginsF(text->textInset())).size());
    const TextAnchoringType anchor = text->textAnchorType();
    // Shares the growth so that the text stays where it was. With 40 missing, a middle anchor
    // takes 20 above and 20 below, a bottom anchor all 40 above, any other all 40 below. Missing
    // width is added on the right.
    const double above = anchor == TextAnchoringType::Bottom ? more.height() : anchor == TextAnchoringType::Middle ? more.height() / 2 : 0;
    return place.adjusted(0, -above, more.width(), more.height() - above);
}

static int shapeFlags(const AbstractShape *shape)
{
    int flags = 0;
    const auto flag = [&flags](bool isOn, int bit) { flags |= isOn ? bit : 0; };
    flag(shape->horizontalFlipped(), content::FlippedAcross);
    flag(shape->verticalFlipped(), content::FlippedDown);
    flag(shape->isHidden(), content::Hidden);
    flag(shape->isConnector(), content::IsConnector);
    flag(shape->isTextBox(), content::IsTextBox);
    flag(shape->isGroupShape(), content::IsGroup);
    flag(shape->hasDiagram(), content::IsOldDiagram);
    flag(shape->hasSmartArt(), content::IsDiagram);
    return flags;
}

// Writes one shape with all that belongs to it. Each way out either comes before the element is
// started or after it is ended, and later changes must keep this, or the elements that follow
// would nest wrongly.
void KExportClient::writeShape(AbstractShape *shape)
{
    if (shape->isGroupShape()) {
        writeGroup(static_cast<GroupShape *>(shape));
        return;
    }
    auto *table = dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData());
    // A table that has to be drawn skips the next block and goes on below like any other shape
    // that becomes a picture.
    const bool isDrawnTable = table && expAsPicture(table, m_env.theme());
    if (table && !isDrawnTable) {
        m_out.start(content::Shape);
        KAttributes list;
        WriteShapeAttributes(shape, list);
        // WriteShapeAttributes has already written the flags, so they are replaced by the same
        // ones with the table bit added.
        list.replaceIntAttribute(content::ShapeFlags, shapeFlags(shape) | content::IsTable);
        WriteShapeAnchor(placeOf(shape), shape->rotation().degree(), list);
        m_out.attributes(list);
        WriteTable(table, placeOf(shape));
        m_out.end();
        return;
    }
    auto *single = dynamic_cast<VynIndividualShape *>(shape);
    if (!single || drawing::isNowhere(*shape)) // old files would show it in the corner
        return;
    m_out.start(content::Shape);
    KAttributes list;
    const bool isPicture = isDrawnTable || isShownAsPicture(shape) || isDrawnBadly(shape);
    // Receives how much larger the image is than the shape, say for a glow around it. Inside a
    // group no pointer is passed, so the factor stays 1 and the image keeps to the shape's own
    // bounds.
    QSizeF growth(1, 1);
    // Other programs squeeze members of groups that are larger than their group.
    const int image = isPicture ? m_env.registerImageOf(shape, m_depth ? nullptr : &growth) : -1;
    // Picture, art and drawn form exclude each other. If no image could be registered for a shape
    // that wanted one, its number is below zero and art is null too, so it falls back to being
    // written as a form.
    AbstractTextFrame *const art = isPicture ? nullptr : artText(shape);
    QRectF place = placeOf(shape);
    const MomentToFit moment(&m_timeToFit);
    // Worked out from the size on the page, so form.size counts in page lengths also for members
    // of groups. It gets a text only where one will be written.
    const ToldForm form(single, shownSize(shape), image < 0 && !art ? toldText(single) : nullptr);
    WriteShapeAttributes(shape, list);
    // A turned form goes out without the mirror flags; writeFormats turns its fill and takes its
    // insets to match.
    if (form.isTurned)
        list.replaceIntAttribute(content::ShapeFlags, shapeFlags(shape) & ~(content::FlippedAcross | content::FlippedDown));
    // A picture or letter art gets no formats of the shape and no geometry: the image shows them
    // already, and writeArt takes its formats from the letters. An embedded object still goes
    // along with a picture, so that it can be opened.
    if (image >= 0) {
        list.addInt(content::ShapeType, OldPicture).addInt(content::PictureNumber, image);
        writeShapeOleObject(shape, list);
    } else if (art) {
        writeArt(art, shownSize(shape), list);
    } else {
        KAttributes *formats = m_out.appendNewAttributes();
        writeFormats(single, form, *formats);
        list.addPointer(content::Formats, formats);
        if (shape->isPicture() && !isCutToForm(single))
            writePicture(shape, list);
        else
            writeGeometry(single, form, list);
        writeShapeMedia(shape, list);
        writeShapeOleObject(shape, list);
    }
    // setSize keeps the upper left corner, but shapes turn about their centre. The centre is
    // therefore noted first and restored afterwards.
    const QPointF center = place.center();
    const QSizeF stretch = stretchOnPage(shape, form.rotation);
    // Goes back from page lengths to those of the group. A form 400 wide on the page, in a group
    // that stretches by 2, is written 200 wide; an image that is larger by a tenth makes that 220.
    place.setSize({ form.size.width() * growth.width() / stretch.width(), form.size.height() * growth.height() / stretch.height() });
    place.moveCenter(center);
    if (image < 0 && !art)
        place = roomOfList(single, place);
    WriteShapeAnchor(place, form.rotation, list);
    m_out.attributes(list);
    // The text is an element of its own and follows the attributes. Pictures and art have theirs
    // already, and a placeholder that holds only its prompt is written without one, so that the
    // prompt doesn't become real text.
    const bool hasText = image < 0 && !art && !shape->isPicture() && !single->hasOnlyPrompt();
    if (AbstractTextFrame *frame = hasText ? toldText(single) : nullptr)
        WriteShapeText(frame, textTypeOf(shape));
    m_out.end();
}

// Writes the group's own attributes at once and leaves the members to steps, so the element stays
// open when this method returns.
void KExportClient::writeGroup(GroupShape *group)
{
    m_out.start(content::Shape);
    KAttributes list;
    WriteShapeAttributes(group, list);
    WriteShapeAnchor({ group->offset(), group->extents() }, group->rotation().degree(), list);
    // The inner space in which the members' places count. Their anchors are written unscaled, so a
    // reader needs this rectangle beside the group's anchor to find them on the page.
    const QRectF space(group->childOffset(), group->childExtents());
    KAttributes *inner = m_out.appendNewAttributes();
    inner->addInt(content::AnchorLeft, int(space.left())).addInt(content::AnchorTop, int(space.top()));
    inner->addInt(content::AnchorWidth, int(space.width())).addInt(content::AnchorHeight, int(space.height()));
    list.addPointer(content::ChildSpace, inner);
    m_out.attributes(list);
    // The depth has to count from the first member to the last. It is raised here and lowered in
    // the closing step, not at the end of this method, when no member has been written yet.
    ++m_depth;
    // These steps are added while another one runs. They have to run before the shapes that
    // already wait behind this group, or those would land inside it and count as its members.
    for (int i = 0; i < group->childCount(); ++i)
        m_steps.add([this, shape = group->childAt(i)] { writeShape(shape); });
    m_steps.add([this] {
        --m_depth;
        m_out.end();
    });
}

// Writes what groups, tables and single shapes have in common: identity, locks, connections, name,
// placeholder, actions, tags and kept markup. The element must be started, and the caller still
// has to hand the list over.
void KExportClient::WriteShapeAttributes(AbstractShape *shape, KAttributes &list)
{
    list.addInt(content::ShapeId, int(shape->id())).addInt(content::ShapeFlags, shapeFlags(shape));
    // Each lock is a bit of its own, and the attribute is left out when none is set.
    unsigned locks = 0;
    for (const ShapeLock lock : { LockGroup, LockSelect, LockRotate, LockAspect, LockMove, LockEditPoints, LockAdjustHandles })
        locks |= shape->testLock(lock) ? unsigned(lock) : 0;
    if (locks)
        list.addInt(content::ShapeLocks, int(locks));
    if (shape->hasStartConnection()) {
        const ConnectionInfo start = shape->startConnection();
        list.addInt(content::StartShape, int(start.shapeId)).addInt(content::StartSite, int(start.site));
    }
    if (shape->hasEndConnection()) {
        const ConnectionInfo end = shape->endConnection();
        list.addInt(content::EndShape, int(end.shapeId)).addInt(content::EndSite, int(end.site));
    }
    // Controls have their own rule for names. For others a name that somebody gave goes first, and
    // the English default stands in for the rest, so the file doesn't depend on the language of
    // the program.
    list.addString(content::ShapeName, shape->isControlShape() ? nameInOldFormats(shape) : shape->hasCustomName() ? shape->nameValue() : shape->getEnglishName());
    if (!shape->description().isEmpty())
        list.addString(content::ShapeDescription, shape->description());
    if (const VynIndividualShape *placeholder = asPlaceholder(shape))
        writePlaceholder(placeholder, list);
    tv_stdptr<IKActionSettingsImpl> actions;
    const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
    KAttributes *interactions = m_out.appendNewAttributes();
    // The list is linked only if the actions could be fetched and something was written into it.
    if (data && SUCCEEDED(data->getActionSettings(actions.put()))
        && writeInteractions(m_env, m_out, actions.get(), *interactions))
        list.addPointer(content::ActionList, interactions);
    tv_stdptr<IKTags> tags;
    if (SUCCEEDED(shape->GetTags(tags.put(), 0)) && tags)
        writeTags(m_out, tags.get(), list);
    // Old files say of a group only where it is and what it is called, and don't know diagrams. Layouts are kept as a whole.
    if (m_page->getCategory() == CategoryLayout || m_isRecolored)
        return;
    if (chart::chartOf(shape) || shape->isControlShape())
        return; // lies beside its data
    if (!shape->isGroupShape() || shape->hasSmartArt() || shape->hasFillProp() || shape->hasEffectsProp() || shape->hasScene3D()
        || !shape->title().isEmpty())
    {
        // Nothing names this object again; it works by its lifetime. It has to stand before
        // keptShape runs and ends with this block, so later exports are not affected.
        const opc::MediaApart apart(&m_env.mediaApart()); // photos are large, and somebody waits
        list.addBytes(content::KeptShape, keptShape(shape));
    }
}

/// By the numbers of old files: masters, slides and notes have each their own.
static int placeholderWriterCode(const VynIndividualShape *shape, int category)
{
    // The columns of the table below. A slide and the two kinds of notes pages have their own;
    // masters and layouts share the first.
    enum Role { OfMaster, OfSlide, OfNotes, Roles };
    const Role role = category == CategorySlide ? OfSlide : category == CategoryNotesPage || category == CategoryNotesMaster ? OfNotes : OfMaster;
    // The row is the number of the placeholder's type, so the order of rows has to follow that
    // enum. Row 1 is the body: 14 on a slide, 12 on notes, 2 on a master.
    constexpr int codes[][Roles] = {
        { 1, 13, 1 }, { 2, 14, 12 }, { 3, 15, 3 }, { 4, 16, 4 }, // title, body, title and subtitle of title slides
        { 7, 7, 7 }, { 8, 8, 8 }, { 9, 9, 9 }, { 10, 10, 10 }, // date, number, footer, header
        { 2, 19, 19 }, { 20, 20, 20 }, { 21, 21, 21 }, { 22, 22, 22 }, { 23, 23, 23 }, { 24, 24, 24 }, // what slides hold
        { 5, 11, 11 }, { 26, 26, 26 }, // the slide on its notes, a picture
    };
    // The notes master shares its column with notes pages but differs in two places. Without these
    // lines its body would get 12 and its slide image 11.
    if (category == CategoryNotesMaster && shape->placeholderType() == PlaceholderBody)
        return 6;
    if (category == CategoryNotesMaster && shape->placeholderType() == PlaceholderSlideImage)
        return 5;
    // A placeholder that states no type counts as an object, and a type beyond the table gets the
    // object's code, 19.
    const int type = shape->placeholder()->hasType() ? int(shape->placeholderType()) : int(PlaceholderObject);
    const int code = type >= 0 && type < int(std::size(codes)) ? codes[type][role] : 19;
    const bool isVertical = shape->placeholder()->direction() == DirectionVertical;
    // Only three codes have a vertical twin: 13 becomes 17, 14 becomes 18 and 19 becomes 25. Other
    // vertical placeholders keep the code they have, and so lose their direction here.
    return isVertical && code == 13 ? 17 : isVertical && code == 14 ? 18 : isVertical && code == 19 ? 25 : code;
}

void KExportClient::writePlaceholder(const VynIndividualShape *shape, KAttributes &list)
{
    const Placeholder &value = *shape->placeholder();
    list.addInt(content::PlaceholderCode, placeholderWriterCode(shape, m_page->getCategory()));
    list.addInt(content::PlaceholderSize, value.size());
    if (value.hasIndex())
        list.addInt(content::PlaceholderIndex, int(value.index()));
    // Its number tells nothing on a page further up.
    const VynIndividualShape *followed = shape->follow();
    if (followed && followed->getSlideBase() == m_page->getFollowedSlide())
        list.addInt(content::MasterShape, int(followed->id()));
}

// Takes the place in EMU, or in the units of the group around the shape, and rounds to whole
// numbers. The turn is written in 65536ths of a degree, so 90 becomes 5898240; an upright shape
// leaves it out.
void KExportClient::WriteShapeAnchor(const QRectF &place, double rotation, KAttributes &list)
{
    KAttributes *anchor = m_out.appendNewAttributes();
    anchor->addInt(content::AnchorLeft, qRound(place.left())).addInt(content::AnchorTop, qRound(place.top()));
    anchor->addInt(content::AnchorWidth, qRound(place.width())).addInt(content::AnchorHeight, qRound(place.height()));
    list.addPointer(content::Anchor, anchor);
    if (rotation != 0)
        list.addInt(content::Rotation, qRound(rotation * 65536));
}

// ---- Looks ----

/// Old formats repeat a picture in its own size from the corner of the shape on. Others that are scaled, mirrored or moved become
/// the piece that is repeated. Null: it shows as it is.
static QImage shownTile(const FillFetcher &fill, const QSizeF &size)
{
    const Fill &own = fill.getFill();
    // True when the picture is repeated unscaled, unmirrored and uncut from the upper left corner,
    // which is just what old formats do by themselves.
    const bool isInPlace = own.tileHorizontalRatio() == 1 && own.tileVerticalRatio() == 1 && own.tileFlip() == TileFlipNone
        && own.tileHorizontalOffset() == 0 && own.tileVerticalOffset() == 0 && own.tileAlignment() == AlignTopLeft
        && own.sourceRectangle() == RelativeRectangle();
    if (isInPlace && own.blip().effects().isEmpty())
        return {};
    FillArea area;
    // The brush is made for an area in twips, so its transform tells how many twips one pixel of
    // the tile covers.
    area.rect = QRectF({}, size / EmuPerTwip);
    // fillBrush wants a painter to make the brush for, but gets it as const and can't draw with
    // it. One pixel is therefore enough.
    QImage screen(1, 1, QImage::Format_ARGB32);
    const QPainter painter(&screen);
    const QBrush brush = fillBrush(&painter, fill, area);
    const QTransform place = brush.transform();
    const QImage tile = brush.textureImage();
    if (tile.isNull())
        return {};
    QImage moved(tile.size(), QImage::Format_ARGB32_Premultiplied);
    moved.fill(Qt::transparent);
    QPainter mover(&moved);
    // Old formats start at the corner of the shape, so the offset moves into the tile itself. It
    // is divided by the scale to count in pixels: 300 twips at 15 per pixel shift by 20. The brush
    // repeats, so what leaves on one side comes in on the other.
    mover.setBrushOrigin(qRound(place.dx() / place.m11()), qRound(place.dy() / place.m22()));
    mover.fillRect(moved.rect(), QBrush(tile));
    // The scale can't be told either, so the tile's resolution carries it. At 15 twips per pixel,
    // about 56693 twips per metre give 3780 dots per metre. A mirrored tile has a negative scale,
    // hence the absolute value.
    constexpr double TwipsPerMeter = EmuPerCentimeter * 100 / EmuPerTwip;
    moved.setDotsPerMeterX(qRound(TwipsPerMeter / std::abs(place.m11())));
    moved.setDotsPerMeterY(qRound(TwipsPerMeter / std::abs(place.m22())));
    return moved;
}

/// Old formats neither recolour a picture nor cut it for a fill, so they get it as it shows. Null: it shows as it is.
static QImage shownPicture(const FillFetcher &fill, const QSizeF &size)
{
    // Draws at 150 pixels per inch, but with no side beyond 2048. A shape 10 inches wide gets 1500
    // pixels, one of 20 inches gets 2048 instead of 3000.
    constexpr double PixelsPerEmu = 150 / EmuPerInch, MostPixels = 2048;
    const Fill &own = fill.getFill();
    if (!own.isStretched())
        return shownTile(fill, size);
    const RelativeRectangle none;
    // Without effects, cuts or margins the stored picture already shows what it should. The null
    // result lets the caller register it as it is, with no new encoding.
    if (own.blip().effects().isEmpty() && own.sourceRectangle() == none && own.stretchRectangle() == none)
        return {};
    // With an empty size there is no frame to lay the cut out in, and the scale below would divide
    // by it. The picture then gets its effects and nothing else.
    if (size.isEmpty())
        return recolored(own.blip().blipAtom()->image().toImage(), own.blip().effects(), fill.colorSchemeInterpreter());
    const double scale = std::min(PixelsPerEmu, MostPixels / std::max(size.width(), size.height()));
    // A very thin shape could round to no pixels at all, so each side is at least 1. The
    // transparent ground shows where the stretched picture leaves margins.
    QImage image((size * scale).toSize().expandedTo({ 1, 1 }), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainterPath whole;
    whole.addRect(image.rect());
    QPainter painter(&image);
    FillArea area;
    area.rect = image.rect();
    fillPath(&painter, whole, fill, area);
    return image;
}

void addFormats(KVynExportEnv &env, KContentWriter &out, const FillFetcher &fill, const OutlineFetcher &line,
    const EffectListFeather &effects, KAttributes &list, const QSizeF &size)
{
    // Each has colours of its own where the shape's style names them.
    const struct {
        // Reads the properties of one look at a time. Each source has just one part filled and the
        // other parts empty, so that fill, line and effects are each read with their own colour
        // scheme.
        FlatSource source;
        std::vector<uint32_t> ids;
    } looks[] = {
        { { fill.getFill(), Outline(), EffectList(), Shape3D(), fill.colorSchemeInterpreter() },
            { PropFilled, PropFillKind, PropFillColor, PropFillOpacity, PropFillBackColor, PropFillBackOpacity, PropFillAngle,
                PropFillToLeft, PropFillToTop, PropRotateFill } },
        { { Fill(), line.getCombinedOutLine(), EffectList(), Shape3D(), line.fill().colorSchemeInterpreter() },
            { PropLine, PropLineColor, PropLineOpacity, PropLineWidth, PropLineCompound, PropLineDash, PropHeadEnd, PropHeadWidth,
                PropHeadLength, PropTailEnd, PropTailWidth, PropTailLength, PropLineJoin, PropLineCap } },
        { { Fill(), Outline(), effects.effects(), Shape3D(), effects.colorSchemeInterpreter() },
            { PropShadow, PropShadowColor, PropShadowOpacity, PropShadowX, PropShadowY } },
    };
    for (const auto &look : looks) {
        for (const uint32_t id : look.ids) {
            // A property that the source doesn't state stays out of the list, so the reader's
            // default holds. The two switches for fill and line are the exception and are written
            // as 0.
            const std::optional<ZVALUE> value = look.source.read(id);
            // What isn't there must be told: old programs fill and frame all others.
            if (value || id == PropFilled || id == PropLine)
                list.addInt(id, int32_t(value.value_or(0)));
        }
    }
    const Fill &own = fill.getFill();
    // Becomes a repeated picture in the pattern's two resolved colours. This has to follow the
    // loop above, because it replaces the kind of fill that the loop may have written.
    if (own.type() == FillPattern) {
        const SchemeColorInterpreter colors = fill.colorSchemeInterpreter();
        const QImage tile = zpt::createPatternImage(own.pattern(), colors.toRgb(own.color()), colors.toRgb(own.backgroundColor()));
        list.addInt(content::FillPictureNumber, env.registerImage(tile)).replaceIntAttribute(PropFillKind, OldFillTexture);
    }
    if (own.type() == FillPicture && own.blip().blipAtom()) {
        // A null image means that the stored picture shows as it is, and its own data are
        // registered. Otherwise the drawn one goes in, together with a note whether the source was
        // a JPEG.
        const QImage shown = shownPicture(fill, size);
        list.addInt(content::FillPictureNumber, shown.isNull() ? env.registerPicture(own.blip().blipAtom())
                                                                   : env.registerImage(shown, own.blip().blipAtom()->type() == BlipJpeg));
        if (own.isStretched())
            list.replaceIntAttribute(PropFillKind, OldFillPicture);
        if (!own.hasRotateWithShape()) // old files take the opposite for granted
            list.addInt(PropRotateFill, own.rotateWithShape());
    }
    if (own.type() != FillGradient)
        return;
    // The same key is added once for each stop, so their order in the list is that of the
    // gradient. Places run in 65536ths: the middle, 0.5, becomes 32768. The colours are resolved
    // already and need no scheme.
    for (const GradientFillFetcher::Stop &stop : GradientFillFetcher(fill).stops()) {
        KAttributes *entry = out.appendNewAttributes();
        entry->addInt(PropFillColor, int32_t(ColorConverter::convert(Color::fromRgb(stop.color.rgb()), SchemeColorInterpreter()))).addInt(content::GradientPlace, qRound(stop.pos * 65536));
        list.addPointer(content::GradientStop, entry);
    }
}

static int textFlow(const AbstractTextFrame *frame)
{
    // Indexed by the number of the vertical type, so the table needs an entry for each value of
    // that enum, in its order. Several types share a flow and can't be told apart afterwards.
    constexpr int flows[] = { 0, 3, 2, 5, 1, 1, 5 };
    return flows[int(frame->verticalType())];
}

void KExportClient::writeFormats(VynIndividualShape *shape, const ToldForm &form, KAttributes &list)
{
    // The fill passes through several hands in a fixed order: that of the picture or shape, of a
    // group, the upright photo, the turned one, and last the recoloured one. Each step builds on
    // the fill and the colours that the one before left.
    FillFetcher fill = isCutToForm(shape) ? FillFetcher(m_env.colors(), shape->picture()) : shape->fillFetcher();
    const GroupShape *group = shape->isChildShape() ? shape->parentGroup() : nullptr;
    // A member may take its fill from its group, which may in turn take it from the next one
    // outward. The walk ends at the first fill that is not passed on, or at the outermost group.
    for (; group && fill.getFill().type() == FillGroup; group = group->isChildShape() ? group->parentGroup() : nullptr)
        fill = FillFetcher(m_env.colors(), group->fill());
    if (turnsItsPhoto(shape))
        fill = FillFetcher(fill.colorSchemeInterpreter(), uprightPhoto(shape));
    if (form.isTurned) {
        // Turns a copy, so that the shape in the open document keeps its fill.
        Fill turned = fill.getFill();
        form.turn(turned);
        fill = FillFetcher(fill.colorSchemeInterpreter(), turned);
    }
    OutlineFetcher line = shape->outlineFetcher();
    EffectListFeather effects = shape->effectsFetcher();
    if (m_isRecolored) {
        // Keeps the placeholder colour that the shape's style gave and changes the scheme around
        // it. Colours named by their role thus come out as on the current slide, and fixed ones
        // stay.
        const auto recolored = [this](const SchemeColorInterpreter &own) { return m_env.colors().withPhColor(own.phColor()); };
        fill = FillFetcher(recolored(fill.colorSchemeInterpreter()), fill.getFill());
        line = OutlineFetcher(recolored(line.fill().colorSchemeInterpreter()), line.getLine());
        effects = EffectListFeather(effects.effects(), recolored(effects.colorSchemeInterpreter()));
    }
    addFormats(m_env, m_out, fill, line, effects, list, shownSize(shape));
    // Text properties follow only where a text will be written. The insets come from the form and
    // not from the frame, because a turned form has its sides changed about.
    const AbstractTextFrame *frame = toldText(shape);
    if (!frame)
        return;
    list.addInt(PropInsetLeft, form.insets.left()).addInt(PropInsetTop, form.insets.top());
    list.addInt(PropInsetRight, form.insets.right()).addInt(PropInsetBottom, form.insets.bottom());
    list.addInt(PropTextWrap, frame->textWrap() == TextWrapEnum::None ? 2 : 0);
    // Anchors above 2 count as 2, and centring adds 3: an anchor of 1 that is centred becomes 4,
    // one of 3 becomes 5.
    const int anchor = std::min(int(frame->textAnchorType()), 2);
    list.addInt(PropTextAnchor, frame->textAnchorCenter() ? anchor + 3 : anchor);
    list.addInt(PropTextFlow, textFlow(frame));
    list.addInt(PropFitShape, frame->autoFit() == TextAutoFit::ShapeToText);
}

// Tells whether a connector is docked to this shape. The ends of all connectors are gathered once
// per tree and then looked up by id, instead of walking through them for each shape. Connectors
// that change while the same tree is being written are not noticed. A shape without a tree gets a
// no.
bool KExportClient::holdsLines(const AbstractShape *shape)
{
    ShapeTree *tree = shape->shapeTree();
    if (tree && tree != m_linesOf) {
        m_linesOf = tree;
        m_docks.clear();
        for (const AbstractShape *line : tree->connectors()) {
            if (line->hasStartConnection())
                m_docks.insert(line->startConnection().shapeId);
            if (line->hasEndConnection())
                m_docks.insert(line->endConnection().shapeId);
        }
    }
    return tree && m_docks.count(shape->id());
}

/// Forms that old files know by number; others, and those whose adjustments they may not know, as an outline.
void KExportClient::writeGeometry(const VynIndividualShape *shape, const ToldForm &told, KAttributes &list)
{
    const Geometry2D geometry = shape->geometryFetcher();
    // Written for both ways below. Forms with a number above OldFreeform need adjustments at most;
    // others go on to have their outline written.
    list.addInt(content::ShapeType, told.type);
    // Copies the numbers as they lie in memory, in the byte order of the machine. The sizeof
    // doesn't evaluate all[0], so an empty vector is fine and gives empty bytes.
    const auto bytesOf = [](const auto &all) {
        return QByteArray(reinterpret_cast<const char *>(all.data()), int(all.size() * sizeof all[0]));
    };
    // Other programs number the places where lines dock differently, unless the file says where they are.
    const auto writeSites = [&](const QTransform &toPath) {
        // Writes sites only for shapes that a line docks to. They are computed on the size on the
        // page and mapped by the same transform as the form, so they land on its edge.
        if (geometry.isNull() || !holdsLines(shape))
            return;
        std::vector<int32_t> sites;
        for (const ConnectionSite &site : geometry.connectionSites(shownSize(shape))) {
            const QPoint point = toPath.map(site.point).toPoint();
            sites.insert(sites.end(), { point.x(), point.y() });
        }
        list.addBytes(content::PathSites, bytesOf(sites));
    };
    // The adjustments share one key and are told apart by their order alone.
    if (told.type > OldFreeform) {
        for (const int value : told.adjustments)
            list.addInt(content::AdjustValue, value);
        constexpr double Side = 21600;
        // Others measure these in ways of their own, and number their sites as we do.
        constexpr int RoundRectangle = 2, Cube = 16, Cylinder = 22;
        const bool isAlike = told.type == RoundRectangle || told.type == Cube || told.type == Cylinder;
        // Numbered forms count in a square of 21600 units whatever their size. The middle of the
        // right side of an upright form lies at (21600, 10800). An empty size is passed over, as
        // the scale would divide by zero.
        if (!told.size.isEmpty() && !isAlike)
            writeSites(told.outline * QTransform::fromScale(Side / told.size.width(), Side / told.size.height()));
        return;
    }
    // Points are whole numbers, and in some groups a shape is only a few units long.
    constexpr double LongSide = 100000;
    // The longer side becomes 100000 units: a form of 400 by 200 gets the scale 250 and a space of
    // 100000 by 50000. A form without any length keeps the scale 1.
    const double longest = std::max(told.size.width(), told.size.height()), scale = longest > 0 ? LongSide / longest : 1;
    // A level or upright line has one side of zero. At least 1 is written, so that readers have a
    // space to scale from.
    const QSize space = (told.size * scale).toSize().expandedTo({ 1, 1 });
    // The outline's transform works first and the scale second; the other way round, its shifts
    // would not be scaled.
    const QTransform toPath = told.outline * QTransform::fromScale(scale, scale);
    constexpr uint16_t NoFill = VmlEscape | 0xA00, NoLine = VmlEscape | 0xB00;
    std::vector<int32_t> points;
    std::vector<uint16_t> commands;
    // A shape without geometry is written as a rectangle. Each item has its own fill and line
    // switches, so its commands end with one of their own.
    for (const PainterPathItem &item : (geometry.isNull() ? Geometry2D(ShapeRect) : geometry).paths(shownSize(shape))) {
        const QPainterPath path = toPath.map(item.path);
        QPoint start;
        for (int i = 0; i < path.elementCount(); ++i) {
            const QPainterPath::Element element = path.elementAt(i);
            const QPoint point = QPointF(element).toPoint();
            points.push_back(point.x());
            points.push_back(point.y());
            // Qt stores a curve as one CurveTo element and two data elements. All three add a
            // point, but only the first adds a command, which thus finds its three points in
            // order. The 1 in the command is the number of segments it covers.
            if (element.isMoveTo()) {
                commands.push_back(VmlMoveTo);
                start = point;
            } else if (element.isLineTo()) {
                commands.push_back(VmlLineTo | 1);
            } else if (element.isCurveTo()) {
                commands.push_back(VmlCurveTo | 1);
            }
            // A part of the path is closed when its last point meets its first. Rounded points are
            // compared, so tiny differences from the computation don't leave a gap. A move without
            // a line is not closed.
            const bool isLast = i + 1 == path.elementCount() || path.elementAt(i + 1).isMoveTo();
            if (isLast && !element.isMoveTo() && point == start)
                commands.push_back(VmlClose);
        }
        // These switches stand after the segments and before the end, so they hold for this item
        // and not for the next.
        if (!item.fill)
            commands.push_back(NoFill);
        if (!item.stroke)
            commands.push_back(NoLine);
        commands.push_back(VmlEnd);
    }
    list.addBytes(content::PathPoints, bytesOf(points)).addBytes(content::PathCommands, bytesOf(commands));
    writeSites(toPath);
    list.addInt(content::PathWidth, space.width()).addInt(content::PathHeight, space.height());
}

/// The letters have the fill and lines that the shape has in old files, all of them the same.
void KExportClient::writeArt(AbstractTextFrame *frame, const QSizeF &size, KAttributes &list)
{
    AbstractTextStream *const stream = frame->textstream();
    tv_stdptr<KTextFontBase> font;
    TxBeanGCPRange range;
    // The form is written before the letters are looked at. If their font can't be read, the art
    // has its form but no text or formats.
    list.addInt(content::ShapeType, oldShapeType(frame->textShapeType()));
    if (!stream || FAILED(stream->GetCurTextFont(0, font.put(), &range)) || !font)
        return;
    const SchemeColorInterpreter colors = m_env.colors();
    KAttributes *formats = m_out.appendNewAttributes();
    // All formats come from the font at the first character. Later runs with another colour, size
    // or font take on the look of the first.
    addFormats(m_env, m_out, { colors, innerOf<DlFill>(font->GetPropA(Chp::TextColor, nullptr)) },
        { colors, innerOf<DlOutline>(font->GetPropA(Chp::Outline, nullptr)) }, { innerOf<DlEffectList>(font->GetPropA(Chp::Effects, nullptr)), colors },
        *formats, size);
    list.addPointer(content::Formats, formats);
    FlatFormat look = flatRun(*font, m_env, 1);
    TxFontFamilyName family;
    KAttributes *text = m_out.appendNewAttributes();
    // Leaves off the last character of the stream, so that it isn't drawn as a letter.
    text->addString(content::Name, shownLetters(stream->text(0, stream->GetLength() - 1), *font));
    // The run holds the font's number in the table, not its name. Without a table, or when the
    // number isn't found, the name is left out and the reader chooses.
    if (m_env.fonts() && SUCCEEDED(m_env.fonts()->GetAt(look[content::LatinFont], &family)))
        text->addString(content::ArtFont, family.name());
    for (const uint32_t id : { content::FontSize, content::IsBold, content::IsItalic })
        text->addInt(id, look[id]);
    list.addPointer(content::ArtText, text);
}

void KExportClient::writePicture(AbstractShape *shape, KAttributes &list)
{
    // The type is written even without data, so that an empty picture frame stays a picture.
    list.addInt(content::ShapeType, OldPicture);
    IKBlipAtom *picture = shape->picID();
    if (!picture)
        return;
    list.addInt(content::PictureNumber, m_env.registerPicture(picture));
    const RelativeRectangle crop = shape->picture().sourceRectangle();
    const std::pair<uint32_t, double> sides[] = { { PropCropLeft, crop.left }, { PropCropTop, crop.top },
        { PropCropRight, crop.right }, { PropCropBottom, crop.bottom } };
    // The cuts are parts of the picture's size in 65536ths: a quarter becomes 16384. Sides that
    // aren't cut are left out.
    for (const auto &[id, part] : sides) {
        if (part != 0)
            list.addInt(id, qRound(part * 65536));
    }
}

/// Old files name the files that they need by their path.
static QString mediaPath(const QString &link)
{
    // A link that isn't a local file gives an empty path and is passed on as it stands. One that
    // ends in NULL stands for no file and gives an empty name.
    QString path = QUrl(link).toLocalFile();
    if (path.midRef(2, 1) == QLatin1String(":")) // "/C:/film.avi"
        path.remove(0, 1);
    return link.endsWith(QLatin1String("NULL")) ? QString() : path.isEmpty() ? link : path;
}

void KExportClient::writeShapeMedia(AbstractShape *shape, KAttributes &list)
{
    IKExObjAtom *medium = shape->media();
    const bool isWhole = medium && mediaCutOf(medium).isWhole();
    // A cut medium goes out only as a sound that has been cut already. Without a medium both
    // values are empty, so the return below also covers that, and medium can be used after it.
    const zbase::ByteSourcePtr cut = medium && !isWhole ? soundForOldPrograms(medium) : nullptr;
    if (!isWhole && !cut) // the whole would be wrong
        return;
    KAttributes *entry = m_out.appendNewAttributes();
    entry->addInt(content::Kind, shape->mediaType());
    // Embedded data are registered and named by number; a linked medium is named by its path.
    if (medium->data())
        entry->addInt(content::MediaIndex, cut ? m_env.registerSound(cut, medium->text(MediaName)) : m_env.registerMedia(medium));
    else
        entry->addString(content::FilePath, mediaPath(medium->text(MediaLink)));
    for (const auto &[property, id] : { std::pair { MediaLoop, content::MediaLoops }, { MediaRewind, content::MediaRewinds } }) {
        ZVALUE value = 0;
        // A property that the medium doesn't have is left out rather than written as off.
        if (SUCCEEDED(medium->GetProperty(property, &value)))
            entry->addBool(id, value);
    }
    list.addPointer(content::MediaDescription, entry);
}

/// The file behind the picture, for programs that open it. Behind a chart there are its data, and what it is itself.
void KExportClient::writeShapeOleObject(AbstractShape *shape, KAttributes &list)
{
    // The program that a chart is stored for. Objects and controls put their own in its place.
    QString program = QStringLiteral("Excel.Sheet.12");
    QByteArray storage;
    bool isIcon = false;
    if (const auto *chart = chart::chartOf(shape)) {
        const auto data = chart->workbook(); // which may lie elsewhere
        // Without a workbook, one is made from a copy of the chart as it shows, so that the chart
        // in the document isn't touched. The shape's markup is stored in the same object, which is
        // why WriteShapeAttributes leaves it out for charts.
        storage = storedObject((data ? *data : chart::makeWorkbook(*chart->shown().clone())).write(), program,
            withThemeInCharts(keptShape(shape), shape->themeAgent())); // others drop the scheme of the deck
    } else if (KVynOleCoreObject::isObject(shape)) {
        const KVynOleCoreObject object(shape);
        program = object.progId();
        storage = m_env.storageOf(object);
        isIcon = object.isIcon();
    } else if (shape->isControlShape()) {
        const ControlContent control = contentOfControl(shape);
        program = control.program;
        storage = control.storage;
    }
    // Shapes that are no chart, object or control end here too, as do those whose data couldn't be
    // stored, so an object is written only with its bytes.
    if (storage.isEmpty())
        return;
    KAttributes *entry = m_out.appendNewAttributes();
    if (shape->isControlShape())
        entry->addString(content::ControlClass, program);
    entry->addString(content::ObjectProgram, program).addBool(content::ObjectIsIcon, isIcon).addBytes(content::Bytes, storage);
    list.addPointer(content::ObjectDescription, entry);
}

// Writes nothing for a frame without a stream. The text's type chooses among the styles of the
// environment; table cells don't come through here, as they need empty styles.
void KExportClient::WriteShapeText(AbstractTextFrame *frame, int type)
{
    if (frame->textstream())
        KTextSourImpl(m_env, frame, type, m_env.textStyles()).Translate(m_out);
}

// ---- Tables ----

/// Cells and lines as old programs draw them, with all that the table's style says.
void KExportClient::WriteTable(objtable::TableGraphic *table, const QRectF &place)
{
    const objtable::TableProperties looks(table);
    IThemeAgent *theme = m_env.theme();
    const auto colors = [theme](const StyleMatrixReference *reference) {
        // With a reference, its colour takes the place of the placeholder colour in the theme's
        // fill or line; without one the plain scheme holds.
        const SchemeColorInterpreter plain = theme->colorInterpreter();
        return reference ? plain.withPhColor(reference->color()) : plain;
    };
    // Rows grow with their texts, also on slides that nobody has looked at.
    table->ensureLayout();
    // If there are still no rows after the layout, the visual is asked for its rectangle. The
    // result is dropped; the call is there for the layout work, as the positions are read right
    // after it.
    if (AbstractVisual *visual = table->rowPositions().empty() ? table->getVisual(m_env.context()) : nullptr)
        visual->rect();
    // Positions count in twips from the corner of the table and hold one more entry than there are
    // rows or columns, the last being the far edge. They have to be read after the layout above.
    const std::vector<int> &rows = table->rowPositions(), &columns = table->columnPositions();
    if (rows.empty() || columns.empty())
        return;
    // In a table that runs from right to left, left can be the larger number. From 3000 to 1000
    // gives a left edge of 1000 and a width of 2000, both made into EMU.
    const auto anchorOf = [&](double left, double top, double right, double bottom) {
        KAttributes *anchor = m_out.appendNewAttributes();
        anchor->addInt(content::AnchorLeft, qRound(place.left() + std::min(left, right) * EmuPerTwip));
        anchor->addInt(content::AnchorTop, qRound(place.top() + top * EmuPerTwip));
        anchor->addInt(content::AnchorWidth, qRound(std::abs(right - left) * EmuPerTwip));
        anchor->addInt(content::AnchorHeight, qRound((bottom - top) * EmuPerTwip));
        return anchor;
    };
    const auto writeLine = [&](objtable::CellPart part, int row, int column, double x1, double y1, double x2, double y2, int flags = 0) {
        objtable::LineProp line;
        // Lines that the style doesn't give, or that don't show, are left out altogether instead
        // of being written as invisible.
        if (!looks.line(part, row, column, line))
            return;
        const bool isReference = line.isReference();
        const OutlineFetcher shown(colors(isReference ? &line.reference : nullptr),
            isReference ? theme->lineAt(int(line.reference.index())) : line.outline);
        if (!shown.isVisible())
            return;
        KAttributes list;
        KAttributes *formats = m_out.appendNewAttributes();
        addFormats(m_env, m_out, shown.fill(), shown, {}, *formats);
        list.addInt(content::ShapeFlags, flags).addPointer(content::Anchor, anchorOf(x1, y1, x2, y2)).addPointer(content::Formats, formats);
        m_out.element(content::TableLine, list);
    };
    const FlatTextStyles unstyled; // some programs take their own table style for what cells don't say
    m_out.start(content::Table);
    // Each row position is added under the same key, the outer edges included, so their order
    // tells the rows.
    KAttributes grid;
    for (const int row : rows)
        grid.addInt(content::GridLine, qRound(row * EmuPerTwip));
    m_out.attributes(grid);
    for (int row = 0; row < table->getRowCount(); ++row) {
        // Once the writer has failed, no further cells are built. The elements are still ended, so
        // starts and ends stay paired.
        for (int column = 0; column < table->getColCount() && m_out.isOk(); ++column) {
            const KObjTableCellRange area = table->area(row, column);
            // Every cell of a merged area gives the same area, and only its first cell writes it.
            // The end is exclusive: a cell over rows 1 and 2 has the end 3 and reaches down to
            // rows[3].
            if (area.firstRow != row || area.firstCol != column)
                continue;
            const double first = table->shownX(columns[size_t(area.firstCol)]), end = table->shownX(columns[size_t(area.endCol)]);
            const double left = std::min(first, end), right = std::max(first, end);
            const double top = rows[size_t(area.firstRow)], bottom = rows[size_t(area.endRow)];
            const objtable::TableProperties::Fill fill = looks.fill(row, column);
            // A fill set on the cell itself goes before the style's reference, and a reference
            // with the number 0 names no fill of the theme.
            const bool isReference = fill.own.isNull() && fill.reference.index();
            const FillFetcher shown(colors(isReference ? &fill.reference : nullptr),
                isReference ? theme->fillAt(int(fill.reference.index())) : fill.own);
            AbstractTextFrame *frame = table->cellAt(row, column)->textFrame();
            m_out.start(content::TableCell);
            KAttributes list;
            KAttributes *formats = m_out.appendNewAttributes();
            addFormats(m_env, m_out, shown, {}, {}, *formats);
            if (frame) {
                // The insets and anchor belong to the formats and not to the text, so an empty
                // cell keeps them too.
                formats->addInt(PropInsetLeft, frame->textInsetLeft()).addInt(PropInsetTop, frame->textInsetTop());
                formats->addInt(PropInsetRight, frame->textInsetRight()).addInt(PropInsetBottom, frame->textInsetBottom());
                formats->addInt(PropTextAnchor, std::min(int(frame->textAnchorType()), 2)).addInt(PropTextFlow, textFlow(frame));
            }
            list.addPointer(content::Anchor, anchorOf(left, top, right, bottom)).addPointer(content::Formats, formats);
            m_out.attributes(list);
            if (frame && frame->textstream())
                KTextSourImpl(m_env, frame, TextTypeOther, unstyled).Translate(m_out);
            m_out.end();
        }
    }
    // Each border once: of two neighbours the first tells the one between them.
    for (int row = 0; row < table->getRowCount(); ++row) {
        for (int column = 0; column < table->getColCount() && m_out.isOk(); ++column) {
            const double left = table->shownX(columns[size_t(column)]), right = table->shownX(columns[size_t(column) + 1]);
            const double top = rows[size_t(row)], bottom = rows[size_t(row) + 1];
            const KObjTableCellRange area = table->area(row, column);
            // Diagonals cross the whole merged area and are written once, from its first cell.
            // Both have the same box; the flag mirrors the second one.
            if (area.firstRow == row && area.firstCol == column) {
                const double end = table->shownX(columns[size_t(area.endCol)]), foot = rows[size_t(area.endRow)];
                writeLine(objtable::DownDiagonal, row, column, left, top, end, foot);
                writeLine(objtable::UpDiagonal, row, column, left, top, end, foot, content::FlippedDown);
            }
            // Only the first row writes a top line and only the first column a left one.
            // Everywhere else the neighbour above or before has written that border as its bottom
            // or right line.
            if (!row)
                writeLine(objtable::TopLine, row, column, left, top, right, top);
            if (!column)
                writeLine(objtable::LeftLine, row, column, left, top, left, bottom);
            // Skips borders inside merged areas. With rows 1 and 2 merged the end is 3: row 1
            // compares it with 2 and writes nothing, row 2 compares it with 3 and writes the lower
            // edge. Columns work the same way below.
            if (area.endRow == row + 1)
                writeLine(objtable::BottomLine, row, column, left, bottom, right, bottom);
            if (area.endCol == column + 1)
                writeLine(objtable::RightLine, row, column, right, top, right, bottom);
        }
    }
    m_out.end();
}
