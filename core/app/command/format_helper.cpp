#include "core/app/command/format_helper.h"

#include "core/api/color_format.h"
#include "core/api/shape_range.h"
#include "core/app/application/application.h"
#include "core/app/gallery/gradient_stops.h"
#include "core/app/widgets/spin_box.h"
#include "core/app/window/main_window.h"
#include "core/drawing/color.h"
#include "core/drawing/shape_range.h"
#include "core/edit/drawing_session.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/format_guard.h"
#include "core/layer/view.h"
#include "core/text/text_formats.h"

using namespace drawing;
using zbase::tv_stdptr;

namespace {

/// The drawings' own shapes behind an automation range.
QList<AbstractShape *> shapesOf(oldapi::ZavShapeRange *range)
{
    QList<AbstractShape *> shapes;
    tv_stdptr<IKShapeRange> own;
    if (range && SUCCEEDED(range->QueryInterface(iidOf<IKShapeRange>(), reinterpret_cast<void **>(own.put()))) && own)
        _gatherShapes(own.get(), GatherAsSelected, shapes);
    return shapes;
}

template <class Test>
bool any(oldapi::ZavShapeRange *range, Test &&test)
{
    const QList<AbstractShape *> shapes = shapesOf(range);
    return std::any_of(shapes.begin(), shapes.end(), test);
}

// Theme colours by their number in scripts.
constexpr int kThemeColors[] = { 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 14, 13, 16, 15 };

}

HRESULT fmt_helper::GetSelShapeRange(IKView *view, oldapi::ZavShapeRange **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    IKSelection *selection = view ? view->GetSelection() : nullptr;
    const HRESULT hr = selection ? selection->ShapeRange(out) : E_FAIL;
    return SUCCEEDED(hr) && !*out ? E_FAIL : hr;
}

HRESULT fmt_helper::GetShapeRange(IKApplication *application, oldapi::ZavShapeRange **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    if (!application)
        return E_FAIL;
    if (SUCCEEDED(GetSelShapeRange(application->activeView(), out)))
        return S_OK;
    IKCoreObject *selected = application->activeSelection();
    tv_stdptr<IKSelection> selection;
    if (!selected || FAILED(selected->QueryInterface(iidOf<IKSelection>(), reinterpret_cast<void **>(selection.put()))) || !selection)
        return E_FAIL;
    const HRESULT hr = selection->ShapeRange(out);
    return SUCCEEDED(hr) && !*out ? E_FAIL : hr;
}

bool fmt_helper::isShapeType(oldapi::ZavShapeRange *range, int type)
{
    oldapi::ZavShapeType own = oldapi::zavShapeTypeMixed;
    return range && SUCCEEDED(range->get_Type(&own)) && int(own) == type;
}

bool fmt_helper::isDiagramShape(oldapi::ZavShapeRange *range)
{
    return any(range, [](const AbstractShape *shape) { return shape->hasSmartArt(); });
}

bool fmt_helper::isDiagramElement(oldapi::ZavShapeRange *range)
{
    return any(range, [](AbstractShape *shape) {
        for (const AbstractModel *parent = shape->getParent(); parent; parent = parent->getParent()) {
            const auto *host = dynamic_cast<const AbstractShape *>(parent);
            if (host && host->hasSmartArt())
                return true;
        }
        return false;
    });
}

bool fmt_helper::isGroupShape(oldapi::ZavShapeRange *range)
{
    return any(range, [](const AbstractShape *shape) { return shape->isGroupShape(); });
}

bool fmt_helper::IsChartShapeRange(oldapi::ZavShapeRange *range)
{
    return any(range, [](const AbstractShape *shape) { return shape->hasChart() || shape->isChartElement(); });
}

bool fmt_helper::HasDmlShape(oldapi::ZavShapeRange *range)
{
    return any(range, [](const AbstractShape *shape) { return !shape->isVml(); });
}

bool fmt_helper::canChangeTransformRelationalData(oldapi::ZavShapeRange *range)
{
    const QList<AbstractShape *> shapes = shapesOf(range);
    return !shapes.isEmpty() && !isDiagramElement(range)
        && std::none_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->isChartElement() || shape->testLock(LockMove); });
}

bool fmt_helper::selectSmartArt(IKApplication *application)
{
    tv_stdptr<oldapi::ZavShapeRange> range;
    return SUCCEEDED(GetShapeRange(application, range.put())) && (isDiagramShape(range.get()) || isDiagramElement(range.get()));
}

bool fmt_helper::isActiveDocumentReadOnly(IKApplication *application)
{
    IKDocument *document = application ? application->activeDocument() : nullptr;
    tv_stdptr<IKPresDocumentProtection> protection;
    if (document)
        document->QueryInterface(iidOf<IKPresDocumentProtection>(), reinterpret_cast<void **>(protection.put()));
    return protection && protection->IsReadOnly();
}

oldapi::ZavTriState fmt_helper::checkStateTozavTriState(Qt::CheckState state)
{
    return state == Qt::PartiallyChecked ? oldapi::zavTriStateMixed : boolToZavTriState(state == Qt::Checked);
}

void fmt_helper::updateDoubleSpinBoxSuffixRelated(KDoubleSpinBoxBase *box, HRESULT read, double value, double minimum, double maximum, const QString &unit)
{
    if (box->isFocused())
        return; // the user is typing
    const QSignalBlocker quiet(box);
    box->setRange(minimum, maximum);
    if (FAILED(read) || value < minimum || value > maximum)
        return box->clear();
    box->setValue(value);
    box->setSuffix(unit.isEmpty() ? QString() : QLatin1Char(' ') + unit);
}

// --- What is formatted

KxFormatGetter &KxFormatGetter::active()
{
    KxMainWindow *window = KxApplication::currentMainWindow();
    static KxFormatGetter plain(nullptr);
    KxFormatGetter *own = window ? window->formatGetter() : nullptr;
    return own ? *own : plain;
}

IKApplication *KxFormatGetter::application() const
{
    return m_application ? m_application : KxApplication::coreApplication();
}

FormatTargetPtr KxFormatGetter::target(FormatOptionType option, bool forChange)
{
    IKView *view = application() ? application()->activeView() : nullptr;
    if (option == FormatOptionShape || option == FormatOptionChart)
        return selectedFormats(view);
    if (option != FormatOptionText && option != FormatOptionChartText)
        return nullptr;
    const TextTarget text = selectedTexts(view, forChange);
    return text.isAlive() ? formatTargetOf(text, AtCaret::Word) : nullptr;
}

HRESULT KxFormatGetter::change(FormatOptionType option, const QString &step, FormatReach reach, const FormatTarget::Visit &edit)
{
    HRESULT hr = E_FAIL;
    changeInStep(application(), step, [&] {
        if (const FormatTargetPtr items = target(option, true))
            hr = changeAll(*items, reach, edit);
    });
    return hr;
}

HRESULT GetColorByApi(oldapi::ZavColorFormat *format, Color *out)
{
    if (!format || !out)
        return E_POINTER;
    oldapi::ZavThemeColorIndex theme {};
    if (SUCCEEDED(format->get_ObjectThemeColor(&theme))) {
        for (int i = 0; i < int(std::size(kThemeColors)); ++i) {
            if (kThemeColors[i] != int(theme))
                continue;
            *out = Color(Color::SchemeColor(i));
            float brightness = 0;
            if (SUCCEEDED(format->get_Brightness(&brightness)))
                KGradientStopProxy::putBrightness(*out, double(brightness));
            return S_OK;
        }
    }
    int32_t rgb = 0;
    const HRESULT hr = format->get_RGB(&rgb);
    if (SUCCEEDED(hr))
        *out = Color::fromCOLORREF(unsigned(rgb));
    return hr;
}

HRESULT SetColorToApi(oldapi::ZavColorFormat *format, const Color &color)
{
    if (!format)
        return E_POINTER;
    if (color.type() == Color::TypeScheme && !color.isEmpty() && color.getScheme() < int(std::size(kThemeColors))) {
        const HRESULT hr = format->put_ObjectThemeColor(oldapi::ZavThemeColorIndex(kThemeColors[color.getScheme()]));
        return FAILED(hr) ? hr : format->put_Brightness(float(KGradientStopProxy::brightnessOf(color)));
    }
    const QColor shown = KThemeColorItem(color).toQColor();
    return shown.isValid() ? format->put_RGB(shown.red() | shown.green() << 8 | shown.blue() << 16) : E_INVALIDARG;
}
