/*
 * Holds the geometry of shapes, either a preset type or a custom definition, with the adjust
 * values set on it. A geometry program evaluates the formulas for a size, and from its values come
 * the paths, text rectangle, connection sites and handles. Custom geometry builds its program when
 * first asked and drops it when the definition changes. Copies of Geometry2D can share their data,
 * which is cloned before a write, so writing has to go through data().
 */
#include "core/drawing/geometry_2d.h"

#include "core/base/units.h"
#include "core/drawing/freeform_sites.h"
#include "core/drawing/geometry_program.h"

#include <array>
#include <cmath>

namespace drawing {

namespace {

// In the order of GuideOperation: name and number of arguments.
constexpr struct {
    // The position in this table is the value of the GuideOperation: setFormula() turns one into
    // the other, and formula() goes the way back. A row out of place would change the meaning of
    // formulas.
    const char *name;
    int arguments;
} kOperations[] = {
    { "*/", 3 }, { "+-", 3 }, { "+/", 3 }, { "?:", 3 }, { "abs", 1 }, { "at2", 2 }, { "cat2", 3 }, { "cos", 2 },
    { "max", 2 }, { "min", 2 }, { "mod", 3 }, { "pin", 3 }, { "sat2", 3 }, { "sin", 2 }, { "sqrt", 1 }, { "tan", 2 },
    { "val", 1 },
};

bool isNumberStart(char c)
{
    return (c >= '0' && c <= '9') || c == '-' || c == '+' || c == '.';
}

}

AdjArgument::AdjArgument(const QByteArray &text)
{
    // "3cd4" is a name, though it begins like a number.
    bool ok = !text.isEmpty() && isNumberStart(text[0]);
    if (ok)
        m_value = text.toDouble(&ok);
    if (!ok || !std::isfinite(m_value)) {
        m_value = 0;
        m_name = text;
    }
}

// Only the text is rounded, 2.5 to 3; the value itself keeps its fraction for calculating.
QByteArray AdjArgument::text() const
{
    // Some programs refuse files whose formulas hold fractions.
    return isNumber() ? QByteArray::number(qlonglong(std::llround(m_value))) : m_name;
}

// Starts by resetting to "val 0", and that is what remains when the operation is unknown or
// arguments are missing.
bool GeometryGuide::setFormula(const QByteArray &formula)
{
    operation = GuideVal;
    a = b = c = 0.0;
    const QList<QByteArray> words = formula.simplified().split(' ');
    for (size_t i = 0; i < sizeof kOperations / sizeof *kOperations; ++i) {
        if (words[0] != kOperations[i].name)
            continue;
        if (words.size() <= kOperations[i].arguments)
            return false;
        AdjArgument *to[] = { &a, &b, &c };
        for (int n = 0; n < kOperations[i].arguments; ++n)
            *to[n] = AdjArgument(words[n + 1]);
        operation = GuideOperation(i);
        return true;
    }
    return false;
}

QByteArray GeometryGuide::formula() const
{
    const AdjArgument *from[] = { &a, &b, &c };
    QByteArray text = kOperations[operation].name;
    for (int n = 0; n < kOperations[operation].arguments; ++n)
        text += ' ' + from[n]->text();
    return text;
}

// Copies a painter path, moved so that origin becomes 0,0 and then scaled. Painter paths have no
// element for closing, so a part that returns to its start gets a close command here.
void Path2D::addPainterPath(const QPainterPath &path, const QPointF &origin, double scale)
{
    const auto x = [&](int i) { return AdjArgument((path.elementAt(i).x - origin.x()) * scale); };
    const auto y = [&](int i) { return AdjArgument((path.elementAt(i).y - origin.y()) * scale); };
    int start = 0;
    const auto closeIfMet = [&](int end) {
        // At least two steps are needed after the move. A single line back to its own start
        // encloses nothing and stays open.
        if (end - start > 1 && QPointF(path.elementAt(start)) == QPointF(path.elementAt(end)))
            addClose();
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        switch (path.elementAt(i).type) {
        case QPainterPath::MoveToElement:
            // The part before must be checked while start still points at its beginning. The last
            // part has no move after it and is checked behind the loop.
            if (i > 0)
                closeIfMet(i - 1);
            start = i;
            addMoveTo(x(i), y(i));
            break;
        case QPainterPath::LineToElement: addLineTo(x(i), y(i)); break;
        case QPainterPath::CurveToElement:
            addCubicBezierTo(x(i), y(i), x(i + 1), y(i + 1), x(i + 2), y(i + 2));
            // A curve takes three elements, two control points and the end, which have all been
            // used by now.
            i += 2;
            break;
        case QPainterPath::CurveToDataElement: break;
        }
    }
    if (path.elementCount() > 0)
        closeIfMet(path.elementCount() - 1);
}

bool operator==(const Path2D &a, const Path2D &b)
{
    return a.m_width == b.m_width && a.m_height == b.m_height && a.m_fillMode == b.m_fillMode
        && a.m_stroked == b.m_stroked && a.m_extrusionOk == b.m_extrusionOk && a.m_commands == b.m_commands
        && a.m_arguments == b.m_arguments;
}

IGeometry2DData::~IGeometry2DData() = default;

void IGeometry2DData::setAdjustValue(const QByteArray &name, double value)
{
    // The program may know the value by a name of its own, and that one is stored. So both names
    // lead to the same entry, and setting it again replaces the value instead of adding a second.
    // A name it doesn't know is kept as given.
    const QByteArray own = program()->adjustName(name);
    const StringFlyWeight key = own.isEmpty() ? name : own;
    for (auto &adjust : m_adjusts) {
        if (adjust.first == key) {
            adjust.second = value;
            return;
        }
    }
    m_adjusts.emplace_back(key, value);
}

// Adjust values go into evaluate() and not into the program, so one program serves all sizes and
// values, and setting a value needn't drop it.
PathItemList IGeometry2DData::buildPaths(const QSizeF &size, const AdjustValues &adjusts, double scale) const
{
    const auto formulas = program();
    return formulas->paths(formulas->evaluate(size, m_adjusts, adjusts), size, scale);
}

bool PresetGeometry2D::isEqual(const IGeometry2DData &other) const
{
    return other.type() == m_type && other.adjustValues() == m_adjusts;
}

std::shared_ptr<const GeometryProgram> PresetGeometry2D::program() const
{
    return presetProgram(m_type);
}

// Takes the program along if there is one, as it belongs to an equal definition. The load is
// atomic because program() may be storing one in the other object from another thread.
CustomGeometry2D::CustomGeometry2D(const CustomGeometry2D &other)
    : IGeometry2DData(other)
    , m_definition(other.m_definition)
    , m_program(std::atomic_load(&other.m_program))
{
}

bool CustomGeometry2D::isEqual(const IGeometry2DData &other) const
{
    const auto *custom = dynamic_cast<const CustomGeometry2D *>(&other);
    // The program isn't compared: it follows from the definition, and one side may not have built
    // its own yet.
    return custom && custom->m_adjusts == m_adjusts && custom->m_definition == m_definition;
}

// Built when first needed. Two threads may both build one at the same time; either will do, as
// both come from the same definition, and callers hold theirs by a shared pointer.
std::shared_ptr<const GeometryProgram> CustomGeometry2D::program() const
{
    auto program = std::atomic_load(&m_program);
    if (!program) {
        program = std::make_shared<const GeometryProgram>(m_definition);
        std::atomic_store(&m_program, program);
    }
    return program;
}

const Path2D *CustomGeometry2D::getPath(int index) const
{
    // Null for an index out of range. The pointer leads into the list of paths, so it is good only
    // until paths are added or cleared.
    return index >= 0 && index < pathCount() ? &m_definition.paths[size_t(index)] : nullptr;
}

void CustomGeometry2D::addPath(Path2D path)
{
    m_definition.paths.push_back(std::move(path));
    // Otherwise program() would go on handing out the formulas of the old definition. This holds
    // for every change to it below. Changing is not guarded against other threads as building the
    // program is.
    m_program.reset();
}

void CustomGeometry2D::clearPaths()
{
    m_definition.paths.clear();
    m_program.reset();
}

void CustomGeometry2D::addGuide(
    const QByteArray &name, GuideOperation operation, const AdjArgument &a, const AdjArgument &b, const AdjArgument &c)
{
    m_definition.guides.push_back({ name, operation, a, b, c });
    m_program.reset();
}

void CustomGeometry2D::addConnectionSite(const AdjArgument &angle, const AdjArgument &x, const AdjArgument &y)
{
    m_definition.sites.push_back({ angle, x, y });
    m_program.reset();
}

void CustomGeometry2D::setTextBox(const TextBoxRect &place)
{
    m_definition.textBox = place;
    m_program.reset();
}

Geometry2D::Geometry2D(PresetShapeType type)
{
    if (type == ShapeCustom)
        m_data = std::make_shared<CustomGeometry2D>();
    else
        m_data = std::make_shared<PresetGeometry2D>(type);
}

// The one way to data that may be written. If another Geometry2D shares it, this one gets its own
// clone first and the other keeps its values. Null stays null.
IGeometry2DData *Geometry2D::data()
{
    if (m_data && m_data.use_count() > 1)
        m_data.reset(m_data->clone());
    return m_data.get();
}

// Takes a path in twips and stores it in EMU: 100 twips become 63500. The outline is moved to
// begin at 0,0 of its bounding box. The geometry is new, so adjust values set before are gone, and
// others who shared the old data keep it.
void Geometry2D::setPath(const QPainterPath &path)
{
    const QRectF box = path.boundingRect();
    Path2D outline;
    outline.setWidth(box.width() * EmuPerTwip);
    outline.setHeight(box.height() * EmuPerTwip);
    outline.addPainterPath(path, box.topLeft(), EmuPerTwip);
    auto custom = std::make_shared<CustomGeometry2D>();
    custom->addPath(std::move(outline));
    finishFreeform(*custom);
    m_data = std::move(custom);
}

void Geometry2D::setAdjustValue(const QByteArray &name, double value)
{
    if (m_data)
        data()->setAdjustValue(name, value);
}

PathItemList Geometry2D::paths(const QSizeF &size, const AdjustValues &adjusts, double scale) const
{
    return m_data ? m_data->buildPaths(size, adjusts, scale) : PathItemList();
}

QRectF Geometry2D::textRect(const QSizeF &size, const AdjustValues &adjusts, double scale) const
{
    // Without a geometry, words may use the whole box.
    if (!m_data)
        return { QPointF(), size * scale };
    const auto formulas = m_data->program();
    return formulas->textRect(formulas->evaluate(size, m_data->adjustValues(), adjusts), scale);
}

int Geometry2D::connectionSiteCount() const
{
    return m_data ? m_data->program()->siteCount() : 0;
}

QVector<ConnectionSite> Geometry2D::connectionSites(const QSizeF &size, double scale) const
{
    QVector<ConnectionSite> sites;
    if (!m_data)
        return sites;
    struct Known {
        // Held and not only compared: while an entry keeps its program alive, no other can appear
        // at the same address and be mistaken for it.
        std::shared_ptr<const GeometryProgram> formulas;
        AdjustValues adjusts;
        QSizeF size;
        double scale = 0;
        QVector<ConnectionSite> sites;
    };
    // One set for each thread, so no lock is needed.
    static thread_local std::array<Known, 8> latest; // thousands of lines may hold on to the same forms
    static thread_local size_t next = 0;
    const auto formulas = m_data->program();
    const AdjustValues adjusts = m_data->adjustValues();
    for (const Known &known : latest) {
        // Everything that the sites depend on has to match. A changed definition has a new
        // program, so its old entry is no longer found.
        if (known.formulas == formulas && known.size == size && known.scale == scale && known.adjusts == adjusts)
            return known.sites;
    }
    const auto values = formulas->evaluate(size, adjusts);
    for (int i = 0; i < formulas->siteCount(); ++i)
        sites.append(formulas->site(values, i, scale));
    // Goes round: the ninth result takes the place of the first.
    latest[next++ % latest.size()] = { formulas, adjusts, size, scale, sites };
    return sites;
}

QVector<QPointF> Geometry2D::interpretControlPoints(
    const QSizeF &size, const AdjustValues &adjusts, double scale) const
{
    QVector<QPointF> points;
    if (!m_data)
        return points;
    const auto formulas = m_data->program();
    const auto values = formulas->evaluate(size, m_data->adjustValues(), adjusts);
    // The position in the result is the number that moveControlPoint() takes as handle.
    for (int i = 0; i < formulas->handleCount(); ++i)
        points.append(formulas->handle(values, i, scale));
    return points;
}

// Returns the values after the drag and leaves the geometry as it is; the caller decides whether
// to set them. Without a geometry the given values come back unchanged.
AdjustValues Geometry2D::moveControlPoint(
    const QSizeF &size, const AdjustValues &adjusts, int handle, const QPointF &to) const
{
    if (!m_data)
        return adjusts;
    // Given values go over the geometry's own: with adj1 10 and adj2 20 stored and adj2 35 given,
    // the drag starts from 10 and 35.
    AdjustValues now = m_data->adjustValues();
    for (const auto &given : adjusts) {
        const auto known = std::find_if(now.begin(), now.end(), [&](const auto &v) { return v.first == given.first; });
        if (known == now.end())
            now.push_back(given);
        else
            known->second = given.second;
    }
    return m_data->program()->dragHandle(size, now, handle, to);
}

// One entry for each painted path. Its points, types and flags grow together, so the same index
// belongs to the same point in all three.
QVector<VertexInfo> Geometry2D::calcVertexInfo(const QSizeF &size, double scale) const
{
    QVector<VertexInfo> all;
    for (const PainterPathItem &item : paths(size, {}, scale)) {
        VertexInfo info;
        int start = 0;
        const auto markClosed = [&] {
            const int last = info.points.size() - 1;
            // Compares the rounded points, so ends that fall on the same whole position count as
            // met. With no points yet last is -1, and nothing is touched.
            if (last > start && info.points[start] == info.points[last])
                info.types[last] |= VertexInfo::Closed;
        };
        for (int i = 0; i < item.path.elementCount(); ++i) {
            const QPainterPath::Element e = item.path.elementAt(i);
            const bool curve = e.type == QPainterPath::CurveToElement || e.type == QPainterPath::CurveToDataElement;
            if (e.type == QPainterPath::MoveToElement) {
                // Must come before start moves on, as it marks the end of the part that is just
                // over.
                markClosed();
                start = info.points.size();
            }
            info.points.append(QPointF(e).toPoint());
            info.types.append(curve ? VertexInfo::Curve
                    : e.isMoveTo()  ? VertexInfo::Move
                                    : VertexInfo::Line);
            // A curve consists of two control points and its end.
            const bool end = curve
                && (i + 1 == item.path.elementCount()
                    || item.path.elementAt(i + 1).type != QPainterPath::CurveToDataElement);
            info.flags.append(curve && !end ? VertexInfo::Control : VertexInfo::OnPath);
        }
        markClosed();
        all.append(info);
    }
    return all;
}

bool Geometry2D::extrusionOK() const
{
    return m_data && m_data->program()->extrusionOk();
}

}
