/*
 * Reads and changes the size, faces and effects of text that may span many runs and several
 * frames. Queries hand readRuns a visitor that answers S_OK while the runs agree and S_FALSE when
 * one differs; changes go through changeFonts or changeRuns, piece by piece where the result
 * depends on the frame. Sizes are stored in twips, but a frame that shrinks its text shows them
 * smaller, so resize works on the shown size and converts back before storing. Faces are looked up
 * by script, each as the id in a slot together with its name.
 */
#include "core/text/font_info.h"

#include "core/base/strings.h"
#include "core/drawing/format_item.h"
#include "core/runtime/product.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/shrunk_size.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"

#include <map>

using drawing::EffectList;

namespace {

// With 20 twips to a point, sizes run from 1 to 4000 points.
constexpr int Largest = 80000, Smallest = 20, Point = 20; // twips
constexpr int Thai = 1054; // a language

int sizeOf(IKTextFont *font)
{
    // Stays 0 when GetSize writes nothing, so the default covers that as well as a size that is
    // not positive.
    int size = 0;
    font->GetSize(&size);
    return size > 0 ? size : TxDefaultFontSize;
}

/// How much smaller than its size the text is shown, to fit into its frame.
double scaleOf(const TextPiece &piece)
{
    const drawing::AbstractTextFrame *frame = piece.frame();
    const double scale = frame->fontScale();
    // resize divides by this value, so a scale of zero or less must not get through.
    return scale > 0 ? scale : 1;
}

/// resized: the wanted size for one that is seen. Whole texts keep it even when they don't fit any longer.
template <class Resize> HRESULT resize(const TextTarget &text, AtCaret atCaret, Resize &&resized)
{
    // A target without pieces fails. Otherwise S_OK from one piece outweighs S_FALSE from the
    // others, and a failure returns at once, leaving the pieces before it changed.
    HRESULT all = E_FAIL;
    for (const TextPiece &piece : text.pieces()) {
        drawing::AbstractTextFrame *frame = piece.frame();
        const bool whole = txIsAll(piece.stream(), piece.where()), shrinks = frame->autoFit() == drawing::TextAutoFit::ShrinkText;
        // Part of a shrunk text goes on being shrunk, so its size is stored enlarged: at a scale
        // of 0.5 a wanted 400 is stored as 800. A whole text stores the wanted size itself,
        // because its scale is reset below.
        const double scale = scaleOf(piece), kept = whole ? 1 : scale;
        // Runs of a master share the sizes of their level, which would grow once for each. Nothing changes yet.
        std::map<int, int> before;
        // First pass: notes the size at the start of each run and answers S_FALSE, as nothing was
        // changed. Both passes need the same atCaret, so that the second finds its runs by their
        // starts.
        TextTarget({ piece }).changeRuns(
            [&](IKTextFont *font, const TextPiece &run) {
                before.emplace(run.where().start, sizeOf(font));
                return S_FALSE;
            },
            atCaret);
        const HRESULT hr = TextTarget({ piece }).changeRuns(
            [&](IKTextFont *font, const TextPiece &run) {
                const auto known = before.find(run.where().start);
                // The size from before the change is used, since an earlier run of this pass may
                // already have altered a shared level. A start that the first pass did not see
                // falls back to the present size.
                const int size = resized(txShrunkSize(known == before.end() ? sizeOf(font) : known->second, scale));
                return font->SetSize(kept == 1 ? size : int(size / kept + 0.5));
            },
            atCaret);
        if (FAILED(hr))
            return hr;
        all = all == S_OK ? S_OK : hr;
        if (!whole || !shrinks)
            continue;
        if (drawing::AbstractTextframeVisual *visual = frame->textVisual())
            visual->autoFit(0);
        // The scale is read anew, after the visual has fitted the new sizes. If the text would
        // still be shrunk, fitting is switched off; with the scale reset, the stored size is then
        // the shown one.
        if (frame->fontScale() != 1)
            frame->setAutoFit(drawing::TextAutoFit::None);
        frame->resetFontScale();
        frame->resetLineSpaceReduction();
    }
    return all;
}

/// The scripts of the letters; punctuation and digits belong to any.
QVector<int> scriptsIn(const QString &text)
{
    QVector<int> scripts;
    // Goes by code points, so a surrogate pair counts as one letter. The list has no duplicates
    // and keeps the order of first appearance, which makes first() the script of the first letter.
    for (const uint code : text.toUcs4()) {
        const int script = TxFonts::scriptOf(code);
        if (script <= TxFonts::Complex && !QChar::isSpace(code) && !scripts.contains(script))
            scripts.append(script);
    }
    return scripts;
}

/// Characters that only exist in symbol fonts.
bool isOfSymbols(const QString &text)
{
    // The test for empty text is needed because all_of is true for an empty range.
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar c) { return c >= QChar(0xF020) && c <= QChar(0xF0FF); });
}

// Both tables are indexed by script and must stay in step: one gives the property that holds the
// font's id, the other the selector for its name.
constexpr uint32_t kSlots[] = { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::FontSymbol };
constexpr int kNames[] = { IKTextFont::Latin, IKTextFont::Asian, IKTextFont::Complex, IKTextFont::Other };

// A default Face, with id 0 and no name, also serves GetFontName as the answer for a run whose
// scripts have different fonts.
struct Face {
    int id = 0;
    QString name;
    /// A theme has its font for text under another id for each script.
    bool operator==(const Face &o) const
    {
        // The upper 16 bits tell the theme's heading font from its text font, the lower ones may
        // differ by script. The names must match in either case.
        const bool isOfTheme = TxThemeFont::isReference(id) && TxThemeFont::isReference(o.id) && id >> 16 == o.id >> 16;
        return (id == o.id || isOfTheme) && name == o.name;
    }
};

// Calls itself at most once, because the Latin script never falls back further.
Face faceOf(IKTextFont *font, int script)
{
    zbase::tv_bstr name;
    font->GetName(name.put(), kNames[script]);
    // Letters without a font of their own take the first one.
    return name.toQString().isEmpty() && script != IKFontInfo::Latin
        ? faceOf(font, IKFontInfo::Latin)
        : Face { int(font->GetPropA(kSlots[script], nullptr)), name.toQString() };
}

Face faceOfLanguage(IKTextFont *font, ITextStream *stream)
{
    constexpr int TraditionalMongolian = 0x850;
    const int language = txLanguageOf(font);
    if (language != Thai && language != TraditionalMongolian)
        return faceOf(font, __IsCjk(language) ? IKFontInfo::EastAsian : IKFontInfo::Latin);
    // Asking can add a font to the stream's table, see resolveThaiFontId. It returns -1 when there
    // is no table, so the table is used below only when it exists.
    const int id = resolveThaiFontId(stream, font);
    TxFontFamilyName family;
    IKFontTable *table = stream->GetFontTable();
    const int entry = id < 0 ? -1 : _TxFontFamilyParse(id, _GetFontScheme(stream), table, Thai);
    return entry >= 0 && SUCCEEDED(table->GetAt(entry, &family)) ? Face { id, family.name() } : faceOf(font, IKFontInfo::Complex);
}

/// face: Face (IKTextFont *, const TextPiece &run)
template <class Get> HRESULT commonFace(const TextTarget &text, int *id, QString *name, Get &&face)
{
    if (!name)
        return E_INVALIDARG;
    Face common;
    bool first = true;
    const HRESULT hr = text.readRuns([&](IKTextFont *font, const TextPiece &run) {
        const Face own = face(font, run);
        const bool same = first || own == common;
        // Later runs are compared with the first one. Unless the result is S_OK, id and name are
        // left as the caller set them.
        common = first ? own : common;
        first = false;
        return same ? S_OK : S_FALSE;
    });
    if (hr != S_OK)
        return hr;
    *name = common.name;
    if (id)
        *id = common.id;
    return S_OK;
}

}

// Works in twips and gives the next size up or down. Up: 180 becomes 200, 200 becomes 240, 400
// becomes 480, and 1920 becomes 2300 (96 points times 1.2, rounded to 115). Down: 2300 returns to
// 1920, 480 to 400, 200 to 180.
int stepFontSize(int size, bool larger)
{
    // The next multiple of a step that grows with the size; large letters change by a fifth.
    static constexpr struct {
        int below, step;
    } steps[] = { { 400, 40 }, { 960, 80 }, { 1440, 120 }, { 1920, 160 } };
    // The float literal is slightly more than 1.2, which decides ties: 117 points step down to 97,
    // where a double 1.2 would give 98.
    constexpr double Factor = 1.2f;
    if (larger) {
        if (size < 200)
            return size + Point;
        for (const auto &s : steps) {
            // Strict here but inclusive on the way down, so a limit belongs to the coarser step
            // going up and the finer one going down: 400 goes to 480 or to 360.
            if (size < s.below)
                return (size + s.step) / s.step * s.step;
        }
        return qMin(int(size / Point * Factor + 0.5) * Point, Largest);
    }
    if (size <= 200)
        return qMax(size - Point, Smallest);
    for (const auto &s : steps) {
        // Subtracting 1 makes an exact multiple move a full step: 240 gives 239 / 40 * 40 = 200
        // instead of staying at 240.
        if (size <= s.below)
            return qMax((size - 1) / s.step * s.step, Smallest);
    }
    return int(size / Point / Factor + 0.5) * Point;
}

// Finds the font id for Thai text in order of preference: the complex slot, the run's own Asian
// slot, then a face from the theme's heading font, which is added to the stream's table. Returns
// -1 when none fits.
int resolveThaiFontId(ITextStream *stream, IKTextFont *font)
{
    constexpr int AnyCharSet = 0, ThaiCharSet = 222;
    IKFontTable *table = stream ? stream->GetFontTable() : nullptr;
    if (!table || !font)
        return -1;
    const drawing::ThemeFontScheme *scheme = _GetFontScheme(stream);
    const auto knowsThai = [scheme](int reference) {
        constexpr int Major = 1;
        // An upper half of 1 means the heading font, anything else the text font. Without a scheme
        // no reference counts as knowing Thai.
        return scheme && !(reference >> 16 == Major ? scheme->majorFont() : scheme->minorFont()).typefaceFor(_TxMatchLanguageScript(Thai)).isEmpty();
    };
    const int complex = int(font->GetPropA(Chp::FontComplex, nullptr));
    // A font from the table is taken without looking at its character set; only a theme reference
    // has to prove that it has a Thai typeface.
    if (complex >= 0 && (!TxThemeFont::isReference(complex) || knowsThai(complex)))
        return complex;
    int inherited = 0;
    const int asian = int(font->GetPropA(Chp::FontAsian, &inherited));
    // An inherited Asian font says nothing about this run, so only one set on the run itself is
    // considered.
    if (asian >= 0 && !inherited) {
        TxFontFamilyName family;
        if (TxThemeFont::isReference(asian) ? knowsThai(asian)
                                            : SUCCEEDED(table->GetAt(asian, &family)) && (family.charSet == AnyCharSet || family.charSet == ThaiCharSet))
            return asian;
    }
    if (!scheme)
        return -1;
    const drawing::FontCollection::Font &ofComplex = scheme->majorFont().complexScriptFont(), &ofAsian = scheme->majorFont().eastAsianFont();
    const QString face = !ofComplex.typeface.isEmpty() ? ofComplex.typeface : ofAsian.charset == ThaiCharSet ? ofAsian.typeface : QString();
    int added = -1;
    return !face.isEmpty() && SUCCEEDED(table->Add(TxFontFamilyName(face), &added)) ? added : -1;
}

int txLanguageOf(IKTextFont *font)
{
    enum { English = 1033 };
    // Language goes before AltLanguage. A value that is zero or inherited is passed over, so a
    // language set only in a style or master leads to the default below.
    for (const uint32_t property : { Chp::Language, Chp::AltLanguage }) {
        int inherited = 0;
        const int language = int(font->GetPropA(property, &inherited));
        if (language && !inherited)
            return language;
    }
    return zrt::product::isThaiFeatureOpen() ? Thai : English;
}

// ---------------------------------------------------------------------------------------------------------------- size

bool IKFontInfo::CanChangeFontSize(int direction) const
{
    if (!(direction & (Larger | Smaller)))
        return false;
    // Compares stored sizes, not shown ones. With both directions given, Larger decides.
    return m_text.readRuns([&](IKTextFont *font, const TextPiece &) {
        const int size = sizeOf(font);
        return (direction & Larger ? size < Largest : size > Smallest) ? S_OK : S_FALSE;
    }) == S_OK;
}

HRESULT IKFontInfo::ChangeFontSize(int direction) const
{
    if (!(direction & (Larger | Smaller)))
        return S_OK;
    // Each run steps from its own shown size, so mixed sizes stay mixed: 200 and 400 become 240
    // and 480.
    return resize(m_text, AtCaret::Word, [&](int size) { return stepFontSize(size, direction & Larger); });
}

HRESULT IKFontInfo::SetFontSize(double points, AtCaret atCaret) const
{
    // Bounded before rounding, so a huge number of points can't overflow the int. 10.5 points give
    // 210.
    const int size = qRound(qBound(double(Smallest), points * Point, double(Largest)));
    return resize(m_text, atCaret, [=](int) { return size; });
}

int IKFontInfo::shownFontSize() const
{
    int common = 0;
    const HRESULT hr = m_text.readRuns([&](IKTextFont *font, const TextPiece &run) {
        const int size = txShrunkSize(sizeOf(font), scaleOf(run));
        // Zero can stand for "no run yet" because sizeOf is always positive. The caller gets 0 for
        // mixed sizes, otherwise twips.
        const bool same = !common || common == size;
        common = size;
        return same ? S_OK : S_FALSE;
    });
    return hr == S_OK ? common : 0;
}

double IKFontInfo::GetMinLineHeight() const
{
    constexpr double PerSize = 1.2;
    int smallest = INT_MAX;
    m_text.readRuns([&](IKTextFont *font, const TextPiece &) {
        smallest = std::min(smallest, sizeOf(font));
        return S_OK;
    });
    // The result is in points. The integer division drops fractions first: 210 twips count as 10
    // points and give 12.
    return (smallest == INT_MAX ? TxDefaultFontSize : smallest) / Point * PerSize;
}

// ------------------------------------------------------------------------------------------------------------- effects

HRESULT IKFontInfo::GetEffectList(EffectList *effects) const
{
    if (!effects)
        return E_INVALIDARG;
    EffectList common;
    bool first = true;
    const HRESULT hr = m_text.readRuns([&](IKTextFont *font, const TextPiece &) {
        const EffectList own = font->GetTextEffects();
        const bool same = first || own == common;
        common = first ? own : common;
        first = false;
        return same ? S_OK : S_FALSE;
    });
    // No run was visited, so there is nothing to report and effects stays untouched, as it does
    // when the runs differ.
    if (first)
        return S_FALSE;
    if (hr == S_OK)
        *effects = common;
    return hr;
}

HRESULT IKFontInfo::SetEffectList(const EffectList &effects) const
{
    return m_text.changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetTextEffects(effects); });
}

// --------------------------------------------------------------------------------------------------------------- faces

HRESULT IKFontInfo::ApplyFont(int id, const QString &name) const
{
    // Takes a font by id, or by name when id is 0. The name is looked up first to learn whether
    // the font has Asian letters; then each run gets the font in the slots that suit its own
    // scripts.
    if (!m_text.isAlive())
        return E_FAIL;
    QString family = name;
    if (id) {
        zbase::tv_bstr face;
        TxFontFamilyName entry;
        if (TxThemeFont::isReference(id))
            _ParseFontId(id, _GetFontScheme(m_text.stream()), face.put());
        else if (IKFontTable *table = m_text.stream()->GetFontTable(); table && SUCCEEDED(table->GetAt(id, &entry)))
            *face.put() = SysAllocString(entry.faceName);
        family = face.toQString();
    }
    KFTFace face;
    const bool known = _zav_KFT_GetFace(wstr(family), 0, &face);
    // One that is missing here is what its substitute is.
    constexpr uint32_t AnyHan = 0x4E00;
    const bool isAsian = known ? _zav_KFT_Is_CJKFont(face) : TxFonts::hasCharacter(TxFonts::substitute(family), AnyHan);
    _zav_KFT_ReleaseFace(&face);

    const TextTarget::FontVisit give =
        [&](IKTextFont *font, const TextPiece &piece) {
            constexpr int Mongolian = 0x850;
            const QVector<int> scripts = scriptsIn(piece.text());
            const bool asian = isAsian || piece.font()->GetLanguageID() == Mongolian;
            QVector<uint32_t> slots;
            // Which slots change depends on the letters present. Purely Asian text given a known
            // font without Asian letters changes only its Latin slot, so the letters keep their
            // font; complex script always gets its slot.
            if (scripts.size() > 1) {
                slots = { Chp::FontLatin, Chp::ShareHint, Chp::FontComplex };
                if (asian)
                    slots.append(Chp::FontAsian);
            } else if (scripts.isEmpty() || scripts.first() == TxFonts::Latin) {
                slots = { Chp::FontLatin, asian ? Chp::FontAsian : Chp::FontComplex };
            } else if (scripts.first() == TxFonts::Asian) {
                slots = { Chp::FontLatin };
                if (asian || !known)
                    slots.append(Chp::FontAsian);
            } else {
                slots = { Chp::FontLatin, Chp::FontComplex };
            }
            int own = id;
            HRESULT hr = S_OK;
            if (!id) { // by way of the first slot
                hr = font->SetName(wstr(name), IKTextFont::Latin);
                // SetName has turned the name into an id, which is read back so that the remaining
                // slots refer to the same font.
                own = int(font->GetPropA(Chp::FontLatin, nullptr));
            }
            // After a failure the remaining slots are skipped, but those already set are not
            // restored.
            for (const uint32_t slot : slots)
                hr = SUCCEEDED(hr) ? font->SetPropA(slot, own, 1) : hr;
            return hr;
        };
    const drawing::TextSelection *caret = m_text.first().caret();
    // True for a bare caret that holds a temporary font. The font is then applied a second time
    // without AtCaret::Word, after the word at the caret has had its turn.
    const bool isTyping = caret && !m_text.length() && caret->hasTempFont();
    const HRESULT hr = m_text.changeFonts(give, AtCaret::Word);
    // Who has chosen a size for what comes next means its face, too.
    return SUCCEEDED(hr) && isTyping ? m_text.changeFonts(give) : hr;
}

HRESULT IKFontInfo::SetSymbolFont(const QString &name) const
{
    return m_text.changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetName(wstr(name), IKTextFont::Other); });
}

HRESULT IKFontInfo::GetFontName(int *id, QString *name) const
{
    // Runs that differ end as S_OK with id and name untouched, so callers should clear both
    // beforehand. One run with mixed fonts instead writes id 0 and an empty name.
    const HRESULT hr = commonFace(m_text, id, name, [](IKTextFont *font, const TextPiece &run) {
        if (isOfSymbols(run.text()))
            return faceOf(font, TxFonts::isSymbolFont(faceOf(font, Latin).name) ? Latin : Other);
        const QVector<int> scripts = scriptsIn(run.text());
        // At a caret the language tells which letters will come.
        const Face first = scripts.isEmpty() ? faceOfLanguage(font, run.stream()) : faceOf(font, scripts.first());
        for (const int script : scripts) {
            // Compares names only, since a theme font has another id for each script.
            if (faceOf(font, script).name != first.name)
                return Face();
        }
        return first;
    });
    return hr == S_FALSE ? S_OK : hr;
}

HRESULT IKFontInfo::GetScriptFontName(int *id, QString *name, Script script) const
{
    // script indexes kSlots and kNames, so it must be within their four entries.
    const HRESULT hr = commonFace(m_text, id, name, [script](IKTextFont *font, const TextPiece &) { return faceOf(font, script); });
    return hr == S_FALSE ? S_OK : hr;
}

HRESULT IKFontInfo::setNumber(uint32_t property, int value) const
{
    return m_text.changeFonts([=](IKTextFont *font, const TextPiece &) { return font->SetPropA(property, value, 1); });
}

// ------------------------------------------------------------------------------------------------------------ clearing

QList<uint32_t> txSignFonts(IKTextFont *font)
{
    // Hides the table of the same name above. Only these two slots are checked for symbol fonts;
    // ClearFormats keeps the ones found, or signs would turn into plain letters.
    constexpr std::pair<uint32_t, int> kSlots[] = { { Chp::FontLatin, IKTextFont::Latin }, { Chp::FontSymbol, IKTextFont::Other } };
    QList<uint32_t> found;
    for (const auto &[slot, face] : kSlots) {
        zbase::tv_bstr name;
        if (SUCCEEDED(font->GetName(name.put(), face)) && TxFonts::isSymbolFont(name.toQString()))
            found << slot;
    }
    return found;
}

HRESULT IKFontInfo::ClearFormats() const
{
    // What letters mean stays: equations, links, fields, signs.
    static const QList<uint32_t> kept { Chp::Language, Chp::AltLanguage, Chp::Math, Chp::MathScript, Chp::MathStyle,
        Chp::MathLiteral, Chp::MathNormal, Chp::MathBreak, Chp::MathStructure, Chp::Actions, Chp::FieldId, Chp::FieldType,
        Chp::FieldFormat, Chp::Proofing };
    QList<uint32_t> keptRaised = kept;
    keptRaised << Chp::Position;
    HRESULT all = E_FAIL;
    for (const TextPiece &piece : m_text.pieces()) {
        // Raised or lowered position is kept only in pieces where it stands among other text. This
        // is decided for each piece, while the symbol slots to keep are worked out for each run.
        const QList<uint32_t> &stays = txHasRaisedAmongOthers(piece.stream(), piece.where()) ? keptRaised : kept;
        const HRESULT hr = TextTarget({ piece }).changeRuns([&](IKTextFont *font, const TextPiece &) { return font->ClearAll(stays + txSignFonts(font)); });
        if (FAILED(hr))
            return hr;
        all = all == S_OK ? S_OK : hr;
    }
    return all;
}

HRESULT IKFontInfo::ClearWordArt() const
{
    constexpr uint32_t looks[]
        = { Chp::Bold, Chp::TextColor, Chp::Spacing, Chp::Outline, Chp::Effects, Chp::EmbossGraph };
    // The warp belongs to the frame, so it goes for the entire frame even if only part of its text
    // is selected.
    for (const TextPiece &piece : m_text.pieces())
        piece.frame()->resetTxWarpGeometry();
    return m_text.changeRuns([&](IKTextFont *font, const TextPiece &) {
        auto *own = dynamic_cast<KTextPropBase *>(font);
        QList<uint32_t> ids;
        // ids is filled only for the count. A run without properties of its own, or a font that is
        // no KTextPropBase, answers S_FALSE and stays as it is.
        return own && own->GetSelfProps(ids) > 0 ? own->ClearProps({ std::begin(looks), std::end(looks) }) : S_FALSE;
    });
}
