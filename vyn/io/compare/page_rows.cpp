// Slides, masters, layouts and designs.
#include "vyn/io/compare/comparers.h"

#include "core/drawing/theme.h"
#include "core/text/text_ids.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

#include <array>

using zbase::tv_stdptr;

// -------------------------------------------------------------------------------------------------- what all pages have

template <HRESULT (IHeaderFooter::*Get)(BSTR *)> static QString textOf(IHeaderFooter &settings)
{
    // The getter hands over a BSTR that the caller has to free, so this helper copies the text and
    // frees it in one place for the rows that need it.
    BSTR text = nullptr;
    (settings.*Get)(&text);
    const QString result = bstrToQString(text);
    // Noted before the string is freed, as the pointer should not be used afterwards.
    const bool isThere = text;
    SysFreeString(text);
    // Keeps an empty text apart from none: a BSTR that is there but empty gives an empty string
    // that is not null, while a null BSTR passes on the conversion's own result.
    return isThere && result.isNull() ? QStringLiteral("") : result;
}

template <> CmpRows<IHeaderFooter> cmpRows()
{
    static constexpr CmpRow<IHeaderFooter> rows[] = {
        { "formatId", asInt<&IHeaderFooter::GetFormatId> },
        { "dateFlag", asInt<&IHeaderFooter::GetDateFlag> },
        { "todayDateFlag", asInt<&IHeaderFooter::GetTodayDateFlag> },
        { "slideNumberFlag", asInt<&IHeaderFooter::GetSlideNumberFlag> },
        { "headerFlag", asInt<&IHeaderFooter::GetHeaderFlag> },
        { "footerFlag", asInt<&IHeaderFooter::GetFooterFlag> },
        { "isShowOnTitle", asInt<&IHeaderFooter::GetShowOnTitle> },
        { "userDate", asText<&textOf<&IHeaderFooter::GetUserDate>> },
        { "header", asText<&textOf<&IHeaderFooter::GetHeader>> },
        { "footer", asText<&textOf<&IHeaderFooter::GetFooter>> },
    };
    return rows;
}

// Both pages must have a shape tree, as the pointers are used unchecked.
static KCmpDiffNode compareShapeTree(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row)
{
    VynShapeTree *one = first.getShapeTree(), *other = second.getShapeTree();
    // Shapes are paired by position, which makes sense only for equal counts. Pages with 5 and 4
    // shapes are told as just those two numbers, with nothing about the shapes themselves.
    if (one->childCount() != other->childCount())
        return compareInt(one->childCount(), other->childCount(), QStringLiteral("shapeCount"));
    KCmpDiffNode shapes(QLatin1String(row.name));
    // Two shapes that swapped their places in the tree are each compared with the other, so a
    // change of order shows up as changed shapes.
    for (int i = 0; i < one->childCount(); ++i)
        shapes.addIfDiffers(KCmpShape { one->childAt(i), other->childAt(i) }.compare());
    return shapes;
}

static KCmpDiffNode compareOwnBackground(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row)
{
    VynBackground *one = first.getBackground(0), *other = second.getBackground(0);
    // Presence is settled first, because everything below reads from both backgrounds. If neither
    // page has one of its own, there is no difference.
    if (!one || !other)
        return compareBool(one, other, QLatin1String(row.missing));
    const drawing::StyleMatrixReference fill1 = one->style().fillReference(), fill2 = other->style().fillReference();
    KCmpDiffNode node(QLatin1String(row.name));
    node.addIfDiffers(compareBool(one->isShadeToTitle(), other->isShadeToTitle(), QStringLiteral("shadeToTitle")));
    // The fill reference of the style is compared here in addition to the comparison of the
    // background as a shape that follows.
    node.addIfDiffers(KCmpStyleReference { fill1, fill2 }.compare());
    node.addIfDiffers(KCmpShape { one, other }.compare());
    return node;
}

/// Something that pages lend, compared by a function of its own.
template <auto Get, auto Compare> static KCmpDiffNode asLent(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row)
{
    // The compare function takes references, so it is called only when both pointers are set.
    // Otherwise presence is told under the row's third name, and two nulls are equal.
    const auto *one = (first.*Get)(), *other = (second.*Get)();
    return one && other ? Compare(*one, *other, QLatin1String(row.name)) : compareBool(one, other, QLatin1String(row.missing));
}

static KCmpDiffNode compareKeptParts(ISlideBase &first, ISlideBase &second, const CmpRow<ISlideBase> &row)
{
    return compareKept(first.getRecord()->rawParts(), second.getRecord()->rawParts(), QLatin1String(row.name));
}

// Forms a group of its own in the report, reached through the cSld row of the next table.
static constexpr CmpRow<ISlideBase> kContent[] = {
    { "name", asText<&ISlideBase::getName> },
    { "spTree", compareShapeTree },
    { "selfBackgroundShape", compareOwnBackground, "hasSelfBackgroundShape" },
};
// What every kind of page shares. The tables below take it in through a row that calls asMembers,
// so a row added here appears for slides, notes pages, layouts and all masters at once.
static constexpr CmpRow<ISlideBase> kMembers[] = {
    { "ID", asInt<&ISlideBase::getSlideId> },
    { "cSld", asGroup<kContent> },
    { "buildParagraphs", compareBuildParagraphs, "hasBuildParagraphs" },
    { "colorMapping", asLent<&ISlideBase::getSchemeColorMapping, compareColorMapping>, "hasColorMapping" },
    { "headerFooter", asPart<&ISlideBase::getHeadersFooters>, "hasHeaderFooter" },
    { "themeOverride", asLent<&ISlideBase::getThemeOverride, compareTheme>, "hasThemeOverride" },
    { "transition", compareTransition },
    { "timeLine", compareTimeLine, "hasTimeLine" },
    { "displayMasterShapes", asInt<&ISlideBase::displayMasterShapes> },
    { "kept", compareKeptParts },
};

/// Without a name, so that the members stand in the page's own node.
template <class Page> static KCmpDiffNode asMembers(Page &first, Page &second, const CmpRow<Page> &)
{
    // The type is given outright so that both pages are treated as ISlideBase and this shared
    // table is used, not the one of the page's own type, which would lead back here.
    return compareRows<ISlideBase>(first, second, CmpRows<ISlideBase>(kMembers), {});
}

// --------------------------------------------------------------------------------------------------------------- slides

template <int Which> static int placeOf(IComment &comment)
{
    // The getter delivers both coordinates together, while a row can tell only one value. The
    // template argument picks it: 0 for x, 1 for y.
    int place[2] = {};
    comment.GetPosition(&place[0], &place[1]);
    return place[Which];
}

static KCmpDiffNode compareDates(IComment &first, IComment &second, const CmpRow<IComment> &row)
{
    // The order must match the arguments of GetDate, with the day of the week before the day. The
    // array takes its size from this list, so another name would also need another argument in the
    // call below.
    constexpr const char *names[] = { "year", "month", "dayofweek", "day", "hour", "minute", "second", "milliSeconds" };
    using Date = std::array<int, std::size(names)>;
    const auto dateOf = [](IComment &comment) {
        Date d {};
        comment.GetDate(&d[0], &d[1], &d[2], &d[3], &d[4], &d[5], &d[6], &d[7]);
        return d;
    };
    const Date one = dateOf(first), other = dateOf(second);
    KCmpDiffNode all(QLatin1String(row.name));
    // Every field is told by itself: two comments made an hour apart on the same day differ only
    // in "hour".
    for (size_t i = 0; i < one.size(); ++i)
        all.addIfDiffers(compareInt(one[i], other[i], QLatin1String(names[i])));
    return all;
}

template <> CmpRows<IComment> cmpRows()
{
    // Two rows share the name dateTime. The first compares the single number that Now gives, the
    // second the separate fields of the date.
    static constexpr CmpRow<IComment> rows[] = {
        { "authorID", asUInt<&IComment::GetAuthorId> },
        { "index", asInt<&IComment::GetIndex> },
        { "colorIndex", asUInt<&IComment::GetAuthorColorIndex> },
        { "text", asText<&IComment::GetText> },
        { "authorName", asText<&IComment::GetAuthorName> },
        { "authorInitial", asText<&IComment::GetAuthorInitials> },
        { "dateTime", asReal<&IComment::Now> },
        { "dateTime", compareDates },
        { "x", asInt<&placeOf<0>> },
        { "y", asInt<&placeOf<1>> },
    };
    return rows;
}

template <> CmpRows<IComments> cmpRows()
{
    static constexpr CmpRow<IComments> rows[] = { { "comment", asList<&IComments::Count, &IComments::Item> } };
    return rows;
}

template <> CmpRows<INotesPage> cmpRows()
{
    // The empty name belongs to asMembers, which puts the shared rows straight into the node of
    // the page.
    static constexpr CmpRow<INotesPage> rows[] = { { "", asMembers } };
    return rows;
}

static const WCHAR *layoutName(ISlide &slide)
{
    // Stays null for a slide that follows no layout. The name is only borrowed from the layout and
    // not freed here.
    const WCHAR *name = nullptr;
    if (IMasterBase *layout = slide.getFollowedSlide())
        layout->getName(&name);
    return name;
}

// The layout is compared by name only. Its contents are told once, under the master that owns it,
// and not again for each slide that uses it.
template <> CmpRows<ISlide> cmpRows()
{
    static constexpr CmpRow<ISlide> rows[] = {
        { "", asMembers },
        { "comments", asPart<&ISlide::getComments>, "hasComments" },
        { "layout", asText<&layoutName> },
        { "notesPage", asPart<&ISlide::getNotesPage>, "hasNotesPage" },
        { "tags", asTags },
    };
    return rows;
}

// -------------------------------------------------------------------------------------------------------------- masters

template <class Master> static KCmpDiffNode compareThemes(Master &first, Master &second, const CmpRow<Master> &row)
{
    // Serves any type with a getTheme of this form, here the notes master, the handout master and
    // the design. The smart pointers hold the themes until the function ends, so the style
    // pointers taken from them below stay valid.
    tv_stdptr<ITheme> one, other;
    first.getTheme(one.put());
    second.getTheme(other.put());
    if (!one || !other)
        return compareBool(one.get(), other.get(), QLatin1String(row.missing));
    const drawing::ThemeBaseStyles *styles1 = one->baseStyles(), *styles2 = other->baseStyles();
    // A theme may be there without base styles, so this second level of presence has its own name,
    // apart from the row's name for a missing theme.
    if (!styles1 || !styles2)
        return compareBool(styles1, styles2, QStringLiteral("hasThemeBaseStyles"));
    KCmpDiffNode node(QLatin1String(row.name));
    node.addIfDiffers(compareTheme(*styles1, *styles2, QStringLiteral("themeElements")));
    return node;
}

template <> CmpRows<ISlideLayout> cmpRows()
{
    static constexpr CmpRow<ISlideLayout> rows[] = {
        { "isSlideMaster", asInt<&ISlideLayout::isSlideMaster> },
        { "followMasterID", asInt<&ISlideLayout::getFollowMasterId> },
        { "", asMembers },
    };
    return rows;
}

static KCmpDiffNode compareLayouts(IMaster &first, IMaster &second, const CmpRow<IMaster> &row)
{
    // asList takes its names from the row it is given. This local one supplies "layout" and
    // "layoutCount", which the master's row doesn't have.
    const CmpRow<IMaster> layouts { "layout", nullptr, "layoutCount" };
    KCmpDiffNode node = asList<&IMaster::followLayoutCount, &IMaster::getFollowLayout>(first, second, layouts);
    // Set afterwards, so that the whole list stands under the name of the master's row and not
    // under that of a single layout.
    node.name = QLatin1String(row.name);
    return node;
}

template <> CmpRows<IMaster> cmpRows()
{
    // The number of layouts has a row of its own besides the list in slideLayouts.
    static constexpr CmpRow<IMaster> rows[] = {
        { "isSlideMaster", asInt<&IMaster::isSlideMaster> },
        { "followLayoutCount", asInt<&IMaster::followLayoutCount> },
        { "", asMembers },
        { "slideLayouts", compareLayouts },
        { "tags", asTags },
    };
    return rows;
}

static KCmpDiffNode compareNotesStyles(INotesMaster &first, INotesMaster &second, const CmpRow<INotesMaster> &row)
{
    // The comparer gets bare pointers, so these two must live until compare has returned. Only the
    // notes type is compared, as opposed to the three types of a design.
    tv_stdptr<IKTextStyles> one, other;
    first.getTextStyles(one.put());
    second.getTextStyles(other.put());
    return one && other ? KCmpTextStyle { one.get(), other.get(), TextTypeNotes }.compare() : compareBool(one.get(), other.get(), QLatin1String(row.missing));
}

template <> CmpRows<INotesMaster> cmpRows()
{
    static constexpr CmpRow<INotesMaster> rows[] = {
        { "", asMembers },
        { "notesStyle", compareNotesStyles, "hasNotesStyle" },
        { "theme", compareThemes, "hasTheme" },
        { "masterID", asInt<&INotesMaster::getFollowId> },
        { "isDefault", asInt<&INotesMaster::notesValue> },
    };
    return rows;
}

template <> CmpRows<IHandoutMaster> cmpRows()
{
    static constexpr CmpRow<IHandoutMaster> rows[] = { { "", asMembers }, { "theme", compareThemes, "hasTheme" } };
    return rows;
}

// -------------------------------------------------------------------------------------------------------------- designs

static KCmpDiffNode compareTextStyles(IDesign &first, IDesign &second, const CmpRow<IDesign> &row)
{
    tv_stdptr<IKTextStyles> one, other;
    first.getDesignTextStyles(one.put());
    second.getDesignTextStyles(other.put());
    // One missing set of styles ends the comparison with a note on presence, because the loop
    // needs both.
    if (!one || !other)
        return compareBool(one.get(), other.get(), QLatin1String(row.missing));
    KCmpDiffNode node(QLatin1String(row.name));
    // Each text type is compared separately, and those that differ become children of one node.
    for (const int type : { TextTypeBody, TextTypeOther, TextTypeTitle })
        node.addIfDiffers(KCmpTextStyle { one.get(), other.get(), type }.compare());
    return node;
}

// The hasTitleMaster here is the design's own answer. The same name serves the titleMaster row
// below as its word for presence, but there it stands outside this group.
static constexpr CmpRow<IDesign> kAttributes[] = {
    { "name", asText<&IDesign::getName> },
    { "preserved", asInt<&IDesign::getPreserved> },
    { "hasTitleMaster", asInt<&IDesign::hasTitleMaster> },
};

// Masters are reached from here: each slideMaster leads into the master table, and from there into
// its layouts. The theme belongs to the design, so the master table has no row for it.
template <> CmpRows<IDesign> cmpRows()
{
    static constexpr CmpRow<IDesign> rows[] = {
        { "attributes", asGroup<kAttributes> },
        { "textStyles", compareTextStyles, "hasTextStyles" },
        { "slideMaster", asPart<&IDesign::getSlideMaster>, "hasSlideMaster" },
        { "titleMaster", asPart<&IDesign::getTitleMaster>, "hasTitleMaster" },
        { "theme", compareThemes, "hasTheme" },
    };
    return rows;
}
