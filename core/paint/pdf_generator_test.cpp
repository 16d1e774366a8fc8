/*
 * Exports small PDF documents through ZavPDFGenerator and reads the results back to check them.
 * The tests that draw follow one order: beginDocument, then startPage, paintDevice, a painter and
 * endPage for each page, and endDocument, which puts the file under its name. The fixture holds a
 * temporary folder and the one output path that writing and reading share. What was written is
 * then examined in two ways: its objects through qpdf, and its look or text through the command
 * line tools pdftoppm and pdftotext. Lengths given to the generator are twips, 20 to a point and
 * 1440 to an inch, while qpdf answers in points.
 */
#include "core/paint/pdf_generator.h"

#include "core/base/com_object.h"
#include "core/base/variant.h"
#include "core/paint/document_structure.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"

#include <QBuffer>
#include <QFile>
#include <QImage>
#include <QProcess>
#include <QRegularExpression>
#include <QSet>
#include <QTemporaryDir>

// The qpdf headers read this macro, so it has to stand before the first of them.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFEmbeddedFileDocumentHelper.hh>
#include <qpdf/QPDFOutlineDocumentHelper.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>

#include <gtest/gtest.h>

using namespace zpt;

namespace {

struct PdfDocument : testing::Test {
    QTemporaryDir folder;
    // Members are initialised in the order of their declaration, so the folder must stay above the
    // path that is built from it.
    QString path = folder.filePath("out.pdf");

    /// Pages of different sizes, each with a painter of its own.
    static void paint(CommonGenerator &pdf, int pages)
    {
        // Page i is 14400 + 1440 * i twips wide, that is 720, 792 and 864 points for three pages,
        // so a test can tell pages apart by their width. The red value 200 - 50 * i stays a valid
        // colour for up to five pages.
        for (int i = 0; i < pages; ++i) {
            pdf.startPage(14400 + 1440 * i, 10800);
            QPaintDevice *device = pdf.paintDevice();
            // A fatal assertion leaves only this function, not the test that called it, which goes
            // on to its next line.
            ASSERT_TRUE(device);
            PainterExt painter;
            ASSERT_TRUE(painter.begin(device));
            EXPECT_TRUE(drawing::IsPdfEngine(&painter));
            painter.setupPageCoordinate();
            painter->setClipRect(QRect(0, 0, 7200, 10800));
            painter->fillRect(QRect(1440, 1440, 14400, 1440), QColor(200 - 50 * i, 0, 0));
            painter->setFont(QFont("DejaVu Sans", 40));
            painter->drawText(2000, 5000, QStringLiteral("Page %1").arg(i + 1));
            // The painter has to let go of the device before endPage. Tests that don't end their
            // painter by hand close its scope at this point instead.
            painter.end();
            pdf.endPage();
        }
    }
    /// As another program draws it.
    QImage firstPage(int dpi = 10) const
    {
        // With -singlefile the tool draws just the first page and adds no page number to the name,
        // so the result is picture + ".png". At the usual 10 dots per inch a pixel is 144 twips
        // wide, and a page of 14400 by 7200 twips becomes 100 by 50 pixels. If the tool can't run
        // in a fresh folder, the image is null and its size is empty.
        const QString picture = folder.filePath("page");
        QProcess::execute("pdftoppm", { "-r", QString::number(dpi), "-png", "-singlefile", path, picture });
        return QImage(picture + ".png");
    }
    // The returned pages refer to the caller's QPDF, which therefore has to outlive them. A null
    // password means none, and processFile throws when the password doesn't fit.
    std::vector<QPDFPageObjectHelper> open(QPDF &pdf, const char *password = nullptr)
    {
        pdf.processFile(QFile::encodeName(path).constData(), password);
        return QPDFPageDocumentHelper(pdf).getAllPages();
    }
};

}

TEST_F(PdfDocument, pagesEndWhereTheirGroundDoes)
{
    ZavPDFGenerator pdf(nullptr, 0);
    ASSERT_EQ(S_OK, pdf.beginDocument(path, 0, 0));
    // In points this is 841.89 by 1190.55. The tolerance of 0.01 below would notice a page rounded
    // to whole points, since 842 is already 0.11 too wide.
    const QSizeF paper(16837.8, 23811); // 297 by 420 millimetres
    pdf.startPage(paper.width(), paper.height());
    ASSERT_TRUE(pdf.paintDevice());
    pdf.endPage();
    ASSERT_EQ(S_OK, pdf.endDocument());
    QPDF file;
    const auto box = open(file).at(0).getMediaBox().getArrayAsRectangle();
    EXPECT_NEAR(paper.width() / 20, box.urx - box.llx, 0.01);
    EXPECT_NEAR(paper.height() / 20, box.ury - box.lly, 0.01);
}

TEST_F(PdfDocument, saysWhatPicturesShow)
{
    ZavPDFGenerator pdf(nullptr, 0);
    ASSERT_EQ(S_OK, pdf.beginDocument(path, 0, 0));
    pdf.startPage(14400, 10800);
    {
        PainterExt painter(pdf.paintDevice());
        // Both parts stand in one declaration so that they nest: inner is destroyed first, then
        // outer, and the painter they use last of all.
        const DocumentPart outer(painter.operator->(), { PartKind::Figure, QStringLiteral("Größe") }), inner(painter.operator->(), PartKind::Paragraph);
        painter->fillRect(QRect(1440, 1440, 14400, 1440), Qt::red);
    }
    pdf.endPage();
    ASSERT_EQ(S_OK, pdf.endDocument());
    QPDF file;
    open(file);
    // The first /K leads from the root of the structure to its top element, the second to that
    // element's children. One child is expected, the figure, because the paragraph lies within it
    // and not beside it.
    QPDFObjectHandle parts = file.getRoot().getKey("/StructTreeRoot").getKey("/K").getKey("/K");
    ASSERT_EQ(1, parts.getArrayNItems());
    EXPECT_EQ("Größe", parts.getArrayItem(0).getKey("/Alt").getUTF8Value());
}

TEST_F(PdfDocument, hasItsPagesLinksAndAttachments)
{
    QFile attached(folder.filePath("notes.txt"));
    ASSERT_TRUE(attached.open(QIODevice::WriteOnly) && attached.write("hello") == 5);
    attached.close();
    {
        // The generator is gone before the file is read, so the checks below see only what reached
        // the disk.
        ZavPDFGenerator pdf(nullptr, 0);
        ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
        paint(pdf, 3);
        pdf.createAnnotation(CommonAnnotation::Link, { { 1440, 1440, 1440, 720 } }, 0)->setDestination(2, 0, { 0 });
        // The address holds a letter outside ASCII and a space. Both must arrive percent-encoded,
        // while the question mark and the equals sign keep their meaning and stay.
        pdf.createAnnotation(CommonAnnotation::Link, { { 0, 0, 1440, 720 } }, 1)
            ->setUri(QString::fromUtf8("https://example.org/ä?a=b c"));
        // The document has three pages, so this link leads nowhere and must be left out. The check
        // of page 1 below therefore finds one link and not two.
        pdf.createAnnotation(CommonAnnotation::Link, { { 0, 0, 1440, 720 } }, 1)
            ->setDestination(9, 0, {}); // no such page
        pdf.addBookmark(QString::fromUtf8("Größe"), 2);
        pdf.addBookmark(QStringLiteral("Again"), 0);
        pdf.setAttachmentFiles({ attached.fileName() });
        EXPECT_FALSE(QFile::exists(path));
        ASSERT_EQ(S_OK, pdf.endDocument());
    }
    QPDF pdf;
    auto pages = open(pdf);
    ASSERT_EQ(3u, pages.size());
    EXPECT_NEAR(720, pages[0].getMediaBox().getArrayAsRectangle().urx, 0.1);
    EXPECT_NEAR(864, pages[2].getMediaBox().getArrayAsRectangle().urx, 0.1);

    auto links = pages[0].getAnnotations("/Link");
    ASSERT_EQ(1u, links.size());
    // Annotations are given in twips from the top, PDF counts points from the bottom. The
    // rectangle starts 1440 twips, or 72 points, below the top of a page 10800 / 20 = 540 points
    // high, so its upper edge lies at 468.
    EXPECT_NEAR(540 - 72, links[0].getRect().ury, 0.1) << "measured from the lower edge";
    // The destination must refer to the page object itself. Object numbers can be compared here
    // because both sides come from the same QPDF.
    EXPECT_EQ(
        pages[2].getObjectHandle().getObjGen(), links[0].getObjectHandle().getKey("/Dest").getArrayItem(0).getObjGen());
    links = pages[1].getAnnotations("/Link");
    ASSERT_EQ(1u, links.size());
    EXPECT_EQ(
        "https://example.org/%C3%A4?a=b%20c", links[0].getObjectHandle().getKey("/A").getKey("/URI").getStringValue());
    const auto bookmarks = QPDFOutlineDocumentHelper(pdf).getTopLevelOutlines();
    ASSERT_EQ(2u, bookmarks.size());
    EXPECT_EQ("Größe", QPDFOutlineObjectHelper(bookmarks[0]).getTitle());
    EXPECT_EQ(pages[2].getObjectHandle().getObjGen(), QPDFOutlineObjectHelper(bookmarks[0]).getDestPage().getObjGen());
    // The attachment is listed under its bare file name, without the folder it was taken from.
    EXPECT_EQ(1u, QPDFEmbeddedFileDocumentHelper(pdf).getEmbeddedFiles().count("notes.txt"));
}

TEST_F(PdfDocument, linksLeadWhereTheyDidBefore)
{
    // Relative paths stay relative and only have their spaces encoded, an absolute path becomes a
    // file address, a name that starts with www gets http in front, and an address that has a
    // scheme is left alone.
    const struct { const char *given, *written; } cases[] = {
        { "Exhibit1.pdf", "Exhibit1.pdf" }, { "exhibits/Exhibit 2.pdf", "exhibits/Exhibit%202.pdf" }, { "../other deck.pptx", "../other%20deck.pptx" },
        { "/home/a b.pdf", "file:///home/a%20b.pdf" }, { "www.example.org", "http://www.example.org" }, { "mailto:a@example.org", "mailto:a@example.org" },
    };
    ZavPDFGenerator pdf(nullptr, 0);
    ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
    paint(pdf, 1);
    for (const auto &c : cases)
        pdf.createAnnotation(CommonAnnotation::Link, { { 0, 0, 1440, 720 } }, 0)->setUri(QLatin1String(c.given));
    ASSERT_EQ(S_OK, pdf.endDocument());
    QPDF read;
    auto links = open(read)[0].getAnnotations("/Link");
    // The links are compared by index with the cases, in the order they were created, so their
    // number has to agree before the loop may run.
    ASSERT_EQ(std::size(cases), links.size());
    for (size_t i = 0; i < links.size(); ++i)
        EXPECT_EQ(cases[i].written, links[i].getObjectHandle().getKey("/A").getKey("/URI").getStringValue());
}

TEST_F(PdfDocument, holdsWhatIsSeenAndNoMore)
{
    QByteArray photo;
    QBuffer file(&photo);
    file.open(QIODevice::WriteOnly);
    QImage pixels(64, 48, QImage::Format_RGB32);
    pixels.fill(Qt::red);
    ASSERT_TRUE(pixels.save(&file, "JPEG"));
    const QByteArray plain = photo;
    // The block goes in after the two bytes that start a JPEG. Its length field says 14: two bytes
    // for itself, six for the Exif header and six for the text; the marker makes it 16. The size
    // is passed because the block contains zero bytes, and the literal is split so that the E of
    // Exif isn't read as another hexadecimal digit.
    photo.insert(2, QByteArray("\xFF\xE1\0\x0E" "Exif\0\0MYHOME", 16));
    // Decoders stop at the end of the picture and ignore these bytes. The document must hold
    // neither them nor the inserted block, just the bytes kept in plain.
    photo.append("another picture");
    pixels = QImage::fromData(photo);
    QImage shadow(100, 100, QImage::Format_ARGB32_Premultiplied);
    shadow.fill(0);
    // Each column has the same colour and an opacity of twice its x, from 0 to 198, so all that
    // varies is the transparency.
    for (int x = 0; x < 100; ++x)
        QPainter(&shadow).fillRect(x, 0, 1, 100, QColor(10, 80, 200, x * 2));

    ZavPDFGenerator pdf(nullptr, 0);
    ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
    pdf.startPage(14400, 10800);
    PainterExt painter(pdf.paintDevice());
    painter.setupPageCoordinate();
    {
        // The original bytes are offered only while this scope lasts, so the pictures drawn after
        // it aren't taken for the photo.
        const OriginalPicture original(painter.painter(), [&] { return photo; });
        painter->drawImage(QRectF(0, 0, 1000, 1000), pixels);
    }
    painter->drawImage(QRectF(2000, 0, 1000, 1000), shadow);
    QImage plan(200, 100, QImage::Format_RGB32);
    plan.fill(Qt::white);
    QPainter(&plan).drawLine(0, 0, 199, 99);
    painter->drawImage(QRectF(4000, 0, 1000, 500), plan);
    // The left half is blue that shines through, the right half, from column 45 on, is opaque
    // yellow.
    QImage veil(90, 40, QImage::Format_ARGB32_Premultiplied);
    veil.fill(QColor(0, 0, 255, 80));
    QPainter(&veil).fillRect(45, 0, 45, 40, QColor(255, 255, 0));
    painter->drawImage(QRectF(5000, 0, 900, 400), veil);
    painter->setBrush(Qt::black);
    // An empty path has nothing to fill, and the reader must find nothing to complain about
    // either: its error output is compared with an empty string below.
    painter->drawPath({});
    // Set after the pictures so that it doesn't cut them. It reaches from 2000 to 4000, so the
    // text at 3500 is inside and the one at 8000 outside, and the latter must not even be found by
    // a search for text.
    painter->setClipRect(QRect(0, 2000, 7200, 2000));
    painter->setFont(QFont("DejaVu Sans", 40));
    painter->drawText(1000, 3500, "seen");
    painter->drawText(1000, 8000, "cropped");
    painter.end();
    pdf.endPage();
    ASSERT_EQ(S_OK, pdf.endDocument());

    QPDF read;
    QSet<int> widths;
    for (auto &[name, image] : open(read)[0].getPageImages()) {
        const int width = image.getDict().getKey("/Width").getIntValueAsInt();
        widths.insert(width);
        if (width == plan.width()) {
            EXPECT_EQ("/FlateDecode", image.getDict().getKey("/Filter").unparse()) << "lines stay sharp";
        }
        if (width == veil.width()) {
            // qpdf_dl_all undoes lossy compression too, which leaves three bytes for each pixel.
            const auto colors = image.getStreamData(qpdf_dl_all);
            ASSERT_EQ(size_t(90 * 40 * 3), colors->getSize());
            // This is the red value of column 42 in row 20, at byte (1800 + 42) * 3 = 5526. Blue
            // has no red and yellow has it in full. Column 42 lies in the same 8 pixel block of a
            // JPEG, 40 to 47, as the border at 45, so lossy compression would let the yellow bleed
            // into it.
            EXPECT_NEAR(0, colors->getBuffer()[(20 * 90 + 42) * 3], 12) << "what shines through isn't blurred";
        }
        if (width == pixels.width()) {
            // The stream is taken as stored, without decoding, because the photo must be passed on
            // byte for byte and not compressed anew.
            const auto bytes = image.getRawStreamData();
            EXPECT_EQ(plain, QByteArray(reinterpret_cast<const char *>(bytes->getBuffer()), int(bytes->getSize())));
        }
    }
    // The widths belong to the photo, the shadow, the plan and the veil. The shadow's transparency
    // is in a mask that hangs on the image and isn't listed as a picture of the page.
    EXPECT_EQ((QSet<int> { 64, 1, 200, 90 }), widths) << "a shadow needs one pixel of colour";
    QProcess reader;
    reader.start("pdftotext", { path, "-" });
    ASSERT_TRUE(reader.waitForFinished());
    EXPECT_EQ("seen", reader.readAll().trimmed().toStdString());
    EXPECT_EQ("", reader.readAllStandardError().toStdString());
    for (QPDFObjectHandle &font : read.getAllObjects()) {
        if (font.isDictionary() && font.hasKey("/DescendantFonts")) {
            // Six capitals and a plus sign before the name mark a font of which only a part is
            // embedded.
            EXPECT_TRUE(QRegularExpression("^/[A-Z]{6}\\+DejaVuSans$").match(font.getKey("/BaseFont").getName().c_str()).hasMatch()) << "it holds four letters";
        }
    }
}

TEST_F(PdfDocument, gradientsFadeWhereTheyShould)
{
    {
        ZavPDFGenerator pdf(nullptr, 0);
        ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
        pdf.startPage(14400, 7200);
        PainterExt painter(pdf.paintDevice());
        painter.setupPageCoordinate();
        QLinearGradient gradient(0, 0, 1, 0);
        gradient.setColorAt(0, Qt::red);
        gradient.setColorAt(1, QColor(255, 0, 0, 0));
        QBrush brush(gradient);
        for (const double stretched : { 1.0, 0.5 }) { // the second one keeps no right angle
            // The second matrix maps x to 7200x + 7200 and y to 3600x + 3600y. It slants the
            // gradient's square, but points of equal colour still lie on vertical lines, so the
            // same columns can be checked for both areas.
            brush.setTransform(QTransform(7200, stretched < 1 ? 3600 : 0, 0, 7200 * stretched, 7200, 0));
            painter->fillRect(QRectF(7200, stretched < 1 ? 3600 : 0, 7200, 3600), brush);
        }
        // The pen's gradient runs from 0 to 7200, and its line covers 900 to 2700 twips from the
        // top, which is why row 12 is looked at below.
        brush.setTransform(QTransform::fromScale(7200, 7200));
        painter->setPen(QPen(brush, 1800, Qt::SolidLine, Qt::FlatCap));
        painter->drawLine(0, 1800, 7200, 1800);
        painter.end();
        pdf.endPage();
        ASSERT_EQ(S_OK, pdf.endDocument());
    }
    const QImage page = firstPage();
    ASSERT_EQ(QSize(100, 50), page.size());
    // Row 10 crosses the upright gradient and row 40 the slanted one. Red over white shows its
    // transparency as green: column 75 lies at 10800 twips, halfway from 7200 to 14400, so about
    // 128 is expected there.
    for (const int y : { 10, 40 }) {
        EXPECT_LT(qGreen(page.pixel(52, y)), 60) << y;
        EXPECT_NEAR(qGreen(page.pixel(75, y)), 128, 30) << y;
        EXPECT_GT(qGreen(page.pixel(97, y)), 200) << y;
    }
    EXPECT_LT(qGreen(page.pixel(2, 12)), 60) << "lines, too";
    EXPECT_GT(qGreen(page.pixel(47, 12)), 200);
}

TEST_F(PdfDocument, clearPartsOfPicturesStayClear)
{
    QImage grid(200, 100, QImage::Format_ARGB32_Premultiplied);
    // A clear pixel of this format has zero for its colours as well, so it would turn black if its
    // transparency got lost.
    grid.fill(Qt::transparent);
    for (int x = 0; x < grid.width(); x += 5) { // pale lines of many colours
        for (int y = 0; y < grid.height(); ++y)
            grid.setPixelColor(x, y, QColor(200 + (x * 7 + y * 3) % 50, 200 + (x + y * 5) % 50, 230, 120));
    }
    for (const InkColors colors : { InkColors::All, InkColors::Greys }) {
        ZavPDFGenerator pdf(nullptr, 0);
        ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
        pdf.startPage(14400, 7200);
        {
            PainterExt painter(pdf.paintDevice());
            // The device passes on to the painter above it and is painted on by the one below.
            // Leaving the scope ends them from the inside out, before endPage.
            PageDevice inked(painter.painter(), colors);
            PainterExt filtered(&inked);
            filtered.setupPageCoordinate();
            QBrush brush;
            brush.setTextureImage(grid);
            // 200 by 100 pixels times 72 fill the page with exactly one copy of the grid. The
            // page's pixel 50 then covers columns 100 and 101, one pale and one clear, and must
            // come out nearly white.
            brush.setTransform(QTransform::fromScale(72, 72));
            filtered->fillRect(QRectF(0, 0, 14400, 7200), brush);
        }
        pdf.endPage();
        ASSERT_EQ(S_OK, pdf.endDocument());
        EXPECT_GT(qGray(firstPage().pixel(50, 25)), 245) << int(colors);
    }
}

TEST_F(PdfDocument, plansKeepTheirHatching)
{
    // The rotation turns the pattern's upright stripes into level ones: red from 0 to 20, clear to
    // 40, then red again. One unit becomes one pixel, hence rows 10, 30 and 45. Without the
    // rotation columns 5, 50 and 95 would all be red, and row 30 would fail.
    const VariantImage plan = VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' width='100' height='50'>"
        "<pattern id='p' width='40' height='40' patternUnits='userSpaceOnUse' patternTransform='rotate(90)'><rect width='20' height='40' fill='red'/></pattern>"
        "<rect width='100' height='50' fill='url(#p)'/></svg>");
    {
        ZavPDFGenerator pdf(nullptr, 0);
        ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
        pdf.startPage(14400, 7200);
        PainterExt painter(pdf.paintDevice());
        painter.setupPageCoordinate();
        plan.render(&painter, QRectF(0, 0, 14400, 7200));
        painter.end();
        pdf.endPage();
        ASSERT_EQ(S_OK, pdf.endDocument());
    }
    const QImage page = firstPage();
    ASSERT_EQ(QSize(100, 50), page.size());
    for (const int x : { 5, 50, 95 }) {
        EXPECT_LT(qGreen(page.pixel(x, 10)), 60) << x;
        EXPECT_GT(qGreen(page.pixel(x, 30)), 200) << x;
        EXPECT_LT(qGreen(page.pixel(x, 45)), 60) << x;
    }
}

/// Readers draw whatever an area touches, and lines at least a pixel wide: hundreds of slivers were words that no screen showed.
TEST_F(PdfDocument, showsWhatScreensDo)
{
    // Each case gets a cell of one inch, 96 pixels of 15 twips, and draws in the 1240 twips within
    // its margins.
    constexpr int Cell = 1440, Inset = 100, Side = Cell - 2 * Inset, Dpi = 96; // twips
    const auto bars = [](double thick, double apart) {
        QPainterPath path;
        for (double y = 0; y < Side; y += apart)
            path.addRect(0, y, Side, thick);
        return path;
    };
    const auto lines = [](double apart) {
        QPainterPath path;
        for (double y = 0; y < Side; y += apart) {
            path.moveTo(0, y);
            path.lineTo(Side, y);
        }
        return path;
    };
    const auto svg = [](PainterExt &p, const QByteArray &content) {
        VariantImage::fromRawData("<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 100 100'>" + content + "</svg>").render(&p, QRectF(0, 0, Side, Side));
    };
    QLinearGradient fading(0, 0, Side, 0);
    fading.setColorAt(0, Qt::transparent);
    fading.setColorAt(1, Qt::black);
    QLinearGradient coloured = fading;
    coloured.setColorAt(0, Qt::red);
    // Dash lengths count in pen widths: 1e-7 * 1240 gives dashes of about 0.0001 twips, 12.4 twips
    // apart. Flat caps add nothing to their length.
    QPen dashes(Qt::black, Side, Qt::CustomDashLine, Qt::FlatCap);
    dashes.setDashPattern({ 1e-7, 0.01 });
    QImage row(100, 1, QImage::Format_RGB32);
    row.fill(Qt::black);
    QFont font("DejaVu Sans");
    font.setPixelSize(1000);

    // Unseen must leave both sides practically blank, and Seen must look alike on both. Widened
    // must show on the screen as well, but the document may be darker by any amount and just not
    // much lighter.
    enum { Unseen, Seen, Widened };
    const struct {
        const char *name;
        std::function<void(PainterExt &)> draw;
        int look;
    } cases[] = {
        { "slivers", [&](PainterExt &p) { p->fillPath(bars(0.001, 4), Qt::black); }, Unseen },
        { "slivers of a form that is seen", [&](PainterExt &p) {
            // A solid strip 100 twips wide carries slivers of 0.001 twips. The strip has to stay
            // while the slivers must not be broadened.
            QPainterPath comb({ 100, 0 });
            for (double y = 0; y < Side; y += 4)
                for (const QPointF &corner : { QPointF(100, y), QPointF(Side, y), QPointF(Side, y + 0.001), QPointF(100, y + 0.001) })
                    comb.lineTo(corner);
            comb.lineTo(0, Side);
            comb.lineTo(0, 0);
            p->fillPath(comb, Qt::black); }, Seen },
        { "each sliver by itself", [&](PainterExt &p) { for (double y = 0; y < Side; y += 4) p->fillRect(QRectF(0, y, Side, 0.001), Qt::black); }, Unseen },
        { "areas that cancel each other", [&](PainterExt &p) {
            QPainterPath path = bars(30, 60);
            // The copy runs the other way round, so under the winding rule each bar counts 1 - 1 =
            // 0 and isn't filled. Otherwise half the cell would be black.
            path.addPath(path.toReversed());
            path.setFillRule(Qt::WindingFill);
            p->fillPath(path, Qt::black); }, Unseen },
        { "lines", [&](PainterExt &p) { p->strokePath(lines(15), QPen(Qt::black, 0.001)); }, Unseen },
        { "lines of a drawing", [&](PainterExt &p) { svg(p, "<path d='" + QByteArray("m0 1h100m-100 0").repeated(99) + "' stroke='black' stroke-width='0.00005'/>"); }, Unseen },
        { "dashes", [&](PainterExt &p) { p->strokePath(QPainterPath({ 0, Side / 2 }), dashes); QPainterPath path({ 0, Side / 2.0 }); path.lineTo(Side, Side / 2.0); p->strokePath(path, dashes); }, Unseen },
        { "letters pressed flat", [&](PainterExt &p) {
            p->setFont(font);
            for (double y = 0; y < Side; y += 4) {
                p->save();
                p->translate(0, y);
                // Letters of 1000 units end up 0.001 twips high.
                p->scale(1, 1e-6);
                p->drawText(0, 0, "HH");
                p->restore();
            } }, Unseen },
        { "pictures pressed flat", [&](PainterExt &p) { for (double y = 0; y < Side; y += 4) p->drawImage(QRectF(0, y, Side, 0.001), row); }, Unseen },
        { "hairlines", [&](PainterExt &p) { p.strokePath(lines(60), QPen(Qt::black, 5)); }, Widened },
        { "thinnest lines of shapes", [&](PainterExt &p) { p.strokePath(lines(60), QPen(Qt::black, 0.1)); }, Widened },
        { "fading hairlines", [&](PainterExt &p) { p.strokePath(lines(60), QPen(fading, 5)); }, Seen },
        { "coloured hairlines", [&](PainterExt &p) { p.strokePath(lines(60), QPen(coloured, 15)); }, Seen },
        { "fading dashes", [&](PainterExt &p) { p.strokePath(lines(60), QPen(fading, 10, Qt::DashLine, Qt::FlatCap)); }, Seen },
        { "letters of a drawing", [&](PainterExt &p) { svg(p, "<text y='30' font-size='20'>Letters</text><text y='70' font-size='20'>Letters</text>"); }, Seen },
        { "fading letters of a drawing", [&](PainterExt &p) {
            svg(p, "<linearGradient id='g'><stop stop-opacity='0'/><stop offset='1'/></linearGradient><text y='70' font-size='50' fill='url(#g)'>HHH</text>"); }, Seen },
    };
    const int count = int(std::size(cases));
    // Screen and document go through the same drawing code, so that a difference can only come
    // from the device. The painter ends with the call, before endPage.
    const auto paint = [&](QPaintDevice *device) {
        PainterExt painter(device);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        painter.setupPageCoordinate();
        for (int i = 0; i < count; ++i) {
            painter->save();
            painter->translate(i * Cell + Inset, Inset);
            cases[i].draw(painter);
            painter->restore();
        }
    };
    QImage screen(count * Dpi, Dpi, QImage::Format_RGB32);
    screen.fill(Qt::white);
    // The image gets the resolution at which the page is drawn later, 96 / 0.0254 or 3780 dots per
    // metre, so that cells fall on the same pixels in both.
    screen.setDotsPerMeterX(qRound(Dpi / 0.0254));
    screen.setDotsPerMeterY(qRound(Dpi / 0.0254));
    paint(&screen);
    ZavPDFGenerator pdf(nullptr, 0);
    ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
    pdf.startPage(count * Cell, Cell);
    paint(pdf.paintDevice());
    pdf.endPage();
    ASSERT_EQ(S_OK, pdf.endDocument());
    const QImage page = firstPage(Dpi);
    ASSERT_EQ(screen.size(), page.size());
    // The mean darkness of a cell, from 0 for white to 255 for solid black; i runs through its
    // pixels row by row.
    const auto ink = [](const QImage &image, int cell) {
        double sum = 0;
        for (int i = 0; i < Dpi * Dpi; ++i)
            sum += 255 - qGray(image.pixel(cell * Dpi + i % Dpi, i / Dpi));
        return sum / Dpi / Dpi;
    };
    for (int i = 0; i < count; ++i) {
        const double seen = ink(screen, i), written = ink(page, i);
        EXPECT_EQ(cases[i].look != Unseen, seen > 1) << cases[i].name << ' ' << seen;
        // The allowed difference grows with the darkness: 1 for a blank cell, 21 for a mean of
        // 100.
        EXPECT_NEAR(seen, cases[i].look == Widened ? std::min(seen, written) : written, 1 + seen / 5) << cases[i].name;
    }
}

/// Handouts had a broad haze in place of the gridlines of charts, and solid frames in place of dotted ones.
TEST_F(PdfDocument, thinLinesStayThinOnSmallPages)
{
    constexpr int Side = 1440, Dpi = 1200; // twips
    // The pattern counts in pen widths, so dots and gaps are 40 twips each, about 33 pixels at
    // this resolution.
    QPen dotted(QColor(0, 0, 0, 128), 5, Qt::CustomDashLine, Qt::FlatCap);
    dotted.setDashPattern({ 8, 8 });
    for (const QPen &pen : { QPen(Qt::black, 0.5), QPen(QColor(0, 0, 0, 128), 5), dotted }) {
        ZavPDFGenerator pdf(nullptr, 0);
        ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
        pdf.startPage(Side, Side);
        {
            PainterExt painter(pdf.paintDevice());
            painter.setupPageCoordinate();
            QPainterPath line({ 0, Side / 2.0 });
            line.lineTo(Side, Side / 2.0);
            painter.strokePath(line, pen);
        }
        pdf.endPage();
        ASSERT_EQ(S_OK, pdf.endDocument());
        const QImage page = firstPage(Dpi);
        // Counts whatever is not quite white, so a faint but broad haze weighs as much as a black
        // line of the same breadth.
        int dots = 0;
        for (int i = 0; i < page.width() * page.height(); ++i)
            dots += qGray(page.pixel(i % page.width(), i / page.width())) < 250;
        EXPECT_GT(dots, page.width() / 2) << pen.widthF();
        // The limits are pixels per column on average. A line of 5 twips touches about five rows;
        // dotted, with half the columns empty, that makes 2.5, whereas a solid one in its place
        // would exceed 4.
        EXPECT_LT(dots, page.width() * (pen.style() == Qt::SolidLine ? 7 : 4)) << pen.widthF();
    }
}

TEST_F(PdfDocument, isProtectedAsAsked)
{
    ZavPDFGenerator pdf(nullptr, 0);
    // The flags name what is withheld: copying and fine printing. Coarse printing and changes
    // aren't named and must stay allowed below.
    pdf.setPermissions(CommonGenerator::Copying | CommonGenerator::GoodPrinting);
    pdf.setPasswords(QString::fromUtf8("öffnen"), "owner");
    ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
    paint(pdf, 1);
    ASSERT_EQ(S_OK, pdf.endDocument());

    QPDF locked;
    EXPECT_THROW(open(locked, "wrong"), std::exception);
    // A fresh QPDF is used after the refused attempt. The password is given as the UTF-8 bytes of
    // the one set above.
    QPDF opened;
    EXPECT_EQ(1u, open(opened, "öffnen").size());
    EXPECT_FALSE(opened.allowExtractAll());
    EXPECT_TRUE(opened.allowPrintLowRes());
    EXPECT_FALSE(opened.allowPrintHighRes());
    EXPECT_TRUE(opened.allowModifyOther());
}

TEST_F(PdfDocument, failuresLeaveWhatWasThere)
{
    QFile old(path);
    ASSERT_TRUE(old.open(QIODevice::WriteOnly) && old.write("old") == 3);
    old.close();
    // Declared outside the block of the generator that uses it, because the generator requires its
    // listener to live longer than itself.
    struct Cancel : zbase::KFakeUnknown<IKPdfExportNotify> {
        HRESULT Notify(int32_t code, VARIANT, VARIANT *result) override
        {
            // Only the question whether to cancel is answered; for other codes the result is left
            // untouched.
            if (code == MayCancel && result)
                result->vt = VT_BOOL, result->boolVal = VARIANT_TRUE;
            return S_OK;
        }
    } cancel;
    {
        ZavPDFGenerator pdf(&cancel, 0);
        ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
        pdf.startPage(100, 100);
        // After the cancellation there is nothing to paint on. The generator is then destroyed
        // without endDocument, and the three bytes of the old file must survive that.
        EXPECT_EQ(nullptr, pdf.paintDevice());
    }
    EXPECT_EQ(3, QFileInfo(path).size());
    ZavPDFGenerator pdf(nullptr, 0);
    // A failure is a negative HRESULT. The same generator must be able to begin again afterwards
    // with a path that can be written.
    EXPECT_LT(pdf.beginDocument("/nowhere/at/all.pdf", 72, 1), 0);

    // A range without pages gives a document without pages.
    ASSERT_EQ(S_OK, pdf.beginDocument(path, 72, 1));
    ASSERT_EQ(S_OK, pdf.endDocument());
    QPDF empty;
    // This time the old file is replaced, by a document that can be opened although startPage was
    // never called.
    EXPECT_EQ(0u, open(empty).size());
}
