/*
 * Passes SVG conversion and picture export on to the shape that init stored, so init has to come
 * first.
 */
#include "vyn/automation/shapes/shape_extend.h"

#include "core/api/shape.h"
#include "core/base/strings.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"

void KVynShapeExtend::init(IKCoreObject *parent, oldapi::ZavShape *shape)
{
    m_shape = shape;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVynShapeExtend::ConvertSvgToShape(oldapi::ZavShapeRange **result)
{
    return !result ? E_INVALIDARG : m_shape ? m_shape->ConvertSvgToShape(result) : E_FAIL;
}

HRESULT KVynShapeExtend::ExportImage(BSTR fileName, VARIANT filter, double scale)
{
    // No shape, or an API object that leads to no core shape, ends in E_ACCESSDENIED before the
    // file name is read.
    drawing::AbstractShape *shape = m_shape ? getCoreShapeOfApiShape(m_shape.get()) : nullptr;
    return shape ? exportPictureFile({ shape }, bstrToQString(fileName), filter, scale) : E_ACCESSDENIED;
}
