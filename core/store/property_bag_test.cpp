/*
 * Checks property bags over a schema of thirteen entries that mixes plain values, objects and
 * blocks. Fixed cases cover inheritance through owner objects, the end of the upward walk and
 * refused ids. A random run then applies the same operations to bags and to plain maps and
 * compares the two after each step. Objects enter a bag as integers made by link().
 */
#include "core/store/property_bag.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

using namespace zav;
using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;

namespace {

// Thirteen entries need two groups of eight, the second only partly filled. The parent link stands
// at index 0, so the random run can leave it out.
constexpr KPropertyEntry kEntries[] = { { 0xA0000000, 0 }, { 0xE0000001, -1 }, { 0xE0000002, 2 }, { 0xF0000003, 0 },
    { 0xB0000004, 0 }, { 0xE0000005, 12 }, { 0x50000006, 6 }, { 0x70000007, 7 }, { 0xE0000008, 8 }, { 0xF0000009, 0 },
    { 0xE000000A, fromUnsigned(0xFF6B8BDB) }, { 0x0000000B, 0 }, { 0xB000000C, 0 } };
constexpr KPropertySchema kSchema = makeSchema(kEntries);

class Owner : public IKPropertyBagOwner {
    Z_MAP_BEGIN(Owner)
    Z_ITEM(IKPropertyBagOwner)
    Z_MAP_END
public:
    HRESULT GetPropertyBag(KPropertyBag **out) override
    {
        // On failure *out stays as it was and no reference is handed over, so a caller must look
        // at the result first.
        if (FAILED(answer))
            return answer;
        *out = bag.get();
        (*out)->AddRef();
        return answer;
    }
    virtual ~Owner() = default;

    KPropertyBagRef bag { &kSchema };
    HRESULT answer = S_OK;
};

tv_stdptr<Owner> makeOwner()
{
    return adoptPtr<Owner>(KComObject<Owner>::create());
}

// The conversion to the interface comes before the cast to an integer, because the value is later
// read back as an IUnknown pointer. No reference is taken here; the bag takes its own when the
// value is set.
ZVALUE link(Owner *owner)
{
    return reinterpret_cast<ZVALUE>(static_cast<IKPropertyBagOwner *>(owner));
}

}

TEST(PropertyBag, inheritsOverridesAndRemoves)
{
    const auto owner = makeOwner();
    owner->bag.set(0xE0000005, 18);
    KPropertyBagRef a(&kSchema);
    a.set(ParentBagProperty, link(owner.get()));
    // This copy shares a's storage, so the write of 24 below has to detach a and leave b with the
    // inherited 18.
    const KPropertyBagRef b = a;

    int notFound = -1;
    EXPECT_EQ(18, a.value(0xE0000005, &notFound));
    EXPECT_EQ(0, notFound);
    a.set(0xE0000005, 24);
    EXPECT_EQ(24, a.value(0xE0000005));
    EXPECT_EQ(18, b.value(0xE0000005));
    // Only a's own 24 goes away. The Removed mark does not stop the walk, so the parent's 18 shows
    // again.
    a.remove(0xE0000005);
    EXPECT_EQ(18, a.value(0xE0000005));
    EXPECT_EQ(PropertyState::Removed, a->state(0xE0000005));
    // With a null link there is nothing above a, and the preset 12 is answered with notFound 1.
    a.set(ParentBagProperty, 0);
    EXPECT_EQ(12, a.value(0xE0000005, &notFound));
    EXPECT_EQ(1, notFound);
    EXPECT_EQ(0xFF6B8BDB, static_cast<uint32_t>(a.value(0xE000000A)));
    EXPECT_EQ(-1, a.value(0xE0000001));
}

TEST(PropertyBag, endsTheWalkUpwardsWhereItMust)
{
    // A chain that loops after a while, one that fails, one that ends in itself.
    std::vector<tv_stdptr<Owner>> chain;
    // chain[0] inherits from chain[1] and so on up to chain[6]; none of them holds 0xE0000005 yet.
    for (int i = 0; i < 7; ++i) {
        chain.push_back(makeOwner());
        if (i)
            chain[i - 1]->bag.set(ParentBagProperty, link(chain[i].get()));
    }
    // 6 links the last owner to itself, 3 closes a loop of four owners and 0 one of all seven.
    // Each walk must end and fall back to the preset 12.
    for (int end : { 6, 3, 0 }) {
        chain.back()->bag.set(ParentBagProperty, link(chain[end].get()));
        int notFound = 0;
        EXPECT_EQ(12, chain[0]->bag.value(0xE0000005, &notFound)) << end;
        EXPECT_EQ(1, notFound);
    }
    chain.back()->bag.set(0xE0000005, 1);
    EXPECT_EQ(1, chain[0]->bag.value(0xE0000005));
    // The walk now breaks off at chain[4] and no longer reaches the 1 stored in chain[6].
    chain[4]->answer = E_FAIL;
    EXPECT_EQ(12, chain[0]->bag.value(0xE0000005));
    // Each link holds a reference, so the loop would keep its owners alive after the vector is
    // gone.
    for (const auto &owner : chain)
        owner->bag.set(ParentBagProperty, 0);
}

TEST(PropertyBag, refusesKindsThatHaveNoValue)
{
    KPropertyBagRef bag(&kSchema);
    // By their top four bits the first five ids are of class None, Byte or Wide, and 0x70000007 is
    // refused although the schema lists it. The last id has a usable class but no entry in the
    // schema.
    for (uint32_t id : { 0x10000001u, 0x40000001u, 0x60000001u, 0x70000007u, 0x80000001u, 0xE0000100u })
        EXPECT_EQ(E_INVALIDARG, bag.set(id, 1)) << std::hex << id;
    EXPECT_TRUE(isPropertyBagEmpty(bag.get()));
}

/// Bags that share and copy each other, against plain maps.
TEST(PropertyBag, behavesLikeIndependentMapsUnderRandomUse)
{
    struct Plain {
        std::map<uint32_t, std::string> values; // by id, as text
        std::map<uint32_t, PropertyState> marks;
    };
    // Read before any owner exists; the inner scope destroys bags and owners before the count is
    // compared again.
    const int32_t liveBefore = zbase::moduleLockCount();
    {
        // The fixed seed makes a run repeatable, so the step printed on a failure can be reached
        // again.
        std::mt19937 engine(7);
        const auto random = [&](int n) { return static_cast<int>(engine() % static_cast<unsigned>(n)); };
        std::vector<tv_stdptr<Owner>> objects;
        for (int i = 0; i < 5; ++i)
            objects.push_back(makeOwner());

        // All eight start as copies of one bag, so the first writes already have to detach.
        std::vector<KPropertyBagRef> bags(8, KPropertyBagRef(&kSchema));
        std::vector<Plain> plain(bags.size());
        const auto textOf = [&](uint32_t id, ZVALUE value) {
            return propertyClass(id) == PropertyClass::Block ? KSharedBlock::toQString(value).toStdString()
                                                             : std::to_string(value);
        };
        for (int step = 0; step < 60000; ++step) {
            const size_t i = static_cast<size_t>(random(8)), j = static_cast<size_t>(random(8));
            // Without the parent link no bag inherits here, and a value that the bag lacks must be
            // the preset.
            const uint32_t id = kEntries[1 + random(12)].id;
            switch (random(8)) {
            case 0:
                bags[i] = bags[j];
                plain[i] = plain[j];
                break;
            case 1:
                bags[i].remove(id);
                // The maps know nothing of groups, so the bag's own state decides whether a first
                // mark is expected. A mark already in the maps must turn into Removed.
                plain[i].values.erase(id);
                // A bag without anything in the neighbourhood has nothing to mark.
                if (bags[i]->state(id) != PropertyState::Untouched || plain[i].marks.count(id))
                    plain[i].marks[id] = PropertyState::Removed;
                break;
            case 2:
                propBagSetMixed(bags[i].ref(), id);
                plain[i].values.erase(id);
                plain[i].marks[id] = PropertyState::Mixed;
                break;
            case 3:
                if (i != j) {
                    // The target may still share its storage with other bags, and merging needs a
                    // private one.
                    KPropertyBag::detach(bags[i].ref());
                    mergePropertyBags(bags[j].get(), bags[i].get());
                    for (const auto &value : plain[j].values) {
                        // Only values travel: they replace a Mixed or Removed mark in the target,
                        // while the source's bare marks stay behind.
                        plain[i].values[value.first] = value.second;
                        plain[i].marks[value.first] = PropertyState::Present;
                    }
                }
                break;
            default: {
                ZVALUE value = random(100);
                const PropertyClass kind = propertyClass(id);
                if (kind == PropertyClass::Object)
                    value = random(4) ? link(objects[static_cast<size_t>(random(5))].get()) : 0;
                else if (kind == PropertyClass::Block)
                    value = KSharedBlock::fromString(QString::number(value));
                // The maps follow accepted writes only. A null object that was accepted counts as
                // present, not as missing.
                if (bags[i].set(id, value) == S_OK) {
                    plain[i].values[id] = textOf(id, value);
                    plain[i].marks[id] = PropertyState::Present;
                }
                // This gives back the reference from fromString, whether or not the write was
                // accepted; a stored block lives on by the bag's own reference.
                if (kind == PropertyClass::Block)
                    KSharedBlock::unref(value);
            }
            }
            // Only bag i is looked at in full, so harm done to a bag that shared its groups shows
            // when that bag is picked later.
            const auto &shown = bags[i];
            for (const KPropertyEntry &entry : kEntries) {
                const auto expected = plain[i].values.find(entry.id);
                int notFound = 0;
                const std::string value = textOf(entry.id, shown.value(entry.id, &notFound));
                ASSERT_EQ(expected == plain[i].values.end(), notFound == 1) << step;
                ASSERT_EQ(notFound ? textOf(entry.id, entry.preset) : expected->second, value) << step;
                const auto mark = plain[i].marks.find(entry.id);
                ASSERT_EQ(mark == plain[i].marks.end() ? PropertyState::Untouched : mark->second, shown->state(entry.id));
            }
            ASSERT_EQ(plain[i].values == plain[j].values, isEqualPropertyBag(bags[i].get(), bags[j].get())) << step;
        }
    }
    EXPECT_EQ(liveBefore, zbase::moduleLockCount());
}
