/*
 * Tests the text of table cells and the font table. The first test puts a frame into a small cell
 * that records the width asked of it, then checks text type, inherited font size and insets. The
 * other two check how the font table follows replacements from the settings, and how it treats a
 * font loaded from a document.
 */
#include "vyn/model/text/table_cell_text.h"

#include "core/runtime/settings.h"
#include "core/text/embedded_fonts.h"
#include "core/text/stranger_font_for_tests.h"
#include "core/text/text_format.h"
#include "core/text/text_styles.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/text/font_table.h"

#include <gtest/gtest.h>

using zbase::tv_stdptr;

namespace {

struct Cell : AbstractModel, ITableCellText {
    int getModelType() const override { return 0; }
    zav::KStyleSheet *cellStyleSheet() override { return styles.get(); }
    zav::KStyleSheet *tableStyleSheet() override { return nullptr; }
    void ensureWidth(int emu) override { width = qMax(width, emu); }
    tv_stdptr<zav::KStyleSheet> styles = zav::KStyleSheet::create(nullptr);
    // Narrower than the insets alone, so the width check at the end passes only if the cell was
    // widened.
    int width = 19050;
};

}

TEST(TableCellText, CellsHaveTextOfTheirOwnKind)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    auto *cell = new Cell;
    adopt(static_cast<AbstractModel *>(LayoutCreator::CreateShape(slide)), static_cast<AbstractModel *>(cell));
    // The cell has to be the frame's direct parent, or the frame would find neither its style
    // sheet nor anything to widen.
    auto *frame = adopt(static_cast<AbstractModel *>(cell), new VynObjTableTextFrame);
    auto *text = dynamic_cast<KVynTextStream *>(frame->ensureTextStream());
    ASSERT_TRUE(text);
    text->setTextType(TextTypeTitle);
    EXPECT_EQ(TextTypeBody, text->storedTextType());
    EXPECT_EQ(TextTypeTitle, text->requestedTextType());

    // Set after the text was made, so the size read below shows that the text picks up a later
    // change of the cell's sheet.
    cell->styles->ensureLevel(0, false)->setProperty(Chp::FontSize, 280);
    tv_stdptr<KTextFontBase> font;
    text->GetCurTextFont(0, font.put(), nullptr);
    EXPECT_EQ(280, int(font->GetPropA(Chp::FontSize, nullptr)));

    // Negative: as it was. Twips up to EMU, and never so that no text fits.
    frame->SetTextBoxPad({ -1, 10, -20, 10 });
    // A twip is 635 EMU, so 10 become 6350 above and below. Left and right were given as -1 and
    // -20 and both keep 91440.
    EXPECT_EQ(QMargins(91440, 6350, 91440, 6350), frame->textInset());
    // 182880 for the two side insets and 25400 for the text make 208280.
    EXPECT_EQ(2 * 91440 + 25400, cell->width);
}

TEST(VynFontTable, FollowsTheUsersChoices)
{
    constexpr auto Key = u"Software\\talvane\\Office\\6.0\\vyn\\Font Mapping";
    const auto map = [Key](const char16_t *from, const char16_t *to) {
        _zav_RegSetValue(RootUserAbsolute, Key, from, to);
    };
    // A chain: Old One leads to Older One and that to DejaVu Sans Mono, and the table must name
    // the end of it, not the first step.
    map(u"Old One", u"Older One");
    map(u"Older One", u"DejaVu Sans Mono");
    // A circle has no end, so Hen is expected to get no alternate, just like a name without any
    // mapping.
    map(u"Hen", u"Egg");
    map(u"Egg", u"Hen");
    const struct {
        const char16_t *name;
        const char *alternate;
    } cases[] = { { u"Old One", "DejaVu Sans Mono" }, { u"Hen", nullptr }, { u"Unheard Of", nullptr } };
    tv_stdptr<IKFontTable> table;
    createFontTable(table.put());
    auto *fonts = static_cast<KVynFontTable *>(table.get());
    for (const auto &c : cases) {
        TxFontFamilyNameEx entry;
        fonts->GetAtEx(fonts->indexOf(QString::fromUtf16(c.name)), &entry);
        EXPECT_EQ(c.alternate ? fonts->indexOf(QString::fromLatin1(c.alternate)) : -1, entry.alternate);
    }
}

TEST(VynFontTable, FindsTheCutsOfFontsThatADocumentBrought)
{
    const QByteArray font = strangerFont();
    if (font.isEmpty())
        GTEST_SKIP();
    ASSERT_EQ(TxEmbeddedFonts::Loaded, TxEmbeddedFonts::load(wrapped(font, QStringLiteral("Qarlito Light"), 0)));
    tv_stdptr<IKFontTable> table;
    createFontTable(table.put());
    auto *fonts = static_cast<KVynFontTable *>(table.get());
    // Each of the four styles must lead to the same family; section() cuts off a suffix such as "
    // (2)" before comparing.
    for (const int style : { 0, 1, 2, 3 })
        EXPECT_EQ("Qarlito", fonts->renderFamily(fonts->indexOf("Qarlito Light"), style).section(QStringLiteral(" ("), 0, 0)) << style; // (2): another one's
    EXPECT_TRUE(fonts->isEmbeddedFont(u"Qarlito Light"));
    // Sharing the family name isn't enough: only the Light cut was loaded.
    EXPECT_FALSE(fonts->isEmbeddedFont(u"Qarlito Black"));
}
