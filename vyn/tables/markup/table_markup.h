#pragma once

namespace drawing {
class AbstractShape;
}
namespace dml {
struct ReadContext;
struct WriteContext;
}

namespace objtable {

/// On a:tbl; the table becomes the frame's content.
void readTable(dml::ReadContext &, drawing::AbstractShape *frame);
/// False when the frame holds something else.
bool writeTable(dml::WriteContext &, drawing::AbstractShape *frame);

}
