#pragma once
// Finds the handler of a command: one dispatcher for the main window, one for each document window and each of its
// pages.
#include "core/layer/command.h"

#include <vector>

/// A command of one table, the states that it answers, and who runs it.
struct CommandRow {
    enum Table { MainWindow = -1, Document = -2, SlideList = -3 }; ///< or the number of a page
    struct Kind {
        Kind(uint32_t kind, ZVALUE standard = 0)
            : kind(kind)
            , standard(standard)
        {
        }
        uint32_t kind; ///< StateKind
        ZVALUE standard; ///< while the handler says nothing
    };
    int table;
    ULONG id;
    std::vector<Kind> kinds; ///< { StateEnabled, { StateValue, NoValue } }
    ICommandHandle *handler; ///< one for the process, shared by all dispatchers
};
using CommandRows = std::vector<CommandRow>;
/// Those of all areas.
const CommandRows &commandRows();

/// What people do with guides and the grid goes into the operation log; other commands don't.
void SendGuidesCollectedInfo(ULONG command);

class KCommandDispatcherEx : public KCommandDispatcherImpl<ICommandDispatcherEx> {
    Z_MAP_BEGIN(KCommandDispatcherEx)
    Z_ITEM(ICommandDispatcherEx)
    Z_MAP_END
public:
    /// The application is handed to every handler; not held.
    explicit KCommandDispatcherEx(IKApplication *application)
        : m_application(application)
    {
    }
    virtual ~KCommandDispatcherEx() = default;

    HRESULT ExecCommand(
        ICommandHandle *handler, const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT GetCommandState(ICommandItem *item, ULONG code, void *in, void *out) override;

private:
    IKApplication *const m_application;
};

/// With all commands of a table; out with a reference. Of the panes only those that list slides have some.
HRESULT createCommandDispatcher(IKApplication *application, int table, int paneKind, ICommandDispatcherEx **out);
