/*
 * Handles the icons in empty placeholders on slides: it lights the one under the pointer, and on a
 * press selects the placeholder and starts the matching insert command. Mouse events go to the
 * icons first and then to the editing of text, from which this filter derives. Placeholders that
 * take no text leave mouse, keys and characters to other handlers. The command runs from the event
 * loop, after the press has been dealt with.
 */
#include "vyn/interaction/selection/placeholder_icons.h"

#include "core/drawing/shape.h"
#include "core/layer/application.h"
#include "core/layer/command.h"
#include "core/layer/context.h"
#include "core/layer/layer_control.h"
#include "core/layer/selection.h"
#include "core/layer/view.h"
#include "core/runtime/services.h"
#include "core/text/text_frame_control.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/textview/placeholder_prompts.h"
#include "vyn/view/controls/document_control.h"

#include <QCoreApplication>
#include <QTimer>

using Icons = KVynObjectPlaceholderPictViewer;

// Serves as a test as well: 0 means that the code is no icon, and onIcon() relies on this to sort
// out other hits.
static uint32_t commandOf(int icon)
{
    switch (icon) {
    case Icons::Chart:
        return 41098;
    case Icons::Table:
        return 7047;
    case Icons::Picture:
        return 41100;
    case Icons::Media:
        return 7074;
    case Icons::SmartArt:
        return 41252;
    default:
        return 0;
    }
}

static void sendPlaceholderUsageEvent(const drawing::AbstractShape *shape, int icon)
{
    static const QMap<int, QString> places { { PlaceholderObject, QStringLiteral("contentplaceholder") },
        { PlaceholderChart, QStringLiteral("chartplaceholder") }, { PlaceholderTable, QStringLiteral("tableplaceholder") },
        { PlaceholderDiagram, QStringLiteral("smartartplaceholder") }, { PlaceholderMedia, QStringLiteral("mediaplaceholder") },
        { PlaceholderPicture, QStringLiteral("pictureplaceholder") } };
    static const QMap<int, QString> contents { { Icons::Chart, QStringLiteral("_insert_chart") }, { Icons::Table, QStringLiteral("_insert_table") },
        { Icons::Picture, QStringLiteral("_insert_picture") }, { Icons::Media, QStringLiteral("_insert_media") },
        { Icons::SmartArt, QStringLiteral("_insert_smartart") } };
    const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
    const QString place = own && own->placeholder() ? places.value(own->placeholderType()) : QString();
    // Shapes that are no placeholders, or of a type not in the table, send nothing. A chart icon
    // in a content placeholder gives
    // "insert_object_from_placeholder:contentplaceholder_insert_chart".
    if (!place.isEmpty())
        ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("command_click"),
            { { "command", QStringLiteral("insert_object_from_placeholder:") + place + contents.value(icon) }, { "type", "3" }, { "component", "vyn" } });
}

bool VynPlaceholderFilter::isOnSlide() const
{
    return control()->getContext()->getLayoutType() == SlideView;
}

bool VynPlaceholderFilter::takesNoText() const
{
    const auto *shape = dynamic_cast<drawing::AbstractShape *>(control()->textFrame()->getParent());
    return isOnSlide() && shape && isFakeTextFrameSp(shape);
}

HRESULT VynPlaceholderFilter::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    drawing::AbstractTextframeVisual *visual = textframeVisual();
    // Once there is text, the icons are no longer asked and the mouse belongs to the text.
    if (isOnSlide() && visual && !visual->hasText()) {
        const HRESULT result = onIcon(event, visual->hitTestSelf(QPointF(x, y)).code);
        if (result != NotHandled)
            return result;
    }
    return takesNoText() ? HRESULT(NotHandled) : VynTextEditFilter::OnMouse(event, shift, x, y);
}

HRESULT VynPlaceholderFilter::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    return takesNoText() ? HRESULT(NotHandled) : VynTextEditFilter::OnKeyboard(event, key, shift);
}

HRESULT VynPlaceholderFilter::OnWideChar(ULONG character)
{
    return takesNoText() ? HRESULT(NotHandled) : VynTextEditFilter::OnWideChar(character);
}

HRESULT VynPlaceholderFilter::onIcon(ZAV_MouseEvent event, int hit)
{
    // The hit test also gives codes for places in the text. They become 0, so that leaving an icon
    // for the text puts its light out.
    const int icon = commandOf(hit) ? hit : 0;
    // Redraws only when the icon changes, not with each move. Other events don't get to the
    // exchange and leave m_hovered alone.
    if (event == MouseMove && std::exchange(m_hovered, icon) != icon)
        TxInvalidateRect(nullptr, 0); // The one under the pointer is lit.
    if (!icon || (event != MouseMove && event != MousePress))
        return NotHandled;
    if (event == MousePress)
        insert(icon);
    // Both moving over an icon and pressing it end here, so the editing of text doesn't set its
    // own cursor or take the press.
    return SetCursor(CursorHand);
}

void VynPlaceholderFilter::insert(int icon)
{
    AbstractLayerControl *root = m_layerControl;
    // The window is known only to the topmost control, so this climbs until there is none above.
    // If that isn't a control of a document, nothing is inserted.
    while (AbstractLayerControl *above = root->getSupLayerControl())
        root = above;
    const auto *document = dynamic_cast<VynAbstractDocumentControl *>(root);
    IKWindow *window = document ? document->getWindow() : nullptr;
    if (!window || !m_layerControl->canEdit())
        return;
    AbstractModel *placeholder = control()->textFrame()->getParent();
    sendPlaceholderUsageEvent(dynamic_cast<drawing::AbstractShape *>(placeholder), icon);
    // Selected in the layer above the text, as a whole shape, and before the command runs, so that
    // it finds the placeholder selected.
    m_layerControl->getSupLayerControl()->getSelection()->selectModel(placeholder, ReplaceSelection);
    // The command may ask for a file; until then the press has to be over.
    const zbase::tv_stdptr<IKMainWindow> main = window->GetMainWindow();
    // The lambda holds the main window and the number of the command but not this filter, which
    // may be gone when it runs. With a delay of 0 it runs as soon as control is back in the event
    // loop.
    QTimer::singleShot(0, qApp, [main, id = commandOf(icon)] {
        const GUID group = commandGroup(id);
        if (IActionTarget *target = main ? main->actionTarget() : nullptr)
            target->Exec(&group, id, OLECMDEXECOPT_DODEFAULT, nullptr);
    });
}
