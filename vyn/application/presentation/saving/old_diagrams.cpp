#include "vyn/application/presentation/saving/old_diagrams.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/runtime/texts.h"
#include "core/smartart/catalogue.h"
#include "core/smartart/diagram.h"
#include "core/store/trans_guard.h"
#include "core/text/text_target.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QHash>

#include <algorithm>

using namespace drawing;
using namespace drawing::smartart;

namespace {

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

/// Its texts; connectors lead from each box to those below it.
class Outline {
public:
    explicit Outline(const GroupShape *diagram)
    {
        for (int i = 0; i < diagram->childCount(); ++i) {
            AbstractShape *shape = diagram->childAt(i);
            if (shape->isConnector())
                connect(diagram->find(shape->startConnection().shapeId), diagram->find(shape->endConnection().shapeId));
            else if (AbstractTextFrame *text = shape->textFrame(); text && text->hasText())
                m_boxes.push_back(shape);
        }
        const auto place = [](const AbstractShape *shape) { return std::pair(shape->offset().y(), shape->offset().x()); };
        std::stable_sort(m_boxes.begin(), m_boxes.end(), [&](auto *a, auto *b) { return place(a) < place(b); });
        add(nullptr, 0);
    }
    std::vector<OutlineLine> lines;

private:
    void connect(AbstractShape *a, AbstractShape *b)
    {
        if (a && b && a->offset().y() != b->offset().y())
            a->offset().y() < b->offset().y() ? m_above.insert(b, a) : m_above.insert(a, b);
    }
    void add(const AbstractShape *above, int level)
    {
        for (AbstractShape *box : m_boxes) {
            const AbstractShape *own = m_above.value(box);
            if ((std::find(m_boxes.begin(), m_boxes.end(), own) == m_boxes.end() ? nullptr : own) != above)
                continue;
            lines.push_back({ level, wholeText(box->textFrame()).text().simplified(), QString() });
            add(box, level + 1);
        }
    }

    std::vector<AbstractShape *> m_boxes;
    QHash<const AbstractShape *, const AbstractShape *> m_above;
};

void makeNew(ShapeTree *tree, GroupShape *old)
{
    const CatalogueEntry *layout = findEntry(layouts(), QStringLiteral("urn:vyn:diagram:organisation"));
    DataModel points;
    points.setOutline(Outline(old).lines);
    const AbstractShape *top = old;
    while (top->parentGroup() && top->parentGroup() != tree)
        top = top->parentGroup();
    GroupShape *made = layout && !points.root.children.empty() ? tree->_createGroupShape(-1) : nullptr;
    if (!made)
        return old->forgetDiagram();
    const QRectF place = parentToPage(*old).mapRect(placeOf(*old));
    made->setOffset(place.topLeft());
    made->setExtents(place.size());
    if (!Diagram(made, points, layout->definition, colorSets().front().definition, quickStyles().front().definition).apply()) {
        tree->removeChild(made);
        return old->forgetDiagram();
    }
    tree->moveChild(made->getIndex(), top->getIndex());
    old->getParent()->removeChild(old);
}

}

bool settleOldDiagrams(KVPresentation *presentation)
{
    static const NamedText title { "vyn_vyncore", "Qiv", "VY_CONVERTDIAGRAMTITLE" },
        message { "vyn_vyncore",
            "To continue saving as a Qiv Presentation, you must convert all diagrams either to SmartArt graphics or to "
            "shapes.\n\nWhen converting to SmartArt graphics, any cell references previously applied to the diagrams will be "
            "removed. When converting to shapes, any animation previously applied to the diagrams will be removed.",
            "VY_CONVERTDIAGRAMCONTENT" },
        renew { "vyn_vyncore", "Convert to SmartArt Graphic", "VY_CONVERTDIAGRAMBUTTONTIP1" },
        release { "vyn_vyncore", "Convert to Shapes", "VY_CONVERTDIAGRAMBUTTONTIP2" },
        leave { "vyn_vyncore", "Cancel", "VY_CONVERTDIAGRAMBUTTONTIP3" };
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
    if (diagrams.empty())
        return true;
    const int answer = zMessageBox(dialogParent(), message.text(), title.text(), BoxYesNoCancel | BoxQuestion,
        { renew.text() + QStringLiteral("(&G)"), release.text() + QStringLiteral("(&S)"), leave.text() + QStringLiteral("(&C)") });
    if (answer != AnswerYes && answer != AnswerNo)
        return false;
    KTransToolGuard step(&presentation->undo(), answer == AnswerYes ? renew : release);
    for (const auto &[tree, diagram] : diagrams)
        answer == AnswerYes ? makeNew(tree, diagram) : diagram->forgetDiagram();
    step.done = 1;
    return true;
}
