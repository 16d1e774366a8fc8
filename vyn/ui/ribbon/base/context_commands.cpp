/*
 * Decides when some ribbon commands are visible, enabled or updated at all. The shape button turns
 * each selected shape into a type name and compares it with the names set through its property.
 * The list command asks its entries, and the toolbar group asks its window.
 */
#include "vyn/ui/ribbon/base/context_commands.h"

#include "core/app/command/command_factory.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "vyn/commands/dispatch/selection.h"

namespace {
const KCommandRegistration<KxVynContextCommand, KxMainWindow> context(u"KxVynContextCommand");
const KCommandRegistration<KxVynToolbarGroupCommand, KxMainWindow> group(u"KxVynToolbarGroupCommand");
const KCommandRegistration<KxVynListCommand, KxMainWindow> list(u"KxVynListCommand");

// The first match wins, so the order matters: an SVG that also counts as a picture is still "Svg".
// What is a picture or has graphic data and matched nothing earlier gets an empty name.
QString typeOf(const drawing::AbstractShape *shape)
{
    if (shape->hasSvg())
        return QStringLiteral("Svg");
    if (shape->hasInk())
        return QStringLiteral("Ink");
    if (shape->hasMedia())
        return shape->mediaType() == drawing::MediaVideoFile || shape->mediaType() == drawing::MediaQuickTime ? QStringLiteral("Movie") : QStringLiteral("Sound");
    if (shape->isTextBox())
        return QStringLiteral("TextBox");
    return shape->isPicture() || shape->hasGraphicData() ? QString() : QStringLiteral("Graphic");
}
}

void KxVynContextCommand::setVisibleInShapeTypes(const QString &types)
{
    // Spaces are dropped first, so "Svg, Ink" gives the entries "Svg" and "Ink". The later
    // comparison heeds upper and lower case.
    m_types = QString(types).remove(QLatin1Char(' ')).split(QLatin1Char(','));
}

void KxVynContextCommand::copyProperties(KCommand *target)
{
    KxLegacyTriggerCommand::copyProperties(target);
    if (auto *context = qobject_cast<KxVynContextCommand *>(target))
        context->m_types = m_types;
}

void KxVynContextCommand::zavUpdate(IActionTarget *)
{
    const QList<drawing::AbstractShape *> shapes = selection::shapes();
    // std::all_of is true for an empty list, hence the separate test. Shapes with an empty type
    // never object: for "Svg", an SVG with a plain picture shows the button, an SVG with a text
    // box hides it.
    setVisible(!shapes.isEmpty() && std::all_of(shapes.begin(), shapes.end(), [this](const drawing::AbstractShape *shape) {
        const QString type = typeOf(shape);
        return type.isEmpty() || m_types.contains(type);
    }));
}

void KxVynListCommand::update()
{
    bool offers = false;
    for (int i = 0; i < count(); ++i) {
        // Each entry is refreshed before it is asked, and the loop does not stop at the first
        // enabled one, so the later ones are refreshed too.
        subCommand(i)->instantUpdate();
        offers = offers || subCommand(i)->isEnabled();
    }
    setEnabled(offers && !isDisableByIdMso());
}

bool KxVynToolbarGroupCommand::canUpdate() const
{
    const KxMainWindow *window = mainWindow();
    return KxToolbarGroupCommand::canUpdate() && window && window->isVisible();
}
