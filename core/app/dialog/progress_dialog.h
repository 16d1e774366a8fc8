#pragma once
#include "core/app/dialog/shell_dialog.h"

class QLabel;
class QProgressBar;

struct IPrintProgressItem {
    virtual void SetMaximum(int maximum) = 0;
    virtual void SetValue(int value) = 0;

protected:
    ~IPrintProgressItem() = default;
};

/// What a long job says about itself while it prints or exports.
struct IPrintProgress : IUnknown {
    virtual void SetDocumentName(const WCHAR *name) = 0;
    virtual void SetPrinterName(const WCHAR *name) = 0;
    virtual void SetPageTotal(int pages) = 0;
    virtual void SetCurrentPage(int page, int = 0, int = 1) = 0;
    virtual IPrintProgressItem *GetItem(int index) = 0;
};
Z_IID(IPrintProgress, "09E4AA82-C044-4645-8518-E68D26F38BF8")

/// Lets the job look whether the user wants it to stop.
struct IAbortPrint : IUnknown {
    virtual bool IsAborted() = 0;
};
Z_IID(IAbortPrint, "E9940F31-EA1D-4A4E-8589-88D331773123")

/// Keeps the window alive while it is told of progress. Cancel only asks: the job stops at its next page.
class KxPrintProgressDlg : public KxShellDialog, public IPrintProgress, public IPrintProgressItem, public IAbortPrint {
    Q_OBJECT
public:
    static constexpr int Id = 0x5005;
    explicit KxPrintProgressDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return KxShellDialog::AddRef(); }
    uint32_t Release() override { return KxShellDialog::Release(); }
    void SetDocumentName(const WCHAR *name) override;
    void SetPrinterName(const WCHAR *name) override;
    void SetPageTotal(int pages) override;
    void SetCurrentPage(int page, int = 0, int = 1) override;
    IPrintProgressItem *GetItem(int index) override { return index == 0 ? this : nullptr; }
    void SetMaximum(int maximum) override;
    void SetValue(int value) override;
    bool IsAborted() override;
    void reject() override;

private:
    void showPage();
    QLabel *m_document, *m_printer, *m_page;
    QProgressBar *m_bar;
    int m_total = 0, m_current = 0;
    bool m_aborted = false;
};
