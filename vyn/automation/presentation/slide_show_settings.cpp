/*
 * Gives scripts the slide show settings of a presentation. The options of the show stand in a
 * record of the document, which getters only look up and setters create when it is missing.
 * Numbers and flags are read through read, which fills in defaults, and the record's properties
 * are written through change, which runs inside apiCall. Presenter view and the choice of display
 * go to the application's settings instead. init has to come first, since both places are reached
 * through the presentation it stores.
 */
#include "vyn/automation/presentation/slide_show_settings.h"

#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/presentation/named_slide_shows.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"

using namespace oldapi;
using zbase::tv_stdptr;

// Five minutes.
constexpr int KioskRestart = 300000; // milliseconds without anybody
// The largest int, about 24.8 days in milliseconds, so in practice the show does not start over.
constexpr int NeverRestart = 0x7FFFFFFF;

namespace {

/// The pointer's colour as something that can be formatted.
class PointerColorTarget final : public FormatTarget, private FormatItem {
public:
    explicit PointerColorTarget(KVPresentation *presentation)
        : m_presentation(presentation)
    {
    }
    // There is a single item, this object, so the reach does not matter. The comma drops the
    // visitor's answer: read is true whenever there is a document.
    bool read(FormatReach, const Visit &visit) override { return owner() && (visit(*this), true); }
    AbstractModel *owner() override { return m_presentation->coreDocument(); }

private:
    drawing::Fill fill() override
    {
        tv_stdptr<ISlideShowSettings> settings;
        drawing::Color color;
        // The default colour is used without a record and also when the record has no colour to
        // give. The test is against S_OK, so a success code such as S_FALSE leads to the default,
        // too.
        if (FAILED(m_presentation->coreDocument()->getSlideShowSettings(settings.put())) || !settings
            || settings->GetPointerColor(&color) != S_OK)
            color.setRgb(0xFF0000);
        return drawing::Fill(color);
    }
    bool setFill(const drawing::Fill &fill) override
    {
        tv_stdptr<ISlideShowSettings> settings;
        KPresentation *document = m_presentation->coreDocument();
        // The record is made only when a colour is written; reading one leaves the document as it
        // was. Whether it worked is judged by the pointer, not by the return code.
        if (FAILED(document->getSlideShowSettings(settings.put())) || !settings)
            document->createSlideShowSettings(settings.put());
        return settings && SUCCEEDED(settings->SetPointerColor(fill.color()));
    }
    /// Has the colours of the theme.
    drawing::AbstractShape *host() override
    {
        // Null when the document has no master.
        IMaster *master = m_presentation->coreDocument()->designs()->masterItem(0);
        return master ? master->getEffectiveBackground() : nullptr;
    }

    // Holds a reference, so the presentation outlives any colour object that a script still keeps.
    const tv_stdptr<KVPresentation> m_presentation;
};

}

void KVSlideShowSettings::init(KVPresentation *presentation)
{
    m_presentation = presentation;
    _Create(presentation->application(), presentation);
}

tv_stdptr<ISlideShowSettings> KVSlideShowSettings::record(bool make) const
{
    tv_stdptr<ISlideShowSettings> settings;
    KPresentation *document = m_presentation ? m_presentation->coreDocument() : nullptr;
    // The look-up comes first, and a record is created only if none was found and make is set.
    // Callers still have to test for null, as there may be no document or creation may fail.
    if (document && (FAILED(document->getSlideShowSettings(settings.put())) || !settings) && make)
        document->createSlideShowSettings(settings.put());
    return settings;
}

/// People may number the first slide as they like; the document counts from 1.
int KVSlideShowSettings::slideOffset() const
{
    // The difference between the numbers scripts see and those stored. If the first slide is
    // number 5 the offset is 4, so a stored 3 is read as 7. If it is 0 the offset is -1, and a
    // stored 1 is read as 0. A negative first number, or one that cannot be read, gives no offset.
    int first = 1;
    if (m_presentation && m_presentation->coreDocument())
        m_presentation->coreDocument()->pageSetup()->getFirstSlideNumber(&first);
    return first >= 0 ? first - 1 : 0;
}

template <class T>
HRESULT KVSlideShowSettings::read(T *result, HRESULT (ISlideShowSettings::*get)(int *), int standard, int offset) const
{
    if (!result)
        return E_INVALIDARG;
    // Begins as the default, which stays if there is no record or its getter writes nothing. The
    // offset is added only to a number from a record: without one, the starting slide is 0 however
    // the slides are numbered.
    int value = standard;
    const auto settings = record();
    if (settings)
        (settings.get()->*get)(&value);
    // Decided when compiling, because a flag needs conversion to ZavTriState while numbers are
    // assigned directly. The offset has no meaning for flags.
    if constexpr (std::is_same_v<T, ZavTriState>)
        *result = triState(value != 0);
    else
        *result = settings ? value + offset : value;
    return S_OK;
}

template <class Change, class T>
HRESULT KVSlideShowSettings::change(const char *method, Change &&change, const T &value)
{
    return apiCall(
        this, m_presentation, { "KVSlide", method },
        [&] {
            // Looked up inside the lambda, so a missing record is created only when apiCall really
            // runs the change. If none can be made, the script gets E_ACCESSDENIED.
            const auto settings = record(true);
            return settings ? change(settings.get()) : E_ACCESSDENIED;
        },
        value);
}

HRESULT KVSlideShowSettings::changeFlag(const char *method, HRESULT (ISlideShowSettings::*get)(int *),
    HRESULT (ISlideShowSettings::*set)(int), ZavTriState value, bool inverted)
{
    return change(
        method,
        [&](ISlideShowSettings *settings) {
            int now = 0;
            (settings->*get)(&now);
            // wantedState works with the flag as scripts see it, and the outer comparison turns
            // the answer back into the stored form. With inverted set, a stored 1 is seen as
            // false; a script that sets true gets true != true, so 0 is stored. Without inverted
            // both comparisons change nothing.
            return (settings->*set)(wantedState(value, (now != 0) != inverted) != inverted);
        },
        value);
}

// Makes the getter and setter of a flag that is stored the way scripts see it. Name has to match
// the Get and Set methods of the record, and Standard is what the getter answers when there is no
// record.
#define FLAG(Name, Standard)                                                                                           \
    HRESULT KVSlideShowSettings::get_##Name(ZavTriState *result)                                                       \
    {                                                                                                                  \
        return read(result, &ISlideShowSettings::Get##Name, Standard);                                                 \
    }                                                                                                                  \
    HRESULT KVSlideShowSettings::put_##Name(ZavTriState value)                                                         \
    {                                                                                                                  \
        return changeFlag("put_" #Name, &ISlideShowSettings::Get##Name, &ISlideShowSettings::Set##Name, value);        \
    }
FLAG(LoopUntilStopped, 0)
FLAG(ShowWithAnimation, 1)
FLAG(ShowScrollbar, 0)

HRESULT KVSlideShowSettings::get_ShowWithNarration(ZavTriState *result)
{
    const HRESULT hr = read(result, &ISlideShowSettings::GetShowWithoutNarration, 1);
    // The record keeps the opposite, a show without narration, so the answer is turned round. read
    // fails only for a null result, hence the test before result is used.
    if (SUCCEEDED(hr))
        *result = triState(*result == zavFalse);
    return hr;
}

HRESULT KVSlideShowSettings::put_ShowWithNarration(ZavTriState value)
{
    return changeFlag("put_ShowWithNarration", &ISlideShowSettings::GetShowWithoutNarration,
        &ISlideShowSettings::SetShowWithoutNarration, value, true);
}

HRESULT KVSlideShowSettings::get_StartingSlide(int32_t *result)
{
    return read(result, &ISlideShowSettings::GetStartSlide, 0, slideOffset());
}

// Takes off what the getter adds, so the record goes on counting from 1: if the first slide is
// number 5, a script's 7 is stored as 3.
HRESULT KVSlideShowSettings::put_StartingSlide(int32_t value)
{
    return change("put_StartingSlide",
        [&](ISlideShowSettings *settings) { return settings->SetStartSlide(value - slideOffset()); }, value);
}

HRESULT KVSlideShowSettings::get_EndingSlide(int32_t *result)
{
    return read(result, &ISlideShowSettings::GetEndSlide, 0, slideOffset());
}

HRESULT KVSlideShowSettings::put_EndingSlide(int32_t value)
{
    return change("put_EndingSlide",
        [&](ISlideShowSettings *settings) { return settings->SetEndSlide(value - slideOffset()); }, value);
}

HRESULT KVSlideShowSettings::get_AdvanceMode(int32_t *result)
{
    return read(result, &ISlideShowSettings::GetAdvanceMode, ISlideShowSettings::AdvanceOnTime);
}

HRESULT KVSlideShowSettings::put_AdvanceMode(int32_t value)
{
    // Other values are passed over with success, before a record could be created for them.
    if (value != ISlideShowSettings::AdvanceManually && value != ISlideShowSettings::AdvanceOnTime)
        return S_OK;
    return change(
        "put_AdvanceMode", [&](ISlideShowSettings *settings) { return settings->SetAdvanceMode(value); }, value);
}

HRESULT KVSlideShowSettings::get_ShowType(int32_t *result)
{
    return read(result, &ISlideShowSettings::GetShowType, ISlideShowSettings::ShowBySpeaker);
}

HRESULT KVSlideShowSettings::put_ShowType(int32_t value)
{
    return change(
        "put_ShowType",
        [&](ISlideShowSettings *settings) {
            // The restart time follows the type. A kiosk show gets five minutes, whatever was set
            // before. A show in a window gets NeverRestart only if the time is 0, so a time of
            // 60000 stays. Other types leave it alone.
            int restart = 0;
            settings->SetShowType(value);
            settings->GetRestartTime(&restart);
            if (value == ISlideShowSettings::ShowAtKiosk)
                return settings->SetRestartTime(KioskRestart);
            return value == ISlideShowSettings::ShowInWindow && !restart ? settings->SetRestartTime(NeverRestart) : S_OK;
        },
        value);
}

HRESULT KVSlideShowSettings::get_RangeType(int32_t *result)
{
    return read(result, &ISlideShowSettings::GetRangeType, ISlideShowSettings::ShowAll);
}

HRESULT KVSlideShowSettings::put_RangeType(int32_t value)
{
    return change("put_RangeType", [&](ISlideShowSettings *settings) { return settings->SetRangeType(value); }, value);
}

HRESULT KVSlideShowSettings::get_SlideShowName(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    const auto settings = record();
    // The name belongs to the record, so scripts get a copy as a BSTR, which the caller has to
    // free. Without a record or a name it is an empty string, not null.
    const WCHAR *name = nullptr;
    if (settings)
        settings->GetSlideShowName(&name);
    *result = SysAllocString(name ? name : u"");
    return S_OK;
}

HRESULT KVSlideShowSettings::put_SlideShowName(BSTR value)
{
    // A null BSTR means an empty string by convention, and is passed on as one.
    return change("put_SlideShowName",
        [&](ISlideShowSettings *settings) { return settings->SetSlideShowName(value ? value : u""); }, value);
}

// ---- What belongs to this computer ----

HRESULT KVSlideShowSettings::get_ShowPresenterView(ZavTriState *result)
{
    // Only a stored 1 counts as on; any other number is off.
    if (!result || !m_presentation)
        return E_INVALIDARG;
    *result = triState(m_presentation->application()->settings()->number(Setting::ShowPresenteView) == 1);
    return S_OK;
}

HRESULT KVSlideShowSettings::put_ShowPresenterView(ZavTriState value)
{
    ZavTriState now = zavFalse;
    // Gives the present state, which wantedState needs for a toggle. It also fails without a
    // presentation, so m_presentation can be used below without another test.
    const HRESULT hr = get_ShowPresenterView(&now);
    return FAILED(hr) ? hr
                      : m_presentation->application()->settings()->SetValue(
                          Setting::ShowPresenteView, wantedState(value, now == zavTrue));
}

HRESULT KVSlideShowSettings::get_DisplaySlideShowOn(int32_t *result)
{
    if (!result || !m_presentation)
        return E_INVALIDARG;
    *result = m_presentation->application()->settings()->number(Setting::DisplaySlideShowOn);
    return S_OK;
}

HRESULT KVSlideShowSettings::put_DisplaySlideShowOn(int32_t value)
{
    return m_presentation ? m_presentation->application()->settings()->SetValue(Setting::DisplaySlideShowOn, value)
                          : E_FAIL;
}

// ---- Objects ----

HRESULT KVSlideShowSettings::get_PointerColor(vynoldapi::ColorFormat **result)
{
    if (!m_presentation)
        return E_FAIL;
    // The colour object gets a target, not a colour: the target looks up the record each time it
    // is read or written, so it follows later changes.
    return createColorFormat(
        this, std::make_shared<PointerColorTarget>(m_presentation), drawing::ColorOfFill, nullptr, result);
}

HRESULT KVSlideShowSettings::get_NamedSlideShows(vynoldapi::NamedSlideShows **result)
{
    if (!result || !m_presentation)
        return E_INVALIDARG;
    auto *shows = zbase::KComObject<KVNamedSlideShows>::create();
    shows->init(this, m_presentation);
    *result = shows;
    return S_OK;
}

HRESULT KVSlideShowSettings::Run(vynoldapi::SlideShowWindow **result)
{
    if (!result)
        return E_INVALIDARG;
    if (!m_presentation)
        return E_FAIL;
    const HRESULT hr = m_presentation->StartSlideShow(0);
    // result is not written when the show does not start.
    if (FAILED(hr))
        return hr;
    *result = nullptr;
    // result was set to null just before, so the last test can tell by the pointer alone whether
    // there is a window. A show that started without one is therefore a failure for the script.
    m_presentation->get_SlideShowWindow(result);
    return *result ? S_OK : E_FAIL; // there is nothing to show
}
