/*
 * Keeps a shape's description, title, hidden flag and links in an extension of a diagram point,
 * and moves them between points along with fill, line, effects and style. Reading from a shape and
 * reading back from a point give the same kind of element, with a shared default that stands for
 * nothing to keep.
 */
#include "core/smartart/shape_names.h"

#include <algorithm>

namespace drawing::smartart {

// Finding, replacing and writing the extension all go by this uri, so changing it would hide
// entries already stored.
const QString kNames = QStringLiteral("{E40237B7-FDA0-4F09-8148-C483321AD2D9}");

static Element withoutNames()
{
    return Element("dsp:cNvPr", { { "id", "0" }, { "name", "" } });
}

static bool isOfNames(const Element &extension)
{
    return extension.attribute("uri") == kNames;
}

// Looks for the properties inside the shape's first child. The shape's own id and name aren't
// taken over; the defaults stay.
Element namesOf(const Element &shape)
{
    Element names = withoutNames();
    const Element *own = shape.children.empty() ? nullptr : shape.children.front().child("p:cNvPr");
    if (!own)
        return names;
    for (const char *name : { "descr", "hidden", "title" })
        names.set(name, own->attribute(name));
    for (const char *link : { "a:hlinkClick", "a:hlinkHover" }) {
        if (const Element *there = own->child(link))
            names.children.push_back(*there);
    }
    return names;
}

Element keptNames(const Element &point)
{
    const Element *extensions = point.child("dgm:extLst");
    const auto own = extensions ? std::find_if(extensions->children.begin(), extensions->children.end(), isOfNames) : std::vector<Element>::const_iterator();
    // The missing list must be tested first, as the iterator belongs to no list then.
    if (!extensions || own == extensions->children.end() || own->children.empty())
        return withoutNames();
    Element names = own->children.front();
    names.name = "dsp:cNvPr";
    names.set("xmlns:dgm14", {});
    return names;
}

// Old entries go first, so at most one remains. Names equal to the default aren't stored, so
// passing withoutNames() deletes them, and an extension list left empty goes too.
void keepNames(Element &point, const Element &names)
{
    Element *extensions = point.child("dgm:extLst");
    if (extensions)
        extensions->children.erase(std::remove_if(extensions->children.begin(), extensions->children.end(), isOfNames), extensions->children.end());
    if (names.children.empty() && names.attributes == withoutNames().attributes) {
        if (extensions && extensions->children.empty())
            point.removeChildren("dgm:extLst");
        return;
    }
    if (!extensions)
        extensions = &point.children.emplace_back("dgm:extLst");
    Element own = names;
    own.name = "dgm14:cNvPr";
    own.attributes.emplace(own.attributes.begin(), "xmlns:dgm14", QStringLiteral("http://schemas.microsoft.com/office/drawing/2010/diagram"));
    extensions->children.push_back(Element("a:ext", { { "uri", kNames } }, { own }));
}

// Goes by a part of the name: "a:solidFill" gives 1, "a:effectLst" 3, and a name without a match
// 4, behind the rest.
int rankInLook(const Element &part)
{
    static constexpr const char *Order[] = { "Geom", "Fill", "a:ln", "a:effect" };
    return int(std::find_if(std::begin(Order), std::end(Order), [&part](const char *name) { return part.name.contains(name); }) - Order);
}

// The two must be different points. Geometry, rank 0, stays with the giver, and where the giver
// lacks something the receiver keeps its own.
void moveGifts(Element &from, Element &to)
{
    constexpr int Fill = 1, Effects = 3;
    Element *look = from.child("dgm:spPr"), *next = to.child("dgm:spPr");
    // Counts on dgm:prSet being the first child if there is one, so the new element lands right
    // behind it.
    if (look && !next)
        next = &*to.children.insert(to.children.begin() + (to.child("dgm:prSet") ? 1 : 0), Element("dgm:spPr"));
    for (int rank = Fill; look && rank <= Effects; ++rank) {
        const auto isOne = [rank](const Element &part) { return rankInLook(part) == rank; };
        const auto given = std::find_if(look->children.begin(), look->children.end(), isOne);
        if (given == look->children.end())
            continue;
        next->children.erase(std::remove_if(next->children.begin(), next->children.end(), isOne), next->children.end());
        // Searched after the erase, which invalidates iterators. Inserting before the first higher
        // rank puts a fill ahead of "a:ln".
        const auto at = std::find_if(next->children.begin(), next->children.end(), [rank](const Element &part) { return rankInLook(part) > rank; });
        next->children.insert(at, *given);
        look->children.erase(given);
    }
    Element *properties = from.child("dgm:prSet");
    if (const Element *style = properties ? properties->child("dgm:style") : nullptr) {
        Element &own = to.ensureFirst("dgm:prSet");
        own.removeChildren("dgm:style");
        own.children.push_back(*style);
        properties->removeChildren("dgm:style");
    }
    if (const Element names = keptNames(from); names.fragment() != withoutNames().fragment()) {
        keepNames(to, names);
        keepNames(from, withoutNames());
    }
}

}
