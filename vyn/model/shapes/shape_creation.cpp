/*
 * Makes the objects from which new shapes, line texts and text boxes on slides take their look.
 * The base factory builds each object first; what is set here afterwards is the text frame and,
 * where there is something to say, text styles for all levels. The size of the letters is worked
 * out from the page on which the factory's shape tree lies, and 0 travels through the helpers as
 * the sign to set none.
 */
#include "vyn/model/shapes/shape_creation.h"

#include "core/drawing/theme.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_ids.h"
#include "core/text/text_styles.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"

using drawing::ThemeDefObject;

// The smaller of the two ratios decides, so one short side is enough to make a label: 28800 by
// 5400 gives min(2, 0.5) = 0.5, which is no longer above Label, and the master is asked. With
// 28800 by 10800 it is min(2, 1) = 1, and the result is 0. Without a page the size is empty, so
// the return comes before the page is used.
int textSizeOn(ISlideBase *page)
{
    constexpr double UsualWidth = 14400, UsualHeight = 10800, Label = 0.5, Poster = 2;
    const QSizeF size = page && isOfSlides(page) ? pageSize(page) : QSizeF();
    const double scale = qMin(size.width() / UsualWidth, size.height() / UsualHeight);
    if (size.isEmpty() || (scale > Label && scale < Poster))
        return 0;
    IKTextStyles *master = page->getMasterDataLink();
    zav::KStyleSheet *sheet = nullptr;
    if (!master || FAILED(master->GetStyleSheet(TextTypeOther, &sheet)) || !sheet || !sheet->level(0, false))
        return 0;
    const ZVALUE *own = sheet->level(0, false)->bag()->ownValue(Chp::FontSize);
    return own ? int(*own) : 0;
}

// A tree of another class has no slide to ask, and then the answer is 0 as well.
static int textSizeIn(const drawing::ShapeTree *tree)
{
    const auto *shapes = dynamic_cast<const VynShapeTree *>(tree);
    return textSizeOn(shapes ? shapes->getSlide() : nullptr);
}

// Each level up to and including TxMaxLevel gets its own entry. The alignment is a property of
// paragraphs and the size one of characters, hence the different second argument of ensureLevel.
static void addTextStyles(ThemeDefObject *object, bool isCentred, int size)
{
    const auto styles = zbase::adoptPtr<KTextInShapeStyles>(zbase::KComObject<KTextInShapeStyles>::create());
    for (int level = 0; level <= TxMaxLevel; ++level) {
        if (isCentred)
            styles->ensureSheet(TextTypeOther)->ensureLevel(level, true)->setProperty(Pap::Alignment, TxAlignCenter);
        if (size)
            styles->ensureSheet(TextTypeOther)->ensureLevel(level, false)->setProperty(Chp::FontSize, size);
    }
    object->setLstStyle(styles.get());
}

static ThemeDefObject *withTextInTheMiddle(ThemeDefObject *object, int textSize)
{
    const auto frame = std::make_shared<drawing::TextFrameProperty>();
    frame->setTextAnchorType(drawing::TextAnchoringType::Middle);
    object->setTextBoxProperty(frame);
    addTextStyles(object, true, textSize);
    return object;
}

ThemeDefObject *VynDynamicShapeCreatorFactory::makeShapeDefObj()
{
    return withTextInTheMiddle(KDefaultDynamicShapeFactory::makeShapeDefObj(), textSizeIn(shapeTree()));
}

ThemeDefObject *VynDynamicShapeCreatorFactory::makeLineTextDefObj()
{
    return withTextInTheMiddle(KDefaultDynamicShapeFactory::makeLineTextDefObj(), textSizeIn(shapeTree()));
}

drawing::TextAutoFit VynDynamicShapeCreatorFactory::textBoxFit = drawing::TextAutoFit::ShapeToText;

ThemeDefObject *VynDynamicShapeCreatorFactory::makeTextBoxDefObj()
{
    ThemeDefObject *object = KDefaultDynamicShapeFactory::makeTextBoxDefObj();
    const auto frame = std::make_shared<drawing::TextFrameProperty>();
    frame->setAutoFit(textBoxFit);
    frame->setTextWrap(drawing::TextWrapEnum::Square);
    object->setTextBoxProperty(frame);
    // Unlike the forms, a text box isn't centred, so without a size there is nothing to put into
    // styles.
    if (const int size = textSizeIn(shapeTree()))
        addTextStyles(object, false, size);
    return object;
}
