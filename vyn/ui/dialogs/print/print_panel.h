#pragma once
// The page of the file menu on which people print.
#include "core/app/ribbon/file_menu.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/model/records/print_options.h"
#include "vyn/view/printing/print_agent.h"

class KPrintPreview;
class KVPresentation;
class QCheckBox;
class QComboBox;
class QFormLayout;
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

private:
    void makeControls(QFormLayout *form);
    void fillPrinters();
    void fillRanges();
    void readOptions();
    /// Shows what the chosen printer can do.
    void readPrinter();
    /// Writes what the user changed, and shows the pages anew.
    void applyOptions();
    void applyPrinter();
    /// False, with a sign at the field, while the text is no range.
    bool applyNumbers(IPrintOption *options);
    void pickSlides();
    void print();
    QString printer() const;

    KVPresentation *m_presentation;
    KPrintHelper m_helper;
    zbase::tv_stdptr<vynoldapi::PrintOptions> m_options;
    zbase::tv_stdptr<IPrintOption> m_record;
    QComboBox *m_printer, *m_sides, *m_tray, *m_paper, *m_what, *m_order, *m_orientation, *m_range, *m_color;
    QSpinBox *m_copies;
    QCheckBox *m_collate, *m_reverse, *m_frame, *m_fit, *m_hidden;
    QLineEdit *m_numbers;
    QPushButton *m_pick, *m_headers, *m_print;
    QLabel *m_warning;
    KPrintPreview *m_preview;
};

class KxVynRbFileMenuPrintPopupPaneCommand : public KxRbFileMenuPopupPaneCommand {
    Q_OBJECT
public:
    using KxRbFileMenuPopupPaneCommand::KxRbFileMenuPopupPaneCommand;
    Q_INVOKABLE KxVynRbFileMenuPrintPopupPaneCommand(QObject *host, QObject *parent);
    QWidget *createExtendedWidget(QWidget *parent) override;
};
