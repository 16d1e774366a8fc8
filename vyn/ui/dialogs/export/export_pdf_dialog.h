#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/print.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/application/presentation/output/pdf_option_info.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/ui/dialogs/export/export_pdf_form.h"

struct PrintRange;

/// Where a presentation, its object, goes as a PDF, what of it and how protected. Runs the export when the user confirms.
/// What is exported are the print options of the presentation.
class KxExportPDFDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxExportPDFDlg(QWidget *parent = nullptr);
    int dialogType() const override { return m_isOfd ? ExportOfdDialog : ExportPdfDialog; }
    HRESULT dialogUpdate() override;
    int exec() override;
    void accept() override;

protected:
    KxExportPDFDlg(QWidget *parent, bool isOfd);
    void showEvent(QShowEvent *event) override;
    void dialogEnvParamChanged() override;

private:
    QString suffix() const;
    zbase::tv_stdptr<vynoldapi::PdfExportOptions> rights() const;
    void connectControls();
    void setDefaultExportPath();
    void loadPrintOptions();
    void loadPermissions();
    PrintRange chosenRange() const;
    void savePrintOptions();
    void savePermissions();
    bool handBack();

    void browse();
    void rangeChanged();
    void contentChanged();
    void updateHandoutPreview();

    /// These tell the user what is wrong.
    bool complain(const QString &text, QWidget *where, uint32_t sign);
    bool isRangeSound();
    bool isPathSound();
    bool arePasswordsSound();
    bool hasSlides();

    const bool m_isOfd;
    QJsonValue m_documentRights; ///< as the service for them wants it
    kdlgExportToPDF m_form;
    zbase::tv_stdptr<KVPresentation> m_presentation;
    zbase::tv_stdptr<IPrintOption> m_options;
    zbase::tv_stdptr<IKPdfExportOptionInfo> m_answer; ///< of a caller that exports by itself
};

/// The same for OFD: slides as they are, with fonts and what readers may do.
class KxExportOFDDlg : public KxExportPDFDlg {
    Q_OBJECT
public:
    explicit KxExportOFDDlg(QWidget *parent = nullptr)
        : KxExportPDFDlg(parent, true)
    {
    }
};
