/*
 * Checks the object tree and its collections by the news they fire and the references left over.
 * Each named object carries an Ear under key 1, which appends what it hears to the shared s_heard.
 * heard() hands that list out and empties it, so an expectation covers just what happened since
 * the last call. The fixture hangs the collection slides under root, add() fills it, and the
 * destructor checks that no child or module lock remains.
 */
#include "core/base/core_object.h"

#include <gtest/gtest.h>

using namespace zbase;

namespace {

std::vector<std::string> s_heard;

struct IThing : IKCoreObject { };
struct IThings : IKCoreObjects { };

/// Writes "code@receiver(sender)" for all that an object fires.
struct Ear : KFakeUnknown<IKCoreNotify> {
    explicit Ear(std::string name, int answer = 1) : name(std::move(name)), answer(answer) { }
    int OnCoreNotify(zavNotify *notify) override;
    std::string name;
    int answer;
};

template <class Base>
class Named : public Base {
    Z_MAP_BEGIN(Named)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit Named(const char *name) : ear(name) { this->RegisterCoreNotify(1, &ear); }
    // Sinks aren't counted, and ear dies before the base class: it has to be off the list by then.
    ~Named() { this->UnRegisterCoreNotify(1, &ear); }
    Ear ear;
};
using Thing = Named<KCoreObject<IThing>>;
using Things = Named<KCoreObjectVector<IThings, IThing>>;

/// The uncounted top of a tree.
class Root : public KNonAddRefReleaseUnknown<KCoreObject<IThing>> {
public:
    Root() : ear("root") { RegisterCoreNotify(1, &ear); }
    ~Root() { UnRegisterCoreNotify(1, &ear); }
    HRESULT QueryInterface(const GUID &, void **) override { return E_NOINTERFACE; }
    Ear ear;
};

// Stands below Thing and Things because the casts need both. A sender that is neither, such as a
// Root, is written as "?".
int Ear::OnCoreNotify(zavNotify *notify)
{
    std::string sender = "?";
    if (auto *thing = dynamic_cast<Thing *>(notify->sender))
        sender = thing->ear.name;
    else if (auto *things = dynamic_cast<Things *>(notify->sender))
        sender = things->ear.name;
    s_heard.push_back(std::to_string(notify->code) + "@" + name + "(" + sender + ")");
    return answer;
}

std::string heard()
{
    std::string all;
    for (const std::string &one : std::exchange(s_heard, {}))
        all += (all.empty() ? "" : " ") + one;
    return all;
}

uint32_t references(IUnknown *object)
{
    object->AddRef();
    return object->Release();
}

struct CoreObjectTest : testing::Test {
    CoreObjectTest()
    {
        slides->_Create(nullptr, &root);
        heard();
    }
    KComObject<Thing> *add(const char *name)
    {
        auto *slide = KComObject<Thing>::create(name);
        slide->_Create(nullptr, slides.get());
        slides->addItem(slide);
        // Leaves the collection's reference alone, so the returned pointer is good just until
        // slides lets the item go.
        slide->Release();
        heard();
        return slide;
    }
    ~CoreObjectTest() override
    {
        // Members would go only after this body, too late for the checks below.
        slides.reset();
        EXPECT_EQ(0u, root.GetChildrenCount());
        EXPECT_EQ(before, moduleLockCount());
        heard();
    }
    // Declared before root and slides because members are set up in this order: the count must be
    // taken before they exist.
    const int32_t before = moduleLockCount();
    Root root;
    tv_stdptr<KComObject<Things>> slides = adoptPtr(KComObject<Things>::create("slides"));
};

}

TEST_F(CoreObjectTest, livesAsLongAsItsCollection)
{
    auto *slide = KComObject<Thing>::create("slide");
    slide->_Create(nullptr, slides.get());
    EXPECT_EQ("14@slides(slide)", heard());
    EXPECT_EQ(1u, references(slide));
    // One is the fixture's, the other the child's hold on its parent.
    EXPECT_EQ(2u, references(slides.get()));

    EXPECT_TRUE(slides->addItem(slide));
    EXPECT_FALSE(slides->addItem(slide));
    EXPECT_EQ("15@slides(slide)", heard());
    slide->Release();
    EXPECT_EQ(1u, references(slide));

    // Drops the last reference, so slide dangles from here on; its end also gives back the one it
    // held on slides.
    EXPECT_TRUE(slides->removeItem(slide));
    EXPECT_EQ("16@slides(slide) 17@slide(slide)", heard());
    EXPECT_EQ(1u, references(slides.get()));
}

TEST_F(CoreObjectTest, destroyedItemStaysWithItsHolder)
{
    tv_stdptr<Thing> slide = add("slide");
    slide->Destroy();
    slide->Destroy();
    EXPECT_EQ("17@slide(slide) 16@slides(slide)", heard());
    EXPECT_TRUE(slide->IsDestroyed() && slide->IsFree() && !slide->__isValid());
    EXPECT_EQ(1u, references(slide.get()));
    EXPECT_EQ(1u, references(slides.get()));
}

TEST_F(CoreObjectTest, destroyingACollectionTakesItsSubtree)
{
    Thing *first = add("first");
    add("second");
    auto part = adoptPtr(KComObject<Thing>::create("part"));
    part->_Create(nullptr, first);
    heard();
    slides->Destroy();
    // Later children go first, and part goes before its parent. The items leave without a 16.
    EXPECT_EQ("17@second(second) 17@part(part) 17@first(first) 17@slides(slides)", heard());
    EXPECT_EQ(1u, references(slides.get()));
    EXPECT_EQ(0u, slides->GetCount());
    EXPECT_EQ(nullptr, part->GetParent());
}

TEST_F(CoreObjectTest, activityPassesToTheNeighbour)
{
    Thing *a = add("a"), *b = add("b"), *c = add("c");
    EXPECT_TRUE(b->_Active());
    EXPECT_EQ("21@slides(b) 23@slides(b)", heard());
    // The first call selects a beside b; the second finds it selected and gives 0, so one 23 is
    // heard.
    EXPECT_FALSE(a->_Select(1) && a->_Select(1));
    EXPECT_EQ("23@slides(a)", heard());

    slides->removeItem(b);
    // The next item, c, takes over activity and selection before b leaves. a stays selected, so
    // there is no news of it.
    EXPECT_EQ("22@slides(b) 21@slides(c) 24@slides(b) 23@slides(c) 16@slides(b) 17@b(b)", heard());
    a->_UnSelect();
    heard();
    c->_Hide(1);
    // Nothing follows c, so activity goes back to a, which was unselected above and therefore gets
    // a 23 too.
    EXPECT_EQ("22@slides(c) 21@slides(a) 24@slides(c) 23@slides(a)", heard());
    EXPECT_FALSE(c->_Active());
    slides->RemoveAllItems();
    EXPECT_EQ("16@slides(c) 17@c(c) 22@slides(a) 24@slides(a) 16@slides(a) 17@a(a)", heard());
}

TEST_F(CoreObjectTest, filtersAndSinksStopARecord)
{
    struct Filter : IKCoreNotifyFilter {
        int OnFilterNotify(zavNotify *) override
        {
            ++calls;
            if (toRemove)
                owner->UnRegisterNotifyFilter(std::exchange(toRemove, nullptr));
            return answer;
        }
        int calls = 0, answer = 1;
        IKCoreObject *owner = nullptr;
        IKCoreNotifyFilter *toRemove = nullptr;
    } first, second;
    Ear deaf("deaf", 0), late("late");
    first.owner = slides.get();
    first.toRemove = &second;
    slides->RegisterNotifyFilter(&first);
    slides->RegisterNotifyFilter(&second);
    EXPECT_FALSE(slides->RegisterCoreNotify(1, &late));
    slides->RegisterCoreNotify(7, &late);
    slides->RegisterCoreNotify(3, &deaf);

    zavNotify news(99, slides.get());
    EXPECT_FALSE(slides->FireCoreNotify(&news));
    // Keys set the order, not registration: 1, then 3, whose answer 0 stops the record before 7.
    EXPECT_EQ("99@slides(slides) 99@deaf(slides)", heard());
    EXPECT_EQ(0, second.calls) << "removed while the record was on its way";
    EXPECT_FALSE(slides->UnRegisterNotifyFilter(&second));

    EXPECT_EQ(&deaf, slides->UnRegisterCoreNotify(3, &deaf));
    EXPECT_TRUE(slides->FireCoreNotify(&news));
    first.answer = 0;
    heard();
    EXPECT_FALSE(slides->FireCoreNotify(&news));
    EXPECT_EQ("", heard());
    // Both are locals that slides knows by bare pointer, and slides outlives them.
    slides->UnRegisterNotifyFilter(&first);
    slides->UnRegisterCoreNotify(7, &late);
}

TEST_F(CoreObjectTest, uncountedObjectsLeaveWithoutATrace)
{
    {
        Root guest;
        guest._Create(nullptr, slides.get());
        // No reference can keep a stack object alive, so guest's destructor has to undo
        // membership, activity and parenthood.
        slides->addItem(&guest);
        guest._Active();
    }
    EXPECT_EQ(0u, slides->GetCount());
    EXPECT_EQ(0u, slides->GetChildrenCount());
    EXPECT_EQ(nullptr, slides->activeItem());
    EXPECT_EQ(1u, references(slides.get()));
}
