#pragma once
#include "core/drawing/shape.h"

namespace drawing {

/// What a page is painted on: a shape without form, whose fill covers the page.
class BackgroundShape : public AbstractShape {
public:
    int getModelType() const override;
    bool isBackground() const override { return true; }
    /// Gives a fresh background its look: the theme's first background fill in the background colour.
    bool makeDefault();
    virtual int backGroundType() const { return 0; } ///< for add-ons
    /// The gradient runs towards the slide's title.
    bool isShadeToTitle() const;
    void setShadeToTitle(bool on);

    bool canRotate() const override { return false; }
    int canEditPoint() const override { return 2; }
    bool canSetDefaultProp() const override { return false; }
};

}
