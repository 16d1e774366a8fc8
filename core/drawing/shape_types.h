#pragma once
// The numbers that shapes have elsewhere: in scripts and in old files.
#include "core/base/types.h"
#include "core/drawing/preset_shape_type.h"

#include <QString>

namespace drawing {

enum OldShapeType : int {
    OldFreeform = 0, OldTrapezoid = 8, OldLine = 20, OldChevron = 55, OldPicture = 75, OldWordArtFirst = 136, OldWordArtLast = 175, OldHostControl = 201,
    OldTextBox = 202, OldGroup = 203, OldTable = 272
};

/// -1 when old files have no such shape.
int oldShapeType(PresetShapeType type);
/// ShapeCustom for a freeform and for unknown numbers.
PresetShapeType presetOfOldType(int oldType);
/// What people call the form, in their language.
QString presetShapeTitle(PresetShapeType type);

}

// Between the automation's shape types and ours; those of old files without VmlShapeBase.
HRESULT convertToDmlShapeType(int zavType, int *out);
HRESULT DmlConvertToZavShapeType(int type, int *out);
HRESULT OplConvertToZavShapeType(int oldType, int *out);
