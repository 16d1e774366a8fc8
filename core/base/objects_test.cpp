/*
 * Exercises the small building blocks of core/base, one test for each. Ownership is checked
 * through the number that AddRef returns, each time followed by a Release that restores the count.
 * Several tests change state that outlives them, such as registered modules and the finder of the
 * macro recorder, and put it back before they end, so that the tests can run in any order.
 */
#include "core/base/class_table.h"
#include "core/base/core_object.h"
#include "core/base/filter_medium.h"
#include "core/base/macro_notify.h"
#include "core/base/memory.h"
#include "core/base/module_loader.h"
#include "core/base/notify_records.h"
#include "core/base/notify_sink.h"
#include "core/base/parameters.h"
#include "core/base/storage.h"

#include <gtest/gtest.h>

using namespace zbase;

namespace {

struct IThing : IKCoreObject { };
struct IThings : IKCoreObjects { };

// Supplies the interface map for the core object templates. IThing and IThings have no id of their
// own here, so IKCoreObject is the one listed.
template <class Base>
class Plain : public Base {
    Z_MAP_BEGIN(Plain)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
};
using Thing = Plain<KCoreObject<IThing>>;
using Things = Plain<KCoreObjectVector<IThings, IThing>>;

struct IColour : IUnknown { };
struct IShape : IUnknown { };

}
Z_NAMED_IID(IColour)
Z_NAMED_IID(IShape)

TEST(InterfacePackage, answersForWhatItCarries)
{
    // Two objects of one interface, so that the test can tell which of them the package kept.
    auto first = adoptPtr(new KUnknown<IColour>), second = adoptPtr(new KUnknown<IColour>);
    tv_stdptr<IInterfacePackage> package;
    KInterfacePackage::create(package.put());
    package->add(iidOf<IColour>(), first.get());
    package->add(iidOf<IColour>(), second.get());
    package->add(iidOf<IShape>(), nullptr);
    // The second IColour was ignored and the null IShape counts as an entry, which makes two.
    EXPECT_EQ(2, package->count());
    EXPECT_EQ(first.get(), queryInterface<IColour>(package.get()).get());
    EXPECT_FALSE(queryInterface<IShape>(package.get()));
    EXPECT_EQ(S_OK, package->remove(iidOf<IColour>()));
    // Fails because the second IColour was never stored behind the first.
    EXPECT_EQ(E_INVALIDARG, package->remove(iidOf<IColour>()));
    // One reference is the test's own and one comes from this AddRef, so the package has given up
    // its share.
    EXPECT_EQ(2u, first->AddRef());
    first->Release();
}

TEST(StringsMap, findsTheFirstOfAName)
{
    KROStringsMapImpl map;
    map.addString("Title", "Open");
    map.addBool("Ctl3D", true);
    map.addString("Title", "Other");
    EXPECT_EQ("Open", mapValue(&map, u"Title"));
    // Names are compared with case, and a name that isn't there reads as an empty text.
    EXPECT_EQ("", mapValue(&map, u"title"));
    tv_bstr text;
    EXPECT_EQ(IndexPastEnd, map.GetValue(-1, text.put()));
    EXPECT_EQ(S_OK, map.GetWholeText(text.put()));
    EXPECT_EQ("Title=Open\r\nCtl3D=True\r\nTitle=Other\r\n", text.toQString());
}

TEST(NotifySink, sortsAndLetsGoOfWhatDies)
{
    // Logs a letter for each operation reached; the comma operator appends it before the answer is
    // given.
    struct Sink : KCollectionCoreNotify {
        using KCollectionCoreNotify::KCollectionCoreNotify;
        bool addItemNotify(zavNotify *) override { return log += 'a', true; }
        bool removeItemNotify(zavNotify *) override { return log += 'r', true; }
        bool destroyNotify(zavNotify *) override { return log += 'd', true; }
        // Code 99 gets the answer false, which is to stop the record at this sink.
        bool coreNotify(zavNotify *notify) override { return log += 'c', notify->code != 99; }
        std::string log;
    };
    auto things = adoptPtr(KComObject<Things>::create());
    {
        QObject owner;
        Sink first(things.get(), &owner, 3), second(things.get(), &owner, 3);
        EXPECT_EQ(static_cast<IKCoreNotify *>(&first), things->GetCoreNotify(3));
        // The constructor has registered with this object already.
        EXPECT_FALSE(first.addCoreObject(things.get()));
        auto thing = adoptPtr(KComObject<Thing>::create());
        things->addItem(thing.get());
        things->removeItem(thing.get());
        zavNotify stopped(99, things.get());
        EXPECT_FALSE(things->FireCoreNotify(&stopped));
        // Both sinks hear the item come and go, but only the first hears code 99, since its false
        // keeps the record from the second.
        EXPECT_EQ("arc", first.log);
        EXPECT_EQ("ar", second.log);
        // Dies without a word, as it has no parent.
        first.addCoreObject(thing.get());
    }
    // Both sinks died at the end of the block and must have taken themselves off the collection.
    EXPECT_EQ(nullptr, things->GetCoreNotify(3));
    auto *orphan = new Sink(things.get(), nullptr);
    // The reverse order: the object dies first, and deleting the sink afterwards must not touch
    // it.
    things.reset();
    delete orphan;
}

TEST(MacroNotify, announcesOnlyTheOutermostCall)
{
    struct Recorder : KNonAddRefReleaseUnknown<IKMacroRecorder> {
        HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
        BOOL IsRecording() override { return 1; }
        HRESULT EnableRecording(BOOL on) override { return enabled = on, S_OK; }
        BOOL IsRecordingEnabled() override { return enabled; }
        BOOL enabled = 1;
    };
    // Static, so that the finder below can reach it from a lambda without captures.
    static Recorder recorder;
    struct Ear : KFakeUnknown<IKCoreNotify> {
        int OnCoreNotify(zavNotify *notify) override
        {
            auto *call = dynamic_cast<zavMacroNotify *>(notify);
            const float value = call->argumentCount() ? *static_cast<const float *>(call->argument(0).value) : 0;
            heard += std::to_string(notify->code) + call->methodName + std::to_string(int(value)) + ' ';
            return 1;
        }
        std::string heard;
    } ear;
    auto thing = adoptPtr(KComObject<Thing>::create());
    // The recorder's address merely fills the place of an application; the finder ignores its
    // argument.
    thing->_Create(reinterpret_cast<IKApplication *>(&recorder), nullptr);
    thing->RegisterCoreNotify(1, &ear);
    const auto rotate = [&](float angle) {
        // Keeps the address of angle and not its value, so the closing record sees what the call
        // has made of it.
        zavMacroNotify1<float, 1> outer(thing.get(), "put_Rotation", &angle);
        // Opened while outer is still alive, so it has to stay silent. It is also destroyed before
        // outer.
        zavMacroNotify0<> inner(thing.get(), "Refresh");
        angle = 9;
    };
    rotate(5);
    // No finder is set yet, so there is no recorder and nothing is announced.
    EXPECT_EQ("", ear.heard);
    setMacroRecorderFinder([](IKApplication *) -> IKMacroRecorder * { return &recorder; });
    rotate(5);
    {
        // While the block lives, even an outermost call goes unheard.
        const zavMacroBlockObj block(thing.get());
        rotate(6);
    }
    // Only the second rotate is heard: code 50 on entry with 5, code 51 on leaving with 9.
    EXPECT_EQ("50put_Rotation5 51put_Rotation9 ", ear.heard);
    EXPECT_TRUE(recorder.enabled);
    // The finder is shared by the whole program and would otherwise last into later tests.
    setMacroRecorderFinder(nullptr);
    thing->UnRegisterCoreNotify(1, &ear);
}

TEST(ClassTable, knowsEmbeddedClasses)
{
    CLSID id {}, same {};
    // Found in spite of lower case and a version at the end; the name without a version gives the
    // same class.
    EXPECT_EQ(S_OK, CLSIDFromProgID(u"excel.sheet.12", &id));
    EXPECT_EQ(S_OK, CLSIDFromProgID(u"Excel.Sheet", &same));
    EXPECT_EQ(id, same);
    EXPECT_EQ(CO_E_CLASSSTRING, CLSIDFromProgID(u"Nobody.Knows", &id));
}

TEST(Modules, builtInOnesComeFirstAndMissingOnesSayWhy)
{
    registerBuiltinModule("pptfake", { moduleEntry("Answer", +[] { return 42; }) });
    // Folder, case and ending are disregarded when a built-in module is looked up.
    KModule module("C:\\office\\PPTFAKE.dll");
    ASSERT_TRUE(module.load());
    const auto answer = module.resolve<int()>("Answer");
    ASSERT_TRUE(answer);
    EXPECT_EQ(42, answer());
    EXPECT_FALSE(module.resolve<int()>("Question"));
    // Registering an empty list takes the module away again.
    registerBuiltinModule("pptfake", {});
    EXPECT_FALSE(moduleExists("pptfake"));
    KModule missing("/pptfake");
    EXPECT_FALSE(missing.load());
    EXPECT_TRUE(missing.errorString().contains("libpptfake.so")) << qPrintable(missing.errorString());
}

TEST(FilterMedium, copiesOwnTheirs)
{
    tv_stdptr<IStream> stream;
    createStreamOnBytes("abc", stream.put());
    tagFILTERMEDIUM medium, copy;
    medium.kind = MediumStream;
    medium.stream = stream.get();
    ASSERT_EQ(S_OK, _zav_CopyFilterMedium(&medium, &copy));
    QByteArray bytes;
    EXPECT_TRUE(readMedium(&copy, &bytes));
    EXPECT_EQ("abc", bytes);
    tv_stdptr<IKFilterMedium> object;
    _zav_ConvertFMToIFM(&copy, object.put());
    _zav_ReleaseFilterMedium(&copy);
    // Three are the test's pointer, the converted object and this AddRef. The copy shared the same
    // stream and has let go of it.
    EXPECT_EQ(3u, stream->AddRef());
    stream->Release();
    object.reset();
    EXPECT_EQ(2u, stream->AddRef());
    stream->Release();
    // A text is no stream, so kind and value don't fit together.
    EXPECT_EQ(E_INVALIDARG, _zav_CreateFilterMedium(object.put(), nullptr, nullptr, MediumStream, KVariant(u"no"), 0));
}
