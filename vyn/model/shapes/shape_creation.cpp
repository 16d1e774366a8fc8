#include "vyn/model/shapes/shape_creation.h"

#include "core/drawing/theme.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_ids.h"
#include "core/text/text_styles.h"

using drawing::ThemeDefObject;

static ThemeDefObject *withTextInTheMiddle(ThemeDefObject *object)
{
    const auto frame = std::make_shared<drawing::TextFrameProperty>();
    frame->setTextAnchorType(drawing::TextAnchoringType::Middle);
    object->setTextBoxProperty(frame);

    constexpr int Levels = 9;
    const auto styles = zbase::adoptPtr<KTextInShapeStyles>(zbase::KComObject<KTextInShapeStyles>::create());
    for (int level = 0; level < Levels; ++level)
        styles->ensureSheet(TextTypeOther)->ensureLevel(level, true)->setProperty(Pap::Alignment, TxAlignCenter);
    object->setLstStyle(styles.get());
    return object;
}

ThemeDefObject *VynDynamicShapeCreatorFactory::makeShapeDefObj()
{
    return withTextInTheMiddle(KDefaultDynamicShapeFactory::makeShapeDefObj());
}

ThemeDefObject *VynDynamicShapeCreatorFactory::makeLineTextDefObj()
{
    return withTextInTheMiddle(KDefaultDynamicShapeFactory::makeLineTextDefObj());
}

drawing::TextAutoFit VynDynamicShapeCreatorFactory::textBoxFit = drawing::TextAutoFit::ShapeToText;

ThemeDefObject *VynDynamicShapeCreatorFactory::makeTextBoxDefObj()
{
    ThemeDefObject *object = KDefaultDynamicShapeFactory::makeTextBoxDefObj();
    const auto frame = std::make_shared<drawing::TextFrameProperty>();
    frame->setAutoFit(textBoxFit);
    frame->setTextWrap(drawing::TextWrapEnum::Square);
    object->setTextBoxProperty(frame);
    return object;
}
