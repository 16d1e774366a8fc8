/*
 * Collects what a presentation holds besides its visible slide content, and lets scripts describe,
 * select or remove each find. Inspect empties the list, reads the slide size, then walks designs,
 * slides, macro parts and properties. The search methods pass what they find to KVSecurities::add,
 * which keeps one KVSecurity per category. A find travels as a Finding, telling where it is,
 * together with a Removal closure; both live on in a KVTrouble and run long after the search. The
 * slide size has to be known before shapes are searched, and sorting by level comes last.
 */
#include "vyn/automation/presentation/inspector.h"

#include "core/api/document_properties.h"
#include "core/base/variant.h"
#include "core/drawing/shape.h"
#include "core/runtime/texts.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/animation.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentation_child.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/hyperlinks.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/records/action_settings.h"

#include <algorithm>
#include <functional>

using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

enum Category {
    HiddenSlide,
    UserNotes,
    OleObject,
    CustomProperty,
    OutOfSlide,
    HiddenObject,
    BuiltInProperty,
    Header,
    Footer,
    Link,
    MacroCode
};
// Rows are looked up by their category field, so their order is free. The level decides where
// Inspect puts the group in the final list, lowest first.
constexpr struct CategoryRow {
    Category category;
    NamedText name;
    int level;
} kCategories[] = {
    { HiddenSlide, "Hide Slide", 3 },
    { UserNotes, "Speaker Notes", 3 },
    { OleObject, "OLE Object", 3 },
    { CustomProperty, "Custom Property", 2 },
    { OutOfSlide, "Object Out Of Slide", 2 },
    { HiddenObject, "Set Hidden Object", 2 },
    { BuiltInProperty, "Built-in Property", 2 },
    { Header, "Header", 1 },
    { Footer, "Footer", 1 },
    { Link, "Hyperlink", 1 },
    { MacroCode, "VBA Code", 1 },
};

// Each Category needs a row in kCategories, because the iterator that find_if gives is
// dereferenced directly. Add the row together with a new enumerator.
const CategoryRow &rowOf(Category category)
{
    return *std::find_if(std::begin(kCategories), std::end(kCategories), [=](const CategoryRow &row) { return row.category == category; });
}

/// get: HRESULT (I::*)(BSTR *)
template <class I, class Home> QString textOf(I *object, HRESULT (Home::*get)(BSTR *))
{
    // A null object or a failed getter gives an empty string, so callers can chain lookups without
    // testing every step.
    tv_bstr text;
    return object && SUCCEEDED((object->*get)(text.put())) ? text.toQString() : QString();
}

template <class T, class I, class Home, class V> T valueOf(I *object, HRESULT (Home::*get)(V *), T otherwise)
{
    V value = V(otherwise);
    return object && SUCCEEDED((object->*get)(&value)) ? T(value) : otherwise;
}

/// The object that a getter answers; null when it has none.
template <class T, class I, class Home> tv_stdptr<T> partOf(I *object, HRESULT (Home::*get)(T **))
{
    // The getter's result code is ignored. If it fails and leaves part unset, the caller gets
    // null, which textOf, valueOf and partOf accept as their object.
    tv_stdptr<T> part;
    if (object)
        (object->*get)(part.put());
    return part;
}

/// One thing that was found, and where. Without a description of its own it is called by its place.
struct Finding {
    // The searches set either slide or master, or neither for properties and macro parts.
    tv_stdptr<vynoldapi::_Slide> slide;
    tv_stdptr<vynoldapi::_Master> master;
    tv_stdptr<vynoldapi::Shape> shape;
    // Runs whenever a description is asked for, after the search has returned, so it must capture
    // by value what it needs.
    std::function<QString()> describe;
};
/// Takes out what was found, and no more.
using Removal = std::function<HRESULT()>;

// One find as scripts see it. Remove runs the closure but leaves the entry in its group; the list
// changes only when Inspect runs again.
class KVTrouble : public KPresentationChild<KCoreObject<vynoldapi::Trouble>> {
    Z_MAP_BEGIN(KVTrouble)
    Z_ITEM(vynoldapi::Trouble)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    KVTrouble(Finding found, Removal remove)
        : m_found(std::move(found))
        , m_remove(std::move(remove))
    {
    }
    HRESULT get_Description(BSTR *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = bstrFrom(m_found.describe ? m_found.describe() : place());
        return S_OK;
    }
    // The page is selected first, the master taking precedence over the slide, and a failure there
    // is returned before the shape is touched. A find with neither page nor shape, such as a
    // property, selects nothing and gives S_OK.
    HRESULT Select() override
    {
        const HRESULT page = m_found.master ? m_found.master->Select() : m_found.slide ? m_found.slide->Select() : S_OK;
        drawing::AbstractShape *shape = m_found.shape ? getCoreShapeOfApiShape(m_found.shape.get()) : nullptr;
        return FAILED(page) || !shape ? page : selectShapes({ shape }, true); // hidden ones, too
    }
    HRESULT Remove() override { return m_remove(); }

private:
    // Joins page and shape name with a blank: page "Slide2" and shape "Box" give "Slide2 Box".
    // Missing parts read as empty text.
    QString place() const
    {
        const QString page = m_found.master ? textOf(m_found.master.get(), &vynoldapi::_Master::get_Name)
                                            : textOf(m_found.slide.get(), &vynoldapi::_Slide::get_Name);
        return page + QLatin1Char(' ') + textOf(m_found.shape.get(), &vynoldapi::Shape::get_Name);
    }
    const Finding m_found;
    const Removal m_remove;
};

/// Items that were made beforehand, by number from 1.
template <class Collection, class Item_> class FoundItems : public KPresentationChild<KMadeItems<Collection>> {
public:
    HRESULT get_Count(int32_t *result) override { return result ? (*result = int32_t(m_items.size()), S_OK) : E_INVALIDARG; }
    HRESULT Item(VARIANT index, Item_ **result) override
    {
        // The conversion lets a text such as "2" serve as the number 2; what can't be converted
        // gives E_INVALIDARG. With 3 items, numbers 1 to 3 lead to m_items[0] to m_items[2], while
        // 0 and 4 give DISP_E_BADINDEX and a null result.
        KVariant number;
        if (!result || FAILED(VariantChangeType(&number, &index, 0, VT_I4)))
            return E_INVALIDARG;
        *result = nullptr;
        if (number.lVal < 1 || size_t(number.lVal) > m_items.size())
            return DISP_E_BADINDEX;
        *result = tv_stdptr<Item_>(m_items[size_t(number.lVal) - 1]).detach();
        return S_OK;
    }

protected:
    // Unlike in Item, index counts from 0 here and must lie within m_items. The temporary pointer
    // takes a reference of its own and detach passes it to the caller.
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        *out = tv_stdptr<Item_>(m_items[size_t(index)]).detach();
        return S_OK;
    }
    std::vector<tv_stdptr<Item_>> m_items;
};

// All finds of one category. The category is fixed at construction, and both name and level are
// read from its table row.
class KVSecurity : public FoundItems<vynoldapi::Security, vynoldapi::Trouble> {
    Z_MAP_BEGIN(KVSecurity)
    Z_ITEM(vynoldapi::Security)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KVSecurity(Category category)
        : m_category(category)
    {
    }
    HRESULT get_Level(int32_t *result) override
    {
        return result ? (*result = level(), S_OK) : E_INVALIDARG;
    }
    HRESULT get_Name(BSTR *result) override
    {
        return result ? (*result = bstrFrom(rowOf(m_category).name.text()), S_OK) : E_INVALIDARG;
    }
    int level() const { return rowOf(m_category).level; }
    Category category() const { return m_category; }
    // Moves the find and its closure into a new KVTrouble, so the interface pointers they hold
    // stay referenced as long as that item lives.
    void add(Finding found, Removal remove)
    {
        auto *item = zbase::KComObject<KVTrouble>::create(std::move(found), std::move(remove));
        item->init(presentation());
        m_items.push_back(zbase::adoptPtr<vynoldapi::Trouble>(item));
    }

private:
    const Category m_category;
};

class KVSecurities : public FoundItems<vynoldapi::Securities, vynoldapi::Security> {
    Z_MAP_BEGIN(KVSecurities)
    Z_ITEM(vynoldapi::Securities)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT Inspect() override;

private:
    void add(Category category, Finding found, Removal remove);
    void searchShapes(vynoldapi::Shapes *shapes, const Finding &page);
    void searchSlide(vynoldapi::_Slide *slide);
    void searchProperties(IUnknown *properties, Category category);
    // The action is kept beside its target so that a removal resets the very setting that was
    // found.
    struct Way {
        QString target;
        tv_stdptr<vynoldapi::ActionSetting> action;
    };
    std::optional<Way> wayOut(vynoldapi::Shape *shape);

    // Both stay 0 until Inspect reads the page setup; searchShapes measures against them.
    float m_width = 0, m_height = 0; ///< of the slides, in points
};

// The first find of a category creates its group, so no empty group gets into the list. The
// static_cast to KVSecurity holds because this method alone fills m_items; putting another class
// in there would break it and the sort in Inspect.
void KVSecurities::add(Category category, Finding found, Removal remove)
{
    const auto known = std::find_if(m_items.begin(), m_items.end(),
        [=](const auto &item) { return static_cast<KVSecurity *>(item.get())->category() == category; });
    if (known != m_items.end())
        return static_cast<KVSecurity *>(known->get())->add(std::move(found), std::move(remove));
    auto *made = zbase::KComObject<KVSecurity>::create(category);
    made->init(presentation());
    m_items.push_back(zbase::adoptPtr<vynoldapi::Security>(made));
    made->add(std::move(found), std::move(remove));
}

/// The first program or address that a click on the shape, on its text or on what it holds leads to.
std::optional<KVSecurities::Way> KVSecurities::wayOut(vynoldapi::Shape *shape)
{
    std::optional<Way> found;
    // The lambda can be called for several sets of actions. Once found is set, the loop condition
    // turns later calls into no-ops, so the first way wins.
    eachActions(this, getCoreShapeOfApiShape(shape), [&](vynoldapi::ActionSettings *actions) {
        for (int kind = 1; kind <= 2 && !found; ++kind) {
            tv_stdptr<vynoldapi::ActionSetting> action;
            if (FAILED(actions->Item(kind, action.put())))
                continue;
            // An action that can't be read counts as NoAction, which yields an empty target and is
            // skipped below.
            const int does = valueOf(action.get(), &vynoldapi::ActionSetting::get_Action, int(NoAction));
            const auto link = partOf(action.get(), &vynoldapi::ActionSetting::get_Hyperlink);
            const QString target = does == RunProgram ? textOf(action.get(), &vynoldapi::ActionSetting::get_Run)
                : does == OpenLink                    ? textOf(link.get(), &vynoldapi::Hyperlink::get_Address)
                                                      : QString();
            // A program is reported even if its name comes back empty, whereas a link without an
            // address is passed over.
            if (does != RunProgram && target.isEmpty())
                continue;
            found = Way { target, action };
        }
    });
    return found;
}

/// Each shape is told of once, for the most telling reason.
void KVSecurities::searchShapes(vynoldapi::Shapes *shapes, const Finding &page)
{
    const int count = valueOf(shapes, &vynoldapi::Shapes::get_Count, 0);
    for (int i = 1; i <= count; ++i) {
        // Starts as a copy of the page's find, so each shape carries its slide or master along.
        Finding found = page;
        if (FAILED(shapes->Item(KVariant(i), found.shape.put())))
            continue;
        vynoldapi::Shape *shape = found.shape.get();
        const int type = valueOf(shape, &vynoldapi::Shape::get_Type, 0);
        const auto place = [=](HRESULT (oldapi::ZavShape::*get)(float *)) { return valueOf(shape, get, 0.f); };
        // A shape is outside only when it lies wholly beyond an edge. With a width of 100, a left
        // of -100 still touches the slide and is kept, while -101 is reported. On a slide 720
        // points wide, a left of 721 is reported and 720 is not.
        const float left = place(&oldapi::ZavShape::get_Left), top = place(&oldapi::ZavShape::get_Top);
        // The closure holds its own reference to the shape, as found is gone by the time a script
        // asks for the removal.
        const Removal deleteShape = [shape = found.shape] { return shape->Delete(); };
        // The order of the branches decides the category. A hidden OLE object is listed as
        // OleObject only, and links are looked up just for shapes that are visible and reach the
        // slide.
        if (type == oldapi::zavEmbeddedOleObject || type == oldapi::zavLinkedOleObject)
            add(OleObject, found, deleteShape);
        else if (valueOf(shape, &vynoldapi::Shape::get_Visible, -1) == 0)
            add(HiddenObject, found, deleteShape);
        else if (left < -place(&oldapi::ZavShape::get_Width) || top < -place(&oldapi::ZavShape::get_Height)
            || left > m_width || top > m_height)
            add(OutOfSlide, found, deleteShape);
        else if (const auto way = wayOut(shape)) {
            // Both closures copy way, which ends with this branch. Removal sets the action to
            // NoAction and leaves the shape in place.
            found.describe = [=] { return way->target; };
            add(Link, found, [=] { return way->action->put_Action(NoAction); });
        }
    }
}

void KVSecurities::searchSlide(vynoldapi::_Slide *slide)
{
    Finding page;
    page.slide = slide;
    const auto transition = partOf(slide, &vynoldapi::_Slide::get_SlideShowTransition);
    // An unreadable transition counts as not hidden. The removal here deletes the whole slide, not
    // just its hidden state.
    if (valueOf(transition.get(), &vynoldapi::SlideShowTransition::get_Hidden, 0) != 0)
        add(HiddenSlide, page, [=] { return page.slide->Delete(); });

    const auto footer = partOf(partOf(slide, &vynoldapi::_Slide::get_HeadersFooters).get(), &vynoldapi::HeadersFooters::get_Footer);
    if (!textOf(footer.get(), &vynoldapi::HeaderFooter::get_Text).isEmpty()) {
        Finding found = page;
        // Reads the footer again on each call, so the description follows later edits.
        found.describe = [=] { return textOf(footer.get(), &vynoldapi::HeaderFooter::get_Text); };
        add(Footer, found, [=] { return footer->put_Text(nullptr); });
    }

    // The placeholder type looked for on the notes page. The first shape of this type ends the
    // loop, whether it holds text or not.
    constexpr int Body = 2;
    const auto notes = partOf(partOf(slide, &vynoldapi::_Slide::get_NotesPage).get(), &vynoldapi::SlideRange::get_Shapes);
    const int count = valueOf(notes.get(), &vynoldapi::Shapes::get_Count, 0);
    for (int i = 1; i <= count; ++i) {
        Finding found = page;
        if (FAILED(notes->Item(KVariant(i), found.shape.put()))
            || valueOf(partOf(found.shape.get(), &vynoldapi::Shape::get_PlaceholderFormat).get(),
                   &vynoldapi::PlaceholderFormat::get_Type, 0)
                != Body)
            continue;
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        // Leaves only the notes loop; the slide's own shapes are still searched afterwards.
        if (FAILED(found.shape->get_TextFrame(frame.put())) || FAILED(frame->get_TextRange(text.put())))
            break;
        found.describe = [=] { return textOf(text.get(), &vynoldapi::TextRange::get_Text); };
        // The closure is called right away to test for text, so empty notes are not reported.
        if (!found.describe().isEmpty())
            add(UserNotes, found, [=] { return text->put_Text(nullptr); });
        break;
    }
    searchShapes(partOf(slide, &vynoldapi::_Slide::get_Shapes).get(), page);
}

void KVSecurities::searchProperties(IUnknown *properties, Category category)
{
    // Without this interface the count falls back to 0 and the loop never touches the null
    // pointer.
    const auto all = zbase::queryInterface<oldapi::DocumentProperties>(properties);
    const int count = valueOf(all.get(), &oldapi::DocumentProperties::get_Count, 0);
    for (int i = 1; i <= count; ++i) {
        tv_stdptr<oldapi::DocumentProperty> property;
        if (FAILED(all->Item(KVariant(i), property.put())))
            continue;
        // Fetches the value anew on each call through a copied pointer. It serves both the test
        // below and the later description.
        const auto value = [=] {
            KVariant held;
            property->get_Value(held.put());
            return held;
        };
        const KVariant now = value();
        // Empty text, a date of 0 and a non-text value that reads "0" say nothing. A text property
        // holding "0" does count as content.
        const bool saysNothing = now.toQString().isEmpty() || (now.vt == VT_DATE ? now.date == 0 : now.vt != VT_BSTR && now.toQString() == QLatin1String("0"));
        // Only built-in properties are filtered; a custom one is reported even when empty, since
        // its mere presence is a find.
        if (category == BuiltInProperty && saysNothing)
            continue;
        Finding found;
        found.describe = [=] { return textOf(property.get(), &oldapi::DocumentProperty::get_Name) + QStringLiteral(": ") + value().toQString(); };
        add(category, found, [=] { return property->Delete(); });
    }
}

// Can be run repeatedly, each time building the list from scratch. Without a document it fails
// before the clear, so the former list survives.
HRESULT KVSecurities::Inspect()
{
    KPresentation *content = document();
    if (!content)
        return E_FAIL;
    m_items.clear();
    auto *deck = forScripts(presentation());
    const auto setup = partOf(deck, &vynoldapi::_Presentation::get_PageSetup);
    m_width = valueOf(setup.get(), &vynoldapi::PageSetup::get_SlideWidth, 0.f);
    m_height = valueOf(setup.get(), &vynoldapi::PageSetup::get_SlideHeight, 0.f);

    const auto designs = partOf(deck, &vynoldapi::_Presentation::get_Designs);
    for (int i = 1; i <= valueOf(designs.get(), &vynoldapi::Designs::get_Count, 0); ++i) {
        tv_stdptr<vynoldapi::Design> design;
        // The result needs no check: if design stays null, the lookups below pass null on and the
        // shape count ends up as 0.
        designs->Item(KVariant(i), design.put());
        Finding page;
        page.master = partOf(design.get(), &vynoldapi::Design::get_SlideMaster);
        searchShapes(partOf(page.master.get(), &vynoldapi::_Master::get_Shapes).get(), page);
    }
    const auto slides = partOf(deck, &vynoldapi::_Presentation::get_Slides);
    for (int i = 1; i <= valueOf(slides.get(), &vynoldapi::Slides::get_Count, 0); ++i) {
        tv_stdptr<vynoldapi::_Slide> slide;
        if (SUCCEEDED(slides->Item(KVariant(i), slide.put())))
            searchSlide(slide.get());
    }
    // The description is what follows the last slash: "a/b/code.bin" is shown as "code.bin". The
    // removal keeps the full part name.
    for (const QString &part : macroParts(content)) {
        Finding found;
        found.describe = [=] { return part.section(QLatin1Char('/'), -1); };
        add(MacroCode, found, [=] {
            return change({ "Trouble", "Remove" }, [&](KPresentation *own) { return removeMacroPart(own, part); });
        });
    }
    searchProperties(partOf(deck, &vynoldapi::_Presentation::get_CustomDocumentProperties).get(), CustomProperty);
    searchProperties(partOf(deck, &vynoldapi::_Presentation::get_BuiltInDocumentProperties).get(), BuiltInProperty);
    // Being stable, the sort keeps groups of equal level in the order they were found. Groups
    // found as notes (3), link (1), custom property (2) end up as link, custom property, notes.
    std::stable_sort(m_items.begin(), m_items.end(), [](const auto &a, const auto &b) {
        return static_cast<KVSecurity *>(a.get())->level() < static_cast<KVSecurity *>(b.get())->level();
    });
    return S_OK;
}

}

HRESULT createInspector(KVPresentation *presentation, vynoldapi::Securities **out)
{
    return createChild<KVSecurities>(presentation, out);
}
