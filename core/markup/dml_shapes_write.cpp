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
#include <QRegularExpression>
#include <QScopeGuard>
#include <QSet>

#include <cmath>
#include <optional>
#include <utility>

namespace dml {

using namespace drawing;

namespace {

/// The elements of a kind of shape.
struct Elements {
    const char *shape, *nonVisual, *own, *locks;
    unsigned allowedLocks;
    const char *ownLock; ///< that no other kind has
};
constexpr unsigned kAllLocks = 0x3FF;
constexpr unsigned kFrameLocks = LockGroup | LockSelect | LockAspect | LockMove | LockResize;
constexpr Elements kShape { "p:sp", "p:nvSpPr", "p:cNvSpPr", "a:spLocks", kAllLocks, "noTextEdit" };
constexpr Elements kPicture { "p:pic", "p:nvPicPr", "p:cNvPicPr", "a:picLocks", kAllLocks, "noCrop" };
constexpr Elements kConnector { "p:cxnSp", "p:nvCxnSpPr", "p:cNvCxnSpPr", "a:cxnSpLocks", kAllLocks, "" };
constexpr Elements kFrame { "p:graphicFrame", "p:nvGraphicFramePr", "p:cNvGraphicFramePr", "a:graphicFrameLocks",
    kFrameLocks, "noDrilldown" };
constexpr Elements kGroup { "p:grpSp", "p:nvGrpSpPr", "p:cNvGrpSpPr", "a:grpSpLocks", kFrameLocks | LockRotate, "noUngrp" };

void writeLocks(WriteContext &c, const Elements &elements, const AbstractShape *shape)
{
    std::vector<QByteArray> names;
    for (const auto &[name, lock] : kLocks) {
        if (lock & elements.allowedLocks && shape->testLock(ShapeLock(lock)))
            names.emplace_back(name);
    }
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
    out.attribute("id", int64_t(std::max(shape->id(), 1u)));
    // The root has no name; for all others one is made where none was given, the same in every language.
    const QString name = shape->nameValue();
    out.attribute("name", shape->ownLayer() ? QString() : name.isEmpty() ? shape->getEnglishName() : name);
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
    const AbstractShape *hidden = c.isPlain && !shape->hasMedia() ? shape : nullptr;
    while (hidden && !hidden->isHidden())
        hidden = hidden->parentGroup();
    return hidden;
}

void writeNonVisual(WriteContext &c, const Elements &elements, AbstractShape *shape)
{
    xml::Writer &out = c.xml;
    out.start(elements.nonVisual);
    out.start("p:cNvPr");
    const bool isLoosened = isPlainAndHidden(c, shape);
    writeNames(out, shape, isLoosened || shape->isHidden());
    if (c.host)
        c.host->writeActions(c, shape, nullptr);
    writeKept(c, "cNvPr");
    out.end();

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
    writeKept(c, "cNvSpPr");
    out.end();

    if (isLoosened) {
        out.empty("p:nvPr");
    } else if (c.host) {
        c.host->writeApplicationProperties(c, shape);
    } else if (c.raw && c.raw->find(QStringLiteral("nvPr"), QStringLiteral("nvPr"))) {
        writeKept(c, "nvPr");
    } else {
        out.empty("p:nvPr");
    }
    out.end();
}

/// Without groups around it.
Transform2D looseTransform(const AbstractShape *shape)
{
    Transform2D transform = *shape->transform2D();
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
    if (data.blackWhiteMode != BlackWhiteAuto)
        look.blackWhiteMode = data.blackWhiteMode;
    if (shape->isGroupShape()) {
        const auto *group = static_cast<const GroupShape *>(shape);
        look.childSpace = QRectF(group->childOffset(), group->childExtents());
    }
    if (c.loose == shape && shape->parentGroup()) {
        look.transform = looseTransform(shape);
        if (look.fill.type() == FillGroup)
            look.fill = Imp_Helper::GetFillFormatImp(shape)->_getFill(shape);
    }
    return look;
}

bool isSeen(const Fill &fill)
{
    return !fill.isNull() && fill.type() != FillNone;
}

/// LibreOffice turns only pictures with their form, and neither with their group nor when they are mirrored, too.
bool isPhotoLeftUpright(const AbstractShape *shape)
{
    if (!turnsItsPhoto(shape) || shape->isPlaceholder() || shape->hasMedia())
        return false;
    const bool isTurned = std::fmod(shape->rotation().degree(), 180) != 0;
    return !shape->isPicture() || shape->parentGroup() || (isTurned && shape->horizontalFlipped() != shape->verticalFlipped());
}

/// Some programs show no groups with effects, and take the line and effects of bent letters from their shape.
bool hasPlainLook(AbstractShape *shape)
{
    if (shape->isHidden() && !shape->hasMedia() && (shape->isConnector() || shape->isPlaceholder() || shape->isGroupShape() || shape->hasPictureProp()))
        return true;
    if (shape->isGroupShape())
        return !shape->hasSmartArt() && shape->data().effects.hasVisibleEffect();
    if (isPhotoLeftUpright(shape) || hasPhotoLetters(shape))
        return true;
    const auto letters = shape->hasTextFrame() ? bentLetters(shape->textFrame()) : nullptr;
    return letters && (letters->GetTextFill().type() != FillSolid || isSeen(letters->GetTextOutline().fill())
        || letters->GetTextEffects().hasVisibleEffect() || isSeen(shape->outline().fill()));
}

/// For what must have a place of its own, also when it follows a placeholder.
void setPlace(const AbstractShape *shape, ShapeLook &look)
{
    const QRectF place = placeOf(*shape);
    look.transform.setOffset(place.topLeft());
    look.transform.setExtents(place.size());
}

void makePlain(const WriteContext &c, AbstractShape *shape, ShapeLook &look)
{
    if (isPlainAndHidden(c, shape))
        setPlace(shape, look);
    if (const auto letters = shape->hasTextFrame() ? bentLetters(shape->textFrame()) : nullptr) {
        look.outline = letters->GetTextOutline();
        if (!isSeen(look.outline.fill()))
            look.outline.setFill(Fill::No);
        look.effects = letters->GetTextEffects();
    }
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
    const EffectList *const outer = c.groupEffects;
    const EffectList own = std::exchange(look.effects, c.isPlain ? EffectList() : look.effects);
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

void writeFrame(WriteContext &c, AbstractShape *frame)
{
    c.xml.start(kFrame.shape);
    writeNonVisual(c, kFrame, frame);
    ShapeLook look;
    look.transform = *frame->transform2D();
    setPlace(frame, look);
    if (c.loose == frame && frame->parentGroup())
        look.transform = looseTransform(frame);
    writeTransform(c, "p:xfrm", look);
    c.xml.start("a:graphic");
    writeGraphicData(c, frame);
    c.xml.end();
    writeKept(c, "graphicFrame");
    c.xml.end();
}

/// Programs that know no equations get another form of shapes and tables with some.
bool hasMath(const AbstractModel *model)
{
    if (const auto *frame = dynamic_cast<const AbstractTextFrame *>(model)) {
        const auto *stream = dynamic_cast<const KTextStreamBase *>(frame->textstream());
        return stream && std::any_of(stream->data().spans.begin(), stream->data().spans.end(), [](const TxSpan &span) {
            const ZVALUE *value = span.chp ? span.chp->ownValue(Chp::Math) : nullptr;
            return value && *value;
        });
    }
    for (int i = 0; i < model->getChildCount(); ++i) {
        if (hasMath(model->getChild(i)))
            return true;
    }
    return false;
}

/// Nothing else is seen of the shape.
bool isEquation(const AbstractShape *shape)
{
    if (!shape->isTextBox() || isSeen(shape->fill()) || isSeen(shape->outline().fill()))
        return false;
    const AbstractTextFrame *frame = shape->textFrame();
    const IKOMathTextFace *maths = frame ? frame->mathFace() : nullptr;
    TxBeanGCPRange equation;
    return maths && maths->mathRangeAt(0, &equation) && equation.end() == frame->textstream()->GetLength() - 1;
}

/// The shapes of a diagram that nobody touched stand for the diagram. Old ones lie in a drawing that the page may lack.
bool isUnchangedDiagram(const WriteContext &c, AbstractShape *shape)
{
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (c.loose && part.owner == QLatin1String("graphicData") && part.bytes->read().contains("legacyDrawing "))
            return false;
    }
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (part.owner == QLatin1String("diagram"))
            return part.contentType == frameDigest(static_cast<GroupShape *>(shape))
                && part.name == contentDigest(static_cast<GroupShape *>(shape));
    }
    return false;
}

DiagramUpdater &diagramUpdater()
{
    static DiagramUpdater updater;
    return updater;
}

/// Its part knows no colours of themes.
ink::Ink writtenInk(const AbstractShape *shape)
{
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
        if (line.size() == 1)
            line.append(line.first());
        path.addPolygon(line);
    }
    Path2D lines;
    lines.setWidth(ink.extents().width());
    lines.setHeight(ink.extents().height());
    lines.setFillMode(PathFillNone);
    lines.addPainterPath(path);
    auto geometry = std::make_unique<CustomGeometry2D>();
    geometry->addPath(std::move(lines));
    look.geometry = Geometry2D(std::move(geometry));
    look.fill = Fill(FillNone);
    QColor color = ink.color().toRgb();
    color.setAlphaF(ink.isHighlighter() ? 0.5 : ink.getTransparency());
    look.outline.setWidth(ink.getLineWidthBy(ink::Emu));
    look.outline.setFill(Fill(Color::fromQColor(color)));
}

/// The lines themselves lie in a part of their own.
void writeInkPart(WriteContext &c, AbstractShape *shape)
{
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
    writeTransform(c, "ink:xfrm", lookOf(c, shape));
    c.xml.end();
}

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
    const bool isLoosened = isPlainAndHidden(c, shape);
    Fill drawn;
    auto *drawer = c.isPlain && !isLoosened && hasPhotoLetters(shape) ? dynamic_cast<PictureDrawer *>(c.host) : nullptr;
    if (drawer && drawer->drawPicture(shape, drawn)) {
        writeDrawn(c, shape, drawn);
        return;
    }
    if (shape->isGroupShape() && (isLoosened || !isUnchangedDiagram(c, shape))) {
        auto *group = static_cast<GroupShape *>(shape);
        zav::RawParts updated;
        if (c.package && !isLoosened && shape->hasSmartArt() && diagramUpdater() && diagramUpdater()(group, updated)) {
            const zav::RawParts *outer = std::exchange(c.raw, &updated);
            writeFrame(c, shape);
            c.raw = outer;
            return;
        }
        writeGroup(c, kGroup.shape, group);
        return;
    }
    if (isGraphicFrame(shape)) {
        writeFrame(c, shape);
        return;
    }
    const bool hasText = shape->hasTextFrame() && shape->textFrame()->hasText();
    const bool isUpright = c.isPlain && !isLoosened && isPhotoLeftUpright(shape);
    const bool isPicture = shape->hasPictureProp() && !hasText && !isLoosened && !isUpright;
    const Elements &elements = isPicture ? kPicture : shape->isConnector() && !hasText && !isLoosened ? kConnector : kShape;
    c.xml.start(elements.shape);
    if (&elements == &kShape && shape->hasBackgroundFillUsed())
        c.xml.attribute("useBgFill", shape->isBackgroundFillUsed());
    writeNonVisual(c, elements, shape);
    ShapeLook look = lookOf(c, shape);
    if (c.isPlain)
        makePlain(c, shape, look);
    if (isUpright) {
        look.fill = uprightPhoto(shape);
    } else if (isPicture) {
        const KeptApart apart(c, "pic");
        writePictureFill(c, "p:blipFill", withDrawnColors(shape->picture(), shape->colorScheme()));
    } else if (shape->hasPictureProp()) {
        look.fill = withDrawnColors(shape->picture(), shape->colorScheme()); // only a plain shape can have text before its picture
    }
    if (shape->hasInk())
        addInkLines(writtenInk(shape), look);
    writeShapeLook(c, "p:spPr", look);
    writeShapeStyle(c, "p:style", shape->style());
    if (&elements == &kShape && shape->hasTextFrame() && !shape->hasOnlyPrompt())
        writeTextBody(c, "p:txBody", shape->textFrame());
    writeKept(c, "sp");
    c.xml.end();
}

}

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
    ShapeTree *tree = shape ? shape->shapeTree() : nullptr;
    AbstractGlobalData *data = tree ? tree->getGlobalData() : nullptr;
    zbase::tv_stdptr<IKFontTable> fonts;
    if (IKTextEnv *texts = data ? data->getTextEnv() : nullptr)
        texts->GetFontTable(fonts.put());
    return fonts.get();
}

/// targets: what its links lead to, which stands beside the markup.
static QByteArray plainMarkup(AbstractShape *shape, QStringList *targets = nullptr)
{
    xml::Writer out;
    const LinkHosts hosts = linkHostsOf(shape);
    WriteContext c { out, nullptr, QString(), {}, fontsOf(shape), hosts.writer.get(), nullptr, "" };
    writeOwn(c, shape);
    for (const opc::Relationship &way : c.relationships) {
        if (targets && way.external)
            targets->append(way.target);
    }
    return out.finish();
}

static QString digestOf(const QByteArray &markup)
{
    return QString::fromLatin1(QCryptographicHash::hash(markup, QCryptographicHash::Md5).toHex());
}

QString shapeDigest(AbstractShape *shape)
{
    QStringList targets;
    const QByteArray markup = plainMarkup(shape, &targets);
    return digestOf(markup + targets.join(QLatin1Char('\n')).toUtf8());
}

/// Behind the start tag in which `at` lies, or its slash.
static int endOfTag(const QByteArray &markup, int at)
{
    char quote = 0;
    for (at = markup.lastIndexOf('<', at); at < markup.size() && (quote || markup[at] != '>'); ++at) {
        if (quote ? markup[at] == quote : markup[at] == '"' || markup[at] == '\'')
            quote = quote ? 0 : markup[at];
    }
    return markup[at - 1] == '/' ? at - 1 : at;
}

int endOfElement(const QByteArray &markup, int at, const QByteArray &name)
{
    const int tag = endOfTag(markup, at);
    const QByteArray end = markup.at(tag) == '/' ? "/>" : "</" + name + '>';
    const int last = markup.indexOf(end, tag);
    return last < 0 ? markup.size() : last + end.size();
}

/// The element that says which place of its layout a shape fills.
static QByteArray placeholderIn(const QByteArray &markup)
{
    const int at = markup.indexOf("<p:ph");
    return at < 0 ? QByteArray() : markup.mid(at, endOfElement(markup, at, "p:ph") - at);
}

/// A shape in all its alternatives at another place, with other names and for another layout. Empty for groups.
static QByteArray movedMarkup(QByteArray markup, const QRectF &place, const QByteArray &names, const QByteArray &placeholder)
{
    if (markup.contains("grpSp>"))
        return {};
    const std::tuple<uint64_t, uint64_t, double> values[] = { { "off"_x, "x"_x, place.x() }, { "off"_x, "y"_x, place.y() },
        { "ext"_x, "cx"_x, place.width() }, { "ext"_x, "cy"_x, place.height() }, { "cNvPr"_x, "id"_x, 0 } };
    for (const auto &[element, attribute, value] : values) {
        xml::Reader reader(markup);
        if (!reader.readRoot())
            return {};
        // Inside there may be lengths of its own.
        const std::vector<std::string_view> found = reader.valuesOf(element, attribute);
        const std::string first(found.empty() ? std::string_view() : found.front());
        for (auto at = found.rbegin(); at != found.rend(); ++at) {
            const int start = int(at->data() - reader.document().constData());
            if (*at != first)
                continue;
            if (element != "cNvPr"_x) {
                markup.replace(start, int(at->size()), QByteArray::number(qRound64(value)));
                continue;
            }
            static const QRegularExpression space(QStringLiteral("\\sxmlns(:\\w+)?=(\"[^\"]*\"|'[^']*')"));
            const int end = endOfTag(markup, start), open = markup.indexOf(' ', markup.lastIndexOf('<', start));
            const QString old = QString::fromUtf8(markup.mid(open, end - open));
            QByteArray now = names;
            for (auto kept = space.globalMatch(old); kept.hasNext();)
                now += kept.next().captured().toUtf8();
            markup.replace(open, end - open, now);
        }
    }
    for (int at = markup.indexOf("<p:ph"); at >= 0; at = markup.indexOf("<p:ph", at + placeholder.size()))
        markup.replace(at, endOfElement(markup, at, "p:ph") - at, placeholder);
    return markup;
}

QString standInDigests(AbstractShape *shape)
{
    QStringList lines { QString() };
    const QByteArray markup = plainMarkup(shape, &lines), moved = movedMarkup(markup, {}, {}, {});
    lines.first() = digestOf(markup) + QLatin1Char(' ') + digestOf(moved.isEmpty() ? markup : moved);
    return lines.join(QLatin1Char('\n'));
}

/// What is kept of a stand-in, with links that lead where the shape's own do by now. former, now: the lines of its digests. Nothing where that can't be
/// said.
static std::optional<zav::RawParts> withLinks(const zav::RawParts &kept, const QStringList &former, const QStringList &now)
{
    QHash<QString, QString> changes;
    for (int i = 1; i < qMin(former.size(), now.size()); ++i) {
        if (changes.value(former[i], now[i]) != now[i]) // two that led to the same
            return {};
        changes.insert(former[i], now[i]);
    }
    zav::RawParts changed;
    QSet<QString> found;
    for (zav::RawParts::Part part : kept.parts()) {
        const bool isLink = part.owner.startsWith(QLatin1String("alternate#")) && part.contentType.isEmpty() && part.name.endsWith(QLatin1String("/hyperlink"));
        const QString address = isLink ? QString::fromUtf8(part.bytes->read()) : QString(), there = changes.value(address, address);
        if (there != address)
            part.bytes = zbase::byteSource(there.toUtf8());
        found.insert(address);
        changed.append(part);
    }
    for (auto change = changes.begin(); change != changes.end(); ++change) {
        if (change.key() != change.value() && !found.contains(change.key()))
            return {};
    }
    return changed;
}

/// The original of a stand-in, unless the shape has changed in more than place, name and links.
static QByteArray originalMarkup(WriteContext &c, AbstractShape *shape)
{
    const QStringList now = standInDigests(shape).split(QLatin1Char('\n'));
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (part.owner != QLatin1String("alternate"))
            continue;
        const QStringList former = part.name.split(QLatin1Char('\n'));
        const std::optional<zav::RawParts> kept = withLinks(shape->rawParts(), former, now);
        if (!kept)
            return {};
        const zav::RawParts *const outer = std::exchange(c.raw, &*kept);
        const auto back = qScopeGuard([&] { c.raw = outer; });
        if (former.first() == now.first())
            return keptMarkup(c, "alternate");
        const Transform2D place = lookOf(c, shape).transform;
        // What shows of an add-in isn't the shape's own look.
        const bool isSame = former.first().section(QLatin1Char(' '), 1) == now.first().section(QLatin1Char(' '), 1) || shape->isWebExtensionHostShape();
        if (shape->hasInk() || !place.isValid() || !isSame)
            return {};
        xml::Writer names;
        names.start("n");
        writeNames(names, shape, shape->isHidden());
        names.end();
        const QByteArray written = names.finish();
        const int from = written.lastIndexOf("<n ") + 2;
        return movedMarkup(keptMarkup(c, "alternate"), place.rect(), written.mid(from, written.lastIndexOf("/>") - from), placeholderIn(plainMarkup(shape)));
    }
    return {};
}

QString contentDigest(GroupShape *group)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (int i = 0; i < group->childCount(); ++i)
        hash.addData(shapeDigest(group->childAt(i)).toLatin1());
    if (group->hasScene3D()) {
        xml::Writer space;
        WriteContext c { space, nullptr, QString(), {}, nullptr, nullptr, nullptr, "" };
        writeScene3D(c, group->scene3D());
        hash.addData(space.finish());
    }
    return QString::fromLatin1(hash.result().toHex());
}

QString frameDigest(const GroupShape *group)
{
    const QSizeF size = group->extents();
    const bool isFilled = group->childOffset().isNull() && group->childExtents() == size;
    return isFilled ? frameText(size) : QString();
}

QString frameText(const QSizeF &size)
{
    return QStringLiteral("%1 %2").arg(qRound64(size.width())).arg(qRound64(size.height()));
}

void writeShape(WriteContext &c, AbstractShape *shape)
{
    const zav::RawParts *outer = std::exchange(c.raw, &shape->rawParts());
    const QByteArray original = hasKept(c, "alternate") ? originalMarkup(c, shape) : QByteArray();
    const bool isWritten = !original.isEmpty();
    if (isWritten)
        c.xml.raw(original);
    const bool hasEquation = !isWritten && !c.isPlain && !shape->isGroupShape() && hasMath(shape);
    if (hasEquation || (!isWritten && !c.isPlain && c.package && hasPlainLook(shape))) {
        // Some programs go by the usual name of this namespace, and lose whatever a shape has beside one equation.
        const bool isAlone = hasEquation && isEquation(shape);
        c.xml.start("mc:AlternateContent")
            .attribute("xmlns:mc", "http://schemas.openxmlformats.org/markup-compatibility/2006")
            .attribute(isAlone ? "xmlns:a14" : "xmlns:whole", "http://schemas.microsoft.com/office/drawing/2010/main");
        c.xml.start("mc:Choice").attribute("Requires", isAlone ? "a14" : "whole");
        writeOwn(c, shape);
        c.xml.end();
        c.xml.start("mc:Fallback");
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
        writeOwn(c, shape);
        c.xml.end();
        c.xml.end();
    } else if (!isWritten) {
        writeOwn(c, shape);
    }
    c.raw = outer;
}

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
