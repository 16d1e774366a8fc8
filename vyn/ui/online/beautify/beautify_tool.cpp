#include "vyn/ui/online/beautify/beautify_tool.h"

#include "core/app/application/application.h"
#include "core/drawing/shape.h"
#include "core/layer/application.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/units/diagram_filter.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/online/beautify/diagram_help_bar.h"

namespace beautify {

BeautifyToolImpl::BeautifyToolImpl(IKApplication *application)
    : KxAppCoreNotify(application, this)
{
    if (KxApplication *program = KxApplication::instance())
        program->setAiBeautifyTool(this);
}

BeautifyToolImpl::~BeautifyToolImpl()
{
    KxApplication *program = KxApplication::instance();
    if (program && program->GetAiBeautifyTool() == this)
        program->setAiBeautifyTool(nullptr);
}

bool BeautifyToolImpl::appCoreNotify(IKApplication *, zavNotify *notify)
{
    const QString addon = QStringLiteral("zaivyn");
    if (notify->code == ZavVirtualDiagramHelpBarNotify::Shown && !std::exchange(m_isLoaded, true) && zpluginconfig::isPluginConfiged(addon))
        KPluginManager::getInstance()->load(addon);
    return true;
}

IBeautifyDiagramFilter *BeautifyToolImpl::diagramFilter()
{
    return activeDiagramFilter();
}

/// The last code of a unit's type: "i" is a picture of text, "d" and "j" are texts that people write themselves.
static QString lastCode(drawing::AbstractShape *shape)
{
    return UnitDescriptor(shape).unitType().section(QLatin1Char('_'), -1);
}

bool BeautifyToolImpl::isPresetTextEdited(drawing::AbstractShape *shape)
{
    ShapeTags tags(shape);
    const WmTags design(&tags);
    const QString code = lastCode(shape), text = shapeText(shape).simplified();
    if (!design.isBeautified() || code == QLatin1String("d") || code == QLatin1String("j"))
        return true;
    if (code == QLatin1String("i") || code == QLatin1String("h") || isDiagramElementCode(code) || text.isEmpty())
        return false;
    return text != design.presetText().simplified();
}

void BeautifyToolImpl::applyPresetText(drawing::AbstractShape *shape, bool remove)
{
    ShapeTags tags(shape);
    const WmTags design(&tags);
    const bool fits = shape && design.isBeautified() && lastCode(shape) != QLatin1String("i") && tags.value("ZAV_WM_UNIT_NOCLEAR") != QLatin1String("1");
    if (!fits || (remove ? isPresetTextEdited(shape) : !shapeText(shape).isEmpty()))
        return;
    const QString text = remove ? QString() : design.presetText();
    if (!remove && text.isEmpty())
        return;
    static const NamedText name { "vyn_vynuil", "Change Text", "VyPresetText" };
    KTransToolGuard step(selection::transactionTool(), name);
    step.done = SUCCEEDED(setShapeText(shape, text));
}

}
