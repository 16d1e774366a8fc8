#include "vyn/commands/dispatch/areas.h"

#include "core/app/application/application.h"
#include "core/app/taskpane/core_task_panes.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/edit/drawing_session.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/design/format_dialogs.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/model/slides/slide_base.h"

namespace {

HRESULT showTaskPane(int type)
{
    const KxMainWindow *window = KxApplication::currentMainWindow();
    KxTaskPaneContainer *panes = window ? window->taskpaneContainer() : nullptr;
    if (!panes)
        return E_FAIL;
    panes->activateItem(type);
    return S_OK;
}

class KCommand_FormatObject final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override { return showTaskPane(PaneFormat); }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setVisible(true);
        item->setEnabled(!selection::shapes().isEmpty() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

class KCommand_BackgroundDlg final : public KCommandPresentation {
    /// The pane is about the background as soon as no shape is selected.
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *application) override
    {
        if (const auto selected = zbase::queryInterface<IKSelection>(application->activeSelection()))
            selected->CancelSelection();
        return showTaskPane(PaneFormat);
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setVisible(true);
        item->setEnabled(selection::slide() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

/// What people may also do in a dialog that Cancel takes back.
constexpr struct {
    ULONG id;
    int dialog;
} kDialogs[] = { { CmdFillEffects, FillEffectsDialog }, { CmdPatternedLines, FormatShapeDialog }, { CmdMoreLines, FormatShapeDialog },
    { CmdMoreArrows, FormatShapeDialog }, { CmdFormatWordArt, FormatShapeDialog }, { CmdFormatting, FormatShapeDialog },
    { CmdEditWordArtText, WordArtTextDialog } };

class KCommand_FormatDialog final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const auto *found = std::find_if(std::begin(kDialogs), std::end(kDialogs), [=](const auto &one) { return one.id == id; });
        return runDialog(found->dialog, nullptr) ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setVisible(true);
        item->setEnabled(!selection::shapes().isEmpty() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

/// Asks for borders, fill and margins of the selected cells.
class KCommand_FormatTable final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        char page[] = "setCurrentWidget(textBox)";
        return runDialog(FormatTableDialog, nullptr, id == CmdTextMarginCustomEvenly ? page : nullptr) ? S_OK : E_FAIL;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(tables::canChange());
        return S_OK;
    }
};

/// Galleries that stay open, and the slides of other files.
constexpr struct {
    ULONG id;
    int pane;
} kGalleries[] = { { CmdSlideDesign, PaneSlideDesign }, { CmdThemes, PaneSlideDesign }, { CmdTableStyle, PaneTableStyles }, { CmdColorScheme, PaneColorSchemes }, { CmdSlideTransition, PaneSlideTransition }, { CmdAnimationSchemes, PaneAnimationSchemes },
    { CmdAnimationDeleteOption, PaneCustomAnimation }, { CmdCustomAnimationActivate, PaneCustomAnimation }, { CmdInsertClipArt, PaneClipArt }, { CmdMoreDynamicShape, PaneShapes },
    { CmdNewSlideFromFiles, PaneReuseSlides } };

class KCommand_GalleryPane final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        return showTaskPane(std::find_if(std::begin(kGalleries), std::end(kGalleries), [=](const auto &one) { return one.id == id; })->pane);
    }
    HRESULT Get(ULONG id, void *, IKApplication *, ICommandItem *item) override
    {
        item->setVisible(true);
        IKVynView *view = selection::view();
        const bool drawsShapes = view && view->GetKind() != SorterView && selection::slide();
        item->setEnabled(selection::presentation() && !isActiveDocumentReadOnly() && (id != CmdTableStyle || tables::canChange())
            && ((id != CmdInsertClipArt && id != CmdMoreDynamicShape) || drawsShapes));
        return S_OK;
    }
};

}

CommandRows formatPaneCommands()
{
    static KCommand_GalleryPane galleries;
    static KCommand_FormatObject object;
    static KCommand_BackgroundDlg background;
    static KCommand_FormatTable table;
    static KCommand_FormatDialog dialogs;
    CommandRows rows {
        { CommandRow::Document, CmdBordersFill, { StateEnabled }, &table },
        { CommandRow::Document, CmdTextMarginCustomEvenly, { StateEnabled }, &table },
        { CommandRow::Document, CmdFormatObject, { StateVisible, StateEnabled }, &object },
        { CommandRow::Document, CmdBackground, { StateVisible, StateEnabled }, &background },
    };
    for (const auto &dialog : kDialogs)
        rows.push_back({ CommandRow::Document, dialog.id, { StateVisible, StateEnabled }, &dialogs });
    for (const auto &gallery : kGalleries)
        rows.push_back({ CommandRow::Document, gallery.id, { StateVisible, StateEnabled }, &galleries });
    return rows;
}
