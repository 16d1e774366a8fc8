/*
 * Starts a record from its table of defaults and changes one flag by rewriting the whole word.
 */
#include "vyn/model/records/header_footer_record.h"

// A new record shows everything, with a fixed date.
static constexpr KPropertyEntry kEntries[] = { { 0xE0000000,
    DKHeaderFooter::Date | DKHeaderFooter::FixedDate | DKHeaderFooter::SlideNumber | DKHeaderFooter::Header
        | DKHeaderFooter::Footer } };
static constexpr KPropertySchema kSchema = makeSchema(kEntries);

DKHeaderFooter::DKHeaderFooter()
    : KDTDAtom(kSchema)
{
}

HRESULT DKHeaderFooter::setFlag(int flag, int on)
{
    // The mask spares the other flags: 0x3D without Footer becomes 0x1D.
    return dl_SetFlags(static_cast<uint16_t>(on ? dl_GetFlags() | flag : dl_GetFlags() & ~flag));
}
