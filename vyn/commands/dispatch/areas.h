/*
 * Keeps the one list of command areas and declares a function for each that returns its
 * CommandRows. The list takes a macro as its argument, so the same names serve as declarations
 * here and as a list of functions in commandRows(), which calls them in this order.
 */
#pragma once
// The areas of the program's commands. Each gives its rows in a file of its own in vyn/commands.
#include "vyn/commands/dispatch/command_dispatcher.h"

// A new area needs a line here and a function of that name. A backslash must end each line but the
// last, or the list is cut off there.
#define COMMAND_AREAS(M) \
    M(fileCommands) \
    M(editCommands) \
    M(clipboardCommands) \
    M(linkedFileCommands) \
    M(slideCommands) \
    M(layoutCommands) \
    M(slidesFromFilesCommands) \
    M(sectionCommands) \
    M(masterCommands) \
    M(pageSetupCommands) \
    M(selectAllCommands) \
    M(findCommands) \
    M(mediaDialogCommands) \
    M(savedMediaCommands) \
    M(spellingCommands) \
    M(linkCommands) \
    M(headerFooterCommands) \
    M(symbolCommands) \
    M(equationCommands) \
    M(mediaCommands) \
    M(webPageCommands) \
    M(signatureCommands) \
    M(objectCommands) \
    M(drawingCommands) \
    M(inkDrawingCommands) \
    M(textDialogCommands) \
    M(defaultTextStyleCommands) \
    M(changeCaseCommands) \
    M(shapeCommands) \
    M(showCommands) \
    M(transitionCommands) \
    M(animationCommands) \
    M(animationPainterCommands) \
    M(animationRepeatCommands) \
    M(motionPathCommands) \
    M(commentCommands) \
    M(tableCommands) \
    M(chartCommands) \
    M(diagramCommands) \
    M(formatPaneCommands) \
    M(viewTypeCommands) \
    M(viewOptionCommands) \
    M(guideCommands) \
    M(zoomCommands) \
    M(designCommands) \
    M(themeCommands) \
    M(templateCommands) \
    M(previewCommands) \
    M(shapeFormatCommands) \
    M(printerCommands) \
    M(shapeColorCommands) \
    M(tableMarginCommands) \
    M(mediaObjectCommands) \
    M(markupCommands) \
    M(languageCommands) \
    M(textBoxCommands) \
    M(animationSchemeCommands) \
    M(macroCommands) \
    M(unavailableCommands)

// `M(fileCommands)` becomes `CommandRows fileCommands();`.
#define AREA(Name) CommandRows Name();
COMMAND_AREAS(AREA)
#undef AREA
