#include "vyn/commands/view/view_types.h"

#include "core/runtime/texts.h"
#include "vyn/api/windows/document/document_window.h"
#include "vyn/api/windows/document/selection.h"
#include "vyn/api/windows/views/thumbnail_window.h"
#include "vyn/commands/dispatch/active_window.h"

namespace {

enum Id : ULONG {
    Normal = 3003,
    SlideSorter = 3004,
    NotesPage = 3005,
    SlideMaster = 3006,
    HandoutMaster = 3007,
    NotesMaster = 3008,
    MasterOfSlide = 3054,
};

int viewTypeOf(ULONG id)
{
    switch (id) {
    case SlideSorter: return ViewType::SlideSorter;
    case NotesPage: return ViewType::NotesPage;
    case SlideMaster: return ViewType::SlideMaster;
    case HandoutMaster: return ViewType::HandoutMaster;
    case NotesMaster: return ViewType::NotesMaster;
    default: return ViewType::Normal;
    }
}

const NamedText kNormal { "vyn_vynuil", "Normal", "VyNORMAL_CAPTION" };
const NamedText kNormalWithPanes { "vyn_vynuil", "Normal (Restore Panes)", "VyNORMALRESTORETHUMB_CAPTION" };

class KCommand_ViewType final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        KVDocumentWindow *window = activeDocumentWindow();
        int32_t now = 0;
        if (!window || FAILED(window->get_ViewType(&now)))
            return E_FAIL;
        // A show ends by itself.
        if (now == ViewType::Reading)
            return S_OK;
        if (id == Normal && now == ViewType::Normal)
            window->GetThumbnailWindow()->SetVisible(1);
        return SUCCEEDED(window->showViewType(viewTypeOf(id))) ? S_OK : E_FAIL;
    }

    HRESULT Get(ULONG id, void *, IKApplication *, ICommandItem *item) override
    {
        KVDocumentWindow *window = activeDocumentWindow();
        int32_t now = ViewType::Normal;
        if (!window || FAILED(window->get_ViewType(&now)))
            return NotHandled;
        constexpr int minimised = 1;
        item->setEnabled(window->GetWindowState() != minimised);
        item->setChecked(viewTypeOf(id) == now);
        if (id == Normal)
            item->setCaption(
                (now == ViewType::Normal && !window->GetThumbnailWindow()->IsVisible() ? kNormalWithPanes : kNormal)
                    .characters());
        return S_OK;
    }
};

/// From a slide to its master.
class KCommand_ViewMaster final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        KVDocumentWindow *window = activeDocumentWindow();
        return window ? window->showViewType(ViewType::SlideMaster) : E_FAIL;
    }
};

/// While no document answers.
class KCommand_ViewTypeDisabled final : public KCommandPresentation {
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(false);
        item->setCaption(kNormal.characters());
        return S_OK;
    }
};

}

CommandRows viewTypeCommands()
{
    static KCommand_ViewType viewType;
    static KCommand_ViewMaster master;
    static KCommand_ViewTypeDisabled disabled;
    CommandRows rows {
        { CommandRow::Document, MasterOfSlide, { StateEnabled }, &master },
        { CommandRow::MainWindow, Normal, { StateEnabled, StateCaption }, &disabled },
        { CommandRow::Document, Normal, { StateEnabled, StateChecked, StateCaption }, &viewType },
    };
    for (const ULONG id : { SlideSorter, NotesPage, SlideMaster, HandoutMaster, NotesMaster })
        rows.push_back({ CommandRow::Document, id, { StateEnabled, StateChecked }, &viewType });
    return rows;
}
