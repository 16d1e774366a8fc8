/*
 * Collects the command rows of the areas and fills dispatchers from them. Each dispatcher
 * registers the rows of its own table, then passes calls on to the shared handlers together with
 * its application.
 */
#include "vyn/commands/dispatch/command_dispatcher.h"

#include "core/base/com_object.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/runtime/services.h"
#include "vyn/commands/dispatch/areas.h"

void SendGuidesCollectedInfo(ULONG command)
{
    static constexpr const char *names[] = { "NewHorzGuides", "NewVerGuides", "LockOrUnlockGuides", "DeleteGuides", "DeleteVerGuides", "DeleteHorzGuides",
        "DeleteAllGuides", "GuidesColor", "ShowOrHideGuides", "ShowOrHideSmartGuides", "ShowOrHideObjectsFollowWithGuides", "ShowOrHideGrid", "LockOrUnlockGuides" };
    // Names are found by their distance from the first command, so ids and names must keep the
    // same order. There are 13 names, which puts CmdUnLockGuides 12 after the first.
    static_assert(CmdNewHorizontalGuides + std::size(names) == CmdUnLockGuides + 1, "a name for each command");
    if (command < CmdNewHorizontalGuides || command > CmdUnLockGuides)
        return;
    const QString name = QLatin1String(names[command - CmdNewHorizontalGuides]);
    ZDcInfoC::instance()->postGeneralEvent(name, { { QStringLiteral("component"), QStringLiteral("vyn") }, { QStringLiteral("type"), QStringLiteral("3") }, { QStringLiteral("command"), name } });
}

HRESULT KCommandDispatcherEx::ExecCommand(
    ICommandHandle *handler, const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    // Logged before the handler runs, so a refused command is logged too.
    SendGuidesCollectedInfo(id);
    return handler->Exec(group, id, option, arguments, m_application);
}

HRESULT KCommandDispatcherEx::GetCommandState(ICommandItem *item, ULONG code, void *in, void *out)
{
    return commandState(item, code, in, out, m_application);
}

const CommandRows &commandRows()
{
    // Gathered at the first call and kept, so handlers must live as long as the program.
    static const CommandRows all = [] {
        CommandRows rows;
        for (const auto area : {
#define AREA(Name) Name,
                 COMMAND_AREAS(AREA)
#undef AREA
             }) {
            const CommandRows own = area();
            rows.insert(rows.end(), own.begin(), own.end());
        }
        return rows;
    }();
    return all;
}

HRESULT createCommandDispatcher(IKApplication *application, int table, int paneKind, ICommandDispatcherEx **out)
{
    auto *dispatcher = zbase::KComObject<KCommandDispatcherEx>::create(application);
    // Other panes still get a dispatcher, only without commands.
    const bool isEmpty = table == CommandRow::SlideList && paneKind != ThumbnailsView && paneKind != SorterView
        && paneKind != MasterThumbnailsView;
    for (const CommandRow &row : commandRows()) {
        for (const CommandRow::Kind &kind : row.kinds) {
            // A command is registered once for each state that it answers.
            if (row.table == table && !isEmpty)
                dispatcher->RegisteCommand(row.id, kind.kind, row.handler, kind.standard);
        }
    }
    *out = dispatcher;
    return S_OK;
}
