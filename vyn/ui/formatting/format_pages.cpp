/*
 * Makes the properties of each page of the formatting pane and decides which groups they hold.
 * createProperty picks the class for a property type and passes on the type of the page; the add
 * methods later put groups into the pane by looking at what is selected. The flags in formatTypes
 * can be combined, so most of these tests ask for a bit and not for equality.
 */
#include "vyn/ui/formatting/format_pages.h"

#include "core/app/application/application.h"
#include "core/app/taskpane/format_boxes.h"
#include "core/chart/chart_parts.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/ui/formatting/chart_groups.h"
#include "vyn/ui/formatting/fill_group.h"

KxVynFormatOption::KxVynFormatOption(QWidget *pane, FormatOptionType type)
    : KxFormatOption(pane)
    , m_type(type)
{
}

const char *KxVynFormatOption::rawText() const
{
    // QT_TR_NOOP only marks the texts for translation and returns them as they are, so whoever
    // shows them has to translate them.
    switch (m_type) {
    case FormatOptionText:
    case FormatOptionChartText: return QT_TR_NOOP("TEXT OPTIONS");
    case FormatOptionChart: return QT_TR_NOOP("CHART OPTIONS");
    case FormatOptionBackground: return QT_TR_NOOP("BACKGROUND OPTIONS");
    case FormatOptionShape:
    case FormatOptionNone: break;
    }
    return QT_TR_NOOP("SHAPE OPTIONS");
}

KxFormatProperty *KxVynFormatOption::createProperty(FormatPropertyType type)
{
    KxFormatProperty *property = nullptr;
    switch (type) {
    case FormatPropertyFillLine: property = new KxVynFormatProperty_FillAndLine(this); break;
    case FormatPropertySize: property = new KxVynFormatProperty_SizePro(this); break;
    case FormatPropertyPicture: property = new KxVynFormatProperty_Picture(this); break;
    case FormatPropertyChart: property = new KxVynFormatProperty_Chart(this); break;
    case FormatPropertyBackground: property = new KxFormatProperty_Background(this); break;
    default: return KxFormatOption::createProperty(type);
    }
    // One class serves the shape, chart and text pages alike, so the property has to be told which
    // page it is on. What the default case returns doesn't pass here.
    property->setOptionPaneType(m_type);
    return property;
}

void KxVynFormatProperty_FillAndLine::addFill(KxFormattingTp *pane)
{
    // Also made for lines, which hide it: it stays the first, and open, for whatever is selected next.
    KxFormatProperty::addFill(pane);
    // The comparison is exact: a line selected together with a shape has more than the one flag,
    // and the fill group stays visible.
    if (pane->formatTypes() == FormatTypes(FormatLine) || chart::rowOf(charts::element().part).can & chart::PartRow::IsLine)
        setGroupVisibleMask(getGroupVisibleMask() & ~std::bitset<64>(GroupContentType::Fill));
}

void KxVynFormatProperty_SizePro::addSizeProperties(KxFormattingTp *pane)
{
    addSize(pane);
    if (!pane->isChartItem())
        useGroup(pane, GroupContentType::Position, QT_TR_NOOP("POSITION"), FormatContent::Position,
            "KxFormatGroup_POSITION");
    // One shape or group in the selection is enough for the text box, but the FormatNoText flag
    // rules it out whatever else is selected.
    if (pane->formatTypes() & (FormatTypes(FormatShape) | FormatGroup) && !(pane->formatTypes() & FormatNoText))
        addTextBox(pane);
    addAltText(pane);
}

void KxVynFormatProperty_Picture::addPicEffects(KxFormattingTp *pane)
{
    if (!(pane->formatTypes() & FormatPicture))
        return;
    KxFormatProperty_Picture::addPicEffects(pane);
    useGroup(pane, GroupContentType::PictureTransparency, QT_TR_NOOP("Picture Transparency"),
        FormatContent::PictureTransparency, "KxFormatGroup_TRANSPARENCY");
}

QIcon KxFormatProperty_Background::icon(FCS_Control_State state) const
{
    return KApplication::loadIcon(
        state == Normal ? QStringLiteral("shape_fill_line") : QStringLiteral("shape_fill_line_p"));
}

void KxFormatProperty_Background::addFill(KxFormattingTp *pane)
{
    // The pane's QueryContent answers this id with the content class that also serves shapes, and
    // that class tells by the page's type that it edits the background.
    useGroup(pane, GroupContentType::Fill, QT_TR_NOOP("FILL"), FormatContent::Fill, "KxFormatGroup_Fill",
        [this](KxFormatGroupContent *content) { return new KxPrstFillCombobox(content, this); });
}
