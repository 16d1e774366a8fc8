/*
 * Writes the shapes of a drawing as PresentationML markup. writeShape is the way in for a shape:
 * it reuses markup kept from a file while that still fits, else wraps two forms in
 * mc:AlternateContent, one for programs that know less, or writes a single form with writeOwn.
 * writeOwn picks the element, and groups come back to writeShape for their children. On the way
 * the WriteContext carries state that is lent and must be given back: the raw parts of the current
 * shape, the flag for the plain form, and the effects of groups around it. Digests of the markup,
 * kept together in a StandIn, tell whether a shape or diagram has changed since its markup was
 * kept.
 */
#include "core/base/budget.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/svg.h"
#include "core/layer/context.h"
#include "core/markup/dml_names.h"
#include "core/markup/element.h"
#include "core/markup/graphic_data.h"
#include "core/markup/ink_markup.h"
#include "core/markup/kept_apart.h"
#include "core/markup/shape_markup.h"
#include "core/markup/shape_look.h"
#include "core/markup/slide_ways.h"
#include "core/store/raw_parts.h"
#include "core/text/font_table.h"
#include "core/text/math_face.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"

#include <QCryptographicHash>
#include <QHash>
#include <QPainterPath>
#include <QScopeGuard>
#include <QSet>

#include <cmath>
#include <functional>
#include <initializer_list>
#include <optional>
#include <utility>

namespace dml {

using namespace drawing;
using xml::Element;

namespace {

/// The elements of a kind of shape.
struct Elements {
    const char *shape, *nonVisual, *own, *locks;
    // A mask over ShapeLock; writeLocks passes over flags of the shape that lie outside it, since
    // the locks element of that kind has no attribute for them.
    unsigned allowedLocks;
    const char *ownLock; ///< that no other kind has
};
constexpr unsigned kAllLocks = 0x3FF;
constexpr unsigned kFrameLocks = LockGroup | LockSelect | LockAspect | LockMove | LockResize;
// Kinds are told apart by address, as in `&elements == &kShape`, so hand these constants on by
// reference. A copy would compare as no kind at all and lose txBox, connections and text.
constexpr Elements kShape { "p:sp", "p:nvSpPr", "p:cNvSpPr", "a:spLocks", kAllLocks, "noTextEdit" };
constexpr Elements kPicture { "p:pic", "p:nvPicPr", "p:cNvPicPr", "a:picLocks", kAllLocks, "noCrop" };
constexpr Elements kConnector { "p:cxnSp", "p:nvCxnSpPr", "p:cNvCxnSpPr", "a:cxnSpLocks", kAllLocks, "" };
constexpr Elements kFrame { "p:graphicFrame", "p:nvGraphicFramePr", "p:cNvGraphicFramePr", "a:graphicFrameLocks",
    kFrameLocks, "noDrilldown" };
constexpr Elements kGroup { "p:grpSp", "p:nvGrpSpPr", "p:cNvGrpSpPr", "a:grpSpLocks", kFrameLocks | LockRotate, "noUngrp" };

void writeLocks(WriteContext &c, const Elements &elements, const AbstractShape *shape)
{
    // Names are gathered first because an element without attributes should not be written; the
    // tag is started once at least one lock is known.
    std::vector<QByteArray> names;
    for (const auto &[name, lock] : kLocks) {
        if (lock & elements.allowedLocks && shape->testLock(ShapeLock(lock)))
            names.emplace_back(name);
    }
    // The lock that belongs to one kind has no flag in the model. It survives as a raw part with
    // the owner "locks", whose name is the attribute's.
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (part.owner == QLatin1String("locks") && part.name == QLatin1String(elements.ownLock))
            names.push_back(part.name.toLatin1());
    }
    if (names.empty())
        return;
    c.xml.empty(elements.locks);
    for (const QByteArray &name : names)
        c.xml.attribute(name.constData(), true);
}

void writeConnection(WriteContext &c, const char *name, const ConnectionInfo &connection)
{
    c.xml.empty(name).attribute("id", int64_t(connection.shapeId)).attribute("idx", connection.site);
}

void writeNames(xml::Writer &out, AbstractShape *shape, bool isHidden)
{
    // An id of 0 goes out as 1, so what is written is at least 1.
    out.attribute("id", int64_t(std::max(shape->id(), 1u)));
    // The root has no name; for all others one is made where none was given, the same in every language.
    const QString name = shape->nameValue();
    out.attribute("name", shape->ownLayer() ? QString() : name.isEmpty() ? shape->getEnglishName() : name);
    // Null and empty differ here: an empty description that isn't null is still written as an
    // empty attribute.
    if (!shape->description().isNull())
        out.attribute("descr", shape->description());
    if (shape->hasTitle())
        out.attribute("title", shape->title());
    if (isHidden)
        out.attribute("hidden", true);
}

/// LibreOffice shows hidden connectors, diagrams and places of the layout, and forgets that pictures and groups are hidden.
/// All of them lie there as ordinary shapes, each hidden by itself.
bool isPlainAndHidden(const WriteContext &c, const AbstractShape *shape)
{
    // Outside the plain form, and for shapes with media, the loop below doesn't run and the answer
    // is false.
    const AbstractShape *hidden = c.isPlain && !shape->hasMedia() ? shape : nullptr;
    // Climbs from the shape through its groups and stops at the first hidden one. A visible shape
    // two groups below a hidden one therefore counts as hidden; running out of parents leaves
    // null, which is false.
    while (hidden && !hidden->isHidden())
        hidden = hidden->parentGroup();
    return hidden;
}

/// Where clicks lead, and what others keep beside the names.
void writeLinks(WriteContext &c, AbstractShape *shape)
{
    if (c.host)
        c.host->writeActions(c, shape, nullptr);
    writeKept(c, "cNvPr");
}

void writeApplicationProperties(WriteContext &c, AbstractShape *shape)
{
    // The host comes first, then what was kept, then an empty element. Something must stand here
    // in each case, since changedForm expects three children in the non-visual element.
    if (c.host)
        c.host->writeApplicationProperties(c, shape);
    else if (c.raw && c.raw->find(QStringLiteral("nvPr"), QStringLiteral("nvPr")))
        writeKept(c, "nvPr");
    else
        c.xml.empty("p:nvPr");
}

void writeNonVisual(WriteContext &c, const Elements &elements, AbstractShape *shape)
{
    xml::Writer &out = c.xml;
    out.start(elements.nonVisual);
    out.start("p:cNvPr");
    // A child of a hidden group gets the attribute itself, though its own flag isn't set, because
    // the group can't be relied on to hide it.
    const bool isLoosened = isPlainAndHidden(c, shape);
    writeNames(out, shape, isLoosened || shape->isHidden());
    writeLinks(c, shape);
    out.end();

    // Second of the three children, after the names and before p:nvPr. changedForm finds this
    // element by its position, as children[1], to set the aspect lock.
    out.start(elements.own);
    if (&elements == &kShape && shape->isTextBox())
        out.attribute("txBox", true);
    if (&elements == &kPicture && !shape->preferRelativeResize())
        out.attribute("preferRelativeResize", false);
    writeLocks(c, elements, shape);
    const bool canDock = &elements == &kConnector; // with text it is written as a plain shape
    if (canDock && shape->hasStartConnection())
        writeConnection(c, "a:stCxn", shape->startConnection());
    if (canDock && shape->hasEndConnection())
        writeConnection(c, "a:endCxn", shape->endConnection());
    // The key is the same for each kind of shape and doesn't follow `elements.own`.
    writeKept(c, "cNvSpPr");
    out.end();

    // Loosened shapes get no properties of the host, so they no longer follow a place in the
    // layout. makePlain gives them a place of their own to make up for it.
    if (isLoosened)
        out.empty("p:nvPr");
    else
        writeApplicationProperties(c, shape);
    out.end();
}

/// Without groups around it.
Transform2D looseTransform(const AbstractShape *shape)
{
    Transform2D transform = *shape->transform2D();
    // Goes from the innermost group outwards. The order matters, as each step takes the transform
    // from a group's child space into the space around that group, which is the child space of the
    // next.
    for (const GroupShape *group = shape->parentGroup(); group; group = group->parentGroup())
        transform = placeOutside(*group, transform);
    return transform;
}

ShapeLook lookOf(const WriteContext &c, AbstractShape *shape)
{
    const ShapeData &data = shape->data();
    ShapeLook look;
    look.transform = data.transform;
    look.geometry = data.geometry;
    look.fill = data.fill;
    look.outline = data.outline;
    look.effects = data.effects;
    look.scene3D = data.scene3D;
    look.shape3D = data.shape3D;
    // The automatic mode is left unset in the look instead of being passed on.
    if (data.blackWhiteMode != BlackWhiteAuto)
        look.blackWhiteMode = data.blackWhiteMode;
    if (shape->isGroupShape()) {
        const auto *group = static_cast<const GroupShape *>(shape);
        // The space in which the children give their places; looseTransform and frameDigest deal
        // with the same mapping between child space and the group's own extents.
        look.childSpace = QRectF(group->childOffset(), group->childExtents());
    }
    // A shape written without its groups can't refer to them: its place is worked out for the
    // outside, and a fill that means the group's is replaced by the one it resolves to.
    if (c.loose == shape && shape->parentGroup()) {
        look.transform = looseTransform(shape);
        if (look.fill.type() == FillGroup)
            look.fill = Imp_Helper::GetFillFormatImp(shape)->_getFill(shape);
    }
    return look;
}

bool isSeen(const Fill &fill)
{
    // Null means that nothing was set, FillNone that it was set to nothing; neither paints.
    return !fill.isNull() && fill.type() != FillNone;
}

/// LibreOffice turns only pictures with their form, and neither with their group nor when they are mirrored, too.
bool isPhotoLeftUpright(const AbstractShape *shape)
{
    if (!turnsItsPhoto(shape) || shape->isPlaceholder() || shape->hasMedia())
        return false;
    // The remainder is 0 at 0, 180 and 360 degrees, so a half turn doesn't count as turned; 30, 90
    // or -90 do.
    const bool isTurned = std::fmod(shape->rotation().degree(), 180) != 0;
    // Other shapes with a photo count at once, and pictures do within a group. A picture outside
    // groups counts when it is both turned and mirrored along one axis: 30 degrees with a
    // horizontal flip does, 30 degrees with both flips doesn't.
    return !shape->isPicture() || shape->parentGroup() || (isTurned && shape->horizontalFlipped() != shape->verticalFlipped());
}

/// Some programs show no groups with effects, and take the line and effects of bent letters from their shape.
bool hasPlainLook(AbstractShape *shape)
{
    // Kinds whose hidden state gets lost need a second form. These tests come before that for
    // groups, so a hidden diagram also gets one although the next step would refuse it.
    if (shape->isHidden() && !shape->hasMedia() && (shape->isConnector() || shape->isPlaceholder() || shape->isGroupShape() || shape->hasPictureProp()))
        return true;
    // Groups are settled here: neither a photo nor letters of their children are looked at, since
    // writeShape asks each child again.
    if (shape->isGroupShape())
        return !shape->hasSmartArt() && shape->data().effects.hasVisibleEffect();
    if (isPhotoLeftUpright(shape) || hasPhotoLetters(shape))
        return true;
    const auto letters = shape->hasTextFrame() ? bentLetters(shape->textFrame()) : nullptr;
    // Bent letters need no second form when they are plain all round: a solid fill, no outline, no
    // effects, and no line on the shape that could be taken for theirs.
    return letters && (letters->GetTextFill().type() != FillSolid || isSeen(letters->GetTextOutline().fill())
        || letters->GetTextEffects().hasVisibleEffect() || isSeen(shape->outline().fill()));
}

/// For what must have a place of its own, also when it follows a placeholder.
void setPlace(const AbstractShape *shape, ShapeLook &look)
{
    const QRectF place = placeOf(*shape);
    // Offset and extents are replaced; whatever else the transform in the look holds is not
    // touched here.
    look.transform.setOffset(place.topLeft());
    look.transform.setExtents(place.size());
}

void makePlain(const WriteContext &c, AbstractShape *shape, ShapeLook &look)
{
    // writeNonVisual leaves p:nvPr empty for these shapes, so there is no placeholder left from
    // which a place could come.
    if (isPlainAndHidden(c, shape))
        setPlace(shape, look);
    if (const auto letters = shape->hasTextFrame() ? bentLetters(shape->textFrame()) : nullptr) {
        // In the plain form the shape carries the line and effects of its letters, because
        // programs that read it take them from there. The shape's own line and effects give way.
        look.outline = letters->GetTextOutline();
        // Said outright: with no line given, the style that writeOwn writes afterwards could
        // supply one.
        if (!isSeen(look.outline.fill()))
            look.outline.setFill(Fill::No);
        look.effects = letters->GetTextEffects();
    }
    // Effects that writeGroup took from a group land on the shapes within, unless a shape has
    // visible ones itself.
    if (c.groupEffects && !look.effects.hasVisibleEffect())
        look.effects = *c.groupEffects;
}

void writeGroup(WriteContext &c, const char *name, GroupShape *group)
{
    c.xml.start(name);
    writeNonVisual(c, kGroup, group);
    ShapeLook look = lookOf(c, group);
    // Groups have neither form nor line.
    look.geometry = {};
    look.outline = {};
    look.shape3D = {};
    // groupEffects points to the local `own` while the children are written, so the outer pointer
    // must be put back before this method returns.
    const EffectList *const outer = c.groupEffects;
    // In the plain form the effects are taken out of the group's look and kept in `own`; otherwise
    // the look keeps them and `own` is just a copy.
    const EffectList own = std::exchange(look.effects, c.isPlain ? EffectList() : look.effects);
    // A nested group without visible effects leaves the pointer alone, so its children still get
    // those of the outer group. One with its own replaces them for its children, and both don't
    // add up.
    if (c.isPlain && own.hasVisibleEffect())
        c.groupEffects = &own;
    writeShapeLook(c, "p:grpSpPr", look);
    for (int i = 0; i < group->childCount(); ++i) {
        // Controls of a page have a list of their own. In a group nothing is left of them but their pictures.
        if (!group->ownLayer() || !group->childAt(i)->isControlShape())
            writeShape(c, group->childAt(i));
        Budget::rest(); // also whoever reads writes each page once, to tell later whether it has changed
    }
    c.groupEffects = outer;
    writeKept(c, "grpSp");
    c.xml.end();
}

/// Frames whose content can't be written are the picture that is seen of them.
bool writeFrame(WriteContext &c, AbstractShape *frame)
{
    // Without this the closing of the tag would count as part of the frame, and takeBack would cut
    // it off together with the frame.
    c.xml.raw({}); // ends the tag around it
    const int begin = c.xml.size();
    c.xml.start(kFrame.shape);
    writeNonVisual(c, kFrame, frame);
    ShapeLook look;
    look.transform = *frame->transform2D();
    // Overwrites the offset and extents of the shape's transform with its effective place, for
    // frames that follow a placeholder. The loose transform below then replaces the whole of it.
    setPlace(frame, look);
    if (c.loose == frame && frame->parentGroup())
        look.transform = looseTransform(frame);
    writeTransform(c, "p:xfrm", look);
    c.xml.start("a:graphic");
    // Whether the content can be written shows only after the frame has been started, so all of it
    // is finished and then cut off again if need be. On false, writeOwn goes on with another
    // element as if nothing had happened.
    const bool isWritten = writeGraphicData(c, frame);
    c.xml.end();
    writeKept(c, "graphicFrame");
    c.xml.end();
    if (!isWritten)
        c.xml.takeBack(begin);
    return isWritten;
}

/// Programs that know no equations get another form of shapes and tables with some.
bool hasMath(const AbstractModel *model)
{
    // A text frame ends the descent: its spans decide, and its own children aren't searched.
    if (const auto *frame = dynamic_cast<const AbstractTextFrame *>(model)) {
        const auto *stream = dynamic_cast<const KTextStreamBase *>(frame->textstream());
        return stream && std::any_of(stream->data().spans.begin(), stream->data().spans.end(), [](const TxSpan &span) {
            // Looks at the value set on the span itself; a span without properties, or with a
            // value of zero, is no equation.
            const ZVALUE *value = span.chp ? span.chp->ownValue(Chp::Math) : nullptr;
            return value && *value;
        });
    }
    // Goes down through all kinds of children, which is how the cells of a table are reached.
    for (int i = 0; i < model->getChildCount(); ++i) {
        if (hasMath(model->getChild(i)))
            return true;
    }
    return false;
}

/// Nothing else is seen of the shape.
bool isEquation(const AbstractShape *shape)
{
    // Shapes that aren't text boxes, or that paint a fill or a line, would lose something if just
    // the equation were shown.
    if (!shape->isTextBox() || isSeen(shape->fill()) || isSeen(shape->outline().fill()))
        return false;
    const AbstractTextFrame *frame = shape->textFrame();
    const IKOMathTextFace *maths = frame ? frame->mathFace() : nullptr;
    TxBeanGCPRange equation;
    // The range found at 0 has to end one short of the length of the text: with a length of 12 it
    // must end at 11. An equation followed by a word ends earlier and fails.
    return maths && maths->mathRangeAt(0, &equation) && equation.end() == frame->textstream()->GetLength() - 1;
}

/// The shapes of a diagram that nobody touched stand for the diagram. Old ones lie in a drawing that the page may lack.
bool isUnchangedDiagram(const WriteContext &c, AbstractShape *shape)
{
    // Matters just for a shape that is written loose, away from its page. Then a diagram that
    // refers to an old drawing is treated as changed, so that its shapes are written instead.
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (c.loose && part.owner == QLatin1String("graphicData") && part.bytes->read().contains("legacyDrawing "))
            return false;
    }
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        // The part keeps the digest of the size as its content type and that of the shapes as its
        // name. The size is compared first since it is cheap, while contentDigest writes every
        // child as markup. The casts need a group, which writeOwn checks before it calls.
        if (part.owner == QLatin1String("diagram"))
            return part.contentType == frameDigest(static_cast<GroupShape *>(shape))
                && part.name == contentDigest(static_cast<GroupShape *>(shape));
    }
    return false;
}

DiagramUpdater &diagramUpdater()
{
    // One for the whole program, made at first use; it holds nothing until setDiagramUpdater is
    // called, and writeOwn tests for that.
    static DiagramUpdater updater;
    return updater;
}

/// Its part knows no colours of themes.
ink::Ink writtenInk(const AbstractShape *shape)
{
    // Works on a copy, so the shape keeps its theme colour. inkDigest and addInkLines ask for the
    // colour without a scheme and therefore need ink that came through here.
    ink::Ink ink = shape->ink();
    ink.setColor(Color::fromQColor(ink.color().toRgb(shape->colorScheme())));
    return ink;
}

/// For programs that know no ink.
void addInkLines(const ink::Ink &ink, ShapeLook &look)
{
    QPainterPath path;
    for (const ink::Trace &trace : ink.traces()) {
        QPolygonF line;
        for (const ink::InkPoint &point : trace)
            line.append(point.pos);
        // A single point makes no line, so it is doubled: a tap of the pen becomes a line from the
        // point to itself, and stays as a dot.
        if (line.size() == 1)
            line.append(line.first());
        path.addPolygon(line);
    }
    Path2D lines;
    // The path is as large as the extents of the ink, so the points can go in with the numbers
    // they have.
    lines.setWidth(ink.extents().width());
    lines.setHeight(ink.extents().height());
    lines.setFillMode(PathFillNone);
    lines.addPainterPath(path);
    auto geometry = std::make_unique<CustomGeometry2D>();
    geometry->addPath(std::move(lines));
    look.geometry = Geometry2D(std::move(geometry));
    look.fill = Fill(FillNone);
    QColor color = ink.color().toRgb();
    // The number from getTransparency goes in as alpha, where 1 is opaque. A highlighter gets half
    // instead, so that what lies below it shows through.
    color.setAlphaF(ink.isHighlighter() ? 0.5 : ink.getTransparency());
    look.outline.setWidth(ink.getLineWidthBy(ink::Emu));
    look.outline.setFill(Fill(Color::fromQColor(color)));
}

/// Equal as long as the ink is. Its markup would take a gigabyte where others drew for hours.
QByteArray inkDigest(const ink::Ink &ink)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    // Hashes the bytes of the numbers in memory, not their text, so the smallest difference in a
    // coordinate gives another digest.
    const auto add = [&hash](std::initializer_list<double> numbers) { hash.addData(reinterpret_cast<const char *>(numbers.begin()), int(sizeof(double) * numbers.size())); };
    add({ double(ink.color().toRgb().rgba()), ink.getLineWidthBy(ink::Emu), ink.getTransparency(), double(ink.isHighlighter()), ink.extents().width(), ink.extents().height() });
    for (const ink::Trace &trace : ink.traces()) {
        // The count goes before the points so that the same points split otherwise differ: strokes
        // of 2 and 3 points don't give the digest of strokes of 3 and 2.
        add({ double(trace.size()) });
        for (const ink::InkPoint &point : trace)
            add({ point.pos.x(), point.pos.y(), point.pressure });
    }
    return hash.result().toHex();
}

/// The lines themselves lie in a part of their own.
void writeInkPart(WriteContext &c, AbstractShape *shape)
{
    // Needs a package, which writeShape checks. The part is added at once and isn't taken back, so
    // call this when the form is sure to be written.
    const QString part = c.package->freeName(QStringLiteral("ppt/ink/ink%1.xml"));
    c.package->add(part, InkType, writeInk(writtenInk(shape)));
    c.xml.start("p:contentPart").attribute("ink:bwMode", "auto").attribute("r:id", c.relate("customXml", part));
    c.xml.start("ink:nvContentPartPr");
    c.xml.start("ink:cNvPr");
    writeNames(c.xml, shape, shape->isHidden());
    if (c.host)
        c.host->writeActions(c, shape, nullptr);
    c.xml.end();
    c.xml.empty("ink:cNvContentPartPr");
    c.xml.empty("ink:nvPr");
    c.xml.end();
    // The place is all that the page says about the look of the strokes; colour and width travel
    // with the part.
    writeTransform(c, "ink:xfrm", lookOf(c, shape));
    c.xml.end();
}

// Writes the shape as a picture of itself, made by the host. Its look is reduced to the place and
// a rectangle, since fill, line and effects have no place beside the drawn picture.
void writeDrawn(WriteContext &c, AbstractShape *shape, const Fill &picture)
{
    c.xml.start(kPicture.shape);
    writeNonVisual(c, kPicture, shape);
    writePictureFill(c, "p:blipFill", picture);
    ShapeLook look;
    look.transform = lookOf(c, shape).transform;
    look.geometry = Geometry2D(ShapeRect);
    writeShapeLook(c, "p:spPr", look);
    c.xml.end();
}

void writeOwn(WriteContext &c, AbstractShape *shape)
{
    // The ways of writing are tried from the most particular to the most general: a drawn picture,
    // a group, a frame, then an ordinary shape. Each one that succeeds returns, and those that
    // fail must leave no markup behind.
    const bool isLoosened = isPlainAndHidden(c, shape);
    Fill drawn;
    // Letters filled with a photo are drawn for the plain form. Without a host, or with one that
    // draws nothing, the cast gives null and the shape is written as usual.
    auto *drawer = c.isPlain && !isLoosened && hasPhotoLetters(shape) ? dynamic_cast<PictureDrawer *>(c.host) : nullptr;
    if (drawer && drawer->drawPicture(shape, drawn)) {
        writeDrawn(c, shape, drawn);
        return;
    }
    // An unchanged diagram skips this block and goes on to be written as a frame with its kept
    // parts. Other groups, and changed or loosened diagrams, end here.
    if (shape->isGroupShape() && (isLoosened || !isUnchangedDiagram(c, shape))) {
        auto *group = static_cast<GroupShape *>(shape);
        zav::RawParts updated;
        if (c.package && !isLoosened && shape->hasSmartArt() && diagramUpdater() && diagramUpdater()(group, updated)) {
            // The frame takes its parts from `updated` for as long as it is written. That is a
            // local, so the pointer has to go back before the block ends, whether or not the frame
            // worked.
            const zav::RawParts *outer = std::exchange(c.raw, &updated);
            const bool isWritten = writeFrame(c, shape);
            c.raw = outer;
            if (isWritten)
                return;
        }
        writeGroup(c, kGroup.shape, group);
        return;
    }
    if (isGraphicFrame(shape) && writeFrame(c, shape))
        return;
    // Reached by an unchanged diagram whose frame could not be written; its shapes are written
    // instead.
    if (shape->isGroupShape()) {
        writeGroup(c, kGroup.shape, static_cast<GroupShape *>(shape));
        return;
    }
    const bool hasText = shape->hasTextFrame() && shape->textFrame()->hasText();
    const bool isUpright = c.isPlain && !isLoosened && isPhotoLeftUpright(shape);
    // A picture element holds no text and can't follow the other plain forms, so a picture with
    // text, one that is loosened, or one left upright becomes a p:sp with the photo as its fill.
    const bool isPicture = shape->hasPictureProp() && !hasText && !isLoosened && !isUpright;
    // Connectors follow the same rule: with text or when loosened they become plain shapes, and
    // writeNonVisual then leaves out what they are docked to.
    const Elements &elements = isPicture ? kPicture : shape->isConnector() && !hasText && !isLoosened ? kConnector : kShape;
    c.xml.start(elements.shape);
    if (&elements == &kShape && shape->hasBackgroundFillUsed())
        c.xml.attribute("useBgFill", shape->isBackgroundFillUsed());
    // Without a package there is no part for the strokes, and the digest stands in the markup for
    // them. That way a digest of the shape changes when its ink does.
    if (shape->hasInk() && !c.package)
        c.xml.attribute("ink", inkDigest(writtenInk(shape)));
    writeNonVisual(c, elements, shape);
    ShapeLook look = lookOf(c, shape);
    // Comes before the fills and the ink lines, which have the last word on what they set.
    if (c.isPlain)
        makePlain(c, shape, look);
    if (isUpright) {
        look.fill = uprightPhoto(shape);
    } else if (isPicture) {
        // Lives to the end of this branch, so it is in force just while the photo is written.
        const KeptApart apart(c, "pic");
        writePictureFill(c, "p:blipFill", withDrawnColors(shape->picture(), shape->colorScheme()));
    } else if (shape->hasPictureProp()) {
        look.fill = withDrawnColors(shape->picture(), shape->colorScheme()); // only a plain shape can have text before its picture
    }
    // Replaces form, fill and line with the strokes; the shape written here is what programs
    // without ink will show.
    if (shape->hasInk() && c.package)
        addInkLines(writtenInk(shape), look);
    writeShapeLook(c, "p:spPr", look);
    writeShapeStyle(c, "p:style", shape->style());
    // Prompts such as those of empty placeholders aren't text of the shape and stay out.
    if (&elements == &kShape && shape->hasTextFrame() && !shape->hasOnlyPrompt())
        writeTextBody(c, "p:txBody", shape->textFrame());
    writeKept(c, "sp");
    c.xml.end();
}

}

// The letter at position 0 decides for all the text: a photo that begins at the second letter
// isn't found. Placeholders, shapes without text and a missing font give false.
bool hasPhotoLetters(const AbstractShape *shape)
{
    const AbstractTextFrame *frame = shape->isPlaceholder() ? nullptr : shape->textFrame();
    zbase::tv_stdptr<KTextFontBase> font;
    if (frame && frame->hasText())
        frame->textstream()->GetCurTextFont(0, font.put(), nullptr);
    return font && innerOf<DlFill>(font->GetPropA(Chp::TextColor, nullptr)).type() == FillPicture;
}

IKFontTable *fontsOf(const AbstractShape *shape)
{
    // Each step may come to null, and then so does the result.
    ShapeTree *tree = shape ? shape->shapeTree() : nullptr;
    AbstractGlobalData *data = tree ? tree->getGlobalData() : nullptr;
    zbase::tv_stdptr<IKFontTable> fonts;
    if (IKTextEnv *texts = data ? data->getTextEnv() : nullptr)
        texts->GetFontTable(fonts.put());
    return fonts.get();
}

/// Without what a file may hold beside it: that of the shape itself counts with `raw`.
static QByteArray plainMarkup(AbstractShape *shape, opc::Relationships *ways, const zav::RawParts *raw)
{
    xml::Writer out;
    const LinkHosts hosts = linkHostsOf(shape);
    // There is no package here, so nothing is added to a file: ink becomes a digest and diagrams
    // aren't updated. `hosts` owns the writer that the context points to and must outlive it.
    WriteContext c { out, nullptr, QString(), {}, fontsOf(shape), hosts.writer.get(), raw, "" };
    // Goes past writeShape on purpose: the result describes the shape as it is now, not the markup
    // kept for it.
    writeOwn(c, shape);
    *ways = c.relationships;
    return out.finish();
}

static QString digestOf(const QByteArray &markup)
{
    return QString::fromLatin1(QCryptographicHash::hash(markup, QCryptographicHash::Md5).toHex());
}

QString shapeDigest(AbstractShape *shape, const zav::RawParts *raw)
{
    opc::Relationships ways;
    QByteArray markup = plainMarkup(shape, &ways, raw);
    // The markup names links by id alone. Without the targets behind it, a link that leads
    // elsewhere under the same id would leave the digest as it was.
    for (const opc::Relationship &way : ways)
        markup += '\n' + way.target.toUtf8();
    return digestOf(markup);
}

namespace {

// Put behind the digest of the links to tell that there were some. A hex digest has no letter l,
// so the ending can't arise by chance.
constexpr QLatin1String kLinked("linked");

/// By what a shape is known that stands for other forms.
struct StandIn {
    // These are digests. `whole` changes with anything about the shape, while the others tell
    // which part of it changed.
    QString whole; ///< with its place and names
    // `look` leaves out place, names, links, properties and the aspect lock, which changedForm can
    // set in each form. If it differs, the forms are out of date.
    QString look, links, properties;
    QString aspect; ///< "1" where people can't change it
    QStringList ways; ///< where the look itself leads, as words with links do
    // Not part of text(), so it is 0 in a StandIn that was read back; use it from one made of the
    // shape.
    int slide = 0; ///< where a click leads; 0: elsewhere

    explicit StandIn(AbstractShape *);
    explicit StandIn(const QString &text)
        : ways(text.split(QLatin1Char('\n')))
    {
        // Takes the fixed lines off the front in the order in which text() joins them; what
        // remains are the ways. A text with too few lines leaves the rest empty.
        for (QString *part : { &whole, &look, &links, &properties, &aspect })
            *part = ways.isEmpty() ? QString() : ways.takeFirst();
    }
    // The order must match the constructor above, and the ways come last as their number varies.
    // An empty aspect still takes its line: "a, b, c, d" with no aspect and no ways gives five
    // lines, the last one empty.
    QString text() const { return (QStringList { whole, look, links, properties, aspect } + ways).join(QLatin1Char('\n')); }
};

bool isLinked(const Element &names)
{
    return std::any_of(names.children.begin(), names.children.end(), [](const Element &child) { return child.name.startsWith("a:hlink"); });
}

/// The only child whose name begins so, whatever its namespace: of several, readers could go by any.
Element *onlyChild(Element *parent, const char *name)
{
    Element *found = nullptr;
    // A null parent gives null, so calls can be chained without a test between them.
    for (size_t i = 0; parent && i < parent->children.size(); ++i) {
        Element &child = parent->children[i];
        // Cuts off the prefix, and keeps the whole name where there is none: "p:nvSpPr" is
        // compared as "nvSpPr" and found by "nv".
        if (!child.name.mid(child.name.indexOf(':') + 1).startsWith(name))
            continue;
        if (found)
            return nullptr;
        found = &child;
    }
    return found;
}

/// What fills a form follows it. Newer kinds of content tell their place within the form, where it stays.
void follow(Element &part, const Element &was, const Element &now)
{
    for (const auto &[name, value] : was.attributes) {
        // Attributes change one by one: where cx was 100 and becomes 200, an element of the same
        // name elsewhere with cx 100 gets 200 as well, and its cy stays if it differed from the
        // old one.
        if (part.name == was.name && part.attribute(name) == value)
            part.set(name, now.attribute(name));
    }
    for (Element &child : part.children) {
        // Offsets aren't followed into elements with other prefixes than a: and p:, but extents
        // are.
        if (was.name != "a:off" || child.name.startsWith("a:") || child.name.startsWith("p:"))
            follow(child, was, now);
    }
}

/// Null where the form lacks what should change, or tells it in odd ways.
Element changedForm(Element form, const CommonMarkup &common)
{
    // Groups are missing here, so a form that is a group fails when its aspect lock should be set.
    constexpr const Elements *kinds[] = { &kShape, &kPicture, &kConnector, &kFrame };
    Element *const who = onlyChild(&form, "nv"), *const names = onlyChild(who, "cNvPr"), *const properties = onlyChild(who, "nvPr");
    // Also gives up when the shape had links, they changed, and this form shows none: then the
    // form keeps its links somewhere else, where they couldn't be replaced.
    if (!names || !properties || who->children.size() != 3 || (common.hasLinks && common.wasLinked && !isLinked(*names)))
        return {};
    Element *const look = onlyChild(&form, "spPr"), *const photo = onlyChild(&form, "blipFill");
    const bool isUnseen = look && photo && look->children.empty() && photo->children.empty(); // others leave such ones of ink in groups
    if (common.place && !isUnseen) {
        if (look && look->ensureFirst("a:xfrm").children.empty()) // lay where the layout has it
            look->child("a:xfrm")->children = { Element("a:off"), Element("a:ext") };
        // Frames have no spPr; their transform lies directly in the form.
        Element *const transform = onlyChild(look ? look : &form, "xfrm");
        Element *const offset = onlyChild(transform, "off"), *const size = onlyChild(transform, "ext");
        // Exactly an offset and a size are expected. The transform of a group has two more
        // children for its child space and is turned down.
        if (!offset || !size || transform->children.size() != 2)
            return {};
        const auto number = [](double value) { return QString::number(qRound64(value)); };
        // Copies of the transform before and after: `follow` changes the form itself, so comparing
        // with the live element would lose the old values on the way.
        const Element before = *transform;
        offset->attributes = { { "x", number(common.place->x()) }, { "y", number(common.place->y()) } };
        size->attributes = { { "cx", number(common.place->width()) }, { "cy", number(common.place->height()) } };
        const Element now = *transform;
        for (const size_t i : { 0, 1 })
            follow(form, before.children[i], now.children[i]);
    }
    // Three cases: nothing leaves the form's own lock as it is, true sets it, false passes a null
    // value in place of it.
    if (common.keepsAspect) {
        const auto kind = std::find_if(std::begin(kinds), std::end(kinds), [&form](const Elements *each) { return form.name == each->shape; });
        if (kind == std::end(kinds))
            return {};
        who->children[1].ensureFirst((*kind)->locks).set("noChangeAspect", *common.keepsAspect ? QStringLiteral("1") : QString());
    }
    if (!common.properties.isNull()) {
        if (properties->name != "p:nvPr")
            return {};
        *properties = common.properties;
    }
    auto &attributes = names->attributes;
    // Declarations of namespaces stay, because names within the form may depend on them; all other
    // attributes are replaced by the new ones.
    attributes.erase(std::remove_if(attributes.begin(), attributes.end(), [](const auto &each) { return !each.first.startsWith("xmlns:"); }), attributes.end());
    attributes.insert(attributes.end(), common.names.attributes.begin(), common.names.attributes.end());
    // Where links haven't changed, the children stay, and with them whatever the form keeps there.
    if (common.hasLinks)
        names->children = common.names.children;
    return form;
}

}

QByteArray changedForms(const QByteArray &alternate, const CommonMarkup &common)
{
    constexpr size_t Largest = 1000000; // what newer programs show lies in parts of its own
    xml::Reader reader(alternate);
    if (!reader.readRoot())
        return {};
    QByteArray all;
    // Positions are measured in the reader's document, since the views it hands out point into
    // that and not into `alternate`.
    const char *done = reader.document().constData(), *const end = done + reader.document().size();
    for (xml::Children branch(reader); branch.next();) {
        int count = 0;
        for (xml::Children form(reader); form.next();) {
            const std::string_view old = reader.whole();
            // A second form in one branch, or one that is too large, yields a null element and so
            // ends the whole attempt: either all forms change or none does.
            const Element now = count++ || old.size() > Largest ? Element() : changedForm(Element::parse(reader.withoutAlternatives()), common);
            if (now.isNull())
                return {};
            // Copies what lies between the forms as it is, then the changed form; `done` moves
            // behind the old one.
            all.append(done, int(old.data() - done)).append(now.fragment());
            done = old.data() + old.size();
        }
    }
    all.append(done, int(end - done));
    // One opening and one closing tag make two. Any more means that a form holds alternatives of
    // its own, which would not have been changed.
    const bool isPlain = all.count(":AlternateContent") == 2; // no more forms within one
    return isPlain && xml::isReadable(all) ? all : QByteArray();
}

/// other: null for what is no id. A text may have thousands of them.
static QByteArray withOtherIds(const QByteArray &markup, const std::function<QByteArray(const QByteArray &)> &other)
{
    QByteArray out;
    int done = 0;
    // Each quote both ends one piece and begins the next, so in `id="rId1" x="2"` the callback
    // sees rId1, then ` x=`, then 2. It need not be known which quotes open a value, as `other`
    // returns null for the text between.
    for (int begin = markup.indexOf('"'), end; begin >= 0 && (end = markup.indexOf('"', begin + 1)) >= 0; begin = end) {
        const QByteArray now = other(markup.mid(begin + 1, end - begin - 1));
        if (now.isNull())
            continue;
        // Copies up to and including the opening quote; `done` then stands on the closing one,
        // which goes along with the next piece.
        out.append(markup.constData() + done, begin + 1 - done).append(now);
        done = end;
    }
    return out + markup.mid(done);
}

StandIn::StandIn(AbstractShape *shape)
{
    opc::Relationships all;
    const QByteArray markup = plainMarkup(shape, &all, &shape->rawParts());
    QHash<QByteArray, QByteArray> targets, places;
    for (const opc::Relationship &way : all) {
        // Targets inside the file aren't gathered, so their ids stay in the digests as they are.
        if (way.external)
            targets.insert(way.id.toUtf8(), way.target.toUtf8());
    }
    // Puts targets in place of ids, so that a mere renumbering of the links doesn't look like a
    // change.
    const auto digest = [&targets](const QByteArray &part) { return digestOf(withOtherIds(part, [&targets](const QByteArray &id) { return targets.value(id); })); };
    Element form = Element::parse(markup), *const who = onlyChild(&form, "nv"), *const names = onlyChild(who, "cNvPr"), *const place = onlyChild(who, "nvPr");
    whole = digest(markup);
    aspect = shape->testLock(LockAspect) ? QStringLiteral("1") : QString();
    if (names && place) {
        for (const Element &child : names->children) {
            // An id that is no number turns into 0, which means elsewhere.
            if (child.name == "a:hlinkClick" && child.attribute("action") == QLatin1String("ppaction://hlinksldjump"))
                slide = child.attribute("r:id").toInt();
        }
        // The children are wrapped in a new element without attributes, so a new name or id
        // doesn't count as a change of links.
        links = digest(Element("p:cNvPr", {}, names->children).fragment()) + (isLinked(*names) ? kLinked : QLatin1String());
        properties = digest(place->fragment());
    }
    // A film is more than its picture.
    form = changedForm(form, { QRectF(), Element("p:cNvPr"), true, shape->media() ? Element() : Element("p:nvPr"), true });
    // Comes after place, names, links, properties and lock were set to fixed values, so that
    // changing them leaves `look` alone. If the form could not be changed, the whole markup is
    // digested below and any change counts.
    if (shape->isWebExtensionHostShape()) // the add-in covers the shape's own look
        form.removeChildren("p:spPr");
    look = digestOf(withOtherIds(form.isNull() ? markup : form.fragment(), [&](const QByteArray &id) {
        if (targets.contains(id) && !places.contains(id)) {
            // Ids in the look become #0, #1 and so on in the order they first appear, and their
            // targets go to `ways`. A link in the text that leads elsewhere thus changes `ways`
            // but not `look`.
            places.insert(id, '#' + QByteArray::number(ways.size()));
            ways.append(QString::fromUtf8(targets.value(id)));
        }
        return places.value(id);
    }));
}

namespace {

/// What the forms keep, with links that lead where the shape's own do by now. left: the markup that stays of them. Nothing where one would lead elsewhere.
std::optional<zav::RawParts> withLinks(const zav::RawParts &kept, const QByteArray &left, const StandIn &former, const StandIn &now)
{
    QHash<QString, QString> changes;
    for (int i = 0; i < former.ways.size(); ++i) {
        // Kept links are known by address alone. If two led to A and now lead to B and C, the
        // second finds B noted for A, and no one replacement would be right. Both lists must be
        // equally long, which originalMarkup checks first.
        if (changes.value(former.ways[i], now.ways[i]) != now.ways[i]) // two that led to the same
            return {};
        changes.insert(former.ways[i], now.ways[i]);
    }
    const bool isLedElsewhere = former.links != now.links || former.ways != now.ways;
    QSet<QString> ids;
    xml::Reader reader(left);
    if (reader.readRoot()) {
        // Ids that the remaining markup still uses. Parts that belonged to replaced names or
        // properties are no longer among them and get dropped.
        for (const std::string_view id : reader.relationIds())
            ids.insert(QString::fromUtf8(id.data(), int(id.size())));
    }
    const QString owner = QStringLiteral("alternate#");
    zav::RawParts changed;
    for (zav::RawParts::Part part : kept.parts()) {
        const bool isOfForms = part.owner.startsWith(owner);
        // The owner reads alternate#id, perhaps with more behind another #: of "alternate#rId3#x"
        // this takes rId3.
        if (isOfForms && !ids.contains(part.owner.mid(owner.size()).section(QLatin1Char('#'), 0, 0)))
            continue;
        if (isOfForms && isLedElsewhere && (part.name.endsWith(QLatin1String("/hyperlink")) || part.name.endsWith(QLatin1String("/slide")))) {
            const QString address = QString::fromUtf8(part.bytes->read());
            // The bytes of a link are its address. One that isn't among the former ways can't be
            // told to still be right, so the kept forms are given up.
            if (!part.isLink || !changes.contains(address))
                return {};
            part.bytes = zbase::byteSource(changes.value(address).toUtf8());
        }
        changed.append(part);
    }
    return changed;
}

/// Zooms name their slide by its number in the file, which may be another one's by now. They lead where a click on the shape does.
/// Null when that slide isn't written.
QByteArray withZoomedSlide(const WriteContext &c, QByteArray forms, int slide)
{
    // Without a package, without a zoom, or with a host that knows no slides, the forms go back
    // unchanged. Null forms stay null, so failure passes through.
    auto *slides = c.package && forms.contains("sldZmObj") ? dynamic_cast<SlideWays *>(c.host) : nullptr;
    xml::Reader reader(forms);
    if (!slides || !reader.readRoot())
        return forms;
    constexpr size_t Most = 100; // of one shape, which has one
    const std::vector<std::string_view> numbers = reader.valuesOf("sldZmObj"_x, "sldId"_x);
    if (numbers.size() > Most)
        return {};
    // Goes from the last number to the first: a new number may be longer or shorter, and would
    // shift the positions of all that follow it.
    for (auto at = numbers.rbegin(); at != numbers.rend(); ++at) {
        const int now = slides->slideId(slide, QByteArray(at->data(), int(at->size())).toInt());
        if (!now)
            return {};
        forms.replace(int(at->data() - reader.document().constData()), int(at->size()), QByteArray::number(now));
    }
    return forms;
}

/// What `write` adds, by itself.
template <class Write> Element written(WriteContext &c, Write write)
{
    xml::Writer out;
    // Whatever `write` calls through the context lands in the fresh writer. The second swap must
    // follow, or the rest of the file would go there too.
    std::swap(c.xml, out);
    write();
    std::swap(c.xml, out);
    return Element::parse(out.finish());
}

}

// The owner under which rememberStandIn files its text and originalMarkup looks for it.
const QString kStandIn = QStringLiteral("standIn");

// Call this while the shape and its kept forms still say the same, as later changes are measured
// against this state.
void rememberStandIn(AbstractShape *shape)
{
    zav::RawParts raw = shape->rawParts();
    const auto &parts = raw.parts();
    const auto known = std::find_if(parts.begin(), parts.end(), [](const zav::RawParts::Part &part) { return part.owner == kStandIn; });
    // There is one such part at most, so the old one goes first. The name is copied because it
    // lives in the very part that is being removed.
    if (known != parts.end())
        raw.remove(kStandIn, QString(known->name));
    // The text lies in the name of the part; its bytes stay empty.
    raw.append({ kStandIn, StandIn(shape).text(), QString(), zbase::byteSource({}) });
    shape->setRawParts(raw);
}

/// All forms of a shape, as long as everything that people changed can be said in each of them.
static QByteArray originalMarkup(WriteContext &c, AbstractShape *shape)
{
    QString known;
    QByteArray original;
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (part.owner == kStandIn)
            known = part.name;
        else if (part.owner == QLatin1String("alternate"))
            original = part.bytes->read();
    }
    const StandIn former(known), now(shape);
    // Asked before anything is written: a zoom whose slide isn't there rules out the forms,
    // whether the shape changed or not.
    if (withZoomedSlide(c, original, now.slide).isNull())
        return {};
    // Nothing changed, so the forms go out as they were kept, apart from the numbers of zoomed
    // slides.
    if (former.text() == now.text())
        return withZoomedSlide(c, keptMarkup(c, "alternate"), now.slide);
    const Transform2D place = lookOf(c, shape).transform;
    // A changed look can't be carried over to the forms. An equal number of ways is what withLinks
    // needs to pair them.
    if (former.look != now.look || former.ways.size() != now.ways.size() || shape->hasInk() || !place.isValid())
        return {};
    // Starts with an empty name element, and empty properties where those changed; they are filled
    // in below once it is sure that the forms can be used.
    CommonMarkup common { place.rect(), Element("p:cNvPr"), former.links != now.links, former.properties == now.properties ? Element() : Element("p:nvPr"),
        former.aspect == now.aspect ? std::nullopt : std::optional(!now.aspect.isEmpty()), former.links.endsWith(kLinked) };
    // A rehearsal: it shows that each form takes the changes, and which ids are left in them,
    // before links of the shape are written to the context.
    const QByteArray left = changedForms(original, common);
    const std::optional<zav::RawParts> kept = left.isNull() ? std::nullopt : withLinks(shape->rawParts(), left, former, now);
    if (!kept)
        return {};
    common.names = written(c, [&] {
        writeNames(c.xml.start("p:cNvPr"), shape, shape->isHidden());
        // Left out when the links are the same, as changedForm then keeps those of the forms.
        if (common.hasLinks)
            writeLinks(c, shape);
        c.xml.end();
    });
    if (!common.properties.isNull())
        common.properties = written(c, [&] { writeApplicationProperties(c, shape); });
    // keptMarkup reads from c.raw, so it has to see the parts with their new links instead of the
    // shape's own. `kept` is a local and the pointer must go back before the return.
    const zav::RawParts *const outer = std::exchange(c.raw, &*kept);
    const QByteArray forms = keptMarkup(c, "alternate");
    c.raw = outer;
    return withZoomedSlide(c, changedForms(forms, common), now.slide);
}

QString contentDigest(GroupShape *group)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    // The order of the children counts. Place, name and size of the group itself don't;
    // frameDigest looks after the size.
    for (int i = 0; i < group->childCount(); ++i)
        hash.addData(shapeDigest(group->childAt(i)).toLatin1());
    if (group->hasScene3D()) {
        xml::Writer space;
        // Just enough of a context for the scene, with neither host nor fonts.
        WriteContext c { space, nullptr, QString(), {}, nullptr, nullptr, nullptr, "" };
        writeScene3D(c, group->scene3D());
        hash.addData(space.finish());
    }
    return QString::fromLatin1(hash.result().toHex());
}

QString frameDigest(const GroupShape *group)
{
    const QSizeF size = group->extents();
    // The size stands for the frame just where the children are neither shifted nor scaled. A
    // group of 4000 by 3000 with the same child space at 0, 0 gives "4000 3000"; once it is
    // stretched to 8000, the result is null.
    const bool isFilled = group->childOffset().isNull() && group->childExtents() == size;
    return isFilled ? frameText(size) : QString();
}

QString frameText(const QSizeF &size)
{
    // Rounded to whole units, so 99.6 by 50.2 gives "100 50".
    return QStringLiteral("%1 %2").arg(qRound64(size.width())).arg(qRound64(size.height()));
}

void writeShape(WriteContext &c, AbstractShape *shape)
{
    // The kept parts of this shape are what writeKept and the others see until the end. There is
    // no return in between, so the outer ones are put back in each case.
    const zav::RawParts *outer = std::exchange(c.raw, &shape->rawParts());
    const QByteArray original = hasKept(c, "alternate") ? originalMarkup(c, shape) : QByteArray();
    // Empty markup means that the kept forms don't fit any more, and the shape is written afresh
    // as if it had none.
    const bool isWritten = !original.isEmpty() && c.xml.raw(original);
    // Groups aren't asked: a child with an equation gets alternatives of its own when writeGroup
    // comes to it, which keeps them close to the equation.
    const bool hasEquation = !isWritten && !c.isPlain && !shape->isGroupShape() && hasMath(shape);
    if (hasEquation || (!isWritten && !c.isPlain && c.package && hasPlainLook(shape))) {
        // Some programs go by the usual name of this namespace, and lose whatever a shape has beside one equation.
        const bool isAlone = hasEquation && isEquation(shape);
        c.xml.start("mc:AlternateContent")
            .attribute("xmlns:mc", "http://schemas.openxmlformats.org/markup-compatibility/2006")
            .attribute(isAlone ? "xmlns:a14" : "xmlns:whole", "http://schemas.microsoft.com/office/drawing/2010/main");
        // The value is a prefix and must be the one declared just above, as readers look up its
        // namespace to decide whether they know it.
        c.xml.start("mc:Choice").attribute("Requires", isAlone ? "a14" : "whole");
        writeOwn(c, shape);
        c.xml.end();
        c.xml.start("mc:Fallback");
        // Holds for everything within, so children of a group don't open such alternatives again.
        // The condition above made sure that it was false, which is why it can be set back to
        // false.
        c.isPlain = true;
        writeOwn(c, shape);
        c.isPlain = false;
        c.xml.end();
        c.xml.end();
    } else if (!isWritten && shape->hasInk() && c.package) {
        // Some programs go by the usual name of this namespace, and take strokes that they can't paint.
        c.xml.start("mc:AlternateContent")
            .attribute("xmlns:mc", "http://schemas.openxmlformats.org/markup-compatibility/2006")
            .attribute("xmlns:ink", "http://schemas.microsoft.com/office/powerpoint/2010/main");
        c.xml.start("mc:Choice").attribute("Requires", "ink");
        writeInkPart(c, shape);
        c.xml.end();
        c.xml.start("mc:Fallback");
        // With a package at hand, writeOwn draws the strokes as lines of an ordinary shape.
        writeOwn(c, shape);
        c.xml.end();
        c.xml.end();
    } else if (!isWritten) {
        writeOwn(c, shape);
    }
    c.raw = outer;
}

// For the outermost group: the caller names the element, and it is written directly, without
// alternatives or kept forms. writeShape would otherwise set the raw parts, so that is done here.
void writeShapes(WriteContext &c, const char *name, GroupShape *group)
{
    const zav::RawParts *outer = std::exchange(c.raw, &group->rawParts());
    writeGroup(c, name, group);
    c.raw = outer;
}

void setDiagramUpdater(DiagramUpdater updater)
{
    diagramUpdater() = std::move(updater);
}

}
