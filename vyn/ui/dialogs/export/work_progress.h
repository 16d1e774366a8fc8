#pragma once
#include "core/app/dialog/progress_dialog.h"

/// Shows how far a job is and lets the user stop it: for functions that ask after each part whether to go on.
class WorkProgress {
public:
    WorkProgress(const QString &title, const QString &document)
        : m_dialog(zbase::adoptPtr(new KxPrintProgressDlg))
    {
        m_dialog->setWindowTitle(title);
        m_dialog->SetDocumentName(wstr(document));
        m_dialog->QDialog::show();
    }
    ~WorkProgress() { m_dialog->QDialog::hide(); }
    WorkProgress(const WorkProgress &) = delete;

    bool operator()(int done, int total) const
    {
        m_dialog->SetMaximum(total);
        m_dialog->SetValue(done);
        return !m_dialog->IsAborted();
    }

private:
    zbase::tv_stdptr<KxPrintProgressDlg> m_dialog;
};
