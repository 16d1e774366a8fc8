/*
 * Replaces the diagrams of old programs before a save, as SmartArt or as plain shapes.
 * settleOldDiagrams() first collects them from all slides, then asks one question for all, and
 * changes them in a single undo step. Each new SmartArt group is built from what the old one holds
 * and takes its place on the slide; where that fails, the old group stays as shapes.
 */
#include "vyn/application/presentation/saving/old_diagrams.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/edit/grouping.h"
#include "core/runtime/texts.h"
#include "core/smartart/diagram.h"
#include "core/store/trans_guard.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

using namespace drawing;
using namespace drawing::smartart;

namespace {

// Plain groups are searched to any depth. A diagram is taken whole and not entered, and groups
// with SmartArt are passed over. Nothing changes during the walk, so the indexes stay valid.
void findOldDiagrams(GroupShape *group, std::vector<GroupShape *> *found)
{
    for (int i = 0; i < group->childCount(); ++i) {
        auto *inner = dynamic_cast<GroupShape *>(group->childAt(i));
        if (inner && inner->hasDiagram())
            found->push_back(inner);
        else if (inner && !inner->hasSmartArt())
            findOldDiagrams(inner, found);
    }
}

// The old group is removed only after the new one is complete. A diagram without any nodes, or one
// that can't be built, falls back to forgetDiagram().
void makeNew(ShapeTree *tree, GroupShape *old)
{
    const Diagram known(old);
    const AbstractShape *top = old;
    // Climbs to the group that lies directly on the slide, because only its index counts among the
    // tree's children. For a diagram in group B in group A, top is A; for one that is in no group,
    // it is the diagram itself.
    while (top->parentGroup() && top->parentGroup() != tree)
        top = top->parentGroup();
    GroupShape *made = !known.model.root.children.empty() ? tree->_createGroupShape(-1) : nullptr;
    if (!made)
        return old->forgetDiagram();
    // The new group lies directly on the slide, while the old one's place is relative to its
    // parent group, so it is converted to page coordinates.
    const QRectF place = parentToPage(*old).mapRect(placeOf(*old));
    made->setOffset(place.topLeft());
    made->setExtents(place.size());
    if (!Diagram(made, known.model, known.layout, known.colors, known.style).apply()) {
        tree->removeChild(made);
        return old->forgetDiagram();
    }
    // Gives the new group the old stacking position: with top at index 2 and the new one at 7, it
    // moves to 2.
    tree->moveChild(made->getIndex(), top->getIndex());
    // Comes before the removal, while the old group is still in the tree.
    tellHeirs({ old }, { made });
    // Its own parent, which may be a group and not the tree.
    old->getParent()->removeChild(old);
}

}

bool settleOldDiagrams(KVPresentation *presentation)
{
    static const NamedText title { "Qiv" },
        message { "To continue saving as a Qiv Presentation, you must convert all diagrams either to SmartArt graphics or to "
            "shapes.\n\nWhen converting to SmartArt graphics, any cell references previously applied to the diagrams will be "
            "removed. When converting to shapes, any animation previously applied to the diagrams will be removed." },
        renew { "Convert to SmartArt Graphic" },
        release { "Convert to Shapes" },
        leave { "Cancel" };
    std::vector<std::pair<ShapeTree *, GroupShape *>> diagrams;
    ISlides *slides = presentation->coreDocument()->slides();
    int count = 0;
    slides->getCount(&count);
    for (int i = 0; i < count; ++i) {
        VynShapeTree *tree = slides->item(i)->getShapeTree();
        std::vector<GroupShape *> found;
        findOldDiagrams(tree, &found);
        for (GroupShape *diagram : found)
            diagrams.emplace_back(tree, diagram);
    }
    // Without such diagrams nobody is asked, and the save goes on.
    if (diagrams.empty())
        return true;
    // Yes stands for SmartArt, No for shapes.
    const int answer = zMessageBox(dialogParent(), message.text(), title.text(), BoxYesNoCancel | BoxQuestion,
        { renew.text() + QStringLiteral("(&G)"), release.text() + QStringLiteral("(&S)"), leave.text() + QStringLiteral("(&C)") });
    // Any other answer stops the save before a step is opened, so nothing has changed.
    if (answer != AnswerYes && answer != AnswerNo)
        return false;
    // The step bears the name of the chosen button.
    KTransToolGuard step(&presentation->undo(), answer == AnswerYes ? renew : release);
    for (const auto &[tree, diagram] : diagrams)
        answer == AnswerYes ? makeNew(tree, diagram) : diagram->forgetDiagram();
    step.done = 1;
    return true;
}
