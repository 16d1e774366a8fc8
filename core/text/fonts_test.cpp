/*
 * Checks what stands in for missing fonts, how much room it gets, and which family lends a sign
 * that a face lacks or spoils. The results depend on the fonts of the computer, so two tests look
 * first whether those they name are there and pass over cases that can't be tried. Where widths
 * matter, fonts are asked for at a size of 1000, which keeps rounding small.
 */
#include "core/text/fonts.h"

#include <gtest/gtest.h>

#include <QFontDatabase>
#include <QFontMetricsF>
#include <QRawFont>

#include <cmath>
#include <thread>

TEST(Fonts, missingOnesLeaveTheirRoomToSubstitutes)
{
    const struct {
        const char *name, *like; ///< null: the substitute takes its own room
    } cases[] = {
        { "Lexend Light", "Lexend" }, { "lexend", "Lexend" }, { "Roboto Mono", nullptr }, { "Arial", nullptr },
        { "Nobody's Font", nullptr },
    };
    for (const auto &c : cases) {
        const TxFontFit *fit = TxFonts::fitOf(QString::fromUtf8(c.name));
        // ASSERT rather than EXPECT: the lines below follow both pointers, so a missing fit must
        // end the test here.
        ASSERT_EQ(c.like != nullptr, fit != nullptr) << c.name;
        if (c.like) {
            // Neither a weight in the name nor its case may lead to another fit: "Lexend Light"
            // and "lexend" get the lines of "Lexend".
            EXPECT_EQ(TxFonts::fitOf(QString::fromUtf8(c.like))->ascent, fit->ascent) << c.name;
            EXPECT_LT(std::abs(fit->spacing), 0.05) << c.name;
        }
    }
    // Whatever stands for it, a wide font stays wider than a narrow one.
    const auto room = [](const char *name) {
        // The advance for a size of 1, and the spacing once for each of the 21 characters: a
        // spacing of 0.02 adds 0.42. Only for names with a fit, as the pointer is followed
        // unasked.
        const QString font = QString::fromUtf8(name), words = QStringLiteral("Room for many letters");
        return QFontMetricsF(TxFonts::font(TxFonts::substitute(font), 1000, false, false)).horizontalAdvance(words) / 1000
            + words.size() * TxFonts::fitOf(font)->spacing;
    };
    EXPECT_LT(room("Oswald"), room("Lato"));
    EXPECT_LT(room("Lato"), room("Open Sans"));
    EXPECT_LT(room("Open Sans"), room("Montserrat"));
}

TEST(Fonts, substitutesForCodeHaveEqualWidths)
{
    // A proportional font would have an i narrower than its W. No kind is given to substitute(),
    // so "Some Code" must get its letters of equal width by its name alone.
    for (const char *name : { "Consolas", "Droid Sans Mono", "Noto Sans Mono Medium", "Lucida Sans Typewriter", "Some Code" }) {
        const QFontMetricsF letters(TxFonts::font(TxFonts::substitute(QString::fromUtf8(name)), 1000, false, false));
        EXPECT_EQ(letters.horizontalAdvance('i'), letters.horizontalAdvance('W')) << name;
    }
}

TEST(Fonts, thinLettersAreThinAndPlainOnesNotBold)
{
    const struct {
        const char *name, *style;
    } cases[] = { { "DejaVu Sans Light", "ExtraLight" }, { "DejaVu Sans", "Book" }, { "URW Bookman", "Light" }, { "urw bookman light", "Light" } };
    for (const auto &c : cases) {
        const QString family = TxFonts::installedFamily(QString::fromUtf8(c.name));
        // The first two words name the whole family: for "DejaVu Sans Light" it is "DejaVu Sans"
        // that must be there.
        if (QFontDatabase().families().contains(QString::fromUtf8(c.name).section(' ', 0, 1))) {
            EXPECT_EQ(c.style, QRawFont::fromFont(TxFonts::font(family, 1000, false, false)).styleName()) << c.name;
        }
    }
}

TEST(Fonts, signsThatAFaceSpoilsAreLentByOneOfItsKind)
{
    // Without a lender any family but the font itself will do. The same sign may have different
    // answers in two faces: upright Carlito must borrow "Ệ", its italic keeps it.
    const struct {
        const char *font, *signs, *lender;
        bool italic;
    } cases[] = { { "Carlito", "ỆỘ♩", nullptr, false }, { "Carlito", "ệớĽǘḯₓ≠İ", "Carlito", false }, { "Carlito", "ǘȃₓ≠♩", nullptr, true },
        { "Carlito", "ỆỘệ₂", "Carlito", true }, { "Carlito", "Ệ", "Noto Sans", false }, { "Caladea", "Яệ", "Noto Serif", false },
        { "Liberation Serif", "ﬃ", "Noto Serif", true }, { "Liberation Mono", "⅕", "DejaVu Sans Mono", false },
        { "Liberation Serif", "ѓΏΐ→↑", "Liberation Serif", true }, { "Caladea", "→↑", "DejaVu Sans", false },
        { "Liberation Serif", "Ⅳ", "DejaVu Serif", false } };
    for (const auto &one : cases) {
        const QString font = QString::fromUtf8(one.font), lender = QString::fromUtf8(one.lender);
        if (TxFonts::installedFamily(font).isEmpty() || (one.lender && TxFonts::installedFamily(lender).isEmpty()))
            continue;
        // Whole code points, not halves of surrogate pairs.
        for (const uint sign : QString::fromUtf8(one.signs).toUcs4()) {
            // The first false is the language, 0, and the second one stands for bold.
            const QString family = TxFonts::familyFor(sign, font, false, false, one.italic);
            EXPECT_TRUE(one.lender ? family == lender : family != font) << one.font << std::hex << " U+" << sign << ' ' << family.toStdString();
        }
    }
}

TEST(Fonts, lentArabicLettersHaveOneSizeInAllDocumentsThatBringThem)
{
    // A number behind the family's name must not change the size, neither for regular letters nor
    // for bold ones.
    for (const bool bold : { false, true })
        EXPECT_EQ(TxFonts::lentSize("Noto Naskh Arabic", "Carlito", bold), TxFonts::lentSize("Noto Naskh Arabic (2)", "Carlito", bold));
}

TEST(Fonts, outliveTheThreadThatAskedForThemFirst)
{
    // Workers draw vector pictures with letters, then texts are painted.
    const QStringList families = TxFonts::families().mid(0, 10);
    // The thread is joined before this one asks for the same faces, so whatever was kept for it
    // has to serve after its end.
    std::thread([&] {
        for (const QString &family : families)
            TxFonts::metrics(family, true, true);
    }).join();
    // A raw font made anew in this thread tells what hasCharacter() has to answer.
    for (const QString &family : families)
        EXPECT_EQ(QRawFont::fromFont(TxFonts::font(family, 1000, true, true)).supportsCharacter(uint('a')), TxFonts::hasCharacter(family, 'a', true, true)) << family.toStdString();
}
