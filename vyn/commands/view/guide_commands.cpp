// The menu of a guide.
#include "vyn/api/application/application.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/guides/guide_lines.h"

namespace {

enum Id : ULONG {
    NewHorizontal = 3090,
    NewVertical = 3091,
    DeleteOne = 3093,
    DeleteVertical = 3094,
    DeleteHorizontal = 3095,
    DeleteAll = 3096
};

class GuideCommand final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG id, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        return changeGuides([id](KVynGuideLines *guides) {
            if (id == NewHorizontal || id == NewVertical)
                guides->AddNewGuide(id == NewVertical);
            else if (id != DeleteOne)
                deleteGuides(guides, id != DeleteHorizontal, id != DeleteVertical);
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
    for (const ULONG id : { NewHorizontal, NewVertical, DeleteOne, DeleteVertical, DeleteHorizontal, DeleteAll })
        rows.push_back({ CommandRow::Document, id, { StateEnabled }, &command });
    return rows;
}
