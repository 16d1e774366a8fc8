#include "vyn/application/presentation/protection.h"

#include "core/runtime/services.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"

bool KPresDocProtection::lacksRight(uint32_t right) const
{
    constexpr uint32_t AllRights = 0x40;
    zbase::tv_stdptr<IUnknown> own;
    m_presentation->get_Permission(own.put());
    const auto permission = zbase::queryInterface<IKPermission>(own.get());
    return permission && permission->IsProtected() && !(permission->GetGrantedRights() & (right | AllRights));
}

void KPresDocProtection::setFlags(uint32_t flags)
{
    m_flags = flags;
    zbase::tv_stdptr<IPresentRightInfo> model;
    KPresentation *document = m_presentation->coreDocument();
    if (!document || FAILED(document->QueryInterface(iidOf<IPresentRightInfo>(), model.putVoid())))
        return;
    enum State { Refused = 0, Granted = 1, Protected = 2 /* why it is refused */ };
    RightsPair rights;
    model->getRightInfo(&rights);
    if (!IsReadOnly() && rights.first == Refused)
        rights.first = Granted;
    else if (IsReadOnly() && rights.first != Refused)
        rights = { Refused, Protected };
    model->setRightInfo(&rights);
    m_presentation->events().FireEvent(PresentationEvent::Everything, 0);
}
