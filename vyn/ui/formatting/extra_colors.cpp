/*
 * Reads and extends two lists of extra colours through the program's automation objects, one
 * belonging to the active presentation and one to the application. No list is kept between calls:
 * a count, a read or an addition fetches it anew, so two calls in a row may reach different
 * presentations. Where the list can't be had, the count is 0, an addition fails and an item is an
 * invalid colour.
 */
#include "vyn/ui/formatting/extra_colors.h"

#include "core/app/application/application.h"
#include "core/layer/application.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/presentation.h"

using zbase::tv_stdptr;

namespace {

tv_stdptr<vynoldapi::ExtraColors> collection(KxVynExtraColors::Owner owner)
{
    tv_stdptr<vynoldapi::ExtraColors> colors;
    tv_stdptr<IUnknown> object;
    tv_stdptr<vynoldapi::_Application> application;
    IKApplication *core = KxApplication::coreApplication();
    if (!core || FAILED(core->automationApplication(object.put())) || !object
        || FAILED(object->QueryInterface(iidOf<vynoldapi::_Application>(), application.putVoid())) || !application)
        return colors;
    tv_stdptr<vynoldapi::_Presentation> presentation;
    if (owner == KxVynExtraColors::Application)
        application->get_ExtraColors(colors.put());
    else if (SUCCEEDED(application->get_ActivePresentation(presentation.put())) && presentation)
        presentation->get_ExtraColors(colors.put());
    return colors;
}

}

IExtraColors *KxVynExtraColors::of(Owner owner)
{
    static KxVynExtraColors presentation(Presentation), application(Application);
    return owner == Presentation ? &presentation : &application;
}

int KxVynExtraColors::Count()
{
    int32_t count = 0;
    if (const auto colors = collection(m_owner))
        colors->get_Count(&count);
    return count;
}

HRESULT KxVynExtraColors::Add(const QColor &color)
{
    const auto colors = collection(m_owner);
    // Red goes into the lowest byte: QColor(255, 128, 0) becomes 255 + 128 * 256 = 33023. Item
    // takes the bytes apart in the same order.
    return colors ? colors->Add(color.red() | color.green() << 8 | color.blue() << 16) : E_FAIL;
}

QColor KxVynExtraColors::Item(int index)
{
    int32_t value = 0;
    const auto colors = collection(m_owner);
    return colors && SUCCEEDED(colors->Item(index, &value)) ? QColor(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF) : QColor();
}
