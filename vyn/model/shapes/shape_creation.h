#pragma once
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/text_face.h"

struct ISlideBase; // vyn/model/slides/slide_base.h

/// What new shapes on slides look like, unless the theme says: text in the middle of forms, and text boxes as high as
/// their text.
class VynDynamicShapeCreatorFactory : public drawing::KDefaultDynamicShapeFactory {
public:
    using KDefaultDynamicShapeFactory::KDefaultDynamicShapeFactory;

    drawing::ThemeDefObject *makeShapeDefObj() override;
    drawing::ThemeDefObject *makeLineTextDefObj() override;
    drawing::ThemeDefObject *makeTextBoxDefObj() override;

    /// How text and new text boxes fit each other; the user's choice.
    static drawing::TextAutoFit textBoxFit;
};

/// Twips; 0: as all text. On a label that would be larger than the titles, and hardly seen on a poster. There it follows the
/// master, whose texts changed with the page.
int textSizeOn(ISlideBase *page);
