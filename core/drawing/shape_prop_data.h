#pragma once
#include "core/drawing/outline.h"
#include "core/drawing/effect.h"
#include "core/drawing/shape_prop_table.h"
#include "core/store/property_bag.h"

namespace drawing {

class AbstractShape;
class AbstractTextFrameProperty;

/// Turns a bag of flat properties into what a shape of today holds. Importers derive from it where a page has rules of
/// its own.
class KShapePropDataImpl {
public:
    /// onlyOwn: defaults of the bag's parents and schema don't count. isPicture: the picture stands for a fill.
    /// isGroup: fills and lines are left out.
    KShapePropDataImpl(zav::KPropertyBagRef bag, bool onlyOwn, bool isPicture, bool isGroup);
    virtual ~KShapePropDataImpl() = default;

    /// allMembers: states members that equal their default as well. withFill: the line's colour and pattern.
    virtual Outline createOutlineFromProp(bool allMembers, bool withFill);
    virtual Fill createFillFromProp();
    /// Turns text whose shape of old was turned; the text engine's importers know how.
    virtual void refreshTextBoxRot(AbstractTextFrameProperty *) { } ///< for add-ons
    /// Brightness, contrast and the colour that became transparent.
    virtual void refreshRecolorFill(Blip &blip);

    void refreshPropToShadow(EffectList &effects);
    void refreshPropToTextBox(AbstractShape &shape);
    /// The bag says something about text.
    bool needTextBox() const;
    /// Of the page, for gradients whose angle was meant for a square.
    void setHostShape(AbstractShape *shape) { m_host = shape; }
    AbstractShape *hostShape() const { return m_host; }

    /// The value that counts; isOwn tells whether the bag itself holds it.
    int getProp(uint32_t id, bool *isOwn = nullptr) const;
    ZVALUE getObject(uint32_t id) const;
    const zav::KPropertyBagRef &bag() const { return m_bag; }
    bool isGroup() const { return m_isGroup; }

private:
    bool isStated(uint32_t id) const;
    Color color(uint32_t colorId, uint32_t opacityId) const;
    Fill gradient(int kind) const;

    zav::KPropertyBagRef m_bag;
    bool m_onlyOwn, m_isPicture, m_isGroup;
    AbstractShape *m_host = nullptr;
};

}
