/*
 * Finds, makes and clears the extensions of an element, which are told apart by their uri alone.
 */
#include "core/chart/extensions.h"

namespace chart {

Node *extensionOf(const Node &owner, const ExtensionId &id, bool make)
{
    const Node *extensions = owner.find("c:extLst");
    for (Node *extension : extensions ? extensions->all("c:ext") : std::vector<Node *>()) {
        if (extension->attribute("uri") == QLatin1String(id.uri))
            return extension;
    }
    if (!make)
        return nullptr;
    Node *extension = const_cast<Node &>(owner).make("c:extLst")->add("c:ext");
    extension->setAttribute("uri", id.uri);
    // The prefix is declared here, on the extension, for the elements that go inside.
    extension->setAttribute((QByteArray("xmlns:") + id.prefix).constData(), id.space);
    return extension;
}

void removeFromExtension(Node &owner, const ExtensionId &id, const char *name)
{
    Node *extension = extensionOf(owner, id), *extensions = owner.find("c:extLst");
    if (!extension)
        return;
    extension->remove(name);
    if (extension->children().empty())
        extensions->remove(extension);
    // A list that lost its last extension goes too, so the owner keeps no empty shell.
    if (extensions->children().empty())
        owner.remove("c:extLst");
}

}
