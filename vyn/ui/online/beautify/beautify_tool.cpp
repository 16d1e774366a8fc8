/*
 * Loads the design add-on when a selected slide gives it something to do, and handles the prompts
 * that designs leave in text shapes. The watcher hears of activated windows, subscribes to their
 * selections and, at a selection change, searches the last selected slide for diagrams until the
 * add-on has been requested once. The tool registers itself with the application so that other
 * code can reach it. Its text methods tell prompts from people's own words by the tags on a shape.
 */
#include "vyn/ui/online/beautify/beautify_tool.h"

#include "core/app/application/application.h"
#include "core/drawing/shape.h"
#include "core/base/notify_codes.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/interaction/units/diagram_filter.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/units/diagram_units.h"
#include "vyn/ui/online/beautify/diagram_help_bar.h"

namespace beautify {

// ---- When it is needed

KxBeautifyNeedLoad::KxBeautifyNeedLoad(KVApplication *application)
    : KxWindowsCoreNotify(application->windows(), nullptr)
{
}

bool KxBeautifyNeedLoad::windowsActiveNotify(IKWindow *window, zavNotify *)
{
    const auto document = zbase::queryInterface<vynoldapi::DocumentWindow>(window);
    zbase::tv_stdptr<vynoldapi::Selection> selection;
    // From here on changes of this selection arrive in coreNotify(). Windows without a document
    // are passed over, and once the add-on was requested no more are added.
    if (!m_isLoaded && document && SUCCEEDED(document->get_Selection(selection.put())))
        addCoreObject(selection.get());
    return true;
}

bool KxBeautifyNeedLoad::coreNotify(zavNotify *notify)
{
    const QString addOn = QStringLiteral("zaivyn");
    // The search through the slide's shapes is the costly part, so it comes after these checks.
    if (notify->code != NotifySelectionChanged || m_isLoaded || !KPluginManager::isThere(addOn))
        return true;
    const std::vector<ISlide *> slides = selection::slides();
    SlideDiagrams units(slides.empty() ? nullptr : slides.back());
    units.collect();
    if (!units.records().empty() || units.hasUnmarkedShape()) {
        // Set before loading, so that a selection change during the load does not start another. A
        // load that fails is not tried again either.
        m_isLoaded = true;
        KPluginManager::getInstance()->load(addOn);
    }
    return true;
}

// ---- The tool

BeautifyToolImpl::BeautifyToolImpl(KVApplication *application)
    : m_needLoad(application)
{
    if (KxApplication *program = KxApplication::instance())
        program->setAiBeautifyTool(this);
}

BeautifyToolImpl::~BeautifyToolImpl()
{
    KxApplication *program = KxApplication::instance();
    // Another tool may have taken the place since; only this one's own registration is withdrawn.
    if (program && program->GetAiBeautifyTool() == this)
        program->setAiBeautifyTool(nullptr);
}

IBeautifyDiagramFilter *BeautifyToolImpl::diagramFilter()
{
    return activeDiagramFilter();
}

/// The last code of a unit's type: "i" is a picture of text, "d" and "j" are texts that people write themselves.
static QString lastCode(drawing::AbstractShape *shape)
{
    // The part after the last underscore: "a_b_i" gives "i", and a type without underscores is
    // returned whole.
    return UnitDescriptor(shape).unitType().section(QLatin1Char('_'), -1);
}

/// The title of a table of contents, which designs write themselves: it stays, and never comes as a prompt.
static bool isContentsTitle(const QString &text)
{
    // Spaces around the word do not matter; a space within it makes it a different text.
    return text.simplified() == QStringLiteral(u"\u76EE\u5F55");
}

bool BeautifyToolImpl::isPresetTextEdited(drawing::AbstractShape *shape)
{
    ShapeTags tags(shape);
    const WmTags design(&tags);
    const QString code = lastCode(shape), text = shapeText(shape).simplified();
    // A shape that no design has touched, or one made for people's own text, counts as edited even
    // when empty. So this has to stand before the check for empty text.
    if (!design.isBeautified() || code == QLatin1String("d") || code == QLatin1String("j"))
        return true;
    if (code == QLatin1String("i") || code == QLatin1String("h") || isDiagramElementCode(code) || text.isEmpty())
        return false;
    // Runs of spaces are ignored: with the prompt "Add title", the text " Add  title" is unedited
    // and "Plans" is edited.
    return isContentsTitle(text) || text != design.presetText().simplified();
}

void BeautifyToolImpl::applyPresetText(drawing::AbstractShape *shape, bool remove)
{
    ShapeTags tags(shape);
    const WmTags design(&tags);
    // The tag that forbids clearing also keeps a prompt from being put in.
    const bool fits = shape && design.isBeautified() && lastCode(shape) != QLatin1String("i") && tags.value("ZAV_WM_UNIT_NOCLEAR") != QLatin1String("1");
    // Removing takes only a text that is still the prompt, and filling only an empty shape, so
    // words that people wrote are kept either way.
    if (!fits || (remove ? isPresetTextEdited(shape) : !shapeText(shape).isEmpty()))
        return;
    const QString text = remove ? QString() : design.presetText();
    // Without a prompt there is nothing to fill in, and no change is started.
    if (!remove && (text.isEmpty() || isContentsTitle(text)))
        return;
    selection::change("Change Text", [&] { return setShapeText(shape, text); });
}

}
