/*
 * Asks for a file, reads it as the lines of an outline and turns these into slides behind the
 * selected ones. The reading ends before anything is inserted, so a file that was not read through
 * leaves the presentation as it was. The inserting then runs in the step that
 * insertBehindSelection opens, with a LongStep inside that people can stop.
 */
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/import/outline_slides.h"

#include <memory>

using zbase::tv_stdptr;

namespace {

const NamedText outlineStep { "Slide(From Outline)" };
const NamedText outlineTitle { "Insert Outline" };
const NamedText outlineFailure { "Cannot get outline from this file. There might be error in its data." };

class KCommand_NewSlideFromOutline final : public SlideMakingCommand {
    using SlideMakingCommand::SlideMakingCommand;
    HRESULT run(const CommandCall &) override
    {
        static constexpr struct {
            NamedText name;
            const char *patterns;
        } kinds[] = { { "All Outline", "*.txt *.rtf *.docx *.docm *.doc *.odt" },
            { "Text Files", "*.txt" }, { "RTF Files", "*.rtf" },
            { "Microsoft Word Document", "*.docx *.doc" },
            { "Microsoft Word Macro-Enabled Document", "*.docm" },
            { "All Files", "*" } };
        QStringList filters;
        for (const auto &kind : kinds)
            filters << QStringLiteral("%1 (%2)").arg(kind.name.text(), QLatin1String(kind.patterns));
        const QString path = askForFile(nullptr, outlineTitle.text(), filters);
        if (path.isEmpty())
            return E_FAIL;
        // Both lines and path are captured by value, so the reading owns what it writes to and
        // does not depend on the locals of this call.
        const auto lines = std::make_shared<std::vector<OutlineLine>>();
        if (findOut(outlineTitle.text(), [lines, path] { *lines = readOutlineFile(path); }, path) != S_OK)
            return S_FALSE;
        const HRESULT hr = insertBehindSelection(outlineStep, [&](IPresentation *presentation, int position) {
            LongStep step(KVApplication::getInstance()->activePresentation(), outlineStep);
            const HRESULT inserted = insertOutline(*lines, presentation, position);
            // The step counts as done only if the insert succeeded and nobody stopped it. A stop
            // is answered with S_FALSE, which FAILED does not take for a failure, so it is not
            // reported as an error in the file.
            step.done = SUCCEEDED(inserted) && !step.isStopped();
            return step.isStopped() ? S_FALSE : inserted;
        });
        if (FAILED(hr))
            KVApplication::getInstance()->showMessageBox(outlineFailure.text(), BoxWarning);
        return hr;
    }
};

}

static KCommand_NewSlideFromOutline command({ "NewSlideFromOutline" });
