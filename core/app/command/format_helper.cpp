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

bool fmt_helper::isActiveDocumentReadOnly(IKApplication *application)
{
    IKDocument *document = application ? application->activeDocument() : nullptr;
    tv_stdptr<IKPresDocumentProtection> protection;
    if (document)
        document->QueryInterface(iidOf<IKPresDocumentProtection>(), reinterpret_cast<void **>(protection.put()));
    return protection && protection->IsReadOnly();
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
