/*
 * Two services for scripts: one saves pictures of the slides, masters and layouts of the active
 * presentation, the other lists design templates and adds to them. The drawing calls differ only
 * in how they find their page. They pass it, or null if there is none, to one shared function that
 * checks the arguments and the right to export, completes the path and saves the picture. The
 * template service keeps nothing itself and works on the shared pool.
 */
#include "vyn/automation/services/drawing_services.h"

#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/services/service_table.h"
#include "vyn/automation/services/value_list.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace {

class KVYN_DrawUtil : public KCoreObject<vynoldapi::DrawUtil> {
    Z_MAP_BEGIN(KVYN_DrawUtil)
    Z_ITEM(vynoldapi::DrawUtil)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT DrawSlide(int32_t slide, BSTR picture, int32_t width, int32_t height) override
    {
        KPresentation *document = shown();
        // Scripts count from 1 and the model from 0, so slide 1 is item 0. A missing presentation
        // or slide goes on as null, which draw() answers with E_INVALIDARG.
        return draw(document ? document->slides()->item(slide - 1) : nullptr, picture, { width, height });
    }
    HRESULT DrawMaster(int32_t design, BSTR picture, int32_t width, int32_t height) override
    {
        KPresentation *document = shown();
        return draw(document ? document->designs()->masterItem(design - 1) : nullptr, picture, { width, height });
    }
    HRESULT DrawLayout(int32_t design, int32_t layout, BSTR picture, int32_t width, int32_t height) override
    {
        KPresentation *document = shown();
        IMaster *master = document ? document->designs()->masterItem(design - 1) : nullptr;
        // Both numbers count from 1: design 2, layout 1 is layout 0 of master 1. The layout is
        // looked up only if the master was found.
        return draw(master ? KCoreMasterBaseVisitor(document).getLayout(master, layout - 1) : nullptr, picture, { width, height });
    }

private:
    static KPresentation *shown()
    {
        const KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        return presentation ? presentation->coreDocument() : nullptr;
    }
    // Callers find the page through shown(), so a page that is not null also means that there is
    // an active presentation for the calls below.
    static HRESULT draw(ISlideBase *page, BSTR picture, const QSize &size)
    {
        constexpr int Largest = 10000;
        if (!page || size.isEmpty() || size.width() > Largest || size.height() > Largest || !SysStringLen(picture))
            return E_INVALIDARG;
        // Comes after the arguments are checked, so a wrong call gets E_INVALIDARG whether or not
        // exporting is allowed.
        if (!mayDo(KVApplication::getInstance()->activePresentation(), RightExport))
            return E_ACCESSDENIED;
        const FileForOthers forOthers(KVApplication::getInstance()->activePresentation());
        QString path = bstrToQString(picture);
        // If the path is a folder, the file is named after the page. Characters that Windows does
        // not allow in file names become underscores: a page called "Q1/Q2" is saved as Q1_Q2.png
        // in that folder.
        if (QFileInfo(path).isDir()) {
            const WCHAR *name = nullptr;
            page->getName(&name);
            path += QLatin1Char('/') + toQString(name).replace(QRegularExpression(QStringLiteral("[/\\\\:*?\"<>|]")), QStringLiteral("_"));
        }
        // Saving picks the picture format by the extension, so a path without one gets .png:
        // "slide" becomes "slide.png".
        if (QFileInfo(path).suffix().isEmpty())
            path += QLatin1String(".png");
        return KDrawUtil4IO(page).image(size).save(path) ? S_OK : STG_E_WRITEFAULT;
    }
};

class TemplatePool : public KCoreObject<vynoldapi::DesignTemplatePool> {
    Z_MAP_BEGIN(TemplatePool)
    Z_ITEM(vynoldapi::DesignTemplatePool)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Templates(VARIANT *result) override { return pathsOf(pool().available(), result); }
    HRESULT get_Recent(VARIANT *result) override { return pathsOf(pool().recent(), result); }
    HRESULT AddTemplate(BSTR path, BSTR *result) override
    {
        // A null result or an empty path never reaches the pool and gives E_INVALIDARG, as does a
        // path for which the pool returns nothing. A template that comes back without a design
        // gives E_FAIL.
        KVDesignTemplate *added = result && SysStringLen(path) ? pool().AddTemplate(bstrToQString(path)) : nullptr;
        if (!added || !added->design())
            return added ? E_FAIL : E_INVALIDARG;
        pool().AddRecent(added);
        added->release();
        *result = bstrFrom(added->name());
        return S_OK;
    }

private:
    // Scripts get the paths and not the templates themselves, in the order in which the pool lists
    // them.
    static HRESULT pathsOf(const std::vector<KVDesignTemplate *> &templates, VARIANT *result)
    {
        QStringList paths;
        for (const KVDesignTemplate *one : templates)
            paths.append(one->path());
        return listOf(paths, result);
    }
    static KVDesignTemplatePool &pool() { return KVDesignTemplatePool::instance(); }
};

}

IKCoreObject *createDrawUtil(IKCoreObject *parent)
{
    return makeService<KVYN_DrawUtil>(parent);
}

IKCoreObject *createDesignTemplatePool(IKCoreObject *parent)
{
    return makeService<TemplatePool>(parent);
}
