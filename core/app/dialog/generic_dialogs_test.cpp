#include "core/app/dialog/font_dialog.h"
#include "core/app/dialog/hyperlink_dialog.h"
#include "core/app/dialog/paragraph_dialog.h"
#include "core/app/dialog/symbol_dialog.h"
#include "core/app/widgets/widgets.h"
#include "core/drawing/document_for_tests.h"
#include "core/text/embedded_fonts.h"
#include "core/text/stranger_font_for_tests.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_range.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QFontComboBox>
#include <QFontDatabase>
#include <QMouseEvent>
#include <QPushButton>
#include <QSpinBox>

namespace {

// A document with one rectangle whose text is set up and read by position. Ranges are a start and
// a length: { 4, 0 } is the empty range before "two" in "one\rtwo\rthree", and { 0, 3 } covers
// "one".
struct Text {
    ObjectRef<drawing::TestDocument> document = ObjectRef<drawing::TestDocument>::adopt(new drawing::TestDocument);
    zbase::tv_stdptr<KTextStreamBase> stream;
    zbase::tv_stdptr<IKTextRange> all;

    // Each step needs the one before: the shape gives the frame, the frame the stream, and the
    // range is laid over the stream once the text is in, so that it spans the whole of it.
    explicit Text(const QString &text)
    {
        drawing::AbstractShape *shape = document->add(drawing::ShapeRect, { 0, 0, 3000000, 2000000 });
        stream = dynamic_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream());
        stream->InsertTextEx(0, 0, wstr(text), text.size(), nullptr, 0);
        _TxCreateTextRange(stream.get(), { 0, text.size() }, all.put());
    }
    // Asks through a new range each time, so a reading after accept() comes from the text and not
    // from a format fetched earlier.
    zbase::tv_stdptr<IKTextPara> para(int pos)
    {
        zbase::tv_stdptr<IKTextRange> one;
        zbase::tv_stdptr<IKTextPara> para;
        _TxCreateTextRange(stream.get(), { pos, 0 }, one.put());
        one->GetTextPara(para.put(), 0);
        return para;
    }
    void align(int pos, int alignment)
    {
        zbase::tv_stdptr<IKTextRange> one;
        _TxCreateTextRange(stream.get(), { pos, 0 }, one.put());
        // Starts from the paragraph's present format, changes one property and writes it back
        // through a range at the same place.
        auto format = para(pos);
        format->SetAlignment(alignment);
        one->SetTextPara(format.get(), 0, 0);
    }
    int alignment(int pos)
    {
        // Stays -1 if the call writes nothing, so a failed reading can't pass for an alignment.
        int alignment = -1;
        para(pos)->GetAlignment(&alignment);
        return alignment;
    }
};

}

// Spacing and indent are changed in the dialog and must reach the three paragraphs; alignment and
// bullets differ among them and are left alone, so each paragraph must keep its own.
TEST(ParagraphDialog, writesWhatChangedAndKeepsWhatDiffers)
{
    Text text(QStringLiteral("one\rtwo\rthree"));
    // Position 4 is the "t" of "two": "one" takes 0 to 2 and the paragraph mark 3.
    text.align(4, TxAlignRight);
    const auto bullet = text.para(0);
    bullet->SetListType(TxBulletList);
    text.stream->SetTextPara(std::array { TxBeanGCPRange { 0, 3 } }.data(), 1, bullet.get(), TxMerge, 0, 0);
    KxParagraphDlg dialog;
    dialog.Set_ObjParam(text.all.get());
    ASSERT_EQ(S_OK, dialog.dialogUpdate());
    const auto boxes = dialog.findChildren<KDoubleSpinBoxBase *>();
    // Counted from the end, in the order in which findChildren lists the boxes; a number box added
    // behind this one moves the index.
    KDoubleSpinBoxBase *after = boxes[boxes.size() - 2];
    EXPECT_EQ(-1, dialog.findChildren<KComboBox *>().first()->currentIndex()) << "alignments differ";
    after->setValue(7);
    KComboBox *special = dialog.findChildren<KComboBox *>()[1];
    special->setCurrentText(QStringLiteral("Hanging"));
    // Setting the text from code doesn't emit activated, which Qt keeps for choices of the user,
    // so the test emits it itself.
    special->activated(special->currentIndex());
    dialog.accept();
    // One position inside each paragraph: 0 in "one", 5 in "two", 9 in "three".
    for (const int pos : { 0, 5, 9 }) {
        float amount = 0;
        int inLines = 0;
        text.para(pos)->GetSpaceAfter(&amount, &inLines);
        EXPECT_EQ(7, amount) << pos;
        EXPECT_EQ(36 * 20, static_cast<KTextParaBase *>(text.para(pos).get())->GetCoreLeftIndent()) << "there is room for the first line to hang";
        EXPECT_EQ(pos == 5 ? TxAlignRight : TxAlignLeft, text.alignment(pos));
        int list = 0;
        text.para(pos)->GetListType(&list, nullptr);
        EXPECT_EQ(pos == 0 ? TxBulletList : TxNoList, list) << pos;
    }
}

// The size and the last check box are changed for the whole text, while bold, which only the first
// word has, must stay where it was.
TEST(FontDialog, writesWhatChangedAndKeepsWhatDiffers)
{
    Text text(QStringLiteral("one two"));
    const auto font = [&](int pos) {
        zbase::tv_stdptr<IKTextRange> one;
        zbase::tv_stdptr<IKTextFont> font;
        _TxCreateTextRange(text.stream.get(), { pos, 1 }, one.put());
        one->GetTextFont(font.put(), 0);
        return font;
    };
    // Bold goes to the first three characters only, so position 0 is bold and position 5, the "w"
    // of "two", is not.
    const auto bold = font(0);
    bold->SetBold(1);
    text.stream->SetTextFont(std::array { TxBeanGCPRange { 0, 3 } }.data(), 1, bold.get(), TxMerge, 0, 0, nullptr);
    KxFontDlg dialog;
    dialog.Set_ObjParam(text.all.get());
    ASSERT_EQ(S_OK, dialog.dialogUpdate());
    const auto boxes = dialog.findChildren<KComboBox *>();
    EXPECT_EQ(-1, boxes[0]->currentIndex()) << "styles differ";
    // Typed in points; the text answers in twentieths, so 24 comes back as 480.
    boxes[1]->setEditText("24");
    dialog.findChildren<QCheckBox *>().last()->click();
    dialog.accept();
    for (const int pos : { 0, 5 }) {
        int size = 0, isBold = 0;
        float offset = 0;
        font(pos)->GetSize(&size);
        font(pos)->GetBold(&isBold);
        font(pos)->GetPosition(&offset);
        EXPECT_EQ(24 * 20, size);
        EXPECT_EQ(pos == 0, isBold != 0);
        EXPECT_LT(offset, 0) << "subscript";
    }
}

// The box that was ticked took the place of another one, which took its effect away again.
TEST(FontDialog, goesFromOneKindOfCapitalsToTheOther)
{
    // Both rounds work on the same text: the first goes from all capitals to small ones, and the
    // second starts from that result and goes back.
    Text text(QStringLiteral("one"));
    zbase::tv_stdptr<IKTextFont> font;
    // Fetches the font anew and returns the pair of small and all capitals; the outer font is left
    // holding what was read.
    const auto capitals = [&] {
        font.reset();
        text.all->GetTextFont(font.put(), 0);
        int small = 0, all = 0;
        font->GetSmallCaps(&small);
        font->GetAllCaps(&all);
        return std::pair(small, all);
    };
    // Called for its effect on font, which would be null in the next line without it.
    capitals();
    font->SetAllCaps(1);
    text.stream->SetTextFont(std::array { TxBeanGCPRange { 0, 3 } }.data(), 1, font.get(), TxMerge, 0, 0, nullptr);
    for (const auto &[name, expected] : { std::pair { "S&mall caps", std::pair(1, 0) }, std::pair { "&All caps", std::pair(0, 1) } }) {
        KxFontDlg dialog;
        dialog.Set_ObjParam(text.all.get());
        ASSERT_EQ(S_OK, dialog.dialogUpdate());
        for (QCheckBox *box : dialog.findChildren<QCheckBox *>()) {
            // The caption is compared with its ampersand, as the mnemonic is part of text().
            if (box->text() == QLatin1String(name))
                box->click();
        }
        dialog.accept();
        EXPECT_EQ(expected, capitals()) << name;
    }
}

TEST(HyperlinkDialog, completesAddressesAndMailLinks)
{
    // "notes.txt" looks like a host but its ending is not among the known ones, and
    // "/tmp/example.com" is a path by its first character, so both stay as typed. Spaces around an
    // address go.
    const struct {
        const char *typed, *link;
    } cases[] = {
        { " www.example.org ", "https://www.example.org" },
        { "example.com/a?b", "https://example.com/a?b" },
        { "http://example.com", "http://example.com" },
        { "notes.txt", "notes.txt" },
        { "../notes/plan.pptx", "../notes/plan.pptx" },
        { "/tmp/example.com", "/tmp/example.com" },
        { "", "" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(QString(c.link), KxHyperlinkDlg::completeAddress(c.typed));

    QString address, subject;
    // The subject holds both characters that separate fields, so it survives the way back only if
    // they are encoded.
    const QString link = KxHyperlinkDlg::composeMail("a@b.org", "Plans & costs?");
    EXPECT_FALSE(link.contains(" & "));
    ASSERT_TRUE(KxHyperlinkDlg::parseMail(link, &address, &subject));
    EXPECT_EQ("a@b.org", address);
    EXPECT_EQ("Plans & costs?", subject);
    EXPECT_FALSE(KxHyperlinkDlg::parseMail("https://a@b.org", &address, &subject));
    // The other field stands once behind and once before the subject; both times the rebuilt link
    // has the subject first and the copy after it.
    for (const char *former : { "mailto:a@b.org?subject=Hi%20there&cc=c@d.org", "mailto:a@b.org?cc=c@d.org&subject=Hi%20there" }) {
        ASSERT_TRUE(KxHyperlinkDlg::parseMail(former, &address, &subject));
        EXPECT_EQ("Hi there", subject);
        EXPECT_EQ("mailto:a@b.org?subject=Hi%20there&cc=c@d.org", KxHyperlinkDlg::withOtherFields(KxHyperlinkDlg::composeMail(address, subject), former));
    }
}

TEST(SymbolDialog, insertsTheChosenSymbolWithItsFont)
{
    // Plays the place in the text: it reports the euro sign as the present character, leaves the
    // font name unset, and records what is inserted. Declared before the dialog, it outlives it.
    struct Place : zbase::KFakeUnknown<ISymbolSelection> {
        HRESULT QueryInterface(const GUID &, void **out) override { return *out = static_cast<ISymbolSelection *>(this), S_OK; }
        HRESULT getCurrent(BSTR *, int *character, int *) override { return *character = 0x20AC, S_OK; }
        HRESULT insert(const WCHAR *name, int character, int) override
        {
            font = QString::fromUtf16(name);
            inserted = character;
            return S_OK;
        }
        HRESULT setSelection(IUnknown *) override { return S_OK; }
        QString font;
        int inserted = 0;
    } place;
    KxSymbolDlg dialog;
    dialog.Set_ObjParam(&place);
    // Presses whichever button is the default one, as Return would.
    const auto insert = [&dialog] {
        for (auto *button : dialog.findChildren<QPushButton *>()) {
            if (button->isDefault())
                button->click();
        }
    };
    insert();
    EXPECT_EQ(0x20AC, place.inserted) << "the character that was selected in the text";
    EXPECT_EQ(QString(), place.font) << "that of the text, as nobody chose one";
    place.inserted = 0;
    // Runs only where this font is installed. The clef lies above 0xFFFF and takes two UTF-16
    // units, so this shows that the whole code point gets through.
    if (const QString music = QStringLiteral("Noto Music"); QFontDatabase().hasFamily(music)) {
        auto *signs = dialog.findChild<KSymbolGrid *>();
        signs->setFontAndBlock(music, -1);
        signs->setSelectedCell(signs->cellOf(0x1D11E));
        insert();
        EXPECT_EQ(0x1D11E, place.inserted) << "a clef";
    }
    auto *fonts = dialog.findChild<QFontComboBox *>();
    // Chooses the font that is current already: the signal alone makes it a choice, and from then
    // on its name goes along with the symbol.
    Q_EMIT fonts->activated(fonts->currentIndex());
    insert();
    EXPECT_EQ(fonts->currentFont().family(), place.font);
}

TEST(NumberField, aDoubleClickTakesTheWholeNumberWithoutItsUnit)
{
    KDoubleSpinBoxBase field;
    field.setSuffix(QStringLiteral(" cm"));
    field.setValue(9.69);
    // Two pixels from the right edge of the edit; wherever the click lands, the number must be
    // selected whole, neither cut at its decimal point nor with " cm".
    const QPointF atPoint(field.lineEdit()->width() - 2, 4);
    QMouseEvent click(QEvent::MouseButtonDblClick, atPoint, Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(field.lineEdit(), &click);
    EXPECT_EQ(QStringLiteral("9.69"), field.lineEdit()->selectedText());
}

TEST(FontField, takesFontsOfOtherComputers)
{
    KFontComboBoxEx field;
    // A name that need not be installed here must come back unchanged and not be swapped for a
    // similar font.
    field.selectFont(QStringLiteral("Fonts of Our House"));
    EXPECT_EQ(QStringLiteral("Fonts of Our House"), field.family());
    field.lineEdit()->setText(QStringLiteral("DejaVu Sans Light"));
    EXPECT_EQ(QStringLiteral("DejaVu Sans Light"), field.family());
    field.lineEdit()->setText(QStringLiteral("P052 [urw]"));
    EXPECT_EQ(QStringLiteral("P052"), field.family()) << "vendors are no part of names elsewhere";
}

TEST(FontField, namesFontsOfPresentationsAsTheseDo)
{
    if (strangerFont().isEmpty())
        GTEST_SKIP();
    // Puts the same font data under a given name into an embedded font, so that a family can
    // appear at a chosen moment.
    const auto bring = [](const char *name) { return TxEmbeddedFonts::OfDocument({ wrapped(strangerFont(), QString::fromLatin1(name), 0) }); };
    bring("Lindena");
    KFontComboBoxEx field;
    bring("Lindenb"); // while the list is there
    // Lets waiting events run, so that the existing list can take in the second font.
    QCoreApplication::processEvents();
    for (const char *name : { "Lindena", "Lindenb" }) {
        EXPECT_LE(0, field.findText(QString::fromLatin1(name), Qt::MatchExactly));
        // findText gives -1 when nothing fits, so this demands that no entry carries the name with
        // an addition in brackets.
        EXPECT_GT(0, field.findText(QString::fromLatin1(name) + " (", Qt::MatchStartsWith));
    }
}
