#include "vyn/ui/ribbon/colors/color_commands.h"

#include "core/api/color_format.h"
#include "core/api/fill_format.h"
#include "core/api/shape_range.h"
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/format_helper.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/layer/format_guard.h"
#include "vyn/ui/formatting/extra_colors.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/ribbon/colors/color_models.h"

using zbase::tv_stdptr;

namespace {

const KCommandRegistration<KxVynFontColorCommand, KxMainWindow> font(u"KxVynFontColorCommand");
const KCommandRegistration<KxVynHighlightColorCommand, KxMainWindow> highlight(u"KxVynHighlightColorCommand");
const KCommandRegistration<KxVynFontOutlineCommand, KxMainWindow> fontOutline(u"KxVynFontOutlineCommand");
const KCommandRegistration<KxVynFillColorCommand, KxMainWindow> fill(u"KxVynFillColorCommand");
const KCommandRegistration<KxVynFillColorLineExcludedCommand, KxMainWindow> fillNoLine(u"KxVynFillColorLineExcludedCommand");
const KCommandRegistration<KxVynLineColorCommand, KxMainWindow> line(u"KxVynLineColorCommand");
const KCommandRegistration<KxVynShadowColorCommand, KxMainWindow> shadow(u"KxVynShadowColorCommand");
const KCommandRegistration<KxVyn3DColorCommand, KxMainWindow> threeD(u"KxVyn3DColorCommand");
const KCommandRegistration<KxVynSAFillColorCommand, KxMainWindow> diagramFill(u"KxVynSAFillColorCommand");
const KCommandRegistration<KxVynSALineColorCommand, KxMainWindow> diagramLine(u"KxVynSALineColorCommand");
const KCommandRegistration<KxVynSAFontColorCommand, KxMainWindow> diagramFont(u"KxVynSAFontColorCommand");

bool isTable()
{
    const drawing::AbstractShape *shape = selection::singleShape();
    return shape && shape->hasTable();
}

tv_stdptr<oldapi::ZavFillFormat> tableFill()
{
    tv_stdptr<oldapi::ZavShapeRange> range;
    tv_stdptr<oldapi::ZavFillFormat> fill;
    if (SUCCEEDED(fmt_helper::GetShapeRange(KxApplication::coreApplication(), range.put())) && range)
        range->get_Fill(fill.put());
    return fill;
}

/// Text of a whole diagram belongs to its nodes.
bool isWholeDiagram()
{
    const QList<drawing::AbstractShape *> shapes = selection::shapes();
    return std::any_of(shapes.begin(), shapes.end(), [](const drawing::AbstractShape *shape) { return shape->hasSmartArt(); });
}

bool isDiagramPart()
{
    const QList<drawing::AbstractShape *> shapes = selection::shapes();
    return !shapes.isEmpty() && std::all_of(shapes.begin(), shapes.end(), selection::isDiagramElement);
}

}

HRESULT putTableFill(const KThemeColorItem &color, bool noColor)
{
    const auto fill = tableFill();
    if (!fill)
        return E_FAIL;
    if (noColor)
        return fill->put_Visible(oldapi::zavFalse);
    fill->put_Visible(oldapi::zavTrue);
    fill->Solid();
    tv_stdptr<oldapi::ZavColorFormat> format;
    HRESULT hr = fill->get__ForeColor(format.put());
    if (SUCCEEDED(hr) && format)
        hr = SetColorToApi(format.get(), color);
    fill->put_Transparency(float(qBound(0.0, color.getTransparency(), 1.0)));
    return hr;
}

KThemeColorItem &KxVynColorCommand::remembered(int modelType)
{
    using C = drawing::Color;
    static QHash<int, KThemeColorItem> colors {
        { KxColorModel::Font, QColor(Qt::red) },
        { KxColorModel::Highlight, QColor(Qt::yellow) },
        { KxColorModel::Fill, KThemeColorItem(C::Accent1, 0.0) },
        { KxColorModel::Line, KThemeColorItem(C::Accent1, 0.0) },
    };
    if (!colors.contains(modelType))
        colors.insert(modelType, QColor(Qt::black));
    return colors[modelType];
}

KxVynColorCommand::KxVynColorCommand(QObject *host, QObject *parent, KxColorModel *model)
    : KxColorCommand(host, parent)
    , m_kind(model->modelType())
{
    setDataSource(model);
    updateColorIcon(lastColor().toQColor());
}

void KxVynColorCommand::update()
{
    const KCommandChangedBlockHelpObject block(this);
    const bool text = m_kind == KxColorModel::Font || m_kind == KxColorModel::Highlight || m_kind == KxColorModel::FontOutline;
    // Text may be open with nothing selected: its own commands know. Shapes are coloured here.
    if (text)
        KxColorCommand::update();
    else
        setEnabled(!selection::shapes().isEmpty() && !isActiveDocumentReadOnly() && !isDisableByIdMso());
    if (isEnabled() && !fitsSelection())
        setEnabled(false);
    updateColorIcon(lastColor().toQColor());
}

void KxVynColorCommand::putColor(KxColorModel *model, const KThemeColorItem &color, bool noColor)
{
    if (!model || model->modelType() != KxColorModel::Fill || !isTable())
        return KxColorCommand::putColor(model, color, noColor);
    changeInStep(KxApplication::coreApplication(), tr("Fill Effects"), [&] { putTableFill(color, noColor); });
}

void KxVynColorCommand::onIndexClicked(int index)
{
    KThemeColorItem color;
    bool none = false;
    // Colours of texts are offered again in other presentations.
    if (m_kind == KxColorModel::Font && getColorItem(color, none, index) && !none && color.type() != drawing::Color::TypeScheme) {
        KxVynExtraColors::of(KxVynExtraColors::Application)->Add(color.toQColor());
        KxVynExtraColors::of(KxVynExtraColors::Presentation)->Add(color.toQColor());
    }
    KxColorCommand::onIndexClicked(index);
}

QWidget *KxVynColorCommand::createExtendedWidget(QWidget *parent)
{
    auto *model = static_cast<KxColorModel *>(dataSource());
    model->fetchItems();
    model->updateDynamicPart();
    const auto fill = m_kind == KxColorModel::Fill && isTable() ? tableFill() : nullptr;
    if (fill) {
        // The present fill is marked.
        oldapi::ZavFillType type {};
        oldapi::ZavTriState visible = oldapi::zavTrue;
        fill->get_Type(&type);
        fill->get_Visible(&visible);
        KThemeColorItem color;
        tv_stdptr<oldapi::ZavColorFormat> format;
        if (type == oldapi::zavFillSolid && SUCCEEDED(fill->get__ForeColor(format.put())) && format)
            GetColorByApi(format.get(), &color);
        model->putIndexByThemeClr(color, !visible || !type);
    }
    return KxColorCommand::createExtendedWidget(parent);
}

KxVynFontColorCommand::KxVynFontColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynFontColorModel)
{
}

bool KxVynFontColorCommand::fitsSelection() const
{
    return !isWholeDiagram();
}

KxVynHighlightColorCommand::KxVynHighlightColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynHighlightColorModel)
{
}

bool KxVynHighlightColorCommand::fitsSelection() const
{
    return !isWholeDiagram();
}

KxVynFontOutlineCommand::KxVynFontOutlineCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynFontOutlineColorModel)
{
}

KxVynFillColorCommand::KxVynFillColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynFillColorModel)
{
}

void KxVynFillColorLineExcludedCommand::update()
{
    KxVynFillColorCommand::update();
    const drawing::AbstractShape *shape = selection::singleShape();
    setVisible(!shape || !(shape->isConnector() || shape->geometryType() == drawing::ShapeLine));
}

KxVynLineColorCommand::KxVynLineColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynLineColorModel)
{
}

KxVynShadowColorCommand::KxVynShadowColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVynShadowColorModel)
{
}

KxVyn3DColorCommand::KxVyn3DColorCommand(QObject *host, QObject *parent)
    : KxVynColorCommand(host, parent, new KxVyn3DColorModel)
{
}

KxVynSAFillColorCommand::KxVynSAFillColorCommand(QObject *host, QObject *parent)
    : KxVynFillColorCommand(host, parent)
{
    static_cast<KxColorModel *>(dataSource())->hideGradientFillEntrance(true);
}

bool KxVynSAFillColorCommand::fitsSelection() const
{
    return isDiagramPart();
}

KxVynSALineColorCommand::KxVynSALineColorCommand(QObject *host, QObject *parent)
    : KxVynLineColorCommand(host, parent)
{
    static_cast<KxColorModel *>(dataSource())->hideGradientFillEntrance(true);
}

bool KxVynSALineColorCommand::fitsSelection() const
{
    return isDiagramPart();
}

KxVynSAFontColorCommand::KxVynSAFontColorCommand(QObject *host, QObject *parent)
    : KxVynFontColorCommand(host, parent)
{
    static_cast<KxColorModel *>(dataSource())->hideGradientFillEntrance(true);
}
