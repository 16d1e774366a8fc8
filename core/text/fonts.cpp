#include "core/text/fonts.h"

#include "core/text/embedded_fonts.h"
#include "core/text/lent_letters.h"

#include "core/runtime/at_exit.h"
#include "core/text/font_substitutes.h"

#include <QFontDatabase>
#include <QFontMetrics>
#include <QHash>
#include <QMap>
#include <QPainterPath>
#include <QPolygonF>
#include <QRawFont>
#include <QSet>
#include <QtEndian>
#include <QVector>
#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <memory>
#include <mutex>
#include <tuple>
#include <utility>

namespace TxFonts {

// ----------------------------------------------------------------------------------------------------------- scripts

namespace {
struct ScriptRange {
    uint32_t first;
    Script script;
};
}

// Each range goes on to the next.
constexpr ScriptRange kScripts[] = { { 0x0000, Latin }, { 0x00A7, Shared }, { 0x00A9, Latin }, { 0x00B0, Shared },
    { 0x00B2, Latin }, { 0x00B7, Shared }, { 0x00B8, Latin }, { 0x0300, Shared }, { 0x0370, Latin }, { 0x0590, Complex },
    { 0x10A0, Latin }, { 0x1100, Asian }, { 0x1200, Latin }, { 0x1700, Complex }, { 0x18B0, Latin }, { 0x1900, Complex },
    { 0x1AB0, Shared }, { 0x1B00, Complex }, { 0x1C80, Latin }, { 0x1CD0, Complex }, { 0x1D00, Latin }, { 0x2000, Shared },
    { 0x20A0, Latin }, { 0x2190, Shared }, { 0x2C00, Latin }, { 0x2E00, Shared }, { 0x2E80, Asian }, { 0xA4D0, Latin },
    { 0xA800, Complex }, { 0xA960, Asian }, { 0xA980, Complex }, { 0xAB30, Latin }, { 0xAC00, Asian }, { 0xD800, Latin },
    { 0xF020, Symbol }, { 0xF100, Latin }, { 0xF900, Asian }, { 0xFB00, Latin }, { 0xFB1D, Complex }, { 0xFE00, Shared },
    { 0xFE10, Asian }, { 0xFE20, Shared }, { 0xFE30, Asian }, { 0xFE70, Complex }, { 0xFEFF, Shared }, { 0xFF00, Asian },
    { 0xFFF0, Shared }, { 0x10000, Latin }, { 0x10800, Complex }, { 0x16FE0, Asian }, { 0x1BC00, Latin },
    { 0x1F000, Emoji }, { 0x1FB00, Latin }, { 0x20000, Asian }, { 0xE0000, Shared } };

/// Characters of the basic plane that are shown in colour without being asked.
static bool isColourPicture(uint32_t c)
{
    static constexpr uint16_t pictures[] = { 0x231A, 0x231B, 0x23E9, 0x23EA, 0x23EB, 0x23EC, 0x23F0, 0x23F3, 0x25FD,
        0x25FE, 0x2614, 0x2615, 0x2648, 0x2649, 0x264A, 0x264B, 0x264C, 0x264D, 0x264E, 0x264F, 0x2650, 0x2651, 0x2652,
        0x2653, 0x267F, 0x2693, 0x26A1, 0x26AA, 0x26AB, 0x26BD, 0x26BE, 0x26C4, 0x26C5, 0x26CE, 0x26D4, 0x26EA, 0x26F2,
        0x26F3, 0x26F5, 0x26FA, 0x26FD, 0x2705, 0x270A, 0x270B, 0x2728, 0x274C, 0x274E, 0x2753, 0x2754, 0x2755, 0x2757,
        0x2795, 0x2796, 0x2797, 0x27B0, 0x27BF, 0x2B1B, 0x2B1C, 0x2B50, 0x2B55 };
    return c >= 0x231A && c <= 0x2B55 && std::binary_search(std::begin(pictures), std::end(pictures), uint16_t(c));
}

Script scriptOf(uint32_t character)
{
    if (character < 0xA7)
        return Latin;
    if (isColourPicture(character))
        return Emoji;
    const auto *behind = std::upper_bound(std::begin(kScripts), std::end(kScripts), character,
        [](uint32_t c, const ScriptRange &range) { return c < range.first; });
    return behind[-1].script;
}

// ---------------------------------------------------------------------------------------------------------- families

namespace {

/// The weights of plain and bold letters, as a family has them: asked for others, the toolkit takes bold ones for plain, or
/// draws bold ones bolder still.
struct Cut {
    QString family;
    int weight = QFont::Normal, boldWeight = QFont::Bold;
};

struct Installed {
    QStringList families;
    QHash<QString, QString> byName; ///< lower case
    QHash<QString, Cut> cuts; ///< of names that ask for another weight than the toolkit would choose
    QHash<QString, QStringList> substitutes;
    QSet<QString> twins; ///< names whose substitutes have the same widths

    Installed()
    {
        for (const QString &family : QFontDatabase().families()) {
            if (TxEmbeddedFonts::isOfDocument(family))
                addCuts(family);
            else
                families += TxFonts::withoutVendor(family);
        }
        families.removeDuplicates();
        for (const QString &family : qAsConst(families))
            byName.insert(family.toCaseFolded(), family);
        for (const QString &family : qAsConst(families))
            addCuts(family);
        const QStringList lines = QString::fromUtf8(kFontSubstitutes).split(QLatin1Char('\n'), Qt::SkipEmptyParts);
        for (const QString &line : lines) {
            const bool same = line.contains(QLatin1String(" = "));
            const QStringList sides = line.split(same ? QStringLiteral(" = ") : QStringLiteral(" | "));
            const QStringList names = sides.value(0).split(QStringLiteral(", "));
            for (const QString &name : names) {
                substitutes.insert(name.toCaseFolded(), sides.value(1).split(QStringLiteral(", ")));
                if (same)
                    twins.insert(name.toCaseFolded());
            }
        }
    }

private:
    /// Presentations name thin letters as a family of their own, "DejaVu Sans Light", which systems list as a style only.
    void addCuts(const QString &family)
    {
        const QFontDatabase fonts;
        QMap<int, QString> styles;
        for (const QString &style : fonts.styles(family)) {
            if (!fonts.italic(family, style))
                styles.insert(fonts.weight(family, style), style);
        }
        if (styles.isEmpty())
            return;
        const auto heavier = styles.upperBound(QFont::Medium), bold = styles.lowerBound(QFont::Bold);
        // Of letters hardly heavier than normal the toolkit finds the right ones itself, and some files say such a weight beside others.
        const int plain = heavier == styles.begin() ? int(QFont::Normal) : qMin(int(QFont::Normal), std::prev(heavier).key());
        const int boldWeight = heavier == styles.end() || bold != styles.end() ? int(QFont::Bold) : styles.lastKey();
        if (plain != QFont::Normal || boldWeight != QFont::Bold)
            cuts.insert(family, { family, plain, boldWeight });
        for (auto style = styles.begin(); style != styles.end() && style.key() < QFont::Normal && !TxEmbeddedFonts::isOfDocument(family); ++style) {
            for (const QString &word : { style.value(), QStringLiteral("Light") }) {
                const QString name = family + QLatin1Char(' ') + word, folded = name.toCaseFolded();
                if (byName.contains(folded) && !cuts.contains(name))
                    continue; // installed under that name
                byName.insert(folded, name);
                cuts.insert(name, { family, style.key(), boldWeight });
            }
        }
    }
};

// Any thread asks: workers draw vector pictures, and read texts. What the toolkit finds for one ends with it, so each has faces of its own.
std::mutex s_lock;
std::shared_ptr<const Installed> s_installed;
std::atomic<int> s_generation { 0 };

std::shared_ptr<const Installed> installed()
{
    thread_local std::shared_ptr<const Installed> own;
    thread_local int ownGeneration = -1;
    if (ownGeneration != s_generation) {
        const std::lock_guard<std::mutex> guard(s_lock);
        if (!s_installed)
            s_installed = std::make_shared<const Installed>();
        own = s_installed;
        ownGeneration = s_generation;
    }
    return own;
}

}

void refresh()
{
    const std::lock_guard<std::mutex> guard(s_lock);
    s_installed.reset();
    ++s_generation;
}

int generation()
{
    return s_generation;
}

QString withoutVendor(const QString &family)
{
    const QString name = TxEmbeddedFonts::nameInDocument(family);
    return name.isEmpty() ? family.section(QLatin1String(" ["), 0, 0) : name;
}

const QStringList &families()
{
    return installed()->families;
}

/// Whatever a document brought: for what serves all texts.
static bool isOnMachine(const QString &name) { return installed()->byName.contains(name.toCaseFolded()); }

QString installedFamily(const QString &name)
{
    const QString found = installed()->byName.value(name.toCaseFolded());
    return found.isEmpty() ? TxEmbeddedFonts::familyInUse(name) : found;
}

bool isHeavy(const QString &name)
{
    static const char *const words[] = { "black", "heavy", "bold", "demi", "impact" };
    const QString lower = name.toLower();
    return std::any_of(std::begin(words), std::end(words), [&](const char *w) { return lower.contains(QLatin1String(w)); });
}

static bool isCalledMonospaced(const QString &name)
{
    static const char *const words[] = { "mono", "courier", "code", "console", "typewriter" };
    return std::any_of(std::begin(words), std::end(words), [&](const char *w) { return name.contains(QLatin1String(w), Qt::CaseInsensitive); });
}

bool isMonospaced(const QString &name)
{
    const QStringList alike = installed()->substitutes.value(name.toCaseFolded()); // the same on every computer
    return isCalledMonospaced(alike.isEmpty() ? name : alike.first());
}

/// The family that a name without its last word says: "Open Sans" for "Open Sans Semibold". Empty when that is another
/// kind of font, as for "Noto Sans Mono".
static QString stemOf(const QString &name)
{
    const QString stem = name.left(std::max(0, name.lastIndexOf(QLatin1Char(' '))));
    return isCalledMonospaced(name) && !isCalledMonospaced(stem) ? QString() : stem;
}

/// For names that no list knows, their words tell the kind.
static QStringList byWords(const QString &name)
{
    const QString lower = name.toLower();
    auto has = [&](const char *word) { return lower.contains(QLatin1String(word)); };
    if (isCalledMonospaced(name))
        return { QStringLiteral("Liberation Mono"), QStringLiteral("DejaVu Sans Mono") };
    if (has("narrow") || has("condensed") || has("compressed"))
        return { QStringLiteral("Liberation Sans Narrow") };
    if ((has("serif") && !has("sans")) || has("times") || has("roman") || has("garamond") || has("antiqua")
        || has("caslon") || has("baskerville") || has("didot") || has("bodoni") || has("minion"))
        return { QStringLiteral("Liberation Serif") };
    // Chinese names tell by one character that strokes end like those of a brush.
    if (std::any_of(name.begin(), name.end(), [](QChar c) { return QStringLiteral("宋仿楷隶魏").contains(c); }))
        return { QStringLiteral("Noto Serif CJK SC"), QStringLiteral("Noto Sans CJK SC") };
    for (const QChar c : name) {
        if (c.script() == QChar::Script_Hiragana || c.script() == QChar::Script_Katakana)
            return { QStringLiteral("Noto Sans CJK JP") };
        if (c.script() == QChar::Script_Hangul)
            return { QStringLiteral("Noto Sans CJK KR") };
        if (c.script() == QChar::Script_Han)
            return { QStringLiteral("Noto Sans CJK SC") };
    }
    return {};
}

bool isMissing(const QString &name)
{
    const std::shared_ptr<const Installed> fonts = installed();
    // "Open Sans Semibold" is there when "Open Sans" is.
    for (QString stem = name.toCaseFolded(); !stem.isEmpty(); stem = stemOf(stem)) {
        if (fonts->byName.contains(stem))
            return false;
    }
    const QStringList others = fonts->substitutes.value(name.toCaseFolded());
    return !isSymbolFont(name) && !(fonts->twins.contains(name.toCaseFolded()) && std::any_of(others.begin(), others.end(), isOnMachine));
}

QString substitute(const QString &name, Kind kind)
{
    const std::shared_ptr<const Installed> fonts = installed();
    QStringList candidates = fonts->substitutes.value(name.toCaseFolded());
    // "Open Sans Semibold" is the heavier cut of a family that may be there.
    for (QString stem = stemOf(name); !stem.isEmpty(); stem = stemOf(stem)) {
        candidates += stem;
        candidates += fonts->substitutes.value(stem.toCaseFolded());
    }
    candidates += byWords(name);
    if (kind != AnyKind)
        candidates += kind == Serif ? QStringLiteral("Liberation Serif") : QStringLiteral("Liberation Mono");
    candidates += { QStringLiteral("Liberation Sans"), QStringLiteral("DejaVu Sans") };
    for (const QString &candidate : qAsConst(candidates)) {
        if (isOnMachine(candidate))
            return installedFamily(candidate);
    }
    return fonts->families.isEmpty() ? QStringLiteral("sans-serif") : fonts->families.first();
}

// ------------------------------------------------------------------------------------------------------------- faces

static QFont made(const QString &family, int size, bool bold, bool italic)
{
    const Cut cut = installed()->cuts.value(family, { family });
    QFont font(cut.family);
    font.setPixelSize(size);
    font.setWeight(bold ? cut.boldWeight : cut.weight);
    font.setItalic(italic);
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setStyleStrategy(QFont::StyleStrategy(QFont::PreferAntialias | QFont::PreferOutline));
    return font;
}

QFont font(const QString &family, double size, bool bold, bool italic)
{
    // The toolkit soon forgets fonts that nobody holds, and takes a millisecond to find one again.
    constexpr size_t Most = 1000;
    using Key = std::tuple<QString, int, bool, bool>;
    thread_local std::map<Key, QFont> kept;
    thread_local int keptGeneration = -1;
    if (keptGeneration == -1)
        KAtExit::registerBeforeExit([] { kept.clear(); });
    if (const int now = s_generation; std::exchange(keptGeneration, now) != now || kept.size() >= Most)
        kept.clear();
    const Key key(family, qMax(1, qRound(size)), bold, italic);
    const auto [found, isNew] = kept.try_emplace(key);
    if (isNew) {
        found->second = made(family, std::get<1>(key), bold, italic);
        QFontMetrics(found->second).ascent(); // which finds it
    }
    return found->second;
}

namespace {
struct Face {
    QRawFont font;
    QHash<uint32_t, bool> drawn {}; ///< by character, as far as somebody asked
    double letterWidth = 0; ///< 0: nobody asked
};
}

static Face &faceOf(const QString &family, bool bold, bool italic)
{
    thread_local QHash<QString, Face> faces;
    if (faces.isEmpty())
        KAtExit::registerBeforeExit([] { faces.clear(); });
    const QString key = family + QLatin1Char(bold ? 'b' : ' ') + QLatin1Char(italic ? 'i' : ' ');
    auto found = faces.find(key);
    if (found == faces.end())
        found = faces.insert(key, { QRawFont::fromFont(font(family, 1000, bold, italic)) });
    return *found;
}

static const QRawFont &rawFont(const QString &family, bool bold = false, bool italic = false)
{
    return faceOf(family, bold, italic).font;
}

/// Of running text, for a size of 1.
static double letterWidth(const QString &family, bool bold)
{
    static const QString usual = QStringLiteral("                  eeeeeeeeeetttttttaaaaaaaoooooonnnnnniiiiiisssssrrrrrhhhhhllllddddcccuuummffppggwwyybvk,.TSA");
    double &width = faceOf(family, bold, false).letterWidth;
    if (width == 0) {
        const QRawFont &font = rawFont(family, bold);
        for (const QPointF &advance : font.advancesForGlyphIndexes(font.glyphIndexesForString(usual)))
            width += advance.x() / usual.size() / font.pixelSize();
    }
    return width;
}

const TxFontFit *fitOf(const QString &missing)
{
    thread_local QHash<QString, TxFontFit> known;
    thread_local int knownGeneration = -1;
    if (const int now = s_generation; std::exchange(knownGeneration, now) != now)
        known.clear();
    auto found = known.find(missing);
    if (found == known.end()) {
        found = known.insert(missing, {});
        // "Roboto Light" takes about the room of "Roboto", "Roboto Mono" has a substitute of its own.
        for (QString stem = missing; !stem.isEmpty(); stem = stemOf(stem)) {
            const auto *room = std::find_if(std::begin(kFontRooms), std::end(kFontRooms),
                [&](const NamedRoom &each) { return !stem.compare(QLatin1String(each.name), Qt::CaseInsensitive); });
            if (room != std::end(kFontRooms) && !isOnMachine(stem)) {
                const QString family = substitute(missing);
                const auto spacing = [&](double width, bool bold) { return width > 0 ? width - letterWidth(family, bold) : 0; };
                *found = { room->ascent, room->descent, spacing(room->width, false), spacing(room->boldWidth, true) };
            }
            if (found->ascent > 0 || isOnMachine(stem) || installed()->substitutes.contains(stem.toCaseFolded()))
                break;
        }
    }
    return found->ascent > 0 ? &*found : nullptr;
}

bool hasPictures(const QRawFont &font)
{
    thread_local QHash<QString, bool> known;
    const QString family = font.familyName();
    if (!known.contains(family))
        known.insert(family, !font.fontTable("CBLC").isEmpty() || !font.fontTable("COLR").isEmpty());
    return known.value(family);
}

/// Some fonts have signs that lack their accent, their letter or all ink, and indices that stand as high as exponents.
static bool isDrawn(const QRawFont &font, uint32_t character)
{
    struct Ink {
        QRectF box;
        int strokes;
        double area;
    };
    const auto ink = [&](const QString &sign) {
        const QPainterPath path = font.pathForGlyph(font.glyphIndexesForString(sign).value(0));
        const QPolygonF outline = path.toFillPolygon();
        double area = 0;
        for (int i = 1; i < outline.size(); ++i)
            area += (outline[i - 1].x() * outline[i].y() - outline[i].x() * outline[i - 1].y()) / 2;
        return Ink { path.boundingRect(), path.elementCount(), std::abs(area) };
    };
    const QString sign = QString::fromUcs4(&character, 1);
    const Ink own = ink(sign);
    const double hair = font.pixelSize() / 200;
    if (own.strokes > 0 && own.area < hair * own.box.height())
        return false;
    // Arrows with a tiny head look like dashes.
    constexpr uint32_t FirstArrow = 0x2190, LastStraight = 0x2195;
    if (character >= FirstArrow && character <= LastStraight && std::min(own.box.width(), own.box.height()) < 40 * hair)
        return false;
    const QChar::Decomposition kind = QChar::decompositionTag(character);
    if (kind == QChar::Sub || kind == QChar::Super) {
        const QString base = QChar::decomposition(character);
        const double lower = own.box.center().y() - ink(base).box.center().y();
        return own.strokes == 0 || base.size() != 1 || !font.supportsCharacter(base.at(0)) || (kind == QChar::Sub) == (lower > 0);
    }
    const QString parts = kind == QChar::Canonical ? sign.normalized(QString::NormalizationForm_D) : QString();
    for (int i = 1; i < parts.size(); ++i) {
        QString rest = QString(parts).remove(i, 1).normalized(QString::NormalizationForm_C);
        rest.replace(QLatin1Char('i'), QChar(0x131)).replace(QLatin1Char('j'), QChar(0x237)); // accents take the place of dots
        if (rest.size() != 1 || !font.supportsCharacter(rest.at(0)))
            continue;
        const Ink less = ink(rest);
        const bool lacksAccent = own.strokes <= less.strokes && less.box.adjusted(-hair, -hair, hair, hair).contains(own.box);
        const bool lacksLetter = own.box.bottom() < less.box.bottom() - 10 * hair || own.box.width() < 0.9 * less.box.width();
        if (lacksAccent || lacksLetter)
            return false;
    }
    return true;
}

bool hasCharacter(const QString &family, uint32_t character, bool bold, bool italic)
{
    // The accents of this font stand beside their letters, and one above instead of below. It has whole letters with the usual ones.
    const bool isAccent = character >= 0x300 && character <= 0x36F;
    Face &face = faceOf(family, bold, italic);
    if ((isAccent && family == QLatin1String("Carlito")) || !face.font.supportsCharacter(character))
        return false;
    const bool isComposed = (character >= 0x100 && character < 0x590) || (character >= 0x1D00 && character < 0x2C00);
    if (!isComposed || isAccent || hasPictures(face.font)) // the toolkit draws no more of these once it was asked for an outline
        return true;
    auto found = face.drawn.find(character);
    if (found == face.drawn.end())
        found = face.drawn.insert(character, isDrawn(face.font, character));
    return *found;
}

/// Scripts such as Thai have fonts of their own.
static QString familyOfScript(uint32_t character, const QString &otherwise)
{
    static constexpr struct {
        QChar::Script script;
        QFontDatabase::WritingSystem system;
    } systems[] = { { QChar::Script_Thai, QFontDatabase::Thai }, { QChar::Script_Devanagari, QFontDatabase::Devanagari },
        { QChar::Script_Arabic, QFontDatabase::Arabic }, { QChar::Script_Hebrew, QFontDatabase::Hebrew },
        { QChar::Script_Bengali, QFontDatabase::Bengali }, { QChar::Script_Gurmukhi, QFontDatabase::Gurmukhi },
        { QChar::Script_Gujarati, QFontDatabase::Gujarati }, { QChar::Script_Oriya, QFontDatabase::Oriya },
        { QChar::Script_Tamil, QFontDatabase::Tamil }, { QChar::Script_Telugu, QFontDatabase::Telugu },
        { QChar::Script_Kannada, QFontDatabase::Kannada }, { QChar::Script_Malayalam, QFontDatabase::Malayalam },
        { QChar::Script_Sinhala, QFontDatabase::Sinhala }, { QChar::Script_Lao, QFontDatabase::Lao },
        { QChar::Script_Tibetan, QFontDatabase::Tibetan }, { QChar::Script_Myanmar, QFontDatabase::Myanmar },
        { QChar::Script_Georgian, QFontDatabase::Georgian }, { QChar::Script_Khmer, QFontDatabase::Khmer },
        { QChar::Script_Armenian, QFontDatabase::Armenian }, { QChar::Script_Syriac, QFontDatabase::Syriac } };
    for (const auto &entry : systems) {
        if (entry.script != QChar::script(character))
            continue;
        QString answer;
        const QStringList families = QFontDatabase().families(entry.system);
        for (const QString &family : families) {
            // One plain face serves all: those for running text in preference to display and serif cuts.
            if (!TxEmbeddedFonts::isOfDocument(family) && hasCharacter(family, character)
                && (answer.isEmpty() || (family.startsWith(QLatin1String("Noto Sans")) && family.size() < answer.size())))
                answer = family;
        }
        return answer.isEmpty() ? otherwise : answer;
    }
    return otherwise;
}

/// Has signs such as Roman numbers.
static const QString RareSerifs = QStringLiteral("DejaVu Serif");

QString letterLender(const QString &family)
{
    thread_local QHash<QString, QString> known;
    QString &answer = known[family];
    if (!answer.isEmpty())
        return answer;
    constexpr int Panose = 32, Serifs = 1, Proportion = 3; // bytes of the table that tells the kind of a face
    const QByteArray os2 = rawFont(family).fontTable("OS/2");
    const auto kind = [&](int at) { return os2.size() > Panose + at ? os2.at(Panose + at) : 0; };
    const bool isMonospaced = kind(Proportion) == 9, isSerif = kind(Serifs) >= 2 && kind(Serifs) <= 10;
    const QString lender = isMonospaced ? QStringLiteral("DejaVu Sans Mono") : isSerif ? QStringLiteral("Noto Serif") : QStringLiteral("Noto Sans");
    answer = isOnMachine(lender) ? lender : family;
    return answer;
}

/// Who has the signs of East Asia as that language writes them.
static QString asianLender(int language)
{
    static constexpr std::pair<int, const char *> lenders[] = { { 0x411, "Noto Sans CJK JP" }, { 0x412, "Noto Sans CJK KR" },
        { 0x404, "Noto Sans CJK TC" }, { 0xC04, "Noto Sans CJK HK" }, { 0x1404, "Noto Sans CJK HK" } };
    const auto *found = std::find_if(std::begin(lenders), std::end(lenders), [language](const auto &each) { return each.first == language; });
    const QString name = QLatin1String(found == std::end(lenders) ? "Noto Sans CJK SC" : found->second);
    return isOnMachine(name) ? name : QStringLiteral("Noto Sans CJK JP");
}

QString familyFor(uint32_t character, const QString &first, int language, bool bold, bool italic)
{
    if (hasCharacter(first, character, bold, italic))
        return first;
    // Of an installed font that lacks a cut, a document may have some letters in it.
    const QString installed = TxEmbeddedFonts::isOfDocument(first) ? installedFamily(TxEmbeddedFonts::nameInDocument(first)) : QString();
    if (!installed.isEmpty() && installed != first && hasCharacter(installed, character, bold, italic))
        return installed;
    constexpr uint32_t FirstArrow = 0x2190, OneDot = 0x2024, TwoDots = 0x2025; // lenders have these dots above the line
    const bool isLigature = character >= 0xFB00 && character <= 0xFB06; // copied from books
    if ((character < FirstArrow || isLigature) && character != OneDot && character != TwoDots && scriptOf(character) != Complex) {
        const QString lender = letterLender(first);
        if (hasCharacter(lender, character, bold, italic))
            return lender;
        if (lender == QLatin1String("Noto Serif") && isOnMachine(RareSerifs) && hasCharacter(RareSerifs, character, bold, italic))
            return RareSerifs;
    }
    thread_local QHash<uint64_t, QString> known;
    QString &answer = known[uint64_t(language) << 32 | character];
    if (answer.isEmpty()) {
        // The usual fonts have Arabic letters of the narrow kind that books have, too.
        const QString others[] = { QStringLiteral("Noto Naskh Arabic"), QStringLiteral("DejaVu Sans"), asianLender(language),
            QStringLiteral("Noto Sans Symbols2"), QStringLiteral("Noto Sans Symbols"), QStringLiteral("Standard Symbols PS"), QStringLiteral("Noto Color Emoji") };
        const bool isArabic = QChar::script(character) == QChar::Script_Arabic || (character >= 0x600 && character < 0x700);
        answer = first;
        for (const QString &family : others) {
            if (&family == others && !isArabic)
                continue; // its hyphens lie on the line
            if (isOnMachine(family) && hasCharacter(family, character)) {
                answer = family;
                break;
            }
        }
        if (answer == first)
            answer = familyOfScript(character, first);
    }
    // Documents bring letters that a machine may lack.
    const QString lender = TxEmbeddedFonts::inUse() && !hasCharacter(answer, character) ? TxEmbeddedFonts::lenderInUse(character, bold, italic) : QString();
    return lender.isEmpty() ? answer : lender;
}

double lentSize(const QString &family, const QString &own, bool bold)
{
    if (family != own && (family == letterLender(own) || family == RareSerifs))
        return letterWidth(own, bold) / qMax(letterWidth(family, bold), 0.1);
    // Bold words are no longer than others in the usual fonts.
    static const QString naskh = QStringLiteral("Noto Naskh Arabic");
    const bool isNaskh = family == naskh || family.startsWith(naskh + QLatin1String(" (")); // as the second document that brings it has it
    return isNaskh ? (bold ? 0.857 : 0.9) : 1;
}

/// Lines are as high as other systems make them: by the clipping heights of the face.
static TxFontMetrics readMetrics(const QRawFont &font, const QString &family)
{
    TxFontMetrics metrics;
    const double em = font.pixelSize();
    const QByteArray os2 = font.fontTable("OS/2"), head = font.fontTable("head");
    if (os2.size() >= 78 && head.size() >= 20) {
        auto at = [](const QByteArray &table, int offset) { return qFromBigEndian<quint16>(table.constData() + offset); };
        const double units = qMax<int>(at(head, 18), 16);
        metrics.ascent = at(os2, 74) / units;
        metrics.descent = at(os2, 76) / units;
    } else if (em > 0) {
        metrics.ascent = font.ascent() / em;
        metrics.descent = font.descent() / em;
    }
    // Some faces clip at their tallest accent, which would set all lines far apart. Their own line height is better.
    const QByteArray lines = font.fontTable("hhea");
    if (lines.size() >= 10 && head.size() >= 20) {
        constexpr double Clear = 1.1;
        const auto at = [&](int offset) { return qFromBigEndian<qint16>(lines.constData() + offset) / double(qMax<int>(qFromBigEndian<quint16>(head.constData() + 18), 16)); };
        const double height = at(4) - at(6) + at(8), clipped = metrics.ascent + metrics.descent;
        if (height > 0.8 && clipped > height * Clear) {
            metrics.ascent *= height / clipped;
            metrics.descent *= height / clipped;
        }
    }
    // This family reserves half an em for rare marks; every line of Chinese text would grow by a fifth.
    if (family.startsWith(QLatin1String("Noto Sans CJK")) || family.startsWith(QLatin1String("Noto Serif CJK"))) {
        metrics.ascent = 0.88;
        metrics.descent = 0.12;
    }
    // It lends its letters to Arial and Times, whose lines don't grow by their own.
    if (family == QLatin1String("Noto Naskh Arabic")) {
        metrics.ascent = 0.905;
        metrics.descent = 0.212;
    }
    if (em > 0) {
        metrics.underlinePosition = font.underlinePosition() / em;
        metrics.lineThickness = qBound(0.03, font.lineThickness() / em, 0.12);
    }
    return metrics;
}

const TxFontMetrics &metrics(const QString &family, bool bold, bool italic)
{
    thread_local QHash<QString, TxFontMetrics> known;
    const QString key = family + QLatin1Char(bold ? 'b' : ' ') + QLatin1Char(italic ? 'i' : ' ');
    auto found = known.find(key);
    if (found == known.end())
        found = known.insert(key, readMetrics(rawFont(family, bold, italic), family));
    return *found;
}

// ---- Another family for a while ----

static thread_local QString s_instead;

Instead::Instead(const QString &name)
{
    const QString own = installedFamily(name);
    s_instead = own.isEmpty() ? substitute(name) : own;
}

Instead::~Instead()
{
    s_instead.clear();
}

QString familyInstead()
{
    return s_instead;
}

}
