#pragma once
// What a click on a design means.
#include "vyn/application/designs/apply_design.h"

/// Gives the design to what is selected, inside the caller's step: a single slide stands for all that have its design,
/// several for themselves; among masters it takes the place of the selected ones. S_FALSE: all have it already. also: DesignUse::Also, besides.
HRESULT chooseDesign(IMaster *design, unsigned also = 0);
/// Not among notes and handouts: they have a master, but no design to choose.
bool takesDesigns();
/// position << 16 of the design that all that is selected has; -1: of several, or of nothing.
int chosenDesign();

/// A new presentation without a name that begins as that file is; empty: a blank one.
HRESULT newFromFile(const QString &path);
/// Beside a new presentation, for whoever works with panes.
void showDesigns();
/// Asks for the path of a template, a QString.
constexpr int NewFromTemplateDialog = 0x5006;
/// S_FALSE when the user chose none.
HRESULT openNewFromTemplateDialog();
/// A copy without a name of a presentation that the user chooses.
HRESULT newFromExisting();

/// Asks for a DesignChoice.
constexpr int InvolvedTemplateDialog = 32818;
struct DesignChoice {
    IMaster *design = nullptr; ///< null: a blank one
    DesignUse use {};
};
