#include "core/drawing/format_item.h"

#include "core/base/ptr.h"
#include "core/drawing/effect_format_imp.h"
#include "core/drawing/format_imp.h"
#include "core/layer/change_hints.h"

using namespace drawing;
using zbase::tv_stdptr;

namespace {

class ShapeItem final : public FormatItem {
public:
    explicit ShapeItem(AbstractShape *shape)
        : m_shape(shape)
    {
    }

    Fill fill() override
    {
        return m_shape->isBackgroundFillUsed() ? Fill(FillBackground) : fills()->_getFill(m_shape);
    }
    HRESULT setFill(const Fill &fill) override
    {
        useBackground(fill.type() == FillBackground);
        return fills()->_setFill(m_shape, fill);
    }
    HRESULT showFill(bool show) override
    {
        if (show && m_shape->isBackgroundFillUsed())
            return S_OK;
        useBackground(false);
        return fills()->_setFillVisible(m_shape, show);
    }
    Outline line() override { return lines()->_getLine(m_shape); }
    Outline ownLine() override { return lines()->_lineSelf(m_shape); }
    HRESULT setLine(const Outline &line) override
    {
        if (!line.isNull())
            return lines()->_setLine(m_shape, line);
        m_shape->removeOutline();
        return changed(ChangeHint::Outline);
    }
    HRESULT showLine(bool show) override { return lines()->_put_Visible(m_shape, show); }
    EffectList effects() override { return getShapeEffectListImp(m_shape)->_getEffects(m_shape); }
    HRESULT setEffects(const EffectList &effects) override
    {
        effects.isNull() ? m_shape->removeEffects() : m_shape->setEffects(effects);
        return changed(ChangeHint::Effects);
    }
    Shape3D shape3D() override { return getThreeDFormatImp(m_shape)->_getShape3D(m_shape); }
    HRESULT setShape3D(const Shape3D &shape) override
    {
        shape.isNull() ? m_shape->removeShape3D() : m_shape->setShape3D(shape);
        return changed(ChangeHint::ThreeD);
    }
    Scene3D scene() override { return getThreeDFormatImp(m_shape)->_getScene3D(m_shape); }
    HRESULT setScene(const Scene3D &scene) override
    {
        scene.isNull() ? m_shape->removeScene3D() : m_shape->setScene3D(scene);
        return changed(ChangeHint::ThreeD);
    }
    AbstractShape *shape() override { return m_shape; }
    AbstractShape *host() override { return m_shape; }

private:
    KFillFormat_Imp *fills() { return Imp_Helper::GetFillFormatImp(m_shape); }
    KLineFormat_Imp *lines() { return Imp_Helper::GetLineFormatImp(m_shape); }
    /// A flag of its own, as in files.
    void useBackground(bool use)
    {
        if (m_shape->isBackgroundFillUsed() != use)
            m_shape->setBackgroundFillUsed(use);
    }
    HRESULT changed(unsigned hint)
    {
        m_shape->notifyModelChanged(hint);
        return S_OK;
    }

    AbstractShape *m_shape;
};

class ShapesTarget final : public FormatTarget {
public:
    ShapesTarget(IKShapeRange *range, FormatsFor who)
        : m_range(range)
        , m_who(who)
    {
    }

    HRESULT read(FormatReach reach, const Visit &visit) override { return walk(reach, visit, &FormatTarget::read); }
    HRESULT change(FormatReach reach, const Visit &visit) override { return walk(reach, visit, &FormatTarget::change); }
    AbstractModel *owner() override
    {
        for (AbstractShape *shape : shapesAt(FormatReach::AsSelected)) {
            if (!shape->isFree())
                return shape;
        }
        return nullptr;
    }
    IKShapeRange *shapes() override { return m_range.get(); }

private:
    QList<AbstractShape *> shapesAt(FormatReach reach) const
    {
        QList<AbstractShape *> shapes;
        _gatherShapes(m_range.get(), reach == FormatReach::Members ? GatherLeaves : GatherAsSelected, shapes);
        return shapes;
    }
    FormatTargetPtr formatsInside(const AbstractShape *shape) const
    {
        auto *content = dynamic_cast<IFormattedContent *>(shape->getGraphicData());
        return content ? content->formats(m_who) : nullptr;
    }
    HRESULT walk(FormatReach reach, const Visit &visit, HRESULT (FormatTarget::*way)(FormatReach, const Visit &))
    {
        const QList<AbstractShape *> shapes = shapesAt(reach);
        // Form controls are formatted only when nothing else is selected.
        const bool ordinary = std::any_of(
            shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return !shape->isControlShape(); });
        bool alive = false, onlyTables = true;
        for (AbstractShape *shape : shapes) {
            if (shape->isFree())
                continue;
            alive = true;
            const bool isTable = shape->hasTable();
            onlyTables = onlyTables && isTable;
            HRESULT hr = S_OK;
            if (const FormatTargetPtr inside = isTable && shapes.size() > 1 ? nullptr : formatsInside(shape)) {
                hr = (inside.get()->*way)(reach, visit);
            } else if (!shape->hasGraphicData() && !shape->isSlicerShape() && !(ordinary && shape->isControlShape())
                && (!shape->isWebExtensionHostShape() || shape->isWebExtensionOsrHostShape())) {
                ShapeItem item(shape);
                hr = visit(item);
            }
            if (hr != S_OK)
                return hr;
        }
        return !alive ? E_FAIL : onlyTables && shapes.size() > 1 ? E_ACCESSDENIED : S_OK;
    }

    const tv_stdptr<IKShapeRange> m_range;
    const FormatsFor m_who;
};

}

SchemeColorInterpreter FormatItem::colors()
{
    return host() ? host()->colorScheme() : SchemeColorInterpreter();
}

FormatTargetPtr formatTargetOf(IKShapeRange *range, FormatsFor who)
{
    return std::make_shared<ShapesTarget>(range, who);
}
