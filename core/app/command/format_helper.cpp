/*
 * Finds what a formatting command applies to and changes it within a named step. active picks the
 * getter of the current main window, target maps the option to shapes or text in the active view,
 * and change runs the edit over that target.
 */
#include "core/app/command/format_helper.h"

#include "core/app/application/application.h"
#include "core/app/window/main_window.h"
#include "core/edit/selected_formats.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/format_guard.h"
#include "core/layer/view.h"
#include "core/text/text_formats.h"

using namespace drawing;
using zbase::tv_stdptr;

// --- What is formatted

KxFormatGetter &KxFormatGetter::active()
{
    KxMainWindow *window = KxApplication::currentMainWindow();
    // Shared fallback when there is no window or it has no getter, so callers get a valid
    // reference either way.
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

bool KxFormatGetter::change(FormatOptionType option, const QString &step, FormatReach reach, const std::function<bool(FormatItem &)> &edit)
{
    bool isDone = false;
    changeInStep(application(), step, [&] {
        // Looked up inside the step and with forChange set; a null target leaves isDone false.
        const FormatTargetPtr items = target(option, true);
        isDone = items && changeAll(*items, reach, edit);
    });
    return isDone;
}
