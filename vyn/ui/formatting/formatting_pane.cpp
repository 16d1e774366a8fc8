/*
 * Runs the formatting pane: builds its pages when first needed, supplies what the groups hold and
 * keeps up with the selection. The command creates the pane, _updateUi builds the pages once, and
 * taskpaneUpdate then refreshes the pane or disables it. A page comes from _createOption, the
 * factory adds the groups of a property, and QueryContent makes their contents. The two background
 * buttons hand their work to page_background.
 */
#include "vyn/ui/formatting/formatting_pane.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/format_helper.h"
#include "core/app/style/draw_help.h"
#include "core/app/widgets/buttons.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/layer/format_guard.h"
#include "core/runtime/texts.h"
#include "vyn/commands/design/page_background.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/ui/formatting/chart_groups.h"
#include "vyn/ui/formatting/fill_group.h"
#include "vyn/ui/formatting/format_pages.h"
#include "vyn/ui/formatting/position_group.h"

#include <QHBoxLayout>
#include <QShowEvent>

namespace {

const KCommandRegistration<KxVynFormatCommand, KxMainWindow> formatCommand(u"KxVynFormatCommand");

struct KxVynFormatFactory final : IFormatFactory {
    void addGroups(KxFormattingTp *pane, KxFormatProperty *property) override
    {
        // The cast gives null for a property of another class, which then gets its groups from the
        // base.
        if (auto *chart = qobject_cast<KxVynFormatProperty_Chart *>(property))
            chart->addChartGroups(pane);
        else
            IFormatFactory::addGroups(pane, property);
    }
};

IFormatFactory *formatFactory()
{
    // The pane is handed a pointer, so the factory has to outlive it. It has no state, and panes
    // can share the one object.
    static KxVynFormatFactory factory;
    return &factory;
}

}

QWidget *KxVynFormatCommand::createExtendedWidget(QWidget *parent)
{
    return new KxVynTpFormatting(this, parent);
}

KxVynTpFormatting::KxVynTpFormatting(KxTpFormatCommand *command, QWidget *parent)
    : KxFormattingTp(command, parent, formatFactory())
{
}

bool KxVynTpFormatting::taskpaneUpdate(IUnknown *environment, IUnknown *object)
{
    if (!selection::slide() || !selection::mayChange()) {
        disable();
        return false;
    }
    KxFormattingTp::taskpaneUpdate(environment, object);
    // The base's update has to come first, as showChartOptions does nothing while there are no
    // pages. The flag is cleared as it is read; otherwise each later change of the selection would
    // pull the user back to the chart property.
    if (std::exchange(m_isOpened, false))
        showChartOptions();
    // The button is null until buildPages has run.
    if (m_reset)
        m_reset->setEnabled(page_background::canFollow());
    return true;
}

void KxVynTpFormatting::showEvent(QShowEvent *event)
{
    KxFormattingTp::showEvent(event);
    // Spontaneous events come from the window system, for example when a minimised window is
    // restored. They must not switch the page that the user was on.
    if (event->spontaneous())
        return;
    // On the first showing there are no pages yet, so the call below has no effect and the flag
    // leaves the work to taskpaneUpdate. On later showings the pages exist and the call works at
    // once.
    m_isOpened = options().isEmpty();
    showChartOptions();
}

/// Whoever opens the pane for an axis or a legend wants more than its colour.
void KxVynTpFormatting::showChartOptions()
{
    const chart::Part part = charts::element().part;
    if (!options().isEmpty() && (part == chart::Part::Axis || part == chart::Part::Labels || part == chart::Part::Legend || part == chart::Part::ErrorBars))
        _getOption(FormatOptionChart)->showProperty(FormatPropertyChart);
}

void KxVynTpFormatting::buildPages()
{
    const std::vector<FormatPropertyType> shape { FormatPropertyFillLine, FormatPropertyEffects, FormatPropertySize,
        FormatPropertyPicture };
    const std::vector<FormatPropertyType> text { FormatPropertyFillLine, FormatPropertyEffects, FormatPropertyTextBox };
    // Pages, and the properties within each, are added in the order given here. The text of charts
    // has the same properties as that of shapes, but a page of its own.
    const std::pair<FormatOptionType, std::vector<FormatPropertyType>> pages[] = {
        { FormatOptionShape, shape },
        { FormatOptionChart,
            { FormatPropertyFillLine, FormatPropertyEffects, FormatPropertySize, FormatPropertyChart } },
        { FormatOptionText, text },
        { FormatOptionChartText, text },
        { FormatOptionBackground, { FormatPropertyBackground } },
    };
    for (const auto &[type, properties] : pages) {
        KxFormatOption *page = _getOption(type);
        for (const FormatPropertyType property : properties)
            page->addProperty(page->getProperty(property));
        _addOption(page);
    }
    buildBackgroundButtons();
    setActiveOption(0);
}

void KxVynTpFormatting::buildBackgroundButtons()
{
    auto *all = new KContentPushButton(tr("Apply to all"), this);
    // Kept in a member because taskpaneUpdate turns it on and off, while the other button needs no
    // handling after this.
    m_reset = new KContentPushButton(tr("Reset Background"), this);
    connect(all, &QPushButton::clicked, this, &KxVynTpFormatting::onBtnApplyAllClicked);
    connect(m_reset, &QPushButton::clicked, this, &KxVynTpFormatting::onBtnResetBackground);
    buttonRow()->setSpacing(qRound(KQIVStyle::dpiScaled(8)));
    buttonRow()->setContentsMargins(0, 0, 0, qRound(KQIVStyle::dpiScaled(12)));
    buttonRow()->addWidget(all);
    buttonRow()->addWidget(m_reset);
    buttonRow()->addStretch();
}

bool KxVynTpFormatting::_refreshFormatTypes()
{
    // Each element of a chart has groups of its own.
    const chart::PartRef element = charts::element();
    // Stores the new element and compares the old one with it. Going from an axis to the legend
    // may leave the format types as they were, and still has to count as a change.
    const bool isOther = std::exchange(m_element, element) != element;
    // The base stands on the left so that || can't skip it when the element has changed.
    return KxFormattingTp::_refreshFormatTypes() || isOther;
}

bool KxVynTpFormatting::_updateUi()
{
    // The pages are built only once; later updates find them here, and the background buttons
    // aren't made twice.
    if (options().isEmpty())
        buildPages();
    // Equality and not a test of the bit: the buttons show only when the background is all that is
    // being formatted.
    _setButtonsVisible(formatTypes() == FormatTypes(FormatBackground));
    return KxFormattingTp::_updateUi();
}

KxFormatOption *KxVynTpFormatting::_createOption(FormatOptionType type)
{
    return new KxVynFormatOption(this, type);
}

HRESULT KxVynTpFormatting::QueryContent(const GUID &id, FormatPropertyType type, KxFormatGroupContent **out)
{
    // createChartGroup answers null for ids that are no group of a chart, and only then does the
    // base get to answer, with its own result code.
    if (id == FormatContent::Fill)
        *out = new KxVynFormatGroupContent_Fill(this);
    else if (id == FormatContent::Position)
        *out = new KxVynFormatGroupContent_Position(this);
    else if (id == FormatContent::Size)
        *out = new KxVynFormatGroupContent_Size(this);
    else if (KxFormatGroupContent *group = createChartGroup(this, id))
        *out = group;
    else
        return KxFormattingTp::QueryContent(id, type, out);
    return S_OK;
}

FormatTargetPtr KxVynTpFormatting::target(FormatOptionType option, bool forChange)
{
    return KxFormatGetter::active().target(option, forChange);
}

void KxVynTpFormatting::onBtnApplyAllClicked()
{
    changeInStep(KxApplication::coreApplication(), NamedText("Custom").text(), page_background::applyToAll);
}

void KxVynTpFormatting::onBtnResetBackground()
{
    // The same call as for choosing the automatic colour in the fill group.
    changeInStep(KxApplication::coreApplication(), NamedText("Background").text(), page_background::follow);
}
