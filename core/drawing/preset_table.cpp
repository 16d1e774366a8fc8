// Reads the formulas of the built-in shapes from resources/shapes/shapes.txt, each shape when it is first asked for.
#include "core/drawing/geometry_program.h"
#include "core/runtime/dirs.h"

#include <QFile>
#include <QMutex>

namespace drawing {

namespace {

constexpr int TableSize = PresetShapeCount + TextWarpCount;

/// The words of one line, without copying the line.
class Words {
public:
    // Keeps the two pointers alone, so the bytes must outlive the object; the table's text does,
    // as it is static.
    explicit Words(const char *from, const char *end)
        : m_at(from)
        , m_end(end)
    {
    }
    // Skips any run of spaces, then takes what comes up to the next one. At the end it gives an
    // empty array, and callers take that as a missing word instead of testing for the end first.
    QByteArray next()
    {
        while (m_at < m_end && *m_at == ' ')
            ++m_at;
        const char *from = m_at;
        while (m_at < m_end && *m_at != ' ')
            ++m_at;
        return QByteArray(from, int(m_at - from));
    }
    // After next() this still starts with the space that ended the last word, so a formula arrives
    // with it in front.
    QByteArray rest() { return QByteArray(m_at, int(m_end - m_at)); }
    bool atEnd() const { return m_at >= m_end; }

private:
    const char *m_at, *m_end;
};

int fillMode(const QByteArray &name)
{
    return name == "none"       ? PathFillNone
        : name == "lighten"     ? PathFillLighten
        : name == "lightenLess" ? PathFillLightenLess
        : name == "darken"      ? PathFillDarken
        : name == "darkenLess"  ? PathFillDarkenLess
                                : PathFillNorm;
}

Path2D readPath(Words &words)
{
    Path2D path;
    while (!words.atEnd()) {
        const QByteArray word = words.next();
        if (word == "w")
            path.setWidth(words.next().toDouble());
        else if (word == "h")
            path.setHeight(words.next().toDouble());
        else if (word == "fill")
            path.setFillMode(fillMode(words.next()));
        else if (word == "nostroke")
            path.setStroked(false);
        else if (word == "flat")
            path.setExtrusionOk(false);
    }
    return path;
}

// The arguments stand in braces because a braced list is evaluated from left to right; in a plain
// call the order would be open and x and y could change places.
void readCommands(Words &words, Path2D &path)
{
    const auto next = [&] { return AdjArgument(words.next()); };
    while (!words.atEnd()) {
        // Only the first letter counts. Spaces at the end give an empty word, whose data is a zero
        // byte, and that matches no case.
        switch (*words.next().constData()) {
        case 'M': path.add(Path2D::MoveTo, { next(), next() }); break;
        case 'L': path.add(Path2D::LineTo, { next(), next() }); break;
        case 'C': path.add(Path2D::CubicTo, { next(), next(), next(), next(), next(), next() }); break;
        case 'Q': path.add(Path2D::QuadTo, { next(), next(), next(), next() }); break;
        case 'A': path.add(Path2D::ArcTo, { next(), next(), next(), next() }); break;
        case 'Z': path.addClose(); break;
        }
    }
}

AdjustHandle readHandle(Words &words)
{
    AdjustHandle handle;
    // For "x adj 0 100 at r t" the first round fills handle.first with adj, 0 and 100, the next
    // word "at" stops the loop, and r and t become the position. The empty word ends the loop
    // where "at" is missing.
    for (QByteArray word = words.next(); !word.isEmpty() && word != "at"; word = words.next()) {
        handle.polar = handle.polar || word == "radius" || word == "angle";
        AdjustHandle::Direction &direction = word == "x" || word == "radius" ? handle.first : handle.second;
        direction.adjust = words.next();
        direction.min = AdjArgument(words.next());
        direction.max = AdjArgument(words.next());
    }
    handle.x = AdjArgument(words.next());
    handle.y = AdjArgument(words.next());
    return handle;
}

void readLine(Words words, GeometryDefinition &shape)
{
    const QByteArray first = words.next();
    const auto next = [&] { return AdjArgument(words.next()); };
    if (first == "adjust") {
        // Read on its own before the value, as the order of two reads within one call isn't fixed.
        const QByteArray name = words.next();
        shape.adjusts.emplace_back(name, words.next().toDouble());
    } else if (first == "handle") {
        shape.handles.push_back(readHandle(words));
    } else if (first == "site") {
        shape.sites.push_back({ next(), next(), next() });
    } else if (first == "text") {
        shape.textBox.setLeft(next());
        shape.textBox.setTop(next());
        shape.textBox.setRight(next());
        shape.textBox.setBottom(next());
    } else if (first == "path") {
        shape.paths.push_back(readPath(words));
    } else if (first == ":" && !shape.paths.empty()) {
        // A path line opens a path, and the ":" lines after it add their commands to that one, so
        // a long path can be spread over several lines.
        readCommands(words, shape.paths.back());
    } else if (words.next() == "=") {
        GeometryGuide guide;
        guide.name = first;
        guide.setFormula(words.rest());
        shape.guides.push_back(guide);
    }
}

/// The text of the table and where each shape begins in it.
struct Table {
    QByteArray text;
    // Where the line break after a shape's heading stands in the text, or -1 for a shape that
    // isn't there.
    int begin[TableSize];

    Table()
    {
        std::fill(begin, begin + TableSize, -1);
        QFile file(zrt::i18n::requireFile(QStringLiteral("shapes/shapes.txt")));
        if (!file.open(QIODevice::ReadOnly))
            return; // all shapes are rectangles then
        text = file.readAll();
        for (int at = text.indexOf("\nshape "); at >= 0; at = text.indexOf("\nshape ", at + 7)) {
            const int name = at + 7, end = text.indexOf('\n', name);
            const int type = presetShapeTypeFromName(text.mid(name, end - name));
            // A name that isn't known comes back as ShapeCustom, 231, beyond the 227 places, and
            // is passed over.
            if (type < TableSize)
                begin[type] = end;
        }
    }
};

const Table &table()
{
    static const Table table;
    return table;
}

GeometryDefinition rectangle()
{
    GeometryDefinition shape;
    Path2D path;
    path.addMoveTo("l", "t");
    path.addLineTo("r", "t");
    path.addLineTo("r", "b");
    path.addLineTo("l", "b");
    path.addClose();
    shape.paths.push_back(path);
    return shape;
}

}

GeometryDefinition presetDefinition(PresetShapeType type)
{
    if (type < 0 || type >= TableSize || table().begin[type] < 0)
        return rectangle();
    const QByteArray &text = table().text;
    GeometryDefinition shape;
    for (int at = table().begin[type] + 1; at < text.size();) {
        int end = text.indexOf('\n', at);
        if (end < 0)
            end = text.size();
        if (end == at) // an empty line ends the shape
            break;
        readLine(Words(text.constData() + at, text.constData() + end), shape);
        at = end + 1;
    }
    return shape;
}

std::shared_ptr<const GeometryProgram> presetProgram(PresetShapeType type)
{
    // Guards the array below. A program is built while the lock is held, so two threads can't both
    // build the same one.
    static QMutex mutex;
    static std::shared_ptr<const GeometryProgram> programs[TableSize + 1];
    QMutexLocker lock(&mutex);
    // All types out of range share the one extra place at the end, which holds the rectangle.
    auto &program = programs[type < 0 || type >= TableSize ? TableSize : int(type)];
    if (!program)
        program = std::make_shared<const GeometryProgram>(presetDefinition(type));
    return program;
}

}
