/*
 * Compares the words in a drawing's shapes with those of the diagram's points, and joins the two
 * when words change. The markup from wordsOf tells whether a point was edited, while lettersOf
 * reduces text to what can be compared by eye. With that, formsBehindWords finds shapes whose
 * points are already shown by another shape. In the end dressed gives a point's paragraph the look
 * of a drawn one. No state is kept, and the results are copies.
 */
#include "core/smartart/drawn_words.h"

#include <QHash>

#include <algorithm>
#include <iterator>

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

QString lettersOf(const QString &text)
{
    constexpr QChar SoftHyphen(0xAD);
    // simplified() turns breaks, tabs and runs of spaces into single plain spaces, so removing
    // that one character takes them all: "New  York" and "new york" both give "newyork".
    return text.simplified().remove(QLatin1Char(' ')).remove(SoftHyphen).toCaseFolded();
}

QSet<QString> formsBehindWords(const Element &tree, const DataModel &model)
{
    QHash<QString, QString> said;
    for (const OutlineLine &line : model.outline())
        said.insert(line.id, lettersOf(line.text));
    QSet<QString> seen; // points with their words
    QHash<QString, QStringList> others;
    for (const Element &drawn : tree.children) {
        const QString id = drawn.attribute("modelId");
        const QStringList shown = model.shownBy(id);
        QString words;
        for (const QString &point : shown)
            words += said.value(point);
        const Element *text = drawn.child("dsp:txBody");
        // The points' letters, joined in the order of shownBy, must equal those of the shape.
        // Shapes that differ are judged after the loop, as a later shape may yet show their
        // points.
        if (words != (text ? lettersOf(text->wholeText()) : QString()))
            others.insert(id, shown);
        else
            seen.unite(QSet<QString>(shown.begin(), shown.end()));
    }
    QSet<QString> forms;
    for (auto own = others.cbegin(); own != others.cend(); ++own) {
        if (std::all_of(own->begin(), own->end(), [&seen](const QString &point) { return seen.contains(point); }))
            forms.insert(own.key());
    }
    return forms;
}

Element dressed(Element paragraph, const Element &drawn)
{
    if (const Element *format = drawn.child("a:pPr")) {
        Element merged = *format;
        // A copy, because the element that it comes from is overwritten below.
        const Element own = paragraph.ensureFirst("a:pPr");
        for (const auto &[name, value] : own.attributes)
            merged.set(name, value);
        // Each space, and then bullets and what follows them, as the words have it, else as it was drawn.
        std::vector<Element> parts;
        for (const char *name : { "a:lnSpc", "a:spcBef", "a:spcAft" }) {
            const Element *space = own.child(name) ? own.child(name) : merged.child(name);
            if (space)
                parts.push_back(*space);
        }
        const auto isOther = [](const Element &part) { return !part.name.startsWith("a:spc") && part.name != "a:lnSpc"; };
        // Bullets and the rest come from one side as a whole; mixed, a paragraph could get two
        // kinds of bullet.
        const std::vector<Element> &others = std::any_of(own.children.begin(), own.children.end(), isOther) ? own.children : merged.children;
        std::copy_if(others.begin(), others.end(), std::back_inserter(parts), isOther);
        merged.children = std::move(parts);
        *paragraph.child("a:pPr") = merged;
    }
    QString size;
    for (const Element &run : drawn.children) {
        const Element *look = run.name == "a:endParaRPr" ? &run : run.child("a:rPr");
        // The first size found wins: after runs of 1800 and 2400, words without a size get 1800.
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
