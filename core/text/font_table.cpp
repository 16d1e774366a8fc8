/*
 * Keeps the fonts that a document names and finds the family that each is drawn with on this
 * machine. Add turns a name into an index; while texts come from another document, nameHere may
 * number the name and borrow takes over the font that goes with it. renderFamily resolves an index
 * later, through brought fonts, installed ones, a chosen alternate and a general substitute, and
 * remembers the answer by style. The entries and the remembered families run in parallel by index.
 * Theme references are resolved to such indexes too, and translatedFont carries ids between tables
 * with the source's fonts in use.
 */
#include "core/text/font_table.h"

#include "core/base/budget.h"
#include "core/base/strings.h"
#include "core/drawing/theme.h"
#include "core/text/embedded_fonts.h"
#include "core/text/fonts.h"

#include <QRawFont>

TxFontFamilyName::TxFontFamilyName(const QString &name, uint8_t charSet)
    : charSet(charSet)
{
    setName(name);
}

void TxFontFamilyName::setName(const QString &name)
{
    // The field has 256 places, the last of them for the closing zero, so longer names are cut.
    copyText(faceName, 256, name);
}

// Pitch and family share one byte and must be masked before comparing: Modern (0x30) contains the
// bit of Roman (0x10), so testing that bit alone would take 0x31, a monospaced font, for a roman
// one.
enum { FixedPitch = 0x01, PitchBits = 0x03, Roman = 0x10, Modern = 0x30, FamilyBits = 0xF0 };

// ------------------------------------------------------------------------------------------------------- KFontTable

HRESULT KFontTable::Add(const TxFontFamilyName &family, int *index)
{
    if (!family.faceName[0])
        return E_INVALIDARG;
    const QString there = family.name(), name = nameHere(there);
    // An existing entry wins as it is: pitch, PANOSE and character set of a later family with the
    // same name are not merged into it.
    int found = _CheckFontFamilySzName(wstr(name));
    if (found < 0) {
        constexpr int64_t Name = 20; // with its maps
        // Asked before anything changes, so a refusal leaves the table and the caller's index as
        // they were.
        if (!Budget::take(Name))
            return E_OUTOFMEMORY;
        found = m_entries.size();
        TxFontFamilyNameEx entry;
        // Only the described part is copied; alternate stays -1 and substituted false until
        // renderFamily decides.
        static_cast<TxFontFamilyName &>(entry) = family;
        entry.setName(name);
        // Where the font is missing, other programs look for one of that kind.
        if (!entry.pitchAndFamily && TxFonts::isMonospaced(entry.name()))
            entry.pitchAndFamily = FixedPitch | Modern;
        m_entries.append(entry);
        // Must follow each append, as renderFamily checks an index against the entries only and
        // then reads here.
        m_rendered.resize(m_entries.size());
        borrow(name, there); // texts that had this name before keep their letters
    }
    if (index)
        *index = found;
    return S_OK;
}

QString KFontTable::nameHere(const QString &name) const
{
    const auto theirs = TxEmbeddedFonts::inUse();
    // Names change only while another document's fonts are in use. With its own fonts in use, as
    // in renderFamily, the table keeps names as they are.
    if (!theirs || theirs == m_brought || TxFonts::isSymbolFont(name))
        return name;
    // A house's presentations may hold several versions of its font, or only name it.
    if (theirs->showsItsDigits(name) && m_brought->showsItsDigits(name))
        return name;
    const bool isBrought = !theirs->familyFor(name).isEmpty();
    QString here = name;
    // Tries the plain name first, then "Name (2)", "Name (3)" and so on.
    for (int number = 2;; ++number) {
        // Under its own name it may also be taken for the one that texts here have had from this computer.
        const bool isFree = m_brought->familyFor(here).isEmpty() && (!isBrought || here == name || _CheckFontFamilySzName(wstr(here)) < 0);
        // The second condition finds a font that was taken before: pasting from the same document
        // again gives "Name (2)" once more instead of a new "Name (3)".
        if (isFree || (isBrought && m_brought->looksLike(here, *theirs, name)))
            return here;
        here = QStringLiteral("%1 (%2)").arg(name).arg(number);
    }
}

void KFontTable::borrow(const QString &name, const QString &there)
{
    const auto offered = TxEmbeddedFonts::inUse();
    // Nothing is taken when the other document only names the font, or when this one already holds
    // a font under the name.
    if (!offered || offered == m_brought || offered->familyFor(there).isEmpty() || !m_brought->familyFor(name).isEmpty())
        return;
    // The set is shared and constant, so a new one is built from the old set and the one added
    // font; others who hold the old set see no change.
    bring(std::make_shared<TxEmbeddedFonts::OfDocument>(*m_brought, name, *offered, there));
    m_hasBorrowed = true;
}

int KFontTable::indexOf(const QString &name)
{
    // Add writes the index only when it succeeds, so an empty name or an exhausted budget gives
    // -1.
    int index = -1;
    Add(TxFontFamilyName(name), &index);
    return index;
}

HRESULT KFontTable::GetAt(int index, TxFontFamilyName *out)
{
    if (!out || index < 0 || index >= m_entries.size())
        return E_INVALIDARG;
    *out = m_entries.at(index);
    return S_OK;
}

HRESULT KFontTable::GetAtEx(int index, TxFontFamilyNameEx *out)
{
    if (!out || index < 0 || index >= m_entries.size())
        return E_INVALIDARG;
    // Resolving the regular style first fills in alternate and substituted, which the copy below
    // then carries.
    renderFamily(index, 0);
    *out = m_entries.at(index);
    return S_OK;
}

HRESULT KFontTable::GetAtForStyle(int index, int, TxFontFamilyName *out)
{
    return GetAt(index, out);
}

bool KFontTable::IsUsableFont(const WCHAR *name)
{
    return isEmbeddedFont(name) || !TxFonts::installedFamily(toQString(name)).isEmpty();
}

int KFontTable::_CheckFontFamilySzName(const WCHAR *name) const
{
    // Both sides are case-folded, so "ARIAL" finds "Arial". Add takes a negative answer as absent.
    return m_places.find(toQString(name).toCaseFolded(), m_entries.size(), [this](int i) { return m_entries.at(i).name().toCaseFolded(); });
}

void KFontTable::SetMatchFamilyIndex(int entry, int substitute)
{
    if (entry < 0 || entry >= m_entries.size())
        return;
    // The substitute is not checked here; renderFamily ignores one that is out of range or the
    // entry itself. With -1 the search starts over.
    m_entries[entry].alternate = substitute;
    ClearRenderFontCache(entry);
}

void KFontTable::bring(std::shared_ptr<const TxEmbeddedFonts::OfDocument> fonts)
{
    // Must not be null, because nameHere and broughtFamily use it unchecked;
    // TxEmbeddedFonts::none() stands for no fonts. New fonts can change the answer for any entry,
    // so all remembered families go.
    m_brought = std::move(fonts);
    m_rendered.fill({});
}

std::shared_ptr<const TxEmbeddedFonts::OfDocument> KFontTable::broughtTo(IKFontTable *table)
{
    const auto *own = dynamic_cast<KFontTable *>(table);
    return own ? own->m_brought : nullptr;
}

QString KFontTable::broughtFamily(const QString &name, int style) const
{
    const bool isBold = style & 1, isItalic = style & 2;
    // The document's own font comes before one that is available from elsewhere under the same
    // name.
    const QString own = m_brought->familyFor(name, isBold, isItalic);
    return own.isEmpty() ? TxEmbeddedFonts::familyFor(name, isBold, isItalic) : own;
}

void KFontTable::ClearRenderFontCache(int entry)
{
    if (entry >= 0 && entry < m_rendered.size())
        m_rendered[entry] = {};
}

uint8_t TxFontFamilyName::kind() const
{
    // Both sources are often empty. PANOSE: text faces are 2, their serifs 2 to 10, equal widths 9.
    const bool panoseText = panose[0] == 2;
    // Comes before the test for "Sans", so a font with that word in its name still counts as
    // monospaced when its record says so: 0x31 gives Modern and FixedPitch.
    if ((pitchAndFamily & FamilyBits) == Modern || (pitchAndFamily & PitchBits) == FixedPitch
        || (panoseText && panose[3] == 9))
        return TxFonts::Monospaced;
    // Some writers call every font a roman one.
    if (name().contains(QLatin1String("Sans"), Qt::CaseInsensitive))
        return TxFonts::AnyKind;
    const bool serif = (pitchAndFamily & FamilyBits) == Roman || (panoseText && panose[1] >= 2 && panose[1] <= 10);
    return serif ? TxFonts::Serif : TxFonts::AnyKind;
}

QString KFontTable::renderFamily(int index, int style)
{
    if (index < 0 || index >= m_entries.size())
        return QString();
    // Fonts were installed or removed since the last lookup, so earlier answers may name a family
    // that is gone or miss a better one.
    if (m_generation != TxFonts::generation()) {
        m_generation = TxFonts::generation();
        m_rendered.fill({});
    }
    // Empty means not looked up, so a lookup that finds nothing is repeated next time. The mask
    // keeps the style within the four places.
    if (const QString &known = m_rendered.at(index)[size_t(style & 3)]; !known.isEmpty())
        return known;

    const TxEmbeddedFonts::Use own(m_brought); // while something is pasted, too
    TxFontFamilyName named;
    GetAtForStyle(index, style, &named);
    const QString name = named.name();
    const QString brought = broughtFamily(m_entries.at(index).name(), style);
    QString family = TxFonts::installedFamily(name);
    // A brought font beats an installed one of the same name, as the document was written with its
    // letters.
    if (family.isEmpty() || !brought.isEmpty())
        family = brought;
    // Set before substitutes are tried, so it stays true when one of them is found.
    m_entries[index].substituted = family.isEmpty();
    if (family.isEmpty()) {
        // The program's own choice comes first, and may add entries to the table.
        TxFontFamilyNameEx entry = m_entries.at(index);
        const bool chosen = entry.alternate >= 0 || findAlternateFont(&entry);
        // Written back by index: the search worked on a copy because adding entries can move the
        // vector's contents.
        m_entries[index].alternate = entry.alternate;
        // Only one step is followed: the alternate's own name must be installed, and its alternate
        // is not asked. This also rules out endless circles.
        if (chosen && entry.alternate != index && entry.alternate >= 0 && entry.alternate < m_entries.size())
            family = TxFonts::installedFamily(m_entries.at(entry.alternate).name());
        if (family.isEmpty())
            family = TxFonts::substitute(name, TxFonts::Kind(named.kind()));
    }
    return m_rendered[index][size_t(style & 3)] = family;
}

void KFontTable::_LoadPrivateFont(const WCHAR *) { }

int KFontTable::_GetSysFamily(const WCHAR *name, WCHAR *family, void *signature, uint8_t *panose)
{
    return KFT_GetSysFamily(name, family, signature, panose);
}

// ------------------------------------------------------------------------------------------------- installed fonts

int KFT_GetSysFamily(const WCHAR *name, WCHAR *family, void *, uint8_t *)
{
    const QString found = TxFonts::installedFamily(toQString(name));
    if (found.isEmpty())
        return 0;
    if (family)
        copyText(family, 256, found);
    return 1;
}

int KFT_GetMathFont(WCHAR *name)
{
    // The order is the preference, and the first installed font ends the search.
    for (const char *font : { "Cambria Math", "Latin Modern Math", "TeX Gyre Termes Math", "TeX Gyre Pagella Math",
             "TeX Gyre Bonum Math", "TeX Gyre Schola Math", "STIX Two Math", "STIX Math", "DejaVu Math TeX Gyre" }) {
        const QString found = TxFonts::installedFamily(QString::fromLatin1(font));
        if (!found.isEmpty()) {
            copyText(name, 256, found);
            return 1;
        }
    }
    return 0;
}

int KFT_GetFace(const WCHAR *name, int style, KFTFace *face)
{
    const QString family = TxFonts::installedFamily(toQString(name));
    if (family.isEmpty() || !face)
        return 0;
    QFont font(family);
    font.setPixelSize(1000);
    font.setBold(style & 1);
    font.setItalic(style & 2);
    auto raw = std::make_shared<QRawFont>(QRawFont::fromFont(font));
    if (!raw->isValid())
        return 0;
    face->unitsPerEm = int(raw->unitsPerEm());
    // Read from the face that was loaded, not from the style asked for, so a bold request answered
    // by a regular face leaves the bit clear.
    face->styleFlags = raw->weight() >= QFont::DemiBold;
    face->font = std::move(raw);
    return 1;
}

void KFT_ReleaseFace(KFTFace *face)
{
    if (face)
        face->font.reset();
}

int _zav_KFT_GetFace(const WCHAR *name, int style, KFTFace *face)
{
    return KFT_GetFace(name, style, face);
}

void _zav_KFT_ReleaseFace(KFTFace *face)
{
    KFT_ReleaseFace(face);
}

// One of the three is enough, so a Korean font without Chinese characters counts. A face that
// holds no font gives 0.
int _zav_KFT_Is_CJKFont(const KFTFace &face)
{
    // A character of each of the three writings.
    return face.font && (face.font->supportsCharacter(0x4E00u) || face.font->supportsCharacter(0x3042u) || face.font->supportsCharacter(0xAC00u));
}

// -------------------------------------------------------------------------------------------------------- theme fonts

struct ThemeFontName {
    int id;
    const char *name;
};
constexpr ThemeFontName kThemeFonts[] = { { TxThemeFont::MajorLatin, "+mj-lt" }, { TxThemeFont::MajorComplex, "+mj-cs" },
    { TxThemeFont::MajorAsian, "+mj-ea" }, { TxThemeFont::MinorLatin, "+mn-lt" }, { TxThemeFont::MinorComplex, "+mn-cs" },
    { TxThemeFont::MinorAsian, "+mn-ea" } };

QString TxThemeFont::name(int id)
{
    for (const ThemeFontName &font : kThemeFonts) {
        if (font.id == id)
            return QString::fromLatin1(font.name);
    }
    return QString();
}

HRESULT __TxParseSchemeName(const QString &name, int *id)
{
    for (const ThemeFontName &font : kThemeFonts) {
        // The case must match; on failure the id stays untouched.
        if (name == QLatin1String(font.name)) {
            *id = font.id;
            return S_OK;
        }
    }
    return E_INVALIDARG;
}

/// Key of a language in the theme's list of further fonts.
QString _TxMatchLanguageScript(int language)
{
    // The low ten bits are the language without its region: 0x411 gives 0x11, Japanese. Chinese
    // needs the whole id, as the region decides the script: 0x404 gives "Hant", 0x804 "Hans".
    switch (language & 0x3FF) {
    case 0x04: return language == 0x404 || language == 0xC04 || language == 0x1404 ? QStringLiteral("Hant") : QStringLiteral("Hans");
    case 0x11: return QStringLiteral("Jpan");
    case 0x12: return QStringLiteral("Hang");
    case 0x01: return QStringLiteral("Arab");
    case 0x0D: return QStringLiteral("Hebr");
    case 0x1E: return QStringLiteral("Thai");
    case 0x39: return QStringLiteral("Deva");
    default: return QString();
    }
}

int _TxFontFamilyParse(int id, drawing::IThemeAgent *theme, IKFontTable *table, int language)
{
    return _TxFontFamilyParse(id, theme ? theme->fontScheme() : nullptr, table, language);
}

int _TxFontFamilyParse(int id, const drawing::ThemeFontScheme *scheme, IKFontTable *table, int language)
{
    if (!TxThemeFont::isReference(id))
        return id;
    if (!scheme || !table)
        return -1;
    const TxEmbeddedFonts::Use own(KFontTable::broughtTo(table)); // a theme names fonts as its document does
    // The high half picks the collection and the low half the script: 0x10003 is major and East
    // Asian, 0x20001 minor and Latin.
    const drawing::FontCollection &fonts = id >> 16 == 1 ? scheme->majorFont() : scheme->minorFont();
    const int script = id & 0xFFFF;
    const drawing::FontCollection::Font &font = script == 1 ? fonts.latinFont()
        : script == 2                                       ? fonts.complexScriptFont()
                                                            : fonts.eastAsianFont();
    QString name = font.typeface;
    // Themes often leave these two scripts empty and list fonts by script instead: with language
    // 0x411 the one under "Jpan" is taken. Latin has no such second source and ends in -1.
    if (name.isEmpty() && script != 1)
        name = fonts.typefaceFor(_TxMatchLanguageScript(language));
    int index = -1;
    return !name.isEmpty() && SUCCEEDED(table->Add(TxFontFamilyName(name, uint8_t(font.charset)), &index)) ? index : -1;
}

bool addThemeFonts(drawing::ThemeBaseStyles *styles, IKFontTable *table)
{
    using drawing::FontCollection;
    const drawing::ThemeFontScheme *scheme = styles ? styles->fontScheme() : nullptr;
    auto *own = dynamic_cast<KFontTable *>(table);
    if (!scheme || !own)
        return false;
    const auto named = [own](const FontCollection &old) {
        FontCollection fonts;
        const auto add = [&](FontCollection::Font font, void (FontCollection::*set)(const FontCollection::Font &)) {
            // Add comes first because it also borrows the font. nameHere then recognises the
            // borrowed one by its looks and gives the name that the entry got.
            own->Add(TxFontFamilyName(font.typeface, uint8_t(font.charset)), nullptr);
            font.typeface = own->nameHere(font.typeface);
            (fonts.*set)(font);
        };
        add(old.latinFont(), &FontCollection::setLatinFont);
        add(old.eastAsianFont(), &FontCollection::setEastAsianFont);
        add(old.complexScriptFont(), &FontCollection::setComplexScriptFont);
        // These are only renamed; _TxFontFamilyParse makes an entry when a language calls for one.
        for (const FontCollection::Supplemental &font : old.supplementalFonts())
            fonts.addSupplementalFont(font.script, own->nameHere(font.typeface));
        return fonts;
    };
    const FontCollection major = named(scheme->majorFont()), minor = named(scheme->minorFont());
    // Usually no name had to change, and the caller then keeps its scheme.
    if (major == scheme->majorFont() && minor == scheme->minorFont())
        return false;
    auto changed = std::make_unique<drawing::ThemeFontScheme>(*scheme);
    changed->setMajorFont(major);
    changed->setMinorFont(minor);
    styles->setFontScheme(changed.release());
    return true;
}

void addThemeFonts(ITheme *theme, IKFontTable *table)
{
    // Works on a copy, which is dropped unless a name changed; otherwise the theme takes it over.
    auto styles = theme->baseStyles() ? std::make_unique<drawing::ThemeBaseStyles>(*theme->baseStyles()) : nullptr;
    if (addThemeFonts(styles.get(), table))
        theme->setBaseStyles(styles.release());
}

bool __IsCjk(int language)
{
    // Compares whole ids, so a bare language without region, such as 0x04, is not recognised.
    switch (language) {
    case 0x404: case 0x804: case 0xC04: case 0x1004: case 0x1404: case 0x411: case 0x412: return true;
    default: return false;
    }
}

int translatedFont(int id, IKFontTable *from, IKFontTable *to)
{
    // Has to be in use while the other table adds the name, since that is how its Add sees whose
    // font is meant and can take it over.
    const TxEmbeddedFonts::Use brought(KFontTable::broughtTo(from));
    TxFontFamilyName family;
    int translated = id;
    const bool isTaken = id >= 0 && !TxThemeFont::isReference(id) && SUCCEEDED(from->GetAt(id, &family));
    // Theme references, negative ids, unknown indexes and failed additions all come back
    // unchanged, so an id that could not be translated still counts as one of the old table.
    return isTaken && SUCCEEDED(to->Add(family, &translated)) ? translated : id;
}
