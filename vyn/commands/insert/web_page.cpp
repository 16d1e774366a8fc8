// Pages of the web on slides.
#include "core/api/enums.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/view/web_view.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/panes/pane_lookups.h"

namespace {

class KCommand_WebPage final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        static const NamedText step { "vyn_vynuil", "Insert Web Page", "VyWEBPAGE" };
        ChosenWebPage chosen;
        const auto page = selection::slide();
        if (!page || runDialog(WebPageDialog, nullptr, &chosen) != DialogConfirmed || chosen.address.isEmpty())
            return S_FALSE;
        zbase::tv_stdptr<vynoldapi::Shape> added;
        const HRESULT result = call.change(step, [&] { return insert(call, page->getShapeTree(), chosen, added.put()); });
        return SUCCEEDED(result) ? added->Select(KVariant(true)) : result;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setVisible(KxWebViewContainer::isAvailable()); }

    static HRESULT insert(const CommandCall &call, VynShapeTree *tree, const ChosenWebPage &chosen, vynoldapi::Shape **out)
    {
        constexpr int DialogShare = 8, Tenths = 10; // of the slide's width
        constexpr double TwipsPerPoint = 20;
        auto *presentation = static_cast<KVPresentation *>(call.window->GetPresentation());
        const QSizeF slide = getSlideSizeF(presentation->coreDocument()) / TwipsPerPoint;
        const QSizeF size = QSizeF(chosen.picture.size()).scaled(slide * DialogShare / Tenths, Qt::KeepAspectRatio);
        zbase::tv_stdptr<vynoldapi::Shapes> shapes;
        HRESULT result = createShapes(static_cast<vynoldapi::_Presentation *>(presentation), tree, shapes.put());
        if (SUCCEEDED(result))
            result = shapes->AddMediaObject(zbase::tv_bstr(linkToWebPage(chosen.address)).get(), oldapi::zavTrue, oldapi::zavFalse,
                float(slide.width() - size.width()) / 2, float(slide.height() - size.height()) / 2, float(size.width()), float(size.height()), out);
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        zbase::tv_stdptr<IKBlipAtom> picture;
        if (SUCCEEDED(result) && SUCCEEDED(tree->GetDrawingDataMgr(data.put()))
            && SUCCEEDED(data->pictureStore()->createFromImage(BlipPng, chosen.picture, picture.put())))
            shapeBehind(*out)->setPicture(drawing::pictureFill(data.get(), picture.get()));
        return result;
    }
};

}

CommandRows webPageCommands()
{
    static KCommand_WebPage command(NeedsChange | NeedsPage);
    return { { CommandRow::Document, CmdWebPage, { StateVisible, StateEnabled }, &command } };
}
