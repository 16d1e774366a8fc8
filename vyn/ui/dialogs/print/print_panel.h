#pragma once
// The page of the file menu on which people print.
#include "core/app/ribbon/file_menu.h"
#include "vyn/view/printing/print_agent.h"

#include <QPixmap>

class KVPresentation;
class QCheckBox;
class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QSpinBox;

/// Printer and copies, what is printed and how, and beside it the pages as they will come out.
/// Its settings are the print options of the presentation, so they are saved with it.
class KxPrintPanel : public QWidget {
    Q_OBJECT
public:
    KxPrintPanel(KVPresentation *presentation, QWidget *parent);

protected:
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    void readOptions();
    /// Writes what the user changed, and shows the pages anew.
    void applyOptions();
    void showPage(int page);
    void print();

    KVPresentation *m_presentation;
    QComboBox *m_printer, *m_what, *m_range, *m_color;
    QSpinBox *m_copies;
    QLineEdit *m_numbers;
    QCheckBox *m_frame, *m_fit, *m_hidden;
    QLabel *m_preview, *m_position;
    QPushButton *m_print;
    zbase::tv_stdptr<IPrintService> m_pages;
    int m_page = 0;
};

class KxVynRbFileMenuPrintPopupPaneCommand : public KxRbFileMenuPopupPaneCommand {
    Q_OBJECT
public:
    using KxRbFileMenuPopupPaneCommand::KxRbFileMenuPopupPaneCommand;
    Q_INVOKABLE KxVynRbFileMenuPrintPopupPaneCommand(QObject *host, QObject *parent);
    QWidget *createExtendedWidget(QWidget *parent) override;
};

/// "1-3, 7" as pairs of first and last; nothing when it is no such text.
std::vector<std::pair<int, int>> parsePrintRange(const QString &text);
