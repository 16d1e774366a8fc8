#include "core/drawing/document_for_tests.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/svg.h"
#include "core/paint/variant_image.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QImage>
#include <QTemporaryDir>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

/// Counts how often somebody fetched the bytes.
class Counted : public zbase::ByteSource {
public:
    Counted(const QByteArray &bytes, int *reads)
        : m_bytes(zbase::byteSource(bytes))
        , m_reads(reads)
    {
    }
    int64_t size() const override { return m_bytes->size(); }
    uint32_t checksum() const override { return m_bytes->checksum(); }
    QByteArray read() const override
    {
        ++*m_reads;
        return m_bytes->read();
    }

private:
    zbase::ByteSourcePtr m_bytes;
    int *m_reads;
};

}

TEST(PictureStore, sharesEqualPicturesAndReadsLate)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    IKPictureStore *store = document->drawings->pictureStore();
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    tv_stdptr<IKBlipAtom> red, again, blue;
    ASSERT_EQ(S_OK, store->createFromImage(BlipPng, image, red.put()));
    const QByteArray bytes = red->source()->read();

    int reads = 0;
    ASSERT_EQ(S_OK, store->create(BlipPng, std::make_shared<Counted>(bytes, &reads), again.put()));
    EXPECT_EQ(red, again);
    image.fill(Qt::blue);
    ASSERT_EQ(S_OK, store->createFromImage(BlipPng, image, blue.put()));
    reads = 0;
    tv_stdptr<IKBlipAtom> late;
    ASSERT_EQ(S_OK, store->create(BlipJpeg, std::make_shared<Counted>("no picture at all", &reads), late.put()));
    EXPECT_EQ(0, reads) << "nobody looked yet";
    EXPECT_TRUE(late->image().isNull());
    EXPECT_EQ(4, red->image().orgWidth());

    EXPECT_EQ(3, store->count());
    late.reset();
    EXPECT_EQ(2, store->count());
    EXPECT_EQ(STG_E_FILENOTFOUND, store->createFromFile(1, "/no/such/file.png", late.put(), 0));
}

TEST(PictureStore, otherFormatsAreConverted)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    const QTemporaryDir folder;
    QImage image(4, 3, QImage::Format_RGB32);
    image.fill(Qt::red);
    const QString scan = folder.filePath("scan.ppm"), packed = folder.filePath("drawing.svgz");
    ASSERT_TRUE(image.save(scan));
    QFile other(packed);
    other.open(QIODevice::WriteOnly);
    other.write(QByteArray::fromHex("1f8b08")); // a drawing could lead to other files
    other.close();
    tv_stdptr<IKBlipAtom> picture;
    ASSERT_EQ(S_OK, document->drawings->pictureStore()->createFromFile(1, scan, picture.put(), 0));
    EXPECT_EQ("png", picture->image().format());
    EXPECT_EQ(image, picture->image().toImage().convertToFormat(QImage::Format_RGB32));
    EXPECT_EQ(E_FAIL, document->drawings->pictureStore()->createFromFile(1, packed, picture.put(), 0));
}

TEST(Media, changesAreUndone)
{
    const auto document = ObjectRef<TestDocument>::adopt(new TestDocument);
    tv_stdptr<IKExObjAtom> sound;
    ASSERT_EQ(S_OK, document->drawings->createMedia(MediaSound, sound.put()));
    sound->setText(MediaLink, "a.mp3");
    {
        TestStep step(*document.get());
        sound->setText(MediaLink, "b.mp3");
        sound->SetProperty(MediaLoop, 1);
    }
    document->tool->Undo(0, 1);
    EXPECT_EQ("a.mp3", sound->text(MediaLink));
    ZVALUE loop = 7;
    EXPECT_EQ(E_FAIL, sound->GetProperty(MediaLoop, &loop));
    EXPECT_EQ(7, loop);
    document->tool->Redo(0, 1);
    EXPECT_EQ("b.mp3", sound->text(MediaLink));
    EXPECT_EQ(1u, document->drawings->media().size());
    document->tool->ResetUndo();
    sound.reset();
    EXPECT_TRUE(document->drawings->media().empty());
}

TEST(Svg, recoloursWhatIsPainted)
{
    const QByteArray source = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 10 10'><style>.a{fill:#111}</style>"
                              "<path class='a' d='M0 0h5v10h-5z'/><path fill='none' d='M0 0'/>"
                              "<rect x='5' width='5' height='10' style='fill:blue;stroke:red'/></svg>";
    tv_stdptr<IKBlipAtom> atom = createBlipAtom(BlipSvg, zbase::byteSource(source));
    Svg svg(atom.get());
    const SchemeColorInterpreter none;
    EXPECT_EQ(atom, svg.getLatestBilpAtom(none));
    svg.setFillColor(Color::fromRgb(0x00FF00));
    const QByteArray result = svg.getLatestBilpAtom(none)->source()->read();
    EXPECT_EQ(3, result.count("#00ff00")) << result.constData();
    EXPECT_TRUE(result.contains("fill=\"none\"") && result.contains("stroke:red"));
    EXPECT_FALSE(result.contains("#111") || result.contains("blue"));

    svg.setFillType(FillGradient);
    svg.setGradientStopList({ { Color::fromRgb(0xFF0000), 0 }, { Color::fromRgb(0x0000FF), 1 } });
    const QImage seen = svg.getLatestBilpAtom(none)->image().toImage({ 100, 100 });
    ASSERT_FALSE(seen.isNull());
    EXPECT_GT(seen.pixelColor(seen.width() / 10, seen.height() / 2).red(), 200);
    EXPECT_GT(seen.pixelColor(seen.width() * 9 / 10, seen.height() / 2).blue(), 200);
}
