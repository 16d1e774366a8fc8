/*
 * Exports presentations as PDF files, for the user and for scripts, and gathers what a print job
 * needs to know of the active window. The user's way leads through a file dialog and a progress
 * dialog, the scripts' way through ExportPdfRange without either; both meet in exportPdf, which
 * fills settings and job for the exporter. The exporter reports to the progress object and learns
 * from the same calls whether to stop. Slide numbers of -1 stand for the whole presentation.
 */
#include "vyn/api/presentation/output/output.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/progress_dialog.h"
#include "core/base/notify.h"
#include "core/base/parameters.h"
#include "core/layer/shell_service.h"
#include "vyn/api/application/application.h"
#include "vyn/api/presentation/presentation.h"
#include "vyn/api/windows/document_windows.h"
#include "vyn/io/pdf/pdf_exporter.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/printing/print_agent.h"

#include <QCoreApplication>
#include <QFileInfo>

using zbase::adoptPtr;
using zbase::tv_stdptr;

namespace {

QString text(const char *source)
{
    return QCoreApplication::translate("vyn_vyncore", source);
}

/// Shows an export in the progress dialog, which also says whether to stop.
class DialogProgress : public zbase::KFakeUnknown<IKPdfExportNotify> {
public:
    // The dialog is shown without waiting for it, as the export runs in the caller meanwhile. The
    // maximum of 100 fits the percentages that Notify passes on.
    explicit DialogProgress(const QString &name) : m_dialog(adoptPtr(new KxPrintProgressDlg))
    {
        m_dialog->setWindowTitle(text("Export to PDF"));
        m_dialog->SetDocumentName(wstr(name));
        m_dialog->SetMaximum(100);
        m_dialog->QDialog::show();
    }
    ~DialogProgress() { m_dialog->QDialog::hide(); }
    HRESULT Notify(int32_t code, VARIANT parameter, VARIANT *result) override
    {
        if (code == Percent)
            m_dialog->SetValue(parameter.lVal);
        // The result is only written once the user has aborted; until then it keeps what the
        // exporter put there, which has to mean going on.
        if ((code == MayCancel || code == PhaseStarts) && result && m_dialog->IsAborted()) {
            result->vt = VT_BOOL;
            result->boolVal = VARIANT_TRUE;
        }
        return S_OK;
    }

private:
    tv_stdptr<KxPrintProgressDlg> m_dialog;
};

}

QString exportFailureText(const QString &path, HRESULT hr)
{
    const char *reason = hr == E_ACCESSDENIED             ? "you may not write there"
        : hr == E_DISKFULL || hr == STG_E_MEDIUMFULL ? "the disk is full"
        : hr == E_INVALIDARG                         ? "there are no slides to show"
                                                     : "the file could not be written";
    // Both parts go in with one call of arg, so a file name that contains %2 isn't taken for a
    // place to fill.
    return text("“%1” can't be written: %2. The presentation is unchanged.").arg(QFileInfo(path).fileName(), text(reason));
}

bool mayFixPages(KVPresentation *presentation)
{
    IKCoreObject *sender = static_cast<vynoldapi::_Presentation *>(presentation);
    // The last value starts as 0; a listener that refuses sets it to something else, which is read
    // once FireCoreNotify returns.
    zavNotfiyArg2<IKCoreObject *, int> notice(NotifyBeforeFixedPages, sender, sender, 0);
    sender->FireCoreNotify(&notice);
    return !notice.a2;
}

PrintJob printJobOfWindow(KVPresentation *presentation)
{
    PrintJob job;
    KPresentation *document = presentation->coreDocument();
    const AbstractContext *view = document ? document->getActiveContext() : nullptr;
    auto *selection = view ? documentSelection(document, view) : nullptr;
    // Without an active view or a selection the job stays as it was made.
    if (!selection)
        return job;
    ISlide *shown = getViewSlide(document, view);
    if (shown)
        document->slides()->indexOf(shown, &job.choice.current);
    SlideContainerSelection *slides = selection->getActiveSlideContainerSelection();
    for (SlideLayer *layer : slides ? slides->getSelectedSlides() : std::vector<SlideLayer *>()) {
        int index = -1;
        // Layers that don't lead to a slide, or lead to one the document's list doesn't know, are
        // left out, so selected holds only positions that indexOf has confirmed.
        auto *slide = dynamic_cast<ISlide *>(getSlideBase(layer));
        if (slide && SUCCEEDED(document->slides()->indexOf(slide, &index)))
            job.choice.selected.push_back(index);
    }
    return job;
}

HRESULT exportPdf(KVPresentation *presentation, const QString &path, int first, int last, IKPdfExportNotify *progress,
    const QString &openPassword, const QString &rightsPassword)
{
    PdfSettings settings;
    settings.openPassword = openPassword;
    settings.rightsPassword = rightsPassword;
    // Which rights the document withholds comes from the settings of the program, not from the
    // caller.
    settings.withheld = presentation->application()->settings()->number(Setting::PdfRights);
    PrintJob job;
    job.wholePage = true;
    job.first = first;
    job.last = last;
    return KVynPdfExporter(presentation->model(), settings).ExportPdfFile(path, job, progress);
}

HRESULT exportPdfByUser(KVPresentation *presentation)
{
    KVApplication *application = presentation->application();
    const auto shell = application->shellService();
    if (!shell)
        return E_FAIL;
    const QFileInfo file(presentation->fullPath());
    KROStringsMapImpl parameters;
    parameters.addString(QStringLiteral("Title"), text("Export to PDF"));
    parameters.addString(QStringLiteral("InitialDir"),
        presentation->hasFile() ? file.path() : application->settings()->text(Setting::DefaultFileLocation));
    parameters.addString(QStringLiteral("DefaultFileName"), file.completeBaseName());
    parameters.addString(QStringLiteral("Filter"), text("PDF document") + QStringLiteral("|*.pdf"));
    tv_stdptr<IROStringsMap> answer;
    if (shell->InputBox(0x3001 /* a file to save */, &parameters, answer.put()) != 1 || !answer)
        return S_FALSE;
    const QString path = mapValue(answer.get(), u"FileNames");
    // The block ends the progress dialog before a message box can come up.
    HRESULT hr = S_OK;
    {
        DialogProgress progress(QFileInfo(path).fileName());
        hr = exportPdf(presentation, path, -1, -1, &progress);
    }
    // Stopping is the user's own wish: no message, and the same S_FALSE as for a cancelled file
    // dialog.
    if (FAILED(hr) && hr != IoStoppedByUser)
        application->showMessage(exportFailureText(path, hr), BoxWarning);
    return hr == IoStoppedByUser ? S_FALSE : hr;
}

// Members for scripts.

HRESULT KVPresentation::ExportToPdf(BSTR fileName, BSTR openPassword, BSTR rightsPassword)
{
    return ExportPdfRange(fileName, -1, -1, openPassword, rightsPassword);
}

HRESULT KVPresentation::ExportPdfRange(BSTR fileName, int32_t first, int32_t last, BSTR openPassword, BSTR rightsPassword)
{
    const QString path = bstrToQString(fileName);
    // A relative path is taken from the current directory of the process. No progress object goes
    // along, so failures reach the script only as the result.
    return path.isEmpty() ? E_INVALIDARG
                          : exportPdf(this, QFileInfo(path).absoluteFilePath(), first, last, nullptr,
                                bstrToQString(openPassword), bstrToQString(rightsPassword));
}
