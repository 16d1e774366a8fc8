/*
 * Gives access to the colour stops of gradients in the fills or lines of the objects that a format
 * target stands for. Nothing is cached: a call reads the list of each object it reaches, and a
 * change edits a copy and writes it back through setStops. The list object creates stop objects
 * that share its target and remember just a number, so after an insertion or deletion they speak
 * of whatever then stands there. Reading and writing use the same reach, which keeps counts and
 * changes on the same objects.
 */
#include "vyn/automation/shapes/formats/gradient_stops.h"

#include "core/drawing/gradients.h"

using namespace drawing;
using namespace oldapi;

namespace {

// A fill that is no gradient counts as one without stops, so callers need no check of the type.
GradientStops stopsOf(FormatItem &item, bool ofLine)
{
    const Fill fill = ofLine ? item.line().fill() : item.fill();
    return fill.type() == FillGradient ? fill.stops() : GradientStops();
}

bool setStops(FormatItem &item, bool ofLine, const GradientStops &stops)
{
    // Converting first means that storing stops turns a plain fill into a gradient.
    Fill fill = converted(ofLine ? item.line().fill() : item.fill(), FillGradient);
    fill.setStops(stops);
    if (!ofLine)
        return item.setFill(fill);
    // A line's fill cannot be stored alone: it is put into the outline, which is then written as a
    // whole.
    Outline line = item.ownLine();
    line.setFill(fill);
    return item.setLine(line);
}

FormatReach stopReach(bool ofLine)
{
    return ofLine ? FormatReach::Members : FormatReach::Owners;
}

// A theme index above 0 wins over Rgb, whose top byte is dropped. Transparency is turned round
// into opacity, so 0.25 is stored as 0.75.
Color colorOfItem(const ZavColorItem &item)
{
    Color color = item.id > 0 ? themeColor(item.id) : Color::fromCOLORREF(unsigned(item.Rgb) & 0xFFFFFF);
    setBrightness(color, item.bri);
    color.setOpacity(1 - item.trans);
    return color;
}

}

void KVynGradientStops::init(IKCoreObject *parent, FormatTargetPtr target, bool ofLine)
{
    m_target = std::move(target);
    m_ofLine = ofLine;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVynGradientStops::Item(int32_t index, ZavGradientStop **result)
{
    int32_t count = 0;
    // A null result is caught before anything is counted. Lists of different lengths count as 0,
    // so then no index is accepted.
    const HRESULT hr = result ? get_Count(&count) : E_INVALIDARG;
    if (FAILED(hr) || index < 1 || index > count)
        return FAILED(hr) ? hr : E_INVALIDARG;
    return createGradientStop(GetParent(), m_target, m_ofLine, index, result);
}

HRESULT KVynGradientStops::get_Count(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    // Lists of different lengths have no stop that all know.
    Common<int> count;
    const bool isThere = commonOf(*m_target, stopReach(m_ofLine), &count, [&](FormatItem &item) { return stopsOf(item, m_ofLine).size(); });
    *result = count.mixed ? 0 : count.value;
    return codeOf(isThere, count);
}

template <class Change, class... Arguments>
HRESULT KVynGradientStops::changeStops(const char *method, Change &&change, const Arguments &...arguments)
{
    return apiCall(this, documentOf(m_target->owner()), { "KGradientStopsBase", method }, [&] {
        // The change gets a copy of each list, and what it returns decides whether that copy is
        // stored. An object that refuses does not stop the others: Delete(3) on lists of three and
        // two stops shortens the first and still succeeds.
        const bool isDone = changeAll(*m_target, stopReach(m_ofLine), [&](FormatItem &item) {
            GradientStops stops = stopsOf(item, m_ofLine);
            return change(stops) && setStops(item, m_ofLine, stops);
        });
        return isDone ? S_OK : E_INVALIDARG;
    }, arguments...);
}

HRESULT KVynGradientStops::Delete(int32_t index)
{
    if (index < 1)
        return E_INVALIDARG;
    return changeStops("Delete", [=](GradientStops &stops) {
        // The upper limit is checked per list, since the lists may differ in length.
        if (index > stops.size())
            return false;
        stops.removeAt(index - 1);
        return true;
    }, index);
}

HRESULT KVynGradientStops::Insert(int32_t rgb, float position, float transparency, int32_t index)
{
    return Insert2(rgb, position, transparency, index, 0);
}

// The conditions are written so that NaN fails them too.
static bool isStop(const ZavColorItem &color, float position)
{
    return position >= 0 && position <= 1 && color.trans >= 0 && color.trans <= 1 && std::abs(color.bri) <= 1;
}

HRESULT KVynGradientStops::Insert2(int32_t rgb, float position, float transparency, int32_t index, float brightness)
{
    const ZavColorItem color { 0, rgb, transparency, brightness };
    if (!isStop(color, position) || index < -1)
        return E_INVALIDARG;
    return changeStops("Insert2", [&](GradientStops &stops) {
        // Both 0 and 1 mean the front, and -1 the end. With three stops, -1 gives 3, 1 gives 0 and
        // 3 gives 2. Index 4 is refused below, so appending takes -1.
        const int at = index == -1 ? stops.size() : std::max(index - 1, 0);
        if (index > stops.size())
            return false;
        stops.insert(at, { colorOfItem(color), position });
        return true;
    }, rgb, position, transparency, index, brightness);
}

// ---- Stops by what they look like ----

int KVynGradientStops::find(const ZavColorItem &wanted, float position)
{
    const Color color = colorOfItem(wanted);
    // Only the first object's list is searched; the count at the end decides whether the number
    // may be used for the others.
    const GradientStops stops =
        firstOf(m_target.get(), stopReach(m_ofLine), [&](FormatItem &item) { return stopsOf(item, m_ofLine); });
    // Transparency is stored as opacity and turned back, so exact equality would miss stops that
    // were written with the same value.
    const auto near = [](double a, double b) { return std::abs(a - b) <= 0.00001; };
    const auto found = std::find_if(stops.begin(), stops.end(), [&](const GradientStop &stop) {
        const Color &own = stop.color;
        // Theme colours are compared by their index and not by the colour they show, so a plain
        // colour never matches a theme colour of the same look.
        const bool isSame = own.type() == color.type()
            && (own.type() == Color::TypeScheme ? own.getScheme() == color.getScheme() : own.getRgb() == color.getRgb());
        return isSame && near(stop.pos, position) && near(1 - own.opacity(), wanted.trans) && near(brightnessOf(own), wanted.bri);
    });
    int32_t count = 0;
    // S_OK is required of the count, so that the number stands for a stop in lists of one common
    // length. Adding 1 leaves 0 free to mean not found.
    return found != stops.end() && get_Count(&count) == S_OK ? int(found - stops.begin()) + 1 : 0;
}

HRESULT KVynGradientStops::Delete(const ZavColorItem &color, float position)
{
    if (!isStop(color, position))
        return E_INVALIDARG;
    const int index = find(color, position);
    return index ? Delete(index) : E_FAIL;
}

HRESULT KVynGradientStops::FindItem(const ZavColorItem &color, float position, ZavGradientStop **stop)
{
    if (!stop || !isStop(color, position))
        return E_INVALIDARG;
    const int index = find(color, position);
    return index ? Item(index, stop) : E_FAIL;
}

HRESULT KVynGradientStops::Clear()
{
    // Returning true has the empty list stored. A plain fill thereby becomes a gradient without
    // stops.
    return changeStops("Clear", [](GradientStops &stops) { return stops.clear(), true; });
}

HRESULT KVynGradientStops::AddItem(const ZavColorItem &color, float position)
{
    // The stop goes to the end of the list whatever its position is.
    return changeStops("AddItem", [&](GradientStops &stops) { return stops.append({ colorOfItem(color), position }), true; }, position);
}

// ---- One stop ----

HRESULT KVynGradientStop::get_Color(ZavColorFormat **result)
{
    return createColorFormat(this, m_target, m_ofLine ? ColorOfLineStop : ColorOfFillStop, u"Color", result, m_index);
}

/// Of several cells some may have fewer stops, or a plain fill.
template <class Get>
HRESULT KVynGradientStop::readStop(float *result, Get &&get, std::optional<float> missing)
{
    bool exists = false;
    float last = 0;
    const auto read = [&](FormatItem &item) {
        const GradientStops stops = stopsOf(item, m_ofLine);
        const bool isThere = m_index <= stops.size();
        exists = exists || isThere;
        // An object without the stop repeats the last value seen, so it does not count as
        // different, unless the caller names a value for it.
        return last = isThere ? float(get(stops[m_index - 1])) : missing.value_or(last);
    };
    HRESULT hr = common(stopReach(m_ofLine), result, read);
    // If the first object lacks the stop and the second has it at 0.4, the first pass sees 0 and
    // 0.4. Now last holds 0.4, so the second pass sees 0.4 twice.
    if (exists && !missing) // the first ones may have had none
        hr = common(stopReach(m_ofLine), result, read);
    return exists ? hr : E_FAIL;
}

template <class Change>
HRESULT KVynGradientStop::changeStop(const char *method, Change &&change, float argument)
{
    // Written as a negation so that NaN is refused as well.
    if (!(argument >= 0 && argument <= 1))
        return E_INVALIDARG;
    return changeItems(
        stopReach(m_ofLine), method,
        [&](FormatItem &item) {
            GradientStops stops = stopsOf(item, m_ofLine);
            if (m_index > stops.size())
                return false;
            change(stops[m_index - 1]);
            return setStops(item, m_ofLine, stops);
        },
        argument);
}

HRESULT KVynGradientStop::get_Position(float *result)
{
    return readStop(result, [](const GradientStop &stop) { return stop.pos; });
}

HRESULT KVynGradientStop::put_Position(float value)
{
    return changeStop("put_Position", [=](GradientStop &stop) { stop.pos = value; }, value);
}

HRESULT KVynGradientStop::get_Transparency(float *result)
{
    // An object that lacks the stop counts as opaque here, unlike in get_Position, where it has no
    // say.
    return readStop(result, [](const GradientStop &stop) { return 1 - stop.color.opacity(); }, 0);
}

HRESULT KVynGradientStop::put_Transparency(float value)
{
    return changeStop("put_Transparency", [=](GradientStop &stop) { stop.color.setOpacity(1 - value); }, value);
}

// There is no return code, so a stop that no object has gives 0, just like an unchanged colour.
double KVynGradientStop::GetBrightness()
{
    float value = 0;
    readStop(&value, [](const GradientStop &stop) { return brightnessOf(stop.color); }, 0);
    return value;
}

HRESULT KVynGradientStop::SetBrightness(double brightness)
{
    if (std::abs(brightness) > 1)
        return E_INVALIDARG;
    // The range check takes 0 to 1, so the size goes there without its sign: -0.3 is checked as
    // 0.3, while the stop itself gets -0.3.
    return changeStop("SetBrightness", [=](GradientStop &stop) { setBrightness(stop.color, brightness); }, float(std::abs(brightness)));
}

HRESULT createGradientStops(IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, ZavGradientStops **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *stops = zbase::KComObject<KVynGradientStops>::create();
    stops->init(parent, target, ofLine);
    *out = stops;
    return S_OK;
}

HRESULT createGradientStop(
    IKCoreObject *parent, const FormatTargetPtr &target, bool ofLine, int index, ZavGradientStop **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *stop = zbase::KComObject<KVynGradientStop>::create();
    stop->init(parent, target);
    // The number must be set before the stop is handed out, as readStop and changeStop subtract 1
    // from it without a lower check.
    stop->setStop(ofLine, index);
    *out = stop;
    return S_OK;
}
