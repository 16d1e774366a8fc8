#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/base/com_object.h"
#include "core/paint/pdf_generator.h"
#include "vyn/application/presentation/output/output.h"

#include <QTemporaryDir>
#include <QTimer>

#include <memory>

class QLabel;
class QProgressBar;
class QPushButton;

/// Exports the presentation, its object, to PDF or OFD as soon as it is seen, and shows the document afterwards unless the user closes it before.
class KxExportToPDFProgressDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxExportToPDFProgressDlg(QWidget *parent = nullptr);
    int dialogType() const override { return PdfProgressDialog; }
    void dialogUserdataChanged() override;
    void reject() override;

protected:
    bool event(QEvent *event) override;
    void prepare(const PdfRequest &request);

private:
    /// The exporter tells it here how far it is.
    class Listener : public zbase::KFakeUnknown<IKPdfExportNotify> {
    public:
        explicit Listener(KxExportToPDFProgressDlg *dialog) : m_dialog(dialog) { }
        HRESULT Notify(int32_t code, VARIANT parameter, VARIANT *result) override;

    private:
        KxExportToPDFProgressDlg *m_dialog;
    };
    QString named(QString text) const;
    void exportToPDF();
    void showResult(HRESULT hr, const QString &failure);
    void enterStage(int stage);
    void countDown();
    void openDocument();

    PdfRequest m_request;
    std::unique_ptr<QTemporaryDir> m_unlocked; ///< what the service for document rights gets
    Listener m_listener { this };
    QLabel *m_info;
    QProgressBar *m_bar;
    QPushButton *m_open, *m_close;
    QString m_openText;
    QTimer m_timer;
    int m_pages = 0, m_seconds = 3;
    bool m_started = true, m_finished = false, m_cancelled = false; ///< without a request there is nothing to start
};

/// For programs, which give only the path of an OFD.
class KxExportToOFDProgressDlg : public KxExportToPDFProgressDlg {
    Q_OBJECT
public:
    using KxExportToPDFProgressDlg::KxExportToPDFProgressDlg;
    int dialogType() const override { return OfdProgressDialog; }
    void dialogUserdataChanged() override;
};
