/*
 * Makes new shapes in a tree and gives them their first look. The public create functions pick a
 * look, which is the theme's stored object or else a built-in one, and create() makes the shape
 * and copies onto it what that look has set. Arrows build on lines, and createShapeFrom sorts a
 * bare type number into line, arc or normal shape. Text settings travel through a separate hook
 * that setTextDefaults installs.
 */
#include "core/drawing/dynamic_shape_factory.h"

#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/theme.h"
#include "core/store/property_bag.h"

namespace drawing {

// Shared by every factory. While it is null, copyPropFromDefObj leaves text settings out.
static KDefaultDynamicShapeFactory::TextDefaults s_textDefaults = nullptr;

KDefaultDynamicShapeFactory::KDefaultDynamicShapeFactory(ShapeTree *tree)
    : m_tree(tree)
{
}

KDefaultDynamicShapeFactory::~KDefaultDynamicShapeFactory() = default;

void KDefaultDynamicShapeFactory::setTextDefaults(TextDefaults apply)
{
    s_textDefaults = apply;
}

ShapeStyle KDefaultDynamicShapeFactory::defaultNormalStyle()
{
    Color line(Color::Accent1);
    // The outline takes the accent of the fill, darkened by half, so that it stands out against
    // it.
    line.addTransform(Color::Shade, 0.5);
    // The order is line, fill, effect, font. Numbers count the entries of the theme's lists from
    // 1, and 0 refers to none, so new shapes have no theme effect.
    return { StyleMatrixReference(2, line), StyleMatrixReference(1, Color(Color::Accent1)),
        StyleMatrixReference(0, Color(Color::Accent1)), FontReference(FontMinor, Color(Color::Light1)) };
}

ShapeStyle KDefaultDynamicShapeFactory::defaultLineStyle()
{
    const Color accent(Color::Accent1);
    // Fill 0 leaves lines unfilled. The font takes the text colour, not the light one, because no
    // fill lies behind the words.
    return { StyleMatrixReference(1, accent), StyleMatrixReference(0, accent), StyleMatrixReference(0, accent),
        FontReference(FontMinor, Color(Color::Text1)) };
}

ThemeDefObject *KDefaultDynamicShapeFactory::setCurrentDefObj(ThemeDefObject *object)
{
    // The factory owns the object, and the next make function that ends here deletes it. Use the
    // returned pointer before that.
    m_current.reset(object);
    return object;
}

ThemeDefObject *KDefaultDynamicShapeFactory::makeLineDefObj()
{
    auto *object = new ThemeDefObject;
    object->setStyle(defaultLineStyle());
    return setCurrentDefObj(object);
}

ThemeDefObject *KDefaultDynamicShapeFactory::makeLineTextDefObj()
{
    return makeLineDefObj();
}

ThemeDefObject *KDefaultDynamicShapeFactory::makeShapeDefObj()
{
    auto *object = new ThemeDefObject;
    object->setStyle(defaultNormalStyle());
    return setCurrentDefObj(object);
}

ThemeDefObject *KDefaultDynamicShapeFactory::makeTextBoxDefObj()
{
    auto *object = new ThemeDefObject;
    // No style is set, so copying this look changes the fill and leaves the style of the shape as
    // it was.
    object->setFill(Fill::No);
    return setCurrentDefObj(object);
}

ThemeDefObject *KDefaultDynamicShapeFactory::makeDefObjForLabel()
{
    return makeTextBoxDefObj();
}

zav::KPropertyBag *KDefaultDynamicShapeFactory::makeDefVmlShapePropertyBag()
{
    zav::KPropertyBagRef bag(getDefaultShapePropTable());
    bag.set(PropFillColor, fromUnsigned(ColorConverter::PaletteFlag | 4)); // the palette's fill colour
    bag.set(PropLineColor, fromUnsigned(ColorConverter::PaletteFlag | 1)); // and its text colour
    // The local holder drops its own reference at the end of the scope; this one is for the
    // caller, who must release it.
    bag->AddRef();
    return bag.get();
}

void KDefaultDynamicShapeFactory::copyPropFromDefObj(AbstractShape *shape, const ThemeDefObject *object)
{
    if (!shape || !object)
        return;
    // Null means "not set", and such a part leaves the shape as it is. Here and below just the
    // parts that the look has are copied, so a sparse look does not wipe anything.
    if (!object->style().isNull())
        shape->setStyle(object->style());
    if (!object->fill().isNull())
        shape->setFill(object->fill());
    if (!object->outline().isNull())
        shape->setOutline(object->outline());
    if (!object->effects().isNull())
        shape->setEffects(object->effects());
    if (!object->scene3D().isNull())
        shape->setScene3D(object->scene3D());
    if (!object->shape3D().isNull())
        shape->setShape3D(object->shape3D());
    if (object->isBackgroundFill())
        shape->setBackgroundFillUsed(true);
    // The hook runs only for looks that carry text settings.
    if (s_textDefaults && (object->textBoxProperty() || object->lstStyle()))
        s_textDefaults(shape, *object);
}

const ThemeDefObject *KDefaultDynamicShapeFactory::look(
    int kind, bool withDefaults, ThemeDefObject *(KDefaultDynamicShapeFactory::*make)())
{
    // Null is a valid look: copyPropFromDefObj returns at once and the shape stays bare.
    if (!withDefaults)
        return nullptr;
    IThemeAgent *agent = m_tree->themeAgent();
    const ThemeDefObject *stored = agent ? agent->getThemePart(kind) : nullptr;
    // A stored look replaces the built-in one as a whole, the two are not merged. The built-in one
    // is made only when needed and belongs to m_current.
    return stored ? stored : (this->*make)();
}

// The direction is ignored: vertical and horizontal boxes share one look.
const ThemeDefObject *KDefaultDynamicShapeFactory::getDefTextBox(bool)
{
    return look(ThemeDefObject::TextBox, true, &KDefaultDynamicShapeFactory::makeTextBoxDefObj);
}

AbstractShape *KDefaultDynamicShapeFactory::create(int type, const ThemeDefObject *look)
{
    // An old shape type comes as its number with the VmlShapeBase bit added. VmlShapeBase | 5
    // gives the preset for old type 5, and the shape is then told 5 as its type.
    const bool isVml = type & VmlShapeBase;
    const PresetShapeType preset = isVml ? presetOfOldType(type & ~VmlShapeBase) : PresetShapeType(type);
    AbstractShape *shape = m_tree->createIndividualShape(preset);
    if (!shape)
        return nullptr;
    if (isVml) {
        shape->setVmlFlag(true);
        shape->SetShapeType(type & ~VmlShapeBase);
    }
    shape->setUserDrawn(true);
    // Must come before callers adjust the shape, since an outline from the look is set as a whole.
    copyPropFromDefObj(shape, look);
    return shape;
}

AbstractShape *KDefaultDynamicShapeFactory::createLine(int type, bool withDefaults)
{
    AbstractShape *line
        = create(type, look(ThemeDefObject::Line, withDefaults, &KDefaultDynamicShapeFactory::makeLineDefObj));
    if (line)
        line->setConnector(true);
    return line;
}

AbstractShape *KDefaultDynamicShapeFactory::createLineArrow(int type, bool withDefaults)
{
    AbstractShape *line = createLine(type, withDefaults);
    // Done after the look was copied, whose outline would otherwise replace the arrowhead. The
    // tail is the end where the line finishes.
    if (line)
        line->mutableOutline().setTailEnd(EndTriangle);
    return line;
}

AbstractShape *KDefaultDynamicShapeFactory::createLineDoubleArrow(int type, bool withDefaults)
{
    // The tail already has its triangle from createLineArrow, so only the head is missing.
    AbstractShape *line = createLineArrow(type, withDefaults);
    if (line)
        line->mutableOutline().setHeadEnd(EndTriangle);
    return line;
}

AbstractShape *KDefaultDynamicShapeFactory::createNormalShape(PresetShapeType type, bool withDefaults)
{
    return create(type, look(ThemeDefObject::Shape, withDefaults, &KDefaultDynamicShapeFactory::makeShapeDefObj));
}

AbstractShape *KDefaultDynamicShapeFactory::createArcShape(PresetShapeType type, bool withDefaults)
{
    // Arcs take the theme's line look, but they are not marked as connectors as createLine does.
    return create(type, look(ThemeDefObject::Line, withDefaults, &KDefaultDynamicShapeFactory::makeLineTextDefObj));
}

AbstractShape *KDefaultDynamicShapeFactory::createCustomGeometryShape(bool closed, bool withDefaults)
{
    // An open path is treated like an arc, so that with the built-in look it gets a line and no
    // fill.
    return closed ? createNormalShape(ShapeCustom, withDefaults) : createArcShape(ShapeCustom, withDefaults);
}

AbstractShape *KDefaultDynamicShapeFactory::createTextBox(int type, bool withDefaults, bool vertical)
{
    // Without defaults the box gets no look, but it is still marked as a text box and has its
    // frame.
    AbstractShape *box = create(type, withDefaults ? getDefTextBox(vertical) : nullptr);
    if (box) {
        box->setTextBox(true);
        box->makeTextFrame();
    }
    return box;
}

AbstractShape *KDefaultDynamicShapeFactory::createHollowOutShape(PresetShapeType type, bool withDefaults)
{
    return createNormalShape(type, withDefaults);
}

AbstractShape *KDefaultDynamicShapeFactory::createShapeFrom(int type, bool withDefaults)
{
    if (type == ShapeLine || type == ShapeLineInv || isConnectorType(type))
        return createLine(type, withDefaults);
    // Relies on the order of the enum: a type added between ShapeArc and ShapeBracePair gets the
    // line look as well.
    if (type >= ShapeArc && type <= ShapeBracePair)
        return createArcShape(PresetShapeType(type), withDefaults);
    // Unknown numbers end in null. Those with the VmlShapeBase bit pass, and create() translates
    // them; the cast below just carries the bit along.
    if (!isPresetShape(type) && type != ShapeCustom && !(type & VmlShapeBase))
        return nullptr;
    return createNormalShape(PresetShapeType(type), withDefaults);
}

AbstractShape *KDefaultDynamicShapeFactory::createOleVmlShape(int type)
{
    // Takes the plain old number and adds the bit itself. No look is passed, as the colours come
    // from the bag.
    AbstractShape *shape = create(type | VmlShapeBase, nullptr);
    if (!shape)
        return nullptr;
    zav::KPropertyBag *bag = makeDefVmlShapePropertyBag();
    shape->SetPropertyBag(bag);
    // Gives back the reference from makeDefVmlShapePropertyBag, so it has to follow
    // SetPropertyBag.
    bag->Release();
    return shape;
}

}
