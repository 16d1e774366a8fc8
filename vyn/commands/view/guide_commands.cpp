// The menu of a guide.
#include "core/layer/command_ids.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/guides/guide_lines.h"

namespace {

class GuideCommand final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        return changeGuides([id](KVynGuideLines *guides) {
            if (id == CmdNewHorizontalGuides || id == CmdNewVerticalGuides)
                guides->AddNewGuide(id == CmdNewVerticalGuides);
            else if (id != CmdDeleteGuides)
                deleteGuides(guides, id != CmdDeleteHorGuides, id != CmdDeleteVerGuides);
            else if (guides->GetCurrentGuide() >= 0)
                guides->RemoveGuide(guides->GetCurrentGuide());
        });
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setEnabled(KVApplication::getInstance()->activePresentation());
        return S_OK;
    }
    static void deleteGuides(KVynGuideLines *guides, bool vertical, bool horizontal)
    {
        for (int i = int(guides->guides().size()) - 1; i >= 0; --i) {
            if (guides->guides()[size_t(i)].vertical ? vertical : horizontal)
                guides->RemoveGuide(i);
        }
    }
};

}

HRESULT changeGuides(const std::function<void(KVynGuideLines *)> &change)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!presentation)
        return E_FAIL;
    change(KVynGuideLines::of(presentation->coreDocument()));
    presentation->documentEdited(false);
    KVApplication::getInstance()->firePresentationsChanged();
    return S_OK;
}

CommandRows guideCommands()
{
    static GuideCommand command;
    CommandRows rows;
    for (const ULONG id : { CmdNewHorizontalGuides, CmdNewVerticalGuides, CmdDeleteGuides, CmdDeleteVerGuides, CmdDeleteHorGuides, CmdDeleteAllGuides })
        rows.push_back({ CommandRow::Document, id, { StateEnabled }, &command });
    return rows;
}
