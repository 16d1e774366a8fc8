#pragma once
// What stands in a frame of its own: tables and embedded objects.
#include "modules/pptreader/shapes.h"

namespace ppt {

/// A group that draws a table, as a table. False for other groups.
bool writeTable(Part &part, const PageShapes &page, const Shape &group, const std::vector<Record> &members);
/// A shape that shows an object of another program, with that object. False when there is none.
bool writeObject(Part &part, const Shape &shape, const QString &picture);
/// Controls lie beside the other shapes of a page. False for others.
bool isControl(const Part &part, const Shape &shape);
void writeControl(Part &part, const Shape &shape, const QString &picture);
/// The part with what another program stored in the object of that number.
QString storedObject(Part &part, uint32_t number);

}
