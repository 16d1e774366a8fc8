#include "core/smartart/shape_names.h"

#include <algorithm>

namespace drawing::smartart {

const QString kNames = QStringLiteral("{E40237B7-FDA0-4F09-8148-C483321AD2D9}");

static Element withoutNames()
{
    return Element("dsp:cNvPr", { { "id", "0" }, { "name", "" } });
}

static bool isOfNames(const Element &extension)
{
    return extension.attribute("uri") == kNames;
}

Element namesOf(const Element &shape)
{
    Element names = withoutNames();
    const Element *own = shape.children.empty() ? nullptr : shape.children.front().child("p:cNvPr");
    if (!own)
        return names;
    for (const char *name : { "descr", "title" })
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
    if (!extensions || own == extensions->children.end() || own->children.empty())
        return withoutNames();
    Element names = own->children.front();
    names.name = "dsp:cNvPr";
    names.set("xmlns:dgm14", {});
    return names;
}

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

}
