#pragma once
// What a change of design changes: the masters behind the selected slides. And the masters' own commands.

struct ISlide;
struct ISlideBase;

/// Each master once, in the order of the slides; a master or layout that is shown itself. That of the shown slide when none is selected.
std::vector<ISlideBase *> selectedMasters();

/// What people see of a change that they only try.
std::vector<ISlide *> slidesNearby();

/// The dialog that names a design or a layout, which is its object.
constexpr int RenameMasterDialog = 32785;
/// The dialog of the placeholders that a master has. Its object are the master's shapes.
constexpr int MasterLayoutDialog = 32786;
