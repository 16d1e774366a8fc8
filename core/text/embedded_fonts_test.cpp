/*
 * Checks which fonts are taken in, for whom they work and what is handed on. Most tests start from
 * the bytes of strangerFont(), change a few of them at computed places, pack the result with
 * wrapped() and then ask load() or an OfDocument about it. Fonts come back as packed bytes, which
 * fontIn() turns into something that can be measured. What load() takes stays until the program
 * ends, so tests share that state and often use a family name of their own, while an OfDocument
 * shows its fonts to others only through a Use. Tests skip themselves where a font that they need
 * isn't there.
 */
#include "core/text/embedded_fonts.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/stranger_font_for_tests.h"

#include <gtest/gtest.h>

#include <QFontMetricsF>
#include <QGlyphRun>
#include <QRawFont>
#include <QTextLayout>
#include <QtEndian>

#include <ctime>
#include <memory>

// Finds the font inside its wrapper without knowing the wrapper's layout: it tries each place
// where the four bytes that open a TrueType font occur, until the toolkit accepts one. The same
// bytes may occur earlier by chance, hence the loop. For null or empty data the result is an
// invalid font, which some tests expect.
static QRawFont fontIn(const QByteArray &saved)
{
    // The length must be given, as the literal begins with a zero byte and would otherwise count
    // as empty.
    const QByteArray start("\0\1\0\0", 4);
    QRawFont font;
    for (int at = saved.indexOf(start); at >= 0 && !font.isValid(); at = saved.indexOf(start, at + 1))
        font.loadFromData(saved.mid(at), 12, QFont::PreferDefaultHinting);
    return font;
}

// The table entry is made before the font is there and asked again after loading, so a table that
// kept its first answer would fail here.
TEST(EmbeddedFonts, serveTextsThatAskForThem)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    auto table = zbase::adoptPtr<KFontTable>(zbase::KComObject<KFontTable>::create());
    const int entry = table->indexOf("Qarlito");
    EXPECT_NE("Qarlito", table->renderFamily(entry, 0)) << "nobody has it yet";

    QString name;
    // The same font gives Unreadable or Loaded depending on the third argument of wrapped(), so
    // this is about the packing and not about the font. The next line cuts the data off after 200
    // bytes.
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(font, "Qarlito", 4)));
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(font, "Qarlito", 0).left(200)));
    EXPECT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(wrapped(font, "Qarlito", 0x10000000), &name));
    EXPECT_EQ("Qarlito", name);
    EXPECT_EQ("Qarlito", table->renderFamily(entry, 0));
    // Here the wrapper's name decides, although the font inside calls itself Qarlito. It needs
    // Carlito to be installed.
    EXPECT_EQ(TxEmbeddedFonts::Known, TxEmbeddedFonts::load(wrapped(font, "Carlito", 0)));

    // The licence in the font counts.
    QByteArray closed = font;
    // A record in the font's directory has a tag, a checksum, the table's place and its length,
    // four bytes each. So the place is at 8 after the tag, and the licence bits are at 8 within
    // that table.
    const int os2 = closed.indexOf("OS/2");
    const int table2 = int(qFromBigEndian<quint32>(closed.constData() + os2 + 8));
    qToBigEndian<quint16>(4, closed.data() + table2 + 8);
    EXPECT_EQ(TxEmbeddedFonts::NotAllowed, TxEmbeddedFonts::load(wrapped(closed, "Rarlito", 0)));
    // Asked in small letters on purpose: the case of a name must not matter.
    EXPECT_TRUE(TxEmbeddedFonts::isRefused("rarlito"));
    EXPECT_FALSE(TxEmbeddedFonts::isRefused("Qarlito"));
}

// The second character of the text, U+0E33, may be drawn as U+0E4D and U+0E32 when text is shaped.
// A part of a font that has just the characters of the text would then lack letters.
TEST(EmbeddedFonts, haveThePartsOfLettersThatAreWrittenInParts)
{
    const QByteArray saved = TxEmbeddedFonts::save("Noto Sans Thai", false, false, QStringLiteral("ทำ"));
    if (saved.isEmpty())
        GTEST_SKIP();
    const QRawFont font = fontIn(saved);
    for (const uint character : { 0xE17u, 0xE33u, 0xE4Du, 0xE32u })
        EXPECT_TRUE(font.supportsCharacter(character)) << character;
    // This letter was not asked for. Without this line, saving the whole font would pass, too.
    EXPECT_FALSE(font.supportsCharacter(0xE01u));
}

// Saved with the ordinary brackets and full stop, then asked for the forms that vertical lines
// use. These have characters of their own, which the text doesn't contain.
TEST(EmbeddedFonts, haveTheBracketsOfLinesThatRunDown)
{
    const QString name = TxFonts::installedFamily("Noto Sans CJK SC");
    const QByteArray saved = name.isEmpty() ? QByteArray() : TxEmbeddedFonts::save(name, false, false, QStringLiteral("（一）。"));
    if (saved.isEmpty())
        GTEST_SKIP();
    EXPECT_TRUE(TxEmbeddedFonts::OfDocument({ saved }).holds(name, QStringLiteral("︵一︶︒")));
}

TEST(EmbeddedFonts, changeNoOthers)
{
    QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // It says to be an installed one, in which questions and other presentations may be written, but its letters have no width.
    font.replace(QByteArray("\0Q\0a\0r\0l\0i\0t\0o", 14), QByteArray("\0C\0a\0r\0l\0i\0t\0o", 14)).replace("Qarlito", "Carlito");
    // Both names have seven letters, so the replacement moved no table and the directory still
    // holds. The numbers at 8 and 12 of this record are the place and the length of the widths,
    // which are then all set to zero. A text with a width of 0 thus betrays this font.
    const int entry = font.indexOf("hmtx");
    const auto number = [&font, entry](int at) { return int(qFromBigEndian<quint32>(font.constData() + entry + at)); };
    memset(font.data() + number(8), 0, size_t(number(12)));
    const auto width = [](const QString &family) { return QFontMetricsF(QFont(family, 77)).horizontalAdvance(QStringLiteral("iiii")); };
    // Unwrapped, so that the font's own name is what counts. The next line wraps the same bytes
    // under a free name, and they are loaded.
    EXPECT_EQ(TxEmbeddedFonts::Known, TxEmbeddedFonts::load(font));
    ASSERT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(wrapped(font, "Sarlito", 0)));
    // The installed font must still be the one that answers to Carlito, although the loaded one
    // has that name inside.
    EXPECT_LT(0, width("Carlito"));
    EXPECT_EQ("Sarlito", TxEmbeddedFonts::familyFor("Sarlito"));
    EXPECT_EQ(0, width("Sarlito"));
}

TEST(EmbeddedFonts, lendOtherTextsNoLetters)
{
    QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // It alone has this one, which might cover a question that names the file.
    constexpr uint Rare = 0x2FE5;
    // The character map lists the ends of its ranges and then their starts, both ascending. U+2E17
    // is a range of its own, so it has to be changed in both lists. U+2FE5 still lies between
    // U+2C77 and U+A717, which keeps the order.
    font.replace("\x2C\x77\x2E\x17\xA7\x1A", "\x2C\x77\x2F\xE5\xA7\x1A").replace("\x2C\x74\x2E\x17\xA7\x17", "\x2C\x74\x2F\xE5\xA7\x17");
    const TxEmbeddedFonts::OfDocument fonts({ wrapped(font, "Warlito", 0) });
    EXPECT_TRUE(QFontMetrics(QFont(fonts.familyFor("Warlito"))).inFontUcs4(Rare));
    EXPECT_FALSE(QFontMetrics(QFont("Carlito")).inFontUcs4(Rare));
    // Nobody else has the character, so the family that was asked about comes back unchanged.
    EXPECT_EQ("Carlito", TxFonts::familyFor(Rare, "Carlito"));
    // Grows in each round, to 41 and then 42, so that each question is about a font that this test
    // hasn't asked for yet.
    int size = 40;
    for (const char unit : { '\0', '\xD8' }) { // stars, and halves of letters
        // Seven units of two bytes, 14 in all like the name that they replace. With a zero byte
        // each unit is U+002A, a star; with D8 it is U+D82A, the first half of a pair without its
        // second.
        const QByteArray name = (QByteArray(1, unit) + '*').repeated(7);
        const TxEmbeddedFonts::OfDocument odd({ wrapped(QByteArray(font).replace(QByteArray("\0Q\0a\0r\0l\0i\0t\0o", 14), name), "Varlito", 0) });
        EXPECT_EQ(odd.familyFor("Varlito"), QFontInfo(QFont(odd.familyFor("Varlito"))).family()) << "it would pass for an installed one";
        EXPECT_FALSE(QFontMetrics(QFont("Carlito", ++size)).inFontUcs4(Rare)) << "when the toolkit drops a font, it takes in all others again";
    }
    // From here to the end of the test the thread has the document's fonts, so the question from
    // above gets another answer.
    const TxEmbeddedFonts::Use own(std::make_shared<TxEmbeddedFonts::OfDocument>(fonts));
    EXPECT_EQ(fonts.familyFor("Warlito"), TxFonts::familyFor(Rare, "Carlito")) << "but those of its document";
}

TEST(EmbeddedFonts, areHandedOnUnderTheNameThatOthersKnow)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // Must live while save() is called, which finds the font by the document's name for it through
    // those in use.
    const TxEmbeddedFonts::Use own(std::make_shared<TxEmbeddedFonts::OfDocument>(QVector<QByteArray> { wrapped(font, "Qarlito", 0) }));
    // Empty stands for all characters, so both the whole font and a part of it are checked.
    for (const char *characters : { "", "abc" }) {
        const QRawFont handed = fontIn(TxEmbeddedFonts::save("Qarlito", false, false, characters));
        EXPECT_EQ("Qarlito", handed.familyName()) << characters;
        EXPECT_TRUE(handed.fontTable("name").contains(QByteArray("\0C\0o\0p\0y\0r\0i\0g\0h\0t", 18))) << "its licence wants that";
    }
    EXPECT_EQ("Qarlito", TxFonts::withoutVendor(TxEmbeddedFonts::inUse()->familyFor("Qarlito"))) << "chosen in a list";
}

TEST(EmbeddedFonts, moveNoPointsWhereNobodySeesIt)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // Cuts the hinting program out of a glyph. After a header of 10 bytes come the last points of
    // the contours, two bytes each, then the program's length in two bytes and the program. With 2
    // contours the length is at 14 and the program starts at 16. This holds for simple glyphs
    // alone: composed ones have a negative number of contours. Places are read as four bytes each.
    const auto programOf = [](const QRawFont &font, char letter) {
        constexpr int Header = 10;
        const QByteArray outlines = font.fontTable("glyf"), places = font.fontTable("loca");
        const int glyph = int(font.glyphIndexesForString(QString(QLatin1Char(letter))).value(0)), place = int(qFromBigEndian<quint32>(places.constData() + 4 * glyph));
        const int program = place + Header + 2 * qFromBigEndian<qint16>(outlines.constData() + place);
        return outlines.mid(program + 2, qFromBigEndian<quint16>(outlines.constData() + program));
    };
    const QByteArray data = wrapped(font, "Qarlito", 0);
    const QRawFont handed = fontIn(TxEmbeddedFonts::OfDocument({ data }).handedOn("Qarlito", data));
    ASSERT_TRUE(handed.isValid());
    for (const char letter : { '1', 'a' }) {
        const QByteArray before = programOf(QRawFont(font, 10), letter);
        // Makes sure that there was a program at all; otherwise the next check would say nothing.
        EXPECT_NE(QByteArray(before.size(), 0), before);
        // The program keeps its length and becomes zeros.
        EXPECT_EQ(QByteArray(before.size(), 0), programOf(handed, letter)) << letter;
    }
}

TEST(EmbeddedFonts, areTheSameWithFewerLetters)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    const QString name = QStringLiteral("Qarlito");
    const TxEmbeddedFonts::Use own(std::make_shared<TxEmbeddedFonts::OfDocument>(QVector<QByteArray> { wrapped(font, name, 0) }));
    QByteArray other = font;
    // The search starts at 12, behind the header, where the directory begins.
    const auto place = [&font](const char *table) { return int(qFromBigEndian<quint32>(font.constData() + font.indexOf(table, 12) + 8)); };
    const int one = int(QRawFont(font, 10).glyphIndexesForString(QStringLiteral("é")).value(0)), places = place("loca") + 4 * one;
    // A glyph reaches from its own place to that of the next one. If é starts at 500 and the next
    // at 620, both now say 620, and é has a length of 0.
    memcpy(other.data() + places, font.constData() + places + 4, 4); // its é is a blank
    // Letters that just one side has don't count, so "abc1" is still the same font. A different é
    // is enough to tell them apart, and a document without fonts is like none.
    const struct {
        const char *what;
        QByteArray font;
        bool isSame;
    } cases[] = { { "saved again", TxEmbeddedFonts::save(name, false, false), true }, { "some letters", TxEmbeddedFonts::save(name, false, false, "abc1"), true },
        { "another é", wrapped(other, name, 0), false }, { "none", {}, false } };
    for (const auto &c : cases)
        EXPECT_EQ(c.isSame, TxEmbeddedFonts::inUse()->looksLike(name, TxEmbeddedFonts::OfDocument({ c.font }), name)) << c.what;
}

// The document brings italic letters under the name of an installed family that has none. They may
// serve as its italic cut, but the upright one must stay the installed one. The second round
// passes the font through withoutWidths(), and then it must neither be used nor handed on.
TEST(EmbeddedFonts, addTheCutsThatAnInstalledFamilyLacks)
{
    const QString name = QStringLiteral("Noto Naskh Arabic"); // has no italic letters
    QFile file("/usr/share/fonts/truetype/crosextra/Carlito-Italic.ttf");
    if (TxFonts::installedFamily(name).isEmpty() || !file.open(QFile::ReadOnly))
        GTEST_SKIP();
    constexpr int Italic = 2;
    constexpr uint Alef = 0x627; // not in that font
    const QByteArray honest = file.readAll();
    for (const bool isHonest : { true, false }) {
        const QByteArray data = wrapped(isHonest ? honest : withoutWidths(honest), name, 0);
        const auto fonts = std::make_shared<TxEmbeddedFonts::OfDocument>(QVector<QByteArray> { data });
        auto table = zbase::adoptPtr<KFontTable>(zbase::KComObject<KFontTable>::create());
        // Without this the table would know just the installed family, as no Use is alive here.
        table->bring(fonts);
        const int entry = table->indexOf(name);
        const QString slanted = table->renderFamily(entry, Italic);
        EXPECT_EQ(name, table->renderFamily(entry, 0));
        EXPECT_EQ(isHonest, TxEmbeddedFonts::isOfDocument(slanted)) << slanted.toStdString();
        // The added cut lacks this letter, so it has to come from the installed family that the
        // cut was added to.
        EXPECT_EQ(name, TxFonts::familyFor(Alef, slanted, 0, false, true));
        EXPECT_EQ(isHonest, fontIn(fonts->handedOn(name, data)).isValid()) << "others get what was seen";
        // What is handed on must match the name that was asked for; a name that the data doesn't
        // have, as in the next line, gives nothing.
        EXPECT_TRUE(fonts->handedOn("Carlito", data).isEmpty() || fontIn(fonts->handedOn("Carlito", data)).familyName() == "Carlito");
        EXPECT_TRUE(fonts->handedOn("Yarnito", data).isEmpty());
    }
}

TEST(EmbeddedFonts, ofAFileAreKnownByTheirLettersWhereTheSystemHasThemToo)
{
    const QString name = QStringLiteral("Carlito");
    if (TxFonts::installedFamily(name).isEmpty())
        GTEST_SKIP();
    // The bold cut lacks the c. A letter counts when all cuts of the name have it, so "ba" is held
    // but "c" is not, although the regular cut has it.
    const TxEmbeddedFonts::OfDocument fonts({ TxEmbeddedFonts::save(name, false, false, "abc"), TxEmbeddedFonts::save(name, true, false, "ab") });
    const struct { const char *name, *letters; bool isHeld; } cases[] = { { "carlito", "ba", true }, { "Carlito", "c", false }, { "Carlito", "ax", false }, { "Caladea", "a", false } };
    for (const auto &c : cases)
        EXPECT_EQ(c.isHeld, fonts.holds(c.name, c.letters)) << c.name << ' ' << c.letters;
}

TEST(EmbeddedFonts, bringNobodyTheLettersOfABoughtOneThatTheyAreCalledLike)
{
    const QString name = QStringLiteral("DejaVu Math TeX Gyre"); // doesn't say that everybody may hand it on
    // Two fonts under one name: a true part of the installed one, and a different one that merely
    // claims the name.
    const QByteArray own = TxEmbeddedFonts::save(name, false, false, "abc"), stranger = wrapped(strangerFont(), name, 0);
    if (own.isEmpty() || strangerFont().isEmpty())
        GTEST_SKIP();
    for (const auto &[data, isHeld] : { std::pair(own, true), std::pair(stranger, false) }) {
        const TxEmbeddedFonts::OfDocument fonts({ data });
        EXPECT_EQ(isHeld, fonts.holds(name, "cab"));
        const QRawFont sent = fontIn(fonts.handedOn(name, data)), ours = fontIn(own);
        ASSERT_TRUE(sent.supportsCharacter('b')) << "as the file brought it";
        // Compares the outlines of the b, as names can't tell the two apart. The true part gives
        // the installed font's b; the other keeps its own.
        EXPECT_EQ(isHeld, sent.pathForGlyph(sent.glyphIndexesForString("b")[0]) == ours.pathForGlyph(ours.glyphIndexesForString("b")[0]));
    }
    const QByteArray free = wrapped(strangerFont(), "Noto Sans", 0); // of another version, perhaps
    EXPECT_EQ("Noto Sans", fontIn(TxEmbeddedFonts::OfDocument({ free }).handedOn("Noto Sans", free)).familyName());
}

TEST(EmbeddedFonts, withLettersThatTakeForEverAreRefused)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // Gives the place of a table within the file, read from its record in the directory.
    const auto table = [&font](const char *name) { return int(qFromBigEndian<quint32>(font.constData() + font.indexOf(name, 12) + 8)); };
    QByteArray huge = font;
    // A letter a thousand units high would now be 1000 / 16, about 62 times the size of the text.
    qToBigEndian<quint16>(16, huge.data() + table("head") + 18); // units in an em, of which its letters have a thousand
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(huge, "Tarlito", 0)));

    // Each letter is made of the one before, twice.
    QByteArray composed = font;
    // Glyph 39 would have 2 to the power of 39 pieces, more than 500 billion, from less than a
    // thousand bytes.
    constexpr int Letters = 40, Size = 24, Places = 4;
    const int places = table("loca"), outlines = table("glyf");
    ASSERT_EQ(1, qFromBigEndian<qint16>(font.constData() + table("head") + 50)) << "its places are long numbers";
    for (int i = 1; i < Letters; ++i) {
        // Twelve numbers, which make the 24 bytes of Size: FFFF for a composed glyph, four for its
        // box, then two parts of three numbers each. 0x20 says that another part follows; both
        // parts name the glyph before.
        const quint16 parts[] = { 0xFFFF, 0, 0, 0, 0, 0x20, quint16(i - 1), 0, 0, quint16(i - 1), 0, 0 };
        for (int k = 0; k < Size / 2; ++k)
            qToBigEndian<quint16>(parts[k], composed.data() + outlines + Size * i + 2 * k);
        // Must agree with where the outlines were just written: glyph i starts at 24 * i. Glyph 0
        // isn't rewritten and ends the chain.
        qToBigEndian<quint32>(quint32(Size * i), composed.data() + places + Places * i);
    }
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(composed, "Uarlito", 0)));

    // Each step makes thirty of a letter, and all steps are taken.
    QByteArray multiplied = font;
    // Three steps of thirty make 30 * 30 * 30 = 27000 glyphs of a single one. Lookup is where the
    // step starts in its list: two bytes for the count and two for each of the three places, so 8.
    // All three places name the same step.
    constexpr int Steps = 3, Times = 30, Lookup = 2 + 2 * Steps;
    // The places of scripts and features are 0, so nothing in the table asks for these steps. It
    // has to be refused all the same.
    QVector<quint16> replacements { 1, 0, 0, 0, 10, Steps };
    replacements += QVector<quint16>(Steps, Lookup);
    replacements += QVector<quint16> { 2, 0, 1, 8, /* the step itself: */ 1, 8, 1, 14, /* its letter: */ 1, 1, 5, /* and what it becomes: */ Times };
    replacements += QVector<quint16>(Times, 5);
    for (int i = 0; i < replacements.size(); ++i)
        qToBigEndian<quint16>(replacements[i], multiplied.data() + table("GSUB") + 2 * i);
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(multiplied, "Varlito", 0)));

    // All steps compare each letter with as many rules, which lie at one place; or a single rule calls the step that it belongs to.
    const auto compared = [&font](int steps, int rules, bool callsItself) {
        constexpr int Letter = 5;
        // Written like the table above, but appended to the font instead of laid over the old one,
        // as it may be far larger. Its record in the directory gets the new place and length.
        QVector<quint16> table { 1, 0, 0, 0, 10, quint16(steps) };
        table += QVector<quint16>(steps, quint16(2 + 2 * steps));
        table += QVector<quint16> { 5, 0, 1, 8, /* the step itself: */ 1, 8, 1, 14, /* its letter: */ 1, 1, Letter, /* and its rules: */ quint16(rules) };
        // All places name one rule, which costs two bytes for each repetition. With 30000 of them
        // that place is 60002, which still fits into 16 bits; more than 32766 would not.
        table += QVector<quint16>(rules, quint16(2 + 2 * rules));
        // The rule wants two of the letter in a row. If it calls something, that is step 0, the
        // very one that it belongs to.
        table += QVector<quint16> { 2, callsItself, Letter, 0, 0 };
        QByteArray changed = font + QByteArray(2 * table.size(), 0);
        for (int i = 0; i < table.size(); ++i)
            qToBigEndian<quint16>(table[i], changed.data() + font.size() + 2 * i);
        const int entry = font.indexOf("GSUB", 12);
        qToBigEndian<quint32>(quint32(font.size()), changed.data() + entry + 8);
        qToBigEndian<quint32>(quint32(2 * table.size()), changed.data() + entry + 12);
        return changed;
    };
    // 40 steps with 30000 rules each are 1.2 million comparisons for one letter.
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(compared(40, 30000, false), "Xarlito", 0)));
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(compared(1, 1, true), "Yarlito", 0)));

    // Outlines of the other kind, each of which calls one piece, and that an empty one thousands of times.
    const auto list = [](const QVector<QByteArray> &entries) {
        // Three bytes of value 4. The count overwrites the first two, and the third remains to say
        // that places have four bytes.
        QByteArray places(3, 4), all;
        qToBigEndian(quint16(entries.size()), places.data());
        // One round more than there are entries, as the end of the last one is listed, too;
        // value() gives an empty array there. Places count from 1: a single entry of one byte has
        // the places 1 and 2.
        for (int i = 0; i <= entries.size(); ++i) {
            quint8 place[4];
            qToBigEndian(quint32(all.size() + 1), place);
            places.append(reinterpret_cast<const char *>(place), 4);
            all += entries.value(i);
        }
        return places + all;
    };
    // The number is written into four fixed bytes, so the result has the same length for each
    // value. That is why topFor(0) can be measured below before the real place is known.
    const auto topFor = [&list](int outlines) {
        QByteArray top("\x1d\0\0\0\0\x11\x8b\x8b\x12", 9);
        qToBigEndian(outlines, top.data() + 1);
        return list({ top });
    };
    // Its type matters: qToBigEndian() writes as many bytes as the type has, and the number of
    // glyphs in "maxp" has two. With 4500 calls in the shared piece, 65000 outlines make more than
    // 290 million calls.
    constexpr quint16 Many = 65000;
    const QByteArray start = QByteArray("\1\0\4\4", 4) + list({ "F" }), pieces = QByteArray(2, 0) + list({ "\x8b\x8b\x15" + QByteArray("\x21\x1d").repeated(4500) + "\x0b", "\x0b" });
    const QByteArray outlinesOfOtherKind = start + topFor(start.size() + topFor(0).size() + pieces.size()) + pieces + list(QVector<QByteArray>(Many, "\x20\x1d\x0e"));
    QByteArray shared = font + outlinesOfOtherKind;
    constexpr int First = 12; // the first table goes
    memcpy(shared.data() + First, "CFF ", 4);
    qToBigEndian<quint32>(quint32(font.size()), shared.data() + First + 8);
    qToBigEndian<quint32>(quint32(outlinesOfOtherKind.size()), shared.data() + First + 12);
    qToBigEndian(Many, shared.data() + table("maxp") + 4);
    // The processor's time, not that on the wall, so that other programs on a busy machine hardly
    // matter. Refusing must not itself take what drawing would.
    const std::clock_t before = std::clock();
    EXPECT_EQ(TxEmbeddedFonts::Unreadable, TxEmbeddedFonts::load(wrapped(shared, "Warlito", 0)));
    EXPECT_LT(std::clock() - before, 8 * CLOCKS_PER_SEC);
    QString loaded;
    // The same kind of table with one step and one harmless rule is accepted, so the refusals
    // above are due to the amount and the circle.
    EXPECT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(wrapped(compared(1, 1, false), "Zarlito", 0), &loaded));
    EXPECT_TRUE(QRawFont::fromFont(QFont(loaded)).fontTable("fpgm").isEmpty()) << "its programs might never end";
}

/// Which letters are drawn for a text, and where.
static QGlyphRun drawn(const QString &text, const QString &family)
{
    QFont font(family);
    // The distances that are checked in the test below are pixels at this size.
    font.setPixelSize(100);
    QTextLayout layout(text, font);
    layout.beginLayout();
    layout.createLine();
    layout.endLayout();
    // The first run is enough while a single font draws the text. Without any, the result is an
    // empty run.
    return layout.glyphRuns().value(0);
}

TEST(EmbeddedFonts, drawTheDigitsThatPeopleWrote)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // Rules name glyphs and not characters, so their numbers in this very font are needed.
    const QVector<quint32> digits = QRawFont(font, 10).glyphIndexesForString("17");
    ASSERT_EQ(2, digits.size());
    // Moves are signed 16-bit numbers. In an unsigned list -3000 has to be written as 65536 - 3000
    // = 62536.
    const quint16 one = quint16(digits[0]), seven = quint16(digits[1]), back = quint16(-3000);
    const struct {
        const char *table;
        quint16 kind;
        // Places inside a rule count from its own start, so it can be appended as it is.
        QVector<quint16> rule;
    } cases[] = {
        { "GSUB", 1, { 1, 6, quint16(seven - one), 1, 1, one } }, // a 7 for each 1
        { "GSUB", 1, { 2, 8, 1, seven, 1, 1, one } },
        { "GSUB", 2, { 1, 8, 1, 14, 1, 1, one, 2, seven, seven } }, // two of them
        { "GSUB", 4, { 1, 8, 1, 14, 1, 1, one, 1, 4, seven, 2, one } }, // one for two
        { "GSUB", 8, { 1, 12, 0, 0, 1, seven, 1, 1, one } }, // from behind
        { "GPOS", 1, { 1, 8, 4, back, 1, 1, one } }, // each 1 changes its place with what follows
        { "GPOS", 1, { 1, 8, 1, back, 1, 1, one } },
    };
    for (const auto &c : cases) {
        // Rules that no program can leave out: the font demands them for all scripts.
        QVector<quint16> table { 1, 0, 10, 30, 44, /* scripts: */ 1, 0x4446, 0x4C54, 8, 4, 0, 0, 0, 0, 0, /* what is demanded: */ 1, 0x6363, 0x6D70, 8, 0, 1, 0, /* rules: */ 1, 4, c.kind, 0, 1, 8 };
        // The places 10, 30 and 44 above are bytes: five numbers of header, ten for scripts and
        // seven for what is demanded. The rule comes last, so its length changes none of them.
        table += c.rule;
        QByteArray changed = font + QByteArray(2 * table.size(), 0);
        for (int i = 0; i < table.size(); ++i)
            qToBigEndian<quint16>(table[i], changed.data() + font.size() + 2 * i);
        const int entry = font.indexOf(c.table, 12);
        qToBigEndian<quint32>(quint32(font.size()), changed.data() + entry + 8);
        qToBigEndian<quint32>(quint32(2 * table.size()), changed.data() + entry + 12);
        const int number = int(&c - cases);
        // Turns Qarlito into Q0rlito, Q1rlito and so on. Fonts stay loaded, so under a common name
        // a later case might be drawn with an earlier font.
        changed.replace(QByteArray("\0Q\0a", 4), QByteArray("\0Q\0", 3) + char('0' + number)); // each under a name of its own
        QString loaded;
        ASSERT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(changed, &loaded));
        const QGlyphRun run = drawn("1117", loaded);
        // Text and glyphs must agree whatever the font demands. The positions are checked as well,
        // since a move leaves the glyph numbers as they are.
        EXPECT_EQ((QVector<quint32> { one, one, one, seven }), run.glyphIndexes()) << number;
        for (int i = 1; i < run.positions().size(); ++i)
            EXPECT_LT(run.positions()[i - 1].x() + 30, run.positions()[i].x()) << number;
    }
}

/// The font with other outlines for some of its glyphs: those that it has for others.
static QByteArray redrawn(QByteArray font, const QHash<quint32, quint32> &others)
{
    // Both helpers read the font as it is at the moment of the call, which matters below, where it
    // grows.
    const auto entry = [&font](const char *table) { return font.indexOf(table, 12); };
    const auto number = [&font](int at) { return int(qFromBigEndian<quint32>(font.constData() + at)); };
    // The list of places has one more than there are glyphs, for the end of the last one. It must
    // have four bytes for each.
    const int outlines = number(entry("glyf") + 8), places = number(entry("loca") + 8), count = number(entry("loca") + 12) / 4;
    QByteArray allOutlines, allPlaces;
    const auto add = [&] {
        const quint32 place = qToBigEndian(quint32(allOutlines.size()));
        allPlaces.append(reinterpret_cast<const char *>(&place), sizeof place);
    };
    // Writes the outlines anew, one after the other. Each place is noted before its outline is
    // added; the call after the loop notes the end. A glyph that isn't among the others gets its
    // own outline.
    for (int glyph = 0; glyph + 1 < count; ++glyph) {
        add();
        const int drawn = int(others.value(quint32(glyph), quint32(glyph))), place = number(places + 4 * drawn);
        allOutlines += font.mid(outlines + place, number(places + 4 * drawn + 4) - place);
    }
    add();
    // Both tables go to the end and their records follow them; the old bytes stay where they are,
    // unused. The place has to be written before the font grows.
    for (const auto &[table, content] : { std::pair("glyf", allOutlines), std::pair("loca", allPlaces) }) {
        qToBigEndian<quint32>(quint32(font.size()), font.data() + entry(table) + 8);
        qToBigEndian<quint32>(quint32(content.size()), font.data() + entry(table) + 12);
        // Fills up to a multiple of four: 10 bytes get -10 & 3 = 2 more. The length in the record
        // leaves these out.
        font += content + QByteArray(-content.size() & 3, 0);
    }
    return font;
}

TEST(EmbeddedFonts, deceiveWhenADigitPassesForAnother)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    // A font that was turned down altogether counts as untrue, too.
    const auto isTrue = [](const QByteArray &data) {
        const TxEmbeddedFonts::OfDocument fonts({ wrapped(data, "Digits", 0) });
        return !fonts.familyFor("Digits").isEmpty() && fonts.showsItsDigits("Digits");
    };
    const QVector<quint32> digits = QRawFont(font, 10).glyphIndexesForString("0123456789");
    EXPECT_TRUE(isTrue(font));
    // Swaps each of the 45 pairs of digits once.
    for (int one = 0; one < 10; ++one) {
        for (int other = 0; other < one; ++other)
            EXPECT_FALSE(isTrue(redrawn(font, { { digits[one], digits[other] }, { digits[other], digits[one] } }))) << one << " and " << other;
    }
    EXPECT_FALSE(isTrue(redrawn(font, { { digits[1], digits[9] } })));
    // Q becomes D in the font's own name, so it is loaded as Darlito.
    const QByteArray deceiving = redrawn(font, { { digits[1], digits[9] } }).replace(QByteArray("\0Q\0a", 4), QByteArray("\0D\0a", 4));
    ASSERT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(deceiving));
    // A part with two digits must still be found out, although most of those to compare with are
    // gone.
    const QByteArray part = TxEmbeddedFonts::save("Darlito", false, false, "19");
    EXPECT_FALSE(TxEmbeddedFonts::OfDocument({ part }).showsItsDigits("Darlito")) << "without a 0";
}

TEST(EmbeddedFonts, drawNoPricesThatNobodyWrote)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    const QVector<quint32> digits = QRawFont(font, 10).glyphIndexesForString("0123456789"), others = QRawFont(font, 10).glyphIndexesForString("@#&%*~{}?+");
    // Also checks in each case that a font which isn't used here isn't handed on, and the other
    // way round.
    const auto isUsed = [](const QByteArray &font) {
        const QByteArray data = wrapped(font, "Digits", 0);
        const TxEmbeddedFonts::OfDocument fonts({ data });
        EXPECT_EQ(fonts.familyFor("Digits").isEmpty(), fonts.handedOn("Digits", data).isEmpty()) << "others get what was seen";
        return !fonts.familyFor("Digits").isEmpty();
    };
    EXPECT_TRUE(isUsed(font));
    // In pictures no digit looks like a digit, which is allowed. In next each looks like the one
    // after it, and the 9 like the 0.
    QHash<quint32, quint32> pictures, next;
    for (int i = 0; i < 10; ++i) {
        pictures[digits[i]] = others[i];
        next[digits[i]] = digits[(i + 1) % 10];
        for (int k = 0; k < i; ++k)
            EXPECT_FALSE(isUsed(redrawn(font, { { digits[i], digits[k] }, { digits[k], digits[i] } }))) << i << " and " << k;
    }
    EXPECT_TRUE(isUsed(redrawn(font, pictures))) << "as fonts of signs have them";
    EXPECT_FALSE(isUsed(redrawn(font, next)));
    EXPECT_FALSE(isUsed(redrawn(font, { { digits[1], digits[7] } })));

    // "-1.5" would be "15".
    const QVector<quint32> signs = QRawFont(font, 10).glyphIndexesForString(QStringLiteral("-. \u2013"));
    // The third glyph is the space, so hyphen, full stop and dash become blank.
    const TxEmbeddedFonts::OfDocument fonts({ wrapped(redrawn(font, { { signs[0], signs[2] }, { signs[1], signs[2] }, { signs[3], signs[2] } }), "Signs", 0) });
    const QRawFont seen = QRawFont::fromFont(QFont(fonts.familyFor("Signs")));
    // The blank signs must be missing from the font, so that nobody takes it to have them. The
    // space is blank as well but has to stay, like the comma and the letters.
    for (const QChar sign : QStringLiteral("-.\u2013,1 a"))
        EXPECT_EQ(!QStringLiteral("-.\u2013").contains(sign), seen.supportsCharacter(sign)) << sign.unicode();
}

TEST(EmbeddedFonts, joinTheLettersThatNeedIt)
{
    QFile file("/usr/share/fonts/truetype/noto/NotoNastaliqUrdu-Regular.ttf");
    if (!file.open(QFile::ReadOnly))
        GTEST_SKIP();
    QString loaded;
    // The same font file as the installed one, under another name. Equal glyph numbers therefore
    // mean that its rules for joining letters came through the loading.
    ASSERT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(wrapped(file.readAll(), "Joined", 0), &loaded));
    const QString text = QStringLiteral("برابر پیدا");
    EXPECT_EQ(drawn(text, "Noto Nastaliq Urdu").glyphIndexes(), drawn(text, loaded).glyphIndexes());
}
