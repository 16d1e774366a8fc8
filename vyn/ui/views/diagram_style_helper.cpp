/*
 * Passes a style service on to objects that draw diagrams: bindStyleService() fetches and keeps
 * it, and drawStyle() hands over whatever is bound at that time.
 */
#include "vyn/ui/views/diagram_style_helper.h"

namespace KDefectCodeHandlingHelper {

bool KxVynDrawDgmStyleHelper::drawStyle(IUnknown *object, int32_t a, int32_t b, int32_t c, int32_t d)
{
    if (const auto drawn = zbase::queryInterface<IKDgmStyleObject>(object))
        drawn->DrawStyle(a, b, c, d, m_service.get());
    return true;
}

bool KxVynDrawDgmStyleHelper::bindStyleService(IKDgmStyleServices *owner)
{
    // A success code alone isn't enough; the owner must also have filled in a service.
    return owner && SUCCEEDED(owner->GetService(iidOf<IKDgmStyleService>(), reinterpret_cast<void **>(m_service.put()))) && m_service;
}

}
