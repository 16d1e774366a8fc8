/*
 * Finds the sentence that tells people why a command is off, and decides whether protection
 * forbids a command. reasonOff translates what whatIsMissing picks, which goes from wide obstacles
 * to narrow ones: no presentation, busy, not editable, forbidden, unsuitable clipboard, notes, and
 * then the selection. The first that applies wins, so the order of the checks decides what people
 * read. command_route.cpp also asks isForbidden before it runs a command or shows it as enabled.
 */
#include "vyn/application/windows/command_reasons.h"

#include "core/drawing/shape.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/document_rights.h"
#include "core/layer/view.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/command_rights.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/protection.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/model/document/presentation.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

namespace {

/// What commands work on, by their numbers; the first that fits.
constexpr struct {
    // Both ends belong to the range. Where rows overlap, the earlier one wins, so a row for a
    // single number has to stand before a range that holds it. The general row for objects has to
    // stay last, because whatIsMissing knows it by its position.
    uint32_t first, last;
    const char *reason;
} kReasons[] = {
    { CmdUndo, CmdUndo, QT_TRANSLATE_NOOP("CommandReasons", "There is nothing to undo.") },
    { CmdRedo, CmdRedo, QT_TRANSLATE_NOOP("CommandReasons", "There is nothing to redo.") },
    { CmdPaste, CmdPaste, QT_TRANSLATE_NOOP("CommandReasons", "Copy something first.") },
    { CmdPasteSpecial, CmdPasteSpecial, QT_TRANSLATE_NOOP("CommandReasons", "Copy something first.") },
    { CmdGroup, CmdGroup, QT_TRANSLATE_NOOP("CommandReasons", "Select several objects first.") },
    { CmdUnGroup, CmdUnGroup, QT_TRANSLATE_NOOP("CommandReasons", "Select a group first.") },
    { CmdPictureColor, CmdCompressPictures, QT_TRANSLATE_NOOP("CommandReasons", "Select a picture first.") },
    { CmdOrgChartInsertShape, CmdDiagramFormatAutoShape, QT_TRANSLATE_NOOP("CommandReasons", "Select a diagram first.") },
    { CmdSmartArtInsertShape, CmdSmartArtChangeQuickStyles, QT_TRANSLATE_NOOP("CommandReasons", "Select a diagram first.") },
    { CmdPlaySound, CmdEditMovieObject, QT_TRANSLATE_NOOP("CommandReasons", "Select a video or sound first.") },
    { CmdMediaVolume, CmdMediaTrim, QT_TRANSLATE_NOOP("CommandReasons", "Select a video or sound first.") },
    { 4000, 4999, QT_TRANSLATE_NOOP("CommandReasons", "Click into a table first.") },
    { 44000, 44999, QT_TRANSLATE_NOOP("CommandReasons", "Click into a text or select one first.") },
    { 45000, 45999, QT_TRANSLATE_NOOP("CommandReasons", "Select a chart first.") },
    { 49000, 49999, QT_TRANSLATE_NOOP("CommandReasons", "Click into an equation first.") },
    { 41000, 41999, QT_TRANSLATE_NOOP("CommandReasons", "Select an object first.") },
};

/// Several objects are selected, but one of them stays apart.
const char *whyNotGrouped(const QList<drawing::AbstractShape *> &shapes)
{
    const auto has = [&shapes](bool (*test)(const drawing::AbstractShape *)) { return std::any_of(shapes.begin(), shapes.end(), test); };
    // Null for fewer than two shapes leaves the answer to the row for CmdGroup in kReasons. Tables
    // are looked for first, so a table that is also a placeholder gets the advice for tables.
    return shapes.size() < 2 ? nullptr
        : has([](const auto *shape) { return shape->hasTable(); })
        ? QT_TRANSLATE_NOOP("CommandReasons", "Tables can't be grouped. Copy the table and choose Paste > Picture: that picture can be grouped.")
        : has([](const auto *shape) { return shape->isPlaceholder(); })
        ? QT_TRANSLATE_NOOP("CommandReasons", "Titles and what fills a place of the layout can't be grouped. Copy and paste it: the copy can be grouped.")
        : QT_TRANSLATE_NOOP("CommandReasons", "This doesn't work on what is selected.");
}

const char *whatIsMissing(const CommandCall &call)
{
    // Null without a window and for a document of another kind; the return below lets the later
    // steps use call.window unchecked.
    const auto *presentation = call.window ? dynamic_cast<KVPresentation *>(call.window->GetPresentation()) : nullptr;
    if (!presentation || !presentation->coreDocument())
        return QT_TRANSLATE_NOOP("CommandReasons", "Open a presentation first.");
    if (const_cast<KVPresentation *>(presentation)->IsBusy() && !commandMay(call.id, WhileBusy))
        return QT_TRANSLATE_NOOP("CommandReasons", "The presentation is busy. Wait a moment.");
    if (!presentation->coreDocument()->canEdit() && !commandMay(call.id, WhileProtected))
        return QT_TRANSLATE_NOOP("CommandReasons", "This presentation can't be changed.");
    if (isForbidden(const_cast<KVPresentation *>(presentation), call.id))
        return QT_TRANSLATE_NOOP("CommandReasons", "The protection of this presentation forbids this.");
    // Null for other commands, which skips this step. An empty clipboard falls through to the
    // table, with its advice to copy something first.
    const QMimeData *copied = call.id == CmdPaste || call.id == CmdPasteSpecial ? QGuiApplication::clipboard()->mimeData() : nullptr;
    if (copied && !copied->formats().isEmpty())
        return QT_TRANSLATE_NOOP("CommandReasons", "What you copied can't be pasted here. Open the slide that it is for, and click on it.");
    const KVPane *pane = call.window->activePane();
    if (pane && const_cast<KVPane *>(pane)->GetKind() == NotesView && commandMay(call.id, NotInNotes))
        return QT_TRANSLATE_NOOP("CommandReasons", "Notes don't have this.");
    drawing::ShapeTreeControl *drawn = pane && call.id == CmdGroup ? const_cast<KVPane *>(pane)->GetShownShapeTreeControl() : nullptr;
    if (const char *reason = drawn ? whyNotGrouped(drawn->selectedShapes()) : nullptr)
        return reason;
    // This relies on the order of the selection kinds: ShapesSelected and all above it count as a
    // selection.
    const bool hasSelection = call.window->selection()->GetSelectionType() >= ShapesSelected;
    const auto *found = std::find_if(std::begin(kReasons), std::end(kReasons), [&](const auto &one) { return one.first <= call.id && call.id <= one.last; });
    // With a selection, the last row would ask for what people have already done, so the general
    // text answers: CmdBringToFront gets "Select an object first." only while nothing is selected.
    if (found != std::end(kReasons) && !(hasSelection && found + 1 == std::end(kReasons)))
        return found->reason;
    return hasSelection ? QT_TRANSLATE_NOOP("CommandReasons", "This doesn't work on what is selected.")
                        : QT_TRANSLATE_NOOP("CommandReasons", "This doesn't work here.");
}

}

bool isForbidden(KVPresentation *presentation, uint32_t command)
{
    const CommandInfo *info = commandInfo(command);
    const uint32_t taken = presentation->protection().takenRights();
    // Both sides are sets of bits, and one shared bit is enough: 0b0110 taken and 0b0100 needed
    // forbids the command.
    if (taken && info && taken & rightsNeededBy(QLatin1String(info->name)))
        return true;
    static constexpr struct {
        CommandRule gate;
        DocumentRight right;
    } needs[] = { { Copies, RightCopy }, { Prints, RightPrint }, { RunsMacros, RightRunMacros }, { Saves, RightSave }, { SavesAs, RightSaveAs } };
    // Either right is enough for copying inside, so this forbids it only when both are missing.
    if (commandMay(command, CopiesInside) && !mayDo(presentation, RightCopy) && !mayDo(presentation, RightCopyInside))
        return true;
    return std::any_of(std::begin(needs), std::end(needs),
        [&](const auto &need) { return commandMay(command, need.gate) && !mayDo(presentation, need.right); });
}

QString reasonOff(const CommandCall &call)
{
    // The context has to match the one that QT_TRANSLATE_NOOP names at the literals, or the text
    // stays English.
    return QCoreApplication::translate("CommandReasons", whatIsMissing(call));
}
