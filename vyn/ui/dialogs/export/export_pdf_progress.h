#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/paint/pdf_generator.h"
#include "vyn/api/presentation/presentation.h"

#include <QTimer>

class QLabel;
class QProgressBar;
class QPushButton;

struct PdfRequest {
    zbase::tv_stdptr<KVPresentation> presentation;
    QString path, openPassword, rightsPassword;
    bool closesItself = false; ///< as soon as the document is there
};

/// Exports as soon as it is seen, and shows the document afterwards unless the user closes it before.
class KxExportToPDFProgressDlg : public KxShellDialog {
    Q_OBJECT
public:
    KxExportToPDFProgressDlg(QWidget *parent, const PdfRequest &request);
    int dialogType() const override { return 0x8042; }
    void reject() override;

protected:
    bool event(QEvent *event) override;

private:
    /// The exporter tells it here how far it is.
    class Listener : public zbase::KFakeUnknown<IKPdfExportNotify> {
    public:
        explicit Listener(KxExportToPDFProgressDlg *dialog) : m_dialog(dialog) { }
        HRESULT Notify(int32_t code, VARIANT parameter, VARIANT *result) override;

    private:
        KxExportToPDFProgressDlg *m_dialog;
    };
    void exportToPDF();
    void enterStage(int stage);
    void countDown();
    void openDocument();

    const PdfRequest m_request;
    Listener m_listener { this };
    QLabel *m_info;
    QProgressBar *m_bar;
    QPushButton *m_open, *m_close;
    QString m_openText;
    QTimer m_timer;
    int m_pages = 0, m_seconds = 3;
    bool m_started = false, m_finished = false, m_cancelled = false;
};
