/*
 * Records the state of the active presentation and writes the difference between two such records
 * as JavaScript statements. PageRecord::now reads slides, designs and the shown slide's shapes,
 * and keeps most properties as the very statement that would set them, so that comparing them is
 * comparing texts. differences goes from slides and designs down to shapes, their texts and
 * animations. It changes its own copy of the older record along the way, so that later lines fit
 * what the macro has done by then. The order of its steps therefore counts: grouping, deleting,
 * making, changing, stacking, animations.
 */
#include "modules/vynapi/page_record.h"

#include "core/api/enums.h"
#include "core/base/files.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/markup_node.h"
#include "core/chart/workbook.h"
#include "core/drawing/fill.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/macro_writer.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/model_behind.h"
#include "vyn/automation/shapes/formats/shape_nodes.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/tables/model/table_graphic.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QTransform>

#include <algorithm>
#include <cmath>

namespace script {

// A property that is missing or can't be converted counts as 0. True becomes -1 in this
// conversion, so flags are tested against 0, not compared with 1.
static double number(IUnknown *object, const char *property)
{
    KVariant value = read(object, property);
    return SUCCEEDED(VariantChangeType(&value, &value, 0, VT_R8)) ? value.dblVal : 0;
}

// The pointer is borrowed. The variant has to live as long as it is used, which is why callers
// keep variants in locals or use them within one expression.
static IUnknown *objectOf(const KVariant &value)
{
    return value.vt == VT_UNKNOWN ? value.punkVal : nullptr;
}

// Gives the statements that set this colour again, without the path of the shape, such as
// ".Fill.ForeColor.RGB = 255". Empty when there is no colour to name.
static PageRecord::Color colorOf(IUnknown *owner, const char *property, const QString &name)
{
    enum Kind { Rgb = 1, OfTheme };
    const KVariant color = read(owner, property);
    // Passing the four texts to arg together fills them in one go, so nothing inside one of them
    // is taken for a place to fill.
    const auto say = [&](const char *member) {
        return QStringLiteral("%1.%2.%3 = %4").arg(name, QLatin1String(property), QLatin1String(member), literal(read(objectOf(color), member)));
    };
    switch (int(number(objectOf(color), "Type"))) {
    case Rgb:
        return { say("RGB") };
    case OfTheme:
        if (number(objectOf(color), "ObjectThemeColor") < 0)
            return {}; // several
        // Brightness refines the theme's colour and so follows it. At 0 it is left out, and the
        // colour is a single statement.
        return number(objectOf(color), "Brightness") ? PageRecord::Color { say("ObjectThemeColor"), say("Brightness") }
                                                     : PageRecord::Color { say("ObjectThemeColor") };
    default:
        return {};
    }
}

/// Members of a format that galleries and panes set at once.
struct Look {
    const char *format; ///< empty: the object itself
    // Separated by single spaces. The order counts: looksOf may stop after the first, and
    // formatChanges repeats the whole entry when the first one changes.
    const char *members;
    bool isSwitched; ///< the first member says with 0 that there is nothing else
};

// Entries are matched by their place, here and in the records. Each arrowhead has an entry of its
// own, as asMade recognizes it by its first statement and clears it alone.
constexpr Look kOfShapes[] = {
    { "", "Visible", false },
    { "", "AlternativeText", false },
    { "Fill", "Transparency", false },
    { "Line", "Visible Weight DashStyle Style", true },
    { "Line", "BeginArrowheadStyle BeginArrowheadLength BeginArrowheadWidth", false },
    { "Line", "EndArrowheadStyle EndArrowheadLength EndArrowheadWidth", false },
    { "Shadow", "Visible Style ForeColor Transparency Size Blur OffsetX OffsetY", true },
    { "Glow", "Radius Color Transparency", true },
    { "SoftEdge", "Radius", true },
    { "Reflection", "Type Transparency Size Offset Blur", true },
    { "TextFrame2", "WarpFormat", false },
    { "TextFrame2", "VerticalAnchor", false },
    { "TextFrame2", "WordWrap", false },
    { "TextFrame2", "AutoSize", false },
    { "TextFrame2", "MarginLeft", false },
    { "TextFrame2", "MarginTop", false },
    { "TextFrame2", "MarginRight", false },
    { "TextFrame2", "MarginBottom", false },
};

// Cropping has to stay last, and these entries right behind those of kOfShapes: shapeChanges finds
// it at 18 + 4 - 1 = 21.
constexpr Look kOfPictures[] = {
    { "PictureFormat", "Brightness", false },
    { "PictureFormat", "Contrast", false },
    { "PictureFormat", "Transparency", false },
    { "PictureFormat", "CropLeft CropTop CropRight CropBottom", false },
};

// Groups are read with this list too. Where Table answers no object, its entries stay empty.
constexpr Look kOfTables[] = {
    { "", "Visible", false },
    { "", "AlternativeText", false },
    { "Table", "FirstRow", false },
    { "Table", "LastRow", false },
    { "Table", "FirstCol", false },
    { "Table", "LastCol", false },
    { "Table", "HorizBanding", false },
    { "Table", "VertBanding", false },
};

// Statements come out in this order, so a title is switched on before its text is set.
constexpr Look kOfCharts[] = {
    { "", "HasTitle", false },
    { "ChartTitle", "Text", false },
    { "", "HasLegend", false },
};

// One member to an entry: effectChanges looks at the first one and no further.
constexpr Look kOfEffects[] = {
    { "Timing", "Duration", true },
    { "Timing", "TriggerType", true },
    { "Timing", "TriggerDelayTime", true },
    { "Timing", "RepeatCount", true },
    { "Timing", "AutoReverse", true },
    { "Timing", "RewindAtEnd", true },
    { "EffectParameters", "Direction", true },
    { "EffectParameters", "Amount", true },
    { "EffectInformation", "TextUnitEffect", true },
};

// formatChanges finds Size by the place that an entry has here, so the looks of letters must be
// read with this very list.
constexpr Look kOfLetters[] = {
    { "", "Name", false },
    { "", "NameFarEast", false },
    { "", "Size", false },
    { "", "Bold", false },
    { "", "Italic", false },
    { "", "UnderlineStyle", false },
    { "", "Strike", false },
    { "", "Caps", false },
    { "", "Spacing", false },
    { "", "BaselineOffset", false },
    { "Line", "Visible ForeColor Weight DashStyle", true },
    { "ShadowFormat", "Visible Style ForeColor Transparency Size Blur OffsetX OffsetY", true },
    { "Glow", "Radius Color Transparency", true },
    { "Reflection", "Type Transparency Size Offset Blur", true },
};

constexpr Look kOfParagraphs[] = {
    { "ParagraphFormat", "Alignment", false },
    { "ParagraphFormat", "LeftIndent", false },
    { "ParagraphFormat", "FirstLineIndent", false },
    { "ParagraphFormat", "SpaceBefore", false },
    { "ParagraphFormat", "SpaceAfter", false },
    { "ParagraphFormat", "SpaceWithin", false },
};

// The date has two entries, one for a format that the clock fills in and one for a fixed text. The
// fixed text has to stay last, as footersOf clears it there.
constexpr Look kOfFooters[] = {
    { "SlideNumber", "Visible", false },
    { "Footer", "Visible Text", true },
    { "DateAndTime", "Visible UseFormat Format", true },
    { "DateAndTime", "Visible Text", true },
};

// slideChanges takes the first entry as the transition. When EntryEffect changes, the other four
// are written again as well.
constexpr Look kOfSlides[] = { { "SlideShowTransition", "EntryEffect Duration AdvanceOnClick AdvanceOnTime AdvanceTime", false } };

// The result has one item per entry of the list, and in it one list of statements per member. A
// line of no visibility gives a single member, ".Line.Visible = 0"; a colour of the theme may take
// two statements.
template <size_t Count> static PageRecord::Looks looksOf(IUnknown *owner, const QString &name, const Look (&all)[Count])
{
    PageRecord::Looks looks;
    for (const Look &look : all) {
        QVector<QStringList> members;
        // An empty format stands for the owner itself, and then the path gets no further step.
        const KVariant format = *look.format ? read(owner, look.format) : KVariant(owner);
        const QString path = *look.format ? name + QLatin1Char('.') + QLatin1String(look.format) : name;
        for (const QByteArray &member : QByteArray(look.members).split(' ')) {
            // Marks of properties that differ within the object. They are no values to set, so
            // such a member gets no statement.
            constexpr int Mixed = -2, MixedLength = -100000;
            const KVariant value = objectOf(format) ? read(objectOf(format), member.constData()) : KVariant();
            // Objects and missing members count as 1 here. Otherwise a first member without a
            // number would look switched off and end the entry.
            const double size = objectOf(value) || value.vt == VT_EMPTY ? 1 : number(objectOf(format), member.constData());
            // -2 is a possible spacing between letters, but for a style or type it means mixed.
            // Hence it is dropped for these kinds and for paragraphs only.
            const bool isKind = !qstrcmp(look.format, "ParagraphFormat") || member.endsWith("Type") || member.endsWith("Style") || member.endsWith("Format");
            // Added even if nothing gets into it: members are compared by place, and a gap would
            // shift those behind it.
            members.append(QStringList());
            if (objectOf(value))
                members.last() = colorOf(objectOf(format), member.constData(), path);
            else if (value.vt != VT_EMPTY && !(isKind && size == Mixed) && size > MixedLength)
                members.last().append(QStringLiteral("%1.%2 = %3").arg(path, QLatin1String(member), literal(value)));
            // The members behind are left out of the record. Comparisons read them with value(),
            // which answers an empty list, so switching a shadow on later makes them all count as
            // new.
            if (look.isSwitched && members.size() == 1 && !size)
                break;
        }
        looks.append(members);
    }
    return looks;
}

/// part: "Fill" or "Line"
static PageRecord::Color colorOfShape(IUnknown *shape, const char *part)
{
    // Types above this one have no single colour and give nothing here; fillOf writes them for
    // fills.
    constexpr int Solid = 1;
    const KVariant format = read(shape, part);
    const QString name = QLatin1Char('.') + QLatin1String(part);
    if (!objectOf(format) || number(objectOf(format), "Type") > Solid)
        return {};
    // The name begins with a dot, so that callers can put the path of the shape before it.
    return number(objectOf(format), "Visible") ? colorOf(objectOf(format), "ForeColor", name)
                                               : PageRecord::Color { name + QLatin1String(".Visible = 0") };
}

// Builds the gradient anew instead of changing it: a plain one of two colours, then the stops,
// then the turn.
static PageRecord::Color gradientOf(IUnknown *fill)
{
    // Where the fill answers 0 or less for style or variant, 1 is written.
    PageRecord::Color lines { QStringLiteral(".Fill.TwoColorGradient(%1, %2)")
            .arg(qMax(1, int(number(fill, "GradientStyle")))).arg(qMax(1, int(number(fill, "GradientVariant")))) };
    const KVariant stops = read(fill, "GradientStops");
    const int count = int(number(objectOf(stops), "Count"));
    for (int i = 1; i <= count; ++i) {
        const Outcome stop = access(objectOf(stops), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(i)) });
        const KVariant color = read(objectOf(stop.value), "Color");
        // Inserting at 1, 2 and so on pushes the two stops of the new gradient behind those that
        // are wanted.
        lines.append(QStringLiteral(".Fill.GradientStops.Insert(%1, %2, %3, %4)").arg(int(number(objectOf(color), "RGB")))
                .arg(number(objectOf(stop.value), "Position")).arg(number(objectOf(stop.value), "Transparency")).arg(i));
        // Insert takes a plain colour. A stop that follows the theme is therefore set once more,
        // by its theme colour; value(0) also covers a colour that gave no statement.
        const PageRecord::Color exact = colorOf(objectOf(stop.value), "Color", QStringLiteral(".Fill.GradientStops(%1)").arg(i));
        if (exact.value(0).contains(QLatin1String("Theme")))
            lines += exact;
    }
    // The two that every gradient begins with.
    lines.append(QStringLiteral(".Fill.GradientStops.Delete(%1)").arg(count + 2));
    // From the back, so that the first deletion doesn't renumber the second. With three stops
    // there are five by now: the fifth goes, then the fourth.
    lines.append(QStringLiteral(".Fill.GradientStops.Delete(%1)").arg(count + 1));
    // A gradient that answers no angle gets no statement for one.
    const KVariant angle = read(fill, "GradientAngle");
    if (angle.vt != VT_EMPTY)
        lines.append(QStringLiteral(".Fill.GradientAngle = %1").arg(literal(angle)));
    return lines;
}

/// A link that waits may name any picture of people's: their own macro would read it.
static bool isSeen(const IKBlipAtom *picture) { return picture && (picture->source() || !picture->image().isNull()); }

/// owner: a shape, or the background of a slide.
static PageRecord::Fill fillOf(IUnknown *owner, const drawing::Fill &core)
{
    // Types that need more than a colour. The others, and a fill that is switched off, go to
    // colorOfShape.
    enum Type { Patterned = 2, Gradient = 3, Textured = 4, Picture = 6 };
    const KVariant format = read(owner, "Fill");
    PageRecord::Fill fill;
    fill.type = int(number(objectOf(format), "Type"));
    // A hidden fill still keeps its type in the record, but is written as ".Fill.Visible = 0".
    switch (number(objectOf(format), "Visible") ? fill.type : 0) {
    case Patterned:
        fill.statements.append(QStringLiteral(".Fill.Patterned(%1)").arg(int(number(objectOf(format), "Pattern"))));
        fill.statements += colorOf(objectOf(format), "ForeColor", QStringLiteral(".Fill"));
        fill.statements += colorOf(objectOf(format), "BackColor", QStringLiteral(".Fill"));
        break;
    case Gradient:
        fill.statements = gradientOf(objectOf(format));
        break;
    case Textured:
    case Picture:
        fill.picture = core.type() == drawing::FillPicture ? core.blip().blipAtom() : nullptr;
        // %file% stands until a line really uses the picture. Taking a record thus writes no
        // files. A picture that isn't seen gets no statement.
        if (isSeen(fill.picture.get()))
            fill.statements.append(fill.type == Picture ? QStringLiteral(".Fill.UserPicture(%file%)") : QStringLiteral(".Fill.UserTextured(%file%)"));
        break;
    default:
        fill.statements = colorOfShape(owner, "Fill");
    }
    return fill;
}

/// Where a macro finds the picture again: a copy beside the macros.
static QString fileOf(const IKBlipAtom *picture)
{
    // The source is preferred to the loaded image, whose raw data is read only when there is none.
    const QByteArray bytes = picture->source() ? picture->source()->read() : picture->image().rawData();
    const zpt::PictureFormat *format = zpt::pictureFormatOfBlip(picture->type());
    // Named by its content: the same picture leads to the same file, however often it is used, and
    // another one gets a name of its own.
    const QString name = QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Sha1).toHex().left(12));
    const QString path = QStringLiteral("%1/pictures/%2.%3").arg(KMacroStore::userFolder(), name, QString::fromLatin1(format ? format->suffix() : "png"));
    QDir().mkpath(QFileInfo(path).path());
    // An existing file holds the same bytes, going by its name, so it isn't written again. The
    // folder has to be made before this.
    if (!QFileInfo::exists(path))
        writeWholeFile(path, bytes);
    return literal(path);
}

// Splits a text into stretches of one look. Start counts from 1, as Characters does. A shape
// without a text range gives none.
static QVector<PageRecord::Letters> lettersOf(IUnknown *shape)
{
    QVector<PageRecord::Letters> letters;
    const KVariant frame = read(shape, "TextFrame2"), range = read(objectOf(frame), "TextRange");
    if (!objectOf(range))
        return letters;
    const Outcome runs = access(objectOf(range), QStringLiteral("Runs"), Access::Call, {});
    for (int i = 1, count = int(number(objectOf(runs.value), "Count")); i <= count; ++i) {
        const Outcome run = access(objectOf(runs.value), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(i)) });
        const KVariant font = read(objectOf(run.value), "Font"), fill = read(objectOf(font), "Fill");
        const PageRecord::Letters own { int(number(objectOf(run.value), "Start")), int(number(objectOf(run.value), "Length")),
            colorOf(objectOf(fill), "ForeColor", QStringLiteral(".Font.Fill")), colorOf(objectOf(font), "Highlight", QStringLiteral(".Font")),
            looksOf(objectOf(font), QStringLiteral(".Font"), kOfLetters) };
        // Runs may differ in something that isn't recorded. Neighbours that look alike here become
        // one: letters 1 to 5 and a run of 4 from 6 on make a length of 6 + 4 - 1 = 9.
        if (!letters.isEmpty() && letters.last().color == own.color && letters.last().highlight == own.highlight
            && letters.last().looks == own.looks)
            letters.last().length = own.start + own.length - letters.last().start;
        else
            letters.append(own);
    }
    return letters;
}

// One level per paragraph, from 1 as scripts count, while the model counts from 0.
static QVector<int> levelsOf(drawing::AbstractTextFrame *frame)
{
    QVector<int> levels;
    AbstractTextStream *text = frame ? frame->textstream() : nullptr;
    for (int i = 0; text && i < text->GetParaCount(); ++i) {
        zbase::tv_stdptr<zav::KPropertyBag> format;
        TxBeanGCPRange place;
        // The place is needed for its length: a last paragraph of one character holds nothing but
        // its mark.
        text->GetCurPapx(i, format.put(), &place, 0);
        // Macros can't reach an empty last paragraph: there it is like the one before, until something is written.
        const bool isReached = !i || place.length > 1 || i + 1 < text->GetParaCount();
        // last() is safe to call, because the first paragraph counts as reached and has been added
        // by then.
        levels.append(isReached ? 1 + int(getPropBagValue(format.get(), Pap::Level)) : levels.last());
    }
    return levels;
}

static PageRecord::Looks footersOf(IUnknown *slide)
{
    // The date is read apart from the rest, to learn whether a clock fills it in.
    const KVariant all = read(slide, "HeadersFooters"), date = read(objectOf(all), "DateAndTime");
    PageRecord::Looks footers = looksOf(objectOf(all), QStringLiteral(".HeadersFooters"), kOfFooters);
    // Clears the entry but leaves it in place, as footers are compared by number.
    if (number(objectOf(date), "UseFormat"))
        footers.last().clear(); // the clock writes it
    return footers;
}

// Texts of all slides are kept this way, with far less detail than the shapes of the shown one.
static QVector<PageRecord::Shape> textsOf(ISlide *slide)
{
    QVector<PageRecord::Shape> texts;
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        // Added before the test, so that skipped placeholders keep their place. otherTexts makes
        // Placeholders(n) from it.
        texts.append(PageRecord::Shape());
        drawing::AbstractTextFrame *frame = shape->textFrame();
        if (!frame || !frame->hasText() || isHeaderFooterType(shape->placeholderType()))
            continue;
        // The stream ends with a mark of its own that is no part of what people wrote.
        texts.last().text = frame->textstream()->text().chopped(1);
        texts.last().levels = levelsOf(frame);
    }
    return texts;
}

// held owns the item, and the caller keeps it as long as the pointer is in use. Using the same one
// for the next item gives up the former.
static IUnknown *itemOf(const KVariant &list, int index, Outcome *held)
{
    *held = access(objectOf(list), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(index)) });
    return objectOf(held->value);
}

/// The style of a table may have made it lighter, which a new colour of the theme alone would keep.
static QString cellColor(IUnknown *owner, const char *property, const QString &name)
{
    // The plain colour goes first and the theme's after it. The last statement holds, but the
    // first one clears what the style did.
    PageRecord::Color lines = colorOf(owner, property, name);
    if (lines.value(0).contains(QLatin1String("Theme")))
        lines.prepend(QStringLiteral("%1.%2.RGB = %3").arg(name, QLatin1String(property), literal(read(objectOf(read(owner, property)), "RGB"))));
    // A cell has one string for each look, so several statements share it, a line each.
    // tableChanges splits them again.
    return lines.join(QLatin1Char('\n'));
}

/// What happens at a click on a shape or on words.
static QStringList actionOf(IUnknown *owner)
{
    // The actions that need more than their number: an address, or the name of what is run.
    enum Action { OpenLink = 7, RunMacro = 8, RunProgram = 9 };
    const QString path = QStringLiteral(".ActionSettings(1).");
    Outcome held;
    // Item 1 is the click, the same that the path above names.
    IUnknown *click = itemOf(read(owner, "ActionSettings"), 1, &held);
    const int action = int(number(click, "Action"));
    QStringList lines;
    // A link is left out here, since setting its address below says it already. No action at all
    // gives no lines.
    if (action > 0 && action != OpenLink)
        lines.append(path + QStringLiteral("Action = %1").arg(action));
    if (action == RunMacro || action == RunProgram)
        lines.append(path + QLatin1String("Run = ") + literal(read(click, "Run")));
    // For other actions this is no object, and the three reads below then find nothing.
    const KVariant link = action == OpenLink ? read(click, "Hyperlink") : KVariant();
    for (const char *member : { "Address", "SubAddress", "ScreenTip" }) {
        const QString value = read(objectOf(link), member).toQString();
        if (!value.isEmpty())
            lines.append(path + QStringLiteral("Hyperlink.%1 = %2").arg(QLatin1String(member), literal(value)));
    }
    return lines;
}

// Goes through the stretches of one font in the model, because actions of words hang on their font
// there.
static QVector<PageRecord::Link> linksOf(IUnknown *range, drawing::AbstractTextFrame *frame)
{
    QVector<PageRecord::Link> links;
    AbstractTextStream *text = frame ? frame->textstream() : nullptr;
    for (int span = 0, end = 0; text && end < text->GetLength(); ++span) {
        TxBeanGCPRange place;
        zbase::tv_stdptr<KTextFontBase> font;
        // Without this an empty or failed stretch would leave end where it is, and the loop would
        // go on forever.
        if (FAILED(text->GetFontByIndex(span, font.put(), &place)) || place.length <= 0)
            break;
        end = place.end();
        auto *own = dynamic_cast<KVynTextFont *>(font.get());
        // A link up to the end would otherwise include the closing mark. A stretch of that mark
        // alone shrinks to 0 and is skipped.
        place.length = std::min(place.length, text->GetLength() - 1 - place.start); // the last mark is no word
        if (!own || !own->actions() || place.length <= 0)
            continue;
        // The model counts letters from 0, Characters from 1. The action is then read from the
        // script's view of the same words.
        const Outcome words = access(range, QStringLiteral("Characters"), Access::Call, { KVariant(int32_t(place.start + 1)), KVariant(int32_t(place.length)) });
        links.append({ place.start + 1, place.length, actionOf(objectOf(words.value)) });
    }
    return links;
}

// Fills sizes, style and cells. All three lists of cells have the same rows and columns, so one
// pair of numbers fits them all.
static void readTable(const KVariant &table, PageRecord::Shape *shape)
{
    constexpr int Most = 400; // reading more takes too long after each step
    const KVariant rows = read(objectOf(table), "Rows"), columns = read(objectOf(table), "Columns"), style = read(objectOf(table), "Style");
    const int height = int(number(objectOf(rows), "Count")), width = int(number(objectOf(columns), "Count"));
    shape->tableStyle = QStringLiteral(".Table.ApplyStyle(%1)").arg(literal(read(objectOf(style), "Id")));
    Outcome held;
    // The number is read before held takes the next column, so one holder is enough.
    for (int i = 1; i <= width; ++i)
        shape->columnWidths.append(number(itemOf(columns, i, &held), "Width"));
    for (int i = 1; i <= height; ++i)
        shape->rowHeights.append(number(itemOf(rows, i, &held), "Height"));
    // A table of 20 by 20 is still read; with one row more its cells stay empty, while sizes and
    // style are known.
    for (int row = 1; row <= height && height * width <= Most; ++row) {
        shape->cells.append(QStringList());
        shape->cellFills.append(QStringList());
        shape->cellColors.append(QStringList());
        for (int column = 1; column <= width; ++column) {
            const Outcome cell = access(objectOf(table), QStringLiteral("Cell"), Access::Call, { KVariant(int32_t(row)), KVariant(int32_t(column)) });
            const KVariant face = read(objectOf(cell.value), "Shape"), frame = read(objectOf(cell.value), "TextFrame"), range = read(objectOf(frame), "TextRange");
            shape->cells.last().append(read(objectOf(range), "Text").toQString());
            const KVariant fill = read(objectOf(face), "Fill"), font = read(objectOf(range), "Font");
            // A cell without fill is written as such, or a macro would leave it the colour of the
            // table's style.
            shape->cellFills.last().append(number(objectOf(fill), "Visible") ? cellColor(objectOf(fill), "ForeColor", QStringLiteral(".Fill"))
                                                                            : QStringLiteral(".Fill.Visible = 0"));
            shape->cellColors.last().append(cellColor(objectOf(font), "Color", QStringLiteral(".TextFrame.TextRange.Font")));
        }
    }
}

// Reads a chart's sheet and the part of it that the chart shows. Used for real charts and, in
// asMade, for the examples of a new one.
static PageRecord::Data dataOf(const chart::Node &markup, const chart::Workbook &book)
{
    constexpr int Most = 400; // as in tables
    PageRecord::Data data;
    const int height = book.rowCount(), width = book.columnCount();
    // Multiplied in 64 bits, as a large sheet could exceed an int. Too large a sheet leaves the
    // cells empty, which dataChanges takes as nothing to say.
    for (int row = 0; row < height && qint64(height) * width <= Most; ++row) {
        data.cells.append(QStringList());
        for (int column = 0; column < width; ++column) {
            const chart::Cell &cell = book.cell(row, column);
            // Kept as JavaScript already: numbers with 15 digits, texts in quotes, and nothing for
            // other cells, which dataChanges turns into ClearContents.
            data.cells.last().append(cell.kind == chart::Cell::Number ? QString::number(cell.number, 'g', 15)
                    : cell.kind == chart::Cell::Text                  ? literal(cell.text)
                                                                      : QString());
        }
    }
    bool inColumns = true;
    const chart::Range shown = chart::sourceRange(markup, &inColumns);
    // The second argument is 2 when the series stand in columns and 1 when they stand in rows.
    if (!shown.isEmpty())
        data.range = QStringLiteral(".Chart.SetSourceData(%1, %2)").arg(literal(shown.toFormula())).arg(inColumns ? 2 : 1);
    return data;
}

/// A number as people write it.
static QString written(double number)
{
    // Two decimals: 12.3456 becomes 12.35, and 100 stays 100 without zeros behind it.
    return QString::number(std::round(number * 100) / 100, 'g', 10);
}

// A connector is made by its two ends, not by a box, so turn and flips have to go into the points.
static QString connectorMaker(IUnknown *connector, const PageRecord::Shape &known)
{
    const QRectF box(known.left, known.top, known.width, known.height);
    // Moves the centre of the box to the origin, turns, and moves it back; without these moves it
    // would turn about the corner of the slide. Qt applies the left factor first.
    const QTransform turn = QTransform::fromTranslate(-box.center().x(), -box.center().y()) * QTransform().rotate(known.rotation)
        * QTransform::fromTranslate(box.center().x(), box.center().y());
    const auto end = [&](bool right, bool bottom) { return turn.map(QPointF(right ? box.right() : box.left(), bottom ? box.bottom() : box.top())); };
    // Unflipped it runs from top left to bottom right. With a box at 100, 50 of 200 by 100 that is
    // flipped down, it runs from 100, 150 to 300, 50.
    const QPointF first = end(known.isFlippedAcross, known.isFlippedDown), last = end(!known.isFlippedAcross, !known.isFlippedDown);
    return QStringLiteral("AddConnector(%1, %2, %3, %4, %5)").arg(int(number(objectOf(read(connector, "ConnectorFormat")), "Type")))
        .arg(written(first.x()), written(first.y()), written(last.x()), written(last.y()));
}

// Looks into groups at every depth and stops at the first text.
static bool hasWords(const drawing::AbstractShape *shape)
{
    const auto *group = dynamic_cast<const drawing::GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i) {
        if (hasWords(group->childAt(i)))
            return true;
    }
    return shape->textFrame() && shape->textFrame()->hasText();
}

/// How one like it comes onto a page.
static QString makerOf(IUnknown *shape, const PageRecord::Shape &known)
{
    // Gives the call without page and variable, which makingLine adds. An empty answer means that
    // no macro can make such a shape, and canMakeShapes relies on that.
    enum Kind { AutoShape = 1, Callout = 2, Freeform = 5, Line = 9, Placeholder = 14, TextBox = 17 };
    // The end that most calls share, closing bracket included.
    const QString place = QStringLiteral("%1, %2, %3, %4)").arg(written(known.left), written(known.top), written(known.width), written(known.height));
    // Tables, charts and diagrams are asked for first, since the tests below go by more general
    // kinds and might claim them too.
    if (!known.cells.isEmpty())
        return QStringLiteral("AddTable(%1, %2, ").arg(known.cells.size()).arg(known.cells.first().size()) + place;
    if (number(shape, "HasChart"))
        return QStringLiteral("AddChart(%1, ").arg(known.chartType) + place;
    if (number(shape, "HasSmartArt") && hasWords(getCoreShapeOfApiShape(shape)))
        return {}; // a new one is empty
    if (number(shape, "HasSmartArt")) {
        const KVariant diagram = read(shape, "SmartArt"), layout = read(objectOf(diagram), "Layout");
        return QStringLiteral("AddSmartArt(%1, ").arg(literal(read(objectOf(layout), "Id"))) + place;
    }
    // %file% is replaced in makingLine, when the line is needed. A picture that isn't seen can't
    // be made.
    if (known.picture)
        return isSeen(known.picture.get()) ? QStringLiteral("AddPicture(%file%, 0, -1, ") + place : QString();
    if (number(shape, "Connector") || known.type == Line)
        return connectorMaker(shape, known);
    QStringList points;
    // Other types ask for no points and go on. A freeform without points ends at the last line
    // with an empty answer.
    for (const QPointF &point : known.type == Freeform ? curveOf(getCoreShapeOfApiShape(shape)) : QVector<QPointF>())
        points.append(QStringLiteral("[%1, %2]").arg(written(point.x()), written(point.y())));
    if (!points.isEmpty())
        return QStringLiteral("AddCurve([%1])").arg(points.join(QLatin1String(", ")));
    if (known.type == TextBox)
        return QStringLiteral("AddTextbox(1, ") + place;
    // A placeholder is made as an ordinary shape of its outline. Whatever is of another type has
    // no maker.
    const bool isPlain = known.type == AutoShape || known.type == Callout || known.type == Placeholder;
    return isPlain ? QStringLiteral("AddShape(%1, ").arg(qMax(1, int(number(shape, "AutoShapeType")))) + place : QString();
}

// Kept as texts, so that equal means equal in the ten digits that literal writes.
static QStringList adjustmentsOf(IUnknown *shape)
{
    QStringList values;
    const KVariant adjustments = read(shape, "Adjustments");
    for (int i = 1, count = int(number(objectOf(adjustments), "Count")); i <= count; ++i)
        values.append(literal(access(objectOf(adjustments), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(i)) }).value));
    return values;
}

/// What the ends of a connector hold on to.
static QStringList docksOf(IUnknown *connector, const ShapeList &shapes, const QString &page)
{
    // Two entries, the beginning and then the end, empty where nothing is held. shapeChanges tells
    // the ends apart by this order.
    const KVariant format = read(connector, "ConnectorFormat");
    QStringList docks;
    for (const char *end : { "Begin", "End" }) {
        // Puts the names together, such as BeginConnectedShape and EndConnectionSite, so one loop
        // serves both ends.
        const auto ask = [&](const char *what) { return read(objectOf(format), (QByteArray(end) + what).constData()); };
        const KVariant other = ask("ConnectedShape");
        docks.append(!objectOf(other) ? QString()
                                      : QStringLiteral(".ConnectorFormat.%1Connect(%2, %3)")
                                            .arg(QLatin1String(end), shapes.path(page, int(number(objectOf(other), "ZOrderPosition"))), literal(ask("ConnectionSite"))));
    }
    return docks;
}

// The maker holds the arguments of AddEffect: shape, effect, level, trigger and whether it is an
// exit. effectChanges takes it apart again, so their order and the ", " between them must stay.
static QVector<PageRecord::Effect> effectsOf(IUnknown *slide, const QString &page, const ShapeList &shapes)
{
    QVector<PageRecord::Effect> effects;
    const KVariant line = read(slide, "TimeLine"), sequence = read(objectOf(line), "MainSequence");
    for (int i = 1, count = int(number(objectOf(sequence), "Count")); i <= count; ++i) {
        Outcome held;
        IUnknown *effect = itemOf(sequence, i, &held);
        const KVariant shape = read(effect, "Shape"), timing = read(effect, "Timing"), more = read(effect, "EffectInformation");
        // The level counts only for effects of single paragraphs; an effect of the whole shape is
        // written with 0.
        const int paragraph = int(number(effect, "Paragraph")), level = paragraph ? int(number(objectOf(more), "BuildLevel")) : 0;
        effects.append({ modelBehind(effect).second, paragraph,
            QStringLiteral("%1, %2, %3, %4, %5").arg(shapes.path(page, int(number(objectOf(shape), "ZOrderPosition"))))
                .arg(int(number(effect, "EffectType"))).arg(level).arg(int(number(objectOf(timing), "TriggerType"))).arg(QLatin1String(number(effect, "Exit") != 0 ? "true" : "false")),
            looksOf(effect, {}, kOfEffects) });
    }
    return effects;
}

/// But for its id, its place among the others and what only shapes of the page itself have.
static void readShape(IUnknown *object, drawing::AbstractShape *core, PageRecord::Shape *shape)
{
    // The caller has set the path before, as items of a group build theirs on it. Everything else
    // is read in an order in which makerOf finds what it needs.
    shape->type = int(number(object, "Type"));
    shape->name = read(object, "Name").toQString();
    shape->left = number(object, "Left");
    shape->top = number(object, "Top");
    shape->width = number(object, "Width");
    shape->height = number(object, "Height");
    shape->rotation = number(object, "Rotation");
    shape->isFlippedAcross = core->horizontalFlipped();
    shape->isFlippedDown = core->verticalFlipped();
    shape->keepsProportions = number(object, "LockAspectRatio");
    // The record holds on to the picture itself, so that a file can still be written from it
    // later.
    if (core->isPicture())
        shape->picture = core->picture().blip().blipAtom();
    const bool isTable = number(object, "HasTable"), isGroup = core->isGroupShape();
    if (isTable)
        readTable(read(object, "Table"), shape);
    // Fields of the grid less the cells found in it. Three rows of four with one pair merged give
    // 12 - 11 = 1. canTell compares this number.
    if (const auto *table = dynamic_cast<const objtable::TableGraphic *>(core->getGraphicData()))
        shape->joinedCells = table->getRowCount() * table->getColCount() - int(table->cellsIn(table->wholeRange()).size());
    // The type comes from the API and the data from the model. Without a workbook the data stays
    // empty.
    if (const chart::KCTChartLayer *content = chart::chartOf(core)) {
        shape->chartType = int(number(objectOf(read(object, "Chart")), "ChartType"));
        if (const auto book = content->workbook())
            shape->data = dataOf(content->shown(), *book);
    }
    // Not earlier: makerOf looks at cells, picture and chart type, which the lines above fill in.
    shape->maker = makerOf(object, *shape);
    const KVariant frame = read(object, "TextFrame");
    if (!isTable && !isGroup && number(objectOf(frame), "HasText")) { // else asking would make one
        const KVariant range = read(objectOf(frame), "TextRange");
        shape->text = read(objectOf(range), "Text").toQString();
        shape->letters = lettersOf(object);
        // Levels and links need the model's text frame, while letters and paragraphs are read
        // through the API.
        shape->levels = levelsOf(core->textFrame());
        shape->links = linksOf(objectOf(range), core->textFrame());
        const KVariant all = read(object, "TextFrame2");
        shape->paragraphs = looksOf(objectOf(read(objectOf(all), "TextRange")), QStringLiteral(".TextFrame2.TextRange"), kOfParagraphs);
    }
    // Tables have fills by cell, and groups leave them to their members.
    if (!isTable && !isGroup) {
        shape->fill = fillOf(object, core->fill());
        shape->line = colorOfShape(object, "Line");
    }
    shape->looks = isTable || isGroup ? looksOf(object, {}, kOfTables) : looksOf(object, {}, kOfShapes);
    // Right after the looks of shapes and before those of charts, because shapeChanges counts on
    // finding the cropping there.
    if (shape->picture)
        shape->looks += looksOf(object, {}, kOfPictures);
    if (shape->chartType)
        shape->looks += looksOf(objectOf(read(object, "Chart")), QStringLiteral(".Chart"), kOfCharts);
    shape->adjustments = adjustmentsOf(object);
    shape->action = actionOf(object);
    const bool isDiagram = number(object, "HasSmartArt");
    // For other shapes this is no object, its count is 0, and the loop doesn't run.
    const KVariant diagram = isDiagram ? read(object, "SmartArt") : KVariant(), points = read(objectOf(diagram), "AllNodes");
    for (int i = 1, count = int(number(objectOf(points), "Count")); i <= count; ++i) {
        Outcome held;
        shape->points.append(read(itemOf(points, i, &held), "Text").toQString());
    }
    // A diagram may be a group as well, but its boxes are recorded as points, not as shapes.
    const KVariant inner = isGroup && !isDiagram ? read(object, "GroupItems") : KVariant();
    for (int i = 1, count = int(number(objectOf(inner), "Count")); i <= count; ++i) {
        Outcome held;
        IUnknown *item = itemOf(inner, i, &held);
        drawing::AbstractShape *part = item ? getCoreShapeOfApiShape(item) : nullptr;
        // A group within the group is passed over. The number i goes on, so the paths of the
        // others stay right.
        if (!part || part->isGroupShape())
            continue;
        shape->inner.append(PageRecord::Shape());
        // Id and path go in before the call, which fills the rest. It goes no deeper than this, as
        // groups were skipped.
        shape->inner.last().id = int(number(item, "Id"));
        shape->inner.last().path = QStringLiteral("%1.GroupItems(%2)").arg(shape->path).arg(i);
        readShape(item, part, &shape->inner.last());
    }
}

// 0 when the slide gives no id.
static int idOf(ISlide *slide)
{
    int id = 0;
    slide->getSlideId(&id);
    return id;
}

static zbase::tv_stdptr<ISlide> shownSlide(KVPresentation *presentation)
{
    auto *window = presentation ? dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow()) : nullptr;
    zbase::tv_stdptr<ISlide> shown;
    // An answer other than S_OK, even another success code, means that no slide is displayed.
    return window && window->selection()->GetDisplayedSlide(shown.put()) == S_OK ? shown : nullptr;
}

// The id of the slide, which stays the same when slides are moved; 0 when none is shown.
int PageRecord::shownNow()
{
    const auto shown = shownSlide(KVApplication::getInstance()->activePresentation());
    return shown ? idOf(shown.get()) : 0;
}

QString PageRecord::markedText()
{
    // Asked for other types of selection, this gives an empty text.
    constexpr int Text = 3;
    const KVariant window = read(static_cast<IKCoreObject *>(KVApplication::getInstance()), "ActiveWindow"), selection = read(objectOf(window), "Selection");
    const KVariant range = number(objectOf(selection), "Type") == Text ? read(objectOf(selection), "TextRange") : KVariant();
    return read(objectOf(range), "Text").toQString();
}

// Makes a text that was marked as a whole and typed over look empty before. With "Plan A" marked
// and "Plan B" typed, textChange then sets the whole text and not just the last letter.
static void forgetReplacedIn(QVector<PageRecord::Shape> *shapes, const QString &marked, const QVector<PageRecord::Shape> &after)
{
    // Pairs shapes by their place. When some came or went the places don't fit, and nothing is
    // forgotten.
    for (int i = 0; i < shapes->size() && shapes->size() == after.size(); ++i) {
        PageRecord::Shape &shape = (*shapes)[i];
        // A text that still equals the marked one wasn't replaced and stays in the record.
        if (shape.text == marked && after[i].text != marked)
            shape.text.clear();
        forgetReplacedIn(&shape.inner, marked, after[i].inner);
    }
}

void PageRecord::forgetReplaced(const QString &marked, const PageRecord &after)
{
    forgetReplacedIn(&shapes, marked, after.shapes);
    // Slides missing on the other side give an empty list of texts, and the sizes then keep them
    // from being compared.
    for (int i = 0; i < looks.size(); ++i)
        forgetReplacedIn(&looks[i].texts, marked, after.looks.value(i).texts);
    if (notes == marked && after.notes != marked)
        notes.clear();
}

// before is the record to compare with later. With it, shapes that are new on the same slide get
// variables; without it none are added. The record stays partly empty when there is no
// presentation or no shown slide.
PageRecord PageRecord::now(const PageRecord *before)
{
    PageRecord record;
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!presentation || !presentation->coreDocument())
        return record;
    ISlides *slides = presentation->coreDocument()->slides();
    // The list has no count here: item answers null behind the last slide.
    for (int i = 0; ISlide *slide = slides->item(i); ++i)
        record.slides.append(idOf(slide));
    zbase::tv_stdptr<vynoldapi::Slides> all;
    forScripts(presentation)->get_Slides(all.put());
    for (int i = 1; i <= record.slides.size(); ++i) {
        Outcome held;
        IUnknown *slide = itemOf(KVariant(static_cast<IUnknown *>(all.get())), i, &held);
        // One entry per slide, in the order of record.slides, which other functions rely on when
        // they look up by index. The API counts from 1 and the model from 0.
        record.looks.append({ read(objectOf(read(slide, "Design")), "Name").toQString(), looksOf(slide, {}, kOfSlides), footersOf(slide), textsOf(slides->item(i - 1)) });
    }

    constexpr int Fits = 0;
    const KVariant setup = read(forScripts(presentation), "PageSetup"), designs = read(forScripts(presentation), "Designs");
    // Kept as the whole statement: differences compares it and writes it as it is.
    record.size = QStringLiteral("deck.PageSetup.SetSlideSize(%1, %2, %3)").arg(written(number(objectOf(setup), "SlideWidth")), written(number(objectOf(setup), "SlideHeight"))).arg(Fits);
    for (int i = 1, count = int(number(objectOf(designs), "Count")); i <= count; ++i) {
        Outcome held;
        const KVariant master = read(itemOf(designs, i, &held), "SlideMaster"), theme = read(objectOf(master), "Theme"), colors = read(objectOf(theme), "ThemeColorScheme");
        for (int color = 1, all = int(number(objectOf(colors), "Count")); color <= all; ++color) {
            const Outcome found = access(objectOf(colors), QStringLiteral("Colors"), Access::Call, { KVariant(int32_t(color)) });
            // Number of design and colour are part of the text, so a colour counts as changed if
            // its statement isn't in the older record.
            record.themeColors.append(QStringLiteral("deck.Designs(%1).SlideMaster.Theme.ThemeColorScheme.Colors(%2).RGB = %3")
                    .arg(i).arg(color).arg(literal(read(objectOf(found.value), "RGB"))));
        }
    }

    const auto shown = shownSlide(presentation);
    // Slides, designs, size and theme are known by now. Shapes, notes, effects and background
    // belong to the shown slide and stay empty.
    if (!shown)
        return record;
    record.shown = idOf(shown.get());
    // Scripts name slides by place, so the id is turned into one here.
    const QString page = QStringLiteral("deck.Slides(%1)").arg(record.slides.indexOf(record.shown) + 1);
    const Outcome slide = access(all.get(), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(record.slides.indexOf(record.shown) + 1)) });
    const KVariant shapes = read(objectOf(slide.value), "Shapes");
    const ShapeList list(objectOf(shapes));
    // Counts the header and footer placeholders too, which the loop below leaves out.
    record.shapeCount = list.count();
    for (int i = 1; i <= list.count(); ++i) {
        IUnknown *object = list.at(i);
        drawing::AbstractShape *core = getCoreShapeOfApiShape(object);
        const VynIndividualShape *placeholder = core ? asPlaceholder(core) : nullptr;
        // Dates, footers and slide numbers are recorded by footersOf for each slide, and would be
        // said twice here.
        if (!core || (placeholder && isHeaderFooterType(placeholder->placeholderType())))
            continue;
        Shape shape;
        shape.id = int(number(object, "Id"));
        // An id alone isn't enough: a shape whose id now belongs to a picture, or the other way
        // round, counts as another one. shapeIn uses the same rule.
        const auto isThis = [&](const Shape &old) { return old.id == shape.id && bool(old.picture) == core->isPicture(); };
        // Before path is asked below, since that answers the variable from here on. Another slide
        // would make all its shapes look new, hence the test for the shown one.
        if (before && before->shown == record.shown && std::none_of(before->shapes.begin(), before->shapes.end(), isThis))
            addVariable(object);
        shape.number = i;
        shape.path = list.path(page, i);
        readShape(object, core, &shape);
        // Connectors get two entries even when they hold on to nothing. Other shapes have none,
        // and asMade tells them apart by this.
        if (number(object, "Connector"))
            shape.docks = docksOf(object, list, page);
        record.shapes.append(shape);
    }
    zbase::tv_stdptr<IKShape> notes;
    if (shown->getNotesPage() && SUCCEEDED(shown->getNotesPage()->getNotesTextShape(notes.put())) && notes) {
        const drawing::AbstractTextFrame *text = notes->coreShape()->textFrame();
        // Without the closing mark, as in textsOf.
        record.notes = text && text->hasText() ? text->textstream()->text().chopped(1) : QString();
    }
    // After the loop over the shapes, so that the paths of animated shapes already use their new
    // variables.
    record.effects = effectsOf(objectOf(slide.value), page, list);
    // An empty background stands for one that follows the master, and backgroundChange reads it
    // so.
    if (!number(objectOf(slide.value), "FollowMasterBackground")) {
        const KVariant background = read(objectOf(slide.value), "Background");
        Outcome held;
        record.background = fillOf(itemOf(background, 1, &held), drawing::Fill());
    }
    return record;
}

/// People drag one slide or animation, or some together.
static void addMoves(const QString &list, QVector<int> slides, const QVector<int> &wanted, QStringList *lines)
{
    // Carries out on the list what the written line will do, so later numbers fit the order at
    // that moment. Places count from 0 here and from 1 in the line.
    const auto move = [&](int from, int to) {
        lines->append(QStringLiteral("%1(%2).MoveTo(%3)").arg(list).arg(from + 1).arg(to + 1));
        slides.move(from, to);
    };
    for (int i = 0; i < slides.size(); ++i) {
        if (slides[i] == wanted[i])
            continue;
        // Tries whether taking this one to its place settles everything. From 1, 2, 3, 4 to 2, 3,
        // 4, 1 that is one line, (1).MoveTo(4), where bringing the others forward would take
        // three.
        QVector<int> down = slides;
        const int to = wanted.indexOf(slides[i]);
        down.move(i, to);
        // Otherwise the one that belongs here is fetched. Both lists must hold the same ids, or
        // its place would be -1.
        down == wanted ? move(i, to) : move(slides.indexOf(wanted[i]), i);
    }
}

namespace {
/// Letters, or paragraphs, from begin on that went and came.
struct Exchange {
    // Works on texts and lists alike: it counts what is equal at the start and at the end, and the
    // rest between is the change.
    template <class List> Exchange(const List &old, const List &now)
    {
        const int shorter = std::min(old.size(), now.size());
        int end = 0;
        while (begin < shorter && old[begin] == now[begin])
            ++begin;
        // Stops where the equal start begins. For "aa" and "aaa" the start takes two letters, so
        // the end may take none; counted twice, gone would be negative.
        while (end < shorter - begin && old[old.size() - 1 - end] == now[now.size() - 1 - end])
            ++end;
        gone = old.size() - begin - end;
        come = now.size() - begin - end;
    }
    int begin = 0, gone = 0, come = 0;
};
}

// Chooses the smallest statement that makes one text of the other, named by the new path. What
// isn't touched keeps its look.
static QString textChange(const PageRecord::Shape &before, const PageRecord::Shape &after)
{
    const QString range = after.path + QStringLiteral(".TextFrame.TextRange");
    // Nothing to build on, or nothing left: the text is set as a whole.
    if (before.text.isEmpty() || after.text.isEmpty())
        return QStringLiteral("%1.Text = %2").arg(range, literal(after.text));
    const Exchange edit(before.text, after.text);
    const QString come = after.text.mid(edit.begin, edit.come);
    // The whole old text is still there at the start, so the new letters are added behind: "Plan"
    // to "Plans" inserts "s".
    if (edit.begin == before.text.size())
        return QStringLiteral("%1.InsertAfter(%2)").arg(range, literal(come));
    // Letters came and none went. "Pan" to "Plan" writes Characters(2, 1).InsertBefore("l"). There
    // is a letter at that place, because additions at the end were dealt with above.
    if (!edit.gone)
        return QStringLiteral("%1.Characters(%2, 1).InsertBefore(%3)").arg(range).arg(edit.begin + 1).arg(literal(come));
    // "cat" to "cut" replaces Characters(2, 1) by "u". If letters only went, the new text is empty
    // and this deletes them.
    return QStringLiteral("%1.Characters(%2, %3).Text = %4").arg(range).arg(edit.begin + 1).arg(edit.gone).arg(literal(come));
}

/// New paragraphs have the level of the one in which people wrote them.
static QStringList levelChanges(const PageRecord::Shape &before, const PageRecord::Shape &after)
{
    // Paragraphs end with a return, so splitting there gives one item for each level.
    const QStringList old = before.text.split(QLatin1Char('\r')), now = after.text.split(QLatin1Char('\r'));
    const Exchange edit(old, now);
    QStringList lines;
    for (int i = 0; i < after.levels.size(); ++i) {
        // Finds the old paragraph whose level a macro would leave here. With one inserted as the
        // second of now four, the first keeps source 0, the new one takes 1, and those behind it
        // move back by one. At the end of the text the last old paragraph is the source.
        const int source = i < edit.begin ? i
            : i >= edit.begin + edit.come ? i - edit.come + edit.gone
                                          : std::min(edit.begin, old.size() - 1);
        // Paragraphs of a text that was empty have no recorded level and count as level 1.
        if (before.levels.value(source, 1) != after.levels[i])
            lines.append(QStringLiteral("%1.TextFrame.TextRange.Paragraphs(%2).IndentLevel = %3").arg(after.path).arg(i + 1).arg(after.levels[i]));
    }
    return lines;
}

/// known: the slide whose shapes are compared one by one.
static QStringList otherTexts(const PageRecord &before, const PageRecord &after, int known)
{
    // Compares the placeholders of slides by text and level. With known at 0 no slide is left out,
    // as ids of slides aren't 0.
    QStringList lines;
    for (int i = 0; i < after.slides.size(); ++i) {
        // A new slide isn't found and gives an empty entry, so its texts are written as a whole.
        const PageRecord::Slide was = before.looks.value(before.slides.indexOf(after.slides[i]));
        for (int text = 0; text < after.looks[i].texts.size() && after.slides[i] != known; ++text) {
            PageRecord::Shape old = was.texts.value(text), now = after.looks[i].texts[text];
            // textsOf leaves the path empty; here it comes from the slide's place now and the
            // placeholder's number.
            now.path = QStringLiteral("deck.Slides(%1).Shapes.Placeholders(%2)").arg(i + 1).arg(text + 1);
            if (old.text != now.text)
                lines.append(textChange(old, now));
            lines += levelChanges(old, now);
        }
    }
    return lines;
}

static PageRecord::Color fillChange(const PageRecord::Fill &before, const PageRecord::Fill &after)
{
    constexpr int Solid = 1;
    PageRecord::Color lines = after.statements;
    // The moment at which the copy of the picture is written, as a statement now needs its path.
    if (isSeen(after.picture.get()))
        lines.replaceInStrings(QStringLiteral("%file%"), fileOf(after.picture.get()));
    // A new colour alone would leave a pattern, gradient or picture in place, so the fill is made
    // solid first.
    if (before.type > Solid && after.type == Solid)
        lines.prepend(QStringLiteral(".Fill.Solid()"));
    return lines;
}

// Fill, line, looks, paragraphs and letters. The text must have been written before these lines,
// since they count letters in the new one.
static QStringList formatChanges(const PageRecord::Shape &before, const PageRecord::Shape &after)
{
    QStringList lines;
    const auto say = [&lines](const QString &path, const PageRecord::Color &color) {
        for (const QString &statement : color) {
            // The same statement can come from two sources: ".Line.Visible = 0" is both a colour
            // of the line and one of its looks. Repeated members of an entry end here too.
            if (!lines.contains(path + statement))
                lines.append(path + statement);
        }
    };
    if (!(before.fill == after.fill))
        say(after.path, fillChange(before.fill, after.fill));
    if (before.line != after.line)
        say(after.path, after.line);
    // What is new gets all that it consists of.
    const auto sayLooks = [&say](const QString &path, const PageRecord::Looks &looks, auto &&differs) {
        for (int i = 0; i < looks.size(); ++i) {
            // With the first member changed, the others follow. A shadow that is switched on thus
            // writes all eight of its members.
            for (int member = 0; member < looks[i].size(); ++member) {
                if (differs(i, 0) || differs(i, member))
                    say(path, looks[i][member]);
            }
        }
    };
    // value() answers an empty list where an entry ended early or is missing, so the two sides may
    // differ in length.
    const auto memberOf = [](const PageRecord::Looks &looks, int i, int member) { return looks.value(i).value(member); };
    sayLooks(after.path, after.looks,
        [&](int i, int member) { return memberOf(before.looks, i, member) != memberOf(after.looks, i, member); });
    if (before.text != after.text) {
        // A macro writes like the letter beside it; people may have chosen another look before they typed.
        const Exchange edit(before.text, after.text);
        // The letter, counted from 1, whose look the inserted ones take on. For "cat" to "cats"
        // that is min(4, 3) = 3, the "t".
        const int beside = std::min(edit.begin + 1, before.text.size());
        const auto model = std::find_if(before.letters.begin(), before.letters.end(),
            [=](const PageRecord::Letters &letters) { return letters.start <= beside && beside < letters.start + letters.length; });
        // Whether two neighbouring paragraphs have different levels.
        const bool hasLevels = std::adjacent_find(after.levels.begin(), after.levels.end(), std::not_equal_to<>()) != after.levels.end();
        // Without a letter to compare with, as in a text that was empty, nothing is said about the
        // look.
        for (const PageRecord::Letters &now : model == before.letters.end() ? QVector<PageRecord::Letters>() : after.letters) {
            // The part of this stretch that is new. With four letters inserted from the fourth on,
            // 4 to 7 are new; a stretch from 6 to 10 then gives Characters(6, 2).
            const int first = std::max(now.start, edit.begin + 1), behind = std::min(now.start + now.length, edit.begin + 1 + edit.come);
            if (first >= behind)
                continue;
            const QString path = QStringLiteral("%1.TextFrame2.TextRange.Characters(%2, %3)").arg(after.path).arg(first).arg(behind - first);
            for (const auto member : { &PageRecord::Letters::color, &PageRecord::Letters::highlight }) {
                if (now.*member != (*model).*member)
                    say(path, now.*member);
            }
            sayLooks(path, now.looks, [&](int i, int member) {
                // In a text of several levels the size may come from the level, and a fixed one
                // would cut it off from that.
                const bool isOfLevel = hasLevels && !qstrcmp(kOfLetters[i].members, "Size");
                return !isOfLevel && memberOf(model->looks, i, member) != memberOf(now.looks, i, member);
            });
        }
        // Places of letters before and after don't match once the text has changed, so the old
        // stretches aren't compared.
        return lines;
    }
    if (before.levels != after.levels) // each has a look of its own
        return lines;
    sayLooks(after.path, after.paragraphs,
        [&](int i, int member) { return memberOf(before.paragraphs, i, member) != memberOf(after.paragraphs, i, member); });
    for (const PageRecord::Letters &now : after.letters) {
        // One look for the whole text needs no part, and the statement then holds for whatever the
        // text is.
        const QString part = after.letters.size() == 1 ? QString() : QStringLiteral(".Characters(%1, %2)").arg(now.start).arg(now.length);
        const QString path = after.path + QLatin1String(".TextFrame2.TextRange") + part;
        // True if an old stretch that overlaps this one had another value. If letters 5 to 7 of
        // ten turn red, the stretches on both sides overlap the old black one too, but equal it
        // and say nothing.
        const auto isNew = [&](auto &&part) {
            return std::any_of(before.letters.begin(), before.letters.end(), [&](const PageRecord::Letters &old) {
                return old.start < now.start + now.length && now.start < old.start + old.length && part(old) != part(now);
            });
        };
        for (const auto member : { &PageRecord::Letters::color, &PageRecord::Letters::highlight }) {
            if (isNew([member](const PageRecord::Letters &letters) { return letters.*member; }))
                say(path, now.*member);
        }
        sayLooks(path, now.looks, [&](int i, int member) {
            return isNew([&](const PageRecord::Letters &letters) { return memberOf(letters.looks, i, member); });
        });
    }
    return lines;
}

/// As the gallery offers it; empty when its file isn't known.
static QString templateCalled(const QString &design)
{
    // Goes by the name alone; the first template called like the design is taken.
    for (const KVDesignTemplate *offered : KVDesignTemplatePool::instance().available()) {
        if (offered->name() == design)
            return offered->path();
    }
    return {};
}

/// Designs and transitions.
static QStringList slideChanges(const PageRecord &before, const PageRecord &after)
{
    // Designs are collected apart, to be joined into one line if possible and to stand before the
    // rest.
    QStringList lines, designs;
    for (int i = 0; i < after.looks.size(); ++i) {
        // A new slide has nothing to compare with and is passed over.
        const int old = before.slides.indexOf(after.slides[i]);
        if (old < 0)
            continue;
        const PageRecord::Slide &was = before.looks[old], &now = after.looks[i];
        const QString path = QStringLiteral("deck.Slides(%1)").arg(i + 1);
        // A design that some slide had before is in the presentation already and can be assigned.
        // Another one has to come from a template file; if that isn't known either, the change
        // isn't written.
        const bool isKnown = std::any_of(before.looks.begin(), before.looks.end(), [&](const PageRecord::Slide &slide) { return slide.design == now.design; });
        if (was.design != now.design && isKnown)
            designs.append(QStringLiteral("%1.Design = deck.Designs(%2)").arg(path, literal(now.design)));
        else if (const QString file = was.design != now.design ? templateCalled(now.design) : QString(); !file.isEmpty())
            designs.append(QStringLiteral("%1.ApplyTemplate(%2)").arg(path, literal(file)));
        const auto &transition = now.transition.first(), &former = was.transition.first();
        for (int member = 0; member < transition.size(); ++member) {
            for (const QString &statement : transition[member]) {
                // As in formatChanges: a changed first member brings the others along.
                if (transition[0] != former.value(0) || transition[member] != former.value(member))
                    lines.append(path + statement);
            }
        }
        for (int look = 0; look < now.footers.size(); ++look) {
            // An entry of the footers is written whole if something in it changed, so a text never
            // comes without its visibility.
            for (const QStringList &statements : now.footers[look] == was.footers.value(look) ? QVector<QStringList>() : now.footers[look]) {
                for (const QString &statement : statements)
                    lines.append(path + statement);
            }
        }
    }
    // All slides get it at once.
    constexpr const char *Call = ".ApplyTemplate(";
    // The lines must cover every slide, and all be templates; an assigned design among them keeps
    // them separate. The call is then cut from the first line and put behind deck.
    if (!designs.isEmpty() && designs.size() == after.slides.size() && designs.filter(QLatin1String(Call)).size() == designs.size())
        designs = QStringList { QLatin1String("deck") + designs.first().mid(designs.first().indexOf(QLatin1String(Call))) };
    // Designs first, so that what people set on a slide afterwards isn't changed by them.
    return designs + lines;
}

/// copies: paths of shapes that brought along the animations of their originals.
static QStringList effectChanges(const PageRecord &before, const PageRecord &after, const QStringList &copies)
{
    // Brings the list of animations to its new state in four steps: delete, move, add, set. kept
    // and wanted follow the list as the macro has it, so that the numbers are right at each line.
    const QString sequence = QStringLiteral("deck.Slides(%1).TimeLine.MainSequence").arg(after.slides.indexOf(after.shown) + 1);
    // Another shape, effect or direction of time is another animation.
    const auto kindOf = [](const PageRecord::Effect &effect) {
        // Leaves out the trigger, the last but one, which can be set later without a new
        // animation. Counted from the end, because the path in front may contain a comma itself.
        const QStringList parts = effect.maker.split(QLatin1String(", "));
        return QStringList(parts.mid(0, parts.size() - 2) + parts.mid(parts.size() - 1));
    };
    // The id has to fit and the kind as well; an animation of the same id whose effect changed is
    // deleted and added anew.
    const auto find = [&](const QVector<PageRecord::Effect> &effects, const PageRecord::Effect &wanted) {
        const auto found = std::find_if(effects.begin(), effects.end(),
            [&](const PageRecord::Effect &effect) { return effect.id == wanted.id && kindOf(effect) == kindOf(wanted); });
        return found == effects.end() ? nullptr : &*found;
    };
    QStringList lines;
    QVector<int> kept, wanted;
    // From the back, so that a deletion doesn't renumber those still to be looked at.
    for (int i = before.effects.size(); i-- > 0;) {
        if (find(after.effects, before.effects[i]))
            kept.prepend(before.effects[i].id);
        else
            lines.append(QStringLiteral("%1(%2).Delete()").arg(sequence).arg(i + 1));
    }
    // Those that stayed, in their new order, while kept has them in the old one. Both hold the
    // same ids, as addMoves needs.
    for (const PageRecord::Effect &effect : after.effects) {
        if (kept.contains(effect.id) && find(before.effects, effect))
            wanted.append(effect.id);
    }
    addMoves(sequence, kept, wanted, &lines);
    for (int i = 0; i < after.effects.size(); ++i) {
        const PageRecord::Effect &effect = after.effects[i], *old = find(before.effects, effect);
        // wanted has grown to what the macro's list contains up to now. If this one belongs behind
        // them all, AddEffect needs no place.
        const bool isLast = i >= wanted.size();
        // The paragraphs of a text get theirs together.
        const PageRecord::Effect *former = i ? &after.effects[i - 1] : nullptr;
        // The line for the first paragraph makes the later ones too. They count as made if the one
        // before is of the same kind, lies on an earlier paragraph and is new itself.
        const bool goesAlong = former && former->paragraph && effect.paragraph > former->paragraph && kindOf(*former) == kindOf(effect) && !find(before.effects, *former);
        // The first part of the maker is the path of the shape. Duplicating the shape has brought
        // this animation, so it is only counted.
        const bool isCopied = !old && copies.contains(effect.maker.section(QLatin1String(", "), 0, 0));
        if (isCopied || (!old && goesAlong)) {
            // Inserted without a line, since the macro's list has it already and later numbers
            // must take it into account.
            wanted.insert(i, effect.id);
            if (isCopied)
                continue;
        } else if (!old) {
            lines.append(QStringLiteral("%1.AddEffect(%2%3)").arg(sequence, effect.maker, isLast ? QString() : QStringLiteral(", %1").arg(i + 1)));
            wanted.insert(i, effect.id);
        }
        for (int look = 0; look < effect.looks.size(); ++look) {
            // Entries of effects have one member, so its statements are all there is.
            const QStringList now = effect.looks[look].value(0);
            // AddEffect says the trigger already.
            const bool isUsual = !old && (now.value(0).endsWith(QLatin1String(" = 0")) || now.value(0).endsWith(QLatin1String(".RepeatCount = 1"))
                || now.value(0).contains(QLatin1String(".TriggerType")));
            // A new one writes what differs from the usual, and one that stayed writes what
            // changed.
            if (!isUsual && (!old || old->looks.value(look).value(0) != now)) {
                for (const QString &statement : now)
                    lines.append(QStringLiteral("%1(%2)%3").arg(sequence).arg(i + 1).arg(statement));
            }
        }
    }
    return lines;
}

// Points into the record, so the result is good until its shapes are changed.
static const PageRecord::Shape *shapeIn(const PageRecord &record, const PageRecord::Shape &wanted)
{
    const auto found = std::find_if(record.shapes.begin(), record.shapes.end(),
        [&](const PageRecord::Shape &shape) { return shape.id == wanted.id && bool(shape.picture) == bool(wanted.picture); });
    return found == record.shapes.end() ? nullptr : &*found;
}

// A path without a dot is a variable that addVariable named. The line that makes the shape has to
// declare it; other shapes need no declaration.
static QString variableFor(const PageRecord::Shape &made)
{
    return made.path.contains(QLatin1Char('.')) ? QString() : QStringLiteral("const %1 = ").arg(made.path);
}

/// The shapes that it consists of, whatever groups they are in.
static QVector<PageRecord::Shape> membersOf(const PageRecord::Shape &shape)
{
    // A shape that is no group counts as its own member, so both kinds can be compared by ids.
    return shape.inner.isEmpty() ? QVector<PageRecord::Shape> { shape } : shape.inner;
}

/// Those of the shapes that make up the group, and nothing else; empty when some of it came from elsewhere.
static QVector<PageRecord::Shape> partsOf(const PageRecord::Shape &group, const QVector<PageRecord::Shape> &shapes)
{
    // Ids of the members, not of the groups, because a group that is put into another one may be
    // gone while its members stay.
    const auto idsOf = [](const PageRecord::Shape &shape) {
        QSet<int> ids;
        for (const PageRecord::Shape &member : membersOf(shape))
            ids.insert(member.id);
        return ids;
    };
    QSet<int> missing = idsOf(group);
    QVector<PageRecord::Shape> parts;
    for (const PageRecord::Shape &shape : shapes) {
        const QSet<int> ids = idsOf(shape);
        // A shape counts as a part if all its members are still missing. For a group of 3, 4 and
        // 5, an old group of 3 and 4 and the shape 5 are the parts.
        if (!missing.contains(ids))
            continue;
        missing -= ids;
        parts.append(shape);
    }
    // A single part would be a shape or group that has all of it already, which is no grouping.
    return missing.isEmpty() && parts.size() > 1 ? parts : QVector<PageRecord::Shape>();
}

/// Groups what people grouped. Before has that group then, its members as they were.
static QStringList groupingLines(PageRecord *before, const PageRecord &after, const QString &page)
{
    QStringList lines;
    // A copy, since its members are replaced below before it goes into the older record.
    for (PageRecord::Shape group : after.shapes) {
        // A shape that was there before isn't looked at. One that is no group has one part at most
        // and drops out too.
        const QVector<PageRecord::Shape> parts = shapeIn(*before, group) ? QVector<PageRecord::Shape>() : partsOf(group, before->shapes);
        if (parts.isEmpty())
            continue;
        QStringList numbers;
        int place = 0; // of the topmost one
        QHash<int, PageRecord::Shape> members;
        for (const PageRecord::Shape &part : parts) {
            // By position, which is read when the macro runs and fits whatever was done before.
            numbers.append(part.path + QLatin1String(".ZOrderPosition"));
            for (const PageRecord::Shape &member : membersOf(part))
                members.insert(member.id, member);
            const auto isPart = [&part](const PageRecord::Shape &shape) { return shape.id == part.id; };
            // Searched anew each time, as removing the part before has moved the others. For parts
            // at 1 and 3 the second is found at 2, and the group goes there.
            place = int(std::find_if(before->shapes.begin(), before->shapes.end(), isPart) - before->shapes.begin());
            before->shapes.removeAt(place);
        }
        // The members get their old state under their new path in the group. If one was also
        // moved, innerChanges can still tell.
        for (PageRecord::Shape &member : group.inner) {
            members[member.id].path = member.path;
            member = members[member.id];
        }
        // The group itself goes in as it is now, so nothing more is said about its own place or
        // name. Later steps take it for a shape that stayed.
        before->shapes.insert(place, group);
        lines.append(QStringLiteral("%1%2.Shapes.Range([%3]).Group()").arg(variableFor(group), page, numbers.join(QLatin1String(", "))));
    }
    return lines;
}

/// Copied with the mouse: it equals one that was there.
static const PageRecord::Shape *originalOf(const PageRecord &record, const PageRecord &after, const PageRecord::Shape &copy)
{
    constexpr double Same = 0.05;
    // The original must still be there afterwards, or it may be gone when the line runs. Its place
    // isn't compared, as a copy usually lies elsewhere; placeChanges writes that.
    const auto found = std::find_if(record.shapes.begin(), record.shapes.end(), [&](const PageRecord::Shape &shape) {
        return shapeIn(after, shape) && shape.type == copy.type && std::abs(shape.width - copy.width) < Same && std::abs(shape.height - copy.height) < Same
            && shape.text == copy.text && shape.cells == copy.cells && shape.fill == copy.fill && shape.line == copy.line && shape.looks == copy.looks;
    });
    return found == record.shapes.end() ? nullptr : &*found;
}

// A shape is all right if it has a maker, was there before, or equals one that can be duplicated.
static bool canMakeShapes(const PageRecord &before, const PageRecord &after)
{
    return std::all_of(after.shapes.begin(), after.shapes.end(),
        [&](const PageRecord::Shape &shape) { return !shape.maker.isEmpty() || shapeIn(before, shape) || originalOf(before, after, shape); });
}

// Whether the lines would tell everything that a step on this slide did. Slides that came, went or
// moved, another shown slide, a shape that can't be made and cells that were merged or split all
// give false.
bool canTell(const PageRecord &before, const PageRecord &after)
{
    // Rows and columns don't say which cells were split.
    const auto hasSameCells = [&](const PageRecord::Shape &shape) {
        const PageRecord::Shape *old = shapeIn(before, shape);
        // A new table has no older count to compare with and passes.
        return !old || old->joinedCells == shape.joinedCells;
    };
    return before.slides == after.slides && before.shown == after.shown && canMakeShapes(before, after)
        && std::all_of(after.shapes.begin(), after.shapes.end(), hasSameCells);
}

// The line that brings a new shape onto the page, with its variable in front if it has one.
static QString makingLine(const PageRecord::Shape *original, const PageRecord::Shape &shape, const QString &page)
{
    const QString variable = variableFor(shape);
    // Duplicate answers a range, and (1) takes the one shape out of it. It comes before the maker,
    // since a copy brings its looks along.
    if (original)
        return QStringLiteral("%1%2.Duplicate()(1)").arg(variable, original->path);
    // Leaves a note in the macro instead. The name goes through literal, so a line break in it
    // can't end the comment and turn the rest into code.
    if (shape.maker.isEmpty())
        return QStringLiteral("// %1 can't be recorded").arg(literal(shape.name));
    QString maker = shape.maker;
    // Here the picture's file is written, in time for the macro to read it.
    if (shape.picture)
        maker.replace(QLatin1String("%file%"), fileOf(shape.picture.get()));
    return QStringLiteral("%1%2.Shapes.%3").arg(variable, page, maker);
}

static QString deletingLine(const PageRecord::Shape &shape)
{
    constexpr int Placeholder = 14;
    // A placeholder without text, picture, table or chart.
    const bool isEmpty = shape.type == Placeholder && shape.text.isEmpty() && !shape.picture && shape.cells.isEmpty() && !shape.chartType;
    // A new table took its place, say. Elsewhere somebody may have written there.
    const QString condition = isEmpty ? QStringLiteral("if (%1.HasTextFrame && !%1.TextFrame.HasText) ").arg(shape.path) : QString();
    return condition + shape.path + QLatin1String(".Delete()");
}

static QStringList backgroundChange(const PageRecord &before, const PageRecord &after, const QString &page)
{
    if (before.background == after.background)
        return {};
    // No statements stand for following the master, so the slide goes back to that.
    if (after.background.statements.isEmpty())
        return { page + QLatin1String(".FollowMasterBackground = -1") };
    QStringList lines;
    // The slide has to stop following the master before a fill of its own is set.
    if (before.background.statements.isEmpty())
        lines.append(page + QLatin1String(".FollowMasterBackground = 0"));
    for (const QString &statement : fillChange(before.background, after.background))
        lines.append(page + QLatin1String(".Background") + statement);
    return lines;
}

/// What a shape has that its maker doesn't say.
static PageRecord::Shape asMade(const PageRecord::Shape &shape)
{
    // Stands in for the older state of a new shape: what equals it is taken as given by the maker,
    // and what differs gets a statement. Fill, line and most looks stay as copied and so are not
    // written.
    PageRecord::Shape made = shape;
    // As many rows and columns as the table has, but empty. tableChanges then adds none and writes
    // just the cells with text.
    made.cells = QVector<QStringList>(shape.cells.size(), shape.cells.isEmpty() ? QStringList() : QVector<QString>(shape.cells.first().size()).toList());
    // A new table shares its size evenly: three columns in a width of 300 count as 100 each, and
    // those that differ get a line.
    made.columnWidths.fill(shape.columnWidths.isEmpty() ? 0 : shape.width / shape.columnWidths.size());
    made.rowHeights.fill(shape.rowHeights.isEmpty() ? 0 : shape.height / shape.rowHeights.size());
    made.text.clear();
    made.levels.clear();
    made.links.clear();
    made.action.clear();
    made.docks.clear();
    // A new chart comes with sample data. It is made here in the same way and read with dataOf, so
    // only cells that differ from the samples are written.
    if (shape.chartType) {
        chart::Workbook examples;
        const auto markup = chart::newChart(chart::chartTypeFromApi(shape.chartType), examples);
        made.data = dataOf(*markup, examples);
    }
    // Connectors have entries here even when undocked, and their maker has put turn and flips into
    // the end points already. Other shapes are made upright.
    if (shape.docks.isEmpty()) {
        made.rotation = 0;
        made.isFlippedAcross = made.isFlippedDown = false;
    }
    // Lines come without heads, and pictures are called like their files.
    for (QVector<QStringList> &look : made.looks) {
        const QString first = look.value(0).value(0);
        // A cleared entry differs from the real one and is therefore written. A head of style 1 is
        // what a new line has, so it stays.
        if ((first.contains(QLatin1String("ArrowheadStyle")) && !first.endsWith(QLatin1String(" = 1")))
            || (shape.picture && first.startsWith(QLatin1String(".AlternativeText"))))
            look.clear();
    }
    return made;
}

// Order matters: flips and turn, then size, then position, so that a shift caused by the earlier
// ones is set right by the last.
static QStringList placeChanges(const PageRecord::Shape &was, const PageRecord::Shape &shape)
{
    QStringList lines;
    const auto set = [&](const char *property, const QString &value) {
        lines.append(QStringLiteral("%1.%2 = %3").arg(shape.path, QLatin1String(property), value));
    };
    const auto say = [&](double was, double is, const char *property) {
        constexpr double Same = 0.05; // points
        // Smaller differences come from rounding and would fill the macro with lines that change
        // nothing.
        if (std::abs(was - is) > Same)
            set(property, QString::number(is, 'g', 7));
    };
    if (was.isFlippedAcross != shape.isFlippedAcross)
        lines.append(shape.path + QLatin1String(".Flip(0)"));
    if (was.isFlippedDown != shape.isFlippedDown)
        lines.append(shape.path + QLatin1String(".Flip(1)"));
    // The turn first: it says where left and top are.
    say(was.rotation, shape.rotation, "Rotation");
    // Compares the proportions by cross products. From 200 by 100 to 300 by 150 the difference is
    // 0; to 300 by 100 it is 10000, above 200 + 100, so the sides changed apart from each other.
    const bool isStretched = shape.keepsProportions && std::abs(was.width * shape.height - was.height * shape.width) > was.width + was.height;
    // With the lock on, setting the width would change the height as well. It is put back after
    // both are set.
    if (isStretched)
        set("LockAspectRatio", QStringLiteral("0"));
    say(was.width, shape.width, "Width");
    say(was.height, shape.height, "Height");
    if (isStretched)
        set("LockAspectRatio", QStringLiteral("-1"));
    say(was.left, shape.left, "Left");
    say(was.top, shape.top, "Top");
    return lines;
}

static QStringList dataChanges(const PageRecord::Shape &was, const PageRecord::Shape &shape)
{
    QStringList lines;
    const auto &old = was.data.cells, &now = shape.data.cells;
    // No cells now means no chart, or a sheet too large to read, and then nothing is compared. The
    // larger of both sizes is used, so that cells which were emptied are seen.
    for (int row = 0; row < std::max(old.size(), now.size()) && !now.isEmpty(); ++row) {
        for (int column = 0; column < std::max(old.value(row).size(), now.value(row).size()); ++column) {
            const QString value = now.value(row).value(column);
            if (value == old.value(row).value(column))
                continue;
            const QString cell = QStringLiteral("%1.Chart.ChartData.Workbook.Worksheets(1).Range(\"%2%3\")").arg(shape.path, chart::Range::columnName(column)).arg(row + 1);
            // The value is JavaScript already, from dataOf; an empty one means that the cell has
            // no content.
            lines.append(cell + (value.isEmpty() ? QStringLiteral(".ClearContents()") : QLatin1String(".Value = ") + value));
        }
    }
    // After the cells, so that the chart is pointed at data that is there.
    if (was.data.range != shape.data.range && !shape.data.range.isEmpty())
        lines.append(shape.path + shape.data.range);
    return lines;
}

// Swaps rows and columns, two rows of three becoming three of two. countChanges can then treat
// columns like rows, and a second call turns the table back.
static QVector<QStringList> turned(const QVector<QStringList> &rows)
{
    QVector<QStringList> columns(rows.isEmpty() ? 0 : rows.first().size());
    for (const QStringList &row : rows) {
        for (int i = 0; i < columns.size(); ++i)
            columns[i].append(row.value(i));
    }
    return columns;
}

/// list: "Rows" or "Columns", which came or went; old becomes as many as there are now.
static QStringList countChanges(const QString &list, QVector<QStringList> *old, const QVector<QStringList> &now)
{
    QStringList lines;
    // Each round brings the two sizes one step closer, so it ends. An empty side means an unread
    // table, about which nothing is said.
    while (!now.isEmpty() && !old->isEmpty() && old->size() != now.size()) {
        const bool isMore = now.size() > old->size();
        // The first place that differs is where the row came or went. From A, B, C to A, C this
        // gives Rows(2).Delete(). If all that is left is equal, it is the last one that goes.
        const int at = std::min(Exchange(*old, now).begin, isMore ? old->size() : old->size() - 1);
        const QString number = QString::number(at + 1);
        // Add without a number puts it at the end.
        lines.append(!isMore ? QStringLiteral("%1(%2).Delete()").arg(list, number)
                             : QStringLiteral("%1.Add(%2)").arg(list, at == old->size() ? QString() : number));
        // Keeps the old list in step with the macro, for the next round and for comparing cells
        // afterwards.
        if (isMore)
            old->insert(at, QVector<QString>(old->first().size()).toList());
        else
            old->removeAt(at);
    }
    return lines;
}

static QStringList tableChanges(const PageRecord::Shape &was, const PageRecord::Shape &shape)
{
    // A copy that follows the lines: rows first, then columns on the turned table, then turned
    // back to compare the texts cell by cell.
    QVector<QStringList> cells = was.cells;
    QStringList lines = countChanges(shape.path + QLatin1String(".Table.Rows"), &cells, shape.cells);
    cells = turned(cells);
    lines += countChanges(shape.path + QLatin1String(".Table.Columns"), &cells, turned(shape.cells));
    cells = turned(cells);
    // If rows or columns changed, the old numbers fit neither sizes nor colours. A new style
    // paints the cells itself, so their colours aren't said then either.
    const bool isSameGrid = lines.isEmpty(), isSameStyle = was.tableStyle == shape.tableStyle && was.looks == shape.looks;
    if (was.tableStyle != shape.tableStyle)
        lines.append(shape.path + shape.tableStyle);
    const auto sizes = [&](const char *list, const char *side, const QVector<double> &old, const QVector<double> &now) {
        constexpr double Same = 0.05; // points
        // Sizes that differ by less than Same are taken as equal, as in placeChanges.
        for (int i = 0; i < now.size() && isSameGrid; ++i) {
            if (std::abs(old.value(i) - now[i]) > Same)
                lines.append(QStringLiteral("%1.Table.%2(%3).%4 = %5").arg(shape.path, QLatin1String(list)).arg(i + 1).arg(QLatin1String(side), written(now[i])));
        }
    };
    sizes("Columns", "Width", was.columnWidths, shape.columnWidths);
    for (int row = 0; row < shape.cells.size(); ++row) {
        for (int column = 0; column < shape.cells[row].size(); ++column) {
            const QString cell = QStringLiteral("%1.Table.Cell(%2, %3).Shape").arg(shape.path).arg(row + 1).arg(column + 1);
            // Compared with the adjusted copy, where cells that were added are empty, so their
            // texts are written too.
            if (cells.value(row).value(column) != shape.cells[row][column])
                lines.append(QStringLiteral("%1.TextFrame.TextRange.Text = %2").arg(cell, literal(shape.cells[row][column])));
            for (const auto looks : { &PageRecord::Shape::cellFills, &PageRecord::Shape::cellColors }) {
                const QString look = (shape.*looks).value(row).value(column);
                if (!isSameGrid || !isSameStyle || (was.*looks).value(row).value(column) == look)
                    continue;
                // One string may hold several statements, as cellColor joined them.
                for (const QString &statement : look.split(QLatin1Char('\n'), Qt::SkipEmptyParts))
                    lines.append(cell + statement);
            }
        }
    }
    // Heights come after the texts, since a row may grow with what is written into it.
    sizes("Rows", "Height", was.rowHeights, shape.rowHeights);
    return lines;
}

/// Of a diagram.
static QStringList pointChanges(const PageRecord::Shape &was, const PageRecord::Shape &shape)
{
    // With more or fewer boxes the places don't tell which is which, so the macro gets a note
    // instead of wrong texts.
    if (was.points.size() != shape.points.size())
        return { QStringLiteral("// The boxes of %1 can't be recorded").arg(literal(shape.name)) };
    QStringList lines;
    for (int i = 0; i < shape.points.size(); ++i) {
        if (was.points[i] != shape.points[i])
            lines.append(QStringLiteral("%1.SmartArt.AllNodes(%2).Text = %3").arg(shape.path, QString::number(i + 1), literal(shape.points[i])));
    }
    return lines;
}

// Declared ahead, as it and innerChanges call each other.
static QStringList shapeChanges(const PageRecord::Shape *old, const PageRecord::Shape *original, const PageRecord::Shape &shape, const QString &page);

/// Of the shapes of a group. When only some of them have moved, its own place follows theirs; else theirs follow it.
static QStringList innerChanges(PageRecord::Shape *was, const PageRecord::Shape &group, const QString &page)
{
    // Makes the older state agree in place, so that placeChanges has nothing to say about it.
    const auto samePlace = [](PageRecord::Shape *old, const PageRecord::Shape &now) {
        for (const auto side : { &PageRecord::Shape::left, &PageRecord::Shape::top, &PageRecord::Shape::width, &PageRecord::Shape::height, &PageRecord::Shape::rotation })
            old->*side = now.*side;
        old->isFlippedAcross = now.isFlippedAcross;
        old->isFlippedDown = now.isFlippedDown;
    };
    const auto find = [](QVector<PageRecord::Shape> &all, int id) {
        const auto found = std::find_if(all.begin(), all.end(), [=](const PageRecord::Shape &shape) { return shape.id == id; });
        return found == all.end() ? nullptr : &*found;
    };
    QStringList lines;
    QVector<PageRecord::Shape> now = group.inner;
    for (int i = was->inner.size(); i-- > 0;) {
        // From the back, to keep the numbers in GroupItems valid. With no members now, the shape
        // is no group any more, and nothing in it is deleted.
        if (!now.isEmpty() && !find(now, was->inner[i].id))
            lines.append(was->inner[i].path + QLatin1String(".Delete()"));
    }
    // When a group of three is dragged, all three have moved and only the group's own place is
    // written. When one of them is dragged, the count is 1 of 3.
    const int moved = int(std::count_if(now.begin(), now.end(), [&](const PageRecord::Shape &shape) {
        const PageRecord::Shape *old = find(was->inner, shape.id);
        return old && !placeChanges(*old, shape).isEmpty();
    }));
    const bool isInside = moved && moved < now.size();
    // The group's frame changes because a member moved. Setting it as well would move the others
    // once more.
    if (isInside)
        samePlace(was, group);
    for (const PageRecord::Shape &shape : qAsConst(now)) {
        PageRecord::Shape *old = find(was->inner, shape.id);
        // All have moved, or none: the group's own line carries them, so their places count as
        // known.
        if (old && !isInside)
            samePlace(old, shape);
        // A member that wasn't in the group before has no older state and is passed over.
        if (old)
            lines += shapeChanges(old, nullptr, shape, page);
    }
    return lines;
}

static QStringList linkChanges(const PageRecord::Shape &was, const PageRecord::Shape &shape)
{
    const QString none = QStringLiteral(".ActionSettings(1).Action = 0");
    QStringList lines;
    // Other statements are written when the action changed, and a plain 0 when it is gone.
    for (const QString &statement : was.action == shape.action ? QStringList() : shape.action.isEmpty() ? QStringList(none) : shape.action)
        lines.append(shape.path + statement);
    const auto say = [&](const PageRecord::Link &link, const QStringList &action) {
        for (const QString &statement : action)
            lines.append(QStringLiteral("%1.TextFrame.TextRange.Characters(%2, %3)%4").arg(shape.path).arg(link.start).arg(link.length).arg(statement));
    };
    for (const PageRecord::Link &link : was.links) {
        // Links that went are cleared before new ones are set, so that a new one in the same place
        // survives. After a change of text the old places no longer fit and nothing is cleared.
        if (was.text == shape.text && !shape.links.contains(link))
            say(link, { none });
    }
    for (const PageRecord::Link &link : shape.links) {
        if (!was.links.contains(link))
            say(link, link.action);
    }
    return lines;
}

/// old: null for new ones; original: that a new one is copied from, if any.
static QStringList shapeChanges(const PageRecord::Shape *old, const PageRecord::Shape *original, const PageRecord::Shape &shape, const QString &page)
{
    // Writes everything about one shape: making it if new, then name, docks, cropping, place,
    // text, looks, links and cells. was is the state to compare with, and steps that have been
    // dealt with are evened out in it.
    QStringList lines;
    if (!old)
        lines.append(makingLine(original, shape, page));
    // There is just the note from makingLine; further lines would name a shape that the macro
    // doesn't have.
    if (!old && !original && shape.maker.isEmpty())
        return lines;
    // By the old path, because the shape still has its old name when this line runs. The lines
    // after it use the new one.
    if (old && old->name != shape.name)
        lines.append(QStringLiteral("%1.Name = %2").arg(old->path, literal(shape.name)));
    PageRecord::Shape was = old ? *old : original ? *original : asMade(shape);
    for (int end = 0; end < shape.docks.size(); ++end) {
        const QString dock = shape.docks[end];
        // An end that let go is empty now and gets a disconnect; end 0 is the beginning and 1 the
        // end.
        if (dock != was.docks.value(end))
            lines.append(shape.path + (!dock.isEmpty() ? dock : end ? QStringLiteral(".ConnectorFormat.EndDisconnect()") : QStringLiteral(".ConnectorFormat.BeginDisconnect()")));
    }
    // The place of the cropping among the looks, being the last entry of kOfPictures.
    const int cropping = int(std::size(kOfShapes) + std::size(kOfPictures)) - 1;
    if (shape.picture && was.looks.value(cropping) != shape.looks.value(cropping)) {
        // The frame shrinks with its picture, but people may have moved one inside the other.
        for (const QStringList &side : shape.looks[cropping])
            lines.append(shape.path + side.value(0));
        // Counts as written now, so formatChanges doesn't repeat it further down.
        was.looks[cropping] = shape.looks[cropping];
        // Values that no frame is likely to have, so placeChanges writes the frame anew after the
        // cropping. With -1 and 1 the test for stretching compares width plus height with 0 and
        // holds, so a lock is taken off in between.
        was.left = was.top = was.width = -1;
        was.height = 1;
    }
    // Before placeChanges, as it may even out the place of the group in was.
    lines += innerChanges(&was, shape, page);
    if (!shape.cells.isEmpty()) { // rows and columns say it
        was.width = shape.width;
        was.height = shape.height;
    }
    // Docked connectors follow what they hold on to.
    if (shape.docks.join(QString()).isEmpty()) {
        lines += placeChanges(was, shape);
        // Another number of handles means another outline, where the old numbers say nothing.
        for (int i = 0; i < shape.adjustments.size() && was.adjustments.size() == shape.adjustments.size(); ++i) {
            if (was.adjustments[i] != shape.adjustments[i])
                lines.append(QStringLiteral("%1.Adjustments.SetItem(%2, %3)").arg(shape.path).arg(i + 1).arg(shape.adjustments[i]));
        }
    }
    // Text first, then levels, looks and links, since these count paragraphs and letters in the
    // new text.
    if (was.text != shape.text)
        lines.append(textChange(was, shape));
    lines += levelChanges(was, shape);
    lines += dataChanges(was, shape) + pointChanges(was, shape);
    lines += formatChanges(was, shape);
    lines += linkChanges(was, shape);
    // The cells follow at the end, when the table has its place and looks.
    return shape.cells.isEmpty() ? lines : lines + tableChanges(was, shape);
}

/// People drag them in a list, too. Whatever lies above the first one that rose comes to the front after it.
static QStringList orderChanges(const PageRecord &before, const PageRecord &after)
{
    QStringList lines;
    const PageRecord::Shape *last = nullptr;
    for (const PageRecord::Shape &shape : after.shapes) {
        const PageRecord::Shape *old = shapeIn(before, shape);
        // Both pointers lie in before.shapes, so comparing them compares the old places. From A,
        // B, C to B, A, C the A now follows B and goes to the front; C must then go there too, to
        // lie above it again.
        if (old && (!lines.isEmpty() || old < last))
            lines.append(shape.path + QLatin1String(".ZOrder(0)"));
        // New shapes have no old place and leave the last one as it was.
        last = old ? old : last;
    }
    return lines;
}

QStringList differences(const PageRecord &old, const PageRecord &after)
{
    // A copy, as grouping and deleting change it below while the caller's record stays as it was.
    PageRecord before = old;
    QStringList lines;
    if (before.slides != after.slides) {
        // The same slides in another order: moves are enough. If slides came or went too, no moves
        // are written.
        if (std::is_permutation(before.slides.begin(), before.slides.end(), after.slides.begin(), after.slides.end()))
            addMoves(QStringLiteral("deck.Slides"), before.slides, after.slides, &lines);
        // From the back, so that the numbers of the remaining ones still hold.
        for (int i = before.slides.size(); i-- > 0;) {
            if (!after.slides.contains(before.slides[i]))
                lines.append(QStringLiteral("deck.Slides(%1).Delete()").arg(i + 1));
        }
        // From the front, so that each new slide gets its final number.
        for (int i = 0; i < after.slides.size(); ++i) {
            if (!before.slides.contains(after.slides[i]))
                lines.append(QStringLiteral("deck.Slides.Add(%1, vyLayoutText)").arg(i + 1));
        }
    }
    lines += slideChanges(before, after);
    // Another design changes all that doesn't say it itself.
    const auto designOf = [](const PageRecord &record) { return record.looks.value(record.slides.indexOf(record.shown)).design; };
    if (before.size != after.size)
        lines.append(after.size);
    // Slide by slide. The numbers of designs in the colour statements can be compared only while
    // the slides have the same designs.
    const bool hasSameDesigns = std::equal(before.looks.begin(), before.looks.end(), after.looks.begin(), after.looks.end(),
        [](const PageRecord::Slide &old, const PageRecord::Slide &now) { return old.design == now.design; });
    for (const QString &color : after.themeColors) {
        if (hasSameDesigns && before.themeColors.size() == after.themeColors.size() && !before.themeColors.contains(color))
            lines.append(color);
    }
    // A new size or design shifts and repaints shapes by itself, and another slide has others.
    // Shapes are compared one by one if none of this happened.
    const bool isKnown = before.shown == after.shown && designOf(before) == designOf(after) && before.size == after.size;
    // The shown slide is left out if its shapes are compared below; otherwise its placeholders are
    // handled here like those of other slides.
    lines += otherTexts(before, after, isKnown ? after.shown : 0);
    if (!isKnown)
        return lines;
    const QString page = QStringLiteral("deck.Slides(%1)").arg(after.slides.indexOf(after.shown) + 1);
    lines += backgroundChange(before, after, page);
    // Notes are put into two shapes that have a path and a text and nothing else, so that
    // textChange can serve here too.
    if (before.notes != after.notes) {
        PageRecord::Shape old, now;
        now.path = page + QLatin1String(".NotesPage.Shapes.Placeholders(2)");
        old.text = before.notes;
        now.text = after.notes;
        lines.append(textChange(old, now));
    }
    // Before deleting and making: the parts would otherwise look deleted and the group new.
    lines += groupingLines(&before, after, page);
    // What no macro can make may consist of those that went.
    const bool canDelete = canMakeShapes(before, after);
    // From the back, since shapes without a unique name are written by number.
    for (int i = before.shapes.size(); i-- > 0;) {
        const PageRecord::Shape &shape = before.shapes[i];
        // With a new shape that can't be made, nothing is deleted, so that the macro doesn't lose
        // what that shape replaced.
        if (!canDelete || shapeIn(after, shape))
            continue;
        lines.append(deletingLine(shape));
        // Its animations go with it.
        const auto isOfShape = [&shape](const PageRecord::Effect &effect) { return effect.maker.startsWith(shape.path + QLatin1Char(',')); };
        // Taken out of the older record, or effectChanges would delete them again and count
        // wrongly from there on.
        before.effects.erase(std::remove_if(before.effects.begin(), before.effects.end(), isOfShape), before.effects.end());
    }
    // Copies are made while their originals are as they were.
    QStringList copies;
    for (const bool areNew : { true, false }) {
        for (const PageRecord::Shape &shape : after.shapes) {
            // The first round takes new shapes and skips the others, and the second does the
            // opposite.
            if (areNew != !shapeIn(before, shape))
                continue;
            const PageRecord::Shape *original = areNew ? originalOf(before, after, shape) : nullptr;
            lines += shapeChanges(shapeIn(before, shape), original, shape, page);
            // effectChanges has to know them, as duplicating also copies animations.
            if (original)
                copies.append(shape.path);
        }
    }
    // Stacking and animations come last, when all the shapes they name exist.
    return lines + orderChanges(before, after) + effectChanges(before, after, copies);
}

}
