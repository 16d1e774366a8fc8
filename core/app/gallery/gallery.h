#pragma once
// Choices shown as pictures: their model, the views that draw it, and the commands that use both.
#include "core/app/gallery/gallery_combo.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/gallery/gallery_model.h"
#include "core/app/gallery/gallery_view.h"
