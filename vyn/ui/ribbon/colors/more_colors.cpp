#include "vyn/ui/ribbon/colors/more_colors.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/format_helper.h"
#include "core/app/gallery/color_snapper.h"
#include "core/app/window/main_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/formatting/extra_colors.h"
#include "vyn/ui/ribbon/colors/color_commands.h"

namespace {

const KCommandRegistration<KxVynMoreColorCommand, KxMainWindow> more(u"KxVynMoreColorCommand");
const KCommandRegistration<KxVynSnapColorCommand, KxMainWindow> snap(u"KxVynSnapColorCommand");

struct Target {
    const char *name;
    int modelType;
    bool text;
    HRESULT (*put)(const KThemeColorItem &, bool);
    drawing::Color (*get)(FormatItem &);
};

drawing::Color solid(const drawing::Fill &fill)
{
    return fill.type() == drawing::FillSolid ? fill.color() : drawing::Color();
}

const Target targets[] = {
    { "FillColor", KxColorModel::Fill, false, PutFillColor, [](FormatItem &item) { return solid(item.fill()); } },
    { "LineColor", KxColorModel::Line, false, PutLineColor, [](FormatItem &item) { return solid(item.line().fill()); } },
    { "ShadowColor", KxColorModel::Shadow, false, PutShadowColor,
        [](FormatItem &item) {
            const drawing::EffectList effects = item.effects();
            return effects.hasOuterShadow() ? effects.getOuterShadow()->color : drawing::Color();
        } },
    { "3DColor", KxColorModel::ThreeD, false, PutThreeDColor, [](FormatItem &item) { return item.shape3D().extrusionColor(); } },
    { "FontColor", KxColorModel::Font, true, PutFontColor, [](FormatItem &item) { return solid(item.fill()); } },
    { "FontOutlineColor", KxColorModel::FontOutline, true, PutFontOutlineColor, [](FormatItem &item) { return solid(item.line().fill()); } },
    { "HighlightColor", KxColorModel::Highlight, true, PutHighlightColor, [](FormatItem &) { return drawing::Color(); } },
};

const Target *targetOf(const QString &name)
{
    const auto *found = std::find_if(std::begin(targets), std::end(targets), [&](const Target &target) { return name == QLatin1String(target.name); });
    return found == std::end(targets) ? nullptr : found;
}

}

void KxVynColorTargetCommand::update()
{
    KxLegacyTriggerCommand::update();
    // Colours of shapes are set here; no core command knows them.
    const Target *target = targetOf(zavCmd());
    if (target && !target->text)
        setEnabled(!selection::shapes().isEmpty() && !isActiveDocumentReadOnly() && !isDisableByIdMso());
}

QColor KxVynColorTargetCommand::currentTargetColor() const
{
    const Target *target = targetOf(zavCmd());
    if (!target)
        return Qt::black;
    const FormatTargetPtr items = KxFormatGetter::active().target(target->text ? FormatOptionText : FormatOptionShape);
    const KThemeColorItem shown = firstOf(items.get(), FormatReach::Owners, target->get);
    return shown.isEmpty() ? KxVynColorCommand::remembered(target->modelType).toQColor() : shown.toQColor();
}

void KxVynColorTargetCommand::applyColor(const QColor &color)
{
    const Target *target = targetOf(zavCmd());
    if (!target || !color.isValid())
        return;
    KxColorModel::addRecentColor(color);
    KxVynExtraColors::of(KxVynExtraColors::Presentation)->Add(color);
    if (target->text)
        KxVynExtraColors::of(KxVynExtraColors::Application)->Add(color);
    KxVynColorCommand::remembered(target->modelType) = color;
    m_color = color;
    // At a caret the core command colours what is typed next.
    if (target->put(color, false) == E_NOTIMPL)
        click();
}

HRESULT KxVynColorTargetCommand::Get(const GUID *, ULONG, void *, void *out)
{
    if (!out)
        return E_POINTER;
    *static_cast<ZVALUE *>(out) = toCommandColor(m_color, false);
    return S_OK;
}

void KxVynMoreColorCommand::onTriggered()
{
    QColor color = currentTargetColor();
    const bool alpha = zavCmd() == QLatin1String("FillColor") || zavCmd() == QLatin1String("LineColor");
    if (!alpha)
        color.setAlpha(255);
    if (KxApplication::getColor(&color, QString(), alpha))
        applyColor(color);
}

void KxVynSnapColorCommand::onTriggered()
{
    KxColorSnapperWidget snapper;
    if (snapper.exec())
        applyColor(snapper.getSnappedColor());
}
