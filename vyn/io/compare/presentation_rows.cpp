/*
 * Compares two presentations and returns the differences as text, which is empty when there are
 * none. Each interface compared here has a table of rows that pair a name for the report with the
 * function that compares one member. Rows for parts and lists lead on to the tables of what they
 * hold, so the comparison descends from the presentation to its slides, designs and settings. What
 * differs gathers in a tree of nodes, which the last function writes out. Functions of their own
 * handle members that need other names or a check before they are read.
 */
#include "vyn/io/compare/comparers.h"

#include "core/drawing/color.h"
#include "core/text/text_styles.h"
#include "core/store/raw_parts.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide.h"

#include <QTextStream>

// Names are those of the report, some of them misspelt for good: scripts look for them.

#define ROWS(Type, ...)                                                                                                \
    template <> CmpRows<Type> cmpRows()                                                                                \
    {                                                                                                                  \
        static constexpr CmpRow<Type> rows[] = { __VA_ARGS__ };                                                        \
        return rows;                                                                                                   \
    }

// The commas between the braces split the rows into many macro arguments, which is why ROWS takes
// a variable number and joins them again. An item's table stands before that of its list, since a
// full specialization has to be declared before anything instantiates it.
ROWS(ICommentAuthor,
    { "ID", asUInt<&ICommentAuthor::GetId> },
    { "name", asText<&ICommentAuthor::GetName> },
    { "initials", asText<&ICommentAuthor::GetInitials> },
    { "lastIndex", asUInt<&ICommentAuthor::GetLastIndex> },
    { "colorIndex", asUInt<&ICommentAuthor::GetColorIndex> })
ROWS(ICommentAuthors, { "commentAuthor", asList<&ICommentAuthors::Count, &ICommentAuthors::Item> })

ROWS(ISection,
    { "name", asText<&ISection::getName> },
    { "slideID", asNumbers<&ISection::getSlideCount, &ISection::getSlideAt>, "slideCount" })
ROWS(ISections, { "section", asList<&ISections::getCount, &ISections::getSection> })

ROWS(INamedSlideShow,
    { "name", asText<&INamedSlideShow::GetName> },
    { "slideID", asNumbers<&INamedSlideShow::GetCount, &INamedSlideShow::GetSlideId>, "slideCount" })
ROWS(INamedSlideShows, { "namedSlideShow", asList<&INamedSlideShows::GetCount, &INamedSlideShows::GetItem> })

static int withNarration(ISlideShowSettings &settings)
{
    // The settings store the opposite of what the report tells, so the value is turned round: 0
    // becomes 1, and anything else becomes 0. If the call writes nothing, the narration counts as
    // on.
    int without = 0;
    settings.GetShowWithoutNarration(&without);
    return !without;
}

static KCmpDiffNode comparePointerColors(ISlideShowSettings &first, ISlideShowSettings &second, const CmpRow<ISlideShowSettings> &row)
{
    // Both start as black, so a call that leaves its color untouched is compared as black and not
    // as something undefined.
    drawing::Color one = drawing::Color::fromRgb(0), other = one;
    first.GetPointerColor(&one);
    second.GetPointerColor(&other);
    KCmpDiffNode node(QString::fromLatin1(row.name));
    // The colors are compared as objects, and their text is made only for the report. Equal colors
    // leave the node without values.
    if (!(one == other))
        node.setValues(colorText(one), colorText(other));
    return node;
}

// Nearly all rows read a getter directly. The narration needs its value turned round and the
// pointer color has to be turned into text, so these two go through the functions above.
ROWS(ISlideShowSettings,
    { "nameSlideShows", asPart<&ISlideShowSettings::GetNamedSlideShows>, "hasNamedSlideShows" },
    { "startSlide", asInt<&ISlideShowSettings::GetStartSlide> },
    { "endSlide", asInt<&ISlideShowSettings::GetEndSlide> },
    { "flag", asInt<&ISlideShowSettings::GetFlags> },
    { "advanceMode", asInt<&ISlideShowSettings::GetAdvanceMode> },
    { "showType", asInt<&ISlideShowSettings::GetShowType> },
    { "rangeType", asInt<&ISlideShowSettings::GetRangeType> },
    { "restartTime", asInt<&ISlideShowSettings::GetRestartTime> },
    { "loopUntilStoped", asInt<&ISlideShowSettings::GetLoopUntilStopped> },
    { "showScrollbar", asInt<&ISlideShowSettings::GetShowScrollbar> },
    { "showWithAnimate", asInt<&ISlideShowSettings::GetShowWithAnimation> },
    { "showWithNarration", asInt<&withNarration> },
    { "slideShowName", asText<&ISlideShowSettings::GetSlideShowName> },
    { "pointerColor", comparePointerColors })

ROWS(IPageSetup,
    { "slideSize", asInt<&IPageSetup::getSlideSizeKind> },
    { "firstSlideNumber", asInt<&IPageSetup::getFirstSlideNumber> },
    { "notesOrientation", asInt<&IPageSetup::getNotesOrientation> },
    { "slideHeight", asReal<&IPageSetup::getSlideHeight> },
    { "slideWidth", asReal<&IPageSetup::getSlideWidth> },
    { "notesPageHeight", asReal<&IPageSetup::getNotesHeight> },
    { "notesPageWidth", asReal<&IPageSetup::getNotesWidth> },
    { "paperHeight", asReal<&IPageSetup::getPageHeight> },
    { "paperWidth", asReal<&IPageSetup::getPageWidth> })

ROWS(IPrintOption,
    { "printColorType", asInt<&IPrintOption::getPrintColorType> },
    { "outPutType", asInt<&IPrintOption::getOutputType> },
    { "fitToPage", asInt<&IPrintOption::getFitToPage> },
    { "printHidden", asInt<&IPrintOption::getPrintHidden> },
    { "printFrame", asInt<&IPrintOption::getFrameSlides> })

static KCmpDiffNode compareSlides(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row)
{
    // Takes the name from the presentation's row and adds slideCount for lists of different
    // length, which the row itself doesn't give.
    const CmpRow<ISlides> slides { row.name, nullptr, "slideCount" };
    // Both slide collections must exist, as they are used without a check, unlike the designs
    // below.
    return asList<&ISlides::getCount, &ISlides::getItem>(*first.slides(), *second.slides(), slides);
}

static KCmpDiffNode compareDesigns(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row)
{
    zbase::tv_stdptr<IDesigns> one, other;
    first.getDesigns(one.put());
    second.getDesigns(other.put());
    // The row has no third name, so the one for presence is written here. Two presentations
    // without designs show no difference.
    if (!one || !other)
        return compareBool(one.get(), other.get(), QStringLiteral("hasDesigns"));
    const CmpRow<IDesigns> designs { "design", nullptr, "designCount" };
    KCmpDiffNode node = asList<&IDesigns::getCount, &IDesigns::getDesign>(*one, *other, designs);
    // Other numbers of designs stand for all that differs.
    const bool isCount = !node.children.isEmpty() && node.children.first().name == QLatin1String(designs.missing);
    // With 2 designs against 3, the first child is designCount and the node keeps the name
    // "design". With equal numbers it is renamed to the row's "designs", and the designs that
    // differ stand below it. The test for children comes first because first() must not be called
    // on an empty list.
    if (!isCount)
        node.name = QLatin1String(row.name);
    return node;
}

static KCmpDiffNode compareDefaultStyles(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row)
{
    zbase::tv_stdptr<IKTextInShapeStyles> one, other;
    first.getDefaultTextStyles(one.put());
    second.getDefaultTextStyles(other.put());
    // Only the type for other text is compared. The row's own name already reads as a question of
    // presence, so it is used when one side has no styles.
    return one && other ? KCmpTextStyle { one.get(), other.get(), TextTypeOther }.compare() : compareBool(one.get(), other.get(), QLatin1String(row.name));
}

/// Asking for sections would switch them on.
static ISections *sectionsOf(IPresentation &presentation)
{
    // Stays null while sections are switched off, which compareSections treats as having none.
    zbase::tv_stdptr<ISections> sections;
    if (presentation.sectionsEnabled())
        presentation.getSections(sections.put());
    return sections.get(); // the presentation holds them
}

static KCmpDiffNode compareSections(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row)
{
    ISections *one = sectionsOf(first), *other = sectionsOf(second);
    // At least one side is null in this branch, so equal answers mean that both are. That gives an
    // empty node; otherwise the row's name for presence is told.
    if (!one || !other)
        return !one == !other ? KCmpDiffNode() : cmp::presence(row, one, other);
    return cmp::compareObjects(one, other, QLatin1String(row.name));
}

static KCmpDiffNode compareKeptParts(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row)
{
    // Kept parts hang on the record of a KPresentation. If either side is another implementation
    // of the interface, nothing is compared and no difference is told.
    auto *one = dynamic_cast<KPresentation *>(&first), *other = dynamic_cast<KPresentation *>(&second);
    return one && other ? compareKept(one->getRecord()->rawParts(), other->getRecord()->rawParts(), QLatin1String(row.name)) : KCmpDiffNode();
}

// The top table, from which the comparison branches out. A row without a third name either always
// has a value or leaves the naming of a missing part to its function, as designs and
// hasDefaultTextStyle do.
ROWS(IPresentation,
    { "slide", compareSlides },
    { "gridDistance", asReal<&IPresentation::getGridDistance> },
    { "isShowHeaderFooterOnTitle", asInt<&IPresentation::headerFooterOnTitleSlide> },
    { "designs", compareDesigns },
    { "handoutMaster", asPart<&IPresentation::getHandoutMaster>, "hasHandoutMaster" },
    { "notesMaster", asPart<&IPresentation::getNotesMaster>, "hasNotesMaster" },
    { "hasDefaultTextStyle", compareDefaultStyles },
    { "pageSetup", asPart<&IPresentation::getPageSetup>, "hasPageSetup" },
    { "printOption", asPart<&IPresentation::getPrintOptions>, "hasPrintOption" },
    { "slideShowSettings", asPart<&IPresentation::getSlideShowSettings>, "hasSlideShowSettings" },
    { "commentAuthors", asPart<&IPresentation::getCommentAuthors>, "hasCommentAuthors" },
    { "sections", compareSections, "hasSection" },
    { "VBAStorage", compareMacros, "hasVBAStorage" },
    { "tags", asTags },
    { "kept", compareKeptParts })

QString differences(IPresentation *first, IPresentation *second)
{
    // Has to be a named variable made before the comparison: it then lasts until the function
    // returns and covers both the comparing and the writing, while a temporary would end on this
    // very line.
    const FontNamesScope fonts(first, second);
    const KCmpDiffNode found = KCmpPres { first, second }.compare(QStringLiteral("pres"));
    QString report;
    QTextStream out(&report);
    // Nothing is written for equal presentations, so callers can take an empty text to mean that
    // no difference was found.
    if (found.differs)
        writeDiffReport(found, out);
    return report;
}
