#include "vyn/model/units/unit_types.h"

#include "core/drawing/fill.h"
#include "core/drawing/shape.h"

#include <QStringList>

namespace beautify {

IToolUnit *(*toolUnitOf)(drawing::AbstractShape *shape) = nullptr;

UnitDescriptor::UnitDescriptor(drawing::AbstractShape *shape)
    : m_tags(shape)
    , m_beautified(WmTags(&m_tags).isBeautified())
{
    if (shape && !m_beautified && toolUnitOf)
        m_tool = toolUnitOf(shape);
}

QString UnitDescriptor::groupCode() const
{
    return m_tool ? QStringLiteral("l1-1") : m_tags.value("ZAV_WM_DIAGRAM_GROUP_CODE");
}

QString UnitDescriptor::templateCategory() const
{
    return m_tags.value("ZAV_WM_TEMPLATE_CATEGORY", QStringLiteral("diagram"));
}

QString UnitDescriptor::unitType() const
{
    return m_tool ? m_tool->unitType() : m_tags.value("ZAV_WM_UNIT_TYPE");
}

QString UnitDescriptor::layerLevel() const
{
    return m_tags.value("ZAV_WM_UNIT_LAYERLEVEL", QStringLiteral("1"));
}

QString UnitDescriptor::unitIndex() const
{
    return m_tool ? m_tool->unitIndex() : m_tags.value("ZAV_WM_UNIT_INDEX");
}

int UnitDescriptor::templateIndex() const
{
    return m_tool ? ToolTemplate : m_tags.value("ZAV_WM_TEMPLATE_INDEX").toInt();
}

int UnitDescriptor::unitNumber() const
{
    return unitIndex().section(QLatin1Char('_'), 0, 0).toInt();
}

bool isPictureLikeShape(const drawing::AbstractShape *shape)
{
    return shape->hasPictureProp() || shape->fill().type() == drawing::FillPicture;
}

bool isTextLikeShape(const drawing::AbstractShape *shape)
{
    return shape->isTextBox() || shape->isPlaceholder();
}

static bool isOneOf(const QString &code, const QString &codes)
{
    return code.size() == 1 && codes.contains(code);
}

bool isDiagramElementCode(const QString &code)
{
    return isOneOf(code, QStringLiteral(u"lrmnopq\u03B4\u03B5\u03B6"));
}

bool isNumberedDiagramCode(const QString &code)
{
    return isOneOf(code, QStringLiteral(u"\u03B5"));
}

/// Codes of a unit, the last one first. What stands behind the last "_" is none.
static QStringList codesFromEnd(const UnitDescriptor &unit)
{
    QStringList codes = unit.unitType().split(QLatin1Char('_'));
    codes.removeLast();
    std::reverse(codes.begin(), codes.end());
    return codes;
}

QString modelTypeOf(drawing::AbstractShape *shape)
{
    const QString none = QLatin1String(InvalidModelType);
    const UnitDescriptor unit(shape);
    if (!unit.tags().value("ZAV_WM_UNIT_TABLE_BEAUTIFY").isEmpty())
        return QStringLiteral("smartTable");
    if (!unit.tags().value("ZAV_WM_UNIT_PLACING_PICTURE").isEmpty())
        return QStringLiteral("placingPicture");
    if (!unit.isUnit())
        return none;
    if (!unit.tags().value("ZAV_WM_UNIT_TIMELINE_IDINGROUP").isEmpty())
        return QStringLiteral("timeline");
    const QString named = unit.tags().value("ZAV_WM_UNIT_DIAGRAM_MODELTYPE"), flash = QStringLiteral("flashPicture");
    for (const QString &code : codesFromEnd(unit)) {
        if (code == QStringLiteral(u"\u03B6"))
            return named;
        if (isNumberedDiagramCode(code))
            return QStringLiteral("numdgm");
        if (isDiagramElementCode(code))
            return code == QLatin1String("l") ? QStringLiteral("stripeEnum") : named == flash ? flash : QStringLiteral("normal");
    }
    return none;
}

QString firstModelType(const ShapeList &shapes)
{
    for (drawing::AbstractShape *shape : shapes) {
        const QString type = modelTypeOf(shape);
        if (type != QLatin1String(InvalidModelType))
            return type;
    }
    return QLatin1String(InvalidModelType);
}

QString diagramElementCode(drawing::AbstractShape *shape)
{
    const UnitDescriptor unit(shape);
    if (unit.isUnit()) {
        for (const QString &code : codesFromEnd(unit)) {
            if (isDiagramElementCode(code))
                return code;
        }
    }
    return {};
}

QSet<QString> &registeredModelTypes()
{
    static QSet<QString> types;
    return types;
}

bool hasRegisteredModelType(const ShapeList &shapes)
{
    return std::any_of(shapes.begin(), shapes.end(), [](drawing::AbstractShape *shape) { return registeredModelTypes().contains(modelTypeOf(shape)); });
}

QString typePrefixOf(const UnitDescriptor &unit)
{
    const QStringList codes = unit.unitType().split(QLatin1Char('_'));
    QStringList candidates; // the longest first
    for (int i = codes.size() - 1; i >= 0; --i) {
        if (isDiagramElementCode(codes[i]))
            candidates.append(QStringList(codes.mid(0, i + 1)).join(QLatin1Char('_')));
    }
    // The layer level has a digit for each letter of the type, and its last one goes on: where it changes, an inner
    // diagram begins.
    const QString level = unit.layerLevel();
    const auto levelAt = [&level](const QString &prefix) { return level.at(std::min(prefix.size(), level.size()) - 1); };
    while (candidates.size() > 1 && levelAt(candidates[0]) == levelAt(candidates[1]))
        candidates.removeFirst();
    return candidates.value(0);
}

QString diagramNameOf(const UnitDescriptor &unit, const QString &prefix)
{
    return QStringList { unit.templateCategory(), QString::number(unit.templateIndex()), unit.groupCode(), prefix, QString::number(unit.unitNumber()) }.join(QLatin1Char('*'));
}

bool isSpecialTemplateIndex(const QString &diagram)
{
    const int above = diagram.section(QLatin1Char('*'), 1, 1).toInt() - UnitDescriptor::ToolTemplate;
    return above >= 0 && above % 7 == 0;
}

}
