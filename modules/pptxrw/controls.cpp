#include "modules/pptxrw/controls.h"

#include "core/chart/markup_node.h"
#include "core/drawing/group_shape.h"
#include "core/markup/shape_markup.h"
#include "modules/pptxrw/kept.h"
#include "vyn/model/document/macros.h"

using chart::Node;
using drawing::AbstractShape;
using namespace xml::literals;

namespace pptxrw {

static const char kPlace[] = "control";
static const char kGuest[] = "urn:vyn:guest:"; ///< the mark follows

/// The one that brings a picture.
static const Node *controlIn(const Node &parent)
{
    for (const auto &child : parent.children()) {
        const Node *found = child->is("p:control") && child->find("p:pic") ? child.get() : controlIn(*child);
        if (found)
            return found;
    }
    return nullptr;
}

/// What its own element says, not what a stranger writes into a text.
static QString markIn(const QByteArray &markup)
{
    Node root("p:controls");
    if (std::unique_ptr<Node> whole = markup.contains(kGuest) ? Node::parse(markup) : nullptr)
        root.put(std::move(whole));
    const Node *control = controlIn(root), *extensions = control ? control->find("p:pic/p:nvPicPr/p:cNvPr/a:extLst") : nullptr;
    for (const Node *each : extensions ? extensions->all("a:ext") : std::vector<Node *>()) {
        if (const QString name = each->attribute("uri"); name.startsWith(QLatin1String(kGuest)))
            return knownGuestMark(name.mid(int(strlen(kGuest))));
    }
    return {};
}

void readControls(dml::ReadContext &c, drawing::GroupShape *page)
{
    for (xml::Children child(c.xml); child.next();) {
        const QByteArray alternate = child.alternate(), own = c.xml.fragment();
        const QByteArray &markup = alternate.isNull() ? own : alternate;
        xml::Reader reader(own);
        const int before = page->childCount();
        if (own.contains("<p:pic") && reader.readRoot()) {
            dml::ReadContext inner { reader, c.package, c.part, c.pictures, c.fonts, c.host, c.cache };
            const QString name = reader.string("name"_x);
            dml::readShapes(inner, page);
            if (page->childCount() == before + 1)
                page->childAt(before)->setNameValue(name);
        }
        if (page->childCount() != before + 1) {
            dml::keepMarkup(c, "cSld/controls", markup, QStringLiteral("control"));
            continue;
        }
        AbstractShape *shape = page->childAt(before);
        zav::RawParts raw = shape->rawParts();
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
    dml::WriteContext own { out, c.package, c.part, std::move(c.relationships), c.fonts, c.host };
    own.pictures = c.pictures;
    startRoot(out, "p:controls");
    dml::writeShape(own, shape);
    c.relationships = std::move(own.relationships);
    return Node::parse(out.finish());
}

/// As it looks now, without the old drawing, which has it as it was.
static QByteArray changedControl(dml::WriteContext &c, const QByteArray &markup, AbstractShape *shape, const QString &mark)
{
    Node root("p:controls");
    if (std::unique_ptr<Node> whole = Node::parse(markup))
        root.put(std::move(whole));
    const Node *found = controlIn(root);
    const std::unique_ptr<Node> control = found ? found->clone() : nullptr;
    if (!control)
        return markup;
    control->removeAttribute("spid");
    control->setAttribute("name", shape->nameValue());
    const std::unique_ptr<Node> drawn = drawnControl(c, shape);
    const Node *const plain = drawn ? drawn->find("p:pic") : nullptr; // other shapes have a form for programs that know less
    if (const Node *now = plain || !drawn ? plain : drawn->find("mc:AlternateContent/mc:Choice/p:pic")) {
        control->remove("p:pic");
        control->put(now->clone());
    }
    Node *const extensions = mark.isEmpty() ? nullptr : control->make("p:pic/p:nvPicPr/p:cNvPr/a:extLst");
    for (const Node *each : extensions ? extensions->all("a:ext") : std::vector<Node *>()) {
        if (each->attribute("uri").startsWith(QLatin1String(kGuest)))
            extensions->remove(each);
    }
    if (extensions)
        extensions->add("a:ext")->setAttribute("uri", QLatin1String(kGuest) + mark);
    return control->toFragment();
}

void writeControls(dml::WriteContext &c, const std::vector<AbstractShape *> &shapes, bool isOwnPage)
{
    const zav::RawParts *const page = c.raw;
    QByteArray all = isOwnPage ? dml::keptMarkup(c, "cSld/controls") : QByteArray();
    for (AbstractShape *shape : shapes) {
        if (!shape->isControlShape())
            continue;
        c.raw = &shape->rawParts();
        const QByteArray markup = dml::keptMarkup(c, kPlace);
        const QString mark = isOwnPage ? guestMarkOf(shape) : guestMarkWithoutPage(shape);
        const bool isSame = isOwnPage && shape->rawParts().find(QLatin1String(kPlace), dml::shapeDigest(shape, &shape->rawParts())) && markIn(markup) == mark;
        all += isSame ? markup : changedControl(c, markup, shape, mark);
    }
    c.raw = page;
    if (all.isEmpty())
        return;
    c.xml.start("p:controls");
    c.xml.raw(all);
    c.xml.end();
}

}
