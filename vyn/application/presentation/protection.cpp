/*
 * Works out what may be done with a presentation from three sources: its flags, the rights a
 * component has taken away, and the permissions managed for the document. The queries in the
 * header combine them through grants and lacksRight. Each change ends in setFlags, which carries
 * the outcome over to the document model.
 */
#include "vyn/application/presentation/protection.h"

#include "core/runtime/services.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/command_rights.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"

#include <algorithm>

bool KPresDocProtection::lacksRight(uint32_t right) const
{
    constexpr uint32_t AllRights = 0x40;
    zbase::tv_stdptr<IUnknown> own;
    m_presentation->get_Permission(own.put());
    const auto permission = zbase::queryInterface<IKPermission>(own.get());
    // Without a permission object, or when it protects nothing, no right is lacking. With granted
    // rights 2, lacksRight(2) is false and lacksRight(4) true; with 0x40 granted, it is false for
    // every right. lacksRight(0) therefore asks for 0x40 alone.
    return permission && permission->IsProtected() && !(permission->GetGrantedRights() & (right | AllRights));
}

bool KPresDocProtection::grants(Flag flag) const
{
    static constexpr struct {
        CommandRight right;
        uint32_t flags;
    } lost[] = { { ReadRight, MayEdit | MaySave | MayExport | MayRunMacros }, { ModifyRight, MayExport | MayRunMacros }, { PrintRight, MayPrint } };
    return m_flags & flag
        && std::none_of(std::begin(lost), std::end(lost), [&](const auto &one) { return m_takenRights & one.right && one.flags & flag; });
}

/// The program backs up nothing as long as a component forbids it for one presentation.
static void countWithoutBackup(int change)
{
    constexpr int Forbidden = 1;
    static int count = 0;
    // Two presentations that forbid it make 2; when one goes, 1 is left and backups stay off. The
    // destructor has to give back its share.
    count += change;
    if (KVApplication *application = KVApplication::getInstance())
        application->setBackupState(count ? application->getBackupState() | Forbidden : application->getBackupState() & ~Forbidden);
}

KPresDocProtection::~KPresDocProtection()
{
    if (m_takenRights & BackupRight)
        countWithoutBackup(-1);
}

void KPresDocProtection::setTakenRights(uint32_t rights)
{
    // Only bits that differ remain, so setting the same rights twice doesn't count twice.
    const uint32_t changed = std::exchange(m_takenRights, rights) ^ rights;
    if (changed & BackupRight)
        countWithoutBackup(rights & BackupRight ? 1 : -1);
    // The flags are the same, but what they grant has changed, and the model must learn it.
    if (changed)
        setFlags(m_flags);
}

bool KPresDocProtection::switchRight(const QString &id)
{
    const RightSwitch wanted(id);
    setTakenRights(wanted.isGiven ? m_takenRights & ~wanted.right : m_takenRights | wanted.right);
    return wanted.right;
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
    // A model that already refuses keeps its state and reason while the presentation is read-only.
    if (!IsReadOnly() && rights.first == Refused)
        rights.first = Granted;
    else if (IsReadOnly() && rights.first != Refused)
        rights = { Refused, Protected };
    model->setRightInfo(&rights);
    m_presentation->events().FireEvent(PresentationEvent::Everything, 0);
}
