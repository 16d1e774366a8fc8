/*
 * Adds to a presentation what scripts need beyond its main interface: renaming and copying its
 * file, mailing, page counts, picture compression, checks on objects and fonts, restoring a view,
 * and a register of named objects. Nearly everything is worked out from the presentation at the
 * time of the call. Only the register lives in this object, and it ends with it. Slides and shapes
 * count from 1 for callers and from 0 in the model.
 */
#include "vyn/automation/services/presentation_ex.h"

#include "core/base/notify_records.h"
#include "core/base/variant.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/picture_tools.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/document_properties.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/text/used_fonts.h"
#include "vyn/view/printing/print_agent.h"

#include <QFileInfo>
#include <QTemporaryDir>

#include <functional>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

class KVPresentationEx : public KCoreObject<oldapi::PresentationEx> {
    Z_MAP_BEGIN(KVPresentationEx)
    Z_ITEM(oldapi::PresentationEx)
    Z_ITEM(IKCoreObject)
    Z_ITEM_FN(iidOf<IKDocument>(), queryDocument)
    Z_MAP_END
public:
    // The presentation becomes the parent as well, and queryDocument relies on that to answer for
    // IKDocument.
    explicit KVPresentationEx(KVPresentation *presentation)
        : m_presentation(presentation)
    {
        _Create(presentation->application(), presentation);
    }

    HRESULT RenameFile(BSTR name) override
    {
        const QString wanted = bstrToQString(name);
        const QFileInfo file(m_presentation->fullPath());
        const auto isAny = [&wanted](const char *signs) {
            return std::any_of(wanted.begin(), wanted.end(), [=](QChar c) { return QLatin1String(signs).contains(c); });
        };
        // Slashes would lead into another folder and are refused as a bad argument, while the
        // signs tested next get an answer of their own: "a/b" gives E_INVALIDARG, "a:b" gives
        // RenameBadName.
        if (wanted.isEmpty() || isAny("/\\"))
            return E_INVALIDARG;
        if (isAny(":*?\"<>|")) // other systems couldn't open it
            return RenameBadName;
        if (!m_presentation->hasFile() || m_presentation->IsReadOnly())
            return E_UNEXPECTED;
        // The new name comes without an ending and keeps the old one. For "report.v2.pptx" the
        // ending is ".pptx" and the name to compare is "report.v2", so "plan" becomes "plan.pptx".
        const QString ending = file.suffix().isEmpty() ? QString() : QLatin1Char('.') + file.suffix();
        return wanted == file.completeBaseName() ? S_FALSE : m_presentation->moveFile(file.path() + QLatin1Char('/') + wanted + ending);
    }
    HRESULT SaveBackupCopy(BSTR *result) override
    {
        if (!result)
            return E_INVALIDARG;
        QTemporaryDir folder(QDir::tempPath() + QLatin1String("/vyn-copy-XXXXXX"));
        const QString path = folder.filePath(nameOfCopy(m_presentation));
        const HRESULT hr = folder.isValid() ? m_presentation->writeCopy(path, 0) : E_FAIL;
        // The folder would delete itself at the end of this method. After a success it is kept,
        // and removing the folder with the copy is up to the caller.
        folder.setAutoRemove(FAILED(hr));
        *result = SUCCEEDED(hr) ? bstrFrom(path) : nullptr;
        return hr;
    }
    HRESULT SendByMail() override { return mailPresentation(m_presentation); }
    HRESULT get_IntegrityCheckValue(BSTR *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = bstrFrom(integrityCheckValue(m_presentation->properties(CustomProperties)));
        return S_OK;
    }
    HRESULT get_PrintedPageCount(int32_t *result) override
    {
        tv_stdptr<IPrintService> pages;
        // With a null result no print service is made, and the error also keeps the line below
        // from writing through it.
        const HRESULT hr = result ? _vyCreatePrintService(m_presentation->model(), printJobOfWindow(m_presentation), pages.put()) : E_INVALIDARG;
        if (SUCCEEDED(hr))
            *result = pages->GetPageCount();
        return hr;
    }

    HRESULT CompressPictures(float pixelsPerInch, BOOL recompress, BOOL deleteCropped) override
    {
        if (pixelsPerInch < 0)
            return E_INVALIDARG;
        // Lives until the method returns, so it covers the compression and not just the search.
        const WithoutEvents inScript;
        // Collected first and changed afterwards, so the walk over the shapes is finished before
        // any of them is altered.
        std::vector<AbstractShape *> pictures;
        visitAll([&](AbstractShape *shape) {
            if (shape->isPicture() || shape->hasTable()) // cells have some, too
                pictures.push_back(shape);
        });
        return pictures.empty() ? S_OK : compressPictures(pictures, { pixelsPerInch, deleteCropped != 0, recompress != 0 });
    }
    HRESULT get_HasOleControls(BOOL *result) override
    {
        if (!result)
            return E_INVALIDARG;
        *result = 0;
        // Each shape is or-ed into the answer, which is why it has to be set to 0 first.
        visitAll([=](AbstractShape *shape) { *result |= shape->isControlShape() || KVynOleCoreObject::isObject(shape); });
        return S_OK;
    }
    HRESULT UsesMissingFont(int32_t slide, int32_t shape, BOOL *result) override
    {
        ISlide *page = m_presentation->coreDocument()->slides()->item(slide - 1);
        // Shape 0 names no shape and passes a null part on to missingFonts. A null part is thus an
        // error only if a shape was asked for.
        AbstractShape *part = page && shape ? page->getShapeTree()->childAt(shape - 1) : nullptr;
        if (!result || !page || (shape && !part))
            return E_INVALIDARG;
        *result = !missingFonts(page, part).isEmpty();
        return S_OK;
    }

    HRESULT RestoreView(int32_t slide, float zoom) override
    {
        auto *window = static_cast<KVDocumentWindow *>(m_presentation->documentWindows()->activeWindow());
        ISlide *page = m_presentation->coreDocument()->slides()->item(slide - 1);
        // Having no window is E_FAIL, even if the slide is wrong too.
        if (!window || !page)
            return window ? E_INVALIDARG : E_FAIL;
        window->selection()->SelectSlide(page, 0);
        tv_stdptr<vynoldapi::View> view;
        const HRESULT hr = window->get_View(view.put());
        // The fraction is cut off, not rounded: 66.7 becomes 66. If this step fails, the slide
        // stays selected.
        return SUCCEEDED(hr) ? view->put_Zoom(int32_t(zoom)) : hr;
    }

    HRESULT RegisterObject(IUnknown *object, BSTR name, BSTR *result) override
    {
        if (!object || !result)
            return E_INVALIDARG;
        // Objects are told apart by the pointer passed in. One that is already registered keeps
        // its first name, and the name given now is ignored.
        auto known = std::find_if(m_objects.begin(), m_objects.end(), [=](const Named &own) { return own.object == object; });
        if (known == m_objects.end()) {
            // The number makes equal names differ: "chart" twice gives "chart-1" and "chart-2".
            // Callers have to use the name returned, not the one they passed.
            const QString unique = bstrToQString(name) + QLatin1Char('-') + QString::number(++m_lastNumber);
            // The entry holds a reference until ReleaseObject or the end of this object. insert
            // may move the vector, so known has to be set anew.
            known = m_objects.insert(known, { unique, tv_stdptr<IUnknown>(object) });
        }
        *result = bstrFrom(known->name);
        return S_OK;
    }
    HRESULT RegisteredObject(BSTR name, IUnknown **result) override
    {
        // Compares the full name with its number. The caller gets a reference of its own, and the
        // register keeps the one it has.
        const auto known = std::find_if(
            m_objects.begin(), m_objects.end(), [name = bstrToQString(name)](const Named &own) { return own.name == name; });
        if (!result || known == m_objects.end())
            return E_INVALIDARG;
        *result = tv_stdptr<IUnknown>(known->object).detach();
        return S_OK;
    }
    HRESULT ReleaseObject(BSTR name) override
    {
        const auto gone = std::remove_if(
            m_objects.begin(), m_objects.end(), [name = bstrToQString(name)](const Named &own) { return own.name == name; });
        // Has to be asked before erase, which makes gone invalid.
        const bool wasThere = gone != m_objects.end();
        m_objects.erase(gone, m_objects.end());
        return wasThere ? S_OK : S_FALSE;
    }

private:
    HRESULT queryDocument(void **out) { return m_parent ? m_parent->QueryInterface(iidOf<IKDocument>(), out) : E_FAIL; }

    void visitAll(const std::function<void(AbstractShape *)> &visit) const
    {
        visitAllShapes(m_presentation->coreDocument(), visit);
    }

    struct Named {
        QString name;
        tv_stdptr<IUnknown> object;
    };
    // A plain pointer that is used without a test for null, so the presentation has to outlive
    // this object.
    KVPresentation *const m_presentation;
    std::vector<Named> m_objects;
    int m_lastNumber = 0; ///< never given twice
};

}

// The cast picks the interface before the type is lost in void, so out has to be read as
// oldapi::PresentationEx.
HRESULT createPresentationEx(KVPresentation *presentation, void **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = static_cast<oldapi::PresentationEx *>(zbase::KComObject<KVPresentationEx>::create(presentation));
    return S_OK;
}
