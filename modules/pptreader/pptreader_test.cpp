/*
 * Builds small binary presentations record by record in memory, lets the reader module turn them
 * into documents and checks what arrives there. smallDeck() makes one master and one slide, and a
 * More adds or replaces records for the case at hand. read() goes all the way into a document,
 * while prepare() stops at the prepared deck, for tests of cost, cancelling and filling in turns.
 * Records refer to each other by number and by place in the stream, so numbers that a test puts
 * into one record have to match those in another. Some tests need files from the folder that
 * VYN_SAMPLES names and are skipped without it.
 */
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/storage.h"
#include "core/base/working_time_for_tests.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/preset_shape_type.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/shape.h"
#include "core/markup/content_events.h"
#include "core/markup/filter_service.h"
#include "core/markup/package.h"
#include "core/paint/variant_image.h"
#include "core/text/text_format.h"
#include "core/text/text_formats.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "modules/pptxrw/words.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QDir>
#include <random>

namespace {

// Appends the numbers in order, each as wide as its type. That is why callers cast: a bare literal
// would take the four bytes of an int, where H(1) takes two and uint8_t(1) one.
template <class... Numbers> QByteArray bytes(Numbers... numbers)
{
    QByteArray all;
    (all.append(reinterpret_cast<const char *>(&numbers), sizeof numbers), ...);
    return all;
}

using U = uint32_t;
using H = uint16_t;

// Puts the header of eight bytes before the data: instance in the upper twelve bits of the first
// number, then type and length. Type 0xFBA with instance 2 begins with the bytes 20 00 BA 0F. The
// lowest four bits stay 0, also where the data are records themselves.
QByteArray record(int type, const QByteArray &data, int instance = 0)
{
    return bytes(H(instance << 4), H(type), U(data.size())) + data;
}

// Without a zero at the end, as the length in the record's header bounds the text.
QByteArray utf16(const QString &text)
{
    return QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
}

/// A tree of times in which a shape appears by a click, and by one on the other shape.
QByteArray timeLine(U shape, U other, U kindOfTarget)
{
    // A node is a container whose own numbers come first; conditions, properties and inner nodes
    // follow in `inside`.
    const auto node = [](U kind, U flags, U duration, const QByteArray &inside) {
        return record(0xF144, record(0xF127, bytes(U(0), U(0), kind, U(3), U(0), U(0), duration, flags)) + inside);
    };
    // The first byte tells the kind of value, 1 for a number and 3 for text. Which property it is
    // stands in the instance of the record.
    const auto property = [](int number, U value) { return record(0xF142, bytes(uint8_t(1), value), number); };
    // Unlike other texts of the deck, these end with a zero of two bytes.
    const auto text = [](const char *value, int number) {
        return record(0xF142, bytes(uint8_t(3)) + utf16(QLatin1String(value)) + bytes(H(0)), number);
    };
    const QByteArray waits = record(0xF125, record(0xF128, bytes(U(0), U(0), U(0), U(-1))), 1);
    // Sets style.visibility to "visible" on the shape, which is named by its number in the file
    // and not by its place on the page.
    const QByteArray appears = record(0xF131,
        record(0xF13A, bytes(U(1), U(1))) + text("visible", 1)
            + record(0xF12A,
                record(0xF133, bytes(U(4), U(0), U(0), U(0))) + record(0xF13E, text("style.visibility", 0))
                    + record(0xF13C, record(0x2AFB, bytes(U(0), U(1), shape, U(-1), U(-1))))));
    const QByteArray effect =
        node(0, 1, 0, record(0xF13D, property(20, 1) + property(9, 1) + property(11, 1)) + node(3, 25, 1, appears));
    // The condition that makes the second sequence wait for a click on the other shape.
    // kindOfTarget is variable because programs write different numbers there.
    const QByteArray clicked = record(0xF125, record(0xF128, bytes(kindOfTarget, U(5), U(0), U(0)))
        + record(0xF13C, record(0x2AFB, bytes(U(0), U(1), other, U(-1), U(-1)))), 1);
    const QByteArray step = node(0, 1, 0, waits + node(0, 1, 0, effect));
    // The root holds two sequences with the same step inside. The first is the slide's usual one;
    // the second has `clicked` in front and so depends on its trigger.
    return node(0, 18, U(-1),
        record(0xF13D, property(20, 9)) + node(1, 24, U(-1), record(0xF13D, property(20, 4)) + step)
            + node(1, 24, U(-1), record(0xF13D, property(20, 5)) + clicked + step));
}

/// A shape, below the page.
QByteArray footer(U id, const char *text)
{
    // Counts the end of the paragraph, which the text record leaves out: "On all" has six letters
    // and a length of 7. The runs of paragraphs and of letters each have to cover that length.
    const U length = U(strlen(text) + 1);
    // The placement is top, left, right and bottom in 576ths of an inch, so this one is 900 units
    // wide and 200 high.
    return record(0xF004,
        record(0xF00A, bytes(id, U(0xA00)), 1) + record(0xF010, bytes(H(4000), H(100), H(1000), H(4200)))
            + record(0xF011, record(0xBC3, bytes(U(0), uint8_t(9), uint8_t(0), H(0))))
            + record(0xF00D, record(0xF9F, bytes(U(4))) + record(0xFA0, utf16(text))
                    + record(0xFA1, bytes(length, H(0), U(0)) + bytes(length, U(0x20000), H(11)))));
}

/// Records that a deck has beside the usual ones.
struct More {
    // This member and ofEllipse have to stay the first two, as tests set them by position: { true
    // } or { false, records }.
    bool timeLine = false;
    QByteArray ofEllipse {}, options {}, ofMaster {}, ofSlide {}, ofDocument {}, ofText {};
    // Entries in `options`, each six bytes of number and value. It goes into the instance of the
    // record, so it has to agree with what is there.
    int optionCount = 0;
    // Bytes of long values. They follow behind all entries, in the order of the entries that state
    // their lengths.
    QByteArray optionData {};
    bool hasUser = true; ///< the stream that names the newest state
    bool isDual = false; ///< beside the presentation for an older version
    int letter = 1; ///< the style of the title's second one: bold
    QByteArray onMaster {}, onSlide {}; ///< shapes
    int mentions = 1; ///< of master and slide in their lists, each time under another number
    int masters = 0; ///< more of them, which are empty
    QByteArray stored {}; ///< what another program has under number 4
    int edits = 0; ///< before the newest one, with the same directory
    // Goes into the click condition of timeLine() and has no effect without `timeLine`.
    U kindOfTrigger = 1;
    U kindOfText = 0; ///< the title's
    U form = 7; ///< of the slide
    U kinds = 0; ///< of its first places, a byte for each
    QByteArray pictures {}; ///< their stream
};

/// A master and a slide with a title, whose second letter is bold, and a red ellipse that flies in from the right.
QByteArray smallDeck(const More &more = {})
{
    // 0x80000000 is the id under which the document's list names the master; both places have to
    // change together.
    const QByteArray slideAtom = record(0x3EF, bytes(more.form, more.kinds, U(0), U(0x80000000), U(0), H(7), H(0)));
    const QByteArray masterAtom = record(0x3EF, bytes(U(1), U(0), U(0), U(0), U(0), H(7), H(0)));
    // The group that stands for the page itself has shape number 1. The title is 2 and the ellipse
    // 3, so tests give their own shapes numbers from 4 on.
    const QByteArray page =
        record(0xF004, record(0xF00A, bytes(U(1), U(5))) + record(0xF009, bytes(U(0), U(0), U(0), U(0))));
    // "Hi there" has eight letters and the paragraph's end, so the paragraph's run covers 9 and
    // the letters' runs 1 + 1 + 7. In the second one `letter` is both the mask of what is stated
    // and its value: 1 states bold and switches it on.
    const QByteArray text = record(0xF9F, bytes(more.kindOfText)) + record(0xFA0, utf16("Hi there"))
        + record(0xFA1, bytes(U(9), H(0), U(0)) + bytes(U(1), U(0), U(1), U(more.letter), H(more.letter), U(7), U(0))) + more.ofText;
    // One inch wide and high: 1152 - 576 = 576 units.
    const QByteArray title = record(0xF004,
        record(0xF00A, bytes(U(2), U(0xA00)), 1) + record(0xF010, bytes(H(576), H(576), H(1152), H(1152)))
            + record(0xF011, record(0xBC3, bytes(U(0), H(0x0D), H(0)))) + record(0xF00D, text));
    // The instance in the first record makes it an ellipse. Option 385 is the fill, with red in
    // the lowest byte, and is always there, hence 1 + optionCount. The client data carry an old
    // animation with a delay of 250, which stays even when a time line is added.
    const QByteArray ellipse = record(0xF004,
        record(0xF00A, bytes(U(3), U(0xA00)), 3) + record(0xF00B, bytes(H(385), U(0x0000FF)) + more.options + more.optionData, 1 + more.optionCount)
            + record(0xF010, bytes(H(0), H(0), H(576), H(1152)))
            + record(0xF011,
                record(0x1014,
                    record(0xFF1,
                        bytes(U(0x7000000), U(0x4404), U(0), U(250), H(1), H(1), uint8_t(1), uint8_t(12), uint8_t(2),
                            U(0), uint8_t(0)))) + more.ofEllipse));
    // The time line lies in a block tagged "___PPT10". It animates shape 3, the ellipse, and takes
    // shape 2, the title, for the trigger.
    const QByteArray later = more.timeLine
        ? record(0x1388, record(0x138A, record(0xFBA, utf16(QStringLiteral("___PPT10"))) + record(0x138B, timeLine(3, 2, more.kindOfTrigger))))
        : QByteArray();
    const auto drawing = [&](const QByteArray &shapes) {
        return record(0x40C, record(0xF002, record(0xF003, page + shapes)));
    };
    // One list entry for each i: an object's number and the id it goes by. With step 0 the same
    // object gets several ids: entries(3, 256, 2, 0) names object 3 as 256 and as 257. With step 1
    // objects 4, 5 and so on get one each.
    const auto entries = [](U object, U id, int count, U step) {
        QByteArray all;
        for (U i = 0; i < U(count); ++i)
            all += record(0x3F3, bytes(object + i * step, U(0), U(0), id + i, U(0)));
        return all;
    };
    // An object's number is its place here, counted from 1: document 1, master 2, slide 3. The
    // lists above and the directory below rely on this order.
    std::vector<QByteArray> objects {
        record(0x3E8,
            record(0x3E9, bytes(U(5760), U(4320), U(4320), U(5760), U(0), U(0), U(0), U(0), H(1), H(0), U(0)))
                + record(0xFF0, entries(2, 0x80000000, more.mentions, 0) + entries(4, 0x90000000, more.masters, 1), 1)
                + record(0xFF0, entries(3, 256, more.mentions, 0), 0) + more.ofDocument),
        record(0x3F8, masterAtom + drawing(more.onMaster) + more.ofMaster),
        record(0x3EE, slideAtom + drawing(title + ellipse + more.onSlide) + later + more.ofSlide),
    };
    // Becomes object 4, where the additional masters would begin too, so a test may use `stored`
    // or `masters`, but not both.
    if (!more.stored.isEmpty())
        objects.push_back(record(0x1011, more.stored));
    objects.insert(objects.end(), size_t(more.masters), record(0x3F8, {}));
    // The directory starts with how many places follow, in the upper twelve bits, and the number
    // of the first object in the lower twenty: 0x300001 for three objects from 1 on.
    QByteArray stream, places = bytes(U(objects.size() << 20 | 1));
    for (const QByteArray &object : objects) {
        places += bytes(U(stream.size()));
        stream += object;
    }
    const U directory = U(stream.size());
    // A block of 0xFFF places that are all 0 takes 16384 bytes, and a hundred of them about 1.6
    // MB. A reader that went through the directory again for each of 40000 edits would work
    // through some 65 GB.
    const QByteArray unused = bytes(U(0xFFFu << 20 | 4)) + QByteArray(0xFFF * 4, '\0');
    stream += record(0x1772, places + (more.edits ? unused.repeated(100) : QByteArray()));
    U edit = 0;
    // Each state points back to the one before it, the first to 0. All share one directory, and
    // `edit` ends up as the place of the newest.
    for (int i = 0; i <= more.edits; ++i) {
        const U former = edit;
        edit = U(stream.size());
        stream += record(0xFF5, bytes(U(0), U(0), former, directory, U(1), U(3), U(0)));
    }

    zbase::tv_stdptr<IStorage> storage;
    StgCreateDocfile(storage.put());
    zbase::tv_stdptr<IStorage> folder(storage);
    const auto add = [&](const WCHAR *name, const QByteArray &data) {
        zbase::tv_stdptr<IStream> out;
        folder->CreateStream(name, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0, 0, out.put());
        writeToStream(out.get(), data);
    };
    // The stream in the root is no presentation at all, so a reader that takes it fails. From here
    // on `folder` is the inner storage, and the streams that follow go there.
    if (more.isDual) {
        add(u"PowerPoint Document", "older");
        storage->CreateStorage(u"PP97_DUALSTORAGE", STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0, 0, folder.put());
    }
    add(u"PowerPoint Document", stream);
    if (!more.pictures.isEmpty())
        add(u"Pictures", more.pictures);
    // Names the place of the newest state. Without this stream the reader has to find that state
    // by itself.
    if (more.hasUser)
        add(u"Current User", record(0xFF6, bytes(U(20), U(0xE391C05F), edit)));
    return storageToBytes(storage.get());
}

HRESULT read(TestPresentation &presentation, const QByteArray &file, IKFilterEventNotify *notifier = nullptr)
{
    tagFILTERMEDIUM medium;
    const KFilterMediumGuardian guardian(medium);
    medium.kind = MediumStream;
    createStreamOnBytes(file, &medium.stream);
    return readDocument(QStringLiteral("pptreader"), &medium, static_cast<IPresentation *>(presentation.document.get()), notifier);
}

// Runs the module's first step, which needs no document, so its time and its result can be looked
// at alone. `work` may be null when nobody wants to cancel.
HRESULT prepare(const QByteArray &file, IBreakIO *work, IKPrepared **out)
{
    // Static, so that the module outlives the prepared object that is handed out, whose code lies
    // in it.
    static KModule reader(QStringLiteral("pptreader"));
    auto *entry = reader.load() ? reader.resolve<FilterPrepare>("filterpluginImportPrepare") : nullptr;
    tagFILTERMEDIUM medium;
    const KFilterMediumGuardian guardian(medium);
    medium.kind = MediumStream;
    createStreamOnBytes(file, &medium.stream);
    return entry ? entry(0, nullptr, &medium, work, out) : E_FAIL;
}

// Null for a shape without a text frame and for a stream of another kind, so tests assert the
// result before they use it.
KTextStreamBase *textOf(const drawing::AbstractShape *shape)
{
    return shape->textFrame() ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream()) : nullptr;
}

// Plays the user: answers questions for a password from a list and notes what the reader tells on
// its way. One object may serve several reads, but the notes of earlier ones stay.
struct Answers : zbase::KFakeUnknown<IKFilterEventNotify> {
    QStringList passwords;
    QString damage;
    bool isShortened = false;
    HRESULT onEvent(uint32_t event, ZVALUE, VARIANT *value) override
    {
        if (event == Damage)
            damage = bstrToQString(value->bstrVal);
        isShortened |= event == Shortened;
        if (event != OpenPassword)
            return S_OK;
        // An empty list stands for a user who gives up. Otherwise each question takes the next
        // password, so { "wrong", "hello" } is right the second time.
        if (passwords.isEmpty())
            return E_FAIL;
        value->vt = VT_BSTR;
        value->bstrVal = bstrFrom(passwords.takeFirst());
        return S_OK;
    }
};

}

TEST(BinaryPresentations, becomeSlidesLikeOthers)
{
    More lostUser, dual;
    lostUser.hasUser = false;
    dual.isDual = true;
    // The same deck in three wrappings: as usual, without the stream that names the newest state,
    // and inside the storage for newer versions. The result has to be the same.
    for (const More &more : { More(), lostUser, dual }) {
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        ISlide *slide = p->slides()->item(0);
        ASSERT_TRUE(slide);
        EXPECT_EQ("Hi there", getSlideTitleText(slide));
        // Title and ellipse; the group that stands for the page doesn't count.
        EXPECT_EQ(2, slide->getShapeTree()->childCount());
    }
}

// Some kilobytes hold a picture of many megabytes.
TEST(BinaryPresentations, unpackAPictureOnceWhateverNumbersItHas)
{
    // 200 numbers for one picture of 50 MB: unpacked for each number that would be some 10 GB, far
    // beyond the time allowed below.
    constexpr U Many = 200, Size = 50 << 20, PictureNumber = 0x4104;
    std::minstd_rand random;
    QByteArray picture(int(Size), '\0'); // with some noise, as nobody believes what packs without end
    for (int i = 0; i < picture.size(); i += 50)
        picture[i] = char(random());
    const QByteArray packed = qCompress(picture, 1).mid(4); // without the length in front
    More more;
    // The size before packing and the size after it both stand in the header and have to fit the
    // data.
    more.pictures = record(0xF01A, QByteArray(16, 'x') + bytes(Size, U(0), U(0), U(100), U(100), U(9000), U(9000), U(packed.size()), H(0xFE00)) + packed, 0x3D4);
    // The 200 entries are equal and therefore lead to the same stored picture. Only their places
    // in the list, which are the numbers that shapes use, differ.
    more.ofDocument = record(0x40B, record(0xF000, record(0xF001, record(0xF007, QByteArray(20, 'x') + bytes(U(0), U(1), U(0), U(0)), 2).repeated(int(Many)))));
    // Shape i asks for picture number i, so each number is used once and remembering by number
    // alone wouldn't help.
    for (U i = 1; i <= Many; ++i)
        more.onSlide += record(0xF004, record(0xF00A, bytes(U(10 + i), U(0xA00)), 75) + record(0xF00B, bytes(H(PictureNumber), i), 1) + record(0xF010, bytes(H(0), H(0), H(576), H(1152))));
    TestPresentation p;
    const WorkingTime time;
    ASSERT_EQ(S_OK, read(p, smallDeck(more)));
    EXPECT_LT(time.milliseconds(), 5000);
    // The last shape has the last number, 200. It must show the whole picture, too, and not be
    // left empty to save time.
    const auto *shape = dynamic_cast<drawing::AbstractShape *>(p->slides()->item(0)->getShapeTree()->children().back());
    ASSERT_TRUE(shape);
    ASSERT_TRUE(drawing::pictureOf(shape).blip().blipAtom());
    EXPECT_EQ(int(Size), drawing::pictureOf(shape).blip().blipAtom()->image().rawData().size());
}

TEST(BinaryPresentations, colorsReferToOthersOfTheShape)
{
    // The ellipse is red; its line is made of that.
    const struct {
        // The lowest byte names the colour to start from, the next what is done to it, and the
        // third by how much. 0x108001F0 takes the fill, 0xF0, and darkens it by 0x80: red falls
        // from 0xFF to 0x7F. 0x104004F0 subtracts 0x40 and gives 0xBF.
        U color;
        QRgb shown;
    } cases[] = { { 0x100000F0, 0xFF0000 }, { 0x108001F0, 0x7F0000 }, { 0x108002F0, 0xFF7F7F }, { 0x104003F0, 0xFF4040 },
        { 0x104004F0, 0xBF0000 }, { 0x104005F0, 0x004040 }, { 0x100006F0, 0 }, { 0x100000F4, 0 }, { 0x10000003, 0x3399FF },
        { 0x10800103, 0x194C7F } };
    for (const auto &c : cases) {
        More more;
        // Option 448 is the colour of the line. The fill stays the red that smallDeck() gives the
        // ellipse.
        more.options = bytes(H(448), c.color);
        more.optionCount = 1;
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        const drawing::Color line = p->slides()->item(0)->getShapeTree()->childAt(1)->outline().fill().color();
        EXPECT_EQ(QColor(c.shown), line.toRgb()) << std::hex << c.color;
    }
}

TEST(BinaryPresentations, embossedLettersAreSeenByTheirShadow)
{
    More embossed;
    // Used as mask and value alike, this makes the second letter embossed instead of bold.
    // LocateSpanGCP(1) below looks at that letter.
    embossed.letter = 0x200;
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck(embossed)));
    KTextStreamBase *text = textOf(p->slides()->item(0)->getShapeTree()->childAt(0));
    ASSERT_TRUE(text);
    zbase::tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, text->GetCurTextFont(text->LocateSpanGCP(1), font.put(), nullptr));
    // The letter takes the colour of the ground, so without Emboss it couldn't be seen; hence both
    // are checked.
    EXPECT_EQ(drawing::Color::Background1, font->GetTextFill().color().getScheme());
    EXPECT_TRUE(font->GetPropA(Chp::Emboss, nullptr));
}

TEST(BinaryPresentations, shapesDoWhatTheyDid)
{
    // An action with its four deciding bytes. `more` is for a text beside them, such as the name
    // of the macro or the path of the program, which has instance 2.
    const auto click = [](int kind, int verb, int jump, int flags, const QByteArray &more = {}) {
        const auto byte = [](int value) { return uint8_t(value); };
        return record(0xFF2, record(0xFF3, bytes(U(0), U(0), byte(kind), byte(verb), byte(jump), byte(flags), U(0xFF))) + more, 0);
    };
    const struct {
        QByteArray info;
        int action;
    } cases[] = {
        { click(3, 0, 1, 0), NextSlide },
        { click(1, 0, 0, 0, record(0xFBA, utf16("Greet"), 2)), RunMacro },
        { click(2, 0, 0, 0, record(0xFBA, utf16("/usr/bin/x"), 2)), RunProgram },
        { click(5, 2, 0, 0), RunVerb },
        { click(6, 0, 0, 1), PlayMedium },
    };
    for (const auto &c : cases) {
        TestPresentation p;
        // By position: no time line, and the action as a record of the ellipse.
        ASSERT_EQ(S_OK, read(p, smallDeck({ false, c.info })));
        drawing::AbstractShape *ellipse = p->slides()->item(0)->getShapeTree()->childAt(1);
        const auto data = zbase::queryInterface<IKPresClientData>(ellipse->GetClientData());
        ASSERT_TRUE(data);
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        zbase::tv_stdptr<IKActionSettingImpl> onClick;
        ASSERT_EQ(S_OK, data->getActionSettings(actions.put())) << c.action;
        ASSERT_EQ(S_OK, actions->GetItem(IKActionSettingsImpl::MouseClick, onClick.put()));
        EXPECT_EQ(c.action, onClick->GetAction());
        // What the file leaves open has the format's fixed look, and not that of the design.
        EXPECT_EQ(QColor(Qt::black), ellipse->outline().fill().color().toRgb());
    }
}

/// With "#place" for one within the presentation.
static QString clickedAddress(drawing::AbstractShape *shape)
{
    const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    zbase::tv_stdptr<IKActionSettingImpl> onClick;
    zbase::tv_stdptr<IKHyperlink> link;
    // Any step that fails gives an empty text. No expected address is empty, so that shows as a
    // failed comparison.
    if (!data || FAILED(data->getActionSettings(actions.put())) || FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, onClick.put()))
        || FAILED(onClick->GetHyperlink(link.put())) || !link)
        return {};
    const QString address = QString::fromUtf16(link->GetAddress());
    // A place within the presentation is written like "256,1,Title": id, position and title of the
    // slide. The position is kept, which makes "#1".
    return address.isEmpty() ? QLatin1Char('#') + QString::fromUtf16(link->GetSubAddress()).section(QLatin1Char(','), 1, 1) : address;
}

TEST(BinaryPresentations, linksLeadSomewhereHoweverTheyAreWritten)
{
    constexpr struct {
        const char *name, *address;
        // Becomes the instance of the text record, which tells the two apart.
        int text = 0; ///< what it is: a name or a target
    } cases[] = { { "ann@example.org", "mailto:ann@example.org" }, { "http://example.org/a\r", "http://example.org/a" },
        { "#Folie 1", "#1", 1 } };
    for (const auto &c : cases) {
        More more;
        // Number 5 ties the ellipse's action to the link in the document's list on the next line;
        // both have to be the same.
        more.ofEllipse = record(0xFF2, record(0xFF3, bytes(U(0), U(5), uint8_t(4), uint8_t(0), uint8_t(0), uint8_t(0), U(8))));
        more.ofDocument = record(0x409, record(0xFD7, record(0xFD3, bytes(U(5))) + record(0xFBA, utf16(QLatin1String(c.name)), c.text)));
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        // An address of mail without a scheme gets "mailto:", the line end after a web address
        // goes, and a target with the title of a slide in another language still finds slide 1.
        EXPECT_EQ(QString(c.address), clickedAddress(p->slides()->item(0)->getShapeTree()->childAt(1)));
    }
}

TEST(BinaryPresentations, newShapesHaveTheirTextInTheMiddle)
{
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck({})));
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(p->slides()->item(0)->getShapeTree()->createDynamicShapeFactory());
    // A shape drawn after reading, not one from the deck. Nothing in the deck speaks of its
    // alignment, so what is checked below are the defaults that the document got.
    drawing::AbstractTextFrame *frame = factory->createNormalShape(drawing::ShapeRect, true)->makeTextFrame();
    zbase::tv_stdptr<KTextParaBase> para;
    int alignment = 0;
    frame->ensureTextStream()->GetCurTextPara(0, para.put(), nullptr);
    ASSERT_TRUE(para);
    EXPECT_EQ(S_OK, para->GetAlignment(&alignment));
    EXPECT_EQ(TxAlignCenter, alignment);
    EXPECT_EQ(drawing::TextAnchoringType::Middle, frame->textAnchorType());
}

TEST(BinaryPresentations, newSlidesHaveTheirTitleWhereTheMasterHasIt)
{
    More more;
    // The master's title is much wider than the slide's: 5184 - 288 = 4896 units, which is 8.5
    // inches against one.
    more.onMaster = record(0xF004,
        record(0xF00A, bytes(U(4), U(0xA00)), 1) + record(0xF010, bytes(H(288), H(288), H(5184), H(1152)))
            + record(0xF011, record(0xBC3, bytes(U(0), H(1), H(0)))) + record(0xF00D, record(0xF9F, bytes(U(0))) + record(0xFA0, utf16("Title"))));
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck(more)));
    ISlide *slide = p->slides()->item(0);
    const drawing::AbstractShape *own = GetPlaceholderShape(slide, PlaceholderTitle), *next = GetPlaceholderShape(slide->getFollowedSlide(), PlaceholderTitle);
    ASSERT_TRUE(own && next);
    // The slide keeps its own width, while the layout has to have the master's. A difference of 1
    // allows for rounding.
    EXPECT_NEAR(914400, own->extents().width(), 1);
    EXPECT_NEAR(8.5 * 914400, next->extents().width(), 1);
    drawing::AbstractShape *above = GetPlaceholderShape(p->designs()->masterItem(0), PlaceholderTitle);
    {
        TestStep step(p);
        above->setExtents(above->extents() / 2);
    }
    // Equal sizes alone could be a copy. That the layout follows when the master's title is halved
    // shows that it inherits them.
    EXPECT_EQ(above->extents(), next->extents()) << "also when it changes";
}

TEST(BinaryPresentations, oneWideTextIsNoHalfOfTwoColumns)
{
    const auto body = [](U id, U position, H right) {
        return record(0xF004,
            record(0xF00A, bytes(id, U(0xA00)), 1) + record(0xF010, bytes(H(1500), H(288), right, H(4000)))
                + record(0xF011, record(0xBC3, bytes(position, uint8_t(0x0E), uint8_t(1), H(0)))) + record(0xF00D, record(0xF9F, bytes(U(1))) + record(0xFA0, utf16("Text"))));
    };
    // The form says two columns in all three cases, so the width has to decide. From 288 to 5300 a
    // text nearly fills the master's 288 to 5472 and is the only one, whether it stands first or
    // second; up to 2800 it is half of a pair.
    for (const auto &[position, right] : { std::pair { 1, 5300 }, { 2, 5300 }, { 1, 2800 } }) {
        More more;
        more.onMaster = body(4, 1, 5472);
        more.onSlide = body(5, U(position), H(right));
        more.form = 8;
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        auto *layout = dynamic_cast<ISlideLayout *>(p->slides()->item(0)->getFollowedSlide());
        ASSERT_TRUE(layout);
        EXPECT_EQ(right > 5000 ? vyLayoutText : vyLayoutTwoColumnText, layout->slideLayoutType());
    }
}

TEST(BinaryPresentations, anOnlyObjectHasTheRoomOfTheMastersText)
{
    const auto place = [](U id, U kind, H right) {
        return record(0xF004,
            record(0xF00A, bytes(id, U(0xA00)), 1) + record(0xF010, bytes(H(1500), H(288), right, H(4000)))
                + record(0xF011, record(0xBC3, bytes(U(1), uint8_t(kind), uint8_t(0), H(0)))));
    };
    constexpr U Title = 0x0D, Body = 0x0E, Anything = 0x13, Chart = 0x14;
    for (const U kind : { Chart, Anything }) {
        More more;
        more.form = 1;
        // One byte for each place, the first lowest: a title and then a chart make 0x140D.
        more.kinds = Title | kind << 8;
        more.onMaster = place(4, Body, 5472);
        more.onSlide = place(5, kind, 2800);
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        // The second placeholder is the object. Its width is turned back from 914400 to 576 units
        // an inch, to be compared with the numbers in the records.
        const auto widthOn = [](ISlideBase *page) { return slidePlaceholders(page).at(1)->extents().width() * 576 / 914400; };
        ISlide *slide = p->slides()->item(0);
        EXPECT_NEAR(2800 - 288, widthOn(slide), 1) << kind;
        // The slide keeps its narrow object of 2512 units, but the layout takes the 5184 of the
        // master's text, so that a new slide offers the full room.
        EXPECT_NEAR(5472 - 288, widthOn(slide->getFollowedSlide()), 1) << kind;
    }
}

// Centred titles build upon titles, and their records repeat what they take from there.
TEST(BinaryPresentations, titleSlidesFollowTheirMaster)
{
    constexpr U Align = 0x800, Margin = 0x100, Indent = 0x400;
    More more;
    // The title's text is of the centred kind, whose style is the second record below, with
    // instance 6.
    more.kindOfText = 6;
    // Both styles state margin and indent 50; the centred one adds its alignment. The repeated 50s
    // have to be recognised as taken from the title's style, or the slide would hold on to them.
    // The additional H(0) before the second mask is the number of the level.
    more.ofMaster = record(0xFA3, bytes(H(1), Margin | Indent, H(50), H(50), U(0)))
        + record(0xFA3, bytes(H(1), H(0), Align | Margin | Indent, H(1), H(50), H(50), U(0)), 6);
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck(more)));
    KTextStreamBase *title = textOf(GetPlaceholderShape(p->slides()->item(0), PlaceholderTitle));
    ASSERT_TRUE(title);
    {
        TestStep step(p);
        zbase::tv_stdptr<IKTextStyles> styles;
        p->designs()->masterItem(0)->design()->getDesignTextStyles(styles.put());
        // Changes the master's title style alone. The centred title has to come along to 900, as
        // its own 50 was a mere repetition.
        styles->SetIndent(TextTypeTitle, 0, 900, 900);
    }
    zbase::tv_stdptr<KTextParaBase> para;
    ASSERT_EQ(S_OK, title->GetCurTextPara(title->LocateParaGCP(0), para.put(), nullptr));
    EXPECT_EQ(900, int(para->GetPropA(Pap::LeftIndent, nullptr, nullptr)));
    EXPECT_EQ(TxAlignCenter, int(para->GetPropA(Pap::Alignment, nullptr, nullptr))) << "which is its own";
}

// Footers of slides repeat all that the master says of them.
TEST(BinaryPresentations, footersFollowTheirMaster)
{
    More more;
    more.onMaster = footer(4, "On all");
    more.onSlide = footer(5, "Here");
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck(more)));
    drawing::AbstractShape *above = GetPlaceholderShape(p->designs()->masterItem(0), PlaceholderFooter);
    const drawing::AbstractShape *own = GetPlaceholderShape(p->slides()->item(0), PlaceholderFooter);
    ASSERT_TRUE(above && own);
    EXPECT_EQ(above->extents(), own->extents());
    {
        TestStep step(p);
        // Before this both are equal, even if the slide had a copy of its own. Only a change above
        // tells inheriting from copying.
        above->setExtents(above->extents() * 2);
    }
    EXPECT_EQ(above->extents(), own->extents());
}

// Its records say "index.php"; the properties of the document know the rest.
TEST(BinaryPresentations, propertiesTellWhereLinksLead)
{
    QFile file(qEnvironmentVariable("VYN_SAMPLES") + "/ppt/42520.ppt");
    if (!file.open(QIODevice::ReadOnly))
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, file.readAll()));
    int linked = 0;
    int slides = 0;
    ASSERT_EQ(S_OK, p->slides()->getCount(&slides));
    for (int i = 0; i < slides; ++i) {
        const VynShapeTree *tree = p->slides()->item(i)->getShapeTree();
        for (int k = 0; k < tree->childCount(); ++k)
            linked += clickedAddress(tree->childAt(k)) == QLatin1String("http://dynamiclogic.com/index.php");
    }
    // Which shapes are linked doesn't matter here, just that at least one got its whole address
    // back.
    EXPECT_LT(0, linked);
}

TEST(BinaryPresentations, bringTheirAnimations)
{
    for (const bool hasTimeLine : { false, true }) {
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck({ hasTimeLine })));
        ISlide *slide = p->slides()->item(0);
        const KEzuOperation timing(slide);
        // In both cases there is exactly one effect, although the deck with a time line still has
        // the old animation on the ellipse: the time line takes its place and doesn't add to it.
        ASSERT_EQ(1u, timing.sequences[0].effects.size());
        const KEzuEffect &effect = timing.sequences[0].effects[0];
        EXPECT_EQ(slide->getShapeTree()->childAt(1)->id(), effect.target().shape);
        ASSERT_TRUE(presetOf(effect));
        // The old record gives preset 2 after the previous effect with a delay of 250; the time
        // line gives preset 1 on a click without delay.
        EXPECT_EQ(hasTimeLine ? 1 : 2, presetOf(effect)->number);
        EXPECT_EQ(hasTimeLine ? KEzuEffect::OnClick : KEzuEffect::AfterPrevious, effect.start());
        EXPECT_EQ(hasTimeLine ? 0 : 250, effect.delay());
        EXPECT_EQ(1, SlideTimeLine(slide).stepCount());
    }
}

TEST(BinaryPresentations, effectsKnowTheirTriggers)
{
    for (const U kind : { 1, 0 }) { // LibreOffice writes 0
        More more { true };
        more.kindOfTrigger = kind;
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        ISlide *slide = p->slides()->item(0);
        const KEzuOperation timing(slide);
        // Sequence 0 is the slide's usual one, so the one with a trigger comes at 1. Its trigger
        // has to be the id that the title has in the document, and not its number 2 from the file.
        ASSERT_EQ(2u, timing.sequences.size());
        EXPECT_EQ(slide->getShapeTree()->childAt(0)->id(), timing.sequences[1].trigger) << kind;
    }
}

TEST(BinaryPresentations, textsBringTheirLanguageAndWhatFootersSay)
{
    constexpr int German = 0x407, French = 0x40C, Layouts = 11;
    More more;
    more.ofText = record(0xFAA, bytes(U(3), U(2), H(German), U(6), U(0))) + record(0xFFA, bytes(U(0)));
    // Flag 0x20 switches the footer on, and the text with instance 2 says what it shows. The
    // language after it is the document's and applies where a run states none.
    more.ofDocument = record(0xFD9, record(0xFDA, bytes(H(0), H(0x20))) + record(0xFBA, utf16("Foot"), 2), 3) + record(0x3F2, record(0xFA9, bytes(U(2), H(French))));
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck(more)));
    ISlide *slide = p->slides()->item(0);
    EXPECT_EQ("Footi there", getSlideTitleText(slide)) << "the first sign stood for the footer";
    AbstractTextStream *text = slide->getShapeTree()->childAt(0)->textFrame()->ensureTextStream();
    zbase::tv_stdptr<IKTextFont> font;
    TxBeanGCPRange run;
    // The three German letters "Hi " have become the six of "Footi ", so place 9 lies within
    // "there", in the run without a language.
    for (const auto &[place, language] : { std::pair(0, German), std::pair(9, French) }) { // the usual one of the document
        ASSERT_EQ(S_OK, text->GetTextFontByIndex(text->LocateSpanGCP(place), 1, font.put(), &run));
        EXPECT_EQ(language, int(font->GetPropA(Chp::Language, nullptr)));
    }
    EXPECT_LE(Layouts, p->designs()->masterItem(0)->followLayoutCount()) << "those that people expect";
}

TEST(BinaryPresentations, footersLieBelowThePage)
{
    More more;
    more.onMaster = record(0xF004,
        record(0xF00A, bytes(U(4), U(0xA00)), 1) + record(0xF010, bytes(H(4000), H(100), H(1000), H(4200)))
            + record(0xF011, record(0xBC3, bytes(U(0), uint8_t(9), uint8_t(0), H(0))))
            + record(0xF00D, record(0xF9F, bytes(U(4))) + record(0xFA0, utf16("*")) + record(0xFFA, bytes(U(0)))));
    more.ofDocument = record(0xFD9, record(0xFDA, bytes(H(0), H(0x20))) + record(0xFBA, utf16("Foot"), 2), 3);
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck(more)));
    const VynShapeTree *tree = p->slides()->item(0)->getShapeTree();
    // The slide's own records hold title and ellipse only. The footer is added as the first child,
    // so the others are drawn above it.
    ASSERT_EQ(3, tree->childCount());
    EXPECT_EQ("Foot\r", textOf(tree->childAt(0))->GetTextBuffer());
    const drawing::AbstractShape *next = GetPlaceholderShape(p->slides()->item(0)->getFollowedSlide(), PlaceholderFooter);
    ASSERT_TRUE(next);
    EXPECT_EQ("Foot\r", textOf(next)->GetTextBuffer()) << "on new slides";
}

TEST(BinaryPresentations, noSlideInheritsThePictureOfAPlaceholder)
{
    for (const bool hasPicture : { false, true }) {
        More more;
        // The same placeholder once with a picture and once with a plain fill; the one option is
        // all that differs.
        more.onMaster = record(0xF004,
            record(0xF00A, bytes(U(4), U(0xA00)), 1) + record(0xF00B, hasPicture ? bytes(H(0x4104), U(1)) : bytes(H(385), U(0xFF)), 1)
                + record(0xF010, bytes(H(100), H(100), H(1000), H(1000))) + record(0xF011, record(0xBC3, bytes(U(0), uint8_t(1), uint8_t(0), H(0)))));
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        // With a picture the placeholder is left out of the master altogether, so nothing below
        // can inherit it. The one with a plain fill stays.
        EXPECT_EQ(hasPicture ? 0 : 1, p->designs()->masterItem(0)->getShapeTree()->childCount());
    }
}

TEST(BinaryPresentations, bulletsFollowTheirTextWhereTheySaySo)
{
    constexpr U Red = 0xFE0000FF;
    More more;
    // The master gives the bullets red and a size of 50. In the value 0xD, bit 4 says that the
    // colour counts and bit 8 that the size does.
    more.ofMaster = record(0xFA3, bytes(H(1), U(0x6D), H(0xD), H(50), Red, U(0)));
    const struct {
        QByteArray format;
        bool isRed;
        int size;
    } cases[] = { { bytes(U(0)), true, 50 }, { bytes(U(0xF), H(1)), false, 100 }, { bytes(U(0x48), H(8), H(-20)), true, -2000 } };
    // A text that states nothing keeps red and 50. One that switches both bits off follows its
    // letters: no colour of its own and 100 percent. A stated size of -20 isn't a percentage but
    // absolute, and arrives as -2000, while the colour is still the master's.
    for (const auto &c : cases) {
        // The format stands within the paragraph's run, between its length and level and the run
        // of letters, so it has to hold exactly the values that its mask announces.
        more.ofText = record(0xFA1, bytes(U(9), H(0)) + c.format + bytes(U(9), U(0)));
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        KTextStreamBase *text = textOf(p->slides()->item(0)->getShapeTree()->childAt(0));
        zbase::tv_stdptr<KTextParaBase> para;
        ASSERT_EQ(S_OK, text->GetCurTextPara(text->LocateParaGCP(0), para.put(), nullptr));
        EXPECT_EQ(c.isRed, bulletColorOf(para.get()).hasBuClr()) << c.size;
        EXPECT_EQ(c.size, int(para->GetPropA(Pap::BulletSize, nullptr, nullptr)));
    }
}

TEST(BinaryPresentations, blocksHaveDepth)
{
    const struct {
        // Degrees with sixteen bits behind the point, hence times 65536. The direction of the
        // depth decides which camera is taken.
        U angle;
        const char *camera;
    } cases[] = { { U(-135 * 65536), "legacyObliqueTopRight" }, { 0, "legacyObliqueLeft" }, { U(45 * 65536), "legacyObliqueBottomLeft" } };
    for (const auto &c : cases) {
        More more;
        more.options = bytes(H(703), U(0x80008), H(720), c.angle);
        more.optionCount = 2;
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        const drawing::AbstractShape *ellipse = p->slides()->item(0)->getShapeTree()->childAt(1);
        EXPECT_STREQ(c.camera, drawing::cameraNames()[ellipse->scene3D().cameraType()]);
        // Half an inch, which neither of the two options states.
        EXPECT_EQ(457200, ellipse->shape3D().extrusionHeight());
    }
}

namespace {

QByteArray sounds()
{
    // The sound's number is stored as a text, "3". Actions and transitions refer to it as a
    // number.
    return record(0x7E4,
        record(0x7E6, record(0xFBA, utf16("Ding"), 0) + record(0xFBA, utf16("3"), 2) + record(0x7E7, "RIFF and so on")));
}

/// What newer programs put beside their records.
QByteArray keptPackage(const char *type, const QByteArray &markup)
{
    // Makes a package in memory with one part, to which the root leads by a relationship of the
    // given type. The type tells the reader what the markup is.
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter package(&buffer);
    // Inserted before the first '>', so the markup has to begin with its root element and mustn't
    // declare these prefixes itself.
    const QByteArray spaces = " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\""
                              " xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"";
    package.add("drs/x.xml", "application/xml", QByteArray(markup).insert(markup.indexOf('>'), spaces));
    opc::Relationships root;
    root.append({ "rId1", QLatin1String("http://schemas.openxmlformats.org/officeDocument/2006/relationships/") + type, "drs/x.xml" });
    package.setRelationships({}, root);
    // Empty when the package couldn't be completed, so the tests then fail on what they miss.
    return package.finish() ? buffer.data() : QByteArray();
}

}

TEST(BinaryPresentations, bringSoundsFilmsAndTags)
{
    const auto tag = [](const char *name, const char *value) {
        return record(0x1388, record(0x1389, record(0xFBA, utf16(name), 0) + record(0xFBA, utf16(value), 1)));
    };
    More more;
    // A film that plays on and on.
    more.ofDocument = sounds()
        + record(0x409, record(0x1006, record(0x1005, record(0x1004, bytes(U(7), U(1))) + record(0xFBA, utf16("C:\\a b.avi"), 0))));
    // Number 7 ties the ellipse to the film in the document's list, and 3 gives its click the
    // sound "Ding".
    more.ofEllipse = record(0xBC1, bytes(U(7))) + tag("KIND", "film")
        + record(0xFF2, record(0xFF3, bytes(U(3), U(0), uint8_t(3), uint8_t(0), uint8_t(1), uint8_t(0), U(0))));
    // The transition refers to sound 3 as well; its flags make the sound go on, as is checked
    // below.
    more.ofSlide = tag("STATE", "done") + record(0x3F9, bytes(U(0), U(3), uint8_t(0), uint8_t(6), H(0x51), uint8_t(1)));
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck(more)));
    ISlide *slide = p->slides()->item(0);
    drawing::AbstractShape *ellipse = slide->getShapeTree()->childAt(1);
    ASSERT_TRUE(ellipse->media());
    EXPECT_EQ("file:///C:/a%20b.avi", ellipse->media()->text(MediaLink));
    KEzuOperation timing(slide);
    EXPECT_TRUE(mediaPlayback(timing, ellipse->id()).loops);
    EXPECT_TRUE(mediaPlayback(timing, ellipse->id()).startsByItself);
    const KEzuSlideTransition transition = slideTransition(slide);
    EXPECT_EQ("Ding", transition.sound.name);
    EXPECT_TRUE(transition.sound.loops);

    zbase::tv_stdptr<IKTags> ofShape, ofSlide;
    ellipse->GetTags(ofShape.put(), 0);
    slide->getTags(ofSlide.put(), 0);
    ASSERT_TRUE(ofShape && ofSlide);
    EXPECT_EQ("film", ofShape->value("KIND"));
    EXPECT_EQ("done", ofSlide->value("STATE"));
    const auto data = zbase::queryInterface<IKPresClientData>(ellipse->GetClientData());
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    zbase::tv_stdptr<IKActionSettingImpl> onClick;
    ASSERT_TRUE(data && SUCCEEDED(data->getActionSettings(actions.put())));
    ASSERT_EQ(S_OK, actions->GetItem(IKActionSettingsImpl::MouseClick, onClick.put()));
    zbase::tv_stdptr<IKExObjAtom> sound;
    EXPECT_TRUE(SUCCEEDED(onClick->GetSound(sound.put())) && sound);
}

/// While nobody has changed the records that stand for it.
TEST(BinaryPresentations, takeBackWhatNewerProgramsKept)
{
    const QByteArray page = keptPackage("slideLayout",
        "<p:sldLayout type=\"obj\"><p:cSld name=\"Mine\"><p:spTree><p:nvGrpSpPr><p:cNvPr id=\"1\" name=\"\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>"
        "<p:grpSpPr/><p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"Title\"/><p:cNvSpPr/><p:nvPr><p:ph type=\"title\"/></p:nvPr></p:nvSpPr><p:spPr/>"
        "</p:sp><p:sp><p:nvSpPr><p:cNvPr id=\"3\" name=\"Drawn\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/></p:sp></p:spTree></p:cSld></p:sldLayout>");
    const auto shape = [](const char *width) {
        return keptPackage("shapeXml",
            QByteArray("<p:sp><p:nvSpPr><p:cNvPr id=\"9\" name=\"x\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/>"
                       "<a:ext cx=\"") + width + "\" cy=\"1828800\"/></a:xfrm><a:prstGeom prst=\"cloud\"/></p:spPr></p:sp>");
    };
    for (const bool isMoved : { false, true }) {
        More more;
        // The records place the ellipse at 576 by 1152 units, which is 914400 by 1828800. Only a
        // kept shape of that size still belongs to them; 1000000 looks as if an older program had
        // resized the shape since.
        more.optionData = shape(isMoved ? "1000000" : "914400");
        more.optionCount = 1;
        // 0x8000 marks a long value: the entry holds its length, and the package itself lies in
        // optionData.
        more.options = bytes(H(0x8000 | 937), U(more.optionData.size()));
        more.onMaster = footer(4, "On all");
        // The kept layout has the numbers 5 and 4, and the slide names the same pair in the next
        // line to say which one it uses.
        more.ofMaster = record(0x41C, bytes(U(5))) + record(0x41E, page, 4);
        more.ofSlide = record(0x422, bytes(U(5), U(4)));
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        ISlide *slide = p->slides()->item(0);
        const auto layout = zbase::queryInterface<ISlideBase>(slide->getFollowedSlide());
        const WCHAR *name = nullptr;
        ASSERT_TRUE(layout);
        layout->getName(&name);
        EXPECT_EQ("Mine", toQString(name));
        const drawing::AbstractShape *ellipse = slide->getShapeTree()->childAt(1);
        // A cloud if the kept shape is taken, an ellipse if the records win. The layout comes back
        // in both cases, as nothing has changed there.
        EXPECT_EQ(isMoved ? "ellipse" : "cloud", drawing::presetShapeName(ellipse->geometry2D().type()).toStdString());
    }
}

/// Whatever is in them, files end in a document or an error.
TEST(BinaryPresentations, metafilesTakeTheColorsOfTheirPageAndAnySize)
{
    // Records of a metafile give their length in words of sixteen bits: ten bytes make 5.
    const QByteArray black = bytes(U(5), H(0x0209), U(0)), red = bytes(U(5), H(0x0209), U(0x0000FF)); // of text
    const QByteArray metafile = QByteArray(18, '\0') + black + bytes(U(3), H(0));
    // Stored without packing, so both sizes are the same. The bounds of 64267 by 60000 are larger
    // than a signed number of sixteen bits can hold.
    const QByteArray picture = QByteArray(16, '\1') + bytes(U(metafile.size()), U(0), U(0), U(64267), U(60000), U(914400), U(914400), U(metafile.size()), H(0xFEFE)) + metafile;
    More more;
    more.ofDocument = record(0x40B, record(0xF000, record(0xF001, record(0xF01B, picture, 0x216))));
    more.options = bytes(H(0x4000 | 260), U(1));
    more.optionCount = 1;
    // Recolouring of this one shape: the black of the text becomes the red with 0xFF00 in sixteen
    // bits.
    more.ofEllipse = record(0xFE7, bytes(H(1), H(1), H(0)) + QByteArray(6, '\0') + bytes(H(1), H(0xFF00), H(0), H(0), H(8)) + QByteArray(34, '\0'));
    TestPresentation presentation;
    ASSERT_EQ(S_OK, read(presentation, smallDeck(more)));
    const VynShapeTree *tree = presentation.document->slides()->item(0)->getShapeTree();
    const drawing::AbstractShape *shape = tree->childAt(tree->childCount() - 1);
    ASSERT_TRUE(shape->picID() && shape->picID()->source());
    const QByteArray shown = shape->picID()->source()->read();
    // Black has to be gone, and not just red be there, or the old colour would still be set after
    // the new one.
    EXPECT_TRUE(shown.contains(red) && !shown.contains(black));
    constexpr int RightSide = 10;
    int16_t right = 0;
    memcpy(&right, shown.constData() + RightSide, sizeof right);
    // The right side at byte 10 of the header is cut to the largest number that fits; 64267 taken
    // as it is would come out negative.
    EXPECT_EQ(32767, right);
}

TEST(BinaryPresentations, outlinesHavePlacesThatAreWorkedOut)
{
    constexpr U First = 0x80000000; // result of the first formula
    // An array starts with its count, the count it has room for and the size of an element. The
    // points are (0, 0), (First, 0) and (First, 21600), where a set top bit stands for the result
    // of a formula.
    const QByteArray points = bytes(H(3), H(3), H(8), U(0), U(0), First, U(0), First, U(21600));
    const QByteArray formulas = bytes(H(1), H(1), H(8), H(1), H(21600), H(1), H(2)); // 21600 * 1 / 2
    More more;
    // The entries hold the lengths of the two arrays, so optionData has to bring points and
    // formulas in this same order.
    more.options = bytes(H(0x8000 | 325), U(points.size()), H(0x8000 | 342), U(formulas.size()));
    more.optionCount = 2;
    more.optionData = points + formulas;
    TestPresentation presentation;
    ASSERT_EQ(S_OK, read(presentation, smallDeck(more)));
    const VynShapeTree *tree = presentation.document->slides()->item(0)->getShapeTree();
    const drawing::Geometry2D form = tree->childAt(tree->childCount() - 1)->geometry2D();
    ASSERT_FALSE(form.isNull() || form.paths({ 1000, 1000 }).isEmpty());
    // The formula gives 10800 of 21600, so a shape 1000 wide has an outline of 500. With First
    // read as a plain number it would be far off.
    EXPECT_NEAR(500, form.paths({ 1000, 1000 })[0].path.boundingRect().width(), 1);
}

TEST(BinaryPresentations, survivesDamage)
{
    const QByteArray whole = smallDeck({ true });
    // A fixed seed, so that a failure comes again with the same file.
    std::mt19937 random(5);
    for (int i = 0; i < 300; ++i) {
        // Starts from the whole deck each time: one to six bytes are changed, and every third file
        // is cut at a random place as well, perhaps to nothing.
        QByteArray file = whole;
        for (int changes = 1 + i % 6; changes > 0; --changes)
            file[int(random() % unsigned(file.size()))] = char(random());
        if (i % 3 == 0)
            file.truncate(int(random() % unsigned(file.size())));
        TestPresentation p;
        // The result isn't checked, as an error is as good as a document here. The test is that
        // each call returns.
        read(p, file);
    }
}

TEST(BinaryPresentations, withoutTheirEndShowTheRest)
{
    More more;
    // A record of unknown type makes the file long enough for one percent to be at least 600
    // bytes.
    more.ofMaster = record(0x7FFF, QByteArray(60000, 'x'));
    const QByteArray whole = smallDeck(more);
    // Finds the directory by the first four bytes of its header, instance 0 and type 0x1772.
    const int places = whole.indexOf(bytes(H(0), H(0x1772))); // of all pages; before it lie the pages, behind it the names of streams
    ASSERT_GT(places, 0);
    // Whole; without the last percent; cut shortly after the directory and the state, which take
    // 60 bytes together; and cut right before the directory, so that the pages have to be found
    // without it.
    for (const int size : { whole.size(), whole.size() * 99 / 100, places + 100, places }) {
        TestPresentation p;
        Answers answers;
        ASSERT_EQ(S_OK, read(p, whole.left(size), &answers)) << size;
        ISlide *slide = p->slides()->item(0);
        ASSERT_TRUE(slide);
        EXPECT_EQ("Hi there", getSlideTitleText(slide)) << size;
        // Damage has to be told for each cut file, but never for the whole one.
        EXPECT_EQ(size == whole.size(), answers.damage.isEmpty()) << size;
    }
}

TEST(BinaryPresentations, dontGrowByNamingTheSameAgainAndAgain)
{
    More pages, directories;
    // Master and slide are named 2000 times each under different ids. As these lead to the same
    // two objects, one of each is to come out.
    pages.mentions = 2000;
    // A chain of 40000 older states, each naming the same large directory. Going through the chain
    // is fine, reading the directory each time is not.
    directories.edits = 40000;
    for (const More &more : { pages, directories }) {
        TestPresentation p;
        const WorkingTime clock;
        ASSERT_EQ(S_OK, read(p, smallDeck(more)));
        int slides = 0, masters = 0;
        p->slides()->getCount(&slides);
        p->designs()->getCount(&masters);
        EXPECT_EQ(1, slides);
        EXPECT_EQ(1, masters);
        EXPECT_LT(clock.milliseconds(), 20000);
    }
}

// Each letter would be compared with each link.
TEST(BinaryPresentations, tellWhatWouldCostTooMuch)
{
    // 40000 letters times 40000 links would be 1.6 billion comparisons.
    constexpr U Many = 40000;
    QByteArray text = record(0xF9F, bytes(U(4))) + record(0xFA0, utf16(QString(int(Many), 'x')));
    // Each link covers a single letter, from i to i + 1, so no two can be joined.
    for (U i = 0; i < Many; ++i)
        text += record(0xFF2, record(0xFF3, bytes(U(0), U(0), uint8_t(3), uint8_t(0), uint8_t(1), uint8_t(0), U(0)))) + record(0xFDF, bytes(i, i + 1));
    More more;
    more.onSlide = record(0xF004, record(0xF00A, bytes(U(9), U(0xA00)), 202) + record(0xF010, bytes(H(0), H(0), H(576), H(1152))) + record(0xF00D, text));
    TestPresentation p;
    Answers answers;
    ASSERT_EQ(S_OK, read(p, smallDeck(more), &answers));
    // Leaving out what costs too much isn't damage: the user is told that the deck was shortened,
    // and the two messages mustn't be mixed up.
    EXPECT_TRUE(answers.isShortened);
    EXPECT_TRUE(answers.damage.isEmpty()) << answers.damage.toStdString();
    EXPECT_EQ("Hi there", getSlideTitleText(p->slides()->item(0)));
}

TEST(BinaryPresentations, holdAnObjectOnceHoweverManyShapesShowIt)
{
    constexpr int Many = 500, Size = 1 << 20;
    constexpr U Number = 7;
    More more;
    std::minstd_rand random;
    // Noise, so that the object can't be packed to almost nothing, which would hide 500 copies of
    // 1 MB.
    for (int i = 0; i < Size; ++i)
        more.stored += char(random() >> 8);
    // Two numbers meet here: 7 is the one the shapes use, and 4 is the object that `stored`
    // becomes in smallDeck().
    more.ofDocument = record(0x409, record(0xFCC, record(0xFC3, bytes(U(1), U(0), Number, U(0), U(4), U(0)))));
    more.onSlide = record(0xF004, record(0xF00A, bytes(U(9), U(0xA00)), 75) + record(0xF010, bytes(H(0), H(0), H(576), H(1152)))
        + record(0xF011, record(0xBC1, bytes(Number)))).repeated(Many);
    zbase::tv_stdptr<IKPrepared> deck;
    const WorkingTime time;
    ASSERT_EQ(S_OK, prepare(smallDeck(more), nullptr, deck.put()));
    EXPECT_LT(time.milliseconds(), 5000);
}

TEST(BinaryPresentations, areGivenUpWithinASlide)
{
    struct Work : zbase::KFakeUnknown<IBreakIO> {
        explicit Work(bool isCancelled)
            : isCancelled(isCancelled)
        {
        }
        // Says no twice and yes from the third question on, so the work is under way when it is
        // given up.
        BOOL IsCancelled() override { return isCancelled && ++asked > 2; } // not before it has begun
        HRESULT AddProgressTotal(uint64_t) override { return S_OK; }
        HRESULT StepProgress(uint64_t) override { return S_OK; }
        void SetProgressPercent(uint64_t) override { }
        const bool isCancelled;
        int asked = 0;
    };
    More more;
    // All shapes stand on one slide. A reader that asked only between slides would do the whole
    // work before it noticed.
    more.onSlide = footer(9, "One of many").repeated(20000);
    const QByteArray file = smallDeck(more);
    const auto secondsFor = [&file](bool isCancelled) {
        Work work(isCancelled);
        zbase::tv_stdptr<IKPrepared> deck;
        const WorkingTime time;
        EXPECT_EQ(isCancelled ? HRESULT(IoStoppedByUser) : S_OK, prepare(file, &work, deck.put()));
        return time.milliseconds();
    };
    // Given up, it has to take less than a third of the full time. Comparing the two runs makes
    // the test independent of how fast the machine is.
    EXPECT_LT(3 * secondsFor(true), secondsFor(false));
}

// Each gets eleven layouts, while the window waits.
TEST(BinaryPresentations, completeTheirMastersInTurns)
{
    constexpr int Many = 60;
    More more;
    more.masters = Many;
    zbase::tv_stdptr<IKPrepared> deck;
    ASSERT_EQ(S_OK, prepare(smallDeck(more), nullptr, deck.put()));
    TestPresentation p;
    auto *document = static_cast<IPresentation *>(p.document.get());
    int turns = 0;
    // S_FALSE says that more is left to do, so the loop runs until the document is filled or a
    // call fails.
    for (; deck->fillSome(document, 0) == S_FALSE; ++turns) { }
    // At least one turn for each additional master: had a single call completed several, the
    // window would have waited that long.
    EXPECT_GE(turns, Many);
    EXPECT_EQ(S_OK, deck->fill(document, nullptr));
    // The usual master is at 0, so the last of the additional ones is at 60. It is complete
    // although its record was empty.
    EXPECT_EQ(11, p->designs()->masterItem(Many)->followLayoutCount());
}

TEST(BinaryPresentations, keepTheMacrosOfOtherPrograms)
{
    QFile file(qEnvironmentVariable("VYN_SAMPLES") + "/ppt/SimpleMacro.ppt");
    if (!file.open(QIODevice::ReadOnly))
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, file.readAll()));
    zbase::tv_stdptr<IUnknown> project;
    ASSERT_EQ(S_OK, p->getVBAStorage(project.put()));
    zbase::tv_stdptr<IStorage> modules;
    const auto storage = project.query<IStorage>();
    // That there is some storage isn't enough; it has to contain the one named VBA, where the
    // modules lie.
    EXPECT_TRUE(storage && SUCCEEDED(storage->OpenStorage(u"VBA", nullptr, STGM_READ | STGM_SHARE_EXCLUSIVE, nullptr, 0, modules.put())));
}

// The layout that later programs keep beside the records has grey subtitles; the records know of no grey.
TEST(BinaryPresentations, textsKeepTheirColorOnLayoutsOfLaterPrograms)
{
    QFile file(qEnvironmentVariable("VYN_SAMPLES") + "/ppt/60003.ppt");
    if (!file.open(QIODevice::ReadOnly))
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    TestPresentation presentation;
    ASSERT_EQ(S_OK, read(presentation, file.readAll()));
    KTextStreamBase *subtitle = textOf(presentation->slides()->item(0)->getShapeTree()->childAt(0));
    ASSERT_TRUE(subtitle);
    zbase::tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, subtitle->GetCurTextFont(0, font.put(), nullptr));
    // The colour that the records give the text has to win over the layout's grey, and as a
    // reference to the theme, not as a fixed value.
    EXPECT_EQ(drawing::Color(drawing::Color::Text1), font->GetTextFill().color());
}

TEST(BinaryPresentations, openWithTheirPassword)
{
    const QDir folder(qEnvironmentVariable("VYN_SAMPLES") + "/ppt");
    if (!folder.exists())
        GTEST_SKIP() << "VYN_SAMPLES leads to no samples";
    QFile file(folder.filePath("Password_Protected-hello.ppt"));
    // The skip above is for a missing folder. If the folder is there but not this file, the test
    // fails.
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray locked = file.readAll();
    Answers user;
    // One wrong password and then none: the second question is refused, which has to end as
    // stopped by the user and not as a damaged file.
    user.passwords = QStringList { "wrong" };
    TestPresentation first, second;
    EXPECT_EQ(IoStoppedByUser, read(first, locked, &user)) << "gave up";
    // Set anew, as the first reading has used up the list. The reader has to ask again after a
    // wrong answer to get to the right one.
    user.passwords = QStringList { "wrong", "hello" };
    EXPECT_EQ(S_OK, read(second, locked, &user));
    EXPECT_TRUE(second->slides()->item(0));
}
