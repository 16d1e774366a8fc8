/*
 * Puts new fonts in the place of old ones throughout a presentation: in themes, text styles,
 * charts, text runs and bullets. replaceFonts walks the masters with their layouts, the default
 * styles, the notes and handout masters, and at last the slides with their notes pages. One
 * Replacement goes along on the whole walk and keeps what was found so far, so the order counts:
 * changes before the slides decide which texts on slides are fitted again. A failure of the
 * caller's step stays set and stops the walk through the models.
 */
#include "vyn/model/text/font_replacement.h"

#include "core/base/strings.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/theme.h"
#include "core/layer/visuals_for_now.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/text/find_text.h"

#include <algorithm>
#include <functional>
#include <utility>

using drawing::FontCollection;
using zbase::tv_stdptr;

namespace {

class Replacement {
public:
    Replacement(IKFontTable *fonts, const FontReplaceRequest &request)
        : m_fonts(fonts)
        , m_request(request)
    {
    }
    // A failure wins over changes that were made before it; nothing here takes those back.
    HRESULT result() const { return FAILED(m_failure) ? m_failure : m_done ? S_OK : S_FALSE; }

    // Goes down the tree and carries isInObject along, so that step runs once for an outermost
    // shape and not again for what is inside it. A group doesn't count as a shape: for a group of
    // three plain shapes step runs three times.
    void inModel(AbstractModel *model, bool isInObject = false)
    {
        const auto *shape = isInObject ? nullptr : dynamic_cast<drawing::AbstractShape *>(model);
        if (shape && !shape->isGroupShape()) {
            isInObject = true;
            if (m_request.step && SUCCEEDED(m_failure))
                m_failure = m_request.step();
        }
        if (FAILED(m_failure))
            return;
        // A chart replaces names by itself, pair by pair from the map; replacementFor has no say
        // here. Shapes drawn on it count as within an object and call no step.
        if (auto *chart = dynamic_cast<chart::KCTChartLayer *>(model)) {
            for (auto font = m_request.fonts.begin(); font != m_request.fonts.end(); ++font)
                m_done |= chart->replaceFont(font.key(), font.value());
            if (drawing::ShapeTree *drawn = chart->userShapeTree())
                inModel(drawn, true);
            return;
        }
        auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(model);
        if (auto *text = frame ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr) {
            // m_done is put aside to learn whether this one text changes. With true from an
            // earlier text and nothing found here, the frame stays out of m_texts unless
            // m_isInherited is set, and m_done is true again afterwards.
            const bool before = std::exchange(m_done, false);
            inText(text);
            // Once something has changed in the masters or default styles, a text without a font
            // of its own may need another size as well, so its frame is kept, too.
            if (m_done || m_isInherited)
                m_texts.push_back(frame);
            m_done |= before;
        }
        for (AbstractModel *child : model->children())
            inModel(child, isInObject);
    }
    /// Masters come first.
    void nowInSlides() { m_isInherited = m_done; }
    void inSlide(ISlide *slide)
    {
        // Frames from masters or from the notes page of the slide before may still be in the list.
        m_texts.clear();
        inModel(slide->getSlideLayer());
        // Fitting waits until the whole slide has its fonts, and measured lives until the last
        // shape is done. After a failed step the frames collected up to then are still fitted.
        const VisualsForNow measured(slide->getSlideLayer());
        for (const drawing::AbstractTextFrame *frame : m_texts) {
            if (drawing::AbstractShape *shape = frame->hostShape())
                fitText(shape);
        }
    }
    void inStyles(IKTextStyles *styles)
    {
        for (int type = TextTypeTitle; styles && type <= TextTypeQuarterBody; ++type) {
            zav::KStyleSheet *sheet = nullptr;
            if (FAILED(styles->GetStyleSheet(type, &sheet)) || !sheet)
                continue;
            for (int level = 0; level <= TxMaxLevel; ++level) {
                for (const bool isPara : { false, true }) {
                    zav::KStyle *style = sheet->level(level, isPara);
                    if (style)
                        changes(
                            style->bag(), isPara, [=](uint32_t id, ZVALUE value) { style->setProperty(id, value); });
                }
            }
        }
    }
    /// A theme that a master has is never changed in place.
    void inTheme(IMasterBase *master)
    {
        // The new names go into copies, from the inside out: font scheme, base styles, then a
        // clone of the theme that is handed to the master. Without a hit the master keeps the
        // theme object it has.
        tv_stdptr<ITheme> theme, changed;
        if (!master || FAILED(master->getTheme(theme.put())) || !theme->baseStyles()
            || !theme->baseStyles()->fontScheme())
            return;
        auto fonts = std::make_unique<drawing::ThemeFontScheme>(*theme->baseStyles()->fontScheme());
        FontCollection major = fonts->majorFont(), minor = fonts->minorFont();
        // Both calls stand apart from the test because each one also rewrites its collection;
        // within a condition, a hit in the major font could leave the minor one as it was.
        const bool isInMajor = inCollection(major), isInMinor = inCollection(minor);
        if ((!isInMajor && !isInMinor) || FAILED(theme->Clone(changed.put())))
            return;
        fonts->setMajorFont(major);
        fonts->setMinorFont(minor);
        auto styles = std::make_unique<drawing::ThemeBaseStyles>(*theme->baseStyles());
        styles->setFontScheme(fonts.release());
        changed->setBaseStyles(styles.release());
        master->setTheme(changed.get());
        m_done = true;
    }

private:
    /// The id of the new font when the old one has that id, else -1.
    int replaced(int id)
    {
        // When replacementFor is set, it alone decides and the map isn't asked. Theme references
        // are left alone, since inTheme changes the names they lead to. The new name is added to
        // the font table on the way: for an old id 3 whose name has an entry, the result is the id
        // that Add reports; without an entry it is -1.
        TxFontFamilyName family;
        int changed = -1;
        if (id < 0 || TxThemeFont::isReference(id) || FAILED(m_fonts->GetAt(id, &family)))
            return -1;
        const QString name = m_request.replacementFor ? m_request.replacementFor(family.name()) : m_request.fonts.value(family.name());
        if (!name.isEmpty())
            m_fonts->Add(TxFontFamilyName(name), &changed);
        return changed;
    }
    /// From a symbol font to an ordinary one.
    bool losesSigns(int before, int now) const
    {
        TxFontFamilyName old, other;
        return now >= 0 && SUCCEEDED(m_fonts->GetAt(before, &old)) && SUCCEEDED(m_fonts->GetAt(now, &other))
            && TxFonts::isSymbolFont(old.name()) && !TxFonts::isSymbolFont(other.name());
    }
    bool losesSigns(const zav::KPropertyBag *bag)
    {
        return std::any_of(std::begin(kSignFonts), std::end(kSignFonts), [&](uint32_t slot) {
            const ZVALUE *own = bag->ownValue(slot);
            return own && losesSigns(int(*own), replaced(int(*own)));
        });
    }
    /// set: (uint32_t property, ZVALUE value).
    void changes(const zav::KPropertyBag *bag, bool isPara, const std::function<void(uint32_t, ZVALUE)> &set)
    {
        constexpr uint32_t slots[] = { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FontSymbol };
        for (const uint32_t slot : slots) {
            const ZVALUE *own = isPara ? nullptr : bag->ownValue(slot);
            const int id = own ? replaced(int(*own)) : -1;
            if (id < 0)
                continue;
            set(slot, id);
            m_done = true;
        }
        // The property holds a pointer as a number, so null and hasInner are checked before the id
        // is read.
        const ZVALUE *bullet = isPara ? bag->ownValue(Pap::BulletFont) : nullptr;
        const auto *font = bullet ? reinterpret_cast<drawing::DlTextBulletFont *>(*bullet) : nullptr;
        const int id = font && font->hasInner() ? replaced(font->inner().fontID()) : -1;
        // Letters in a text are rewritten by spellSigns, but a bullet's sign isn't, so its symbol
        // font has to stay.
        if (id < 0 || losesSigns(font->inner().fontID(), id)) // a square would become a "§"
            return;
        const auto own = zbase::adoptPtr(drawing::DlTextBulletFont::NewInstance(drawing::TextBulletFont(id)));
        set(Pap::BulletFont, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(own.get())));
        m_done = true;
    }
    /// What is to be changed of a run or paragraph; null for nothing.
    zav::KPropertyBagRef changesOf(const zav::KPropertyBag *bag, bool isPara)
    {
        // Made at the first change and filled with changed properties alone, so that merging it
        // leaves the other formats of the run as they are.
        zav::KPropertyBagRef changed;
        changes(bag, isPara, [&](uint32_t id, ZVALUE value) {
            if (!changed)
                changed = zav::KPropertyBagRef(isPara ? getDefaultParaPropTable() : getDefaultTextPropTable());
            changed.set(id, value);
        });
        return changed;
    }
    /// The codes of a symbol font are nothing to another one: it gets the letters that were seen.
    void spellSigns(KTextStreamBase *text)
    {
        const TxBeanGCPRange all { 0, text->GetLength() - 1 };
        // The two are compared by index below, so seenText has to give one character for each
        // stored one.
        const QString codes = text->text(all.start, all.length), seen = seenText(text, all);
        TxBeanGCPRange run;
        for (int at = 0; codes != seen && at < codes.size(); at = run.end()) {
            zav::KPropertyBagRef own;
            if (FAILED(text->GetCurChpx(text->LocateSpanGCP(at), own.put(), &run)) || run.end() <= at)
                break;
            // A run that loses nothing gets end = at and is skipped. The last run may reach over
            // the character that all leaves out: with 10 codes and a run from 6 to 11, end is 10.
            const int end = losesSigns(own.get()) ? std::min(run.end(), codes.size()) : at;
            for (; at < end; ++at) {
                // One character takes the place of one, so the run's end and the indexes into seen
                // still hold. Where seen has U+FFFD, the code stays.
                if (seen[at] != codes[at] && seen[at] != QChar::ReplacementCharacter)
                    text->InsertTextEx(at, 1, wstr(seen.mid(at, 1)), 1, own.get(), 0);
            }
        }
    }
    void inText(KTextStreamBase *text)
    {
        // Must come before the fonts change: afterwards the runs no longer name the symbol font by
        // which losesSigns knows them.
        spellSigns(text);
        text->OnBeforeDataChange(0, text->GetLength(), 2);
        inStyles(static_cast<AbstractTextStream *>(text)->GetTextBoxStyles());
        const ExactRuns exact(text->GetTextFrame() ? text->GetTextFrame()->mathFace() : nullptr);
        TxBeanGCPRange run;
        for (int at = 0; at < text->GetLength(); at = run.end()) {
            zav::KPropertyBagRef own;
            // Leaves the loop and not the method, here and for paragraphs, so that
            // OnAfterDataChange still closes what OnBeforeDataChange opened. An empty run would
            // keep the loop in its place.
            if (FAILED(text->GetCurChpx(text->LocateSpanGCP(at), own.put(), &run)) || run.length <= 0)
                break;
            if (const zav::KPropertyBagRef changed = changesOf(own.get(), false))
                text->SetTextProp(run, changed.get(), TxMerge, 0, 0, nullptr);
        }
        for (int i = 0; i < text->GetParaCount(); ++i) {
            zav::KPropertyBagRef own;
            if (FAILED(text->GetCurPapx(i, own.put(), &run, 0)))
                break;
            if (const zav::KPropertyBagRef changed = changesOf(own.get(), true))
                text->SetParaProp(run, changed.get(), TxMerge, 0, 0);
        }
        text->OnAfterDataChange(0, text->GetLength(), 2, 0, nullptr);
    }
    bool inCollection(FontCollection &fonts) const
    {
        bool found = false;
        const auto change = [&](FontCollection::Font font, void (FontCollection::*set)(const FontCollection::Font &)) {
            const QString name = m_request.fonts.value(font.typeface);
            if (name.isEmpty())
                return;
            // What else was known is about the old one.
            (fonts.*set)(FontCollection::Font(name));
            found = true;
        };
        // The collection is built anew: first the three main fonts as they were, then new names
        // over those that match. With "A" to "B" in the map and "A" as the Latin font, the Latin
        // font becomes a bare "B", and the other two keep all they had unless they match as well.
        const FontCollection old = std::exchange(fonts, FontCollection());
        fonts.setLatinFont(old.latinFont());
        fonts.setEastAsianFont(old.eastAsianFont());
        fonts.setComplexScriptFont(old.complexScriptFont());
        change(old.latinFont(), &FontCollection::setLatinFont);
        change(old.eastAsianFont(), &FontCollection::setEastAsianFont);
        change(old.complexScriptFont(), &FontCollection::setComplexScriptFont);
        // Chinese letters and others have theirs here, as long as the theme names none for all of them.
        for (const FontCollection::Supplemental &font : old.supplementalFonts()) {
            const QString name = m_request.fonts.value(font.typeface);
            fonts.addSupplementalFont(font.script, name.isEmpty() ? font.typeface : name);
            found |= !name.isEmpty();
        }
        return found;
    }

    static constexpr uint32_t kSignFonts[] = { Chp::FontLatin, Chp::FontSymbol };

    IKFontTable *m_fonts;
    const FontReplaceRequest &m_request;
    HRESULT m_failure = S_OK;
    bool m_done = false;
    bool m_isInherited = false; ///< texts without fonts of their own got others, too
    std::vector<drawing::AbstractTextFrame *> m_texts; ///< of a slide, with other fonts
};

}

HRESULT replaceFonts(IPresentation *presentation, const FontReplaceRequest &wanted)
{
    tv_stdptr<IKFontTable> fonts;
    const HRESULT hr = presentation->getFontTable(fonts.put());
    if (FAILED(hr))
        return hr;
    // Themes say with an empty name that the usual font does.
    FontReplaceRequest request = wanted;
    // An entry with an empty old name would match each font that a theme leaves empty and give it
    // a name.
    for (auto font = request.fonts.begin(); font != request.fonts.end();)
        font = font.key().isEmpty() || font.value().isEmpty() ? request.fonts.erase(font) : std::next(font);
    Replacement change(fonts.get(), request);
    const auto inMaster = [&](IMasterBase *master) {
        if (!master)
            return;
        change.inTheme(master);
        change.inStyles(master->getMasterDataLink());
        change.inModel(master->getSlideLayer());
    };
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        inMaster(master);
        for (int k = 0; k < master->followLayoutCount(); ++k)
            change.inModel(master->followLayout(k)->getSlideLayer());
    }
    tv_stdptr<IKTextInShapeStyles> ofAll;
    if (SUCCEEDED(presentation->getDefaultTextStyles(ofAll.put())))
        change.inStyles(ofAll.get());
    inMaster(presentation->notesMaster());
    inMaster(presentation->handoutMaster());
    // Has to stand between the last master and the first slide, for it takes m_done as it is now.
    // If nothing has changed by then, a slide fits just the frames whose own text changed.
    change.nowInSlides();
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        change.inSlide(slide);
        // Notes pages get the new fonts but no fitting, which inSlide does for the slide's own
        // layer.
        if (INotesPage *notes = slide->getNotesPage())
            change.inModel(notes->getSlideLayer());
    }
    return change.result();
}
