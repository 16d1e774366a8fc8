#include "vyn/commands/dispatch/command_dispatcher.h"

#include "core/base/com_object.h"
#include "core/layer/input.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/diagrams/diagrams.h"
#include "vyn/commands/design/format_pane.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/design/page_setup.h"
#include "vyn/commands/edit/clipboard.h"
#include "vyn/commands/edit/edit.h"
#include "vyn/commands/edit/find.h"
#include "vyn/commands/file/file_commands.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/commands/review/comments.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/commands/media/playback.h"
#include "vyn/commands/shapes/shapes.h"
#include "vyn/commands/show/show.h"
#include "vyn/commands/show/show_video.h"
#include "vyn/commands/slides/sections.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/commands/text/text_dialogs.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/commands/view/view_types.h"

HRESULT KCommandDispatcherEx::ExecCommand(
    ICommandHandle *handler, const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    return handler->Exec(group, id, option, arguments, m_application);
}

HRESULT KCommandDispatcherEx::GetCommandState(ICommandItem *item, ULONG code, void *in, void *out)
{
    return commandState(item, code, in, out, m_application);
}

static const CommandRows &allCommands()
{
    static const CommandRows all = [] {
        CommandRows rows;
        for (const auto area : {
                 fileCommands,
                 editCommands,
                 clipboardCommands,
                 slideCommands,
                 slidesFromFilesCommands,
                 sectionCommands,
                 masterCommands,
                 designFileCommands,
                 pageSetupCommands,
                 selectAllCommands,
                 findCommands,
                 mediaDialogCommands,
                 showVideoCommands,
                 spellingCommands,
                 linkCommands,
                 headerFooterCommands,
                 symbolCommands,
                 equationCommands,
                 mediaCommands, objectCommands, drawingCommands,
                 textDialogCommands,
                 shapeCommands,
                 showCommands,
                 transitionCommands,
                 animationCommands,
                 motionPathCommands,
                 commentCommands,
                 tableCommands,
                 chartCommands,
                 diagramCommands,
                 formatPaneCommands,
                 viewTypeCommands,
                 viewOptionCommands,
                 guideCommands,
                 zoomCommands,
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
    const bool isEmpty = table == CommandRow::SlideList && paneKind != ThumbnailsView && paneKind != SorterView;
    for (const CommandRow &row : allCommands()) {
        for (const uint32_t kind : row.kinds) {
            if (row.table == table && !isEmpty)
                dispatcher->RegisteCommand(row.id, kind, row.handler, 0);
        }
    }
    *out = dispatcher;
    return S_OK;
}
