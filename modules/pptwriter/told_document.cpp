/*
 * Rebuilds a told presentation tree, known by a shared::Presentation node in it, as a
 * content::Document tree with its own numbers, units and references; a tree without that node
 * passes through untouched. ownDocument() is the way in and hands the tree to Translation, whose
 * document() runs the steps. Their order matters: fonts and media are listed first, because
 * styles, shapes and actions refer to them by place, then masters, layouts and slides, each
 * looking up ids that the step before recorded. Free helpers translate paragraphs, runs, texts,
 * fills and lines, and copy only what is present, so that usual values set beforehand stand.
 * Almost everything is found with eachBelow(), which stops at nodes that own their contents.
 */
#include "modules/pptwriter/told_document.h"

#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_types.h"
#include "core/runtime/document_properties.h"
#include "core/text/field.h"
#include "core/text/text_ids.h"
#include "modules/pptwriter/told_timing.h"
#include "vyn/animation/timing/sounds.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/shared_tags.h"

#include <QDateTime>
#include <QMap>
#include <QRectF>
#include <QtEndian>

#include <algorithm>

using namespace drawing;

namespace ppt {

namespace {

// Places on pages are told in 576ths of an inch and kept in EMU. Shapes inside groups are not
// converted: they stay in the space that their group declares.
constexpr double kEmuPerUnit = EmuPerInch / 576;
// Styles are kept for levels 0 to 4. textStyles() drops what is told for deeper ones, and
// usualSheet() has one size for each of these.
constexpr int kLevels = 5;

/// What lies in these is theirs alone.
constexpr uint32_t kOwners[] = { content::Shape, content::Text, content::NotesPage, shared::Layout, shared::TitleMaster, shared::LayoutPage };

/// The nearest ones, in whatever they lie.
template <class See> void eachBelow(ContentNode &node, std::initializer_list<uint32_t> tags, const See &see, bool alsoInOwners = false)
{
    // A node that matches is handed over and not searched further, so of nested matches only the
    // outermost is seen. `see` gets a reference into the vector being walked: it may change or
    // empty the node, but must not add to or remove from its siblings.
    for (ContentNode &child : node.children) {
        // Matching comes before the test for owners. That way a search for shapes finds the shapes
        // themselves, while a search for texts or paragraphs from a page does not wander into
        // them.
        if (std::find(tags.begin(), tags.end(), child.tag) != tags.end())
            see(child);
        else if (alsoInOwners || std::find(std::begin(kOwners), std::end(kOwners), child.tag) == std::end(kOwners))
            eachBelow(child, tags, see, alsoInOwners);
    }
}

/// The attributes inside that one, else those of the element itself.
const ContentNode &within(const ContentNode &node, uint32_t list)
{
    // Answers a reference into the node given, so it must not outlive that node. Callers need not
    // care whether attributes were grouped in a list or written flat.
    return node.has(list) ? node.list(list) : node;
}

// Pairs are the id to read and the id to write. An absent number leaves the target alone, which is
// what lets told values be laid over usual ones.
void copyNumbers(const ContentNode &from, ContentNode &to, std::initializer_list<std::pair<uint32_t, uint32_t>> all)
{
    for (const auto &[id, as] : all) {
        if (from.has(id))
            to.set(as, from.number(id));
    }
}

// An empty text counts as absent here, so it never replaces one that the target already has.
void copyTexts(const ContentNode &from, ContentNode &to, std::initializer_list<std::pair<uint32_t, uint32_t>> all)
{
    for (const auto &[id, as] : all) {
        if (!from.string(id).isEmpty())
            to.set(as, from.string(id));
    }
}

// ---- Formats of texts ----

void readParagraph(const ContentNode &told, ContentNode &own)
{
    using P = std::pair<uint32_t, uint32_t>;
    // Also used to lay told paragraph styles over the usual sheet, so whatever is not mentioned in
    // `told` must stay unset here instead of getting a default.
    copyNumbers(told, own, { P { content::WrapsCharacters, content::WrapsCharacters }, { content::KeepsWords, content::KeepsWords },
        { content::HangsPunctuation, content::HangsPunctuation }, { content::RightToLeft, content::RightToLeft } });

    // Told sides count from 0, own ones from 1: 2 becomes 3 and the last, 9, becomes 10. Anything
    // outside 0 to 9 falls back to the left side.
    const ContentNode &sides = within(told, shared::AlignmentList);
    constexpr int FirstOfOthers = 8; // low justified, Thai
    if (sides.has(content::Alignment)) {
        const int side = sides.number(content::Alignment);
        own.set(content::Alignment, side >= 0 && side <= FirstOfOthers + 1 ? side + 1 : int(TxAlignLeft));
    }
    // The told number is the index into this table. Missing or larger numbers write nothing, so an
    // inherited baseline remains.
    constexpr int baselines[] = { TxBaselineTop, TxBaselineCenter, TxBaselineBottom, 3, TxBaselineAuto };
    if (const int line = sides.number(content::FontAlignment, -1); line >= 0 && line < int(std::size(baselines)))
        own.set(content::FontAlignment, baselines[line]);

    const ContentNode &indents = within(told, shared::IndentList);
    copyNumbers(indents, own, { P { content::LeftIndent, content::LeftIndent }, { content::FirstIndent, content::FirstIndent } });

    constexpr int Exact = 1, Hundredths = 100;
    // One number holds both sorts of spacing and the sign tells them apart: exact amounts are
    // negative, shares are positive percents. Kind 1 with 240 gives -240; another kind with 9000
    // gives 90.
    if (const ContentNode &lines = told.list(shared::LineSpacingList); lines.has(shared::SpacingAmount)) {
        const int amount = lines.number(shared::SpacingAmount);
        own.set(content::LineSpacing, lines.number(shared::SpacingKind) == Exact ? -amount : amount / Hundredths);
    }
    const ContentNode &spaces = told.list(shared::SpacingList);
    // Same rule of signs as for lines. An exact distance wins where both are told, and where
    // neither is, nothing is written.
    for (const auto &[exact, part, as] : { std::tuple { shared::ExactBefore, shared::PartBefore, content::SpaceBefore },
             { shared::ExactAfter, shared::PartAfter, content::SpaceAfter } }) {
        if (spaces.has(exact))
            own.set(as, -spaces.number(exact));
        else if (spaces.has(part))
            own.set(as, spaces.number(part) / Hundredths);
    }

    // Without a told kind the list counts as a plain bullet, so a lone HasBullet is enough to show
    // one.
    const ContentNode &bullet = told.list(shared::BulletList);
    const int kind = bullet.number(shared::BulletKind, TxBulletList);
    // Either attribute decides that something is said about bullets at all. The bullet is then on
    // unless it is switched off or its kind is TxNoList: HasBullet 1 together with TxNoList still
    // gives none.
    if (bullet.has(content::HasBullet) || bullet.has(shared::BulletKind))
        own.set(content::HasBullet, bullet.number(content::HasBullet, true) && kind != TxNoList);
    copyNumbers(bullet, own, { P { content::BulletHasFont, content::BulletHasFont }, { content::BulletHasColor, content::BulletHasColor },
        { content::BulletHasSize, content::BulletHasSize }, { content::BulletCharacter, content::BulletCharacter },
        { content::BulletFont, content::BulletFont }, { content::BulletColor, content::BulletColor } });
    // Told in hundredths of a percent, so 10000 becomes 100. Negative sizes are passed over.
    if (const int size = bullet.number(content::BulletSize, -1); size >= 0)
        own.set(content::BulletSize, size / Hundredths);

    const ContentNode &tabs = told.list(shared::TabList);
    copyNumbers(tabs, own, { P { content::DefaultTab, content::DefaultTab } });
    // Tab stops are added as new lists, unlike the numbers above, which replace what was there.
    tabs.forEachList(content::TabStop, [&own](const ContentNode &tab) {
        copyNumbers(tab, own.addList(content::TabStop), { P { content::TabPosition, content::TabPosition }, { content::TabKind, content::TabKind } });
    });
}

void readRun(const ContentNode &told, ContentNode &own)
{
    using P = std::pair<uint32_t, uint32_t>;
    // Two steps of nesting, each optional: fonts may lie in a list inside the run's list, in the
    // run's list itself, or straight in the node.
    const ContentNode &run = within(told, shared::RunList), &fonts = within(run, shared::FontList);
    copyNumbers(run, own, { P { content::IsBold, content::IsBold }, { content::IsItalic, content::IsItalic }, { content::HasShadow, content::HasShadow },
        { content::IsEmbossed, content::IsEmbossed }, { content::Position, content::Position } });
    copyNumbers(fonts, own, { P { content::LatinFont, content::LatinFont }, { content::AsianFont, content::AsianFont },
        { content::SymbolFont, content::SymbolFont }, { content::FontSize, content::FontSize }, { content::TextColor, content::TextColor } });
    // The list is the more detailed form and wins over the switch. Its kind is stored under
    // SpacingKind, and any kind but 0 is kept simply as underlined. With neither of them the
    // attribute stays unset and the style decides.
    if (run.has(shared::UnderlineList))
        own.set(content::IsUnderlined, run.list(shared::UnderlineList).number(shared::SpacingKind) != 0);
    else if (run.has(shared::UnderlineSwitch))
        own.set(content::IsUnderlined, run.number(shared::UnderlineSwitch) != 0);
}

/// What texts look like of which nobody says anything.
struct LevelStyle {
    // Both nodes carry their final tags from the start, so textStyles() can move them into its
    // result as they are.
    ContentNode paragraph { content::ParagraphStyle }, run { content::RunStyle };
};
using StyleSheet = std::vector<LevelStyle>;

// Gives a complete sheet in which each attribute set here has an explicit value. Told styles are
// then laid over it, and what they leave out keeps these.
StyleSheet usualSheet(int type, int font)
{
    // In points, one row for each sort of text and one column for each level. Body text shrinks
    // from 28 to 18, the others have one size throughout. `row` picks the last line for types
    // without a line of their own.
    constexpr int sizes[][kLevels] = { { 44, 44, 44, 44, 44 }, { 28, 24, 20, 18, 18 }, { 12, 12, 12, 12, 12 }, { 18, 18, 18, 18, 18 } };
    constexpr int Step = 540, Bullet = 0x2022, TextOfScheme = 0x80001, Whole = 100, Percent = 20;
    const int row = type == TextTypeTitle ? 0 : type == TextTypeBody ? 1 : type == TextTypeNotes ? 2 : 3;
    StyleSheet sheet;
    for (int level = 0; level < kLevels; ++level) {
        LevelStyle style;
        ContentNode &paragraph = style.paragraph, &run = style.run;
        const bool hasBullet = type == TextTypeBody;
        paragraph.set(content::HasBullet, hasBullet);
        paragraph.set(content::BulletCharacter, Bullet);
        paragraph.set(content::Alignment, type == TextTypeTitle ? TxAlignCenter : TxAlignLeft);
        paragraph.set(content::LineSpacing, Whole);
        paragraph.set(content::SpaceBefore, hasBullet ? Percent : 0);
        paragraph.set(content::SpaceAfter, 0);
        // With bullets the text starts one step further in than the bullet: level 0 has 540 and 0,
        // level 1 has 1080 and 540. Without bullets both are 0.
        paragraph.set(content::LeftIndent, hasBullet ? Step * (level + 1) : 0);
        paragraph.set(content::FirstIndent, hasBullet ? Step * level : 0);
        run.set(content::LatinFont, font);
        // The tree holds font sizes in twentieths of a point, so 44 points are stored as 880.
        run.set(content::FontSize, qRound(sizes[row][level] * TwipsPerPoint));
        run.set(content::TextColor, TextOfScheme);
        // Written as 0 and not left out, so that the sheet answers for these switches even when no
        // told style mentions them.
        for (const uint32_t id : { content::IsBold, content::IsItalic, content::IsUnderlined, content::HasShadow, content::IsEmbossed })
            run.set(id, 0);
        sheet.push_back(std::move(style));
    }
    return sheet;
}

/// By their numbers: the kind of text and the level.
ContentNode textStyles(ContentNode &told, int font)
{
    // Shared pointers, because value() of the map gives back a copy: through the pointer the told
    // styles still change the one sheet that is written out below.
    QMap<int, std::shared_ptr<StyleSheet>> sheets;
    for (const int type : { TextTypeTitle, TextTypeBody, TextTypeNotes, TextTypeOther })
        sheets.insert(type, std::make_shared<StyleSheet>(usualSheet(type, font)));
    eachBelow(told, { content::ParagraphStyle, content::RunStyle }, [&sheets](ContentNode &style) {
        constexpr int SheetPlace = 16, SheetMask = 0xFFF, LevelMask = 0xFFFF;
        // The number packs both keys: the level in the low 16 bits, the type in the 12 bits above.
        // 0x10002 means type 1, level 2.
        const int number = style.number(shared::Number), level = number & LevelMask;
        const auto sheet = sheets.value(number >> SheetPlace & SheetMask);
        // Only the four types filled in above have a sheet. Other types and levels from 5 on are
        // dropped, which also keeps the index below within the sheet.
        if (!sheet || level >= kLevels)
            return;
        if (style.tag == content::ParagraphStyle)
            readParagraph(style, (*sheet)[size_t(level)].paragraph);
        else
            readRun(style, (*sheet)[size_t(level)].run);
    });
    ContentNode all(content::TextStyles);
    // The map is sorted, so types come out in ascending order. Within a type the nodes alternate,
    // paragraph style then run style, level by level, and a node's position tells its level.
    for (auto sheet = sheets.begin(); sheet != sheets.end(); ++sheet) {
        ContentNode &kind = all.children.emplace_back(content::StylesOfType);
        kind.set(content::TextType, sheet.key());
        for (LevelStyle &level : **sheet) {
            kind.children.push_back(std::move(level.paragraph));
            kind.children.push_back(std::move(level.run));
        }
    }
    return all;
}

// ---- One text ----

/// How paragraphs of a level are counted.
struct ListLevel {
    int scheme, first, picture;
};

// Appends one field entry to `fields`, with kind and format in the own order whichever way round
// they were told.
void addField(const ContentNode &told, ContentNode &fields)
{
    // Two programs of the suite exchange these numbers; what kinds there are tells them apart.
    const int a = told.number(content::FieldKind), b = told.number(content::FieldFormat);
    // Kinds start at FieldSlideNumber. If only the second number reaches it, the two are swapped;
    // if both do or neither does, they are taken as they stand.
    const bool isExchanged = a < FieldSlideNumber && b >= FieldSlideNumber;
    ContentNode &field = fields.addList(content::FieldEntry);
    field.set(content::FieldPosition, told.number(content::FieldPosition));
    field.set(content::FieldKind, isExchanged ? b : a);
    field.set(content::FieldFormat, isExchanged ? a : b);
    copyTexts(told, field, { std::pair<uint32_t, uint32_t> { content::FieldPattern, content::FieldPattern } });
}

// Builds the paragraphs first and appends fields, actions and languages last. The steps between
// rely on this: until then the children of `own` are paragraphs and nothing else. `type` counts
// only when the text does not name its own.
ContentNode textOf(ContentNode &told, int type)
{
    ContentNode own(content::Text);
    own.set(content::TextType, told.number(content::TextType, type));
    QMap<int, ListLevel> levels;
    // Gathered before the paragraphs, which look their level up here. A missing start counts as 1
    // and a missing picture as -1, which means none.
    eachBelow(told, { shared::ListLevel }, [&levels](const ContentNode &level) {
        levels.insert(level.number(shared::Number), { level.number(shared::BulletKind), level.number(content::Numbering, 1), level.number(content::BulletPictureNumber, -1) });
    });
    eachBelow(told, { content::Paragraph }, [&](ContentNode &paragraph) {
        ContentNode &now = own.children.emplace_back(content::Paragraph);
        const int level = paragraph.number(content::Level);
        // Levels outside 0 to TxMaxLevel become 0, so the Level written here is one that a style
        // can be asked for.
        now.set(content::Level, level >= 0 && level <= TxMaxLevel ? level : 0);
        readParagraph(paragraph, now);
        const int kind = paragraph.list(shared::BulletList).number(shared::BulletKind);
        // Numbering is applied only where the paragraph itself says it is numbered or has a
        // picture. A level that merely has a description does not turn it on.
        if (const auto counted = levels.constFind(level); counted != levels.constEnd() && (kind == TxNumberList || kind == TxPictureList)) {
            // A picture list whose level names no picture falls through to numbering. The start is
            // held at 1 or more, so a told 0 counts from 1.
            if (kind == TxPictureList && counted->picture >= 0) {
                now.set(content::BulletPictureNumber, counted->picture);
            } else {
                now.set(content::Numbering, counted->scheme);
                now.set(content::NumberingStart, std::max(1, counted->first));
            }
        }
        eachBelow(paragraph, { content::Run }, [&now](ContentNode &run) {
            ContentNode &letters = now.children.emplace_back(content::Run);
            readRun(run, letters);
            letters.text = run.text;
        });
        // A paragraph without letters still gets one empty run. The step with the marks takes the
        // last run without asking whether there is one.
        if (now.children.empty())
            now.children.emplace_back(content::Run);
    });
    // For the same reason an empty text becomes one paragraph with one empty run.
    if (own.children.empty())
        own.children.emplace_back(content::Paragraph).children.emplace_back(content::Run);
    // Each paragraph ends with a mark but the last, whether it was told or not.
    for (ContentNode &paragraph : own.children) {
        // One mark at most is taken off before one is put back, so told marks do not double:
        // "A\r", "B", "C\r" become "A\r", "B\r", "C".
        QString &end = paragraph.children.back().text;
        if (end.endsWith(QLatin1Char('\r')))
            end.chop(1);
        if (&paragraph != &own.children.back())
            end += QLatin1Char('\r');
    }

    // Levels that lie elsewhere than their kind of text says.
    eachBelow(told, { shared::Ruler }, [&own](const ContentNode &ruler) {
        // Runs after the paragraphs are read, so indents of the ruler override those of the
        // paragraphs on that level. It has to come before fields and actions are appended: the
        // loop goes over all children and would take them for paragraphs.
        ruler.forEachList(shared::IndentList, [&own](const ContentNode &level) {
            using P = std::pair<uint32_t, uint32_t>;
            for (ContentNode &paragraph : own.children) {
                if (paragraph.number(content::Level) == level.number(shared::RulerLevel))
                    copyNumbers(level, paragraph, { P { content::LeftIndent, content::LeftIndent }, { content::FirstIndent, content::FirstIndent } });
            }
        });
    });
    ContentNode fields(content::Fields), actions(content::Interactions);
    // Flags, because an empty Fields or Interactions node would otherwise be appended to texts
    // that have none.
    bool hasFields = false, hasActions = false;
    // Held apart until the end, so that they follow the fields and actions in whatever order the
    // parts were told.
    std::vector<ContentNode> languages;
    eachBelow(told, { content::Fields, content::Interactions, shared::Languages }, [&](ContentNode &part) {
        if (part.tag == content::Fields) {
            part.forEachList(content::FieldEntry, [&](const ContentNode &field) { addField(field, fields), hasFields = true; });
        } else if (part.tag == content::Interactions) {
            hasActions = hasActions || part.has(content::ActionList);
            // Links and sounds in these lists keep their told numbers for now. shape() passes them
            // through takeActions() afterwards, which turns them into places.
            actions.take(part, content::ActionList, content::ActionList);
        } else {
            part.forEachList(shared::LanguageEntry, [&languages](const ContentNode &entry) {
                using P = std::pair<uint32_t, uint32_t>;
                copyNumbers(entry, languages.emplace_back(content::LanguageRun), { P { content::RunStart, content::RunStart }, { content::RunEnd, content::RunEnd },
                    { content::Proofing, content::Proofing }, { content::Language, content::Language }, { content::OtherLanguage, content::OtherLanguage } });
            });
        }
    });
    if (hasFields)
        own.children.push_back(std::move(fields));
    if (hasActions)
        own.children.push_back(std::move(actions));
    std::move(languages.begin(), languages.end(), std::back_inserter(own.children));
    return own;
}

// ---- Shapes ----

constexpr std::pair<uint32_t, uint32_t> kFill[] = { { shared::IsOn, PropFilled }, { shared::KindOrForm, PropFillKind }, { 0x09FF0005, PropFillColor },
    { 0x09FF0006, PropFillBackColor }, { 0x09FF0007, PropFillOpacity }, { 0x09FF0008, PropFillBackOpacity }, { 0x09030016, PropFillAngle },
    { 0x09030015, PropFillFocus }, { 0x09030013, PropFillToLeft }, { 0x09030014, PropFillToTop }, { 0x0903000F, PropRotateFill } };
// Told id first, own property second. The same told ids, such as 0x09FF0005, stand in the table
// for fills as well and lead to other properties there, so each table must be used only on its own
// list.
constexpr std::pair<uint32_t, uint32_t> kLine[] = { { shared::IsOn, PropLine }, { 0x09FF0005, PropLineColor }, { 0x09FF0007, PropLineOpacity },
    { 0x09FF000B, PropLineWidth }, { 0x09040001, PropLineCompound }, { 0x09040002, PropLineDash }, { 0x09040003, PropLineCap }, { 0x09040004, PropLineJoin } };
constexpr std::pair<uint32_t, uint32_t> kLineEnds[] = { { 0x09040007, PropHeadEnd }, { 0x09040008, PropHeadWidth }, { 0x09040009, PropHeadLength },
    { 0x0904000A, PropTailEnd }, { 0x0904000B, PropTailWidth }, { 0x0904000C, PropTailLength } };
constexpr std::pair<uint32_t, uint32_t> kTextBox[] = { { 0x09090003, PropTextAnchor }, { 0x09090005, PropFitShape }, { 0x09090007, PropTextFlow },
    { 0x09090008, PropTextWrap }, { 0x09090009, PropTextRotation } };
constexpr std::pair<uint32_t, uint32_t> kInsets[] = { { shared::InsetLeft, PropInsetLeft }, { shared::InsetTop, PropInsetTop },
    { shared::InsetRight, PropInsetRight }, { shared::InsetBottom, PropInsetBottom } };
// The ends of lines lie in a list of their own inside the line's list, so readFormats() reads them
// in a separate step.
constexpr uint32_t kLineEndList = 0x09040006;

// Answers whether anything was found. readFormats() needs this to tell a list that says something
// from one that is missing or empty.
template <size_t Count> bool copyFormats(const ContentNode &from, ContentNode &to, const std::pair<uint32_t, uint32_t> (&all)[Count])
{
    bool isAny = false;
    for (const auto &[id, as] : all) {
        if (!from.has(id))
            continue;
        to.set(as, from.number(id));
        isAny = true;
    }
    return isAny;
}

/// By their places, as our own source tells them. Others refer to them by numbers.
struct Places {
    // Told number to index in the own list. A told 7 that was the first picture gives 0. Lookups
    // use -1 for what is not there.
    QMap<int, int> pictures, media, links, bullets;
    // Points into the told tree and owns nothing: that tree must live, with its vectors unchanged
    // in size, as long as these are used.
    QMap<int, const ContentNode *> objects;
};

// Lays told looks over what `own` already has, so callers set their defaults first: shape() and
// table() switch fills off beforehand. The pictures must have been listed by then.
void readFormats(const ContentNode &told, ContentNode &own, const Places &places)
{
    const ContentNode &fill = told.list(shared::FillList), &line = told.list(shared::LineList), &box = told.list(shared::TextBoxList);
    // A fill that gives a colour or kind but no switch is meant to be seen, so it is switched on.
    // One that brings its own switch keeps that value.
    if (copyFormats(fill, own, kFill) && !fill.has(shared::IsOn))
        own.set(PropFilled, true);
    // A picture may be named in either list. The second is read later and wins when both name a
    // known one; an unknown number changes nothing.
    for (const ContentNode *list : { &fill, &told.list(shared::PictureFillList) }) {
        const auto picture = places.pictures.constFind(list->number(shared::PictureNumber, -1));
        if (!list->has(shared::PictureNumber) || picture == places.pictures.constEnd())
            continue;
        own.set(PropFilled, true);
        own.set(content::FillPictureNumber, *picture);
        // With a solid fill the picture would not show. Any other kind that was told is left as it
        // is.
        if (own.number(PropFillKind) == OldFillSolid)
            own.set(PropFillKind, OldFillPicture);
    }
    // The same rule as for fills: a width or colour without a switch turns the line on.
    if (copyFormats(line, own, kLine) && !line.has(shared::IsOn))
        own.set(PropLine, true);
    copyFormats(line.list(kLineEndList), own, kLineEnds);
    copyFormats(box, own, kTextBox);
    copyFormats(box.list(shared::Insets), own, kInsets);
}

// `unit` is the factor from the units of `place` to those stored: kEmuPerUnit for told places on a
// page, 1 for what is already converted or should stay as told. Left, top, width and height are
// rounded one by one.
void setAnchor(ContentNode &own, uint32_t list, const QRectF &place, double unit)
{
    ContentNode &anchor = own.addList(list);
    anchor.set(content::AnchorLeft, qRound(place.left() * unit));
    anchor.set(content::AnchorTop, qRound(place.top() * unit));
    anchor.set(content::AnchorWidth, qRound(place.width() * unit));
    anchor.set(content::AnchorHeight, qRound(place.height() * unit));
}

// In told units and as doubles, so that rounding happens once, in setAnchor(), after scaling.
QRectF anchorOf(const ContentNode &told)
{
    const ContentNode &anchor = told.list(content::Anchor);
    const auto at = [&anchor](uint32_t id) { return double(anchor.number(id)); };
    return { at(content::AnchorLeft), at(content::AnchorTop), at(content::AnchorWidth), at(content::AnchorHeight) };
}

/// The sort of text that placeholders hold.
int textTypeOfPlaceholder(int code)
{
    // Code 0, which stands for no placeholder, and codes not listed here end up as TextTypeOther.
    switch (code) {
    case 1:
    case 13:
    case 17: return TextTypeTitle;
    case 3:
    case 15: return TextTypeCenterTitle;
    case 4:
    case 16: return TextTypeCenterBody;
    case 2:
    case 14:
    case 18:
    case 19: return TextTypeBody;
    case 6:
    case 12: return TextTypeNotes;
    default: return TextTypeOther;
    }
}

// One run over one tree: the maps below fill up as the steps go on, so document() is meant to be
// called once for each object. The tree is held by reference and changed on the way, since
// packages are moved out of it.
class Translation {
public:
    explicit Translation(ContentNode &told)
        : m_told(told)
    {
    }
    ContentNode document();

private:
    void readMedia(ContentNode &out);
    void readFonts(ContentNode &out);
    ContentNode settings();
    ContentNode properties();
    void readShow(const ContentNode &told, ContentNode &own);
    void readPage(ContentNode &told, ContentNode &own);
    void readTransition(const ContentNode &told, ContentNode &own);
    void readComments(const ContentNode &told, ContentNode &own);
    ContentNode master(ContentNode &design, ContentNode *told, int number);
    ContentNode layout(ContentNode &told, int master);
    void readLayouts(ContentNode &masters);
    int followedBy(const ContentNode &slide) const;
    ContentNode slide(ContentNode &told);
    ContentNode drawing(ContentNode &told);
    ContentNode shape(ContentNode &told, bool isInGroup);
    ContentNode table(ContentNode &told, const QRectF &place);
    void takeActions(ContentNode &from, ContentNode &to);
    ContentNode actionsOf(const ContentNode &told);

    ContentNode &m_told;
    Places m_places;
    int m_font = 0; ///< that of texts without one
    QMap<int, int> m_masterIds; ///< by their place
    // Ids of layouts: by their master's number and their place there, or by their own number.
    QMap<std::pair<int, int>, int> m_layouts;
    // The second way to find a layout, for slides that name it by number instead of by master and
    // place. followedBy() asks it only when the first map has no answer.
    QMap<int, int> m_numberedLayouts;
    // The highest slide id so far. The first slide without an id of its own gets 256.
    int m_lastSlide = 255;
};

// ---- What pages refer to ----

/// Answers the place of each by its number.
template <class Read> QMap<int, int> readList(ContentNode &told, uint32_t tag, ContentNode &list, uint32_t as, const Read &read)
{
    QMap<int, int> places;
    eachBelow(told, { tag }, [&](ContentNode &entry) {
        // The size is taken before the entry is appended, so it is the entry's index: numbers 7
        // and 9 give 7 to 0 and 9 to 1. Entries without a number count by index. If a number comes
        // twice, both entries stay in the list and the later one is referred to.
        places.insert(entry.number(shared::Number, list.children.size()), int(list.children.size()));
        read(entry, list.children.emplace_back(as));
    });
    return places;
}

// Fills the four lists and, with them, m_places. Shapes, backgrounds, actions, transitions and
// timings translate their numbers through it, so this runs before any of them.
void Translation::readMedia(ContentNode &out)
{
    const auto readPicture = [](ContentNode &told, ContentNode &own) {
        own.data = told.data;
        // A told kind is believed. Without one the data is examined, and without data the kind
        // stays unknown.
        own.kind = told.kind ? told.kind : told.data ? int(createBlipAtom(BlipUnknown, told.data)->type()) : int(BlipUnknown);
    };
    ContentNode media(content::Media), pictures(content::Pictures), sounds(content::MediaList), links(content::Hyperlinks), bullets(content::PictureBullets);
    m_places.pictures = readList(m_told, shared::Picture, pictures, content::Picture, readPicture);
    m_places.bullets = readList(m_told, content::PictureBullet, bullets, content::PictureBullet, readPicture);
    m_places.media = readList(m_told, content::Medium, sounds, content::Medium, [](ContentNode &told, ContentNode &own) {
        own.data = told.data;
        own.kind = MediaSound;
        own.name = told.name.isEmpty() ? told.string(shared::Name) : told.name;
    });
    m_places.links = readList(m_told, content::Hyperlink, links, content::Hyperlink, [](ContentNode &told, ContentNode &own) {
        using P = std::pair<uint32_t, uint32_t>;
        copyTexts(told, own, { P { content::LinkAddress, content::LinkAddress }, { content::LinkPlace, content::LinkPlace }, { content::LinkText, content::LinkText },
            { content::LinkTip, content::LinkTip } });
    });
    // Objects are not copied to a list here, only remembered: shape() takes their data where one
    // is referred to. The two tags keep their number under different ids but share one map.
    eachBelow(m_told, { shared::ObjectData, shared::ControlData }, [this](const ContentNode &object) {
        const uint32_t number = object.tag == shared::ControlData ? shared::ControlDataNumber : shared::ObjectDataNumber;
        m_places.objects.insert(object.number(number), &object);
    });
    for (ContentNode *list : { &pictures, &sounds, &links, &bullets })
        media.children.push_back(std::move(*list));
    out.children.push_back(std::move(media));
}

// Makes the font list and picks the font for texts without one. The styles need m_font, so this
// has to run before settings() and master().
void Translation::readFonts(ContentNode &out)
{
    ContentNode fonts(content::Fonts);
    const auto readFont = [](const ContentNode &told, ContentNode &own) {
        // The two halves of the byte are told the other way round: 0x12 becomes 0x21. Higher bits
        // are dropped.
        constexpr int Half = 4, Low = 0xF;
        const int pitch = told.number(content::FontPitch);
        own.set(content::Index, told.number(shared::Number));
        own.set(content::Name, told.string(shared::Name));
        own.set(content::FontCharSet, told.number(content::FontCharSet));
        own.set(content::FontPitch, (pitch & Low) << Half | (pitch >> Half & Low));
    };
    // Serves as a set; its values mean nothing. The first font with a number is kept and later
    // ones are skipped, since texts may repeat fonts of the document.
    QMap<int, int> known;
    eachBelow(m_told, { content::Font }, [&](const ContentNode &font) {
        if (!known.contains(font.number(shared::Number))) {
            known.insert(font.number(shared::Number), 0);
            readFont(font, fonts.children.emplace_back(content::Font));
        }
    }, true); // texts may bring theirs
    // There is always at least one font, which the line after this block relies on when it takes
    // the first.
    if (fonts.children.empty()) {
        ContentNode &usual = fonts.children.emplace_back(content::Font);
        usual.set(content::Index, 0);
        usual.set(content::Name, QStringLiteral("Arial"));
    }
    m_font = fonts.children.front().number(content::Index);
    out.children.push_back(std::move(fonts));
}

// Translates one action. Links and sounds are turned from told numbers into places, with -1 for
// those not in the lists. The name of the action and its sound change ids on the way, from shared
// to own ones.
ContentNode Translation::actionsOf(const ContentNode &told)
{
    using P = std::pair<uint32_t, uint32_t>;
    ContentNode own;
    copyNumbers(told, own, { P { content::ActionCode, content::ActionCode }, { content::ActionAnimates, content::ActionAnimates },
        { content::ActionStopsSound, content::ActionStopsSound }, { content::ActionReturns, content::ActionReturns }, { content::ActionJump, content::ActionJump },
        { content::ActionVerb, content::ActionVerb } });
    copyTexts(told, own, { P { content::ActionText, content::ActionText }, { shared::Name, content::Name } });
    if (told.has(content::ActionLink))
        own.set(content::ActionLink, m_places.links.value(told.number(content::ActionLink), -1));
    if (told.has(shared::Number))
        own.set(content::Index, m_places.media.value(told.number(shared::Number), -1));
    return own;
}

void Translation::takeActions(ContentNode &from, ContentNode &to)
{
    from.forEachList(content::ActionList, [&](const ContentNode &told) {
        using P = std::pair<uint32_t, uint32_t>;
        ContentNode &own = to.addList(content::ActionList);
        copyNumbers(told, own, { P { content::ActionStart, content::ActionStart }, { content::ActionEnd, content::ActionEnd } });
        // A click and a hover may each have an action, and each is written only if told, so a
        // reader can tell a missing one from an empty one.
        for (const uint32_t id : { content::ActionOnClick, content::ActionOnHover }) {
            if (told.has(id))
                own.addList(id) = actionsOf(told.list(id));
        }
    });
}

// ---- The document ----

void Translation::readShow(const ContentNode &told, ContentNode &own)
{
    using P = std::pair<uint32_t, uint32_t>;
    copyNumbers(told, own, { P { shared::ShowType, content::ShowType }, { shared::ShowWithAnimation, content::ShowWithAnimation },
        { shared::ShowWithoutNarration, content::ShowWithoutNarration }, { shared::ShowScrollBar, content::ShowScrollBar }, { shared::ShowLoops, content::ShowLoops },
        { shared::AdvanceMode, content::AdvanceMode }, { content::RangeKind, content::RangeKind }, { content::ShowRestart, content::ShowRestart },
        { content::PenColor, content::PenColor } });
    copyNumbers(told.list(shared::ShowRange), own, { P { content::RangeFirst, content::RangeFirst }, { content::RangeLast, content::RangeLast } });
    copyTexts(told, own, { P { shared::ShowName, content::Name } });
    if (!told.has(content::CustomShows))
        return;
    ContentNode &shows = own.addList(content::CustomShows);
    told.list(content::CustomShows).forEachAnyList([&shows](const ContentNode &show) {
        ContentNode &entry = shows.addList(content::CustomShow);
        entry.set(content::Name, show.string(shared::Name));
        // Slides of a show come either as single numbers or packed in one run of bytes, and both
        // forms are read. The bytes hold little-endian 32-bit ids: 12 bytes give three, and a rest
        // shorter than four is ignored.
        show.forEachNumber(content::ShowSlide, [&entry](int id) { entry.addNumber(content::ShowSlide, id); });
        const QByteArray all = show.bytes(content::ShowSlide);
        for (int at = 0; at + int(sizeof(int32_t)) <= all.size(); at += sizeof(int32_t))
            entry.addNumber(content::ShowSlide, qFromLittleEndian<int32_t>(all.constData() + at));
    });
}

ContentNode Translation::settings()
{
    using P = std::pair<uint32_t, uint32_t>;
    ContentNode own(content::DocumentPart);
    // Makes one own part for each told part with that tag and lets `read` fill it. The reference
    // is good only during that call, as the next part may move the vector, so `read` must not add
    // to `own`.
    const auto add = [&](uint32_t tag, const std::function<void(ContentNode &, ContentNode &)> &read) {
        eachBelow(m_told, { tag }, [&](ContentNode &told) { read(told, own.children.emplace_back(tag)); });
    };
    // Told with the document's settings but kept with the page setup, so it has to be known before
    // the page setup is read.
    int hidesOnTitle = 0;
    eachBelow(m_told, { shared::DocumentSettings }, [&](const ContentNode &told) { hidesOnTitle = told.number(shared::HidesOnTitleSlide); });
    add(content::PageSetup, [&](ContentNode &told, ContentNode &page) {
        copyNumbers(told, page, { P { content::Kind, content::Kind }, { content::Width, content::Width }, { content::Height, content::Height },
            { content::FirstSlideNumber, content::FirstSlideNumber }, { shared::NotesWidth, content::NotesWidth }, { shared::NotesHeight, content::NotesHeight } });
        page.set(content::HidesTitleFooters, hidesOnTitle);
    });
    add(content::PrintOptions, [&](ContentNode &told, ContentNode &print) {
        for (const uint32_t id : { content::PrintWhat, content::PrintColors, content::PrintHidden, content::PrintFits, content::PrintFrames })
            copyNumbers(told, print, { P { id, id } });
    });
    add(content::ShowSettings, [&](ContentNode &told, ContentNode &show) { readShow(told, show); });
    add(content::ViewSettings, [&](ContentNode &told, ContentNode &view) {
        const ContentNode &slides = told.list(shared::SlideView);
        copyNumbers(slides, view, { P { content::SnapsToGrid, content::SnapsToGrid } });
        slides.list(shared::Guides).forEachList(content::Guide, [&view](const ContentNode &guide) {
            copyNumbers(guide, view.addList(content::Guide), { P { content::GuideIsUpright, content::GuideIsUpright }, { content::GuidePosition, content::GuidePosition } });
        });
    });
    add(shared::TextSettings, [&](ContentNode &told, ContentNode &text) {
        copyTexts(told.list(shared::LineBreaks), text, { P { content::NoBreakBefore, content::NoBreakBefore }, { content::NoBreakAfter, content::NoBreakAfter } });
    });
    for (const uint32_t tag : { content::SlideHeaderFooter, content::NotesHeaderFooter }) {
        add(tag, [&](ContentNode &told, ContentNode &footer) {
            copyNumbers(told, footer, { P { content::HeaderFooterFlags, content::HeaderFooterFlags }, { content::DateFormat, content::DateFormat } });
            copyTexts(told, footer, { P { shared::HeaderText, content::HeaderText }, { shared::FooterText, content::FooterText }, { shared::DateText, content::DateText } });
        });
    }
    add(content::DefaultShape, [&](ContentNode &told, ContentNode &look) { readFormats(told, look.addList(content::Formats), m_places); });
    // The default styles are written even if no default text is told. In that case textStyles()
    // gets an empty node and answers the usual sheets unchanged.
    ContentNode usual(content::DefaultStyles), none;
    ContentNode *text = &none;
    eachBelow(m_told, { shared::DefaultText }, [&](ContentNode &told) {
        text = &told;
        usual.set(content::Language, told.number(shared::DefaultLanguage));
    });
    own.children.push_back(std::move(usual));
    own.children.push_back(textStyles(*text, m_font));
    return own;
}

/// Title, author and the like by number, others by name.
ContentNode Translation::properties()
{
    ContentNode own(content::Properties);
    // Properties without a name or without a value are left out, for both sets.
    const auto add = [&own](int set, const QString &name, const KVariant &value) {
        if (name.isEmpty() || value.vt == VT_EMPTY)
            return;
        ContentNode &property = own.children.emplace_back(content::Property);
        property.set(content::PropertySet, set);
        property.set(content::Name, name);
        property.set(content::PropertyValue, value);
    };
    eachBelow(m_told, { shared::BuiltinProperties }, [&](const ContentNode &told) {
        told.forEachValue([&](uint32_t id, const KVariant &value) { add(BuiltinProperties, QString::fromUtf16(documentPropertyName(id)), value); });
    });
    eachBelow(m_told, { shared::CustomProperties }, [&](const ContentNode &told) {
        told.forEachAnyList([&](const ContentNode &property) {
            // A custom property is a list with its name and its value side by side. The name is
            // known by its id, and anything else in the list becomes the value.
            property.forEachValue([&](uint32_t id, const KVariant &value) {
                if (id != shared::Name)
                    add(CustomProperties, property.string(shared::Name), value);
            });
        });
    });
    return own;
}

// ---- Pages ----

void Translation::readTransition(const ContentNode &told, ContentNode &own)
{
    using P = std::pair<uint32_t, uint32_t>;
    copyNumbers(told, own, { P { content::TransitionEffect, content::TransitionEffect }, { shared::AdvancesOnClick, content::AdvancesOnClick },
        { shared::SoundLoops, content::SoundLoops }, { shared::TransitionSpeed, content::TransitionSpeed } });
    // The time is kept either way. A page that does not advance by itself has it under
    // RestingTime, so it is not taken for an active one.
    own.set(told.number(shared::AdvancesByTime) ? content::AdvanceTime : content::RestingTime, told.number(shared::AdvanceTime));
    const ContentNode &sound = told.list(shared::SoundList);
    // A sound with a number is one to play, with -1 for its place if it is unknown. Without a
    // number the list may still say that the previous sound stops; otherwise no kind of sound is
    // written.
    if (sound.has(shared::Number)) {
        own.set(content::TransitionSound, m_places.media.value(sound.number(shared::Number), -1));
        own.set(content::SoundKind, KEzuSoundEffect::Plays);
    } else if (sound.number(content::TransitionEffect) == KEzuSoundEffect::StopsPrevious) {
        own.set(content::SoundKind, KEzuSoundEffect::StopsPrevious);
    }
}

void Translation::readComments(const ContentNode &told, ContentNode &own)
{
    told.forEachAnyList([&own](const ContentNode &comment) {
        using P = std::pair<uint32_t, uint32_t>;
        ContentNode &entry = own.addList(content::Comment);
        copyTexts(comment, entry, { P { content::CommentAuthor, content::CommentAuthor }, { content::CommentText, content::CommentText },
            { content::CommentInitials, content::CommentInitials } });
        copyNumbers(comment, entry, { P { content::CommentNumber, content::CommentNumber }, { content::CommentX, content::CommentX }, { content::CommentY, content::CommentY } });
        // Cuts `count` bits out of a number, starting at bit `first`.
        const auto bits = [](int value, int first, int count) { return value >> first & ((1 << count) - 1); };
        const int day = comment.number(shared::CommentDay), time = comment.number(shared::CommentTime);
        // The day holds the year from bit 12, the month from bit 8 and the day of the month in the
        // low 5 bits. The time holds hours from bit 22, minutes from 16, seconds from 10 and
        // milliseconds below: 0x35E3DF4 is 13:30:15.500. An impossible day or time makes the text
        // empty.
        const QDateTime when(QDate(bits(day, 12, 16), bits(day, 8, 4), bits(day, 0, 5)), QTime(bits(time, 22, 5), bits(time, 16, 6), bits(time, 10, 6), bits(time, 0, 10)));
        entry.set(content::CommentDate, when.toString(Qt::ISODateWithMs));
    });
}

/// Others put pieces of their own there.
static void takePackages(ContentNode &told, uint32_t tag, ContentNode &own)
{
    eachBelow(told, { tag }, [&own](ContentNode &piece) {
        // Zip packages start with "PK"; pieces that do not are left where they are. A piece is
        // moved, not copied, so its node stays in the told tree but is emptied, and a second call
        // would not find it again.
        if (piece.bytes(content::Bytes).startsWith("PK"))
            own.children.push_back(std::move(piece));
    });
}

// What masters, layouts, slides, notes and handouts have in common. Shapes are not read here;
// callers add the drawing themselves.
void Translation::readPage(ContentNode &told, ContentNode &own)
{
    constexpr uint32_t colors[] = { shared::Color0, shared::Color1, shared::Color2, shared::Color3, shared::Color4, shared::Color5, shared::Color6, shared::Color7 };
    constexpr int usual[] = { 0xFFFFFF, 0x000000, 0xE7E6E6, 0x44546A, 0x4472C4, 0xED7D31, 0x0563C1, 0x954F72 };
    const ContentNode &scheme = told.list(content::ColorScheme);
    ContentNode &list = own.addList(content::ColorScheme);
    // The own scheme is always written in full: a missing colour takes the usual one with the same
    // index. So whether a page had its own colours can only be asked of the told node, as layout()
    // and slide() do.
    for (size_t i = 0; i < std::size(colors); ++i)
        list.set(content::SchemeColor0 + uint32_t(i), scheme.number(colors[i], usual[i]));
    own.take(told, content::Tags, content::Tags);
    if (told.has(content::TransitionList))
        readTransition(told.list(content::TransitionList), own.addList(content::TransitionList));
    for (const uint32_t kept : { content::KeptTextStyles, content::KeptTheme, content::KeptColorMapping, content::KeptTiming, content::KeptLayout })
        takePackages(told, kept, own);
}

/// told: null without one.
ContentNode Translation::master(ContentNode &design, ContentNode *told, int number)
{
    // `none` stands in for a missing page, so the rest need not ask: it ends up with the usual
    // styles, the usual colours and an empty drawing.
    ContentNode own(content::Master), none;
    ContentNode &page = told ? *told : none;
    // The page's own name comes first, then that of its design, then one made of the number, such
    // as "Design 1".
    const QString name = page.string(shared::Name).isEmpty() ? design.string(shared::Name) : page.string(shared::Name);
    own.set(content::Name, name.isEmpty() ? QStringLiteral("Design %1").arg(number) : name);
    own.set(content::PageId, page.number(content::PageId, number));
    own.set(content::MasterNumber, number);
    own.set(content::IsMainMaster, true);
    own.set(content::IsPreserved, page.number(shared::IsPreserved));
    // Layouts and slides name masters by the told number, while pages are followed by their id,
    // and this map leads from one to the other. The running number fills in where neither told
    // number exists.
    m_masterIds.insert(page.number(content::MasterNumber, page.number(shared::OtherMasterNumber, number)), own.number(content::PageId));
    readPage(page, own);
    own.children.push_back(textStyles(page, m_font));
    own.children.push_back(drawing(page));
    return own;
}

static int codeOf(const ContentNode &shape)
{
    // 0 if the shape is no placeholder. In own shapes the code may have come from a footer, since
    // shape() stores both under this id.
    return shape.number(content::PlaceholderCode);
}

/// The layout that has what lies on the slide.
static int layoutOf(const ContentNode &drawing)
{
    // Decides by the own shapes on the top level, not those inside groups. A centred title settles
    // it at once; otherwise two or more body texts, then one, then a title alone. A title beside a
    // text makes no difference to the result.
    enum Layout { TitleSlide = 0, TitleAndText = 1, TitleOnly = 7, TwoTexts = 8, Blank = 16 };
    int titles = 0, texts = 0;
    for (const ContentNode &shape : drawing.child(content::ShapeList).children) {
        const int type = codeOf(shape) ? textTypeOfPlaceholder(codeOf(shape)) : int(TextTypeOther);
        if (type == TextTypeCenterTitle)
            return TitleSlide;
        titles += type == TextTypeTitle;
        texts += type == TextTypeBody;
    }
    return texts > 1 ? TwoTexts : texts ? TitleAndText : titles ? TitleOnly : Blank;
}

/// As old files have layouts: as a master of title slides, whatever lies on them.
ContentNode Translation::layout(ContentNode &told, int master)
{
    constexpr int FirstLayout = 0x40000000;
    ContentNode own(content::TitleMaster);
    // Ids for layouts without one start at 0x40000001, far above the small ids given to masters.
    // The count comes from the map, so readLayouts() must enter each layout before it asks for the
    // next.
    const int place = int(m_layouts.size()) + 1;
    own.set(content::PageId, told.number(content::PageId, FirstLayout + place));
    own.set(content::FollowedPage, master);
    own.set(content::Name, told.string(shared::Name).isEmpty() ? QStringLiteral("Layout %1").arg(place) : told.string(shared::Name));
    readPage(told, own);
    // Made before it is appended, because the kind of layout and the question of an own background
    // are both answered from it.
    ContentNode shapes = drawing(told);
    own.set(content::LayoutKind, told.number(content::LayoutKind, layoutOf(shapes)));
    own.set(content::FollowsMasterShapes, true);
    // An absent child answers with tag 0, so a layout without a background of its own follows its
    // master's.
    own.set(content::FollowsMasterBackground, !shapes.child(content::Background).tag);
    own.set(content::FollowsMasterColors, !told.has(content::ColorScheme));
    own.children.push_back(std::move(shapes));
    return own;
}

/// Behind their masters. Those that come as small packages went with these.
void Translation::readLayouts(ContentNode &masters)
{
    // Reads one layout and records it in both maps. `usualMaster` is used when the layout names no
    // master or an unknown one.
    const auto read = [&](ContentNode &told, int usualMaster) {
        // Nodes with bytes are packages, and nodes without children have nothing to show. Neither
        // becomes a page.
        if (told.has(content::Bytes) || told.children.empty())
            return;
        const int number = told.number(shared::MasterOfLayout, told.number(shared::OtherMasterNumber, -1));
        ContentNode own = layout(told, m_masterIds.value(number, usualMaster));
        const int id = own.number(content::PageId);
        m_layouts.insert({ number, told.number(shared::LayoutPlace, told.number(shared::OtherLayoutPlace, 1)) }, id);
        if (told.has(shared::LayoutNumber))
            m_numberedLayouts.insert(told.number(shared::LayoutNumber), id);
        masters.children.push_back(std::move(own));
    };
    size_t place = 0;
    // Meets designs and masters in the same order as document() did, so `place` counts along with
    // the masters made there. Layouts are appended to the same list but behind the masters, so the
    // first places remain theirs. A layout outside any design falls back to the first master.
    eachBelow(m_told, { shared::Design, content::Master, shared::TitleMaster, shared::Layout, shared::LayoutPage }, [&](ContentNode &told) {
        if (told.tag != shared::Design && told.tag != content::Master)
            return read(told, m_masterIds.first());
        const int master = masters.children[place++].number(content::PageId);
        eachBelow(told, { shared::TitleMaster, shared::Layout, shared::LayoutPage }, [&](ContentNode &own) { read(own, master); });
    });
}

/// The layout or master that a slide names.
int Translation::followedBy(const ContentNode &slide) const
{
    // Some slides name the own id of a master or layout directly, and that is taken as it is.
    const int named = slide.number(shared::Number, -1);
    const auto isIn = [named](const auto &ids) { return std::find(ids.begin(), ids.end(), named) != ids.end(); };
    if (isIn(m_masterIds) || isIn(m_layouts))
        return named;
    // Next come master and place, then the layout's own number. A missing entry gives 0, which no
    // layout has as an id made here, and then the slide follows a master: the one it names, or
    // else the first. document() sees to it that there is a first.
    const int layout = m_layouts.value({ slide.number(shared::MasterOfLayout), slide.number(shared::LayoutPlace) },
        m_numberedLayouts.value(slide.number(shared::LayoutNumber, -1)));
    return layout ? layout : m_masterIds.value(slide.number(content::MasterNumber, 1), m_masterIds.first());
}

// Serves slides and their notes pages alike. What only slides have, such as an id, the page
// followed and comments, is guarded by isSlide.
ContentNode Translation::slide(ContentNode &told)
{
    using P = std::pair<uint32_t, uint32_t>;
    ContentNode own(told.tag);
    const bool isSlide = told.tag == content::Slide;
    if (isSlide) {
        constexpr int NumberMask = 0xFFFFFF;
        const int number = told.number(content::PageId) & NumberMask;
        // Only the low 24 bits of a told id count. The memory moves on with each slide, told id or
        // not: ids 0, 300 and 0 come out as 256, 300 and 301.
        m_lastSlide = std::max(m_lastSlide + 1, number);
        own.set(content::PageId, number ? number : m_lastSlide);
        own.set(content::FollowedPage, followedBy(told));
        own.set(content::MasterNumber, told.number(content::MasterNumber, 1));
        own.set(content::LayoutNumber, 0);
        copyTexts(told, own, { P { shared::Name, content::Name } });
        // Hiding may be told on the slide or in its transition, and either is enough.
        own.set(content::IsHidden, told.number(content::IsHidden) || told.list(content::TransitionList).number(shared::IsHiddenSlide));
        if (told.has(content::Comments))
            readComments(told.list(content::Comments), own.addList(content::Comments));
    }
    readPage(told, own);
    ContentNode shapes = drawing(told);
    own.set(content::LayoutKind, told.number(content::LayoutKind, layoutOf(shapes)));
    own.set(content::FollowsMasterShapes, true);
    // A told answer wins. Otherwise a page with a background or colours of its own does not follow
    // its master in that respect.
    own.set(content::FollowsMasterBackground, told.number(content::FollowsMasterBackground, !shapes.child(content::Background).tag));
    own.set(content::FollowsMasterColors, told.number(content::FollowsMasterColors, !told.has(content::ColorScheme)));
    own.children.push_back(std::move(shapes));
    // Sounds in the timing are given by place, hence the map. An answer without a tag means there
    // is nothing to keep.
    if (ContentNode timing = ownTiming(told.child(shared::Timing), m_places.media); timing.tag)
        own.children.push_back(std::move(timing));
    // Goes one step deep: the notes page comes back into this method but is no slide, so it does
    // not look for notes in turn.
    if (isSlide)
        eachBelow(told, { content::NotesPage }, [&](ContentNode &notes) { own.children.push_back(slide(notes)); });
    return own;
}

ContentNode Translation::drawing(ContentNode &told)
{
    ContentNode own(content::Drawing);
    ContentNode &shapes = own.children.emplace_back(content::ShapeList);
    // The shapes come before the backgrounds for a reason: `shapes` refers into own.children, and
    // appending a background may move that vector. Only outermost shapes are met here, as shape()
    // goes through groups itself.
    eachBelow(told, { content::Shape }, [&](ContentNode &one) {
        if (!one.number(shared::IsLeftOut))
            shapes.children.push_back(shape(one, false));
    });
    eachBelow(told, { content::Background }, [&](ContentNode &background) {
        ContentNode look(content::Background);
        readFormats(background, look.addList(content::Formats), m_places);
        own.children.push_back(std::move(look));
    });
    return own;
}

// Translates one shape with what it holds: looks, media, object, and then either its group, its
// table or its text. Defaults are set before the told looks, and the flags are gathered along the
// way and written last.
ContentNode Translation::shape(ContentNode &told, bool isInGroup)
{
    using P = std::pair<uint32_t, uint32_t>;
    constexpr int Rectangle = 1, FirstConnector = 32, LastConnector = 40, TextBox = OldTextBox;
    ContentNode own(content::Shape);
    // Shapes in a group keep their told units. The group declares its own unscaled place as the
    // child space below, so the two agree, while its anchor on the page is in EMU.
    const double unit = isInGroup ? 1 : kEmuPerUnit;
    const QRectF place = anchorOf(told);
    own.set(content::ShapeId, told.number(shared::Number));
    setAnchor(own, content::Anchor, place, unit);
    // The footer's code is written to the same id as the placeholder's and comes later in the
    // list, so it wins where a shape has both.
    copyNumbers(told, own, { P { shared::Angle, content::Rotation }, { content::PlaceholderCode, content::PlaceholderCode },
        { content::PlaceholderIndex, content::PlaceholderIndex }, { content::PlaceholderSize, content::PlaceholderSize },
        { content::MasterShape, content::MasterShape }, { content::FooterCode, content::PlaceholderCode } });
    copyTexts(told, own, { P { shared::ShapeName, content::ShapeName } });
    own.take(told, content::Tags, content::Tags);
    takeActions(told, own);
    ContentNode &formats = own.addList(content::Formats);
    // Text boxes are bare unless told otherwise. This must stay ahead of readFormats(), which may
    // switch fill and line on again.
    if (told.number(shared::KindOrForm) == TextBox) {
        formats.set(PropFilled, false);
        formats.set(PropLine, false);
    }
    readFormats(told, formats, m_places);

    int flags = told.number(shared::IsShown, true) ? 0 : int(content::Hidden);
    int form = told.number(shared::KindOrForm, Rectangle);
    // A shape with a picture is a picture whatever form it was told to have. The changed form also
    // decides about the flags below, so this comes before them.
    if (told.has(shared::PictureNumber)) {
        form = OldPicture;
        own.set(content::PictureNumber, m_places.pictures.value(told.number(shared::PictureNumber), -1));
    }
    flags |= form >= FirstConnector && form <= LastConnector ? int(content::IsConnector) : 0;
    flags |= form == TextBox ? int(content::IsTextBox) : 0;
    if (const ContentNode &medium = told.list(content::MediaDescription); medium.has(content::Kind)) {
        // Only the low byte is the kind: 0x0102 is kept as 2.
        constexpr int KindMask = 0xFF;
        ContentNode &about = own.addList(content::MediaDescription);
        about.set(content::Kind, medium.number(content::Kind) & KindMask);
        copyNumbers(medium, about, { P { content::MediaLoops, content::MediaLoops }, { content::MediaRewinds, content::MediaRewinds } });
        copyTexts(medium, about, { P { content::FilePath, content::FilePath } });
        if (medium.has(content::MediaIndex))
            about.set(content::MediaIndex, m_places.media.value(medium.number(content::MediaIndex), -1));
    }
    const ContentNode *object = m_places.objects.value(told.list(content::ObjectDescription).number(shared::ObjectReference, -1));
    // Nothing is written for a reference to an unknown object or one without data. The object's
    // bytes are read here in full.
    if (object && object->data) {
        ContentNode &about = own.addList(content::ObjectDescription);
        about.setBytes(content::Bytes, object->data->read());
        about.set(content::ObjectIsIcon, told.list(content::ObjectDescription).number(content::ObjectIsIcon));
        copyTexts(*object, about, { std::pair<uint32_t, uint32_t> { content::ControlClass, content::ControlClass }, { content::ControlClass, content::ObjectProgram } });
    }

    bool isGroup = false;
    ContentNode *text = nullptr;
    for (ContentNode &child : told.children) {
        if (child.tag == content::Shape) {
            isGroup = true;
            own.children.push_back(shape(child, true));
        } else if (child.tag == shared::Table) {
            flags |= content::IsTable;
            // Tables get their place already in EMU, since their lines and cells are laid out in
            // that unit.
            own.children.push_back(table(child, QRectF(place.topLeft() * unit, place.size() * unit)));
        }
    }
    // Cells have texts of their own, which this search would reach, so tables are left out. Of
    // several texts the last is taken, and a group's is not used at all.
    if (!(flags & content::IsTable))
        eachBelow(told, { content::Text }, [&text](ContentNode &child) { text = &child; });
    if (isGroup) {
        flags |= content::IsGroup;
        setAnchor(own, content::ChildSpace, place, 1);
    } else if (text) {
        own.children.push_back(textOf(*text, textTypeOfPlaceholder(codeOf(told))));
        // Links of letters have numbers, too.
        for (ContentNode &part : own.children.back().children) {
            // textOf() has kept the told numbers of links and sounds. Here the node is replaced by
            // one with their places in the own lists.
            if (part.tag != content::Interactions)
                continue;
            ContentNode actions(content::Interactions);
            takeActions(part, actions);
            part = std::move(actions);
        }
    }
    // Groups and tables have type 0; the flags say which of them it is.
    own.set(content::ShapeType, isGroup || flags & content::IsTable ? 0 : form);
    own.set(content::ShapeFlags, flags);
    return own;
}

/// Cells and lines, each where it lies.
ContentNode Translation::table(ContentNode &told, const QRectF &place)
{
    // Works out where the lines of the grid lie, then places cells and borders between them.
    // `place` is in EMU, and the lines are measured from its top left corner.
    const int rows = std::max(1, told.number(shared::RowCount, 1)), columns = std::max(1, told.number(shared::ColumnCount, 1));
    constexpr int Most = 75;
    QVector<double> tops, lefts;
    // First an even grid, one line more than there are rows: two rows in a height of 100 give 0,
    // 50 and 100. No more than 75 rows or columns are laid out.
    for (int i = 0; i <= std::min(rows, Most); ++i)
        tops.append(place.height() * i / std::min(rows, Most));
    for (int i = 0; i <= std::min(columns, Most); ++i)
        lefts.append(place.width() * i / std::min(columns, Most));
    for (const auto &[tag, lines] : { std::pair { shared::TableRowLine, &tops }, { shared::TableColumnLine, &lefts } }) {
        eachBelow(told, { tag }, [places = lines](const ContentNode &line) {
            // Told positions replace the even ones. Lines with a number outside the grid are
            // ignored.
            if (const int number = line.number(shared::LineNumber); number >= 0 && number < places->size())
                (*places)[number] = line.number(shared::LinePosition) * kEmuPerUnit;
        });
    }
    // Takes numbers of lines, not of cells, and holds them within the grid, so a cell that reaches
    // too far ends at the edge.
    const auto setPlace = [&](ContentNode &part, int row, int column, int endRow, int endColumn) {
        const QPointF start(lefts[qBound(0, column, lefts.size() - 1)], tops[qBound(0, row, tops.size() - 1)]);
        const QPointF end(lefts[qBound(0, endColumn, lefts.size() - 1)], tops[qBound(0, endRow, tops.size() - 1)]);
        setAnchor(part, content::Anchor, QRectF(start, end).translated(place.topLeft()), 1);
    };
    ContentNode own(content::Table);
    for (const double top : tops)
        own.addNumber(content::GridLine, qRound(top));
    eachBelow(told, { shared::TableCell }, [&](ContentNode &cell) {
        ContentNode &now = own.children.emplace_back(content::TableCell);
        const int row = cell.number(shared::CellRow), column = cell.number(shared::CellColumn);
        setPlace(now, row, column, row + std::max(1, cell.number(shared::CellRowSpan, 1)), column + std::max(1, cell.number(shared::CellColumnSpan, 1)));
        ContentNode &formats = now.addList(content::Formats);
        // Cells show no fill unless one is told, and readFormats() after this may switch it on.
        formats.set(PropFilled, false);
        readFormats(cell, formats, m_places);
        // Read after the cell's general looks, so what is told for its text box here overrides
        // them.
        const ContentNode &box = within(cell.list(shared::CellTextBox), shared::TextBoxList);
        copyFormats(box, formats, kTextBox);
        copyFormats(box.list(shared::Insets), formats, kInsets);
        ContentNode *text = &cell; // paragraphs may lie in the cell itself
        for (ContentNode &child : cell.children)
            text = child.tag == content::Text ? &child : text;
        now.children.push_back(textOf(*text, TextTypeOther));
    });
    for (const auto &[tag, isRow] : { std::pair { shared::TableRowLine, true }, { shared::TableColumnLine, false } }) {
        eachBelow(told, { tag }, [&, isRow = isRow](ContentNode &line) {
            const int number = line.number(shared::LineNumber);
            eachBelow(line, { shared::TableLinePart }, [&](const ContentNode &part) {
                // A stretch without a look of its own draws nothing, so no line is made for it.
                if (!part.has(shared::LineList))
                    return;
                // A part covers CellCount cells from FirstCell on: 1 and 2 give the cells 1 and 2,
                // and `end` is 3, the first cell no longer covered.
                const int first = part.number(shared::FirstCell), end = first + part.number(shared::CellCount);
                // Each cell has its own, as old programs draw them.
                for (int cell = first; cell < std::min(end, Most); ++cell) {
                    ContentNode &now = own.children.emplace_back(content::TableLine);
                    // A line is a place without height or without width. For a row line the number
                    // is the row and the cell runs across; for a column line the two change roles.
                    isRow ? setPlace(now, number, cell, number, cell + 1) : setPlace(now, cell, number, cell + 1, number);
                    readFormats(part, now.addList(content::Formats), m_places);
                }
            });
        });
    }
    return own;
}

ContentNode Translation::document()
{
    ContentNode root, own(content::Document), pages(content::SlidesPart), masters(content::Masters), slides(content::Slides);
    // Fonts and media go first: settings() already needs m_font for its styles and m_places for
    // the look of the default shape.
    readFonts(own);
    readMedia(own);
    own.children.push_back(settings());
    own.children.push_back(properties());
    takePackages(m_told, content::TableStyles, own);
    eachBelow(m_told, { shared::Design, content::Master }, [&](ContentNode &design) {
        // A master may stand alone or lie in a design. A design gives one own master, made from
        // the first one found in it, or from nothing but its name if it has none.
        ContentNode *first = design.tag == content::Master ? &design : nullptr;
        eachBelow(design, { content::Master }, [&first](ContentNode &told) { first = first ? first : &told; });
        masters.children.push_back(master(design, first, int(masters.children.size()) + 1));
    });
    // Asked before a substitute is added, since afterwards the list is never empty.
    const bool hasDesign = !masters.children.empty();
    ContentNode none;
    // Layouts and slides fall back to the first entry of m_masterIds, so one master has to exist
    // even if none was told.
    if (!hasDesign)
        masters.children.push_back(master(none, nullptr, 1));
    // After the masters, whose ids the layouts follow, and before the slides, which look layouts
    // up.
    readLayouts(masters);
    eachBelow(m_told, { content::NotesMaster, content::HandoutMaster }, [&](ContentNode &told) {
        ContentNode &page = pages.children.emplace_back(told.tag);
        readPage(told, page);
        page.children.push_back(drawing(told));
    });
    eachBelow(m_told, { content::Slide }, [&](ContentNode &told) { slides.children.push_back(slide(told)); });
    // With neither slides nor a design there is no presentation to speak of, and the answer is a
    // root without children.
    if (slides.children.empty() && !hasDesign)
        return root;
    pages.children.push_back(std::move(masters));
    pages.children.push_back(std::move(slides));
    own.children.push_back(std::move(pages));
    root.children.push_back(std::move(own));
    return root;
}

}

ContentNode ownDocument(ContentNode told)
{
    // `told` is taken by value and lives until the return, which Translation needs: it keeps a
    // reference to it and pointers to objects inside it.
    bool isShared = false;
    eachBelow(told, { shared::Presentation }, [&isShared](const ContentNode &) { isShared = true; });
    return isShared ? Translation(told).document() : std::move(told);
}

}
