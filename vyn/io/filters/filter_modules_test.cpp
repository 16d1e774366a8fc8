// A format that another module brings: it keeps what it hears of a presentation, and tells it again.
#include "vyn/io/filters/filter_modules.h"

#include "core/base/compound_file.h"
#include "core/base/filter_medium.h"
#include "core/base/memory.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/paint/variant_image.h"
#include "core/runtime/document_properties.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/io/content/attributes.h"
#include "vyn/io/content/content_source.h"
#include "vyn/io/content/content_tags.h"
#include "vyn/io/content/shared_tags.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/objects/control_object.h"
#include "vyn/model/slides/notes_page.h"

#include <QBuffer>
#include <QFile>
#include <QRandomGenerator>

#include <limits>

using zbase::tv_stdptr;

namespace {

constexpr uint32_t kFormat = 0x30000001;
// With endless time, tell has no reason to stop between two shapes, so one call does it all.
constexpr double AtOnce = std::numeric_limits<double>::infinity();

HRESULT tellFormats(IKFormatRegistrar *formats)
{
    // The refused attempt must leave no trace: the same id is added again right below and has to
    // be accepted.
    EXPECT_EQ(E_INVALIDARG, formats->add({ kFormat, ".pptx", "Taken", FilterOpen }));
    return formats->add({ kFormat, ".words", "Words", FilterOpen | FilterSave });
}

/// Tells the presentation that was kept for it.
class Teller : public IKFilterMediaInit, public IKContentSource {
    // prepareContent asks the made object for both interfaces and gives up with E_NOINTERFACE if
    // one is missing.
    Z_MAP_BEGIN(Teller)
    Z_ITEM(IKFilterMediaInit)
    Z_ITEM(IKContentSource)
    Z_MAP_END
public:
    HRESULT initMedium(tagFILTERMEDIUM *medium, uint32_t) override
    {
        // A medium that is no file gives an empty name, which can't be opened, so it ends as
        // NotHandled just like a file with another first line.
        QFile file(medium->kind == MediumFile ? bstrToQString(medium->name) : QString());
        if (!file.open(QIODevice::ReadOnly) || file.readLine() != "words\n")
            return NotHandled;
        // The file holds nothing but its mark; the content comes from the kept document, which a
        // test must set before it opens the file.
        m_document = s_kept;
        return m_document ? S_OK : E_FAIL;
    }
    // Feeds the program's own teller straight into the reading side, so one document passes
    // through both directions.
    HRESULT Translate(IKContentHandler *handler) override { return PresentationTeller(m_document, handler).tell(AtOnce); }

    // Static because the module's entry is a plain function that can't be given a document. It
    // owns nothing, so the test clears it at its end.
    static KPresentation *s_kept;

private:
    KPresentation *m_document = nullptr;
};
KPresentation *Teller::s_kept = nullptr;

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
        // Kept without a reference of its own: the snapshot that tells this handler holds the
        // stream meanwhile.
        m_stream = medium->stream;
        return m_stream ? S_OK : E_FAIL;
    }
    HRESULT StartElement(uint32_t tag) override
    {
        // The comparison adds 1 for a slide and 0 for any other element.
        m_slides += tag == content::Slide;
        return S_OK;
    }
    HRESULT AddAttributes(IKAttributes *) override { return S_OK; }
    HRESULT AddValue(const VARIANT *) override { return S_OK; }
    HRESULT EndElement(uint32_t) override { return S_OK; }
    HRESULT StartDocument(ZVALUE) override { return S_OK; }
    HRESULT EndDocument(BOOL) override
    {
        // Written only here because the count is final now. One slide gives "words" and "1" on two
        // lines, and the first line is what Teller recognises.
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
        // The inner ++i fetches the size that follows the kept markup and also keeps the loop from
        // visiting that attribute again.
        for (LONG i = 0; i < attributes->GetCount(); ++i) {
            // The number of bytes stands behind them.
            if (SUCCEEDED(attributes->GetAt(i, &id, &value)) && id == content::KeptShape && SUCCEEDED(attributes->GetAt(++i, &id, &value)))
                largest = qMax(largest, int(value->lVal));
        }
        return S_OK;
    }
    HRESULT StartElement(uint32_t tag) override
    {
        // Counted so that a test can see how many shapes came with a single call of tell.
        shapes += tag == content::Shape;
        return S_OK;
    }
    HRESULT AddValue(const VARIANT *) override { return S_OK; }
    HRESULT EndElement(uint32_t) override { return S_OK; }
    HRESULT StartDocument(ZVALUE) override { return S_OK; }
    HRESULT EndDocument(BOOL) override { return S_OK; }

    int largest = 0, shapes = 0;
};

/// Numbers or texts as one value.
struct KeptArray final : zbase::KUnknown<IKKernDataKeeper> {
    // The size in bytes goes in front, the values follow. Two 32-bit times give a size of 8 and 12
    // bytes in all.
    KeptArray(int kind, const void *values, int size)
        : kind(kind)
        , data(reinterpret_cast<const char *>(&size), sizeof size)
    {
        data.append(static_cast<const char *>(values), size);
    }
    int GetKind() override { return kind; }
    // Points behind the size, so a reader finds the length just before the data, as with a BSTR.
    const void *GetData() override { return data.constData() + sizeof(int32_t); }
    const int kind;
    QByteArray data;
};

/// The second shape flies in by a click.
template <class Inside> void tellFlight(KContentWriter &out, const Inside &inside)
{
    // Each call of inside hangs a new list into its parent and returns it, so the nesting of the
    // variables is the nesting of the timing tree. The element goes out only when the tree is
    // complete.
    KAttributes timing;
    KAttributes &root = inside(timing, 0x0B000002).addInt(0x0BFF0004, -1).addInt(0x0BFF0006, 18);
    KAttributes &sequence = inside(root, 0x0B010005).addInt(0x0BFF0004, -1).addInt(0x0BFF0006, 24).addInt(0x0B020003, 1).addInt(0x0B020004, 1);
    inside(sequence, 0x0B020002).addInt(0x0B0B0001, 1).addInt(0x0B0B0002, 9).addInt(0x0B0B0004, 0);
    KAttributes &click = inside(sequence, 0x0B000002).addInt(0x0BFF0004, 0).addInt(0x0BFF0001, 3);
    inside(click, 0x0BFF0002).addInt(0x0B0B0004, -1);
    KAttributes &together = inside(click, 0x0B000002).addInt(0x0BFF0004, 0).addInt(0x0BFF0001, 3);
    inside(together, 0x0BFF0002).addInt(0x0B0B0004, 0);
    // The 2 and the 4 come back in the test as the preset and the variant of the effect.
    KAttributes &effect = inside(together, 0x0B000002).addInt(0x0BFF0001, 3).addInt(0x0BFF0007, 2).addInt(0x0BFF0008, 1).addInt(0x0BFF0009, 4).addInt(0x0B0B0002, 1);
    inside(effect, 0x0BFF0002).addInt(0x0B0B0004, 0);
    KAttributes &seen = inside(effect, 0x0B010006).addInt(0x0BFF0004, 1).addString(0x0BFF000A, QStringLiteral("style.visibility"));
    // 3 is the id that the second shape gets from start. It must be the same in both behaviours,
    // since the test expects them to be one effect on that shape.
    inside(seen.addString(0x0BFF000B, QStringLiteral("visible")), 0x0B0C0000).addInt(0x0B0C0001, 3);
    // The 700 comes back as the duration of the effect.
    KAttributes &way = inside(effect, 0x0B010007).addInt(0x0BFF0004, 700).addString(0x0BFF000A, QStringLiteral("ppt_y")).addInt(0x0B030002, 1);
    inside(way, 0x0B0C0000).addInt(0x0B0C0001, 3);
    const int32_t times[] = { 0, 1000 };
    // The formulas count in slide heights. At 1+#ppt_h/2 a shape 0.2 high has its centre at 1.1
    // and its top edge at 1.0, just below the slide; #ppt_y is its own place.
    const char16_t *const values[] = { u"1+#ppt_h/2", u"#ppt_y" };
    way.addVariant(0x0B030004, KVariant(static_cast<IUnknown *>(zbase::adoptPtr(new KeptArray(IKKernDataKeeper::Numbers, times, sizeof times)).get())));
    // The array holds pointers, so its size is that of two pointers and not of the letters. The
    // literals they point to live as long as the program.
    way.addVariant(0x0B030005, KVariant(static_cast<IUnknown *>(zbase::adoptPtr(new KeptArray(IKKernDataKeeper::Texts, values, sizeof values)).get())));
    out.element(0x0B000000, timing);
}

/// Tells one presentation by the numbers that all programs of the suite have.
class SuiteTeller : public IKFilterMediaInit, public IKContentSource {
    Z_MAP_BEGIN(SuiteTeller)
    Z_ITEM(IKFilterMediaInit)
    Z_ITEM(IKContentSource)
    Z_MAP_END
public:
    using List = std::initializer_list<std::pair<uint32_t, int>>;

    // Takes whatever it gets: Translate tells the same presentation whatever the file holds.
    HRESULT initMedium(tagFILTERMEDIUM *, uint32_t) override { return S_OK; }
    HRESULT Translate(IKContentHandler *handler) override
    {
        // No call below is checked by itself; the outcome is asked for once, by out.result() at
        // the end. Each start needs its end, and these are balanced by hand.
        KContentWriter out(handler);
        // The new list comes from the writer and not from this function's stack, so the returned
        // reference can be filled after the lambda has ended.
        const auto inside = [&out](KAttributes &list, uint32_t id) -> KAttributes & {
            KAttributes *inner = out.appendNewAttributes();
            list.addPointer(id, inner);
            return *inner;
        };
        // Opens and closes its own element, so it leaves the nesting as it was. The 480 is what
        // the test reads back as font size.
        const auto run = [&](const char16_t *letters, bool isBold) {
            out.start(0x0200000E);
            KAttributes formats;
            KAttributes &own = inside(formats, 0x03040099);
            own.addInt(0x0304008C, isBold);
            inside(own, 0x0304007B).addInt(0x0304007F, 480).addInt(0x0304007C, 3);
            out.attributes(formats);
            out.value(KVariant(QString::fromUtf16(letters)));
            out.end();
        };
        // Leaves elements open for the caller to fill and close: one when text is negative, two
        // for a placeholder with text, three for other shapes with text because of the extra
        // frame.
        const auto start = [&](int id, int form, int left, int placeholder, int text) {
            out.start(0x09010001);
            KAttributes shape;
            shape.addInt(2, id).addInt(0x09FF0002, form);
            if (placeholder)
                shape.addInt(0x07020003, placeholder);
            // 576 units are an inch, or 914400 in the model. A left of 1728 thus becomes 3 *
            // 914400 and the width of 1152 becomes 2 * 914400.
            inside(shape, 0x09010009).addInt(0x09FF000D, left).addInt(0x09FF000E, 576).addInt(0x09FF000B, 1152).addInt(0x09FF000C, 576);
            inside(shape, 0x0901000B).addInt(0x09FF0001, 1).addInt(0x09FF0005, 0x0000FF);
            out.attributes(shape);
            if (text < 0)
                return;
            if (!placeholder)
                out.start(0x09010016); // a frame of its own around the words
            out.start(0x0909000A);
            KAttributes kind;
            out.attributes(kind.addInt(0x070C000A, text));
        };
        // Four elements stay open here. The two inner ones close after the slides, the two outer
        // ones at the very end.
        for (const uint32_t tag : { 0x01000000, 0x0101000B, 0x07000000, 0x06000006 })
            out.start(tag);
        for (int slide = 0; slide < 2; ++slide) {
            out.start(0x0E00001D); // nobody knows it; what lies in it counts
            out.start(0x07060001);
            KAttributes page;
            page.addInt(0x07010010, 0x09000100 + slide);
            // Only the second slide names a layout, by the same pair of ones that the layout
            // carries further down. The layout comes after the slides, so the reader can't resolve
            // this at once.
            if (slide)
                page.addInt(0x07060040, 1).addInt(0x07060041, 1);
            // The 3000 comes back as the advance time of the slide's transition.
            inside(page, 0x07060035).addInt(0x07070001, 0).addInt(0x07070002, 1).addInt(0x0707000A, 3000);
            out.attributes(page);
            out.start(0x090D0001);
            out.start(0x090D0003);
            // A placeholder with text, so two elements stay open until the links below are told.
            start(2, 1, 576, 13, 0);
            out.start(0x02000009);
            run(u"Title", false);
            out.end();
            out.start(0x070C000F);
            KAttributes links;
            // 0 and 5 span the five letters of "Title".
            KAttributes &link = inside(links, 0x070B0000).addInt(0x070B0001, 0).addInt(0x070B0002, 5);
            // 70 is the id of the address that is told near the end, long after this link to it.
            inside(link, 0x070B0004).addInt(0x07FF0003, 4).addInt(0x070B0006, 8).addInt(0x070B0005, 70);
            out.attributes(links);
            out.end();
            out.end();
            out.end();
            // No placeholder, so three elements are open: the shape, its frame and the text. The
            // three ends after the paragraphs close them.
            start(3, 202, 1728, 0, 4);
            for (const char16_t *line : { u"plain", u"bold" }) {
                out.start(0x02000009);
                KAttributes paragraph;
                inside(paragraph, 0x03030071).addInt(0x03FF002A, 1);
                out.attributes(paragraph.addInt(0x03FF001E, 0));
                // The first letter decides: "bold" is set bold, "plain" isn't.
                run(line, line[0] == 'b');
                out.end();
            }
            out.end();
            out.end();
            out.end();
            // The negative text leaves just the shape open, and the table goes straight into it.
            start(4, 0, 3456, 0, -1);
            out.start(0x09010017);
            KAttributes table;
            // One row and two columns, which the loop below fills with one cell each.
            out.attributes(table.addInt(0x070E0001, 1).addInt(0x070E0002, 2));
            for (int column = 0; column < 2; ++column) {
                out.start(0x070E0010);
                KAttributes cell;
                out.attributes(cell.addInt(0x070E0031, 0).addInt(0x070E0032, column).addInt(0x070E0033, 1).addInt(0x070E0034, 1));
                out.start(0x02000009);
                run(column ? u"right" : u"left", false);
                out.end();
                out.end();
            }
            out.end();
            out.end();
            start(5, 75, 576, 0, -1);
            KAttributes picture;
            // 100 and 9 are the ids of the image and of the control's storage, both told after the
            // slides. The test expects this one shape to find both.
            inside(picture.addInt(0x09FF0009, 100), 0x07200001).addInt(0x07200003, 9);
            out.attributes(picture);
            for (int i = 0; i < 3; ++i)
                out.end(); // the picture and both lists
            // Told after the shapes have been closed, as it belongs to the slide and refers to a
            // shape by its id.
            tellFlight(out, inside);
            out.start(0x07060002);
            out.start(0x090D0001);
            // The shape of the notes page may have the id 3 again, though a shape of the slide has
            // it, too.
            start(3, 1, 576, 12, 2);
            out.start(0x02000009);
            run(u"Notes", false);
            // Seven: the paragraph, the text and its shape, the list of shapes, the notes page,
            // the slide and the unknown element around it.
            for (int i = 0; i < 7; ++i)
                out.end(); // up to the slide and what lies around it
        }
        out.end();
        out.end();
        // A master without anything, a layout of it, and what the document says about itself.
        out.start(0x07050001);
        out.start(0x07050003);
        out.end();
        out.end();
        out.start(0x07050009);
        KAttributes layout, title, room;
        out.attributes(layout.addInt(0x07060040, 1).addInt(0x07060041, 1).addString(3, QStringLiteral("Quote")));
        // Its left of 1152 is what the test finds as 2 * 914400 on the layout.
        start(6, 1, 1152, 1, 0);
        out.end();
        out.end();
        out.end();
        out.element(0x01010003, title.addString(PropTitle, QStringLiteral("Told")));
        // A property of the document's own: the test finds 12 under the name "Room" among the
        // custom ones.
        inside(room, 0).addString(3, QStringLiteral("Room")).addInt(4, 12);
        out.element(0x0102001A, room);
        out.start(0x01010008);
        out.start(0x01071000);
        out.start(0x01071001);
        KAttributes number, address;
        // The number by which the picture shape refers to this image.
        out.attributes(number.addInt(2, 100));
        QBuffer png;
        // One plain colour in a lossless format, so the test can compare a pixel exactly.
        QImage dot(8, 8, QImage::Format_RGB32);
        dot.fill(Qt::green);
        dot.save(&png, "PNG");
        tv_stdptr<IKLockedBuffer> bytes;
        createLockedBuffer(bytes.put(), png.data());
        out.value(KVariant(static_cast<IUnknown *>(bytes.get())));
        out.end();
        out.end();
        out.start(0x01074001);
        KAttributes button;
        out.attributes(button.addInt(0x01074002, 9).addString(0x01074006, QStringLiteral("Forms.CommandButton.1")));
        // A compound file with nothing but its root: the test asks only for the control's program
        // name, which is told as an attribute.
        StorageEntry storage;
        storage.isStorage = true;
        tv_stdptr<IKLockedBuffer> stored;
        createLockedBuffer(stored.put(), writeCompoundFile(storage));
        out.value(KVariant(static_cast<IUnknown *>(stored.get())));
        out.end();
        out.start(0x01010006);
        out.element(0x01050000, address.addInt(2, 70).addString(0x01050001, QStringLiteral("http://a.b/")));
        out.end();
        out.end();
        out.end();
        out.end();
        return out.result();
    }
};

HRESULT createSuiteTeller(uint32_t, IKFilterEventNotify *, IUnknown **out)
{
    *out = static_cast<IKFilterMediaInit *>(zbase::KComObject<SuiteTeller>::create());
    return S_OK;
}

HRESULT tellSuiteFormat(IKFormatRegistrar *formats)
{
    // Open only, which fits a module that brings no entry for writing.
    return formats->add({ kFormat + 1, ".suite", "Suite", FilterOpen });
}

}

TEST_F(ShapesTest, modulesOfTheSuiteTellPresentations)
{
    const QString name = QStringLiteral("suitemodule");
    // There is no "filterpluginImportPrepare" among the entries, so the service has to fall back
    // to reading by told elements.
    zbase::registerBuiltinModule(name, { zbase::moduleEntry("filterpluginRegister", tellSuiteFormat), zbase::moduleEntry("filterpluginImportCreate", createSuiteTeller) });
    ASSERT_EQ(S_OK, registerFilterModule(name));
    QFile file(program.file("deck.suite"));
    file.open(QIODevice::WriteOnly);
    file.write("suite"); // an empty one would be new
    file.close();
    KVPresentation *opened = program.open(file.fileName());
    ASSERT_TRUE(opened);
    int count = 0;
    opened->coreDocument()->slides()->getCount(&count);
    ASSERT_EQ(2, count);
    // The second slide, as only that one names the layout "Quote".
    ISlide *slide = opened->coreDocument()->slides()->item(1);
    const VynShapeTree *tree = slide->getShapeTree();
    ASSERT_EQ(4, tree->childCount());
    const auto textOf = [tree](int index) { return dynamic_cast<const KTextStreamBase *>(tree->childAt(index)->textFrame()->textstream()); };
    EXPECT_TRUE(tree->childAt(0)->isPlaceholder());
    EXPECT_EQ(textOf(0)->data().text, "Title\r");
    EXPECT_EQ(tree->childAt(1)->offset(), QPointF(3 * 914400, 914400));
    EXPECT_EQ(tree->childAt(1)->extents(), QSizeF(2 * 914400, 914400));
    EXPECT_EQ(textOf(1)->data().text, "plain\rbold\r");
    const TxData &text = textOf(1)->data();
    EXPECT_EQ(480, text.spans.front().chp.value(Chp::FontSize));
    // "plain" and its paragraph mark take positions 0 to 5, so 6 is the first letter of "bold".
    EXPECT_TRUE(text.spans.at(text.spanAt(6)).chp.value(Chp::Bold));
    EXPECT_EQ(TxAlignCenter, text.paras.front().pap.value(Pap::Alignment));
    EXPECT_TRUE(tree->childAt(2)->hasTable());
    EXPECT_EQ(3000, slideTransition(slide).advanceTime);
    const auto nameOf = [](ISlideBase *page) {
        const WCHAR *name = nullptr;
        page->getName(&name);
        return toQString(name);
    };
    ISlideBase *layout = slide->getFollowedSlide();
    EXPECT_EQ("Quote", nameOf(layout));
    // The first slide named no layout, so it must not have been given this one.
    EXPECT_NE("Quote", nameOf(opened->coreDocument()->slides()->item(0)->getFollowedSlide()));
    EXPECT_EQ(QPointF(2 * 914400, 914400), layout->getShapeTree()->childAt(0)->offset());
    EXPECT_EQ("Told", documentProperty(opened->coreDocument()->documentProperties(BuiltinProperties), PropTitle).toQString());
    IKDocumentProperties *others = opened->coreDocument()->documentProperties(CustomProperties);
    KVariant room;
    EXPECT_EQ(S_OK, others->GetValue(others->Find(u"Room"), room.put()));
    EXPECT_EQ(12, room.lVal);
    EXPECT_TRUE(textOf(0)->data().spans.front().chp.value(Chp::Actions));
    const KEzuOperation timing(slide);
    // The change of visibility and the movement were told as two behaviours, but must arrive as a
    // single effect.
    ASSERT_TRUE(!timing.sequences.empty() && timing.sequences.front().effects.size() == 1);
    const KEzuEffect &flight = timing.sequences.front().effects.front();
    EXPECT_EQ(tree->childAt(1)->id(), flight.target().shape);
    EXPECT_EQ(std::make_pair(2, 4), std::make_pair(flight.preset(), flight.variant()));
    EXPECT_EQ(700, flight.duration());
    IKBlipAtom *picture = tree->childAt(3)->picID();
    ASSERT_TRUE(picture);
    EXPECT_EQ(QColor(Qt::green), picture->image().toImage().pixelColor(4, 4));
    EXPECT_EQ("Forms.CommandButton.1", contentOfControl(tree->childAt(3)).program.toStdString());
    QString notes;
    // Gathers the text of all shapes, so it doesn't matter which of them on the notes page holds
    // the words.
    for (const AbstractModel *child : slide->getNotesPage()->getShapeTree()->children()) {
        const auto *shape = dynamic_cast<const drawing::AbstractShape *>(child);
        notes += shape && shape->hasTextFrame() ? shape->textFrame()->textstream()->text(0, 99) : QString();
    }
    EXPECT_TRUE(notes.contains("Notes"));
    zbase::registerBuiltinModule(name, {});
}

TEST_F(ShapesTest, photosArentPackedWhileTheWindowWaits)
{
    QImage photo(300, 300, QImage::Format_RGB32);
    // Noise hardly packs, so the 270000 bytes of colour stay far above the limit tested below. The
    // fixed seed gives the same photo in each run. A pixel has four bytes, so rows have no padding
    // and width times height fills them all.
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(photo.bits()), photo.width() * photo.height());
    ASSERT_TRUE(photo.save(program.file("photo.png")));
    tv_stdptr<vynoldapi::Shape> shown;
    ASSERT_EQ(S_OK, shapes->AddPicture(zbase::tv_bstr(program.file("photo.png")).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 99, 99, shown.put()));
    const auto kept = zbase::adoptPtr<KeptSize>(new KeptSize);
    ASSERT_EQ(S_OK, PresentationTeller(presentation->coreDocument(), kept.get()).tell(AtOnce));
    // Without this the upper limit would also hold if no markup had been told at all.
    EXPECT_GT(kept->largest, 0);
    EXPECT_LT(kept->largest, 10000);
}

TEST_F(ShapesTest, theWindowAnswersBetweenTwoShapes)
{
    for (int i = 0; i < 5; ++i)
        box();
    const auto all = zbase::adoptPtr<KeptSize>(new KeptSize), slow = zbase::adoptPtr<KeptSize>(new KeptSize);
    // The run without a break gives the number of shapes that the run in steps must reach as well.
    ASSERT_EQ(S_OK, PresentationTeller(presentation->coreDocument(), all.get()).tell(AtOnce));
    PresentationTeller teller(presentation->coreDocument(), slow.get());
    int most = 0;
    // With no time to spend, each call should stop as soon as it can; S_FALSE says that more is
    // left.
    for (HRESULT told = S_FALSE; told == S_FALSE;) {
        const int before = slow->shapes;
        told = teller.tell(0);
        ASSERT_TRUE(SUCCEEDED(told));
        most = std::max(most, slow->shapes - before);
    }
    // Exactly 1: no call told two shapes, and at least one call told a shape.
    EXPECT_EQ(1, most);
    EXPECT_EQ(all->shapes, slow->shapes);
}

TEST_F(ShapesTest, modulesBringFormatsByTellingElements)
{
    const QString name = QStringLiteral("wordsmodule");
    zbase::registerBuiltinModule(name, { zbase::moduleEntry("filterpluginRegister", tellFormats),
        zbase::moduleEntry("filterpluginImportCreate", createTeller), zbase::moduleEntry("filterpluginExportCreate", createHearer) });
    ASSERT_EQ(S_OK, registerFilterModule(name));
    EXPECT_TRUE(openPatterns().contains("*.words"));

    tv_stdptr<vynoldapi::Shape> shape = box();
    // The text by which the shape is known again after its way through the module.
    zbase::queryInterface<IZavShapeEx>(shape.get())->SetText(u"told");
    Teller::s_kept = presentation->coreDocument();
    QFile file(program.file("deck.words"));
    file.open(QIODevice::WriteOnly);
    file.write("words\n");
    file.close();
    KVPresentation *opened = program.open(file.fileName());
    ASSERT_TRUE(opened);
    const VynShapeTree *page = opened->coreDocument()->slides()->item(0)->getShapeTree();
    // The box was added last, so it is the last child, whatever else the slide holds.
    const auto *text = dynamic_cast<const KTextStreamBase *>(page->childAt(page->childCount() - 1)->textFrame()->textstream());
    ASSERT_TRUE(text);
    EXPECT_EQ(text->data().text, "told\r");

    // The module has no "filterpluginExportSnapshot", so this goes through takeContentSnapshot and
    // Hearer.
    ASSERT_EQ(S_OK, opened->writeCopy(program.file("copy.words"), formatOfPath(".words")));
    QFile copy(program.file("copy.words"));
    ASSERT_TRUE(copy.open(QIODevice::ReadOnly));
    EXPECT_EQ(copy.readAll(), "words\n1");
    // The pointer owns nothing and must not outlast the presentation of this test.
    Teller::s_kept = nullptr;
    zbase::registerBuiltinModule(name, {});
}
