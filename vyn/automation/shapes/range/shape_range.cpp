/*
 * Carries out what scripts and the program ask of several shapes at once. Numbered access reads
 * allShapes(), other questions mostly shapes(), and changes go through changeAll, which hands the
 * whole list to one function, so that aligning, grouping and merging see the shapes together.
 * Copies to another page travel as clipboard data: CreateDataObject packs the shapes and copyOnto
 * pastes them into the target's tree. Two templates serve the questions: commonOf for a value that
 * all shapes share, any() for a trait that at least one leaf has.
 */
#include "vyn/automation/shapes/range/shape_range.h"

#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/grouping.h"
#include "core/edit/merge_shapes.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/document_rights.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/shape.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_lookup.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/shapes/shape_type.h"
#include "vyn/model/slides/slide_base.h"

#include <QMimeData>

using namespace drawing;
using namespace oldapi;

// The first reference, the one from create(), passes to the caller, so there is no AddRef here and
// the caller has to release the object.
HRESULT createShapeRangeObject(IKCoreObject *parent, IKShapeRange *range, vynoldapi::ShapeRange **out)
{
    if (!out || !range)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVynShapeRange>::create();
    object->init(parent, range);
    *out = object;
    return S_OK;
}

// ---- Items ----

ShapeList KVynShapeRange::allShapes() const
{
    // Reads the same stored range that get_Count counts, so the numbers 1 to Count and the
    // positions in this list belong together. Filtering here would shift the numbers that Item
    // accepts.
    ShapeList all;
    LONG count = 0;
    range()->GetShapeCount(&count);
    for (LONG i = 0; i < count; ++i) {
        zbase::tv_stdptr<IKShape> shape;
        range()->GetShapeByIndex(i, shape.put());
        all.append(shapeOf(shape.get()));
    }
    return all;
}

HRESULT KVynShapeRange::get_Count(int32_t *result)
{
    LONG count = 0;
    if (!result)
        return E_INVALIDARG;
    // The count starts at 0 and is written even if the range reports a failure, so the caller
    // doesn't read an old value.
    const HRESULT hr = range()->GetShapeCount(&count);
    *result = int32_t(count);
    return hr;
}

HRESULT KVynShapeRange::Item(VARIANT index, vynoldapi::Shape **result)
{
    // Looks in allShapes() and not in shapes(), to agree with get_Count. The new object gets the
    // range's parent, so it doesn't depend on this range object.
    AbstractShape *shape = findShape(allShapes(), index);
    const HRESULT hr = result && shape ? createZavShape(GetParent(), shape, result) : E_INVALIDARG;
    // Only after success does *result hold an object that can be reported.
    if (SUCCEEDED(hr))
        tellItemFetched(*result, this, u"_Item");
    return hr;
}

// Counts from 0, while Item counts from 1: index 0 asks for item 1.
HRESULT KVynShapeRange::makeItem(int index, IKCoreObject **out)
{
    vynoldapi::Shape *shape = nullptr;
    const HRESULT hr = Item(KVariant(index + 1), &shape);
    *out = shape;
    return hr;
}

HRESULT KVynShapeRange::get_OriginalName(BSTR *result)
{
    const AbstractShape *shape = single();
    if (!result || !shape)
        return E_INVALIDARG;
    *result = bstrFrom(shape->getOriginalName());
    return S_OK;
}

// ---- All shapes together ----

HRESULT KVynShapeRange::get_ShapeStyle(int32_t *result)
{
    // A missing result pointer is the caller's mistake and gives E_INVALIDARG; a range without
    // shapes gives E_FAIL. Several methods here keep this distinction.
    const ShapeList all = shapes();
    if (!result || all.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = shapeStyleOf(all);
    return S_OK;
}

HRESULT KVynShapeRange::put_ShapeStyle(int32_t value)
{
    return changeAll("put_ShapeStyle", [=](const ShapeList &all) { return setShapeStyle(all, value); }, value);
}

HRESULT KVynShapeRange::Align(ZavAlignCmd command, ZavTriState relativeToPage)
{
    // Where a shape goes depends on the others, hence one call with the whole list. Any tri-state
    // value other than zavTrue counts as not relative to the page.
    return changeAll(
        "Align", [=](const ShapeList &all) { return alignShapes(all, command, relativeToPage == zavTrue); }, command,
        relativeToPage);
}

HRESULT KVynShapeRange::Distribute(ZavDistributeCmd command, ZavTriState relativeToPage)
{
    return changeAll(
        "Distribute",
        [=](const ShapeList &all) { return distributeShapes(all, command, relativeToPage == zavTrue); }, command,
        relativeToPage);
}

HRESULT KVynShapeRange::Duplicate(ZavShapeRange **result)
{
    // Calls the overload with the newer range type. The local pointer exists because a pointer to
    // a derived interface pointer can't be passed as a pointer to a base one.
    vynoldapi::ShapeRange *copies = nullptr;
    const HRESULT hr = Duplicate(result ? &copies : nullptr);
    if (result)
        *result = copies;
    return hr;
}

HRESULT KVynShapeRange::Export(BSTR fileName, int32_t filter, int32_t scaleWidth, int32_t scaleHeight)
{
    return exportPictureFile(shapes(), bstrToQString(fileName), filter, scaleWidth, scaleHeight);
}

HRESULT KVynShapeRange::ExportImage(BSTR fileName, VARIANT filter, double scale)
{
    return exportPictureFile(shapes(), bstrToQString(fileName), filter, scale);
}

HRESULT KVynShapeRange::Group(vynoldapi::Shape **result)
{
    AbstractShape *group = nullptr;
    if (!result)
        return E_INVALIDARG;
    // The lambda leaves the new group in the outer variable. The API object is made only after
    // changeAll has succeeded, so a failed grouping never gets wrapped.
    const HRESULT hr = changeAll("Group", [&](const ShapeList &all) {
        group = groupOf(all);
        return group ? S_OK : E_FAIL;
    });
    return FAILED(hr) ? hr : createZavShape(GetParent(), group, result);
}

HRESULT KVynShapeRange::GroupInView(vynoldapi::Shape **result)
{
    const HRESULT hr = Group(result);
    // *result is read only after success, since Group need not have set it otherwise.
    if (SUCCEEDED(hr))
        scrollToShape(getCoreShapeOfApiShape(*result));
    return hr;
}

HRESULT KVynShapeRange::GroupInViewAndSelect(vynoldapi::Shape **result)
{
    const HRESULT hr = Group(result);
    if (FAILED(hr))
        return hr;
    AbstractShape *group = getCoreShapeOfApiShape(*result);
    // Scrolling happens whether or not the selection worked; the answer is that of the selection.
    const HRESULT selected = selectShapes({ group }, true);
    scrollToShape(group);
    return selected;
}

HRESULT KVynShapeRange::Regroup(vynoldapi::Shape **)
{
    return E_NOTIMPL; // Nobody remembers what was a group once.
}

HRESULT KVynShapeRange::Ungroup(vynoldapi::ShapeRange **result)
{
    ShapeList members;
    if (!result)
        return E_INVALIDARG;
    // Shapes without any group among them give no members, which counts as failure. The members
    // are kept outside the lambda because both the selection and the answer need them after the
    // change.
    const HRESULT hr = changeAll("Ungroup", [&](const ShapeList &all) {
        members = ungroupShapes(all);
        return members.isEmpty() ? E_FAIL : S_OK;
    });
    if (FAILED(hr))
        return hr;
    selectShapes(members, true); // where somebody sees the page
    return createShapeRangeObject(GetParent(), rangeOf(members).get(), result);
}

/// Above all others, or as deep as each shape lies here.
HRESULT KVynShapeRange::copyOnto(const char *method, const QString &step, IKCoreObject *page, bool keepOrder)
{
    const auto target = zbase::queryInterface<ISlideBase>(page);
    ShapeList all = shapes();
    // An object that isn't a page gives E_INVALIDARG, a range without shapes E_FAIL.
    if (!target || all.isEmpty())
        return target ? E_FAIL : E_INVALIDARG;
    // From the bottom upwards, since the loop after pasting pairs added[i] with all[i] and reads
    // the old depth from the latter.
    std::sort(all.begin(), all.end(), [](const AbstractShape *a, const AbstractShape *b) { return zOrderOf(a) < zOrderOf(b); });
    const std::unique_ptr<QMimeData> data = CreateDataObject();
    VynShapeTree *tree = target->getShapeTree();
    // The general right to copy is enough for any target. The narrower one for copying inside
    // counts only if the target page belongs to the same document as the shapes.
    if (!mayDo(document(), RightCopy) && !(documentOf(tree) == document() && mayDo(document(), RightCopyInside)))
        return E_ACCESSDENIED;
    // The change belongs to the document of the target page, which can be another one than that of
    // the range.
    return apiCall(this, documentOf(tree), { "ShapeRange", method, step }, [&] {
        ShapeList added;
        PasteWish wish;
        wish.type = PasteShapes;
        const HRESULT hr = pasteOntoPage(data.get(), tree, wish, &added);
        // Depths count from 1 and positions from 0. A shape of depth 3 goes to position 2 on a
        // page with ten shapes; on a page with only two, min(3, 2) - 1 puts it at position 1, the
        // topmost. The smaller of both list sizes bounds the loop, should pasting yield another
        // number of shapes.
        for (int i = 0; keepOrder && SUCCEEDED(hr) && i < std::min(added.size(), all.size()); ++i)
            added[i]->move(std::min(zOrderOf(all[i]), tree->childCount()) - 1);
        return hr;
    });
}

HRESULT KVynShapeRange::CopyTo(vynoldapi::MasterBase *page, BOOL keepOrder)
{
    return copyOnto("CopyTo", {}, page, keepOrder);
}

// Shared by the two methods below; CopyTo passes an empty step text instead.
static const NamedText kInsertMap { "Insert relationship map" };

HRESULT KVynShapeRange::InsertRelationshipMapToMaster(vynoldapi::MasterBase *page)
{
    return copyOnto("InsertRelationshipMapToMaster", kInsertMap.text(), page, false);
}

HRESULT KVynShapeRange::InsertRelationshipMapToSlide(vynoldapi::_Slide *page)
{
    return copyOnto("InsertRelationshipMapToSlide", kInsertMap.text(), page, false);
}

HRESULT KVynShapeRange::MergeShapes(int how, ZavShape *like)
{
    // The number is cast to the enumeration further down, so values outside Unite to Combine have
    // to be stopped here.
    if (how < int(drawing::MergeShapes::Unite) || how > int(drawing::MergeShapes::Combine))
        return E_INVALIDARG;
    return changeAll(
        "mergeShapes",
        [&](const ShapeList &all) {
            // The shape given as like is moved to the front, the others keep their order: with C
            // as like, A B C becomes C A B. Without like, the index is 0 and the move changes
            // nothing. A like from outside the range has index -1 and fails.
            ShapeList ordered = all;
            const int first = like ? ordered.indexOf(getCoreShapeOfApiShape(like)) : 0;
            ShapeTreeControl *drawing = drawingOf(all.first());
            if (first < 0 || !drawing || !canMergeShapes(ordered))
                return E_FAIL;
            ordered.move(first, 0);
            // No value means that merging failed, whereas an empty list still counts as success.
            // Only a result of several shapes is selected here.
            const std::optional<ShapeList> made = mergeShapes(drawing, ordered, drawing::MergeShapes(how));
            if (made && made->size() > 1)
                selectShapes(*made, true);
            return made ? S_OK : E_FAIL;
        },
        how);
}

// ---- What the program asks ----

HRESULT KVynShapeRange::QueryCoreObject(const GUID &id, void **out)
{
    // The document isn't an interface of the range, so it is answered separately, with a reference
    // added for the caller. If there is no document, *out becomes null and the call fails. Other
    // ids go to the range itself.
    IKDocument *owner = document();
    if (!out)
        return E_INVALIDARG;
    if (id != iidOf<IKDocument>())
        return range()->QueryInterface(id, out);
    *out = owner;
    if (owner)
        owner->AddRef();
    return owner ? S_OK : E_FAIL;
}

QRectF KVynShapeRange::GetBoundingRect()
{
    QRectF bounds;
    for (AbstractShape *shape : shapes()) {
        ShapeTreeControl *drawing = drawingOf(shape);
        const ShapeVisual *visual = drawing ? drawing->visualOf(shape) : nullptr;
        // The visual's rectangle is in its own coordinates and has to be mapped to those of the
        // layer before it can be united with others. A shape without a visual adds a null
        // rectangle, which leaves the union as it is.
        const QRectF own = visual ? visual->calcTransFromCurrent2Layer().mapRect(visual->boundingRectSelf()) : QRectF();
        bounds = bounds.isNull() ? own : bounds.united(own);
    }
    // Layers measure in twips, callers in points: 200 twips become 10 points.
    return { bounds.topLeft() / TwipsPerPoint, bounds.size() / TwipsPerPoint };
}

bool KVynShapeRange::Contains(ZavShape *shape)
{
    // Compares the shapes behind the API objects, so two different objects for the same shape
    // count as equal.
    AbstractShape *wanted = getCoreShapeOfApiShape(shape);
    return wanted && allShapes().contains(wanted);
}

bool KVynShapeRange::IsFormatFeatureSupported(ShapeFeature feature)
{
    const ShapeList all = shapes();
    // The test for an empty list is needed because all_of is true for no elements, and an empty
    // range supports nothing.
    return !all.isEmpty()
        && std::all_of(all.begin(), all.end(), [=](AbstractShape *shape) { return isFeatureAllowed(shape, feature); });
}

bool KVynShapeRange::HasGroupOrGroupMember()
{
    const ShapeList all = shapes();
    return std::any_of(all.begin(), all.end(),
        [](const AbstractShape *shape) { return shape->isGroupShape() || shape->isChildShape(); });
}

bool KVynShapeRange::CanRotate()
{
    const ShapeList all = shapes();
    // One shape that can be rotated is enough here, while IsEditable wants all of them to agree.
    return std::any_of(all.begin(), all.end(), [](const AbstractShape *shape) { return shape->canRotate(); });
}

bool KVynShapeRange::IsEditable()
{
    const ShapeList all = shapes();
    return !all.isEmpty()
        && std::all_of(all.begin(), all.end(), [](const AbstractShape *shape) { return shape->canEdit(); });
}

bool KVynShapeRange::CanGroup()
{
    return canGroup(shapes());
}

HRESULT KVynShapeRange::AddShape(ZavShape *shape)
{
    AbstractShape *more = getCoreShapeOfApiShape(shape);
    return more ? range()->AddShape(more, -1, 0) : E_FAIL;
}

HRESULT KVynShapeRange::Clear()
{
    return range()->Reset();
}

// Sorts by id and not by depth: ids 7, 3, 5 come out as 3, 5, 7. Shapes inside groups are refused
// with E_FAIL. This range itself keeps its order.
HRESULT KVynShapeRange::CreateSortedRange(ZavShapeRange **out)
{
    ShapeList all = shapes();
    if (!out || std::any_of(all.begin(), all.end(), [](const AbstractShape *shape) { return shape->isChildShape(); }))
        return out ? E_FAIL : E_INVALIDARG;
    std::sort(all.begin(), all.end(), [](const AbstractShape *a, const AbstractShape *b) { return a->id() < b->id(); });
    vynoldapi::ShapeRange *sorted = nullptr;
    const HRESULT hr = createShapeRangeObject(GetParent(), rangeOf(all).get(), &sorted);
    *out = sorted;
    return hr;
}

std::unique_ptr<QMimeData> KVynShapeRange::CreateDataObject()
{
    // Gathers from a new range made of shapes(), not from the stored one, whose list may include
    // deleted shapes. If gathering fails, the answer is null.
    ShapeList ordered;
    return SUCCEEDED(_gatherShapes(rangeOf(shapes()).get(), GatherAsSelected, ordered)) ? vynMimeData::copyOfShapes({ ordered.begin(), ordered.end() }) : nullptr;
}

// ---- What all have in common ----

template <class T, class Get> HRESULT KVynShapeRange::commonOf(T *result, T different, Get &&get) const
{
    const ShapeList all = shapes();
    if (!result || all.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    // The first shape sets the measure and the rest are compared with it through sameFormat.
    // Rotations of 30 and 30 give 30 with S_OK; 30 and 45 give the value for different ones with
    // S_FALSE. Since S_FALSE passes SUCCEEDED, callers who need to know must compare the result
    // with S_OK.
    const T first = get(all.first());
    const bool isSame = std::all_of(all.begin(), all.end(), [&](AbstractShape *shape) { return sameFormat(get(shape), first); });
    *result = isSame ? first : different;
    return isSame ? S_OK : S_FALSE;
}

// Pictures and media answer with the size of their contents, whatever size they have on the page;
// other shapes have only the latter.
static QSizeF pictureSizeOf(const AbstractShape *shape)
{
    return hasPicture(shape) || shape->hasMedia() ? originalSizeOf(shape) : pageRectOf(shape).size();
}

HRESULT KVynShapeRange::get_PictureWidth(float *width)
{
    // The conversion to float comes before the comparison, so differences too small for a float
    // don't make sizes different.
    return commonOf(width, DifferentSizes, [](const AbstractShape *shape) { return float(pictureSizeOf(shape).width()); });
}

HRESULT KVynShapeRange::get_PictureHeight(float *height)
{
    return commonOf(height, DifferentSizes, [](const AbstractShape *shape) { return float(pictureSizeOf(shape).height()); });
}

HRESULT KVynShapeRange::get_CommonRotation(float *degrees)
{
    // 0 also stands for different rotations. Only S_FALSE tells this from shapes that all really
    // have no rotation.
    return commonOf(degrees, 0.f, [](const AbstractShape *shape) { return float(rotationOf(shape)); });
}

HRESULT KVynShapeRange::get_PreferRelativeResize(int32_t *relative)
{
    return commonOf(relative, int32_t(0), [](const AbstractShape *shape) { return int32_t(shape->preferRelativeResize()); });
}

// ---- What is among them ----

template <class Test> bool KVynShapeRange::any(Test &&test) const
{
    ShapeList leaves;
    // Groups are replaced by their leaves, so the test sees the members and not the group. Without
    // leaves the answer is false.
    _gatherShapes(range(), GatherLeaves, leaves);
    return std::any_of(leaves.begin(), leaves.end(), test);
}

QVector<int> KVynShapeRange::GetShapeTypes()
{
    QVector<int> types;
    // Uses any() as a loop: the comma expression appends the type and then yields false, so the
    // search doesn't stop early. Types repeat, one entry for each leaf.
    any([&](const AbstractShape *shape) { return types.append(shapeTypeOf(shape)), false; });
    return types;
}

bool KVynShapeRange::HasGeometryShape()
{
    return any([](const AbstractShape *shape) {
        return !shape->hasGraphicData() && !shape->hasMedia() && !shape->hasInk() && !shape->hasSvg() && !shape->isControlShape()
            && !shape->isPicture();
    });
}

bool KVynShapeRange::HasOrdinaryShape()
{
    // Unlike HasNonInkShape below, this doesn't accept OLE objects.
    return any([](const AbstractShape *shape) {
        return !shape->hasInk() && !shape->hasChart() && !shape->hasTable() && !shape->isOleObjectShape() && !shape->isControlShape();
    });
}

bool KVynShapeRange::HasNonInkShape()
{
    return any([](const AbstractShape *shape) {
        return !shape->hasInk() && !shape->hasChart() && !shape->hasTable() && !shape->isControlShape();
    });
}

bool KVynShapeRange::HasNonControlShape()
{
    // Ink counts here, but a canvas doesn't.
    return any([](const AbstractShape *shape) {
        return !shape->isCanvas() && !shape->hasChart() && !shape->hasTable() && !shape->isControlShape();
    });
}

bool KVynShapeRange::CanRotateForFormat()
{
    // The two halves look at different levels: CanRotate asks the shapes of the range, any() also
    // the members of groups. A group that can be rotated is therefore refused if it contains a
    // table or chart.
    return CanRotate() && !any([](const AbstractShape *shape) { return shape->hasChart() || shape->hasTable(); });
}
