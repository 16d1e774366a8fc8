#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/io/import/outline_file.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>

using zbase::tv_stdptr;

namespace {

const NamedText outlineStep { "vyn_vynuil", "Slide(From Outline)", "VySlideFromOutline" };
const NamedText outlineTitle { "vyn_vynuil", "Insert Outline", "DgDesc_InsertOutline" };
const NamedText outlineFailure { "vyn_vynuil", "Cannot get outline from this file. There might be error in its data.",
    "VySlideFromOutlineFailed" };
const NamedText allFiles { "vyn_vynuil", "All Files", "DgDesc_AllFiles" };

/// A layout with a title and room for text, of the design that is used there.
ISlideBase *contentLayout(IPresentation *presentation, int position)
{
    constexpr int Content = 16;
    const KCoreMasterBaseVisitor masters(presentation);
    ISlide *before = position > 0 ? presentation->slides()->item(position - 1) : nullptr;
    ISlideBase *layout = before ? before->getFollowedSlide() : nullptr;
    auto *master = layout ? dynamic_cast<IMaster *>(layout->getFollowedSlide()) : masters.getSlideMaster(0);
    const auto entry = masters.find(master);
    ISlideLayout *found = entry == masters.end() ? nullptr : entry->findLayoutByType(Content);
    return found || entry == masters.end() ? found : entry->getLayout(entry->getLayoutCount() > 1 ? 1 : 0);
}

void fill(ISlide *slide, const QString &title, const std::vector<OutlineLine> &body)
{
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const PlaceholderType type = shape->placeholderType();
        const bool isTitle = type == PlaceholderTitle || type == PlaceholderCenterTitle;
        auto *text = shape->textFrame() && !isHeaderFooterType(type)
            ? dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream())
            : nullptr;
        if (isTitle && text)
            insertPlainText(text, 0, title);
        if (isTitle || !text)
            continue;
        for (const OutlineLine &line : body) {
            if (text->GetLength() > 1)
                text->InsertParagraph(text->GetLength() - 1);
            const int start = text->GetLength() - 1;
            insertPlainText(text, start, line.text);
            zav::KPropertyBagRef level(getDefaultParaPropTable());
            level.set(Pap::Level, line.level - 1);
            text->SetParaProp({ start, 0 }, level.get(), TxMerge, 0, 0);
        }
        return;
    }
}

HRESULT insertOutline(const QString &path, IPresentation *presentation, int position)
{
    const std::vector<OutlineLine> lines = readOutlineFile(path);
    for (auto line = lines.begin(); line != lines.end(); ++position) {
        const auto next = std::find_if(line + 1, lines.end(), [](const OutlineLine &one) { return !one.level; });
        tv_stdptr<ISlide> slide;
        const HRESULT hr = insertSlide(presentation, position, slide.put(), contentLayout(presentation, position));
        if (FAILED(hr))
            return hr;
        fill(slide.get(), line->text, { line + 1, next });
        line = next;
    }
    return lines.empty() ? E_FAIL : S_OK;
}

class SlidesFromOutline final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        const QString path = askForFile(nullptr, outlineTitle.text(),
            { QCoreApplication::translate("vyn_vynuil", "Outlines (*.txt *.rtf *.docx *.docm)"), allFiles.text() + QLatin1String(" (*)") });
        if (path.isEmpty())
            return E_FAIL;
        const HRESULT hr = insertBehindSelection(
            outlineStep.text(), [&](IPresentation *presentation, int position) { return insertOutline(path, presentation, position); });
        if (FAILED(hr))
            KVApplication::getInstance()->showMessage(outlineFailure.text(), BoxWarning);
        return hr;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        if (!item)
            return NotHandled;
        item->setVisible(true);
        item->setEnabled(showsSlides() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

}

CommandRows slidesFromFilesCommands()
{
    static SlidesFromOutline command;
    return { { CommandRow::Document, CmdNewSlideFromOutline, { StateVisible, StateEnabled }, &command } };
}
