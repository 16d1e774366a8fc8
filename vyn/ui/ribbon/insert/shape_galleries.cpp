// The drawing galleries as the presentation program knows them: nothing to choose in documents that may not be changed.
#include "core/app/gallery/shape_galleries.h"

#include "core/app/command/command_factory.h"
#include "core/app/command/spin_command.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/layer/input.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

// Wraps a gallery command so that Base settles its state first and the write check can then only
// take permission away.
template <class Base>
class ForWritable : public Base {
public:
    using Base::Base;
    void update() override
    {
        // Base has to run first: it sets the enabled state afresh, and a check made before it
        // would be overwritten.
        Base::update();
        if (Base::isEnabled() && !selection::mayChange())
            Base::setEnabled(false);
    }
};

class KxVynSAShapesStyleCommand : public KxShapeStylesCommand {
public:
    using KxShapeStylesCommand::KxShapeStylesCommand;
    bool isSupportedSelection() override
    {
        // No single shape gives null here, which counts as unsupported, so the diagram styles
        // apply to exactly one shape that carries SmartArt.
        const drawing::AbstractShape *shape = selection::singleShape();
        return shape && shape->hasSmartArt();
    }
};

class KxVynWordArtInsertCommand : public ForWritable<KxWordArtInsertCommand> {
public:
    using ForWritable::ForWritable;

protected:
    void onIndexClicked(int index) override
    {
        // The view is fetched before the insertion, so the pane activated below belongs to the
        // view in which the click was made, even if inserting moves the selection.
        const zbase::tv_stdptr<IKVynView> view(selection::view());
        KxWordArtInsertCommand::onIndexClicked(index);
        // Whoever writes notes goes on with them.
        if (view && view->GetKind() == NotesView)
            view->ActivatePane();
    }
};

const KCommandRegistration<ForWritable<KxGalleryShapesCommand>, KxMainWindow> shapes(u"KxVynGalleryShapesCommand");
// The style galleries and the spin boxes are registered without ForWritable, so their own classes
// alone decide when they are enabled.
const KCommandRegistration<KxShapeStylesCommand, KxMainWindow> styles(u"KVynGalleryShapeStyleCommand");
const KCommandRegistration<KxShapeStylesCommand, KxMainWindow> newStyles(u"KVynGalleryShapeStyleDmlOnlyCommand");
const KCommandRegistration<KxVynSAShapesStyleCommand, KxMainWindow> diagramStyles(u"KxVynSAShapesStyleCommand");
const KCommandRegistration<KFontTransformCommand, KxMainWindow> transform(u"KVynFontTransformCommand");
const KCommandRegistration<KxVynWordArtInsertCommand, KxMainWindow> wordArt(u"KxVynWordArtInsertCommand");
const KCommandRegistration<KxWidthSpinboxCommand, KxMainWindow> width(u"KxVynWidthSpinboxCommand");
const KCommandRegistration<KxHeightSpinboxCommand, KxMainWindow> height(u"KxVynHeightSpinboxCommand");

}
