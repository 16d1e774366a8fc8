/*
 * Sets up the property tables of the slide records and gives each record class its schema. Three
 * of the four tables start with the same 21 entries, so code that knows just a DKSlideDataBase
 * reads those properties from a normal slide or a view in the same way. Each constructor passes
 * its schema down to KDTDAtom.
 */
#include "vyn/model/slides/slide_data.h"

// Kinds of the ids: 0x9 and 0xE numbers, 0xA and 0xB objects, 0xF text.
#define SLIDE_PROPERTIES                                                                                               \
    { 0xE0000000, 0 }, { 0xF0000001, 0 }, { 0xE0000002, 0 }, { 0xE0000003, 0 }, { 0x90000004, 0 }, { 0xB0000005, 0 },  \
        { 0xB0000006, 0 }, { 0xA0000007, 0 }, { 0xE0000008, 0 }, { 0xA0000009, 0 }, { 0xE000000A, 1 },                 \
        { 0xB000000B, 0 }, { 0xB000000C, 0 }, { 0xA000000D, 0 }, { 0xE000000E, 0 }, { 0xA000000F, 0 },                 \
        { 0xA0000010, 0 }, { 0xB0000011, 0 }, { 0xB0000012, 0 }, { 0xB0000013, 0 }, { 0xB0000014, 0 }

static constexpr KPropertyEntry kSlide[] = { SLIDE_PROPERTIES };
// The own entries go on at 0x15, which is 21 and so BasePropertyCount; they line up with Extension
// to Hidden. One more shared property would move them all, so ids and enums have to change
// together.
static constexpr KPropertyEntry kNormalSlide[] = { SLIDE_PROPERTIES, { 0xB0000015, 0 }, { 0xA0000016, 0 },
    { 0xE0000017, 1 }, { 0xE0000018, 1 }, { 0xE0000019, 1 }, { 0xB000001A, 0 }, { 0xB000001B, 0 }, { 0xE000001C, 0 } };
static constexpr KPropertyEntry kView[] = { SLIDE_PROPERTIES, { 0xE0000015, 0 }, { 0xE0000016, 0 }, { 0xE0000017, 0 },
    { 0xE0000018, 1 }, { 0xE0000019, 1 }, { 0xE000001A, 1 } };
// Counts from 0 again, as DKSlideMaster does not build on DKSlideDataBase.
static constexpr KPropertyEntry kMaster[] = { { 0xA0000000, 0 }, { 0xE0000001, 0 }, { 0xE0000002, 0 },
    { 0xB0000003, 0 }, { 0xF0000004, 0 }, { 0xB0000005, 0 }, { 0xB0000006, 0 } };

static constexpr KPropertySchema kSlideSchema = makeSchema(kSlide);
static constexpr KPropertySchema kNormalSlideSchema = makeSchema(kNormalSlide);
static constexpr KPropertySchema kViewSchema = makeSchema(kView);
static constexpr KPropertySchema kMasterSchema = makeSchema(kMaster);

DKSlideDataBase::DKSlideDataBase()
    : DKSlideDataBase(kSlideSchema)
{
}

DKNormalSlideData::DKNormalSlideData()
    : DKSlideDataBase(kNormalSlideSchema)
{
}

DKViewDataBase::DKViewDataBase()
    : DKSlideDataBase(kViewSchema)
{
}

DKSlideMaster::DKSlideMaster()
    : KDTDAtom(kMasterSchema)
{
}
