// A format that another module brings: it keeps what it hears of a presentation, and tells it again.
#include "vyn/io/filters/filter_modules.h"

#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/content/attributes.h"
#include "vyn/io/content/content_source.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/filters/file_types.h"

#include <QFile>
#include <QRandomGenerator>

using zbase::tv_stdptr;

namespace {

constexpr uint32_t kFormat = 0x30000001;

HRESULT tellFormats(IKFormatRegistrar *formats)
{
    EXPECT_EQ(E_INVALIDARG, formats->add({ kFormat, ".pptx", "Taken", FilterOpen }));
    return formats->add({ kFormat, ".words", "Words", FilterOpen | FilterSave });
}

/// Tells the presentation that was kept for it.
class Teller : public IKFilterMediaInit, public IKContentSource {
    Z_MAP_BEGIN(Teller)
    Z_ITEM(IKFilterMediaInit)
    Z_ITEM(IKContentSource)
    Z_MAP_END
public:
    HRESULT initMedium(tagFILTERMEDIUM *medium, uint32_t) override
    {
        QFile file(medium->kind == MediumFile ? bstrToQString(medium->name) : QString());
        if (!file.open(QIODevice::ReadOnly) || file.readLine() != "words\n")
            return NotHandled;
        m_document = s_kept;
        return m_document ? S_OK : E_FAIL;
    }
    HRESULT Translate(IKContentHandler *handler) override { return m_document->Translate(handler); }

    static IKContentSource *s_kept;

private:
    IKContentSource *m_document = nullptr;
};
IKContentSource *Teller::s_kept = nullptr;

HRESULT createTeller(uint32_t id, IKFilterEventNotify *, IUnknown **out)
{
    EXPECT_EQ(id, kFormat);
    *out = static_cast<IKFilterMediaInit *>(zbase::KComObject<Teller>::create());
    return S_OK;
}

/// Writes how many slides it heard of.
class Hearer : public IKFilterMediaInit, public IKContentHandler {
    Z_MAP_BEGIN(Hearer)
    Z_ITEM(IKFilterMediaInit)
    Z_ITEM(IKContentHandler)
    Z_MAP_END
public:
    HRESULT initMedium(tagFILTERMEDIUM *medium, uint32_t) override
    {
        m_stream = medium->stream;
        return m_stream ? S_OK : E_FAIL;
    }
    HRESULT StartElement(uint32_t tag) override
    {
        m_slides += tag == content::Slide;
        return S_OK;
    }
    HRESULT AddAttributes(IKAttributes *) override { return S_OK; }
    HRESULT AddValue(const VARIANT *) override { return S_OK; }
    HRESULT EndElement(uint32_t) override { return S_OK; }
    HRESULT StartDocument(ZVALUE) override { return S_OK; }
    HRESULT EndDocument(BOOL) override
    {
        const QByteArray text = "words\n" + QByteArray::number(m_slides);
        uint32_t written = 0;
        return m_stream->Write(text.constData(), uint32_t(text.size()), &written);
    }

private:
    IStream *m_stream = nullptr;
    int m_slides = 0;
};

HRESULT createHearer(uint32_t, IKFilterEventNotify *, IUnknown **out)
{
    *out = static_cast<IKFilterMediaInit *>(zbase::KComObject<Hearer>::create());
    return S_OK;
}

/// How much markup the largest shape brings along.
struct KeptSize final : zbase::KUnknown<IKContentHandler> {
    HRESULT AddAttributes(IKAttributes *attributes) override
    {
        uint32_t id = 0;
        const VARIANT *value = nullptr;
        for (LONG i = 0; i < attributes->GetCount(); ++i) {
            // The number of bytes stands behind them.
            if (SUCCEEDED(attributes->GetAt(i, &id, &value)) && id == content::KeptShape && SUCCEEDED(attributes->GetAt(++i, &id, &value)))
                largest = qMax(largest, int(value->lVal));
        }
        return S_OK;
    }
    HRESULT StartElement(uint32_t) override { return S_OK; }
    HRESULT AddValue(const VARIANT *) override { return S_OK; }
    HRESULT EndElement(uint32_t) override { return S_OK; }
    HRESULT StartDocument(ZVALUE) override { return S_OK; }
    HRESULT EndDocument(BOOL) override { return S_OK; }

    int largest = 0;
};

}

TEST_F(ShapesTest, photosArentPackedWhileTheWindowWaits)
{
    QImage photo(300, 300, QImage::Format_RGB32);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(photo.bits()), photo.width() * photo.height());
    ASSERT_TRUE(photo.save(program.file("photo.png")));
    tv_stdptr<vynoldapi::Shape> shown;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(program.file("photo.png")).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 99, 99, shown.put()));
    tv_stdptr<IKContentSource> told;
    ASSERT_EQ(S_OK, createPresentationContentSource(presentation->coreDocument(), nullptr, told.put()));
    const auto kept = zbase::adoptPtr<KeptSize>(new KeptSize);
    ASSERT_EQ(S_OK, told->Translate(kept.get()));
    EXPECT_GT(kept->largest, 0);
    EXPECT_LT(kept->largest, 10000);
}

TEST_F(ShapesTest, modulesBringFormatsByTellingElements)
{
    const QString name = QStringLiteral("wordsmodule");
    zbase::registerBuiltinModule(name, { zbase::moduleEntry("filterpluginRegister", tellFormats),
        zbase::moduleEntry("filterpluginImportCreate", createTeller), zbase::moduleEntry("filterpluginExportCreate", createHearer) });
    ASSERT_EQ(S_OK, registerFilterModule(name));
    EXPECT_TRUE(openPatterns().contains("*.words"));

    tv_stdptr<vynoldapi::Shape> shape = box();
    zbase::queryInterface<IZavShapeEx>(shape.get())->SetText(u"told");
    tv_stdptr<IKContentSource> told;
    ASSERT_EQ(S_OK, createPresentationContentSource(presentation->coreDocument(), nullptr, told.put()));
    Teller::s_kept = told.get();
    QFile file(program.file("deck.words"));
    file.open(QIODevice::WriteOnly);
    file.write("words\n");
    file.close();
    KVPresentation *opened = program.open(file.fileName());
    ASSERT_TRUE(opened);
    const VynShapeTree *page = opened->coreDocument()->slides()->item(0)->getShapeTree();
    const auto *text = dynamic_cast<const KTextStreamBase *>(page->childAt(page->childCount() - 1)->textFrame()->textstream());
    ASSERT_TRUE(text);
    EXPECT_EQ(text->data().text, "told\r");

    ASSERT_EQ(S_OK, opened->writeCopy(program.file("copy.words"), formatOfPath(".words")));
    QFile copy(program.file("copy.words"));
    ASSERT_TRUE(copy.open(QIODevice::ReadOnly));
    EXPECT_EQ(copy.readAll(), "words\n1");
    Teller::s_kept = nullptr;
    zbase::registerBuiltinModule(name, {});
}
