#pragma once
#include "core/drawing/preset_shape_type.h"

#include <memory>

class QByteArray;
namespace zav {
class KPropertyBag;
}

namespace drawing {

class AbstractShape;
class ShapeStyle;
class ShapeTree;
class ThemeDefObject;

/// Makes the shapes that people draw, with the look that new shapes have. They come back in the tree, borrowed, without
/// a place. withDefaults false gives bare shapes.
class KDynamicShapeFactory {
public:
    // The type of a line or connector; one of old markup with VmlShapeBase.
    virtual AbstractShape *createLine(int type, bool withDefaults) = 0;
    virtual AbstractShape *createLineArrow(int type, bool withDefaults) = 0;
    virtual AbstractShape *createLineDoubleArrow(int type, bool withDefaults) = 0;
    virtual AbstractShape *createNormalShape(PresetShapeType type, bool withDefaults) = 0;
    /// Open forms such as brackets and arcs: only their line shows.
    virtual AbstractShape *createArcShape(PresetShapeType type, bool withDefaults) = 0;
    /// An open one is a line: it gets no fill.
    virtual AbstractShape *createCustomGeometryShape(bool closed, bool withDefaults) = 0;
    virtual AbstractShape *createTextBox(int type, bool withDefaults, bool vertical) = 0;
    /// A form with a hole, such as a frame.
    virtual AbstractShape *createHollowOutShape(PresetShapeType type, bool withDefaults) = 0;
    /// Any built-in type, by the maker that suits it.
    virtual AbstractShape *createShapeFrom(int type, bool withDefaults) = 0;
    /// From a fragment of drawing markup; null when it can't be read.
    virtual AbstractShape *createShapeFromGvml(const QByteArray &data) = 0;
    virtual ~KDynamicShapeFactory() = default;

    // Each makes the factory's current default object anew; the factory keeps it.
    virtual ThemeDefObject *makeLineDefObj() = 0;
    virtual ThemeDefObject *makeShapeDefObj() = 0;
    virtual ThemeDefObject *makeTextBoxDefObj() = 0;
    virtual ThemeDefObject *makeLineTextDefObj() = 0;
    virtual ThemeDefObject *makeDefObjForLabel() = 0;
    /// With one reference for the caller.
    virtual zav::KPropertyBag *makeDefVmlShapePropertyBag() = 0;
    virtual AbstractShape *createOleVmlShape(int type) = 0;
};

class KDefaultDynamicShapeFactory : public KDynamicShapeFactory {
public:
    explicit KDefaultDynamicShapeFactory(ShapeTree *tree);
    ~KDefaultDynamicShapeFactory() override;

    AbstractShape *createLine(int type, bool withDefaults) override;
    AbstractShape *createLineArrow(int type, bool withDefaults) override;
    AbstractShape *createLineDoubleArrow(int type, bool withDefaults) override;
    AbstractShape *createNormalShape(PresetShapeType type, bool withDefaults) override;
    AbstractShape *createArcShape(PresetShapeType type, bool withDefaults) override;
    AbstractShape *createCustomGeometryShape(bool closed, bool withDefaults) override;
    AbstractShape *createTextBox(int type, bool withDefaults, bool vertical) override;
    AbstractShape *createHollowOutShape(PresetShapeType type, bool withDefaults) override;
    AbstractShape *createShapeFrom(int type, bool withDefaults) override;
    AbstractShape *createShapeFromGvml(const QByteArray &) override { return nullptr; }
    ThemeDefObject *makeLineDefObj() override;
    ThemeDefObject *makeShapeDefObj() override;
    ThemeDefObject *makeTextBoxDefObj() override;
    ThemeDefObject *makeLineTextDefObj() override;
    ThemeDefObject *makeDefObjForLabel() override;
    zav::KPropertyBag *makeDefVmlShapePropertyBag() override;
    AbstractShape *createOleVmlShape(int type) override;

    /// Gives the shape everything that the default object says, but no geometry.
    static void copyPropFromDefObj(AbstractShape *shape, const ThemeDefObject *object);
    /// The text engine, which lies above, says here how a shape gets the text part of a default object.
    using TextDefaults = void (*)(AbstractShape *shape, const ThemeDefObject &object);
    static void setTextDefaults(TextDefaults apply);
    /// The document's or theme's default text box, else that of makeTextBoxDefObj.
    const ThemeDefObject *getDefTextBox(bool vertical);
    static ShapeStyle defaultNormalStyle();
    static ShapeStyle defaultLineStyle();

protected:
    ShapeTree *shapeTree() const { return m_tree; }
    ThemeDefObject *setCurrentDefObj(ThemeDefObject *object);

private:
    /// The default that the user or the theme chose, else the one made by make; null for bare shapes.
    const ThemeDefObject *look(int kind, bool withDefaults, ThemeDefObject *(KDefaultDynamicShapeFactory::*make)());
    AbstractShape *create(int type, const ThemeDefObject *look);

    ShapeTree *m_tree;
    std::unique_ptr<ThemeDefObject> m_current;
};

}
