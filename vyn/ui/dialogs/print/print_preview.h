#pragma once
#include "core/base/ptr.h"
#include "vyn/view/printing/print_agent.h"

#include <QWidget>

class QLabel;
class QLineEdit;
class QPushButton;

/// The sheets of a print job, one at a time. Paints a sheet when it is looked at.
class KPrintPreview : public QWidget {
    Q_OBJECT
public:
    explicit KPrintPreview(QWidget *parent);
    /// Null: there is nothing to print.
    void setPages(IPrintService *pages);
    int pageCount() const { return m_count; }
    /// "2 of 5", or why there is none.
    QString pageInWords() const;

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void showPage(int page);

    zbase::tv_stdptr<IPrintService> m_pages;
    QLabel *m_sheet, *m_total;
    QLineEdit *m_number;
    QPushButton *m_back, *m_next;
    int m_page = 0, m_count = 0;
};
