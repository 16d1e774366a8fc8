#pragma once
// What a picture was before its artistic effects: an extension of a:blip.
#include "core/drawing/blip.h"
#include "core/markup/dml.h"

namespace dml {

/// On a:ext. Takes the effects; `original` gets the relationship of the picture. False when it is another extension.
bool readImageLayer(xml::Reader &extension, drawing::PictureLayer &layer, QString *original);
void writeImageLayer(WriteContext &, const drawing::PictureLayer &layer);

}
