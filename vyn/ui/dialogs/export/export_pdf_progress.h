#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/base/temporary_files.h"
#include "vyn/application/presentation/output/output.h"

#include <QPointer>
#include <QTimer>

#include <memory>

class QLabel;
class QProgressBar;
class QPushButton;
class CopyJob;

/// Has the presentation, its object, exported to PDF or OFD while people work on, and shows the document afterwards unless
/// they close it before.
class KxExportToPDFProgressDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxExportToPDFProgressDlg(QWidget *parent = nullptr);
    int dialogType() const override { return PdfProgressDialog; }
    void dialogUserdataChanged() override;
    void reject() override;
    int ShowModal() override;

protected:
    bool event(QEvent *event) override;
    void prepare(const PdfRequest &request);

private:
    QString named(QString text) const;
    void exportToPDF();
    void finishExport(const QString &problem);
    void showResult(const QString &failure);
    void enterStage(int stage);
    void countDown();
    void openDocument();
    bool openIt();

    PdfRequest m_request;
    std::unique_ptr<TemporaryFolder> m_unlocked; ///< what the service for document rights gets
    QPointer<CopyJob> m_job;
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
