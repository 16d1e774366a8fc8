#pragma once
// The controls of dialogs and panes.
#include "core/app/widgets/buttons.h"
#include "core/app/widgets/combo_box.h"
#include "core/app/widgets/spin_box.h"
#include "core/app/widgets/unit_edit.h"
