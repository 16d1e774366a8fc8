/*
 * Reads and writes slide show settings in one property record. Switches and three-way choices
 * share a single integer of flags, and each change rewrites just its own bits. Colors and the
 * named shows are objects that may be absent.
 */
#include "vyn/model/records/slide_show_settings.h"

#include "core/base/ptr.h"
#include "core/base/share.h"
#include "core/drawing/dl_values.h"

using drawing::DlFill;
using zbase::adoptPtr;

// The entries follow the order of the Property enum. Only the flags start with something other
// than 0.
struct SlideShowDefaults {
    static constexpr KPropertyEntry entries[] = { { 0xE0000000, DKSlideShowSettings::Default }, { 0xE0000001, 0 },
        { 0xE0000002, 0 }, { 0xE0000003, 0 }, { 0xF0000004, 0 }, { 0xA0000005, 0 }, { 0xB0000006, 0 },
        { 0xB0000007, 0 } };
    static constexpr KPropertySchema schema = makeSchema(entries);
};

DKSlideShowSettings::DKSlideShowSettings()
    : KDTDAtom(SlideShowDefaults::schema)
{
}

HRESULT DKSlideShowSettings::GetNamedSlideShows(INamedSlideShows **out)
{
    return zbase::share(objectProperty<DKNamedSlideShows>(NamedShows), out, E_NOINTERFACE);
}

// The property is set only after the new collection exists, so a failure leaves the old one in
// place and out null.
HRESULT DKSlideShowSettings::CreateNamedSlideShows(INamedSlideShows **out)
{
    *out = nullptr;
    DKNamedSlideShows *shows = nullptr;
    const HRESULT hr = zav::createAtom(this, &shows);
    if (FAILED(hr))
        return hr;
    setObjectProperty(NamedShows, shows);
    *out = shows;
    return S_OK;
}

HRESULT DKSlideShowSettings::SetAdvanceMode(int mode)
{
    return mode == AdvanceManually || mode == AdvanceOnTime ? SetFlag(Timed, mode == AdvanceOnTime) : S_OK;
}

// Works on the stored flags: turning on Loop (0x80) in 0x703 gives 0x783, and turning it off again
// gives 0x703.
HRESULT DKSlideShowSettings::SetFlag(int mask, int on)
{
    const int others = intProperty(Flags) & ~mask;
    return setIntProperty(Flags, on ? others | mask : others);
}

void DKSlideShowSettings::reset()
{
    setIntProperty(Flags, Default);
    for (const int number : { RestartTime, StartSlide, EndSlide })
        setIntProperty(number, 0);
    setTextProperty(ShowName, u"");
    // Taking the fill away, rather than storing some color, makes getColor answer S_FALSE again.
    // The template argument is spelled out because nullptr has no type to deduce it from.
    for (const int color : { PointerColor, SecondColor })
        setObjectProperty<DlFill>(color, nullptr);
}

HRESULT DKSlideShowSettings::setChoice(int second, int third, int value)
{
    if (value < 1 || value > 3)
        return S_OK;
    // Both bits are cleared first, so the old choice can't linger: 0x713 with Window set becomes
    // 0x723 for a kiosk.
    const int others = intProperty(Flags) & ~(second | third);
    return setIntProperty(Flags, others | (value == 2 ? second : value == 3 ? third : 0));
}

HRESULT DKSlideShowSettings::GetSlideShowName(const WCHAR **out)
{
    *out = textProperty(ShowName);
    return S_OK;
}

HRESULT DKSlideShowSettings::getColor(int property, drawing::Color *out) const
{
    const auto *fill = objectProperty<DlFill>(property);
    // Leaves out untouched, so callers must look for S_FALSE before they use the color.
    if (!fill)
        return S_FALSE;
    *out = fill->inner().color();
    return S_OK;
}

HRESULT DKSlideShowSettings::setColor(int property, const drawing::Color &color)
{
    return setObjectProperty(property, adoptPtr(DlFill::NewInstance(drawing::Fill(color))).get());
}
