/*
 * Gives scripts objects for a diagram, its points and the looks it can take. An object for a
 * diagram or point holds the group shape, and a point also its id; reading builds a Diagram from
 * the group and looks the id up there, so it sees what earlier calls did. Edits run as callbacks
 * inside change, which applies the Diagram only if they return true; text may instead go straight
 * into a point's box. Lists of points are gathered at each call, while lists of looks refer to a
 * catalogue that must outlive them.
 */
#include "vyn/automation/diagrams/smart_art.h"

#include "core/api/enums.h"
#include "core/api/text_frame.h"
#include "core/api/text_range2.h"
#include "core/base/answer.h"
#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/related_objects.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/text/text_editing.h"

using namespace drawing;
using namespace drawing::smartart;
using namespace oldapi;

namespace {

// Depth first, a point before those below it: with A holding A1, and B beside A, the ids are A,
// A1, B if all is set, otherwise A, B.
void addIds(const Item &item, bool all, QStringList &ids)
{
    for (const Item &child : item.children) {
        ids.append(child.id());
        if (all)
            addIds(child, all, ids);
    }
}

}

HRESULT createSmartArt(IKCoreObject *parent, drawing::AbstractShape *shape, IKCoreObject **out)
{
    // The cast gives null for a null shape as well as for one that is no group, so both fail here.
    auto *group = dynamic_cast<drawing::GroupShape *>(shape);
    return group ? makeDiagramObject<KVSmartArt>(out, parent, group) : E_FAIL;
}

// ---- Diagram ----

HRESULT KVSmartArt::look(Member member, vynoldapi::SmartArtLook **result)
{
    if (!group())
        return E_FAIL;
    const Diagram diagram(group());
    // The member pointer picks the layout, colours or style out of the Diagram, so one method
    // serves all three getters.
    const Element &definition = diagram.*member;
    // The member doesn't tell which catalogue it belongs to, so all three are searched for the
    // unique id.
    for (const auto *list : { &layouts(), &colorSets(), &quickStyles() }) {
        if (const CatalogueEntry *entry = findEntry(*list, definition.attribute("uniqueId")))
            return makeDiagramObject<KVSmartArtLook>(result, this, *entry);
    }
    // One that came with a file.
    const Element *title = definition.child("dgm:title");
    // Only what the definition itself tells is filled in. Without a title the name is empty.
    const CatalogueEntry own { definition.attribute("uniqueId"), title ? title->attribute("val") : QString(), {}, {}, {} };
    return makeDiagramObject<KVSmartArtLook>(result, this, own);
}

HRESULT KVSmartArt::setLook(const char *method, Member member, const std::vector<CatalogueEntry> &list, VARIANT value)
{
    // Looked up before change is called, so an unknown look is answered with E_INVALIDARG and the
    // diagram isn't touched.
    const CatalogueEntry *entry = diagramLookOf(list, value);
    return !entry ? E_INVALIDARG : change({ "KSmartArt", method }, [&](Diagram &diagram) {
        diagram.choose(member, entry->definition);
        return true;
    });
}

HRESULT KVSmartArt::get_Layout(vynoldapi::SmartArtLook **result) { return look(&Diagram::layout, result); }
HRESULT KVSmartArt::get_Color(vynoldapi::SmartArtLook **result) { return look(&Diagram::colors, result); }
HRESULT KVSmartArt::get_QuickStyle(vynoldapi::SmartArtLook **result) { return look(&Diagram::style, result); }
HRESULT KVSmartArt::SetLayout(VARIANT layout) { return setLook("SetLayout", &Diagram::layout, layouts(), layout); }
HRESULT KVSmartArt::SetColor(VARIANT colors) { return setLook("SetColor", &Diagram::colors, colorSets(), colors); }
HRESULT KVSmartArt::SetQuickStyle(VARIANT style) { return setLook("SetQuickStyle", &Diagram::style, quickStyles(), style); }

HRESULT KVSmartArt::get_Reverse(ZavTriState *result)
{
    // A missing result is the caller's mistake and gives E_INVALIDARG; a diagram that is gone
    // gives E_FAIL. The other getters with such a check keep the same distinction.
    if (!result || !group())
        return result ? E_FAIL : E_INVALIDARG;
    *result = triState(Diagram(group()).isReversed());
    return S_OK;
}

HRESULT KVSmartArt::put_Reverse(ZavTriState value)
{
    return change(
        { "KSmartArt", "put_Reverse" },
        [=](Diagram &diagram) {
            // The present state goes in as well, so it has to be read from the Diagram being
            // changed.
            diagram.setReversed(wantedState(value, diagram.isReversed()));
            return true;
        },
        value);
}

HRESULT KVSmartArt::get_Nodes(vynoldapi::SmartArtNodes **result)
{
    // The null id stands for the root. With false the list holds only its direct children, with
    // true, as in get_AllNodes, also those further down.
    return group() ? makeDiagramObject<KVSmartArtNodes>(result, GetParent(), group(), QString(), false) : E_FAIL;
}

HRESULT KVSmartArt::get_AllNodes(vynoldapi::SmartArtNodes **result)
{
    return group() ? makeDiagramObject<KVSmartArtNodes>(result, GetParent(), group(), QString(), true) : E_FAIL;
}

HRESULT KVSmartArt::Reset()
{
    return change({ "KSmartArt", "Reset" }, [](Diagram &diagram) {
        diagram.reset();
        return true;
    });
}

// ---- Points ----

void KVSmartArtNode::init(IKCoreObject *parent, drawing::GroupShape *group, const QString &id)
{
    // An id and no pointer to the Item: items belong to a Diagram that lives only as long as one
    // call.
    m_id = id;
    KDiagramObject::init(parent, group);
}

HRESULT KVSmartArtNode::get_Text(BSTR *result)
{
    Diagram diagram(group());
    const Item *item = diagram.isValid() ? diagram.model.find(m_id) : nullptr;
    // The model parts paragraphs with \n, scripts expect \r: "one\ntwo" is handed out as
    // "one\rtwo".
    return item ? answer(result, item->text().replace(QLatin1Char('\n'), QLatin1Char('\r'))) : E_FAIL;
}

HRESULT KVSmartArtNode::put_Text(BSTR value)
{
    // A new layout makes the boxes anew. Written into its box, the text leaves alone what scripts hold of it and the others.
    zbase::tv_stdptr<oldapi::ZavTextFrame2> frame;
    zbase::tv_stdptr<oldapi::ZavTextRange2> text;
    zbase::tv_bstr own, shown;
    // The box is used only if it shows exactly this point's text. If it shows anything else, or
    // there is no box, writing into it would not set this point alone, so the model is changed
    // below. Once the box is chosen, its result is final and the model isn't tried after a
    // failure.
    if (SUCCEEDED(get_TextFrame2(frame.put())) && SUCCEEDED(frame->get_TextRange(text.put())) && SUCCEEDED(text->get_Text(shown.put()))
        && SUCCEEDED(get_Text(own.put())) && own.toQString() == shown.toQString())
        return text->put_Text(zbase::tv_bstr(paragraphsOf(value)).get());
    return change(
        { "KSmartArtNode", "put_Text" },
        [&](Diagram &diagram) {
            Item *item = diagram.model.find(m_id);
            // The reverse of get_Text: paragraphs go into the model with \n between them.
            if (item)
                item->setText(paragraphsOf(value).replace(QLatin1Char('\r'), QLatin1Char('\n')));
            // False if the point has gone meanwhile, which makes the whole call fail.
            return item != nullptr;
        },
        value);
}

HRESULT KVSmartArtNode::get_Level(int32_t *result)
{
    Diagram diagram(group());
    // The point is looked up first, so that one which has been deleted fails and isn't reported as
    // level 0.
    if (!result || !diagram.isValid() || !diagram.model.find(m_id))
        return result ? E_FAIL : E_INVALIDARG;
    *result = 0;
    // The root is counted too: a point of the first level is at 1, one below it at 2.
    for (const Item *above = diagram.model.parent(m_id); above; above = diagram.model.parent(above->id()))
        ++*result;
    return S_OK;
}

HRESULT KVSmartArtNode::get_Nodes(vynoldapi::SmartArtNodes **result)
{
    return group() ? makeDiagramObject<KVSmartArtNodes>(result, GetParent(), group(), m_id, false) : E_FAIL;
}

HRESULT KVSmartArtNode::get_ParentNode(vynoldapi::SmartArtNode **result)
{
    Diagram diagram(group());
    const Item *above = diagram.isValid() ? diagram.model.parent(m_id) : nullptr;
    // The root is no point that scripts may hold, so a point of the first level has no parent and
    // the call fails.
    return above && above != &diagram.model.root ? makeDiagramObject<KVSmartArtNode>(result, GetParent(), group(), above->id()) : E_FAIL;
}

HRESULT KVSmartArtNode::get_Shape(vynoldapi::Shape **result)
{
    const Diagram diagram(group());
    // A point can be in the model and yet have no shape of its own; that fails just like a diagram
    // that is gone.
    drawing::AbstractShape *shape = diagram.isValid() ? diagram.shapeOf(m_id) : nullptr;
    return shape ? createZavShape(GetParent(), shape, result) : E_FAIL;
}

HRESULT KVSmartArtNode::get_Shapes(vynoldapi::ShapeRange **result)
{
    const Diagram diagram(group());
    const QList<AbstractShape *> shapes = diagram.isValid() ? diagram.shapesOf(m_id) : QList<AbstractShape *>();
    return shapes.isEmpty() ? E_FAIL : createShapeRangeObject(GetParent(), rangeOf(shapes).get(), result);
}

HRESULT KVSmartArtNode::get_TextFrame2(oldapi::ZavTextFrame2 **result)
{
    zbase::tv_stdptr<vynoldapi::Shape> shape;
    // Goes through get_Shape, so a point without a shape fails here with the same code. put_Text
    // relies on that to turn to the model.
    const HRESULT hr = get_Shape(shape.put());
    return SUCCEEDED(hr) ? shape->get_TextFrame2(result) : hr;
}

HRESULT KVSmartArtNode::AddNode(VySmartArtNodePosition position, vynoldapi::SmartArtNode **result)
{
    // Filled by the callback and read after change has returned, as the id is all that outlives
    // the Diagram.
    QString made;
    const HRESULT hr = change(
        { "KSmartArtNode", "AddNode" },
        [&](Diagram &diagram) {
            DataModel &model = diagram.model;
            if (!model.find(m_id))
                return false;
            // A position not listed leaves the id null; the callback then returns false and
            // nothing is applied. An assistant is added below too, with a flag.
            made = position == vySmartArtNodeAfter      ? model.addAfter(m_id)
                : position == vySmartArtNodeBefore      ? model.addBefore(m_id)
                : position == vySmartArtNodeAbove       ? model.addAbove(m_id)
                : position == vySmartArtNodeBelow       ? model.addBelow(m_id)
                : position == vySmartArtNodeAssistant   ? model.addBelow(m_id, true)
                                                        : QString();
            return !made.isNull();
        },
        position);
    // The result is optional: a script may add a point without taking the object, and the point
    // stays added.
    return FAILED(hr) || !result ? hr : makeDiagramObject<KVSmartArtNode>(result, GetParent(), group(), made);
}

HRESULT KVSmartArtNode::edit(const char *method, Edit edit)
{
    // The model's edits answer with an id; a null one counts as refused, so the Diagram isn't
    // applied and the script gets a failure.
    return change({ "KSmartArtNode", method }, [&](Diagram &diagram) { return !(diagram.model.*edit)(m_id).isNull(); });
}

HRESULT KVSmartArtNode::Delete() { return edit("Delete", &DataModel::remove); }
HRESULT KVSmartArtNode::Promote() { return edit("Promote", &DataModel::promote); }
HRESULT KVSmartArtNode::Demote() { return edit("Demote", &DataModel::demote); }

HRESULT KVSmartArtNode::ReorderUp()
{
    // The step counts places: -1 moves one forward, 1 in ReorderDown one back. A null id means
    // that it couldn't move.
    return change({ "KSmartArtNode", "ReorderUp" }, [&](Diagram &diagram) { return !diagram.model.move(m_id, -1).isNull(); });
}

HRESULT KVSmartArtNode::ReorderDown()
{
    return change({ "KSmartArtNode", "ReorderDown" }, [&](Diagram &diagram) { return !diagram.model.move(m_id, 1).isNull(); });
}

// ---- Lists of points ----

void KVSmartArtNodes::init(IKCoreObject *parent, drawing::GroupShape *group, const QString &above, bool all)
{
    m_above = above;
    m_all = all;
    KDiagramObject::init(parent, group);
}

QStringList KVSmartArtNodes::ids() const
{
    Diagram diagram(group());
    QStringList ids;
    // Three cases: an invalid diagram gives no ids, a null m_above starts at the root, and
    // otherwise the point is looked up. If that point has been deleted, the list is simply empty.
    const smartart::Item *above = !diagram.isValid() ? nullptr : m_above.isNull() ? &diagram.model.root : diagram.model.find(m_above);
    if (above)
        addIds(*above, m_all, ids);
    return ids;
}

HRESULT KVSmartArtNodes::get_Count(int32_t *result)
{
    // Only a missing diagram fails. If just the point above is gone, the count is 0.
    if (!result || !group())
        return result ? E_FAIL : E_INVALIDARG;
    *result = ids().size();
    return S_OK;
}

HRESULT KVSmartArtNodes::Item(int32_t index, vynoldapi::SmartArtNode **result)
{
    // Outside the list value() gives a null string, and that is how a wrong index is noticed.
    const QString id = ids().value(listPlace(index));
    return id.isNull() ? E_INVALIDARG : makeDiagramObject<KVSmartArtNode>(result, GetParent(), group(), id);
}

HRESULT KVSmartArtNodes::makeItem(int index, IKCoreObject **out)
{
    // The index counts from 0 here and isn't passed through listPlace as in Item.
    return makeDiagramObject<KVSmartArtNode>(out, GetParent(), group(), ids().value(index));
}

HRESULT KVSmartArtNodes::Add(vynoldapi::SmartArtNode **result)
{
    QString made;
    const HRESULT hr = change({ "KSmartArtNodes", "Add" }, [&](Diagram &diagram) {
        // The list of all points has a null m_above as well, so Add on it makes a point of the
        // first level.
        made = diagram.model.addBelow(m_above.isNull() ? diagram.model.root.id() : m_above);
        return !made.isNull();
    });
    return FAILED(hr) || !result ? hr : makeDiagramObject<KVSmartArtNode>(result, GetParent(), group(), made);
}

// ---- Layouts, colours and styles ----

void KVSmartArtLook::init(IKCoreObject *parent, const CatalogueEntry &entry)
{
    // Copied, because look() may pass an entry that lives only until it returns.
    m_entry = entry;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVSmartArtLook::get_Name(BSTR *result) { return answer(result, m_entry.title); }
HRESULT KVSmartArtLook::get_Description(BSTR *result) { return answer(result, m_entry.description); }
HRESULT KVSmartArtLook::get_Category(BSTR *result) { return answer(result, m_entry.category); }
HRESULT KVSmartArtLook::get_Id(BSTR *result) { return answer(result, m_entry.id); }

void KVSmartArtLooks::init(IKCoreObject *parent, const std::vector<CatalogueEntry> &list)
{
    // Only the address is kept: the vector must live longer than this object and can't be a
    // temporary.
    m_list = &list;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVSmartArtLooks::get_Count(int32_t *result)
{
    return result ? (*result = int32_t(m_list->size()), S_OK) : E_INVALIDARG;
}

HRESULT KVSmartArtLooks::Item(VARIANT index, vynoldapi::SmartArtLook **result)
{
    const CatalogueEntry *entry = diagramLookOf(*m_list, index);
    return entry ? makeDiagramObject<KVSmartArtLook>(result, this, *entry) : E_INVALIDARG;
}

HRESULT KVSmartArtLooks::makeItem(int index, IKCoreObject **out)
{
    // Counts from 0 and must lie within the list, as operator[] doesn't check it.
    return makeDiagramObject<KVSmartArtLook>(out, this, (*m_list)[size_t(index)]);
}

// The pointer leads into the list itself and holds only while that list lives unchanged.
const CatalogueEntry *diagramLookOf(const std::vector<CatalogueEntry> &list, const VARIANT &which)
{
    const VariantArg argument(which);
    // Text comes first, so "2" is compared with ids and titles and not taken as a number.
    if (argument.isText()) {
        const QString text = toQString(argument.toBstr());
        for (const CatalogueEntry &entry : list) {
            const Element *title = entry.definition.child("dgm:title"); // as it reads in English
            // Must match exactly, capitals included; the first entry that fits wins.
            if (entry.id == text || entry.title == text || (title && title->attribute("val") == text))
                return &entry;
        }
        return nullptr;
    }
    // Matched by id within this list, so a look from another catalogue is found only if its id is
    // here too.
    if (auto *look = dynamic_cast<KVSmartArtLook *>(argument.toUnknown()))
        return findEntry(list, look->id());
    const int index = argument.toLong();
    // Numbers count from 1: in a list of three, 1 is the first entry, and 0 and 4 give null.
    return index >= 1 && index <= int(list.size()) ? &list[size_t(index) - 1] : nullptr;
}

HRESULT createSmartArtLooks(IKCoreObject *parent, const std::vector<CatalogueEntry> &list, IKCoreObject **out)
{
    return makeDiagramObject<KVSmartArtLooks>(out, parent, list);
}
