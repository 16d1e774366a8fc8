/*
 * Listens to the commands of the application and posts an event for each guide or grid command
 * that has ended, with a name looked up by the distance of its id from CmdNewHorizontalGuides.
 */
#include "core/layer/command_ids.h"
#include "core/runtime/services.h"
#include "vyn/application/windows/command_route.h"

namespace {

/// What people do with guides and the grid goes into the operation log; other commands don't.
class GuideLog final : public CommandListener {
public:
    GuideLog() { listenToCommands(this, true); }
    void commandBegins(const CommandCall &) override { }
    void commandEnded(const CommandCall &call, HRESULT result) override
    {
        static constexpr const char *names[] = { "NewHorzGuides", "NewVerGuides", "LockOrUnlockGuides", "DeleteGuides", "DeleteVerGuides", "DeleteHorzGuides",
            "DeleteAllGuides", "GuidesColor", "ShowOrHideGuides", "ShowOrHideSmartGuides", "ShowOrHideObjectsFollowWithGuides", "ShowOrHideGrid", "LockOrUnlockGuides" };
        // This checks the number of names, not their order, which must follow the ids.
        static_assert(CmdNewHorizontalGuides + std::size(names) == CmdUnLockGuides + 1, "a name for each command");
        // Commands refused with E_ACCESSDENIED are left out; other failures are still posted.
        if (call.id < CmdNewHorizontalGuides || call.id > CmdUnLockGuides || result == E_ACCESSDENIED)
            return;
        const QString name = QLatin1String(names[call.id - CmdNewHorizontalGuides]);
        ZDcInfoC::instance()->postGeneralEvent(name,
            { { QStringLiteral("component"), QStringLiteral("vyn") }, { QStringLiteral("type"), QStringLiteral("3") }, { QStringLiteral("command"), name } });
    }
};
// The constructor signs it up, so the object only has to exist.
GuideLog guideLog;

}
