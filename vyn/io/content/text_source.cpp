/*
 * Flattens the formats of rich text to numbers that old formats know, and writes text with them.
 * flatTextStyles resolves the styles for each text type and level; KTextSourImpl then writes
 * paragraphs and runs with just what differs from the style of their level. Translate places the
 * levels first, as writeParagraph looks them up, then writes the letters, and last the fields,
 * links and languages. These refer to places in the written letters, which ToldPositions works
 * out, since equations, slide counts and struck letters change the length.
 */
#include "vyn/io/content/text_source.h"

#include "core/base/strings.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/effect.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/theme_agent.h"
#include "core/markup/slide_count.h"
#include "core/maths/math_linear.h"
#include "core/maths/math_manager.h"
#include "core/runtime/dirs.h"
#include "core/text/field.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/letter_case.h"
#include "core/text/shown_formats.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream_face.h"
#include "core/text/text_styles.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/export_env.h"
#include "vyn/io/content/interactions.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace drawing;
using zbase::tv_stdptr;

/// Fills that letters of old formats can't have leave them in the colour of text.
static int32_t flatColor(const Fill &fill, const SchemeColorInterpreter &colors)
{
    const Color color = fill.type() == FillSolid ? fill.color() : Color(Color::Text1);
    return int32_t(ColorConverter::convert(color, colors));
}

/// Letters in the colour of the page are seen by their outline alone, which old formats have none of.
static Fill seenOutline(KTextFontBase &font, const AbstractTextFrame *frame)
{
    const auto *shape = dynamic_cast<const AbstractShape *>(frame->getParent());
    const Fill letters = innerOf<DlFill>(font.GetPropA(Chp::TextColor, nullptr));
    const Outline line = innerOf<DlOutline>(font.GetPropA(Chp::Outline, nullptr));
    // Paper is told by scheme colours alone: a white given by its own numbers doesn't count.
    // Letters without a fill are treated like those in the colour of the page.
    const bool isOnPage = shape && shape->fill().type() == FillNone, isPaper = letters.type() == FillSolid && letters.color().type() == Color::TypeScheme
        && (letters.color().getScheme() == Color::Background1 || letters.color().getScheme() == Color::Light1);
    return isOnPage && (isPaper || letters.type() == FillNone) && !line.isNull() && line.fill().type() == FillSolid ? line.fill() : Fill();
}

/// Nor highlights: white words on a dark one would be gone on white, and take its colour.
static Fill seenHighlight(KTextFontBase &font, const AbstractTextFrame *frame, const SchemeColorInterpreter &colors)
{
    const auto *shape = dynamic_cast<const AbstractShape *>(frame->getParent());
    ISlideBase *page = shape ? getSlideBase(shape) : nullptr;
    const Fill highlight = innerOf<DlFill>(font.GetPropA(Chp::Highlight, nullptr)), letters = innerOf<DlFill>(font.GetPropA(Chp::TextColor, nullptr));
    if (!page || highlight.type() != FillSolid || letters.type() != FillSolid)
        return {};
    const auto isSeen = [&](const Fill &ink) { return isSeenOn(page, FillFetcher(colors, ink).fillColor(), shape); };
    // A highlight that can't be seen on the page either would be no help, so the letters keep
    // their colour then.
    return !isSeen(letters) && isSeen(highlight) ? highlight : Fill();
}

// Asks for the formats in effect, whether set on the run or inherited, so that the result can be
// compared with a style flattened the same way. Asian and symbol fonts are left out when their
// number is negative, and add() writes nothing for them.
FlatFormat flatRun(KTextFontBase &font, KVynExportEnv &env, double scale)
{
    constexpr double Point = 20, Rounding = 0.05;
    const auto number = [&font](uint32_t id) { return int32_t(font.GetPropA(id, nullptr)); };
    FlatFormat f;
    const int language = number(Chp::Language);
    // References to the theme are resolved to a font of the table, for the language of the run;
    // other numbers are fonts already.
    const auto fontOf = [&](int id) {
        return TxThemeFont::isReference(id) ? _TxFontFamilyParse(id, env.theme(), env.fonts(), language) : id;
    };
    int inherited = 0, isDefault = 0;
    int latin = int(font.GetProp2(Chp::FontLatin, &inherited, &isDefault));
    // Letters with no font set anywhere take the theme's minor one. A font that can't be resolved
    // becomes 0, so this entry is there in any case.
    f[content::LatinFont] = std::max(0, fontOf(isDefault ? TxThemeFont::MinorLatin : latin));
    constexpr int Thai = 0x41E; // for whose letters old files have no other font
    if (const int asian = fontOf(number(language == Thai ? Chp::FontComplex : Chp::FontAsian)); asian >= 0)
        f[content::AsianFont] = asian;
    if (const int symbol = number(Chp::FontSymbol); symbol >= 0)
        f[content::SymbolFont] = fontOf(symbol);
    int size = 0;
    font.GetSize(&size);
    // Shrunk sizes go down to whole points, but not below one: 360 at 0.9 is 16.2 points and
    // becomes 320. Rounding lifts what is just short of a point, so 16.96 still gives 17. Unscaled
    // sizes stay exact.
    f[content::FontSize] = scale == 1 ? size : std::max(20, int(std::floor(size * scale / Point + Rounding) * Point)); // rounded up, it may no longer fit
    const Fill fill = innerOf<DlFill>(font.GetPropA(Chp::TextColor, nullptr));
    f[content::TextColor] = flatColor(fill, env.colors());
    f[content::IsBold] = number(Chp::Bold) != 0;
    f[content::IsItalic] = number(Chp::Italic) != 0;
    f[content::IsUnderlined] = number(Chp::Underline) != 0;
    f[content::IsEmbossed] = number(Chp::Emboss) != 0;
    const EffectList effects = innerOf<DlEffectList>(font.GetPropA(Chp::Effects, nullptr));
    // A shadow can be a plain switch or an outer shadow among the effects; old formats have one
    // flag for both.
    f[content::HasShadow] = number(Chp::Shadow) || (!effects.isNull() && effects.getOuterShadow());
    f[content::Position] = number(Chp::Position);
    return f;
}

constexpr ZVALUE SmallCapitals = 1;

QString shownLetters(const QString &text, KTextFontBase &font)
{
    const ZVALUE capitals = font.GetPropA(Chp::Capitals, nullptr);
    QString shown = text;
    // Reads from text and writes to shown, so each letter is judged by its original neighbours.
    // writeRuns relies on the equal length when it compares the two place by place. Small capitals
    // change lower case letters alone.
    for (int i = 0; capitals && i < text.size(); ++i) // one by one: the length stays
        shown[i] = capitals == SmallCapitals && !text[i].isLower() ? text[i] : shownCapital(text, i, font.GetLanguageID());
    return shown;
}

static QString struckThrough(const QString &text)
{
    constexpr char16_t Line = 0x0336; // joins the letter before
    QString struck;
    for (const QChar c : text) {
        struck += c;
        // Spaces stay bare, so "a b" grows from 3 characters to 5. ToldPositions has to count
        // these.
        if (c.isPrint() && !c.isSpace() && !c.isHighSurrogate())
            struck += QChar(Line);
    }
    return struck;
}

/// Numbers of slides stand as they are now: old formats have no field for them.
static QString withCounts(AbstractTextStream *stream, int at, int end)
{
    QString text = stream->text(at, end - at);
    // From the last to the first: a count like 12 takes two places where its field had one, and
    // would shift the fields behind it.
    for (int i = stream->GetPlaceholderCount(); i--;) {
        int position = 0;
        tv_stdptr<KPlaceholderFilter> field;
        zbase::tv_bstr count;
        // A field stands as one character in the stream. Those outside the asked part are skipped,
        // as position - at would point outside of text.
        if (SUCCEEDED(stream->GetPlaceholder(i, position, field.put())) && field->fieldKind() == FieldSlideCount && position >= at && position < end
            && SUCCEEDED(stream->TranslateMCText(u" ", { position, 1 }, count.put())))
            text.replace(position - at, 1, count.toQString());
    }
    return text;
}

/// Equations stand in a line, in the look of their first letters: old formats have none in cells.
static QString lettersOf(AbstractTextStream *stream, int at, int end)
{
    AbstractTextFrame *frame = stream->GetTextFrame();
    IKOMathMgr *maths = frame && frame->isMath() ? frame->mathMgr() : nullptr;
    // Looked up just for frames with maths; other text goes straight to withCounts.
    const QVector<TxBeanGCPRange> equations = maths ? maths->GetTopMaths({ at, end - at }) : QVector<TxBeanGCPRange>();
    if (equations.isEmpty())
        return withCounts(stream, at, end);
    const TxBeanGCPRange &equation = equations.first();
    const int behind = std::max(at, equation.end());
    // The piece that begins with the equation tells all of it, later pieces nothing of it. For an
    // equation from 5 to 12 with runs 5 to 8 and 8 to 14, the first gives the whole line, the
    // second just the letters from 12 on.
    const QString line = at == equation.start ? omath::linearText(stream->text(0, stream->GetLength()), maths->tree(equation)) : QString();
    return omath::convertToRomanPlain(line) + withCounts(stream, behind, std::max(behind, end));
}

// Walks over the runs and sums up by how much their written letters are longer or shorter than in
// the stream. What was passed is remembered, so calls with rising positions go on from the last
// run, while a smaller one starts again at 0.
int ToldPositions::of(int position)
{
    if (position < m_at)
        m_at = m_added = 0;
    while (m_at < position) {
        tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange run;
        // A run that doesn't reach beyond m_at would keep the loop in place for good. The position
        // is then told with what was added so far.
        if (FAILED(m_stream->GetCurTextFont(m_stream->LocateSpanGCP(m_at), font.put(), &run)) || !font || run.end() <= m_at)
            break;
        const int end = std::min(run.end(), position);
        const QString letters = lettersOf(m_stream, m_at, end);
        // Has to make the same letters as writeRuns does, or places would drift. A struck "a b" is
        // written as 5 characters for 3, so position 3 becomes 5.
        const int added = m_added + (font->GetPropA(Chp::Strike, nullptr) ? struckThrough(letters) : letters).size() - (end - m_at);
        // Inside a run nothing is remembered: m_at stays at the start of a run, from where the
        // next call measures it anew.
        if (end < run.end())
            return position + added;
        m_at = end;
        m_added = added;
    }
    return position + m_added;
}

namespace {

/// Symbol fonts have codes of their own. What stands for another character comes from the text's font, or others show a box.
static bool hasSign(IKFontTable *fonts, int font, int character)
{
    constexpr int LastCode = 0xFF, FirstPrivate = 0xF000;
    TxFontFamilyName family;
    // Codes up to 0xFF or from 0xF000 on are taken as the symbol font's own; 0x2022 isn't among
    // them. Where the font can't be looked up, it is kept.
    return character <= LastCode || character >= FirstPrivate || !fonts || FAILED(fonts->GetAt(font, &family)) || !TxFonts::isSymbolFont(family.name());
}

/// `start`: of the paragraph, for lists that its text keeps; negative for styles.
FlatFormat flatParagraph(KTextParaBase &para, KVynExportEnv &env, double reduction, ITextStream *stream, int start)
{
    const auto number = [&para](uint32_t id) { return int32_t(para.GetPropA(id, nullptr, nullptr)); };
    FlatFormat f;
    const int left = TxIndent::amount(number(Pap::LeftIndent));
    f[content::LeftIndent] = left;
    // The first indent is counted from the edge here, not from the left indent: 720 and -360 give
    // 360. It can't go below 0.
    f[content::FirstIndent] = std::max(0, left + TxIndent::amount(number(Pap::FirstIndent)));

    // Shrunk text has its lines closer together, but not its paragraphs.
    const int spacing = number(Pap::LineSpacing);
    // Distances in twips are not reduced, just proportional ones, and these go down to tens: 1000
    // with a reduction of 0.125 is 875, then 870.
    const bool isShrunk = std::abs(reduction) > 1e-12;
    int amount = TxLineSpacing::amount(spacing);
    if (!TxLineSpacing::isTwips(spacing) && isShrunk)
        amount = int(amount * (1 - reduction)) / 10 * 10;
    // The sign tells the unit: negative for a distance in twips, positive for a proportion. Spaces
    // before and after follow the same rule below.
    f[content::LineSpacing] = TxLineSpacing::isTwips(spacing) ? -amount : amount;
    for (const auto &[id, attribute] : { std::pair { Pap::SpaceBefore, content::SpaceBefore }, { Pap::SpaceAfter, content::SpaceAfter } }) {
        const int space = number(id), part = TxParaSpace::amount(space);
        f[attribute] = TxParaSpace::isTwips(space) ? -part : part;
    }
    f[content::Alignment] = number(Pap::Alignment);
    f[content::FontAlignment] = number(Pap::BaselineAlign);
    f[content::RightToLeft] = number(Pap::RightToLeft) & 1;
    f[content::WrapsCharacters] = number(Pap::Kinsoku) != 0;
    // Turned round: the property allows breaks within words, the attribute forbids them.
    f[content::KeepsWords] = number(Pap::BreakInWord) == 0;
    f[content::HangsPunctuation] = number(Pap::HangingPunctuation) != 0;

    const int list = number(Pap::ListType);
    // Set in either case, so that a paragraph without a list differs from a style that has one.
    // The other bullet attributes are left out then.
    f[content::HasBullet] = list != TxNoList;
    if (list == TxNoList)
        return f;
    const int character = number(Pap::BulletChar);
    f[content::BulletCharacter] = character ? character : 0x2022;
    const auto font = innerOf<DlTextBulletFont>(para.GetPropA(Pap::BulletFont, nullptr, nullptr));
    // The flag decides whether BulletFont is written at all; without it the bullet takes the font
    // of the text.
    f[content::BulletHasFont] = font.kind() == TextBulletFont::Own && font.fontID() >= 0 && hasSign(env.fonts(), font.fontID(), character);
    if (f[content::BulletHasFont])
        f[content::BulletFont] = TxThemeFont::isReference(font.fontID())
            ? std::max(0, _TxFontFamilyParse(font.fontID(), env.theme(), env.fonts(), 1033))
            : font.fontID();
    const auto color = innerOf<DlTextBulletColor>(para.GetPropA(Pap::BulletColor, nullptr, nullptr));
    f[content::BulletHasColor] = color.kind() == TextBulletColor::Own;
    if (f[content::BulletHasColor])
        f[content::BulletColor] = int32_t(ColorConverter::convert(color.color(), env.colors()));
    const int size = number(Pap::BulletSize);
    f[content::BulletHasSize] = size && size != 100;
    // Zero stands for the full size of the text, so it becomes 100. Negative sizes are absolute
    // and turn into whole points: -1800 gives -18, and -30 gives -1, as 0 would lose the sign that
    // marks them.
    f[content::BulletSize] = !size ? 100 : size < 0 ? std::min(-1, qRound(size / 100.0)) : size; // hundredths of points
    // Styles pass no stream and end here, since numbers and pictures of a list depend on the
    // paragraphs around.
    if (!stream || (list != TxNumberList && list != TxPictureList))
        return f;
    // The scheme 3 and the start 1 are written as they are if GetAutonum sets nothing else.
    int entry = -1, flag = 0, scheme = 3, first = 1;
    para.GetNoLineNumber(&entry, &flag);
    tv_stdptr<IKBlipAtom> picture;
    if (list == TxNumberList) {
        stream->GetAutonum(entry, flag, start, &scheme, &first, 2);
        f[content::Numbering] = scheme;
        f[content::NumberingStart] = first;
    } else if (stream->GetImageHandle(entry, flag, picture.put(), nullptr, &start) == S_OK && picture) {
        // The paragraph holds a number for the picture, which the export environment hands out.
        f[content::BulletPictureNumber] = env.registerPicBullet(picture.get());
    }
    return f;
}

// Goes through format alone: what known has and format lacks is not mentioned. With nothing known,
// each entry is written.
void add(KAttributes &list, const FlatFormat &format, const FlatFormat &known = {})
{
    for (const auto &[id, value] : format) {
        const auto same = known.find(id);
        if (same == known.end() || same->second != value)
            list.addInt(id, value);
    }
}

}

// ---- Styles ----

FlatTextStyles flatTextStyles(KVynExportEnv &env, ISlideBase *master)
{
    FlatTextStyles styles;
    tv_stdptr<IKTextInShapeStyles> ofAll;
    zav::KStyleSheet *last = nullptr;
    // The presentation's style for other text stands in wherever a master has no sheet for a type.
    if (SUCCEEDED(env.presentation()->getDefaultTextStyles(ofAll.put())) && ofAll)
        ofAll->GetStyleSheet(TextTypeOther, &last);
    ISlideBase *const page = env.currentSlide(), *const notes = env.presentation()->notesMaster(),
                     *const first = env.presentation()->designs()->masterItem(0);
    for (const int type : { TextTypeTitle, TextTypeBody, TextTypeNotes, TextTypeOther }) {
        QList<zav::KStyleSheet *> sheets;
        zav::KStyleSheet *sheet = nullptr;
        // Plain text follows the document, whatever masters say of other text, and old programs know one font for all of it: that
        // of the first theme. Notes have a master for all, with fonts of its own.
        ISlideBase *const owner = type == TextTypeNotes ? notes : type == TextTypeOther ? nullptr : master;
        IKTextStyles *const own = owner ? owner->getMasterDataLink() : nullptr;
        // Has to be set before fonts and colours are resolved below, as these come from the
        // environment. page was kept above to be put back after the loop.
        env.setCurrentSlide(type == TextTypeNotes && notes ? notes : type == TextTypeOther && first ? first : page);
        if (own && SUCCEEDED(own->GetStyleSheet(type, &sheet)) && sheet)
            sheets.append(sheet);
        else if (last)
            sheets.append(last);
        for (int level = 0; level < FlatLevels; ++level) {
            QList<zav::KStyle *> ofRuns, ofParagraphs;
            // The second argument picks the kind of style: 0 for runs, 1 for paragraphs.
            __TxGetStyleList(level, 0, sheets, ofRuns);
            __TxGetStyleList(level, 1, sheets, ofParagraphs);
            tv_stdptr<KTextFontBase> font;
            tv_stdptr<KTextParaBase> para;
            // A level that can't be built keeps empty formats, and the others go on.
            if (FAILED(_TxCreateTextFont(nullptr, ofRuns, env.fonts(), env.theme(), 0, font.put()))
                || FAILED(_TxCreateTextPara(nullptr, ofParagraphs, env.fonts(), para.put())))
                continue;
            // Styles are flattened at full size, without reduction and without a stream; what a
            // single text shrinks by then shows up as a difference in its own runs.
            styles[size_t(type)][size_t(level)] = { flatParagraph(*para, env, 0, nullptr, -1), flatRun(*font, env, 1) };
        }
    }
    // Puts back the page the caller had, or whatever is exported next would take its colours and
    // fonts from another one.
    env.setCurrentSlide(page);
    // These types have no sheets of their own here. The copies let KTextSourImpl look up any of
    // them by its number.
    styles[TextTypeCenterTitle] = styles[TextTypeTitle];
    for (const int type : { TextTypeCenterBody, TextTypeHalfBody, TextTypeQuarterBody })
        styles[size_t(type)] = styles[TextTypeBody];
    return styles;
}

// The language of plain text on the first level, or, where that can't be read or isn't positive,
// the current one of the program. writeSpecialInfoRuns uses it for runs that name none.
int usualLanguage(KVynExportEnv &env)
{
    tv_stdptr<IKTextInShapeStyles> styles;
    zav::KStyleSheet *sheet = nullptr;
    QList<zav::KStyle *> ofRuns;
    if (SUCCEEDED(env.presentation()->getDefaultTextStyles(styles.put())) && styles && SUCCEEDED(styles->GetStyleSheet(TextTypeOther, &sheet)) && sheet)
        __TxGetStyleList(0, 0, { sheet }, ofRuns);
    tv_stdptr<KTextFontBase> font;
    const bool isKnown = SUCCEEDED(_TxCreateTextFont(nullptr, ofRuns, env.fonts(), env.theme(), 0, font.put()));
    const int language = isKnown ? int(font->GetPropA(Chp::Language, nullptr)) : 0;
    return language > 0 ? language : _zav_GetCurrentLanguage();
}

/// Each level says what differs from the one above it.
void writeTextStyles(KContentWriter &out, const FlatTextStyles &styles)
{
    out.start(content::TextStyles);
    // The types that are copies of title and body are not written.
    for (const int type : { TextTypeTitle, TextTypeBody, TextTypeNotes, TextTypeOther }) {
        out.start(content::StylesOfType);
        KAttributes kind;
        out.attributes(kind.addInt(content::TextType, type));
        // The first level has none above it and is written in full. With sizes of 640, 560 and
        // 560, the second level says 560 and the third says nothing of size, so levels have to be
        // read in order.
        const FlatLevel *above = nullptr;
        for (const FlatLevel &level : styles[size_t(type)]) {
            KAttributes paragraph, run;
            add(paragraph, level.paragraph, above ? above->paragraph : FlatFormat());
            add(run, level.run, above ? above->run : FlatFormat());
            out.element(content::ParagraphStyle, paragraph);
            out.element(content::RunStyle, run);
            above = &level;
        }
        out.end();
    }
    out.end();
}

// ---- One text ----

int textTypeOf(const AbstractShape *shape)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    if (!placeholder)
        return TextTypeOther;
    const ISlideBase *page = placeholder->getSlideBase();
    const int category = page ? const_cast<ISlideBase *>(page)->getCategory() : 0;
    // A placeholder that names no type counts as one for any object, and so as body text.
    switch (placeholder->placeholder()->hasType() ? placeholder->placeholderType() : PlaceholderObject) {
    case PlaceholderTitle: return TextTypeTitle;
    case PlaceholderCenterTitle: return TextTypeCenterTitle;
    case PlaceholderSubtitle: return TextTypeCenterBody;
    case PlaceholderBody:
    case PlaceholderObject:
        // Asked before the size: on notes a body of half size still has the type of notes.
        if (category == CategoryNotesPage || category == CategoryNotesMaster)
            return TextTypeNotes;
        switch (placeholder->placeholder()->size()) {
        case PlaceholderHalf: return TextTypeHalfBody;
        case PlaceholderQuarter: return TextTypeQuarterBody;
        default: return TextTypeBody;
        }
    default: return TextTypeOther;
    }
}

/// The title or body of a master or a layout.
static bool isSampleText(const AbstractShape *shape)
{
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    const ISlideBase *page = placeholder ? placeholder->getSlideBase() : nullptr;
    const int category = page ? const_cast<ISlideBase *>(page)->getCategory() : 0;
    // Notes pages are not among them: their text is somebody's own and keeps its formats.
    const bool isOnMaster = category == CategoryMaster || category == CategoryLayout || category == CategoryNotesMaster;
    return isOnMaster && (placeholder->placeholderType() == PlaceholderTitle || placeholder->placeholderType() == PlaceholderBody);
}

// The type picks the row of styles that each paragraph and run is compared with. For sample text
// the writers leave out formats and tell just the levels.
KTextSourImpl::KTextSourImpl(KVynExportEnv &env, AbstractTextFrame *frame, int type, const FlatTextStyles &styles)
    : m_env(env)
    , m_frame(frame)
    , m_type(type)
    , m_style(styles[size_t(type)])
    , m_hasOnlyLevels(isSampleText(frame->hostShape()))
    , m_scale(frame->fontScale())
{
}

void KTextSourImpl::Translate(KContentWriter &out)
{
    out.start(content::Text);
    KAttributes kind;
    out.attributes(kind.addInt(content::TextType, m_type).addBool(content::HasOnlyLevels, m_hasOnlyLevels));
    if (AbstractTextStream *stream = m_frame->textstream()) {
        // Opens the stream for reading and is matched by CloseIO with the same number below. All
        // that reads the stream here stays between the two.
        stream->StartIO(2);
        // Fills m_levels with one entry for each paragraph; the loop takes its length from there.
        placeLevels();
        for (int i = 0; i < int(m_levels.size()) && out.isOk(); ++i)
            writeParagraph(out, i);
        // These three follow the paragraphs, as their positions count the letters written before.
        writeTextFields(out);
        writeInteractionRanges(out);
        writeSpecialInfoRuns(out);
        stream->CloseIO(2);
    }
    out.end();
}

/// All paragraphs of a level begin at the same place in old files. Where some begin elsewhere than most letters of theirs, these
/// have a level that the text doesn't use, or their bullets would stick to their words.
void KTextSourImpl::placeLevels()
{
    // Paragraphs with the same level and indents form a kind, and letters says how much text it
    // has. The kind with the most letters keeps its level, others move to free ones. If 200
    // letters of level 0 begin at 0 and 30 at 360, the latter go to level 1, provided no paragraph
    // uses it.
    struct Kind {
        int level, left, first, letters;
    };
    AbstractTextStream *const stream = m_frame->textstream();
    const bool isTitle = m_type == TextTypeTitle || m_type == TextTypeCenterTitle; // which have one level, other texts five
    std::vector<Kind> kinds;
    std::vector<size_t> kindOf;
    bool isUsed[FlatLevels] = {}, isCountedApart = false;
    for (int i = 0; i < stream->GetParaCount(); ++i) {
        tv_stdptr<KTextParaBase> para;
        TxBeanGCPRange range;
        const bool isThere = SUCCEEDED(stream->GetCurTextPara(i, para.put(), &range)) && para;
        const auto number = [&](uint32_t id) { return isThere ? int(para->GetPropA(id, nullptr, nullptr)) : 0; };
        // Clamped because the level is an index into isUsed here and into the styles in
        // writeParagraph. A paragraph that can't be read counts as level 0 without indents, so
        // m_levels still has an entry for it.
        const Kind own { isTitle ? 0 : std::clamp(number(Pap::Level), 0, FlatLevels - 1), number(Pap::LeftIndent), number(Pap::FirstIndent), 0 };
        const auto isLike = [&own](const Kind &o) { return o.level == own.level && o.left == own.left && o.first == own.first; };
        // An index equal to the number of kinds means a new one. If it is smaller, an earlier
        // paragraph had this kind, so kindOf.back() below has something to return.
        const size_t kind = size_t(std::find_if(kinds.begin(), kinds.end(), isLike) - kinds.begin());
        // Lists are counted on over deeper levels, and anew behind others.
        isCountedApart = isCountedApart || (number(Pap::ListType) == TxNumberList && kind < kinds.size() && kindOf.back() != kind);
        if (kind == kinds.size())
            kinds.push_back(own);
        kinds[kind].letters += std::max(0, range.length - 1); // without its mark
        kindOf.push_back(kind);
        isUsed[own.level] = true;
    }
    // Pointers into kinds, which must not grow from here on.
    std::vector<Kind *> most;
    for (Kind &kind : kinds)
        most.push_back(&kind);
    // Stable, so that of two kinds with equally many letters the one that came first in the text
    // keeps the level.
    std::stable_sort(most.begin(), most.end(), [](const Kind *a, const Kind *b) { return a->letters > b->letters; });
    bool hasMost[FlatLevels] = {};
    for (Kind *kind : most) {
        const auto free = std::find(std::begin(isUsed), std::end(isUsed), false);
        // Marks the level in the same step: the first kind seen here has the most letters and
        // stays. This has to happen before the test below, whatever else that finds.
        const bool isFirst = !std::exchange(hasMost[kind->level], true);
        // One numbered list that is taken up again behind another kind keeps all levels as they
        // are, or its numbers would change. Kinds without letters are not worth a free level.
        if (isFirst || isTitle || m_hasOnlyLevels || isCountedApart || !kind->letters || free == std::end(isUsed))
            continue;
        *free = true;
        kind->level = int(free - std::begin(isUsed));
    }
    // Back from kinds to paragraphs, in the order of the text.
    for (const size_t kind : kindOf)
        m_levels.push_back(kinds[kind].level);
}

void KTextSourImpl::writeParagraph(KContentWriter &out, int index)
{
    AbstractTextStream *const stream = m_frame->textstream();
    tv_stdptr<KTextParaBase> para;
    TxBeanGCPRange range;
    if (FAILED(stream->GetCurTextPara(index, para.put(), &range)) || !para)
        return;
    // Has to come before flatParagraph, which reads the line spacing from para.
    if (const std::optional<int> spacing = txEnlargedSpacing(stream, index))
        para->SetPropA(Pap::LineSpacing, *spacing, 1);
    const int level = m_levels[size_t(index)];
    const double reduction = m_frame->lineSpaceReduction();
    out.start(content::Paragraph);
    KAttributes formats;
    formats.addInt(content::Level, level);
    // Compared with the level from placeLevels, not with the paragraph's own. Where the two
    // differ, the indents and other formats that the new level lacks are written here.
    if (!m_hasOnlyLevels)
        add(formats, flatParagraph(*para, m_env, reduction, stream, range.start), m_style[size_t(level)].paragraph);
    const ZVALUE tabs = m_hasOnlyLevels ? 0 : para->GetPropA(Pap::TabStops, nullptr, nullptr);
    // The value is a block of memory; its size is checked before it is read as tab stops.
    if (tabs && KSharedBlock::size(tabs) >= sizeof(TxTabStops)) {
        const auto &stops = *reinterpret_cast<const TxTabStops *>(tabs);
        formats.addInt(content::DefaultTab, stops.defaultDistance);
        for (int i = 0; i < std::min<int>(stops.count, 32); ++i) {
            // formats keeps just a pointer, so the stop comes from the writer and outlasts this
            // loop.
            KAttributes *stop = out.appendNewAttributes();
            stop->addInt(content::TabPosition, stops.positions[i]).addInt(content::TabKind, stops.stops[i].kind);
            formats.addPointer(content::TabStop, stop);
        }
    }
    out.attributes(formats);
    writeRuns(out, range, m_style[size_t(level)].run);
    out.end();
}

void KTextSourImpl::writeRuns(KContentWriter &out, const TxBeanGCPRange &paragraph, const FlatFormat &style)
{
    constexpr double SmallCapital = 0.8; // of the letter's size
    AbstractTextStream *const stream = m_frame->textstream();
    for (int at = paragraph.start; at < paragraph.end() && out.isOk();) {
        tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange run;
        // A run that ends at or before at would never let the loop go on.
        if (FAILED(stream->GetCurTextFont(stream->LocateSpanGCP(at), font.put(), &run)) || !font || run.end() <= at)
            return;
        // A run may reach into the next paragraph, which writes its own part of it.
        const int end = std::min(run.end(), paragraph.end());
        QString text = lettersOf(stream, at, end);
        if (end == stream->GetLength())
            text.chop(1); // every text ends with a mark that isn't written
        QString shown = shownLetters(text, *font);
        // Letters that can't be seen turn into no-break spaces one for one, so places stay right.
        // Real spaces are kept.
        if (!txInkOf(font.get(), font->theme(), m_env.colors()).isSeen())
            std::replace_if(shown.begin(), shown.end(), [](QChar c) { return !c.isSpace(); }, QChar(QChar::Nbsp)); // old files have no clear letters
        const bool hasSmallCapitals = font->GetPropA(Chp::Capitals, nullptr) == SmallCapitals;
        int from = 0;
        // Runs at least once, so that an empty paragraph, with nothing left after its mark is cut,
        // still writes the formats of its run.
        do {
            // Small capitals are split where letters were changed: "Abc" becomes "A" at full size
            // and "BC" at 0.8 of it, for 18 points 14.4 and so 14. Without them, the whole run is
            // one piece.
            const bool isSmall = hasSmallCapitals && from < text.size() && text[from] != shown[from];
            int to = hasSmallCapitals ? from : text.size();
            while (to < text.size() && (text[to] != shown[to]) == isSmall)
                ++to;
            out.start(content::Run);
            KAttributes formats;
            if (!m_hasOnlyLevels) {
                FlatFormat look = flatRun(*font, m_env, isSmall ? m_scale * SmallCapital : m_scale);
                // The highlight comes second and so wins where both have a colour to offer.
                for (const Fill &seen : { seenOutline(*font, m_frame), seenHighlight(*font, m_frame, m_env.colors()) }) {
                    if (!seen.isNull())
                        look[content::TextColor] = flatColor(seen, m_env.colors());
                }
                add(formats, look, style);
            }
            out.attributes(formats);
            const QString letters = shown.mid(from, to - from);
            // Struck just now, after the split: the added characters would upset the comparison of
            // text and shown.
            out.value(KVariant(font->GetPropA(Chp::Strike, nullptr) ? struckThrough(letters) : letters));
            out.end();
            from = to;
        } while (from < text.size());
        at = end;
    }
}

void KTextSourImpl::writeTextFields(KContentWriter &out)
{
    AbstractTextStream *const stream = m_frame->textstream();
    const int count = stream->GetPlaceholderCount();
    if (!count)
        return;
    // What dates on masters show is up to the settings of each page.
    const VynIndividualShape *const place = asPlaceholder(m_frame->hostShape());
    const ISlideBase *const page = place ? place->getSlideBase() : nullptr;
    const int category = page ? const_cast<ISlideBase *>(page)->getCategory() : int(CategorySlide);
    // Such a field is written with its own kind and no format number. Text outside of
    // placeholders, or without a page, counts as on a slide.
    const bool isSetByPage = place && place->placeholderType() == PlaceholderDate && category != CategorySlide && category != CategoryNotesPage;
    out.start(content::Fields);
    KAttributes fields;
    // One for the whole loop, so that fields in rising order don't measure the text from its start
    // each time.
    ToldPositions positions(stream);
    for (int i = 0; i < count; ++i) {
        int position = 0;
        tv_stdptr<KPlaceholderFilter> field;
        // Slide counts are left out, as withCounts has already written them as digits.
        if (FAILED(stream->GetPlaceholder(i, position, field.put())) || field->fieldKind() == FieldSlideCount)
            continue;
        KAttributes *entry = out.appendNewAttributes();
        entry->addInt(content::FieldPosition, positions.of(position));
        zbase::tv_bstr pattern;
        const auto *date = dynamic_cast<const KRtfDateTimeFilter *>(field.get());
        const bool hasPattern = date && SUCCEEDED(date->GetDateTimeCustomText(pattern.put()));
        if (hasPattern)
            entry->addString(content::FieldPattern, pattern.toQString());
        // Dates are told in one of two ways: by a pattern of their own, or by the number of a
        // format. The number goes with the kind FieldDateTime, while a date with a pattern keeps
        // the kind it has.
        const bool isNumbered = date && !hasPattern && !isSetByPage;
        entry->addInt(content::FieldKind, isNumbered ? int(FieldDateTime) : field->fieldKind());
        if (isNumbered)
            entry->addInt(content::FieldFormat, date->formatIndex());
        fields.addPointer(content::FieldEntry, entry);
    }
    out.attributes(fields);
    out.end();
}

void KTextSourImpl::writeInteractionRanges(KContentWriter &out)
{
    AbstractTextStream *const stream = m_frame->textstream();
    tv_stdptr<IKTxReadIterator> runs;
    if (FAILED(stream->CreateReadIterator(runs.put())))
        return;
    KAttributes ranges;
    ToldPositions positions(stream);
    const int last = stream->GetLength() - 1;
    TxBeanGCPRange range;
    // Goes from range to range, each step starting where the last range ended. An empty range
    // would stand still and ends the loop.
    for (HRESULT hr = runs->MoveTo(0); SUCCEEDED(hr); hr = runs->MoveTo(range.end())) {
        tv_stdptr<IUnknown> actions;
        if (FAILED(runs->GetInteraction(&range, actions.put())) || range.length <= 0)
            break;
        // In a text of length 10 a link from 4 to 10 is told as 4 to 9. One that covers nothing
        // but the end mark is dropped by the test below.
        const int end = std::min(range.end(), last); // a link doesn't reach over the text's own end
        if (actions && range.start < end) {
            KAttributes *entry = out.appendNewAttributes();
            entry->addInt(content::ActionStart, positions.of(range.start)).addInt(content::ActionEnd, positions.of(end));
            // The entry is made first, as writeInteractions adds to it, but listed just when
            // something was written.
            if (writeInteractions(m_env, out, actions.get(), *entry))
                ranges.addPointer(content::ActionList, entry);
        }
    }
    if (!ranges.isEmpty())
        out.element(content::Interactions, ranges);
}

void KTextSourImpl::writeSpecialInfoRuns(KContentWriter &out)
{
    AbstractTextStream *const stream = m_frame->textstream();
    // Old programs check nothing that has no language.
    constexpr int Chinese = 0x804;
    const int usual = usualLanguage(m_env);
    // Zero and negative values mean that no language is set.
    const auto languageOf = [](KTextFontBase &font, uint32_t id, int missing) {
        const int said = int(font.GetPropA(id, nullptr));
        return said > 0 ? said : missing;
    };
    ToldPositions positions(stream);
    for (int span = 0; span < stream->GetSpanCount() && out.isOk(); ++span) {
        tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange range;
        if (FAILED(stream->GetCurTextFont(span, font.put(), &range)) || !font)
            return;
        const int language = languageOf(*font, Chp::Language, usual);
        KAttributes run;
        // Positions rise from span to span, so a single ToldPositions passes over the text once.
        // Unlike links, these ranges take in the mark at the end.
        run.addInt(content::RunStart, positions.of(range.start)).addInt(content::RunEnd, positions.of(range.end()));
        if (font->GetPropA(Chp::Proofing, nullptr) == 1)
            run.addInt(content::Proofing, 1);
        run.addInt(content::Language, language);
        // A run that names no second language gets the usual one, or Chinese if it is in the usual
        // one already: with 0x409 as usual, a run in 0x407 gets 0x409, and a run in 0x409 gets
        // 0x804.
        run.addInt(content::OtherLanguage, languageOf(*font, Chp::AltLanguage, language == usual ? Chinese : usual));
        out.element(content::LanguageRun, run);
    }
}
