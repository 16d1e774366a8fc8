#pragma once
// What people choose before they print. The page of the file menu and the print dialog show the same controls.
#include "core/base/com_object.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/model/records/print_options.h"

#include <QWidget>

#include <functional>

class KComboBoxEx;
class KRadioButton;
class KVPresentation;
class QAbstractButton;
class QButtonGroup;
class QCheckBox;
class QGroupBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;
class QSpinBox;

/// Printer, range, copies and content. Shows the print options of a presentation and writes them when told to.
class KPrintSettings : public QWidget, private zbase::KFakeUnknown<IPresentationEvent> {
    Q_OBJECT
public:
    enum Shape { Column, Wide };
    KPrintSettings(KVPresentation *presentation, Shape shape, QWidget *parent);
    ~KPrintSettings() override;

    /// Lays out pages as they would be printed now. The print options stay, as people may only be looking.
    void tryOut(const std::function<void()> &layOut);
    void applyAll();
    /// False when something can't be printed so; then people know why and stand at the field.
    bool validateInput();
    /// After validateInput. S_OK: the job is on its way.
    HRESULT print();
    /// Shows the print options anew.
    void readOptions();
    /// Empty for a file.
    QString printer() const;
    /// An IPrintOption::OutputType.
    int contentType() const;
    /// False while nobody knows what printers there are.
    bool canPrint() const { return m_canPrint && mayPrint(); }
    /// False when whoever protects the presentation forbids it.
    bool mayPrint() const;

Q_SIGNALS:
    void changed(); ///< the pages look different now
    void canPrintChanged();
    void confirmed(); ///< a double click that stands for the default button

protected:
    void showEvent(QShowEvent *event) override;

private:
    QGroupBox *printerGroup();
    QGroupBox *rangeGroup();
    QGroupBox *copiesGroup();
    QGroupBox *contentGroup();
    void connectControls();

    void fillPrinters();
    void showPrinter();
    bool isLimited() const;
    void limitCopies();
    void readRange();
    /// Scripts choose slides, too.
    HRESULT OnPresentationEvent(IPresentationEventHost *host, uint32_t event, ZVALUE argument) override;
    void showPaper();
    void showOrientation();
    void contentChanged();
    void slidesPerPageChanged();
    void rangeClicked();
    void numbersEdited(const QString &text);
    void pickSlides();
    void propertBtnClicked();
    /// All but what concerns the printer: enough to lay out the pages.
    void applyToPrintOptions();
    bool complain(const QString &text, QWidget *where);

    KVPresentation *m_presentation; ///< null once it is closed
    KPrintHelper m_helper;
    zbase::tv_stdptr<vynoldapi::PrintOptions> m_options;
    zbase::tv_stdptr<IPrintOption> m_record;
    const Shape m_shape;

    KComboBoxEx *m_printerCombo, *m_sidesCombo, *m_paperCombo, *m_pageSrcCombo, *m_orientationCombo;
    QLabel *m_printerState;
    QPushButton *m_properties;
    QButtonGroup *m_ranges;
    KRadioButton *m_allRadio, *m_curSlideRadio, *m_selectionRadio, *m_customShowRadio, *m_slidesRadio;
    QAbstractButton *m_lastRange;
    KComboBoxEx *m_customShowCombo;
    QLineEdit *m_slidesLine;
    QPushButton *m_pick;
    QSpinBox *m_numOfCopiesSpin;
    QCheckBox *m_collateChk, *m_inverseChk;
    KComboBoxEx *m_printWhatCombo, *m_colorCombo, *m_slidesPerPageCombo;
    QGroupBox *m_handoutNoteGroup;
    QLabel *m_orderLabel, *m_perPageLabel;
    QRadioButton *m_horRadio, *m_vertRadio;
    QCheckBox *m_frameSlidesChk, *m_printHiddenChk, *m_fitChk;
    bool m_canPrint = false, m_isWriting = false;
};

/// Where the first slides of a handout come to lie.
QPixmap handoutPicture(int slides, bool rowsFirst, const QSize &size);
