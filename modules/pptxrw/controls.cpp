/*
 * Turns the controls of a page into pictures that people can move, and these back into controls on
 * saving. Such a shape carries its control's markup in its raw parts, with a digest of itself as
 * it was read. Writing compares digest, mark and order number: if they agree, the kept markup goes
 * out again, otherwise it is parsed and gets the present name, picture and extensions. Ordering
 * takes its numbers from the kept markup, so it has to come after reading.
 */
#include "modules/pptxrw/controls.h"

#include "core/chart/markup_node.h"
#include "core/drawing/group_shape.h"
#include "core/markup/shape_markup.h"
#include "modules/pptxrw/kept.h"
#include "vyn/model/document/macros.h"

#include <algorithm>
#include <map>

using chart::Node;
using drawing::AbstractShape;
using namespace xml::literals;

namespace pptxrw {

static const char kPlace[] = "control";
static const char kGuest[] = "urn:vyn:guest:"; ///< the mark follows
static const char kOrder[] = "urn:vyn:order:"; ///< its number among the shapes, as files list controls above all of them

/// One control with one picture, without alternatives; else null. Nobody could tell what people change of any other.
static std::unique_ptr<Node> controlIn(const QByteArray &markup)
{
    // The markup may be a bare control or alternatives around one. An added root makes it one
    // document either way, and with the alternatives resolved the control must be the only child.
    xml::Reader reader("<all>" + markup + "</all>");
    const std::unique_ptr<Node> all = reader.readRoot() ? Node::parse(reader.withoutAlternatives()) : nullptr;
    const Node *control = all && all->children().size() == 1 ? all->find("p:control") : nullptr;
    if (!control || control->all("p:pic").size() != 1 || !xml::isReadable(control->toFragment()))
        return nullptr;
    return all->take(control);
}

/// What its own element says, not what a stranger writes into a text.
static QString extensionIn(const QByteArray &markup, const char *kind)
{
    // The bytes are searched first to save parsing. A hit proves little, since a description may
    // hold the same text, so the attribute decides: "urn:vyn:order:3" gives "3" for kOrder.
    const std::unique_ptr<Node> control = markup.contains(kind) ? controlIn(markup) : nullptr;
    const Node *extensions = control ? control->find("p:pic/p:nvPicPr/p:cNvPr/a:extLst") : nullptr;
    for (const Node *each : extensions ? extensions->all("a:ext") : std::vector<Node *>()) {
        if (const QString name = each->attribute("uri"); name.startsWith(QLatin1String(kind)))
            return name.mid(int(strlen(kind)));
    }
    return {};
}

static QString markIn(const QByteArray &markup)
{
    const QString mark = extensionIn(markup, kGuest);
    return mark.isEmpty() ? mark : knownGuestMark(mark);
}

/// Empty: none.
static void setExtension(Node *control, const char *kind, const QString &value)
{
    const char place[] = "p:pic/p:nvPicPr/p:cNvPr/a:extLst";
    // Removing must not leave an empty list behind where there was none, so only a value makes the
    // path.
    Node *const extensions = value.isEmpty() ? control->find(place) : control->make(place);
    for (const Node *each : extensions ? extensions->all("a:ext") : std::vector<Node *>()) {
        if (each->attribute("uri").startsWith(QLatin1String(kind)))
            extensions->remove(each);
    }
    if (!value.isEmpty())
        extensions->add("a:ext")->setAttribute("uri", QLatin1String(kind) + value);
}

void orderControls(drawing::GroupShape *page, int first)
{
    // Sorted, because a move shifts what lies above. Take texts A and B, then controls X with 0
    // and Y with 2: X goes to 0, giving X A B Y, then Y to 2, giving X A Y B. With Y first, X
    // would push it to 3. Of two controls with the same number only the first is moved.
    std::map<int, AbstractShape *> places;
    for (int i = first; i < page->childCount(); ++i) {
        AbstractShape *shape = page->childAt(i);
        for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
            const QString place = part.owner == QLatin1String(kPlace) ? extensionIn(part.bytes->read(), kOrder) : QString();
            if (!place.isEmpty())
                places.emplace(place.toInt(), shape);
        }
    }
    for (const auto &[place, shape] : places) { // the lowest one first
        if (const int now = shape->getIndex(); place >= 0 && place < now)
            page->moveChild(now, place);
    }
}

void readControls(dml::ReadContext &c, drawing::GroupShape *page)
{
    for (xml::Children child(c.xml); child.next();) {
        const QByteArray alternate = child.alternate(), own = c.xml.fragment();
        // Alternatives that stand for this control alone are kept whole, while `own` is what
        // becomes shapes.
        const QByteArray &markup = dml::isForOneElement(alternate) ? alternate : own;
        xml::Reader reader(own);
        const int before = page->childCount();
        if (reader.readRoot()) {
            dml::ReadContext inner { reader, c.package, c.part, c.pictures, c.fonts, c.host, c.cache };
            const QString name = reader.string("name"_x);
            dml::readShapes(inner, page);
            if (page->childCount() == before + 1)
                page->childAt(before)->setNameValue(name);
        }
        if (page->childCount() == before)
            dml::keepMarkup(c, "cSld/controls", markup, QStringLiteral("control"));
        // Pictures that nobody can change within their control are only that from now on.
        if (page->childCount() != before + 1 || !controlIn(markup))
            continue;
        AbstractShape *shape = page->childAt(before);
        zav::RawParts raw = shape->rawParts();
        // A copy of the context whose raw parts are the shape's, so that the markup is kept there
        // and not with the page.
        dml::ReadContext keeper = c;
        keeper.raw = &raw;
        dml::keepMarkup(keeper, kPlace, markup, dml::shapeDigest(shape, &shape->rawParts()));
        shape->setRawParts(raw);
        if (const QString mark = markIn(markup); !mark.isEmpty())
            setGuestMark(shape, mark);
    }
}

/// As people have it now: they exchange its picture and describe it, too.
static std::unique_ptr<Node> drawnControl(dml::WriteContext &c, AbstractShape *shape)
{
    xml::Writer out;
    // The relationships move over and back again, because what the drawing adds belongs to the
    // same part as the rest. In between, `c` is without them.
    dml::WriteContext own { out, c.package, c.part, std::move(c.relationships), c.fonts, c.host };
    own.pictures = c.pictures;
    startRoot(out, "p:controls");
    dml::writeShape(own, shape);
    c.relationships = std::move(own.relationships);
    return Node::parse(out.finish());
}

/// As it looks now, without the old drawing, which has it as it was.
static QByteArray changedControl(dml::WriteContext &c, const QByteArray &markup, AbstractShape *shape, const QString &mark, const QString &order)
{
    const std::unique_ptr<Node> control = controlIn(markup);
    if (!control)
        return markup;
    control->removeAttribute("spid");
    control->setAttribute("name", shape->nameValue());
    const std::unique_ptr<Node> drawn = drawnControl(c, shape);
    const Node *const plain = drawn ? drawn->find("p:pic") : nullptr; // other shapes have a form for programs that know less
    // A hidden control, for instance, has its picture in the choice. If neither place has one, the
    // old picture stays. The extensions sit within the picture, so they can only be set after this
    // exchange.
    if (const Node *now = plain || !drawn ? plain : drawn->find("mc:AlternateContent/mc:Choice/p:pic")) {
        control->remove("p:pic");
        control->put(now->clone());
    }
    if (!mark.isEmpty())
        setExtension(control.get(), kGuest, mark);
    setExtension(control.get(), kOrder, order);
    return control->toFragment();
}

void writeControls(dml::WriteContext &c, const std::vector<AbstractShape *> &shapes, bool isOwnPage)
{
    const zav::RawParts *const page = c.raw;
    QByteArray all = isOwnPage ? dml::keptMarkup(c, "cSld/controls") : QByteArray();
    const auto isControl = [](const AbstractShape *shape) { return shape->isControlShape(); };
    for (auto at = shapes.begin(); at != shapes.end(); ++at) {
        AbstractShape *const shape = *at;
        if (!isControl(shape))
            continue;
        // Needed only while something else lies above: a control below a text gets "0", one above
        // it gets none.
        const QString order = isOwnPage && !std::all_of(at, shapes.end(), isControl) ? QString::number(at - shapes.begin()) : QString();
        c.raw = &shape->rawParts();
        const QByteArray markup = dml::keptMarkup(c, kPlace);
        const QString mark = isOwnPage ? guestMarkOf(shape) : guestMarkWithoutPage(shape);
        const bool isSame = isOwnPage && shape->rawParts().find(QLatin1String(kPlace), dml::shapeDigest(shape, &shape->rawParts())) && markIn(markup) == mark && extensionIn(markup, kOrder) == order;
        all += isSame ? markup : changedControl(c, markup, shape, mark, order);
    }
    c.raw = page;
    if (all.isEmpty())
        return;
    c.xml.start("p:controls");
    c.xml.raw(all);
    c.xml.end();
}

}
