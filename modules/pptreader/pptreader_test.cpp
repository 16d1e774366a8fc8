#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/storage.h"
#include "core/drawing/outline.h"
#include "core/drawing/shape.h"
#include "core/markup/content_events.h"
#include "core/markup/filter_service.h"
#include "modules/pptxrw/words.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/animation/timing/time_line.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"

#include <gtest/gtest.h>

#include <QDir>
#include <random>

namespace {

template <class... Numbers> QByteArray bytes(Numbers... numbers)
{
    QByteArray all;
    (all.append(reinterpret_cast<const char *>(&numbers), sizeof numbers), ...);
    return all;
}

using U = uint32_t;
using H = uint16_t;

QByteArray record(int type, const QByteArray &data, int instance = 0)
{
    return bytes(H(instance << 4), H(type), U(data.size())) + data;
}

QByteArray utf16(const QString &text)
{
    return QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
}

/// A tree of times in which a shape appears by a click.
QByteArray timeLine(U shape)
{
    const auto node = [](U kind, U flags, U duration, const QByteArray &inside) {
        return record(0xF144, record(0xF127, bytes(U(0), U(0), kind, U(3), U(0), U(0), duration, flags)) + inside);
    };
    const auto property = [](int number, U value) { return record(0xF142, bytes(uint8_t(1), value), number); };
    const auto text = [](const char *value, int number) {
        return record(0xF142, bytes(uint8_t(3)) + utf16(QLatin1String(value)) + bytes(H(0)), number);
    };
    const QByteArray waits = record(0xF125, record(0xF128, bytes(U(0), U(0), U(0), U(-1))), 1);
    const QByteArray appears = record(0xF131,
        record(0xF13A, bytes(U(1), U(1))) + text("visible", 1)
            + record(0xF12A,
                record(0xF133, bytes(U(4), U(0), U(0), U(0))) + record(0xF13E, text("style.visibility", 0))
                    + record(0xF13C, record(0x2AFB, bytes(U(0), U(1), shape, U(-1), U(-1))))));
    const QByteArray effect =
        node(0, 1, 0, record(0xF13D, property(20, 1) + property(9, 1) + property(11, 1)) + node(3, 25, 1, appears));
    return node(0, 18, U(-1),
        record(0xF13D, property(20, 9))
            + node(1, 24, U(-1), record(0xF13D, property(20, 4)) + node(0, 1, 0, waits + node(0, 1, 0, effect))));
}

/// A master and a slide with a title, whose second letter is bold, and a red ellipse that flies in from the right.
QByteArray smallDeck(bool withTimeLine = false, const QByteArray &ofEllipse = {})
{
    const QByteArray slideAtom = record(0x3EF, bytes(U(7), U(0), U(0), U(0x80000000), U(0), H(7), H(0)));
    const QByteArray masterAtom = record(0x3EF, bytes(U(1), U(0), U(0), U(0), U(0), H(7), H(0)));
    const QByteArray page =
        record(0xF004, record(0xF00A, bytes(U(1), U(5))) + record(0xF009, bytes(U(0), U(0), U(0), U(0))));
    const QByteArray text = record(0xF9F, bytes(U(0))) + record(0xFA0, utf16("Hi there"))
        + record(0xFA1, bytes(U(9), H(0), U(0)) + bytes(U(1), U(0), U(1), U(1), H(1), U(7), U(0)));
    const QByteArray title = record(0xF004,
        record(0xF00A, bytes(U(2), U(0xA00)), 1) + record(0xF010, bytes(H(576), H(576), H(1152), H(1152)))
            + record(0xF011, record(0xBC3, bytes(U(0), H(0x0D), H(0)))) + record(0xF00D, text));
    const QByteArray ellipse = record(0xF004,
        record(0xF00A, bytes(U(3), U(0xA00)), 3) + record(0xF00B, bytes(H(385), U(0x0000FF)), 1)
            + record(0xF010, bytes(H(0), H(0), H(576), H(1152)))
            + record(0xF011,
                record(0x1014,
                    record(0xFF1,
                        bytes(U(0x7000000), U(0x4404), U(0), U(250), H(1), H(1), uint8_t(1), uint8_t(12), uint8_t(2),
                            U(0), uint8_t(0)))) + ofEllipse));
    const QByteArray later = withTimeLine
        ? record(0x1388, record(0x138A, record(0xFBA, utf16(QStringLiteral("___PPT10"))) + record(0x138B, timeLine(3))))
        : QByteArray();
    const auto drawing = [&](const QByteArray &shapes) {
        return record(0x40C, record(0xF002, record(0xF003, page + shapes)));
    };
    const auto list = [](int kind, U object, U id) {
        return record(0xFF0, record(0x3F3, bytes(object, U(0), U(0), id, U(0))), kind);
    };
    const QByteArray objects[] = {
        record(0x3E8,
            record(0x3E9, bytes(U(5760), U(4320), U(4320), U(5760), U(0), U(0), U(0), U(0), H(1), H(0), U(0)))
                + list(1, 2, 0x80000000) + list(0, 3, 256)),
        record(0x3F8, masterAtom + drawing({})),
        record(0x3EE, slideAtom + drawing(title + ellipse) + later),
    };
    QByteArray stream, places = bytes(U(3u << 20 | 1));
    for (const QByteArray &object : objects) {
        places += bytes(U(stream.size()));
        stream += object;
    }
    const U directory = U(stream.size());
    stream += record(0x1772, places);
    const U edit = U(stream.size());
    stream += record(0xFF5, bytes(U(0), U(0), U(0), directory, U(1), U(3), U(0)));

    zbase::tv_stdptr<IStorage> storage;
    StgCreateDocfile(nullptr, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0, storage.put());
    const auto add = [&](const WCHAR *name, const QByteArray &data) {
        zbase::tv_stdptr<IStream> out;
        storage->CreateStream(name, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE, 0, 0, out.put());
        writeToStream(out.get(), data);
    };
    add(u"PowerPoint Document", stream);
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

struct Answers : zbase::KFakeUnknown<IKFilterEventNotify> {
    QStringList passwords;
    HRESULT onEvent(uint32_t event, ZVALUE, VARIANT *value) override
    {
        if (event != OpenPassword)
            return S_OK;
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
    TestPresentation p;
    ASSERT_EQ(S_OK, read(p, smallDeck()));
    ISlide *slide = p->slides()->item(0);
    ASSERT_TRUE(slide);
    EXPECT_EQ("Hi there", slideTitleText(slide));
    EXPECT_EQ(2, slide->getShapeTree()->childCount());
}

TEST(BinaryPresentations, shapesDoWhatTheyDid)
{
    const auto click = [](int kind, int verb, int jump, int flags, const QByteArray &more = {}) {
        const auto byte = [](int value) { return uint8_t(value); };
        return record(0xFF2, record(0xFF3, bytes(U(0), U(0), byte(kind), byte(verb), byte(jump), byte(flags), U(0xFF))) + more, 0);
    };
    const struct {
        QByteArray info;
        int action;
    } cases[] = {
        { click(3, 0, 1, 0), pptxrw::ActionNextSlide },
        { click(1, 0, 0, 0, record(0xFBA, utf16("Greet"), 2)), pptxrw::ActionRunMacro },
        { click(2, 0, 0, 0, record(0xFBA, utf16("/usr/bin/x"), 2)), pptxrw::ActionRunProgram },
        { click(5, 2, 0, 0), pptxrw::ActionOleVerb },
        { click(6, 0, 0, 1), pptxrw::ActionPlay },
    };
    for (const auto &c : cases) {
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(false, c.info)));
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

TEST(BinaryPresentations, bringTheirAnimations)
{
    for (const bool hasTimeLine : { false, true }) {
        TestPresentation p;
        ASSERT_EQ(S_OK, read(p, smallDeck(hasTimeLine)));
        ISlide *slide = p->slides()->item(0);
        const SlideTiming timing(slide);
        ASSERT_EQ(1u, timing.sequences[0].effects.size());
        const AnimationEffect &effect = timing.sequences[0].effects[0];
        EXPECT_EQ(slide->getShapeTree()->childAt(1)->id(), effect.target().shape);
        ASSERT_TRUE(presetOf(effect));
        EXPECT_EQ(hasTimeLine ? 1 : 2, presetOf(effect)->number);
        EXPECT_EQ(hasTimeLine ? AnimationEffect::OnClick : AnimationEffect::AfterPrevious, effect.start());
        EXPECT_EQ(hasTimeLine ? 0 : 250, effect.delay());
        EXPECT_EQ(1, SlideTimeLine(slide).stepCount());
    }
}

/// Whatever is in them, files end in a document or an error.
TEST(BinaryPresentations, survivesDamage)
{
    const QByteArray whole = smallDeck(true);
    std::mt19937 random(5);
    for (int i = 0; i < 300; ++i) {
        QByteArray file = whole;
        for (int changes = 1 + i % 6; changes > 0; --changes)
            file[int(random() % unsigned(file.size()))] = char(random());
        if (i % 3 == 0)
            file.truncate(int(random() % unsigned(file.size())));
        TestPresentation p;
        read(p, file);
    }
}

TEST(BinaryPresentations, openWithTheirPassword)
{
    const QDir folder(qEnvironmentVariable("VYN_SAMPLES") + "/ppt");
    if (!folder.exists())
        GTEST_SKIP();
    QFile file(folder.filePath("Password_Protected-hello.ppt"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray locked = file.readAll();
    Answers user;
    user.passwords = QStringList { "wrong" };
    TestPresentation first, second;
    EXPECT_EQ(IoStoppedByUser, read(first, locked, &user)) << "gave up";
    user.passwords = QStringList { "wrong", "hello" };
    EXPECT_EQ(S_OK, read(second, locked, &user));
    EXPECT_TRUE(second->slides()->item(0));
}
