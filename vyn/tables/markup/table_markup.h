#pragma once

namespace drawing {
class AbstractShape;
}
namespace dml {
struct ReadContext;
struct WriteContext;
}

namespace objtable {

struct TableStyle;

/// Whoever writes whole files is told which styles came with other ones: each file lists its own.
class TableStyleKeeper {
public:
    virtual void keepTableStyle(const TableStyle &style) = 0;

protected:
    ~TableStyleKeeper() = default;
};

/// On a:tbl; the table becomes the frame's content.
void readTable(dml::ReadContext &, drawing::AbstractShape *frame);
/// False when the frame holds something else.
bool writeTable(dml::WriteContext &, drawing::AbstractShape *frame);

}
