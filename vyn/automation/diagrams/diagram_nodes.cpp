/*
 * Gives older scripts their view of a diagram: the diagram itself, its nodes and their lists of
 * children. The objects keep a group and the id of a point, not a pointer into the tree, and look
 * the point up again in a Diagram built from the group when they are used. Edits to the tree run
 * as callbacks inside change(), which return false to refuse. Texts take another path, through a
 * NodeText on the box that shows the point. A null id stands for the root, whose children are the
 * first level.
 */
#include "vyn/automation/diagrams/diagram_nodes.h"

#include "core/api/enums.h"
#include "core/base/list_place.h"
#include "core/base/variant.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/diagrams/node_text.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"

#include <iterator>

using namespace drawing;
using namespace drawing::smartart;
using namespace oldapi;

namespace {

constexpr int NoType = -2, NoStyle = 0xFFFF;

/// Scripts count cycles before hubs; it works both ways.
int swapped(int type)
{
    return type == HubAndSpokes ? ArrowCycle : type == ArrowCycle ? HubAndSpokes : type;
}

// Searches the whole subtree but leaves out the item itself. The edits below use it to refuse
// moves that would put a node inside its own branch.
bool isBelow(const Item &item, const QString &id)
{
    return std::any_of(
        item.children.begin(), item.children.end(), [&](const Item &child) { return child.id() == id || isBelow(child, id); });
}

/// Out of the tree, with all below it.
Item take(DataModel &model, const QString &id)
{
    // The list is dereferenced without a check, so the id must be one that has siblings in the
    // model.
    int index = 0;
    std::vector<Item> *list = model.siblings(id, &index);
    Item item = std::move((*list)[size_t(index)]);
    list->erase(list->begin() + index);
    return item;
}

// Looks the target up when it runs, so an item that is being moved must already be out of the
// tree. Moving A behind C in A, B, C: without A, C has index 1, the place is 2 and the result is
// B, C, A. Positions other than the three named ones count as behind the target.
void insert(DataModel &model, Item item, const QString &target, ZavRelativeNodePosition position)
{
    int index = 0;
    std::vector<Item> *list = model.siblings(target, &index);
    const int place = position == zavBeforeFirstSibling ? 0
        : position == zavAfterLastSibling               ? int(list->size())
        : position == zavBeforeNode                     ? index
                                                        : index + 1;
    list->insert(list->begin() + place, std::move(item));
}

}

// ---- Diagram ----

HRESULT KVynDiagram::get_Nodes(IKCoreObject **result)
{
    // The null id asks for the first level.
    return group() ? makeDiagramObject<KVynDiagramNodeChildren>(result, GetParent(), group(), QString()) : E_FAIL;
}

HRESULT KVynDiagram::get_Type(int32_t *result)
{
    if (!result || !group())
        return result ? E_FAIL : E_INVALIDARG;
    // A layout that matches no old kind is no error: the script gets -2 with S_OK.
    const DiagramKind kind = kindOfLayout(Diagram(group()).layout.attribute("uniqueId"));
    *result = kind ? swapped(kind) : NoType;
    return S_OK;
}

static HRESULT alwaysOn(ZavTriState *result)
{
    return result ? *result = zavTrue, S_OK : E_INVALIDARG;
}
static HRESULT staysOn(ZavTriState value)
{
    // Turning it off is refused; other values succeed without changing anything, in keeping with
    // the getters, which report zavTrue.
    return value == zavFalse ? E_NOTIMPL : S_OK;
}
HRESULT KVynDiagram::get_AutoLayout(ZavTriState *result) { return alwaysOn(result); }
HRESULT KVynDiagram::put_AutoLayout(ZavTriState value) { return staysOn(value); }
HRESULT KVynDiagram::get_AutoFormat(ZavTriState *result) { return alwaysOn(result); }
HRESULT KVynDiagram::put_AutoFormat(ZavTriState value) { return staysOn(value); }

/// Organisation charts have no order that could be turned round, and of other kinds nobody knew then.
static bool hasOrder(KVynDiagram *diagram)
{
    int32_t type = NoType;
    return SUCCEEDED(diagram->get_Type(&type)) && type != NoType && type != OrganisationChart;
}

HRESULT KVynDiagram::get_Reverse(ZavTriState *result)
{
    if (!result)
        return E_INVALIDARG;
    if (!hasOrder(this))
        return E_FAIL;
    *result = triState(Diagram(group()).isReversed());
    return S_OK;
}

HRESULT KVynDiagram::put_Reverse(ZavTriState value)
{
    // The order is checked before change() is entered, so organisation charts and unknown kinds
    // fail without an edit being started.
    return !hasOrder(this) ? E_FAIL : change({ "KDiagram", "put_Reverse" }, [=](Diagram &diagram) {
        diagram.setReversed(wantedState(value, diagram.isReversed()));
        return true;
    }, value);
}

HRESULT KVynDiagram::Convert(int32_t type)
{
    // Numbers outside the old range turn into an organisation chart instead of failing. The swap
    // is the same one that get_Type applies, so a kind set here reads back with the same number.
    const bool isKnown = type >= OrganisationChart && type <= LastOldKind;
    const CatalogueEntry *entry = findEntry(layouts(), layoutOfKind(isKnown ? DiagramKind(swapped(type)) : OrganisationChart));
    return !entry ? E_FAIL : change({ "KDiagram", "Convert" }, [&](Diagram &diagram) {
        diagram.layout = entry->definition;
        return true;
    });
}

HRESULT KVynDiagram::get_StyleIndex(int32_t *result)
{
    if (!result || !group())
        return result ? E_FAIL : E_INVALIDARG;
    // A negative look means that none of the old styles applies, which scripts see as 0xFFFF.
    const int look = Diagram(group()).oldLook();
    *result = look < 0 ? NoStyle : look;
    return S_OK;
}

HRESULT KVynDiagram::put_StyleIndex(int32_t value)
{
    return change({ "KDiagram", "put_StyleIndex" }, [=](Diagram &diagram) { return diagram.setOldLook(value); }, value);
}

HRESULT KVynDiagram::RunFirstDiagramAction()
{
    // The callback edits nothing and reports success, so whatever happens here is the work of
    // change() itself.
    return change({ "KDiagram", "RunFirstDiagramAction" }, [](Diagram &) { return true; });
}

HRESULT KVynDiagram::RunSecondDiagramAction()
{
    return change({ "KDiagram", "RunSecondDiagramAction" }, [](Diagram &diagram) { return diagram.reset(), true; });
}

// How the shapes of a group are sorted: Lines are those whose point has no item in the model,
// Assistants and Boxes those that have one, told apart by isAssistant().
enum NodeSet { Assistants, Lines, Boxes };

static QList<AbstractShape *> shapesIn(GroupShape *group, NodeSet set)
{
    QList<AbstractShape *> shapes;
    Diagram diagram(group);
    for (int i = 0; diagram.isValid() && i < group->childCount(); ++i) {
        AbstractShape *shape = group->childAt(i);
        const Item *item = diagram.model.find(diagram.pointOf(shape));
        const NodeSet own = !item ? Lines : item->isAssistant() ? Assistants : Boxes;
        // Asking for Boxes brings the assistants too, but asking for Assistants leaves ordinary
        // boxes out. The shape that stands for the root is in no set. An invalid diagram never
        // enters the loop and gives an empty list.
        if (item != &diagram.model.root && (own == set || (set == Boxes && own == Assistants)))
            shapes.append(shape);
    }
    return shapes;
}

static HRESULT hasShapes(GroupShape *group, NodeSet set, int32_t *result)
{
    // A missing group counts as having no shapes and still succeeds; a null result is the one
    // error.
    return result ? *result = group && !shapesIn(group, set).isEmpty(), S_OK : E_INVALIDARG;
}

/// An empty set leaves the selection alone, and so does a page that nobody sees.
static HRESULT selectSet(GroupShape *group, std::initializer_list<NodeSet> sets)
{
    // The sets are gathered first and selected in a single call. Boxes and Lines can be joined
    // without duplicates, since a shape is sorted as one or the other. Finding nothing still
    // returns S_OK as long as there is a group.
    QList<AbstractShape *> shapes;
    for (const NodeSet set : sets)
        shapes += group ? shapesIn(group, set) : QList<AbstractShape *>();
    if (!shapes.isEmpty())
        selectShapes(shapes, true);
    return group ? S_OK : E_FAIL;
}

HRESULT KVynDiagram::HasFirstNodeSet(int32_t *result) { return hasShapes(group(), Assistants, result); }
HRESULT KVynDiagram::HasSecondNodeSet(int32_t *result) { return hasShapes(group(), Lines, result); }
HRESULT KVynDiagram::SelectFirstNodeSet() { return selectSet(group(), { Assistants }); }
HRESULT KVynDiagram::SelectSecondNodeSet() { return selectSet(group(), { Lines }); }
HRESULT KVynDiagram::SelectThirdNodeSet() { return selectSet(group(), { Boxes, Lines }); }

HRESULT KVynDiagram::FitNodeText()
{
    // SmartArt just drops its stored text sizes. The rest of the method is for other groups, where
    // the boxes are measured and scaled one by one.
    if (group() && group()->hasSmartArt())
        return change({ "KDiagram", "FitNodeText" }, [](Diagram &diagram) { return diagram.forgetTextSizes(), true; });
    return apiCall(this, group() ? documentOf(group()) : nullptr, { "KDiagram", "FitNodeText" }, [&] {
        std::vector<NodeText> texts;
        float common = 0;
        for (AbstractShape *shape : shapesIn(group(), Boxes)) {
            const NodeText text(shape);
            if (text.isEmpty())
                continue;
            // All boxes shrink or grow by the smallest ratio, so their proportions stay. Fonts of
            // 24 and 20 that would fit at 18 and 20 give 0.75 and 1, and both texts are scaled by
            // 0.75. That is why measuring is finished before the first text is changed. Boxes
            // without text have no say in it.
            const float ratio = float(text.fittingFontSize()) / float(text.fontSize());
            common = texts.empty() ? ratio : std::min(common, ratio);
            texts.push_back(text);
        }
        for (NodeText &text : texts) {
            // So that letters can grow again when there is room.
            const QSize size = text.originSize();
            const int fontSize = text.originFontSize();
            // The origin values are read before scaling and written back after it, so they keep
            // describing the text as it was before the fit. A failure ends the loop at once, with
            // the texts before it already scaled.
            if (const HRESULT hr = text.scale(common); FAILED(hr))
                return hr;
            text.setOriginSize(size);
            text.setOriginFontSize(fontSize);
        }
        return HRESULT(S_OK);
    });
}

// ---- Nodes ----

void KVynDiagramNode::init(IKCoreObject *parent, drawing::GroupShape *group, const QString &id)
{
    m_id = id;
    KDiagramObject::init(parent, group);
}

// The common gate for edits that involve two nodes. The cast turns away null and foreign objects,
// and the node itself or one of another group is E_INVALIDARG as well. Both ids are then looked up
// in the current model, because either point may have gone since its object was made. The
// callbacks rely on this when they dereference find() for the two ids.
template <class Change>
HRESULT KVynDiagramNode::with(const char *method, Node *other, Change &&change)
{
    const auto *node = dynamic_cast<KVynDiagramNode *>(other);
    if (!node || node->group() != group() || node->id() == m_id)
        return E_INVALIDARG;
    return this->change({ "KDiagramNode", method }, [&](Diagram &diagram) {
        DataModel &model = diagram.model;
        return model.find(m_id) && model.find(node->id()) && change(model, node->id());
    });
}

HRESULT KVynDiagramNode::_AddNode(ZavRelativeNodePosition position, ZavDiagramNodeType type, Node **result)
{
    // The item is made outside the callback so that its id is still known afterwards, when the
    // object for the script is built from it. A null result is allowed: the node is added all the
    // same.
    Item item = Item::create();
    item.setAssistant(type == zavDiagramAssistant);
    const QString id = item.id();
    const HRESULT hr = change({ "KDiagramNode", "AddNode" }, [&](Diagram &diagram) {
        if (!diagram.model.siblings(m_id))
            return false;
        insert(diagram.model, item, m_id, position);
        return true;
    }, position, type);
    return FAILED(hr) || !result ? hr : makeDiagramObject<KVynDiagramNode>(result, GetParent(), group(), id);
}

HRESULT KVynDiagramNode::Delete()
{
    return change({ "KDiagramNode", "Delete" }, [&](Diagram &diagram) { return !diagram.model.remove(m_id).isNull(); });
}

HRESULT KVynDiagramNode::_MoveNode(Node *target, ZavRelativeNodePosition position)
{
    // Before or behind itself: one place on.
    const auto *own = dynamic_cast<KVynDiagramNode *>(target);
    // This case must come before with(), which rejects a node paired with itself. Other positions
    // relative to itself therefore end in E_INVALIDARG.
    if (own && own->group() == group() && own->id() == m_id && (position == zavBeforeNode || position == zavAfterNode)) {
        const int step = position == zavBeforeNode ? -1 : 1;
        return change({ "KDiagramNode", "MoveNode" }, [=](Diagram &diagram) { return !diagram.model.move(m_id, step).isNull(); });
    }
    return with("MoveNode", target, [&](DataModel &model, const QString &other) {
        // If the target lay below this node, take() would carry it off too, and insert() would no
        // longer find it.
        if (isBelow(*model.find(m_id), other))
            return false;
        // take() is an argument and so finishes before insert() looks for the target, whose index
        // then already allows for the gap.
        insert(model, take(model, m_id), other, position);
        return true;
    });
}

HRESULT KVynDiagramNode::_ReplaceNode(Node *target)
{
    return with("ReplaceNode", target, [&](DataModel &model, const QString &other) {
        // Neither may lie below the other: taking one out would remove both.
        if (isBelow(*model.find(m_id), other) || isBelow(*model.find(other), m_id))
            return false;
        // The target goes last, because its position tells where this node belongs. It takes
        // everything below it along, while this node brings its own children.
        insert(model, take(model, m_id), other, zavBeforeNode);
        take(model, other);
        return true;
    });
}

HRESULT KVynDiagramNode::_SwapNode(Node *target, BOOL swapChildren)
{
    return with("SwapNode", target, [&](DataModel &model, const QString &other) {
        Item *own = model.find(m_id), *its = model.find(other);
        // Exchanging points leaves the shape of the tree alone, so it also works when one node
        // lies below the other.
        if (!swapChildren) {
            std::swap(own->point, its->point);
            return true;
        }
        // Whole branches change places from here on, which cannot be done when one contains the
        // other.
        if (isBelow(*own, other) || isBelow(*its, m_id))
            return false;
        std::swap(*own, *its);
        return true;
    });
}

HRESULT KVynDiagramNode::_TransferChildren(Node *receiver)
{
    return with("TransferChildren", receiver, [&](DataModel &model, const QString &other) {
        // A receiver below this node would be among the children just moved out, and the later
        // find() would miss it.
        if (isBelow(*model.find(m_id), other))
            return false;
        std::vector<Item> children = std::move(model.find(m_id)->children);
        model.find(m_id)->children.clear();
        Item *to = model.find(other);
        // The children keep their order and go behind those that the receiver already has.
        std::move(children.begin(), children.end(), std::back_inserter(to->children));
        return true;
    });
}

HRESULT KVynDiagramNode::beside(int step, Node **result)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    Diagram diagram(group());
    int index = 0;
    const std::vector<Item> *list = diagram.isValid() ? diagram.model.siblings(m_id, &index) : nullptr;
    // There is no wrapping round: before the first sibling next is -1, behind the last it equals
    // the size, and both give E_FAIL with a null result.
    const int next = index + step;
    return list && next >= 0 && next < int(list->size()) ? makeDiagramObject<KVynDiagramNode>(result, GetParent(), group(), (*list)[size_t(next)].id()) : E_FAIL;
}

HRESULT KVynDiagramNode::_AboveNode(Node **result)
{
    Diagram diagram(group());
    const Item *above = diagram.isValid() ? diagram.model.parent(m_id) : nullptr;
    // The root is not offered as a node here, so the first level has nothing above it and gets
    // E_FAIL.
    return above && above != &diagram.model.root ? makeDiagramObject<KVynDiagramNode>(result, GetParent(), group(), above->id()) : E_FAIL;
}

HRESULT KVynDiagramNode::_UnderNode(Node **result)
{
    Diagram diagram(group());
    const Item *own = diagram.isValid() ? diagram.model.find(m_id) : nullptr;
    return own && !own->children.empty() ? makeDiagramObject<KVynDiagramNode>(result, GetParent(), group(), own->children.front().id()) : E_FAIL;
}

HRESULT KVynDiagramNode::_MoveToSubNode(Node *target)
{
    return with("MoveToSubNode", target, [&](DataModel &model, const QString &other) {
        if (isBelow(*model.find(m_id), other))
            return false;
        // The receiver is looked up after the node is out: erasing shifts the later siblings in
        // their vector, and a pointer taken earlier could end up at the wrong item.
        Item item = take(model, m_id);
        model.find(other)->children.push_back(std::move(item));
        return true;
    });
}

HRESULT KVynDiagramNode::get__Children(_ZavDiagramNodeChildren **result)
{
    return group() ? makeDiagramObject<KVynDiagramNodeChildren>(result, GetParent(), group(), m_id) : E_FAIL;
}

// A null id, the node of the whole diagram, is shown by the group itself. Null comes back when the
// group holds no valid diagram.
AbstractShape *KVynDiagramNode::shape() const
{
    const Diagram diagram(group());
    return !diagram.isValid() ? nullptr : m_id.isNull() ? group() : diagram.shapeOf(m_id);
}

HRESULT KVynDiagramNode::get__Shape(ZavShape **result)
{
    // The out pointer is written on failure too, as null, so a script is not left with an old
    // value.
    AbstractShape *shape = this->shape();
    vynoldapi::Shape *object = nullptr;
    const HRESULT hr = result && shape ? createZavShape(GetParent(), shape, &object) : E_FAIL;
    if (result)
        *result = object;
    return hr;
}

HRESULT KVynDiagramNode::get__Diagram(_ZavDiagram **result)
{
    return group() ? makeDiagramObject<KVynDiagram>(result, GetParent(), group()) : E_FAIL;
}

/// By their numbers for scripts, from 1.
constexpr const char *kBranches[] = { "std", "hang", "l", "r" };

HRESULT KVynDiagramNode::get_Layout(ZavOrgChartLayoutType *result)
{
    const Diagram diagram(group());
    if (!result || !diagram.isValid())
        return result ? E_FAIL : E_INVALIDARG;
    const QString branch = diagram.branch(m_id);
    const auto found = std::find(std::begin(kBranches), std::end(kBranches), branch);
    *result = found == std::end(kBranches) ? zavOrgChartLayoutMixed : ZavOrgChartLayoutType(found - kBranches + 1);
    return S_OK;
}

HRESULT KVynDiagramNode::put_Layout(ZavOrgChartLayoutType value)
{
    // Values outside the known range fall back to the first entry, "std"; 3 picks "l". The null id
    // is refused, since the root is no node with a branch of its own.
    const bool isKnown = value >= zavOrgChartLayoutStandard && value <= zavOrgChartLayoutRightHanging;
    return change({ "KDiagramNode", "put_Layout" },
        [=](Diagram &diagram) { return !m_id.isNull() && diagram.setBranch(m_id, QLatin1String(kBranches[isKnown ? value - 1 : 0])); }, value);
}

// ---- Their texts ----

template <class Read>
HRESULT KVynDiagramNode::readText(int32_t *result, bool isKept, Read &&read)
{
    // With isKept, a group that is not an old diagram gives no box at all, and the call ends in
    // E_FAIL just as for a box without a text frame. The callback can thus count on a box that has
    // one.
    AbstractShape *box = group() && (!isKept || group()->hasDiagram()) ? shape() : nullptr;
    if (!result || !box || !box->textFrame())
        return E_FAIL;
    read(NodeText(box));
    return S_OK;
}

template <class Change, class... Arguments>
HRESULT KVynDiagramNode::changeText(const char *method, bool isKept, Change &&change, const Arguments &...arguments)
{
    // The same conditions as in readText, tested before the call is opened. The callback's own
    // HRESULT becomes the outcome of that call.
    AbstractShape *box = group() && (!isKept || group()->hasDiagram()) ? shape() : nullptr;
    if (!box || !box->textFrame())
        return E_FAIL;
    return apiCall(this, documentOf(box), { "KDiagramNode", method }, [&] {
        NodeText text(box);
        return change(text);
    }, arguments...);
}

HRESULT KVynDiagramNode::HasNodeText(int32_t *result)
{
    return result ? *result = !NodeText(shape()).isEmpty(), S_OK : E_INVALIDARG;
}

HRESULT KVynDiagramNode::GetFontSize(int32_t *result)
{
    return readText(result, false, [&](const NodeText &text) { *result = text.fontSize(); });
}
HRESULT KVynDiagramNode::SetFontSize(int32_t size)
{
    return changeText("SetFontSize", false, [=](NodeText &text) { return text.setFontSize(size); }, size);
}

HRESULT KVynDiagramNode::GetOriginSize(int32_t *width, int32_t *height)
{
    // Passing null when either pointer is missing makes readText refuse before the callback writes
    // to both.
    return readText(width && height ? width : nullptr, true, [&](const NodeText &text) {
        *width = text.originSize().width();
        *height = text.originSize().height();
    });
}
HRESULT KVynDiagramNode::SetOriginSize(int32_t width, int32_t height)
{
    return changeText("SetOriginSize", true, [=](NodeText &text) { return text.setOriginSize({ width, height }); }, width, height);
}

HRESULT KVynDiagramNode::GetOriginFontSize(int32_t *result)
{
    return readText(result, true, [&](const NodeText &text) { *result = text.originFontSize(); });
}
HRESULT KVynDiagramNode::SetOriginFontSize(int32_t size)
{
    return changeText("SetOriginFontSize", true, [=](NodeText &text) { return text.setOriginFontSize(size); }, size);
}

HRESULT KVynDiagramNode::GetTextHintEnable(int32_t *result)
{
    return readText(result, true, [&](const NodeText &text) { *result = text.hasHint(); });
}
HRESULT KVynDiagramNode::SetTextHintEnable(int32_t flag)
{
    return changeText("SetTextHintEnable", true, [=](NodeText &text) { return text.setHint(flag); }, flag);
}

// ---- Children ----

void KVynDiagramNodeChildren::init(IKCoreObject *parent, drawing::GroupShape *group, const QString &above)
{
    m_above = above;
    KDiagramObject::init(parent, group);
}

QStringList KVynDiagramNodeChildren::ids() const
{
    // The list is read from the model at the time of the call, so counting and indexing follow
    // edits made in between. A parent that has gone gives an empty list, and so does an invalid
    // diagram.
    Diagram diagram(group());
    QStringList ids;
    const Item *above = !diagram.isValid() ? nullptr : m_above.isNull() ? &diagram.model.root : diagram.model.find(m_above);
    if (!above)
        return ids;
    for (const Item &child : above->children)
        ids.append(child.id());
    return ids;
}

HRESULT KVynDiagramNodeChildren::get_Count(int32_t *result)
{
    // A missing group is a failure, whereas a parent that no longer exists counts as 0 children.
    if (!result || !group())
        return result ? E_FAIL : E_INVALIDARG;
    *result = ids().size();
    return S_OK;
}

HRESULT KVynDiagramNodeChildren::_Item(VARIANT index, Node **result)
{
    // Scripts count from 1. A number outside the list yields a null string from value(), which
    // becomes E_FAIL here.
    const QString id = ids().value(listPlace(VariantArg(index).toLong()));
    return id.isNull() ? E_FAIL : makeDiagramObject<KVynDiagramNode>(result, GetParent(), group(), id);
}

HRESULT KVynDiagramNodeChildren::makeItem(int index, IKCoreObject **out)
{
    return makeDiagramObject<KVynDiagramNode>(out, GetParent(), group(), ids().value(index));
}

HRESULT KVynDiagramNodeChildren::_AddNode(VARIANT index, ZavDiagramNodeType type, Node **result)
{
    Item item = Item::create();
    item.setAssistant(type == zavDiagramAssistant);
    const QString id = item.id();
    const VariantArg place(index);
    const HRESULT hr = change({ "KDiagramNodeChildren", "AddNode" }, [&](Diagram &diagram) {
        Item *above = m_above.isNull() ? &diagram.model.root : diagram.model.find(m_above);
        // Without an index the place is count, behind the others. With 3 children the script may
        // name 1 to 4, where 4 also appends; 5 gives place 4 and is refused.
        const int count = above ? int(above->children.size()) : 0, at = place.isMissing() ? count : listPlace(place.toLong());
        if (!above || at < 0 || at > count)
            return false;
        above->children.insert(above->children.begin() + at, item);
        return true;
    });
    return FAILED(hr) || !result ? hr : makeDiagramObject<KVynDiagramNode>(result, GetParent(), group(), id);
}

HRESULT KVynDiagramNodeChildren::get__FirstChild(Node **result)
{
    return _Item(KVariant(1), result);
}

HRESULT KVynDiagramNodeChildren::get__LastChild(Node **result)
{
    // For an empty list the count is 0, which finds no id, so the call fails like an index out of
    // range.
    return _Item(KVariant(int32_t(ids().size())), result);
}

HRESULT KVynDiagramNodeChildren::SelectAll()
{
    const Diagram diagram(group());
    QList<AbstractShape *> shapes;
    // Children without a shape are passed over; the call fails only when none has one.
    for (const QString &id : ids()) {
        if (AbstractShape *shape = diagram.shapeOf(id))
            shapes.append(shape);
    }
    return shapes.isEmpty() ? E_FAIL : selectShapes(shapes, false);
}

// ---- New ones ----

HRESULT createDiagram(IKCoreObject *parent, AbstractShape *shape, _ZavDiagram **out)
{
    // The flags alone don't suffice: the shape must also really be a group, as the object works on
    // its children.
    auto *group = shape && (shape->hasSmartArt() || shape->hasDiagram()) ? dynamic_cast<GroupShape *>(shape) : nullptr;
    return group ? makeDiagramObject<KVynDiagram>(out, parent, group) : E_FAIL;
}

HRESULT createDiagramNode(IKCoreObject *parent, AbstractShape *shape, _ZavDiagramNode **out)
{
    GroupShape *own = dynamic_cast<GroupShape *>(shape), *above = shape ? shape->parentGroup() : nullptr;
    // The shape itself is tried first, then its parent, then a diagram found around it. The first
    // choice makes a script that holds the diagram's own shape start at the root.
    GroupShape *group = own && own->hasDiagram() ? own : above && above->hasDiagram() ? above : shape ? diagramAround(shape) : nullptr;
    // Scripts begin with the node of the whole diagram, which holds those of the first level.
    const QString id = group && group != shape ? Diagram(group).pointOf(shape) : QString();
    // A null id is valid for the group alone. For another shape it means that no point is shown,
    // and letting it through would pass that shape off as the root.
    if (!group || (id.isNull() && group != shape))
        return E_FAIL;
    // Boxes are made anew with each layout: what hangs on the diagram's own object outlives them.
    zbase::tv_stdptr<vynoldapi::Shape> diagram;
    if (group != shape && parent && FAILED(createZavShape(parent->GetParent(), group, diagram.put())))
        return E_FAIL;
    // Where the shape is the group, or no parent was given, no extra object is made and the parent
    // is used as it came.
    return makeDiagramObject<KVynDiagramNode>(out, diagram ? diagram.get() : parent, group, id);
}
