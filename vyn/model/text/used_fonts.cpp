/*
 * Finds out which fonts the characters of a presentation need and turns them into sorted lists of
 * names, either all of them or those that are missing. FontWalk descends from a model through its
 * children and reports each find to a callback, as a number in the font table with the characters
 * set in it. visitUsedFonts sends it over masters, layouts and slides in one go. MissingFontSearch
 * goes page by page within a time limit and keeps the font numbers of each page with a state
 * value, so that unchanged pages need no second walk.
 */
#include "vyn/model/text/used_fonts.h"

#include "core/base/ptr.h"
#include "core/base/strings.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/layer_types.h"
#include "core/layer/model.h"
#include "core/text/date_characters.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/letter_case.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/font_table.h"
#include "vyn/model/text/text_fields.h"

#include <QElapsedTimer>

#include <set>

using zbase::tv_stdptr;

namespace {

// One pass over some models. The callback is held by reference and the font table without a count,
// so both have to outlive the walk.
struct FontWalk {
    IKFontTable *fonts;
    UsedFontPlaces places;
    const std::function<void(int, const QString &)> &visit;

    void inRun(KTextFontBase *font, const QString &text, drawing::IThemeAgent *theme) const;
    void inBullet(KTextParaBase *para) const;
    void inChart(const chart::KCTChartLayer &chart, drawing::IThemeAgent *theme) const;
    void inModel(AbstractModel *model, drawing::IThemeAgent *theme) const;
};

// Sorts the characters into one string per script and reports each string that is not empty with
// the font of its slot. In a run with a Latin language, "Hi 你好" gives "Hi " for the Latin font and
// "你好" for the Asian one, so an Asian font is not reported for purely Latin text.
void FontWalk::inRun(KTextFontBase *font, const QString &text, drawing::IThemeAgent *theme) const
{
    // A theme names fonts for all scripts; most texts need one of them.
    QString latin, asian, complex, symbols;
    const int language = int(font->GetPropA(Chp::Language, nullptr));
    const TxFonts::Script usual = __IsCjk(language) ? TxFonts::Asian : TxFonts::Latin;
    // Decides for shared characters at the very start, which have no letter before them. A leading
    // blank counts as Latin even in an Asian run.
    TxFonts::Script script = text.startsWith(QLatin1Char(' ')) ? TxFonts::Latin : usual;
    for (const uint character : text.toUcs4()) {
        const QString c = QString::fromUcs4(&character, 1);
        // Blanks and punctuation go with the letters before them.
        const TxFonts::Script own = TxFonts::scriptOf(character);
        // A blank or shared character keeps the script before it. After an emoji it returns to the
        // usual script, because emoji go into none of the strings and the character would be lost
        // with them: in "A😀!" the "!" is still counted.
        script = own != TxFonts::Shared && character != ' ' ? own : script == TxFonts::Emoji ? usual : script;
        switch (script) {
        case TxFonts::Asian: asian += c; break;
        case TxFonts::Complex: complex += c; break;
        case TxFonts::Symbol: symbols += c; break;
        case TxFonts::Emoji: break;
        default: latin += c; break;
        }
    }
    const std::pair<uint32_t, const QString &> slots_[] = { { Chp::FontLatin, latin }, { Chp::FontAsian, asian },
        { Chp::FontComplex, complex }, { Chp::FontSymbol, symbols } };
    const auto fontOf = [&](uint32_t property) { return _TxFontFamilyParse(int(font->GetPropA(property, nullptr)), theme, fonts, language); };
    for (const auto &[property, characters] : slots_) {
        if (characters.isEmpty())
            continue;
        // A negative number means that no font was found. Symbols get no substitute, so without a
        // symbol font they are not reported.
        int id = fontOf(property);
        if (id < 0 && property != Chp::FontSymbol)
            id = fontOf(Chp::FontLatin); // it serves the scripts for which the design has no font
        if (id >= 0)
            visit(id, characters);
    }
}

// The bullet's font comes as a name, so its number is obtained from the table through Add. A
// bullet without a font name or without a character reports nothing.
void FontWalk::inBullet(KTextParaBase *para) const
{
    BSTR name = nullptr;
    int character = 0, index = -1;
    if (FAILED(para->GetBulletFont(&name)) || !name)
        return;
    const QString family = toQString(name);
    SysFreeString(name);
    if (family.isEmpty() || FAILED(fonts->Add(TxFontFamilyName(family), &index)))
        return;
    para->GetBulletChar(&character);
    if (character)
        visit(index, QString(QChar(ushort(character))));
}

void FontWalk::inChart(const chart::KCTChartLayer &chart, drawing::IThemeAgent *theme) const
{
    // Charts give font names as text. A name that refers to the theme is parsed and resolved
    // through it, any other gets its number from the table. The return leaves out this one font
    // only, and the visit goes on.
    chart.visitFonts([&](const QString &name, const QString &words) {
        int id = -1;
        if (SUCCEEDED(__TxParseSchemeName(name, &id)))
            id = _TxFontFamilyParse(id, theme, fonts, 0);
        else if (FAILED(fonts->Add(TxFontFamilyName(name), &id)))
            return;
        if (id >= 0)
            visit(id, words);
    });
    if (drawing::ShapeTree *drawn = chart.userShapeTree())
        inModel(drawn, theme);
}

/// Letters and digits that every keyboard has.
QString plainCharacters()
{
    // From the blank (32) to the tilde (126), 95 characters.
    QString all;
    for (char c = ' '; c <= '~'; ++c)
        all.append(QLatin1Char(c));
    return all;
}

void FontWalk::inModel(AbstractModel *model, drawing::IThemeAgent *theme) const
{
    // A chart ends the descent here; shapes drawn inside it are reached through inChart, which
    // calls back into this method.
    if (const auto *chart = dynamic_cast<chart::KCTChartLayer *>(model))
        return inChart(*chart, theme);
    // Replaces the theme for this layer and everything below it. Siblings keep the one passed in.
    if (const auto *page = dynamic_cast<SlideLayer *>(model))
        theme = page->getSlide()->getThemeAgent(); // notes lie below their slide, but have a theme of their own
    auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
    if (auto *text = frame ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr) {
        const QString content = QString::fromUtf16(text->GetTextContent(0), text->GetLength());
        TxBeanGCPRange run;
        int span = text->LocateSpanGCP(0);
        do {
            tv_stdptr<KTextFontBase> font;
            if (FAILED(text->GetCurTextFont(span, font.put(), &run)) || run.length <= 0)
                break;
            // Paragraph marks show no glyph. A run that holds nothing else becomes empty here, so
            // the font of an empty paragraph does not count.
            QString characters = content.mid(run.start, run.length).remove(QLatin1Char('\r'));
            const int field = font ? int(font->GetPropA(Chp::FieldType, nullptr)) : int(TxFieldNone);
            if (field)
                characters = shownText(text, run) + plainCharacters(); // tomorrow it says something else
            if (field >= TxFieldDateFirst && field != TxFieldMath)
                characters += charactersOfDates(font->GetLanguageID());
            if (font && font->GetPropA(Chp::Capitals, nullptr)) {
                // The count is taken before the loop because the string grows inside it. Capitals
                // are added to the letters rather than replacing them, so "abc" becomes "abcABC".
                for (int i = 0, count = characters.size(); i < count; ++i)
                    characters += shownCapital(characters, i, font->GetLanguageID());
            }
            if (font && !characters.isEmpty())
                inRun(font.get(), characters, theme);
        } while (text->NextSpan(span) == S_OK);
        // A length of 1 is the paragraph mark alone, and such a paragraph is passed over. With
        // InTexts the loop does not run at all.
        for (int i = 0; places == InTextsAndBullets && i < text->GetParaCount(); ++i) {
            tv_stdptr<KTextParaBase> para;
            if (SUCCEEDED(text->GetCurTextPara(i, para.put(), &run)) && para && run.length > 1)
                inBullet(para.get());
        }
    }
    for (AbstractModel *child : model->children())
        inModel(child, theme);
}

}

static std::vector<ISlideBase *> designPages(IPresentation *presentation)
{
    // Removing the other pages keeps the order of the rest, which MissingFontSearch depends on.
    std::vector<ISlideBase *> pages = allPages(presentation);
    pages.erase(std::remove_if(pages.begin(), pages.end(), [](ISlideBase *page) { return !page->isMasterKind(); }), pages.end());
    return pages;
}

// The same font is reported again for every run that uses it, so visit has to gather and remove
// duplicates itself. Without a font table it is not called.
void visitUsedFonts(
    IPresentation *presentation, UsedFontPlaces places, const std::function<void(int, const QString &)> &visit)
{
    tv_stdptr<IKFontTable> fonts;
    presentation->getFontTable(fonts.put());
    if (!fonts)
        return;
    const FontWalk walk { fonts.get(), places, visit };
    for (ISlideBase *page : designPages(presentation))
        walk.inModel(page->getSlideLayer(), page->getThemeAgent());
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
        walk.inModel(slide->getSlideLayer(), slide->getThemeAgent()); // its notes lie below it
}

/// accept: whether a font counts.
template <class Accept> static QStringList namesOf(const std::set<int> &used, IKFontTable *fonts, Accept &&accept)
{
    QStringList names;
    for (const int font : used) {
        TxFontFamilyName family;
        if (SUCCEEDED(fonts->GetAt(font, &family)) && accept(family, fonts))
            names.append(family.name());
    }
    // Different numbers in the table can carry the same family name, which the set of numbers does
    // not catch.
    names.removeDuplicates();
    names.sort();
    return names;
}

static std::set<int> numbersOf(IPresentation *presentation, UsedFontPlaces places)
{
    std::set<int> used;
    visitUsedFonts(presentation, places, [&used](int font, const QString &) { used.insert(font); });
    return used;
}

static bool isMissing(const TxFontFamilyName &family, IKFontTable *fonts)
{
    // May be null when the table does not offer this interface; then no font counts as embedded.
    const auto embedded = zbase::queryInterface<IKFontTableEx>(fonts);
    // Equations are set in whatever font for them there is; files name the most common one.
    return family.name() != QLatin1String("Cambria Math") && TxFonts::isMissing(family.name())
        && !(embedded && embedded->isEmbeddedFont(family.faceName));
}

QStringList usedFonts(IPresentation *presentation)
{
    return namesOf(numbersOf(presentation, InTextsAndBullets), fontTableOf(presentation).get(), [](const TxFontFamilyName &, IKFontTable *) { return true; });
}

// Bullets are left out, so a font used by nothing but bullets is not listed here although
// usedFonts names it.
QStringList missingFonts(IPresentation *presentation)
{
    return namesOf(numbersOf(presentation, InTexts), fontTableOf(presentation).get(), isMissing);
}

// Without a shape the whole page is searched. Layout and master are not walked, but fonts that the
// page's own text gets from them are found.
QStringList missingFonts(ISlideBase *page, AbstractModel *shape)
{
    const auto fonts = fontTableOf(page->getPresentation());
    std::set<int> used;
    const std::function<void(int, const QString &)> visit = [&used](int font, const QString &) { used.insert(font); };
    FontWalk { fonts.get(), InTexts, visit }.inModel(shape ? shape : page->getSlideLayer(), page->getThemeAgent());
    return namesOf(used, fonts.get(), isMissing);
}

static void mix(size_t &state, size_t value)
{
    // The result depends on the order of the values, so the same shapes in another order give
    // another state.
    state = (state ^ value) * 0x9E3779B97F4A7C15 + (state >> 29);
}

/// Another one whenever a text or chart in it changed, came, went or moved.
static void addState(AbstractModel *model, size_t &state)
{
    // The address tells a replaced text, the revision an edited one. For a chart the address of
    // its atom stands for all its content.
    if (model->getModelType() == ModelType::TextFrame) {
        if (const AbstractTextStream *text = static_cast<drawing::AbstractTextFrame *>(model)->textstream()) {
            mix(state, size_t(text));
            mix(state, text->revision());
        }
    } else if (model->getModelType() == ModelType::ChildCanvas) {
        if (auto *chart = dynamic_cast<chart::KCTChartLayer *>(model))
            mix(state, size_t(chart->getAtom(0).get()));
    }
    for (AbstractModel *child : model->children())
        addState(child, state);
}

// Zero milliseconds means no limit. When time runs out, the list holds only what the pages reached
// so far need, and a further call continues from the remembered pages.
QStringList MissingFontSearch::find(IPresentation *presentation, int milliseconds)
{
    const auto fonts = fontTableOf(presentation);
    if (!fonts)
        return {};
    std::map<int, Page> pages;
    std::set<int> used;
    QElapsedTimer time;
    time.start();
    bool hasLooked = false;
    m_isFinished = true;
    const auto lookInto = [&](ISlideBase *page) {
        // At least one changed page is walked per call, however short the limit, so repeated calls
        // get to the end. With 10 ms, if the first walk takes 25, the next page stops the search.
        // Once false, the flag stays false and all later pages are skipped.
        m_isFinished &= !milliseconds || !hasLooked || time.elapsed() < milliseconds;
        if (!m_isFinished)
            return;
        const int id = idOf(page);
        // The state starts from the font scheme and takes in that of the followed page. A changed
        // master thus changes its layouts and their slides too, provided that followed pages come
        // first; otherwise an empty entry would be mixed in.
        size_t state = size_t(page->getThemeAgent()->fontScheme());
        addState(page->getSlideLayer(), state);
        // Formats come from layout and master, which were looked into before.
        if (ISlideBase *followed = page->getFollowedSlide())
            mix(state, pages[idOf(followed)].state);
        Page &now = pages[id];
        const auto known = m_pages.find(id);
        if (known != m_pages.end() && known->second.state == state) {
            // Moving empties the old entry but leaves its key in m_pages, which does no harm to
            // the merge below.
            now = std::move(known->second);
        } else {
            now.state = state;
            hasLooked = true;
            const std::function<void(int, const QString &)> visit = [&now](int font, const QString &) { now.fonts.insert(font); };
            FontWalk { fonts.get(), InTexts, visit }.inModel(page->getSlideLayer(), page->getThemeAgent());
        }
        used.insert(now.fonts.begin(), now.fonts.end());
    };
    for (ISlideBase *page : designPages(presentation))
        lookInto(page);
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
        lookInto(slide);
    // Keeps what is known of pages not reached this time; merge leaves entries that are already in
    // pages as they are. After a complete search the old map is dropped, and deleted pages with
    // it.
    if (!m_isFinished)
        pages.merge(m_pages);
    m_pages = std::move(pages);
    // Only font numbers are remembered, so whether a font is missing is asked anew on each call,
    // even if no page has changed.
    return namesOf(used, fonts.get(), isMissing);
}
