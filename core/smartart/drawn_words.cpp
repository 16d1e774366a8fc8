#include "core/smartart/drawn_words.h"

namespace drawing::smartart {

std::vector<Element> paragraphsOf(const Element *text)
{
    std::vector<Element> paragraphs;
    for (const Element &child : text ? text->children : std::vector<Element>()) {
        if (child.name == "a:p")
            paragraphs.push_back(child);
    }
    return paragraphs;
}

QByteArray wordsOf(const Item &item)
{
    QByteArray words;
    for (const Element &paragraph : paragraphsOf(item.point.child("dgm:t")))
        words += paragraph.fragment();
    return words;
}

Element dressed(Element paragraph, const Element &drawn)
{
    if (const Element *format = drawn.child("a:pPr")) {
        Element merged = *format;
        const Element own = paragraph.ensureFirst("a:pPr");
        for (const auto &[name, value] : own.attributes)
            merged.set(name, value);
        if (!own.children.empty())
            merged.children = own.children;
        *paragraph.child("a:pPr") = merged;
    }
    QString size;
    for (const Element &run : drawn.children) {
        const Element *look = run.name == "a:endParaRPr" ? &run : run.child("a:rPr");
        if (look && size.isEmpty())
            size = look->attribute("sz");
    }
    for (Element &run : paragraph.children) {
        Element *look = run.name == "a:endParaRPr" ? &run : run.name == "a:pPr" ? nullptr : &run.ensureFirst("a:rPr");
        if (look && look->attribute("sz").isEmpty() && !size.isEmpty())
            look->set("sz", size);
    }
    return paragraph;
}

}
