/*
 * Chooses the visual and the control for each part of a slide from two things, the type of the
 * model or layer and the layout type of the context. One factory covers slides, their backgrounds
 * and the controls of notes pages and shape trees; the other covers shape trees and the shapes in
 * them. Both create new objects and keep no record of them. The second also hands its current
 * slide to the visuals of single shapes, so that slide has to be set before it is asked.
 */
#include "vyn/view/controls/slide_factories.h"

#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/layer/layer_control.h"
#include "core/layer/layer_types.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/view/controls/control_commands.h"
#include "vyn/view/controls/shape_tree_control.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/visuals/background_visual.h"
#include "vyn/view/visuals/container_visuals.h"
#include "vyn/view/visuals/notes_page_visuals.h"
#include "vyn/view/visuals/shape_visual.h"
#include "vyn/view/visuals/slide_kind_visuals.h"

// -------------------------------------------------------------------------------------------------------------- slides

AbstractVisual *VynSlideFactory::createNormalVisual(AbstractModel *model, AbstractContext *context)
{
    const int view = context->getLayoutType();
    switch (model->getModelType()) {
    case ModelType::Slide: return new NormalSlideVisual(context);
    case ModelType::SlideMaster: return new MasterSlideVisual(context);
    case ModelType::SlideLayout: return new MasterLayoutVisual(context);
    case ModelType::HandoutMaster:
    case ModelType::NotesMaster: return new NotesPageMasterSlideVisual(context);
    case ModelType::NotesPage:
        // Print preview shows a notes page as NotesPageView does; every other view gets the visual
        // for the notes pane.
        if (view == NotesPageView || view == PrintPreviewView)
            return new NotesPageViewSldVisual(context);
        return new NotepageSlideVisual(context);
    case ModelType::Background:
        if (view == HandoutMasterView)
            return new VynHandoutMasterBackGroundShapeVisual(context);
        return new SlideBackgroundVisual(context);
    default: return nullptr;
    }
}

AbstractLayerControl *VynSlideFactory::createLayerControl(AbstractLayer *layer, AbstractContext *context)
{
    const int view = context->getLayoutType();
    // Only notes pages are told apart here. Every other layer is cast to a shape tree unchecked,
    // so no further layer type may reach this point without a branch of its own.
    if (layer->getLayerType() == LayerType::NotesPage) {
        auto *notes = static_cast<SlideLayer *>(layer);
        if (view != NotesPageView)
            return new VynNotespageSlideControl(notes, context);
        auto *control = new VynNotesPageViewSldControl(notes, context);
        // The tools are set up at once here, while shape trees in edited views wait until they are
        // used.
        control->initUilControl();
        return control;
    }
    auto *control = new VynShapeTreeControl(static_cast<VynShapeTree *>(layer), context);
    // Three cases: edited views get the full tools on first use, notes and outline views get only
    // the commands, and any other view, such as print preview, gets a bare control.
    if (VynSlideControl::isEditedIn(view))
        control->initWhenUsed();
    else if (view == NotesView || view == OutlineView || view == PresenterNotesView)
        registerFactoryShapeTreeCommands(control->commandRegistry());
    return control;
}

// -------------------------------------------------------------------------------------------------------------- shapes

VynShapeTreeFactory *VynShapeTreeFactory::forSlide(ISlideBase *slide)
{
    static VynShapeTreeFactory factory;
    // This replaces the slide for everyone who holds the factory. A pointer kept from an earlier
    // call makes visuals for the slide named last, so call this right before each use.
    factory.m_slide = slide;
    return &factory;
}

AbstractVisual *VynShapeTreeFactory::createNormalVisual(AbstractModel *model, AbstractContext *context)
{
    const int view = context->getLayoutType();
    const bool notesAlone = view == NotesView || view == PresenterNotesView;
    switch (model->getModelType()) {
    case ModelType::ShapeTree:
        // A notes view can meet both the slide's tree and that of its notes page; the layer type
        // of the current slide tells which one this is.
        if (notesAlone && m_slide->getSlideLayer()->getLayerType() == LayerType::NotesPage)
            return new VynNotespageShapeTreeVisual(context);
        return new VynShapeTreeVisual(context);
    case ModelType::GroupShape: return new VynGroupShapeVisual(context);
    case ModelType::IndividualShape:
        if (notesAlone)
            return new VynNotespageShapeVisual(m_slide, context);
        // This applies to each single shape in these views, not just to the picture of the slide,
        // so the visual must cope with ordinary shapes too.
        if (view == NotesPageView || view == NotesMasterView || view == PrintPreviewView)
            return new VynSlideImagePlaceHolderVisual(m_slide, context);
        return new VynIndividualShapeVisual(m_slide, context);
    default: return ShapeTreeFactory::createNormalVisual(model, context);
    }
}
