/*
 * Finds what a pane has selected and turns it into the shapes, formats or texts that a format can
 * be applied to. The selection functions walk from the document's control inward through the
 * active sub-controls and take the deepest fitting one with a selection. The functions for a list
 * of shapes go down into groups and graphic contents instead, collecting text frames or merely
 * asking whether there are any.
 */
#include "core/edit/selected_formats.h"

#include "core/drawing/shape_selection.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/view.h"

using namespace drawing;

/// The innermost active control of a kind that has something selected.
template <class Control, class Test> static Control *innermost(IKView *view, Test &&hasSelection)
{
    // The walk goes on after a hit, so a deeper control replaces an outer one. A null view gives
    // null.
    Control *found = nullptr;
    for (AbstractLayerControl *at = view ? view->GetDocumentControl() : nullptr; at; at = at->getActiveSubLayerCtrl()) {
        auto *fitting = dynamic_cast<Control *>(at);
        if (fitting && hasSelection(fitting))
            found = fitting;
    }
    return found;
}

IKShapeRange *selectedShapes(IKView *view)
{
    // Notes below a slide show their text alone: nobody sees what happens to its frame.
    if (view && view->GetKind() == NotesView)
        return nullptr;
    auto *drawing = innermost<ShapeTreeControl>(view, [](ShapeTreeControl *control) {
        const ShapeTreeSelection *selection = control->shapeSelection();
        return selection && selection->getSelectedShapeCount();
    });
    // The selection can be used without another check, as innermost has accepted this control by
    // that very test.
    return drawing ? drawing->shapeSelection()->getShapeSelection() : nullptr;
}

FormatTargetPtr selectedFormats(IKView *view)
{
    IKShapeRange *shapes = selectedShapes(view);
    return shapes ? formatTargetOf(shapes, FormatsFor::User) : nullptr;
}

TextTarget selectedTexts(IKView *view, bool forChange)
{
    auto *control = innermost<ISelectedTexts>(view, [](ISelectedTexts *texts) { return texts->hasSelectedTexts(); });
    return control ? control->selectedTexts(forChange) : TextTarget();
}

static void addTexts(std::vector<AbstractTextFrame *> &texts, AbstractShape *shape, bool forChange)
{
    // Groups give the texts of their members, at whatever depth, and nothing of their own. Members
    // that aren't shapes are passed over.
    if (shape->isGroupShape()) {
        for (AbstractModel *child : shape->children()) {
            if (auto *member = dynamic_cast<AbstractShape *>(child))
                addTexts(texts, member, forChange);
        }
    } else if (auto *content = dynamic_cast<IShapeContent *>(shape->getGraphicData())) {
        // Such contents name their own frames, so forChange has no effect on them.
        const std::vector<AbstractTextFrame *> inner = content->innerTexts();
        texts.insert(texts.end(), inner.begin(), inner.end());
    } else if (takesText(shape)) {
        // To ask for a format makes no text.
        if (AbstractTextFrame *frame = forChange ? shape->makeTextFrame() : shape->textFrame())
            texts.push_back(frame);
    }
}

std::vector<AbstractTextFrame *> textFramesIn(const QList<AbstractShape *> &shapes, bool forChange)
{
    std::vector<AbstractTextFrame *> texts;
    for (AbstractShape *shape : shapes)
        addTexts(texts, shape, forChange);
    return texts;
}

TextTarget textsIn(const QList<AbstractShape *> &shapes, bool forChange)
{
    std::vector<TextPiece> texts;
    for (AbstractTextFrame *frame : textFramesIn(shapes, forChange))
        texts.push_back(wholeText(frame));
    return TextTarget(std::move(texts));
}

// Stops at the first hit and makes no frames. A plain shape counts if it could take text, even
// while it has none; a graphic content counts only with inner texts.
static bool anyTakesText(AbstractShape *shape)
{
    if (auto *content = dynamic_cast<IShapeContent *>(shape->getGraphicData()))
        return !content->innerTexts().empty();
    if (!shape->isGroupShape())
        return takesText(shape);
    const auto &children = shape->children();
    return std::any_of(children.begin(), children.end(), [](AbstractModel *child) {
        auto *member = dynamic_cast<AbstractShape *>(child);
        return member && anyTakesText(member);
    });
}

bool holdText(const QList<AbstractShape *> &shapes)
{
    return std::any_of(shapes.begin(), shapes.end(), anyTakesText);
}
